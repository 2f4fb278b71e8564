/*
 * Changes the alpha plane of a layer and carries values between it, the layer's mask and the
 * selection. Changes of value are first made into a table of 256 entries, which Apply uses on the
 * whole plane and ApplySelected in proportion to the selection. MaskIntoAlpha works row by row and
 * lets its caller choose how the old alpha and the mask pixel combine. The methods that involve
 * the mask refuse adjustment layers and layers whose mask is off.
 */
#include "model/channels.h"
#include "model/compose.h"
#include "model/selection.h"

namespace
{
TChannelMap Added(int value)
{
    // A change of 255 either way already reaches the end for any alpha, so limiting the value
    // loses nothing and keeps the sum from overflowing.
    return Tabulated([=](int a) { return Clamp255(a + Clamp(value, -255, 255)); });
}

TChannelMap Scaled(double value)
{
    // The limit comes before the rounding, so a huge factor does not overflow the integer. A
    // factor of 1.5 turns 100 into 150 and 200 into 255.
    return Tabulated([=](int a) { return Round(std::clamp(a * value, 0.0, 255.0)); });
}

bool Apply(TBitmap& alpha, const TChannelMap& map)
{
    for (int y = 0; y < alpha.Height(); ++y)
        for (int x = 0; x < alpha.Width(); ++x)
            alpha.Row(y)[x] = map[alpha.Row(y)[x]];
    return true;
}

bool ApplySelected(TqzImageVcl& img, int index, const TChannelMap& map)
{
    if (!img.SelRgn.nSeled)
        return false;
    TqzLayer& layer = img.Layers[index];
    EachSelected(img, {layer.lx, layer.ly}, layer.mark8, [&](int x, int y, uint8_t value) {
        uint8_t& a = layer.mark8.Row(y)[x];
        // A partly selected pixel goes part of the way: with selection 51, a fifth, an alpha of
        // 200 that maps to 100 becomes 180.
        a = Toward(a, map[a], value / 255.0);
    });
    return true;
}

// Replaces each alpha value by value(alpha, pixel of the mask).
template <class F> bool MaskIntoAlpha(TqzLayer& layer, F value)
{
    if (layer.IsAdjustment() || !layer.UseMark)
        return false;
    return Attempt([&] {
        // One row's buffer, lent to MaskRow for each row in turn.
        std::vector<TPixel> outside(layer.Width());
        for (int y = 0; y < layer.Height(); ++y) {
            const TPixel* const mask = MaskRow(layer, 0, y, layer.Width(), outside);
            uint8_t* const alpha = layer.mark8.Row(y);
            for (int x = 0; x < layer.Width(); ++x)
                alpha[x] = uint8_t(value(alpha[x], mask[x]));
        }
        return true;
    });
}
}

bool TqzImageVcl::ClearSelrgnInMask(int index)
{
    return FillselrgnToMask(index, clBlack, 1);
}

bool TqzImageVcl::SelAllShowPixel(int index)
{
    return Attempt([&] {
        TSelRgn made = EmptySelection(*this, index);
        // An adjustment layer leaves the selection empty, yet it still counts as made. For other
        // layers an alpha of 1 is selected as fully as one of 255.
        if (!Layers[index].IsAdjustment()) {
            made.nRgn = Layers[index].mark8;
            Apply(made.nRgn, Tabulated([](int a) { return a ? 255 : 0; }));
        }
        Replace(SelRgn, std::move(made));
        SelRgn.nSeled = true;
        return true;
    });
}

bool TqzImageVcl::SetAlphaValue(int Index, int value)
{
    return Apply(Layers[Index].mark8, Added(value));
}

bool TqzImageVcl::SetAlphaValueWithSelrgn(int Index, int value)
{
    return ApplySelected(*this, Index, Added(value));
}

bool TqzImageVcl::SetAlphaReal(int index, double value)
{
    return Apply(Layers[index].mark8, Scaled(value));
}

bool TqzImageVcl::SetAlphaRealWithSelrgn(int index, double value)
{
    return ApplySelected(*this, index, Scaled(value));
}

bool TqzImageVcl::ReplaceLayerMasktoMask8(int index)
{
    // The old alpha is ignored; the brightness of the mask takes its place.
    return MaskIntoAlpha(Layers[index], [](int, TPixel mask) { return LumaOf(mask); });
}

bool TqzImageVcl::ApplyMaskToMask8(int index)
{
    return MaskIntoAlpha(Layers[index], [](int alpha, TPixel mask) {
        // 765 is three times 255, so the mean of the mask scales the alpha: 200 under a mask of
        // 128 in all channels becomes 100.
        return Round(alpha * (mask.r + mask.g + mask.b) / 765.0);
    });
}

bool TqzImageVcl::ApplyMask8ToMask(int index)
{
    TqzLayer& layer = Layers[index];
    if (layer.IsAdjustment() || !layer.UseMark)
        return false;
    // Mask and alpha may differ in size. The mask beyond the alpha plane keeps its values.
    const TRect both = Intersection(layer.mark8.Box(), layer.Mark.Box());
    for (int y = 0; y < both.bottom; ++y) {
        for (int x = 0; x < both.right; ++x) {
            TPixel& mask = layer.Mark.Pixels(y)[x];
            // Each channel is scaled by the alpha: 200 under an alpha of 51 becomes 40.
            const auto scaled = [&](uint8_t c) { return uint8_t(Round(c * layer.mark8.Row(y)[x] / 255.0)); };
            mask = {scaled(mask.b), scaled(mask.g), scaled(mask.r)};
        }
    }
    return true;
}
