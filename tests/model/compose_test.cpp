#include "model/blend.h"
#include "raster/hsl.h"
#include "raster/quantize.h"
#include "support/golden.h"

#include <gtest/gtest.h>

namespace
{
// Runs a kernel over the rows of the scene's source and target.
template <class F> void EachRow(TScene& scene, F run)
{
    for (int y = 0; y < scene.dst.Height(); ++y)
        run(scene.dst.Pixels(y), scene.src.Pixels(y), scene.msk.Empty() ? nullptr : scene.msk.Pixels(y));
}

// The results of all pairs at full weight: row `lower`, column `upper`.
template <class F> QString TableText(F result)
{
    TBitmap table(256, 256, 8);
    for (int lower = 0; lower < 256; ++lower)
        for (int upper = 0; upper < 256; ++upper)
            table.Row(lower)[upper] = result(lower, upper);
    return Fingerprint(table);
}

auto Loop(uint8_t mode)
{
    return [=](int lower, int upper) {
        const uint8_t alpha = 255;
        TPixel target{uint8_t(lower), 0, 0};
        const TPixel source{uint8_t(upper), 0, 0};
        LoopAcPixel(&alpha, &target, &source, 1, 255, mode);
        return target.b;
    };
}

const TOperations operations = {
    {"BuildBlendTables",
     [](TScene& scene) {
         scene.Answer("BlendTables0", TableText(Mul));
         scene.Answer("BlendTables1", TableText(Loop(1)));
         scene.Answer("BlendTables2", TableText(Loop(6)));
         scene.Answer("BlendTables3", TableText(Loop(9)));
         scene.Answer("BlendTables4", TableText(Loop(16)));
         scene.Answer("BlendTables5", TableText(Loop(11)));
         scene.Answer(
             "BlendTables6", TableText([](int lower, int upper) {
                 TPixel target{uint8_t(lower), 0, 0};
                 AcPixelWithMask({uint8_t(upper), 0, 0}, target, uint8_t(255), 17, {255, 255, 255}, -1);
                 return target.b;
             }));
         scene.Answer("BlendTables7", TableText(Loop(25)));
     }},
    {"RGBToHSL",
     [](TScene& scene) {
         double H, S, L;
         RGBToHSL(scene.Int(0), scene.Int(1), scene.Int(2), H, S, L);
         scene.Answer("H", QString::number(H, 'f', 9));
         scene.Answer("S", QString::number(S, 'f', 9));
         scene.Answer("L", QString::number(L, 'f', 9));
     }},
    {"HSLToRGB",
     [](TScene& scene) {
         int R, G, B;
         HSLToRGB(scene.Real(0), scene.Real(1), scene.Real(2), R, G, B);
         scene.Answer("R", R);
         scene.Answer("G", G);
         scene.Answer("B", B);
     }},
    {"AcPixel",
     [](TScene& scene) {
         EachRow(scene, [&](TPixel* target, const TPixel* source, const TPixel*) {
             for (int x = 0; x < scene.dst.Width(); ++x)
                 AcPixel(source[x], target[x], scene.Real(0), scene.Int(1));
         });
     }},
    {"LoopAcPixel",
     [](TScene& scene) {
         for (int y = 0; y < scene.dst.Height(); ++y)
             LoopAcPixel(scene.src8.Row(y), scene.dst.Pixels(y), scene.src.Pixels(y), scene.dst.Width(),
                         scene.Int(0), scene.Int(1));
     }},
    {"AcPixelWithMask(byte)",
     [](TScene& scene) {
         EachRow(scene, [&](TPixel* target, const TPixel* source, const TPixel* mask) {
             for (int x = 0; x < scene.dst.Width(); ++x)
                 AcPixelWithMask(source[x], target[x], uint8_t(scene.Int(0)), scene.Int(1), mask[x],
                                 scene.Int(2));
         });
     }},
    {"AcPixelWithMask(single)",
     [](TScene& scene) {
         EachRow(scene, [&](TPixel* target, const TPixel* source, const TPixel* mask) {
             for (int x = 0; x < scene.dst.Width(); ++x)
                 AcPixelWithMask(source[x], target[x], float(scene.Real(0)), scene.Int(1), mask[x],
                                 scene.Int(2));
         });
     }},
    {"CreatePicLayers",
     [](TScene& scene) {
         return scene.img.CreatePicLayers(scene.Bool(0), scene.Color(1), scene.Int(2), scene.Int(3),
                                          scene.Int(4));
     }},
    {"RedrawBackBmp", [](TScene& scene) { return scene.img.RedrawBackBmp(); }},
    {"GetNextLayerName",
     [](TScene& scene) { scene.Answer("result", scene.img.GetNextLayerName().replace(' ', '_')); }},
    {"GetNextLayerNameEx",
     [](TScene& scene) {
         const int kind = scene.Int(0);
         scene.Answer("result", scene.img.GetNextLayerNameEx(kind).replace(' ', '_'));
         scene.Answer("TheLastLayerExID", scene.img.TheLastLayerExID[kind]);
     }},
    {"DoSetLayerToBmp",
     [](TScene& scene) { return scene.img.DoSetLayerToBmp(0, scene.Int(0), scene.Real(1), scene.dst); }},
    {"DoSetLayerToBmpWithMask",
     [](TScene& scene) {
         return scene.img.DoSetLayerToBmpWithMask(0, scene.Int(0), scene.Real(1), scene.dst,
                                                  scene.img.Layers[0].Mark, scene.Int(2), scene.Int(3));
     }},
    {"PackColor444",
     [](TScene& scene) {
         scene.Answer("result", QString::number(PackColor444(scene.Int(0), scene.Int(1), scene.Int(2))));
     }},
    {"UpdateShowBmp", [](TScene& scene) { return scene.img.UpdateShowBmp(); }},
    {"UpdateShowBmpRect",
     [](TScene& scene) { return scene.img.UpdateShowBmp() && scene.img.UpdateShowBmpRect(scene.Rect(0)); }},
    {"DrawImageToBitmapRect",
     [](TScene& scene) { return scene.img.DrawImageToBitmapRect(scene.dst, scene.Rect(0)); }},
    {"DrawImageToBitmapThread",
     [](TScene& scene) {
         scene.dst = TBitmap(scene.img.PicWidth, scene.img.PicHeight);
         return scene.img.DrawImageToBitmapThread(scene.dst);
     }},
    {"OutBitmap", [](TScene& scene) { return scene.img.OutBitmap(scene.dst, scene.Bool(0)); }},
    {"BmpTo24bitEx",
     [](TScene& scene) {
         const bool done = BmpTo24bitEx(scene.src, scene.Color(0));
         scene.Answer("src", Fingerprint(scene.src));
         return done;
     }},
    {"OutLayerBitmapWithMask",
     [](TScene& scene) { return scene.img.OutLayerBitmapWithMask(0, scene.Color(0), scene.dst); }},
    {"ACLayers", [](TScene& scene) { return scene.img.ACLayers(scene.Int(0), scene.Int(1)); }},
    {"FillLayerWithBitmap", [](TScene& scene) { return scene.img.FillLayerWithBitmap(0, scene.src); }},
};
}

TEST(Compose, GivesTheKnownResults)
{
    CheckTable("compose.tsv", operations);
}
