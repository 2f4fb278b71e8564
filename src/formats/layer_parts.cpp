/*
 * Divides a layer into parts, chosen by bits, that can be exchanged with another layer. PlanesOf
 * lists the bitmaps of the chosen parts and ExchangeRecords swaps their other fields, so a mask or
 * a style needs both to change completely.
 */
#include "formats/layer_parts.h"

#include <tuple>

// The pointers lead into the layer and last no longer than it does. Equal parts give equal order,
// so the lists of two layers match item by item.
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
                       &layer.nInnerLightBmp, &layer.nInnerBevelBmp, &layer.nDrawFrameBmp, &layer.nShadeAddBmp,
                       &layer.nDesignBmp, &layer.nShadeFrameBmp, &layer.nGuangzeBmp});
    return planes;
}

static auto ContentOf(TqzLayer& l)
{
    return std::tie(l.nType, l.nFont, l.nFontOld, l.nGraphic, l.nRiLiInfo);
}

// A tuple of references, so swapping it swaps the fields themselves. A style field missing here
// would stay behind with its old layer.
static auto StyleOf(TqzLayer& l)
{
    return std::tie(l.Transparency, l.AC, l.nProjection, l.nInnerProjection, l.nOutLight, l.nInnerLight,
                    l.nInnerBevel, l.nOutBevel, l.nBlare, l.nColorAdd, l.nShadeAdd, l.nDesignAdd, l.nDrawFrame,
                    l.nShadeFrameAdd, l.nUseGuangZe, l.nNotStyleTm, l.nProjectionset, l.nInnerProjectionSet,
                    l.nOutLightSet, l.nInnerLightSet, l.nInnerBevelSet, l.nBlareSet, l.nColorAddSet,
                    l.nShadeAddSet, l.nDesignAddSet, l.nDrawFrameSet, l.nShadeFrameSet, l.nGuangZeSet);
}

// Taken by value because std::tie gives temporaries, which std::swap would not accept; the member
// swap still reaches the fields behind the references.
template <class T> static void Exchange(T a, T b)
{
    a.swap(b);
}

void ExchangeRecords(TqzLayer& a, TqzLayer& b, unsigned parts)
{
    if (parts & lpMask)
        std::swap(a.UseMark, b.UseMark);
    if (parts & lpPlace)
        Exchange(std::tie(a.lx, a.ly), std::tie(b.lx, b.ly));
    if (parts & lpContent)
        Exchange(ContentOf(a), ContentOf(b));
    if (parts & lpStyle)
        Exchange(StyleOf(a), StyleOf(b));
    if (parts & lpName)
        a.nName.swap(b.nName);
}
