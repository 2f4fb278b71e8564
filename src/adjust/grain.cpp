#include "adjust/adjust.h"
#include "adjust/frame.h"
#include "platform/random.h"

namespace
{
// ---- Random numbers are drawn one after the other, before the effect runs on its threads

// A plane of numbers from 0 to n - 1 in the size of a layer.
TBitmap Noise(const TBitmap& layer, int n, int bits)
{
    TBitmap noise = TBitmap::Raw(layer.Width(), layer.Height(), bits);
    for (int y = 0; y < noise.Height(); ++y)
        for (uint8_t& value : std::span(noise.Row(y), noise.RowBytes()))
            value = Random(n);
    return noise;
}

// ---- Noise

auto MixedWith(const TBitmap& noise, int percent)
{
    return [&noise, share = percent / 100.0](const TSpot& spot) {
        const TPixel n = noise.Bits() == 24 ? noise.Pixel(spot.x, spot.y) : Same(noise.Row(spot.y)[spot.x]);
        const auto mixed = [&](int number, int source) { return number * share + source * (1 - share); };
        return TExactPixel{mixed(n.b, spot.from.b), mixed(n.g, spot.from.g), mixed(n.r, spot.from.r)};
    };
}

// ---- Oil paint: any pixel of the 3 x 3 block to the right and below, then the darkest ones around

auto Picked(const TBitmap& picks)
{
    return [&picks](const TSpot& spot) {
        if (spot.x + 2 >= picks.Width() || spot.y + 2 >= picks.Height())
            return spot.from;
        const int pick = picks.Row(spot.y)[spot.x];
        return spot.source.Pixel(spot.x + pick % 3, spot.y + pick / 3);
    };
}

// ---- Mosaic

auto Mosaic(int size)
{
    return
        [=](const TSpot& spot) { return spot.source.Pixel(spot.x - spot.x % size, spot.y - spot.y % size); };
}

// ---- Spray: each pixel from a random place near it. The sources may be the layer itself, whose new pixels
// are then sprayed on.

bool Spray(TqzImageVcl& img, int index, const TBitmap& colors, const TBitmap& alpha, int radius,
           bool selection)
{
    if (!Fits(img, index, colors, alpha) || (selection && !img.SelRgn.nSeled))
        return false;
    TqzLayer& layer = img.Layers[index];
    for (int y = 0; y < layer.Height(); ++y) {
        for (int x = 0; x < layer.Width(); ++x) {
            const int mask = selection ? MaskAt(img.SelRgn, layer.lx + x, layer.ly + y) : 255;
            if (mask == 0)
                continue;
            const int reach = Random(std::min(radius, 1 << 30)), dy = reach - Random(2 * reach),
                      dx = reach - Random(2 * reach), sx = Clamp(x + dx, 0, layer.Width() - 1),
                      sy = Clamp(y + dy, 0, layer.Height() - 1);
            TPixel& pixel = layer.Data.Pixels(y)[x];
            pixel = Mixed(pixel, colors.Pixel(sx, sy), mask);
            uint8_t& opacity = layer.mark8.Row(y)[x];
            opacity = Mixed(opacity, alpha.Row(sy)[sx], mask);
        }
    }
    return true;
}

// ---- Wind: each pixel is blown into the next one, which is blown on

// Two directions begin with a step inside their first row, the other slanting ones end with it.
constexpr bool EdgeFirst(uint8_t direction)
{
    return direction == 3 || direction == 7;
}

// The place of a step on a line that is walked forwards or backwards.
int StepAt(int step, int length, int way)
{
    const int place = Clamp(step, 0, length - 1);
    return way < 0 ? length - 1 - place : place;
}

void Blow(TBitmap& pixels, double weight, uint8_t direction)
{
    const TPoint way = Directions[direction];
    const int width = pixels.Width(), height = pixels.Height();
    const auto blown = [=](int from, int to) { return uint8_t(Round(from * weight + to * (1 - weight))); };
    for (int i = 0; i < height; ++i) {
        const int row = i - EdgeFirst(direction);
        const TPixel* const from = pixels.Pixels(StepAt(row, height, way.y));
        TPixel* const to = pixels.Pixels(StepAt(row + (way.y != 0), height, way.y));
        for (int x = 0; x < width; ++x) {
            const TPixel source = from[StepAt(x, width, way.x)];
            TPixel& target = to[StepAt(x + (way.x != 0), width, way.x)];
            target = {blown(source.b, target.b), blown(source.g, target.g), blown(source.r, target.r)};
        }
    }
}

bool AddNoise(TqzImageVcl& img, int index, const TBitmap& source, int percent, bool grey, bool selection)
{
    return Attempt([&] {
        SeedRandom();
        const TBitmap noise = Noise(PixelsOf(img, index), 256, grey ? 8 : 24);
        return selection ? OnSelection(img, index, source, MixedWith(noise, percent))
                         : OnLayer(img, index, source, MixedWith(noise, percent));
    });
}

bool PaintInOil(TqzImageVcl& img, int index, bool selection)
{
    return Attempt([&] {
        SeedRandom();
        const TBitmap former = PixelsOf(img, index), picks = Noise(former, 9, 8);
        const bool done = selection
                              ? OnSelection(img, index, Picked(picks)) && LayerMinValueWithSelrgn(img, index)
                              : OnLayer(img, index, Picked(picks)) && LayerMinValue(img, index);
        return done || Restore(img, index, former);
    });
}
}

bool LayerJFXG(TqzImageVcl& img, int index, int value, uint8_t opn)
{
    if (!Fits(img, index, PixelsOf(img, index)))
        return false;
    if (opn < std::size(Directions))
        Blow(img.Layers[index].Data, value / 1000.0, opn);
    return true;
}

bool LayerYouhuaXG(TqzImageVcl& img, int index)
{
    return PaintInOil(img, index, false);
}

bool LayerYouhuaXGWithSelrgn(TqzImageVcl& img, int index)
{
    return PaintInOil(img, index, true);
}

bool LayerToMosaic(TqzImageVcl& img, int index, const TBitmap& SrcBmp, int Value)
{
    return Value > 0 && OnLayer(img, index, SrcBmp, Mosaic(Value));
}

bool LayerToMosaicWithSelRgn(TqzImageVcl& img, int index, const TBitmap& SrcBmp, int Value)
{
    return Value > 0 && OnSelection(img, index, SrcBmp, Mosaic(Value));
}

bool LayerAddColors(TqzImageVcl& img, int index, const TBitmap& Srcbmp, int Value, bool HDCor)
{
    return AddNoise(img, index, Srcbmp, Value, HDCor, false);
}

bool LayerAddColorsWithSelrgn(TqzImageVcl& img, int index, const TBitmap& Srcbmp, int Value, bool HDCor)
{
    return AddNoise(img, index, Srcbmp, Value, HDCor, true);
}

bool LayerSpray(TqzImageVcl& img, int index, const TBitmap& Srcbmp, const TBitmap& mskbmp, int Value)
{
    return Spray(img, index, Srcbmp, mskbmp, Value, false);
}

bool LayerSprayWithSelrgn(TqzImageVcl& img, int index, const TBitmap& Srcbmp, const TBitmap& mskbmp,
                          int Value)
{
    return Spray(img, index, Srcbmp, mskbmp, Value, true);
}
