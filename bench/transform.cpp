/*
 * Times the warps that bend a layer into another shape. One TPicture serves them all: it keeps
 * untouched planes as the source and an image whose layer 0 takes the result. Warp resets that
 * layer, runs the warp once untimed and then measures it.
 */
#include "copy.h"

#include "transform/radial.h"
#include "transform/rotation.h"
#include "transform/shapes.h"

namespace
{
struct TPicture
{
    TqzImageVcl img;
    TBitmap colors = TBitmap::Raw(6000, 4000), alpha = TBitmap::Raw(6000, 4000, 8);

    TPicture()
    {
        uint32_t state = 1;
        // One generator runs through both planes, so alpha does not repeat the colours. A row has
        // 6000 * 24 / 8 = 18000 bytes in the first and 6000 in the second.
        for (TBitmap* const plane : {&colors, &alpha})
            for (int y = 0; y < plane->Height(); ++y)
                for (int x = 0; x < plane->Width() * plane->Bits() / 8; ++x)
                    plane->Row(y)[x] = (state = state * 1664525u + 1013904223u) >> 24;
        img.LayerCount = 1;
        img.Layers[0].Data = colors;
        img.Layers[0].mark8 = alpha;
        img.CanUseThread = true;
        img.ThreadCount = 8;
    }
};

using TWarp = bool (*)(TPicture& p);

void Warp(benchmark::State& state, TWarp warp)
{
    // Static, so the large planes are filled once for all registrations.
    static TPicture picture;
    picture.img.Layers[0].Data = picture.colors; // the warp before may have made it larger
    picture.img.Layers[0].mark8 = picture.alpha;
    warp(picture); // the blocks of memory are there from now on
    InCopies(state, 20, [&] { warp(picture); });
}

// The lambda captures nothing, so it converts to TWarp; for that the named function has to return
// bool. The source is always p.colors and p.alpha, so repeated runs do not warp an already warped
// layer.
#define WARP(name, ...)                                                                                      \
    BENCHMARK_CAPTURE(Warp, name, [](TPicture& p) {                                                          \
        return name(p.img, 0, p.colors, p.alpha, __VA_ARGS__);                                               \
    })->Unit(benchmark::kMillisecond)

WARP(LayerToLingXingH, true, true, clWhite);
WARP(LayerToLingXingV, true, true, clWhite);
WARP(LayerToEllipseH, true, true, clWhite, true);
WARP(LayerToEllipseV, true, true, clWhite, true);
WARP(LayerToSanjiaoXingV, true, true, clWhite, 0);
WARP(LayerToPingXingSiBanXingH, true, true, clWhite, 2);
WARP(LayerToPingXingSiBanXingV, true, true, clWhite, 2);
WARP(LayerToTiXingH, true, true, clWhite, 0, 1000);
WARP(LayerToTiXingV, true, true, clWhite, 1, 1000);
WARP(LayerToTiXingHV, true, true, clWhite, 0, 1000);
WARP(LayerToEllipseEx, clWhite, true, true, true);
WARP(LayerToLingXingEx, clWhite, true, true, true);
WARP(layerToPingXingSiBianXingEx, true, true, clWhite, 600, 0);
WARP(LayerJiYa, 60, false);
WARP(LayerJiYa, -60, true);
WARP(LayerJZB, clWhite, 1, false);
}
