/*
 * Times blurring, resampling, rotating and reducing a picture of random bytes. Each benchmark
 * builds its own copy, and all but the blur write into a result bitmap that is kept between runs.
 * The generator starts from a fixed state, so the input is the same in every run.
 */
#include "copy.h"

#include "raster/blur.h"
#include "raster/resample.h"
#include "raster/rotate.h"

namespace
{
// Colours that change everywhere, without flat areas that would flatter a kernel.
TBitmap Picture()
{
    TBitmap picture = TBitmap::Raw(6000, 4000);
    uint32_t state = 1;
    for (int y = 0; y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width() * 3; ++x)
            picture.Row(y)[x] = (state = state * 1664525u + 1013904223u) >> 24;
    return picture;
}
}

static void GaussBlurOf20(benchmark::State& state)
{
    TBitmap picture = Picture();
    // The blur gets no separate result bitmap, so the picture cannot be const here.
    InCopies(state, 35, [&] { GaussBlur24(picture, 20, 8); });
}
BENCHMARK(GaussBlurOf20)->Unit(benchmark::kMillisecond);

static void Resampled(benchmark::State& state, int width, int height)
{
    const TBitmap picture = Picture();
    TBitmap result;
    InCopies(state, 50, [&] { qzZoomBmpBest(picture, result, width, height, {8, {}, {}}); });
}
BENCHMARK_CAPTURE(Resampled, ToTwoThirds, 4000, 2667)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Resampled, ByHalfMore, 9000, 6000)->Unit(benchmark::kMillisecond);

static void RotatedBy30(benchmark::State& state)
{
    const TBitmap picture = Picture();
    TBitmap result;
    InCopies(state, 50, [&] { Revolvebmp(picture, result, 30, clWhite, {8, {}, {}}); });
}
BENCHMARK(RotatedBy30)->Unit(benchmark::kMillisecond);

static void ReducedBest(benchmark::State& state)
{
    const TBitmap picture = Picture();
    TBitmap result;
    // Both sides are scaled by 0.67: 6000 to 4020 and 4000 to 2680.
    InCopies(state, 60, [&] { ReduceBmpBest(picture, result, 4020, 2680, {8, {}, {}}); });
}
BENCHMARK(ReducedBest)->Unit(benchmark::kMillisecond);
