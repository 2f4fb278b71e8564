#include "copy.h"

#include "raster/blur.h"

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
    InCopies(state, 35, [&] { GaussBlur24(picture, 20, 8); });
}
BENCHMARK(GaussBlurOf20)->Unit(benchmark::kMillisecond);
