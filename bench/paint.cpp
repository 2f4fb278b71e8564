/*
 * Measures brush strokes in the real window, and fills, gradients and outlines on bare bitmaps.
 * The stroke goes through mouse events, so its times include the repaint that TWindow::Send waits
 * for. The others call the drawing functions directly on the planes of a TLayer, without a window.
 */
#include "copy.h"
#include "window.h"

#include "docwindow/history.h"
#include "paint/brush_list.h"
#include "paint/fill.h"
#include "paint/gradients.h"
#include "paint/marks.h"

#include <QElapsedTimer>

using namespace kvimage;

namespace
{
struct TLayer
{
    TBitmap colors{6000, 4000}, alpha{6000, 4000, 8};
    // The planes refer to the bitmaps of this object, so they must not outlive it.
    TPaintPlanes Planes() { return {colors, &alpha, nullptr, {}, 8}; }
};

// The soft brush of 200 pixels from corner to corner of the view, at a zoom in per cent. The figures are
// milliseconds until the window has painted: the slowest move and the release, as the mean of all strokes.
void BrushStroke(benchmark::State& state)
{
    constexpr int Moves = 60, Margin = 30;
    StartApplication();
    TWindow window(double(state.range(0)));
    window.main.SetToolCode(tcBrush);
    auto& brushes = *window.main.findChild<TBrushList*>();
    // The brush is found by its name in the list, which therefore has to contain it.
    brushes.Choose(brushes.row(brushes.findItems("柔边200像素", Qt::MatchExactly).at(0)));
    const TView& view = window.img.View;
    const TPoint corner = window.document.View().Corner();
    const QPoint first(corner.x + view.origin.x + Margin, corner.y + view.origin.y + Margin),
        way(view.bitmap.Width() - 2 * Margin, view.bitmap.Height() - 2 * Margin);
    const auto send = [&](QEvent::Type type, int move) {
        QElapsedTimer timer;
        timer.start();
        // Multiplying before dividing keeps the steps even, and move 60 lands exactly on first +
        // way.
        window.Send(type, first + way * move / Moves);
        return double(timer.nsecsElapsed()) / 1e6;
    };
    double moves = 0, releases = 0;
    for (auto _ : state) {
        send(QEvent::MouseButtonPress, 0);
        // Reset after the press in each stroke, so the check at the end sees only the last stroke:
        // its 60 moves must have brought at least 60 repaints.
        window.repaints = 0;
        double slowest = 0;
        for (int move = 1; move <= Moves; ++move)
            slowest = std::max(slowest, send(QEvent::MouseMove, move));
        // Sums the slowest move of each stroke; kAvgIterations later divides by the number of
        // strokes.
        moves += slowest;
        releases += send(QEvent::MouseButtonRelease, Moves);
    }
    if (window.repaints < Moves || !window.document.History().CanUnDo())
        state.SkipWithError("the brush did not paint");
    state.counters["move"] = {moves, benchmark::Counter::kAvgIterations};
    state.counters["move limit"] = 16;
    state.counters["release"] = {releases, benchmark::Counter::kAvgIterations};
    state.counters["release limit"] = 300;
}
BENCHMARK(BrushStroke)->ArgName("zoom")->Arg(20)->Arg(100)->Iterations(5)->Unit(benchmark::kMillisecond);

void WholeFill(benchmark::State& state)
{
    TLayer layer;
    TToolOptions options;
    // Later runs fill a layer that the first run has already filled.
    InCopies(state, 20, [&] { Fill(layer.Planes(), {10, 10}, options); });
}
BENCHMARK(WholeFill)->Unit(benchmark::kMillisecond);

void WholeGradient(benchmark::State& state)
{
    TLayer layer;
    TToolOptions options;
    options.ToolCode = tcHorizontalGradient;
    InCopies(state, 10, [&] { DrawBoxGradient(layer.Planes(), {0, 0}, {6000, 4000}, options); });
}
BENCHMARK(WholeGradient)->Unit(benchmark::kMillisecond);

void LargeEllipse(benchmark::State& state)
{
    TLayer layer;
    TToolOptions options;
    options.LineWidth = 20;
    InCopies(state, 30, [&] {
        // The box lies 10 pixels inside the layer on all sides: 6000 - 5990 and 4000 - 3990.
        DrawMark(layer.Planes(), {TMark::Ellipse, {{10, 10}, {5990, 3990}}}, options);
    });
}
BENCHMARK(LargeEllipse)->Unit(benchmark::kMillisecond);
}
