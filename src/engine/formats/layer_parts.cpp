/*
 * Translates a set of part bits into the layer members behind them, either as a list of bitmaps or
 * as a swap between two layers. Each bit is tested by itself, so parts combine freely. The list
 * holds pointers into the layer, which must outlive it.
 */
#include "formats/layer_parts.h"

std::vector<TBitmap*> PlanesOf(TqzLayer& layer, unsigned parts)
{
    std::vector<TBitmap*> planes;
    if (parts & lpColors)
        planes.push_back(&layer.Data);
    if (parts & lpAlpha)
        planes.push_back(&layer.mark8);
    if (parts & lpMask)
        planes.push_back(&layer.Mark);
    if (parts & lpStyle)
        planes.insert(planes.end(),
                      {&layer.nProjectionBmp, &layer.nInnerProjectionBmp, &layer.nOutLightBmp,
                       &layer.nInnerLightBmp, &layer.nInnerBevelBmp, &layer.nDrawFrameBmp,
                       &layer.nShadeAddBmp, &layer.nDesignBmp, &layer.nShadeFrameBmp, &layer.nGuangzeBmp});
    return planes;
}

void ExchangeParts(TqzLayer& a, TqzLayer& b, unsigned parts)
{
    // Applies each member pointer to both layers and swaps the pair.
    const auto exchange = [&](auto... fields) { (std::swap(a.*fields, b.*fields), ...); };
    if (parts & lpColors)
        exchange(&TqzLayer::Data);
    if (parts & lpAlpha)
        exchange(&TqzLayer::mark8);
    // The mask's switch travels with its plane.
    if (parts & lpMask)
        exchange(&TqzLayer::Mark, &TqzLayer::UseMark);
    if (parts & lpPlace)
        exchange(&TqzLayer::lx, &TqzLayer::ly);
    if (parts & lpContent)
        exchange(&TqzLayer::nType, &TqzLayer::nFont, &TqzLayer::nFontOld, &TqzLayer::nGraphic,
                 &TqzLayer::nRiLiInfo);
    // The explicit type binds both layers as their style base, so only that portion is swapped and
    // the other members stay.
    if (parts & lpStyle)
        std::swap<TLayerStyleSet>(a, b);
    if (parts & lpMixing)
        exchange(&TqzLayer::AC, &TqzLayer::Transparency);
    if (parts & lpName)
        exchange(&TqzLayer::nName);
}
