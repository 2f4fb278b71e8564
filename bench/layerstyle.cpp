#include "copy.h"

#include "layerstyle/layer_style.h"

// A disc on a layer of 2000 x 2000 pixels, whose copy takes a sixth of the copy that is the unit here.
static std::unique_ptr<TqzImageVcl> Disc()
{
    auto img = std::make_unique<TqzImageVcl>();
    img->CreatePicLayers(true, clWhite, 24, 2000, 2000);
    img->CanUseThread = true;
    img->ThreadCount = 8;
    TBitmap& alpha = img->Layers[0].mark8;
    for (int y = 0; y < 2000; ++y)
        for (int x = 0; x < 2000; ++x)
            alpha.Row(y)[x] = (x - 1000) * (x - 1000) + (y - 1000) * (y - 1000) < 900 * 900 ? 255 : 0;
    return img;
}

static void StylesOf20Rebuilt(benchmark::State& state)
{
    const auto img = Disc();
    SetLayerProjection1(*img, 0, 0, 75, 5, 5, 0, 20, clBlack, {});
    SetLayerOutLight(*img, 0, 0, 75, 0, 20, clWhite, {});
    SetLayerDrawFrame(*img, 0, 0, 100, 0, 20, clBlack, {});
    InCopies(state, 50.0 / 6, [&] {
        RefLayerProjection(*img, 0);
        RefLayerOutLight(*img, 0);
        RefLayerDrawFrame(*img, 0);
    });
}
BENCHMARK(StylesOf20Rebuilt)->Unit(benchmark::kMillisecond);
