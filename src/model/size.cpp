/*
 * Resizes a layer in one of three ways. An adjustment layer only has its mask fitted to the
 * picture, a text layer is drawn anew with scaled fonts, and other layers have their planes
 * resampled by the method that id picks from the table.
 */
#include "model/document.h"

#include "platform/canvas.h"
#include "platform/numbers.h"
#include "raster/resample.h"
#include "text3d/text_layers.h"

namespace
{
using TZoom = bool (*)(const TBitmap& source, TBitmap& target, int Nw, int Nh, const TWork& work);

// Gives a plain stretch the signature of TZoom, so that it can stand in the table; it reports no
// failure and ignores the work object.
template <auto Stretch> bool Stretched(const TBitmap& source, TBitmap& target, int Nw, int Nh, const TWork&)
{
    target = TBitmap::Raw(Nw, Nh, source.Bits());
    Stretch(target, target.Box(), source, source.Box());
    return true;
}

bool HalfTone8(const TBitmap& source, TBitmap& target, int Nw, int Nh, const TWork&)
{
    return WinZoomBmp8Bit(source, target, Nw, Nh);
}

// In the order of the method lists.
constexpr struct
{
    TZoom pixels, alpha;
} Methods[] = {{Stretched<StretchPlain>, Stretched<StretchPlain>},
               {qzZoomBmp, qzZoomBmp8},
               {qzZoomBmpBest, qzZoomBmpBest8},
               {Stretched<StretchHalfTone>, HalfTone8}};

// The mask takes another size.
bool FitMask(const TqzImageVcl& img, TqzLayer& layer, int width, int height)
{
    TBitmap mask;
    if (!qzZoomBmp(layer.Mark, mask, width, height, img.Work()))
        return false;
    layer.Mark = std::move(mask);
    return true;
}

int ScaledFont(int size, float factor)
{
    const int scaled = Round(size * double(factor));
    // A size keeps its sign and does not shrink to 0: by a factor of 0.03, 10 becomes 1 and -10
    // becomes -1.
    return scaled != 0 ? scaled : size < 0 ? -1 : 1;
}

bool ZoomText(TqzImageVcl& img, int index, int width, int height)
{
    TqzLayer& layer = img.Layers[index];
    // The side that changes by more pixels sets the one factor: from 200 x 50 to 300 x 60 it is
    // 1.5.
    const bool byheight = std::abs(height - layer.Height()) > std::abs(width - layer.Width());
    const float factor =
        byheight ? float(double(height) / layer.Height()) : float(double(width) / layer.Width());
    const TkvFont before = layer.nFont;
    TkvFont& font = layer.nFont;
    font.FontSize = ScaledFont(font.FontSize, factor);
    if (font.nUseRTF)
        for (TkvFontInfo& slot : font.Fnts)
            slot.FontSize = ScaledFont(slot.FontSize, factor);
    if (font.nStyle == 4) {
        // Only the upper 16 bits scale: 100 above and 30 below become 200 and 30 at a factor of 2.
        const uint32_t value = uint32_t(font.RCValue);
        font.RCValue = int32_t(uint32_t(Round((value >> 16) * double(factor))) << 16 | (value & 0xffff));
    }
    if (!ReDrawTextLayer(img, index)) {
        font = before;
        return false;
    }
    // The mask follows the size that the redrawn text has, which need not be the one asked for.
    return !layer.UseMark || FitMask(img, layer, layer.Width(), layer.Height());
}
}

bool TqzImageVcl::ZoomLayer(int index, int NewWidth, int NewHeight, uint8_t id)
{
    TqzLayer& layer = Layers[index];
    if (layer.IsAdjustment()) {
        const bool fits = layer.Mark.Width() == PicWidth && layer.Mark.Height() == PicHeight;
        // The size asked for plays no part here, and a mask that fits already gives false.
        return layer.UseMark && !fits && Attempt([&] { return FitMask(*this, layer, PicWidth, PicHeight); });
    }
    const int width = std::max(1, NewWidth), height = std::max(1, NewHeight);
    if (layer.nType == lkText)
        return Attempt([&] { return ZoomText(*this, index, width, height); });
    if (id >= std::size(Methods))
        return true;
    return Attempt([&] {
        TBitmap pixels, alpha, mask;
        const auto& method = Methods[id];
        // All planes are made before the first is moved, so a failing method leaves the layer as
        // it was.
        if (!method.pixels(layer.Data, pixels, width, height, Work()) ||
            !method.alpha(layer.mark8, alpha, width, height, Work()) ||
            (layer.UseMark && !method.pixels(layer.Mark, mask, width, height, Work())))
            return false;
        layer.Data = std::move(pixels);
        layer.mark8 = std::move(alpha);
        if (layer.UseMark)
            layer.Mark = std::move(mask);
        return true;
    });
}
