#include "adjust/adjust.h"
#include "adjust/frame.h"
#include "platform/random.h"

namespace
{
// ---- Noise

auto Noise(int percent, bool grey)
{
    return [grey, share = percent / 100.0](const TSpot& spot) {
        const int r = Random(256), g = grey ? r : Random(256), b = grey ? r : Random(256);
        const auto mixed = [&](int noise, int source) { return noise * share + source * (1 - share); };
        return TExactPixel{mixed(b, spot.from.b), mixed(g, spot.from.g), mixed(r, spot.from.r)};
    };
}

// ---- Oil paint: any pixel of the 3 x 3 block to the right and below, then the darkest ones around

constexpr auto Picked = [](const TSpot& spot) {
    if (!spot.source.Box().Contains(spot.x + 2, spot.y + 2))
        return spot.from;
    const int down = Random(3), across = Random(3);
    return spot.source.Pixel(spot.x + across, spot.y + down);
};

bool PaintInOil(TqzImageVcl& img, int index, TReach reach)
{
    const auto darken = reach == WholeLayer ? LayerMinValue : LayerMinValueWithSelrgn;
    return Attempt([&] {
        const TBitmap former = PixelsOf(img, index);
        SeedRandom();
        return InOrder(reach, img, index, former, Picked) &&
               (darken(img, index) || Restore(img, index, former));
    });
}

// ---- Mosaic

auto Mosaic(int size)
{
    return
        [=](const TSpot& spot) { return spot.source.Pixel(spot.x - spot.x % size, spot.y - spot.y % size); };
}

// ---- Spray: each pixel from a random place near it. The sources may be the layer itself, whose new pixels
// are then sprayed on.

bool Spray(TqzImageVcl& img, int index, const TBitmap& colors, const TBitmap& alpha, int radius, TReach reach)
{
    constexpr int Widest = 1 << 30; // twice as much still fits an int
    return Fits(img, index, colors, alpha) && InOrder(reach, img, index, colors, [&](const TSpot& spot) {
               const int way = Random(std::min(radius, Widest)), dy = way - Random(2 * way),
                         dx = way - Random(2 * way);
               const int x = Clamp(spot.x + dx, 0, colors.Width() - 1),
                         y = Clamp(spot.y + dy, 0, colors.Height() - 1);
               uint8_t& opacity = img.Layers[index].mark8.Row(spot.y)[spot.x];
               opacity = Mixed(opacity, alpha.Row(y)[x], spot.mask);
               return colors.Pixel(x, y);
           });
}

// ---- Wind: each pixel is blown into the next one, which is blown on

// Two of the slanting directions begin with a step within the first row, the others end in the last row.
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
    return PaintInOil(img, index, WholeLayer);
}

bool LayerYouhuaXGWithSelrgn(TqzImageVcl& img, int index)
{
    return PaintInOil(img, index, Selection);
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
    SeedRandom();
    return InOrder(WholeLayer, img, index, Srcbmp, Noise(Value, HDCor));
}

bool LayerAddColorsWithSelrgn(TqzImageVcl& img, int index, const TBitmap& Srcbmp, int Value, bool HDCor)
{
    SeedRandom();
    return InOrder(Selection, img, index, Srcbmp, Noise(Value, HDCor));
}

bool LayerSpray(TqzImageVcl& img, int index, const TBitmap& Srcbmp, const TBitmap& mskbmp, int Value)
{
    return Spray(img, index, Srcbmp, mskbmp, Value, WholeLayer);
}

bool LayerSprayWithSelrgn(TqzImageVcl& img, int index, const TBitmap& Srcbmp, const TBitmap& mskbmp,
                          int Value)
{
    return Spray(img, index, Srcbmp, mskbmp, Value, Selection);
}
