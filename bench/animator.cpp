// The animation maker on 8 threads, in seconds. The clip is 100 frames of 640 x 360 that pan over a picture.

#include "animation/gif_files.h"
#include "animation/history.h"
#include "animation/pictures.h"
#include "animation/playing.h"
#include "animation/slimming.h"
#include "copy.h"
#include "platform/numbers.h"

#include <QTemporaryDir>

#include <random>

using namespace kvatmake;

static const TWork Threads{8, {}, {}};

// With 100 frames the cut-out moves 4 pixels right and 2 down from one to the next. The last one
// starts at 396, 198 and ends at 1036, 558, still inside the photo of 1040 x 560. The random
// numbers start from the default seed, so every call with the same count makes the same clip.
static TAnimation Clip(int frames = 100)
{
    TBitmap photo(1040, 560);
    std::minstd_rand grain;
    const auto wave = [&](double at) {
        return Clamp255(Round(120 + 110 * std::sin(at)) + int(grain() % 16));
    };
    for (int y = 0; y < photo.Height(); ++y)
        for (int x = 0; x < photo.Width(); ++x)
            photo.Pixels(y)[x] = {wave(x / 90.0 + y / 50.0), wave(x / 140.0 - y / 70.0),
                                  wave(x * y / 40000.0)};
    TAnimation amn{640, 360};
    for (int i = 0; i < frames; ++i)
        amn.AddBmp(Cropped(photo, TRect{0, 0, 640, 360}.Moved(400 * i / frames, 200 * i / frames)), 4);
    return amn;
}

// `prepare` is not timed.
template <class F, class P> static void OnClip(benchmark::State& state, double limit, P prepare, F work)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath("clip");
    const TAnimation clip = Clip();
    prepare(clip, file);
    for (auto _ : state) {
        // The copy is part of the timing. It keeps what `work` does to the animation out of the
        // next round.
        TAnimation amn = clip;
        work(amn, file);
    }
    state.counters["limit_s"] = limit;
}

static void Nothing(const TAnimation&, const QString&) {}
static void Save(const TAnimation& amn, const QString& file)
{
    WriteAnimation(amn, file, Threads);
}

static void AnimationSave(benchmark::State& state)
{
    OnClip(state, 2, Nothing, Save);
}
static void AnimationOpen(benchmark::State& state)
{
    OnClip(state, 1, Save, [](TAnimation& amn, const QString& file) { amn = OpenAnimation(file, Threads); });
}
static void AnimationSnapshot(benchmark::State& state)
{
    OnClip(state, 0.3, Nothing, [](TAnimation& amn, const QString&) { TAnimationHistory().AddHistory(amn); });
}
static void AnimationUndo(benchmark::State& state)
{
    // What is timed is loading a project file, which SaveProject writes once beforehand.
    OnClip(state, 0.6, SaveProject, [](TAnimation& amn, const QString& file) { LoadProject(amn, file); });
}
static void AnimationSlim(benchmark::State& state)
{
    OnClip(state, 1, Nothing, [](TAnimation& amn, const QString&) { SlimFrames(amn); });
}
static void AnimationRedraw(benchmark::State& state)
{
    OnClip(state, 1, Nothing, [](TAnimation& amn, const QString&) { RedrawFrames(amn); });
}
static void AnimationHalve(benchmark::State& state)
{
    OnClip(state, 1, Nothing,
           [](TAnimation& amn, const QString&) { amn.ReSetAmnSize(320, 180, true, Threads); });
}

// 150 frames.
static void GifSave(benchmark::State& state)
{
    const QTemporaryDir folder;
    const TAnimation clip = Clip(150);
    InCopies(state, 150, [&] { Save(clip, folder.filePath("clip")); });
}
static void GifOpen(benchmark::State& state)
{
    const QTemporaryDir folder;
    Save(Clip(150), folder.filePath("clip"));
    InCopies(state, 35, [&] { OpenAnimation(folder.filePath("clip"), Threads); });
}
// All frames in order, each kept under the next: four times as many take four times as long.
static void AnimationCompose(benchmark::State& state)
{
    TAnimation amn{640, 360};
    // The right side of an assignment is evaluated first, so FrameCnt() is still the count before
    // the new frame: the first frame sees 0 and gets dmNoDisposal, the second sees 1 and gets
    // dmNone.
    while (amn.FrameCnt() < state.range())
        amn.AddBmp(TBitmap(640, 360), 4, true).nDisposal = amn.FrameCnt() % 2 ? dmNone : dmNoDisposal;
    // If every frame were composed anew from the first, 100 frames would take 5050 steps and 400
    // frames 80200, about 16 times as many instead of four.
    for (auto _ : state)
        for (int i = 0; i < amn.FrameCnt(); ++i)
            benchmark::DoNotOptimize(GetDHBitmap(amn, i));
}

// Every second frame is deleted, and each only adds to those before it. Four times as many take four times
// as long here, too.
static void AnimationThinOut(benchmark::State& state)
{
    TAnimation amn{640, 360}, thin = amn;
    while (amn.FrameCnt() < state.range()) {
        TBitmap dot(640, 360);
        // Each frame sets a single pixel at a place of its own: frame 0 at column 1 of row 0,
        // frame 399 at column 400 of row 39. The column has to stay below 640.
        dot.Pixels(amn.FrameCnt() % 360)[amn.FrameCnt() + 1] = {};
        amn.AddBmp(std::move(dot), 4, true).nDisposal = dmNone;
        // The count now includes the new frame, so `thin` is given a frame at the counts 1, 3, 5
        // and so on, 50 out of 100.
        if (amn.FrameCnt() % 2)
            thin.Frames.push_back(amn.Selected());
    }
    for (auto _ : state) {
        TAnimation kept = thin;
        KeepPlaying(amn, kept);
    }
}

// Real time counts, as work on other threads does not show in the main thread's CPU time. The
// macro ends without a semicolon so that ->Arg() can follow, whose number state.range() returns.
#define IN_SECONDS(name) BENCHMARK(name)->Unit(benchmark::kSecond)->UseRealTime()->Iterations(2)
IN_SECONDS(AnimationSave);
IN_SECONDS(AnimationOpen);
IN_SECONDS(AnimationSnapshot);
IN_SECONDS(AnimationUndo);
IN_SECONDS(AnimationSlim);
IN_SECONDS(AnimationRedraw);
IN_SECONDS(AnimationHalve);
IN_SECONDS(AnimationCompose)->Arg(100)->Arg(400);
IN_SECONDS(AnimationThinOut)->Arg(100)->Arg(400);
BENCHMARK(GifSave)->Unit(benchmark::kMillisecond)->Iterations(3);
BENCHMARK(GifOpen)->Unit(benchmark::kMillisecond)->Iterations(3);
