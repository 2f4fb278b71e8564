// KVBENCH_VIDEO names the video: 1080p H.264 with a key frame every 2 s, at least 20 s long.

#include "video/clip.h"
#include "window.h"

#include <benchmark/benchmark.h>

namespace
{
bool Open(kvatmake::TClipSource& source, benchmark::State& state)
{
    kvimage::StartApplication(); // it knows the folder of the module
    if (!source.Open(qEnvironmentVariable("KVBENCH_VIDEO")))
        state.SkipWithError("KVBENCH_VIDEO names no video");
    return source.IsOpened();
}

// Always to the last frame before a key frame.
void VideoJump(benchmark::State& state)
{
    kvatmake::TClipSource source;
    if (!Open(source, state))
        return;
    for (int i = 0; [[maybe_unused]] auto _ : state)
        source.MoveTo((++i * 3 % 10) * 2000 + 1990);
    state.counters["limit_ms"] = 300;
}
BENCHMARK(VideoJump)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(10);

void VideoCut(benchmark::State& state)
{
    kvatmake::TClipSource source;
    if (!Open(source, state))
        return;
    for (auto _ : state)
        source.Cut({9000, 19000, 5, {320, 180}});
    state.counters["limit_ms"] = 2000;
}
BENCHMARK(VideoCut)->Unit(benchmark::kMillisecond)->UseRealTime();
}
