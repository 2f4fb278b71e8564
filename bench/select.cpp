/*
 * Times making a selection, tracing its outline, drawing it, smoothing its border and filling it.
 * Striped supplies the picture; each benchmark then sets the kind of selection and its points
 * before calling CreateRgnBmp, which works from them. RefRgnPts follows it, since the outline
 * depends on the new mask.
 */
#include "copy.h"

#include "model/document.h"

#include <memory>

// A layer of 6000 x 4000 with soft stripes: the wand finds a large area with a long edge.
static std::unique_ptr<TqzImageVcl> Striped()
{
    auto img = std::make_unique<TqzImageVcl>();
    img->CreatePicLayers(true, clWhite, 24, 6000, 4000);
    img->CanUseThread = true;
    img->ThreadCount = 8;
    TBitmap& data = img->Layers[0].Data;
    for (int y = 0; y < 4000; ++y)
        for (int x = 0; x < 6000; ++x)
            data.Pixels(y)[x] = {uint8_t(x / 8 + y / 16), uint8_t(x * y >> 16),
                                 uint8_t(y < 20 ? 0 : x / 64 * 8)};
    img->SelRgn.nSeled = true;
    return img;
}

static void WandAndOutline(benchmark::State& state)
{
    const auto img = Striped();
    img->SelRgn.nType = skMask;
    InCopies(state, 20, [&] {
        // The point (100, 10) lies in those top 20 rows.
        img->CreateRgnBmp(0, 100, 10, 100, state.range(0));
        img->RefRgnPts();
    });
    // Read after the loop, so it is the size of the outline from the last run.
    state.counters["points"] = double(img->SelRgn.nPts.size());
}
BENCHMARK(WandAndOutline)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime();

static void WandOnOneColour(benchmark::State& state)
{
    const auto img = Striped();
    // Replaces the stripes by one colour, so the wand meets no edge inside the layer.
    img->Layers[0].Data.FillColor(clWhite);
    img->SelRgn.nType = skMask;
    InCopies(state, 20, [&] {
        img->CreateRgnBmp(0, 100, 10, 20, true);
        img->RefRgnPts();
    });
}
BENCHMARK(WandOnOneColour)->Unit(benchmark::kMillisecond)->UseRealTime();

static void SmoothEllipse(benchmark::State& state)
{
    const auto img = Striped();
    img->SelRgn.nType = skEllipse;
    // Two opposite corners of the box around the ellipse.
    img->SelRgn.nRgnPts = {{100, 100}, {5900, 3900}};
    InCopies(state, 20, [&] {
        img->CreateRgnBmp(0, 0, 0, 0, true);
        img->RefRgnPts();
    });
}
BENCHMARK(SmoothEllipse)->Unit(benchmark::kMillisecond)->UseRealTime();

static void SmoothCurve(benchmark::State& state)
{
    const auto img = Striped();
    img->SelRgn.nType = skCurve;
    // The last point repeats the first and closes the curve.
    img->SelRgn.nRgnPts = {{100, 100}, {5900, 500}, {3000, 2000}, {5000, 3900}, {200, 3000}, {100, 100}};
    InCopies(state, 20, [&] {
        img->CreateRgnBmp(0, 0, 0, 0, true);
        img->RefRgnPts();
    });
}
BENCHMARK(SmoothCurve)->Unit(benchmark::kMillisecond)->UseRealTime();

// The document window draws the ants four times a second.
static void AntsAtZoom16(benchmark::State& state)
{
    const auto img = Striped();
    img->SelRgn.nType = skMask;
    img->CreateRgnBmp(0, 100, 10, 100, false);
    img->ZoomValue = 16;
    img->RefZoom();
    img->View.bitmap = TBitmap(1920, 1080);
    // The origin is in zoomed pixels: at 16 it is pixel (1250, 625) of the picture, and the view
    // covers 120 x 67.5 pixels.
    img->View.origin = {20000, 10000};
    InCopies(state, 1, [&] { img->ReDrawSelRgn(); });
}
BENCHMARK(AntsAtZoom16)->Unit(benchmark::kMillisecond)->UseRealTime();

static void SmoothedBorder(benchmark::State& state)
{
    const auto img = Striped();
    img->SelRgn.nType = skEllipse;
    img->SelRgn.nRgnPts = {{100, 100}, {5900, 3900}};
    img->CreateRgnBmp(0, 0, 0, 0, false);
    img->RefRgnPts();
    // The selection is not made anew, so each run starts from the border the last one left.
    InCopies(state, 20, [&] { img->OptimizeSelBorder(); });
}
BENCHMARK(SmoothedBorder)->Unit(benchmark::kMillisecond)->UseRealTime();

static void FillSelection(benchmark::State& state)
{
    const auto img = Striped();
    img->SelAll(0);
    // Each fill works on what the last one left in the layer.
    InCopies(state, 20, [&] { img->Fillselrgn(0, 0x2050F0, 0.37); });
}
BENCHMARK(FillSelection)->Unit(benchmark::kMillisecond)->UseRealTime();
