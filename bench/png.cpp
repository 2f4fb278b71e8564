/*
 * Times encoding a synthetic photo as PNG.
 */
#include "copy.h"

#include "codecs/png.h"

#include <cmath>

// Soft waves with the grain of a camera.
static void PngOfAPhoto(benchmark::State& state)
{
    TBitmap photo = TBitmap::Raw(6000, 4000);
    uint32_t grain = 1;
    for (int y = 0; y < photo.Height(); ++y)
        for (int i = 0; i < 3 * photo.Width(); ++i)
            photo.Row(y)[i] = uint8_t(120 + 100 * std::sin(i / 900.0 + y / 200.0 + i % 3) +
                                      ((grain = grain * 1664525u + 1013904223u) >> 29));
    InCopies(state, 170, [&] { benchmark::DoNotOptimize(WritePng(photo, 300, 8)); });
}
BENCHMARK(PngOfAPhoto)->Unit(benchmark::kMillisecond)->UseRealTime();
