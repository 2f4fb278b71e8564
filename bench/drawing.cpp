/*
 * Times drawing, mask and analysis routines on a bitmap of 24 million pixels. Routines is a table
 * with one row for each benchmark, and the constant Registered turns the rows into benchmarks
 * before main starts. When one runs, it makes a new bitmap of the row's depth and a canvas on it,
 * and InCopies calls the row's function with both.
 */
#include "copy.h"

#include "raster/gradients.h"
#include "raster/histogram.h"
#include "raster/masks.h"
#include "raster/quantize.h"
#include "raster/trapezoid.h"

static const TColorListRcd Stops[] = {{ColorOf(10, 20, 30), 0, 0.5}, {ColorOf(200, 100, 0), 0, 0.5}, {}};

// Each on 6000 x 4000 pixels of its depth.
static const struct
{
    const char* name;
    int bits;
    double limit;
    void (*work)(TBitmap& bitmap, TCanvas& canvas);
} Routines[] = {
    {"GradientV", 24, 5, [](TBitmap&, TCanvas& canvas) { DrawGradientV(Stops, canvas, 0, 0, 6000, 4000); }},
    {"GradientH", 24, 5, [](TBitmap&, TCanvas& canvas) { DrawGradientH(Stops, canvas, 0, 0, 6000, 4000); }},
    {"GradientRect", 24, 100,
     [](TBitmap&, TCanvas& canvas) { DrawGradientRect(Stops, canvas, 0, 0, 6000, 4000); }},
    {"GradientEllipse", 24, 100,
     [](TBitmap&, TCanvas& canvas) { DrawGradientEllipse(Stops, canvas, 0, 0, 6000, 4000); }},
    {"GradientAngle", 24, 20,
     [](TBitmap&, TCanvas& canvas) { DrawGradientAngle(Stops, canvas, 0.3, 6000, 4000); }},
    {"Palette", 24, 20, [](TBitmap& bitmap, TCanvas&) { CreateYh256Pal(bitmap, false); }},
    {"Histogram", 24, 10,
     [](TBitmap& bitmap, TCanvas&) {
         TZFTRcd zftrcd;
         GetBmpZft(bitmap, 0, zftrcd);
     }},
    {"Trapezoid", 24, 100,
     [](TBitmap& bitmap, TCanvas&) {
         TBitmap target;
         TiXingWarp24Right(bitmap, target, clWhite, 2000, true);
     }},
    {"Shear", 24, 100,
     [](TBitmap& bitmap, TCanvas&) {
         TBitmap target;
         ShearBitmap24(bitmap, target, clWhite, 200, 100, true);
     }},
    {"EllipseMask", 8, 10, [](TBitmap& mask, TCanvas&) { DrawEllipseMask8(mask); }},
    {"SoftenMask", 8, 20, [](TBitmap& mask, TCanvas&) { kvMakeGoodBmp2(mask, 255); }},
    {"ReduceMask", 8, 5,
     [](TBitmap& mask, TCanvas&) {
         // Leaves the mask as it is for the next round. Copying it is timed too: 24 million bytes,
         // a third of the unit's 72 million.
         TBitmap copy = mask;
         BoxReduce8x4(copy);
     }},
};

static const bool Registered = [] {
    for (const auto& routine : Routines)
        benchmark::RegisterBenchmark(routine.name, [&routine](benchmark::State& state) {
            // Made when the benchmark runs, not when it is registered, so that the bitmaps of
            // different rows are not held at the same time. `routine` is still valid then, as it
            // refers to the static table.
            TBitmap bitmap(6000, 4000, routine.bits);
            TCanvas canvas(bitmap);
            InCopies(state, routine.limit, [&] { routine.work(bitmap, canvas); });
        })->Unit(benchmark::kMillisecond);
    return true;
}();
