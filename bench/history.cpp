#include "copy.h"

#include "docwindow/history.h"

// A stroke on a large layer keeps only what it touches.
static void RecordSmallRectangle(benchmark::State& state)
{
    TqzImageVcl img;
    img.CreatePicLayers(true, clWhite, 24, 6000, 4000);
    kvimage::TDocHistory history(img);
    InCopies(state, 1, [&] {
        history.AddLayerChangeHistory("画笔", 0, lpColors | lpAlpha | lpMask, {2900, 1900, 200, 200});
    });
}
BENCHMARK(RecordSmallRectangle)->Unit(benchmark::kMillisecond);

// Undo and redo of a whole layer, for comparison.
static void TakeBackWholeLayer(benchmark::State& state)
{
    TqzImageVcl img;
    img.CreatePicLayers(true, clWhite, 24, 6000, 4000);
    kvimage::TDocHistory history(img);
    history.AddLayerChangeHistory("曲线", 0, lpColors | lpAlpha | lpMask);
    InCopies(state, 0, [&] {
        history.UnDo();
        history.ReDo();
    });
}
BENCHMARK(TakeBackWholeLayer)->Unit(benchmark::kMillisecond)->Iterations(3);
