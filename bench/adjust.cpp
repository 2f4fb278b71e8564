/*
 * Times colour adjustments and small filters on one large layer, in copies. Each ADJUSTED line
 * registers a call; when it runs, Adjusted builds a new TScene, makes the call once untimed and
 * leaves the timed rounds to InCopies. The rounds share that scene, so the calls that take
 * s.source are handed the same separate copy of the colours, whatever has become of the layer.
 */
#include "copy.h"

#include "adjust/adjust.h"

#include <memory>

namespace
{
// One layer of 6000 x 4000 with colours that change everywhere, and a soft selection over all of it.
struct TScene
{
    std::unique_ptr<TqzImageVcl> img = std::make_unique<TqzImageVcl>();
    TBitmap source;

    TScene()
    {
        img->CanUseThread = true;
        img->ThreadCount = 8;
        img->CreatePicLayers(true, clWhite, 24, 6000, 4000);
        TBitmap& pixels = img->Layers[0].Data;
        uint32_t state = 1;
        for (int y = 0; y < pixels.Height(); ++y)
            for (int x = 0; x < pixels.Width() * 3; ++x)
                pixels.Row(y)[x] = (state = state * 1664525u + 1013904223u) >> 24;
        source = pixels;
        img->SelRgn.nRgn = TBitmap(6000, 4000, 8);
        // The mask rises by one every 32 pixels along the diagonal. x + y reaches 9998, which
        // gives 312, and a byte keeps 56 of that, so the ramp starts again from 0 at x + y = 8192.
        for (int y = 0; y < 4000; ++y)
            for (int x = 0; x < 6000; ++x)
                img->SelRgn.nRgn.Row(y)[x] = (x + y) >> 5;
        img->SelRgn.nType = skMask;
        img->SelRgn.nSeled = true;
    }
};

// The weights lie in a grid seven wide: 24 is the centre, 17 and 31 are above and below it, 23 and
// 25 beside it, hence rows 2 to 4 in nLineScan. They add up to 5 - 4 = 1, so an even area of 100
// stays 500 - 400 = 100.
TMatrixRcd Sharpen()
{
    TMatrixRcd matrix{};
    matrix.nLineScan[2] = matrix.nLineScan[3] = matrix.nLineScan[4] = 1;
    matrix.nDivValue = matrix.nRed = matrix.nGreen = matrix.nBlue = 1;
    for (const int neighbour : {17, 23, 25, 31})
        matrix.nValue[neighbour] = -1;
    matrix.nValue[24] = 5;
    return matrix;
}

using TWorkload = void (*)(TScene&);

void Adjusted(benchmark::State& state, double limit, TWorkload run)
{
    TScene scene;
    run(scene);
    InCopies(state, limit, [&] { run(scene); });
}
}

#define ADJUSTED(name, limit, call)                                                                          \
    BENCHMARK_CAPTURE(Adjusted, name, limit, [](TScene& s) { call; })                                        \
        ->Unit(benchmark::kMillisecond)                                                                      \
        ->UseRealTime()

ADJUSTED(Brightness, 4, SetLayerLight(*s.img, 0, s.source, 40));
ADJUSTED(BrightnessOfSelection, 4, SetLayerLightWithSelRgn(*s.img, 0, s.source, 40));
ADJUSTED(Saturation, 4, SetLayerBHD1(*s.img, 0, s.source, 100));
ADJUSTED(Levels, 4, SetLayerZFT(*s.img, 0, 20, 110, 240, 0, 255, true, true, true, s.source));
ADJUSTED(LevelsOfSelection, 4,
         SetLayerZFTWithSelrgn(*s.img, 0, 20, 110, 240, 0, 255, true, true, true, s.source));
ADJUSTED(HueAndSaturation, 30, SetLayerHSL(*s.img, 0, 40, 20, -10, s.source));
ADJUSTED(HueAndSaturationOfSelection, 30, SetLayerHSLWithSelrgn(*s.img, 0, 40, 20, -10, s.source));
ADJUSTED(HueAndSaturationOfReds, 30, SetLayerHSLEx(*s.img, 0, 40, 20, -10, s.source, 255, 60, 30));
ADJUSTED(ColorBalance, 15, LayerSetColorBalance(*s.img, 0, 1, 40, -20, 10, true));
ADJUSTED(CustomFilter, 30, LayerCustomEffect(*s.img, 0, Sharpen()));
ADJUSTED(MedianOfNine, 30, LayerZhongJianZhi(*s.img, 0, s.source, 1));
ADJUSTED(AutomaticExposure, 30, ReviseHighLightLayer(*s.img, 0));
