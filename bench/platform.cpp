/*
 * Times the two ways of stretching a bitmap to the screen, and a flood fill. The stretches read
 * one shared photo that is built on first use and never changed, so their order does not matter.
 */
#include "copy.h"

#include "platform/canvas.h"

static const TBitmap& Photo()
{
    static const TBitmap bitmap = [] {
        TBitmap colors = TBitmap::Raw(6000, 4000);
        for (int y = 0; y < colors.Height(); ++y)
            for (int x = 0; x < colors.Width(); ++x)
                colors.Pixels(y)[x] = {uint8_t(x * y >> 8), uint8_t(x + y), uint8_t(x ^ y)};
        return colors;
    }();
    return bitmap;
}

static void StretchPlainToScreen(benchmark::State& state)
{
    TBitmap screen(1920, 1280);
    // Both sides shrink by 3.125: 6000 / 1920 and 4000 / 1280.
    InCopies(state, 1, [&] { StretchPlain(screen, screen.Box(), Photo(), Photo().Box()); });
}
BENCHMARK(StretchPlainToScreen)->Unit(benchmark::kMillisecond);

static void StretchHalfToneToScreen(benchmark::State& state)
{
    TBitmap screen(1920, 1280);
    InCopies(state, 4, [&] { StretchHalfTone(screen, screen.Box(), Photo(), Photo().Box()); });
}
BENCHMARK(StretchHalfToneToScreen)->Unit(benchmark::kMillisecond);

static void StretchHalfToneZoomedIn(benchmark::State& state)
{
    TBitmap screen(1920, 1280);
    // As corners these give 640 x 427 pixels, enlarged about three times.
    InCopies(state, 2, [&] { StretchHalfTone(screen, screen.Box(), Photo(), {1000, 1000, 1640, 1427}); });
}
BENCHMARK(StretchHalfToneZoomedIn)->Unit(benchmark::kMillisecond);

static void FloodFillAll(benchmark::State& state)
{
    TBitmap mask(6000, 4000, 8);
    InCopies(state, 10, [&] {
        TCanvas canvas(mask);
        // The new value is the old one with its lowest bit flipped, so successive runs alternate,
        // say 0, 1, 0, and always have something to fill.
        canvas.Brush.Color = ColorOf(mask.Row(0)[0] ^ 1, mask.Row(0)[0] ^ 1, mask.Row(0)[0] ^ 1);
        canvas.FloodFill(3000, 2000);
    });
}
BENCHMARK(FloodFillAll)->Unit(benchmark::kMillisecond);
