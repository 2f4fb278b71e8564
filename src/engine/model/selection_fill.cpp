/*
 * Blends a colour or a tiled picture into the selected pixels of a layer or of its mask, and
 * selects pixels by their likeness to a colour. Each fill is a source function that gives a pixel
 * for a position; EachSelected supplies the positions and the selection values, and WeightOf turns
 * these into a blend weight. The colour search works the other way: it fills a fresh mask from the
 * layer and hands it to SelectAndTrace.
 */
#include "model/selection.h"

#include "model/channels.h"

namespace
{
// What a fill consists of: source(x, y) gives a colour, with its weight as the fourth byte.
auto Colour(TColor color)
{
    return [pixel = WithAlpha(PixelOf(color), 255)](int, int) { return pixel; };
}

// Tiles from the top left corner of the layer on. Only a 32-bit picture has weights of its own.
auto Tiles(const TBitmap& picture)
{
    const bool opaque = picture.Bits() != 32;
    TBitmap tile = picture;
    tile.SetBits(32);
    // The remainders repeat the picture in both directions and need a size above zero, so the
    // callers turn away an empty bitmap first.
    return [tile = std::move(tile), opaque](int x, int y) {
        TPixel32 pixel = tile.Pixels32(y % tile.Height())[x % tile.Width()];
        if (opaque)
            pixel.a = 255;
        return pixel;
    };
}

double WeightOf(double opacity, uint8_t selected, TPixel32 fill)
{
    // Opacity 0.5, a selection value of 51 and an opaque fill give 0.5 * 0.2 * 1 = 0.1.
    return opacity * selected / 255 * (fill.a / 255.0);
}

// A transparent pixel takes the whole colour of the fill, an opaque one only as much as the weight says.
template <class Source, class Alpha>
void FillLayer(TqzImageVcl& img, int index, double opacity, const Source& source, Alpha alpha)
{
    if (opacity == 0) // half clear pixels would still take some of the colour
        return;
    TqzLayer& layer = img.Layers[index];
    EachSelected(img, {layer.lx, layer.ly}, layer.Data, [&](int x, int y, uint8_t v) {
        const TPixel32 fill = source(x, y);
        TPixel& pixel = layer.Data.Pixels(y)[x];
        uint8_t& a = layer.mark8.Row(y)[x];
        const double weight = WeightOf(opacity, v, fill);
        // Taken from the old alpha, so it must come before the next line changes that. It is 1 for
        // a clear pixel and 0 for an opaque one; alpha 51 with v = 204 gives 0.8 * 0.8 = 0.64.
        const double lift = (1 - a / 255.0) * v / (v + a);
        a = alpha(a, weight);
        pixel = Toward(pixel, WithoutAlpha(fill), weight + (1 - weight) * lift);
    });
}

template <class Source> void FillMask(TqzImageVcl& img, int index, double opacity, const Source& source)
{
    const TRect frame = LayerFrame(img, index);
    TBitmap& mask = img.Layers[index].Mark;
    EachSelected(img, {frame.left, frame.top}, mask, [&](int x, int y, uint8_t v) {
        const TPixel32 fill = source(x, y);
        TPixel& pixel = mask.Pixels(y)[x];
        pixel = Toward(pixel, WithoutAlpha(fill), WeightOf(opacity, v, fill));
    });
}

// How far a pixel is selected, by its likeness to a colour. Channels count by their share of the colour.
auto Likeness(TPixel color, TPixel tolerance)
{
    const int sum = color.r + color.g + color.b;
    const auto share = [&](uint8_t channel) { return sum == 0 ? 1 / 3.0 : double(channel) / sum; };
    // A tolerance of 0 lets only distance 0 through, and the test avoids dividing by it.
    const auto term = [](int distance, int most) { return most == 0 ? 1 : 1 - double(distance) / most; };
    return [=, wR = share(color.r), wG = share(color.g), wB = share(color.b)](TPixel pixel) -> uint8_t {
        const int dR = std::abs(pixel.r - color.r), dG = std::abs(pixel.g - color.g),
                  dB = std::abs(pixel.b - color.b);
        if (dR > tolerance.r || dG > tolerance.g || dB > tolerance.b)
            return 0;
        if (pixel == color)
            return 255;
        // For the colour (200, 100, 100) the shares are 0.5, 0.25 and 0.25. With tolerances of 40,
        // a pixel that differs only by 20 in red gets (0.25 + 0.25 + 0.25) * 255, so 191.
        return Round((term(dR, tolerance.r) * wR + term(dG, tolerance.g) * wG + term(dB, tolerance.b) * wB) *
                     255);
    };
}
}

bool TqzImageVcl::Fillselrgn(int index, TColor Cor, double bl)
{
    if (!SelRgn.nSeled)
        return false;
    FillLayer(*this, index, bl, Colour(Cor), [](uint8_t a, double weight) { return Toward(a, 255, weight); });
    return true;
}

bool TqzImageVcl::FillselrgnToMask(int index, TColor Cor, double bl)
{
    if (!SelRgn.nSeled || !Layers[index].UseMark)
        return false;
    FillMask(*this, index, bl, Colour(Cor));
    return true;
}

bool TqzImageVcl::FillSelRgnWithBitmap(int index, const TBitmap& SrcBmp, double nTm)
{
    // No selection counts as success here, while the other fills return false.
    if (!SelRgn.nSeled)
        return true;
    return !SrcBmp.Empty() && Attempt([&] {
        FillLayer(*this, index, nTm, Tiles(SrcBmp),
                  [](uint8_t a, double weight) { return Clamp255(Round(a + 255 * weight)); });
        return true;
    });
}

bool TqzImageVcl::FillSelRgnWithBitmapToMask(int index, const TBitmap& SrcBmp, double nTm)
{
    if (!SelRgn.nSeled || !Layers[index].UseMark || SrcBmp.Empty())
        return false;
    return Attempt([&] {
        const auto tiles = Tiles(SrcBmp);
        if (!RefselRgn(index))
            return false;
        FillMask(*this, index, nTm, tiles);
        return true;
    });
}

bool TqzImageVcl::FindLayerColorEx(int index, TColor Cor, uint8_t RValue, uint8_t GValue, uint8_t BValue)
{
    return Attempt([&] {
        const TqzLayer& layer = Layers[index];
        const auto likeness = Likeness(PixelOf(Cor), {BValue, GValue, RValue});
        TSelRgn made = EmptySelection(*this, index);
        if (!layer.IsAdjustment())
            RunBands(layer.Height(), Threads(), [&](int first, int last) {
                // Each band writes only its own rows of the mask, so the threads need no lock.
                for (int y = first; y < last; ++y)
                    std::transform(layer.Data.Pixels(y), layer.Data.Pixels(y) + layer.Width(),
                                   made.nRgn.Row(y), likeness);
            });
        // If no pixel matched, the mask is empty and this clears nSeled, but the result is still
        // true.
        SelectAndTrace(*this, std::move(made));
        return true;
    });
}
