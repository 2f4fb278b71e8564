/*
 * Times compositing, flattening and painting of a layered picture. TenLayers builds the test
 * picture, and each benchmark then changes the zoom or the layers before its timed loop. Real time
 * is used because the work may run on other threads, whose time the CPU clock of the main thread
 * would miss.
 */
#include "copy.h"

#include "model/adjustments.h"

#include <memory>

// Ten layers of 6000 x 4000 at half opacity.
static std::unique_ptr<TqzImageVcl> TenLayers(std::initializer_list<uint8_t> modes)
{
    auto img = std::make_unique<TqzImageVcl>();
    img->CanUseThread = true;
    img->ThreadCount = 8;
    img->CreatePicLayers(true, clWhite, 24, 6000, 4000);
    for (int i = 0; i < 10; ++i) {
        TqzLayer& layer = img->Layers[i];
        layer.Data = TBitmap(6000, 4000);
        layer.mark8 = TBitmap(6000, 4000, 8);
        for (int y = 0; y < 4000; ++y) {
            // 18000 is 6000 pixels of three bytes. The factor i + 3 makes the layers differ;
            // larger values wrap in the byte.
            for (int x = 0; x < 18000; ++x)
                layer.Data.Row(y)[x] = (x * (i + 3) + y * 7) >> 5;
            for (int x = 0; x < 6000; ++x)
                layer.mark8.Row(y)[x] = 255 - ((x * (i + 1)) >> 7);
        }
        layer.Transparency = 0.5;
        // The list is repeated when it is shorter than ten: {0} gives mode 0 to all layers.
        layer.AC = modes.begin()[i % modes.size()];
    }
    img->LayerCount = 10;
    return img;
}

static void CompositeTenLayers(benchmark::State& state)
{
    // normal, multiply, screen, overlay, soft light, add, darken, lighten, hard light, normal
    const auto img = TenLayers({0, 9, 16, 17, 25, 1, 7, 8, 26, 0});
    // One composite before the timing keeps any work of the first call out of the figure.
    img->UpdateShowBmp();
    InCopies(state, 12, [&] { img->UpdateShowBmp(); });
}
BENCHMARK(CompositeTenLayers)->Unit(benchmark::kMillisecond)->UseRealTime();

static void FlattenTenLayers(benchmark::State& state)
{
    const auto img = TenLayers({0, 9, 16, 17, 25, 1, 7, 8, 26, 0});
    TBitmap flat;
    InCopies(state, 60, [&] { img->OutBitmap(flat, false); });
}
BENCHMARK(FlattenTenLayers)->Unit(benchmark::kMillisecond)->UseRealTime();

static void PaintAtAQuarter(benchmark::State& state)
{
    const auto img = TenLayers({0});
    img->UpdateShowBmp();
    img->HighZoom = state.range(0);
    // A quarter of 6000 x 4000 is 1500 x 1000, so the view bitmap below holds the whole picture.
    // The zoom is set before RefZoom.
    img->ZoomValue = 0.25;
    img->RefZoom();
    img->View.bitmap = TBitmap(1500, 1000);
    img->View.clip = img->View.bitmap.Box();
    InCopies(state, 3, [&] { img->RefDraw(); });
}
BENCHMARK(PaintAtAQuarter)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime();

static void CompositeWithHue(benchmark::State& state)
{
    const auto img = TenLayers({0});
    img->LayerCount = 2;
    // Layer 1 is emptied before it becomes a hue adjustment above layer 0; the rest lie beyond
    // LayerCount.
    img->Layers[1] = {};
    img->Layers[1].nType = lkHSL;
    SetHueSet(img->Layers[1], {.Hue = 20, .Saturation = 10});
    img->UpdateShowBmp();
    InCopies(state, 15, [&] { img->UpdateShowBmp(); });
}
BENCHMARK(CompositeWithHue)->Unit(benchmark::kMillisecond)->UseRealTime();
