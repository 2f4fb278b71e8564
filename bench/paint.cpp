#include "copy.h"

#include "paint/fill.h"
#include "paint/gradients.h"
#include "paint/marks.h"
#include "paint/stamping.h"
#include "paint/stroke.h"

#include <cmath>

using namespace kvimage;

namespace
{
struct TLayer
{
    TBitmap colors{6000, 4000}, alpha{6000, 4000, 8};
    TPaintPlanes Planes() { return {colors, &alpha, nullptr, {}, 8}; }
};

// Soft, 200 pixels across.
TStamper SoftBrush()
{
    TStamper stamper;
    stamper.nPenWidth = stamper.nPenHeight = 200;
    stamper.penbmp = TBitmap(200, 200, 32);
    for (int y = 0; y < 200; ++y)
        for (int x = 0; x < 200; ++x)
            stamper.penbmp.Pixels32(y)[x] = {10, 60, 200,
                                             Clamp255(Round(255 - std::hypot(x - 99.5, y - 99.5) * 2.55))};
    return stamper;
}

// Once across the layer and back, a stamp each 24 pixels.
void LongStroke(benchmark::State& state)
{
    TLayer layer;
    TStamper brush = SoftBrush();
    InCopies(state, 20, [&] {
        for (const auto& [from, to] :
             {std::pair(TPoint{100, 100}, TPoint{5900, 3900}), {{5900, 100}, {100, 3900}}})
            Between(from, to, {24, 24}, [&](TPoint at) { brush.DrawBmpToBmp(layer.Planes(), at, 100, 0); });
    });
}
BENCHMARK(LongStroke)->Unit(benchmark::kMillisecond);

// What one move of the pointer adds.
void OneStamp(benchmark::State& state)
{
    TLayer layer;
    TStamper brush = SoftBrush();
    InCopies(state, 0.1, [&] { brush.DrawBmpToBmp({layer.colors}, {3000, 2000}, 100, 0); });
}
BENCHMARK(OneStamp)->Unit(benchmark::kMillisecond);

void WholeFill(benchmark::State& state)
{
    TLayer layer;
    TToolOptions options;
    InCopies(state, 20, [&] { Fill(layer.Planes(), {10, 10}, options); });
}
BENCHMARK(WholeFill)->Unit(benchmark::kMillisecond);

void WholeGradient(benchmark::State& state)
{
    TLayer layer;
    TToolOptions options;
    options.ToolCode = 17;
    InCopies(state, 10, [&] { DrawBoxGradient(layer.Planes(), {0, 0}, {6000, 4000}, options); });
}
BENCHMARK(WholeGradient)->Unit(benchmark::kMillisecond);

void LargeEllipse(benchmark::State& state)
{
    TLayer layer;
    TToolOptions options;
    options.LineWidth = 20;
    InCopies(state, 30, [&] {
        DrawMark(layer.Planes(), {TMark::Ellipse, {{10, 10}, {5990, 3990}}}, options);
    });
}
BENCHMARK(LargeEllipse)->Unit(benchmark::kMillisecond);
}
