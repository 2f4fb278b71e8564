/*
 * Blends a colour or a tiled picture into the selected pixels of a layer or of its mask, and makes
 * a selection from the pixels near a colour. Colour or Tiles builds a source, and FillLayer or
 * FillMask asks it at each selected pixel; for a layer the caller also passes the rule for the new
 * alpha. The colour search writes a fresh mask into SelRgn and has RefRgnPts trace its outline.
 */
#include "model/selection.h"

#include "platform/numbers.h"

namespace
{
uint8_t Mixed(uint8_t from, uint8_t to, double share)
{
    return uint8_t(Round(from * (1 - share) + to * share));
}

// The fill: source(x, y) gives its colour at a pixel of the layer and, as the fourth byte, its weight.
auto Colour(TColor color)
{
    const TPixel32 pixel{BlueOf(color), GreenOf(color), RedOf(color), 255};
    return [=](int, int) { return pixel; };
}

// Tiles from the top left corner of the layer on. Only a 32-bit picture has weights of its own.
auto Tiles(const TBitmap& picture)
{
    const bool opaque = picture.Bits() != 32;
    TBitmap tile = picture;
    tile.SetBits(32);
    // The remainder repeats the tile: x = 130 in a tile 50 wide reads column 30. An empty picture
    // would divide by zero, so the callers test Empty first.
    return [tile = std::move(tile), opaque](int x, int y) {
        TPixel32 pixel = tile.Pixels32(y % tile.Height())[x % tile.Width()];
        if (opaque)
            pixel.a = 255;
        return pixel;
    };
}

// A clear pixel takes the colour of the fill whole, an opaque one by the weight alone.
template <class Source, class Alpha>
void FillLayer(TqzImageVcl& img, int index, double opacity, const Source& source, Alpha alpha)
{
    TqzLayer& layer = img.Layers[index];
    EachSelected(img, {layer.lx, layer.ly}, layer.Data, [&](int x, int y, uint8_t v) {
        const TPixel32 fill = source(x, y);
        TPixel& pixel = layer.Data.Pixels(y)[x];
        uint8_t& a = layer.mark8.Row(y)[x];
        const double weight = opacity * v / 255 * fill.a / 255;
        // Needs the old alpha, so it comes before a is set, and v + a must be above zero. A clear
        // pixel has lift 1, an opaque one 0. Between them, a = 51 and v = 255 give 0.8 * 255 / 306
        // = 0.67, which turns a weight of 0.5 into a share of 0.83.
        const double lift = (1 - a / 255.0) * v / (v + a);
        const double share = weight + (1 - weight) * lift;
        a = alpha(a, weight);
        pixel = {Mixed(pixel.b, fill.b, share), Mixed(pixel.g, fill.g, share), Mixed(pixel.r, fill.r, share)};
    });
}

template <class Source> void FillMask(TqzImageVcl& img, int index, double opacity, const Source& source)
{
    const TRect frame = LayerFrame(img, index);
    TBitmap& mask = img.Layers[index].Mark;
    EachSelected(img, {frame.left, frame.top}, mask, [&](int x, int y, uint8_t v) {
        const TPixel32 fill = source(x, y);
        TPixel& pixel = mask.Pixels(y)[x];
        // A mask pixel has no alpha to lift, so the weight alone is the share.
        const double share = opacity * v / 255 * fill.a / 255;
        pixel = {Mixed(pixel.b, fill.b, share), Mixed(pixel.g, fill.g, share), Mixed(pixel.r, fill.r, share)};
    });
}
}

bool TqzImageVcl::Fillselrgn(int index, TColor Cor, double bl)
{
    if (!SelRgn.nSeled)
        return false;
    FillLayer(*this, index, bl, Colour(Cor), [](uint8_t a, double weight) { return Mixed(a, 255, weight); });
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
    if (!SelRgn.nSeled)
        return true;
    return !SrcBmp.Empty() && Attempt([&] {
        // Alpha adds up here and stops at 255, while Fillselrgn closes a part of the gap: a = 200
        // with weight 0.4 gives 255 here and 222 there.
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
        const TBitmap& pixels = Layers[index].Data;
        const TPixel color = PixelOf(Cor);
        const int sum = color.r + color.g + color.b;
        // Channels count by their part in the colour: 100, 50, 50 weigh 0.5, 0.25, 0.25. Black has
        // no sum to divide by and takes thirds.
        const auto share = [&](uint8_t channel) { return sum == 0 ? 1 / 3.0 : double(channel) / sum; };
        const double wR = share(color.r), wG = share(color.g), wB = share(color.b);
        const auto term = [](int distance, int tolerance) {
            return tolerance == 0 ? 1 : 1 - double(distance) / tolerance;
        };
        const auto value = [&](TPixel pixel) {
            const int dR = std::abs(pixel.r - color.r), dG = std::abs(pixel.g - color.g),
                      dB = std::abs(pixel.b - color.b);
            if (dR > RValue || dG > GValue || dB > BValue)
                return 0;
            if (pixel == color)
                return 255;
            // With those weights and tolerances of 20, 10, 10, a pixel of 110, 50, 50 gets 0.5 *
            // 0.5 + 0.25 + 0.25 = 0.75 and so 191.
            return Round((term(dR, RValue) * wR + term(dG, GValue) * wG + term(dB, BValue) * wB) * 255);
        };
        // Built aside, so that a failure before Replace leaves the old selection. It takes the
        // layer's place, which makes mask and layer coordinates the same.
        TSelRgn made = ShapeOf(SelRgn);
        made.Lx = Layers[index].lx;
        made.Ly = Layers[index].ly;
        made.nType = skMask;
        made.nRgn = EmptyMask(pixels.Box());
        RunBands(pixels.Height(), Threads(), [&](int first, int last) {
            for (int y = first; y < last; ++y)
                for (int x = 0; x < pixels.Width(); ++x)
                    made.nRgn.Row(y)[x] = uint8_t(value(pixels.Pixel(x, y)));
        });
        Replace(SelRgn, std::move(made));
        // RefRgnPts stops at once without this flag, and clears it again when no pixel matched.
        SelRgn.nSeled = true;
        return RefRgnPts();
    });
}
