/*
 * Times heavy filters on a layer of 4000 x 3000 pixels, in copies. An EFFECT line registers a
 * call; Effect then builds a scene, runs the call once untimed and has InCopies time the rounds.
 * The filters are handed `colors`, and some of them `alpha`, from bitmaps that the scene keeps
 * apart from the layer, so they do not depend on what the last round left there.
 */
#include "copy.h"

#include "adjust/adjust.h"

#include <memory>

namespace
{
// One layer of 4000 x 3000 with colours and an alpha plane that change everywhere.
struct TScene
{
    std::unique_ptr<TqzImageVcl> img = std::make_unique<TqzImageVcl>();
    TBitmap colors, alpha;

    TScene()
    {
        img->CanUseThread = true;
        img->ThreadCount = 8;
        img->CreatePicLayers(true, clWhite, 24, 4000, 3000);
        // One generator runs on through both planes, so the alpha plane does not repeat the
        // colours.
        uint32_t state = 1;
        for (TBitmap* plane : {&colors, &alpha}) {
            *plane = TBitmap(4000, 3000, plane == &colors ? 24 : 8);
            for (int y = 0; y < plane->Height(); ++y)
                for (std::size_t x = 0; x < plane->RowBytes(); ++x)
                    plane->Row(y)[x] = (state = state * 1664525u + 1013904223u) >> 24;
        }
        img->Layers[0].Data = colors;
        img->Layers[0].mark8 = alpha;
    }
};

void Effect(benchmark::State& state, double limit, bool (*run)(TScene&))
{
    TScene scene;
    run(scene);
    InCopies(state, limit, [&] { run(scene); });
}
}

// The unit is a copy of 6000 x 4000 pixels, twice as many as here; a limit of 60 is thus about 120
// times the copying of this layer.
#define EFFECT(name, limit, call)                                                                            \
    BENCHMARK_CAPTURE(Effect, name, limit, [](TScene& s) { return call; })                                   \
        ->Unit(benchmark::kMillisecond)                                                                      \
        ->UseRealTime()

EFFECT(Median20, 60, LayerZhongJianZhi(*s.img, 0, s.colors, 20));
EFFECT(RotationBlur61, 60, LayerRotateBlur(*s.img, 0, s.colors, s.alpha, 61, 0, 0, true));
EFFECT(ZoomBlur61, 60, LayerZoomBlur(*s.img, 0, s.colors, s.alpha, 61, 0, 0, true));
EFFECT(MotionBlur60, 60, LayerDtBlur(*s.img, 0, 30, 60, s.colors, s.alpha));
EFFECT(Maximum20, 20, LayerSameValue(*s.img, 0, s.colors, 20, 1));
EFFECT(Minimum500, 20, LayerSameValue(*s.img, 0, s.colors, 500, 0));
// 20 and 500 share one limit, so the time must not grow with this number.
EFFECT(Mean20, 20, LayerPJBluer(*s.img, 0, s.colors, 20));
EFFECT(Mean500, 20, LayerPJBluer(*s.img, 0, s.colors, 500));
