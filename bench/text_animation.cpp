/*
 * Times drawing all frames of an animated line of text over a 1280 x 720 picture; the callback
 * takes each frame and only keeps it from being optimised away.
 */
#include "animgen/text_motion.h"

#include "window.h"

#include <benchmark/benchmark.h>

namespace
{
void TextEntrance(benchmark::State& state)
{
    kvimage::StartApplication();
    const TBitmap picture(1280, 720);
    for (auto _ : state)
        kvatmake::DrawTextScene({kvatmake::mkLeft, false, 20}, picture, "祝你生日快乐 Happy birthday",
                                {{.Size = 28}}, {400, 330},
                                [](TBitmap frame, int) { benchmark::DoNotOptimize(frame); });
    state.counters["limit_ms"] = 500;
}
BENCHMARK(TextEntrance)->Unit(benchmark::kMillisecond)->UseRealTime();
}
