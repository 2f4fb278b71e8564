// The frame generators at 1280 x 720. Their limits are seconds.

#include "copy.h"
#include "window.h"

#include "animgen/effect_frames.h"
#include "animgen/overlay.h"
#include "animgen/transition.h"
#include "codecs/pictures.h"
#include "platform/files.h"

using namespace kvatmake;

namespace
{
// Random bytes that depend on the seed alone: the generator runs on from row to row, and the top
// byte of its state becomes the pixel byte. Seeds 1 and 2 give two different pictures.
TBitmap Picture(uint32_t seed)
{
    TBitmap picture = TBitmap::Raw(1280, 720);
    for (int y = 0; y < picture.Height(); ++y)
        std::generate_n(picture.Row(y), picture.RowBytes(),
                        [&] { return (seed = seed * 1664525u + 1013904223u) >> 24; });
    return picture;
}

// Reports the slowest of the cases 0 to count - 1, and which one it is.
void Slowest(benchmark::State& state, double limit, int count, const std::function<void(int)>& work)
{
    // Each case starts at 1e9 seconds and keeps its best time over the rounds; the slowest is the
    // largest of these best times. `count` has to be at least 1, as max_element needs something to
    // point to.
    std::vector<double> seconds(count, 1e9);
    for (auto _ : state)
        for (int i = 0; i < count; ++i) {
            const auto start = std::chrono::steady_clock::now();
            work(i);
            seconds[i] = std::min(
                seconds[i], std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
        }
    const auto slowest = std::ranges::max_element(seconds);
    state.counters["seconds"] = *slowest;
    state.counters["case"] = double(slowest - seconds.begin());
    state.counters["limit"] = limit;
}
}

static void TwentyTransitionFrames(benchmark::State& state)
{
    const TBitmap source = Picture(1), target = Picture(2);
    TBitmap frame = source;
    // The values 5, 10 and so on to 100 make the 20 frames of one transition. Case 0 is
    // TransitionOf(1), so a reported case of 3 means TransitionOf(4).
    Slowest(state, 0.15, TransitionEntries, [&](int i) {
        for (int value = 5; value <= 100; value += 5)
            qzrunxg(source, target, value, frame, TransitionOf(i + 1));
    });
}
BENCHMARK(TwentyTransitionFrames)->Unit(benchmark::kMillisecond)->Iterations(2);

static void TwentyOverlayFrames(benchmark::State& state)
{
    kvimage::StartApplication();
    std::optional<TGIFImage> snow = ReadGifFile(ContentRootPath() + "gifs/飘雪.gif");
    if (!snow)
        return state.SkipWithError("the shipped overlays are missing");
    snow->Frames.resize(20);
    const TAnimation still = AnimationOf(Picture(1));
    Slowest(state, 0.2, 1, [&](int) {
        TAnimation amn = still;
        LayOverlay(amn, *snow, {}, {8, {}, {}});
    });
}
BENCHMARK(TwentyOverlayFrames)->Unit(benchmark::kMillisecond)->Iterations(3);

static void EffectAnimation(benchmark::State& state)
{
    const TBitmap picture = Picture(1);
    Slowest(state, 2, std::size(EffectItems), [&](int i) {
        // A copy, so that the table keeps its own points. Both are set to the middle of the 1280 x
        // 720 picture.
        TEffectRun run = EffectItems[i].Run;
        run.From = run.To = {640, 360};
        MakeEffectFrames({picture}, run, [](TShown) {});
    });
}
BENCHMARK(EffectAnimation)->Unit(benchmark::kMillisecond)->Iterations(2);
