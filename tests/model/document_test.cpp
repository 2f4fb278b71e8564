/*
 * Builds small layered pictures and checks what the model makes of them. A picture starts with its
 * ground as layer 0, and further layers go on top through Add or AddAdjustment. It is then drawn
 * into ShowBmp, whole or in part, flattened into a separate bitmap, or two of its layers are
 * merged. Results are compared as single pixels or as fingerprints, so that drawing in parts or on
 * several threads can be held against one plain pass. Tests that read ShowBmp after adding layers
 * call UpdateShowBmp first.
 */
#include "layerstyle/layer_style.h"
#include "model/adjustments.h"
#include "model/blend.h"
#include "model/images.h"
#include "raster/hsl.h"

#include <gtest/gtest.h>

namespace
{
// Takes the next slot and sets only the kind. Mask, opacity and settings are left to the caller,
// through a reference that points into img.Layers.
TqzLayer& AddAdjustment(TqzImageVcl& img, TLayerKind kind)
{
    TqzLayer& layer = img.Layers[img.LayerCount++];
    layer.nType = kind;
    return layer;
}

}

TEST(Document, StartsEmptyAndIsReplacedWhole)
{
    const auto img = NewImage(40, 33, false);
    // A clear ground shows as a chequerboard. Squares of 16 fit both pixels: (15,15) lies in
    // square (0,0), and (16,32) in square (1,2), where the colour alternates.
    EXPECT_EQ(img->ShowBmp.Color(15, 15), ColorOf(192, 192, 192));
    EXPECT_EQ(img->ShowBmp.Color(16, 32), clWhite);
    Add(*img, "P(5,4)").nColorAdd = true;
    EXPECT_TRUE(img->CreatePicLayers(true, ColorOf(255, 0, 0), 24, 10, 5));
    EXPECT_EQ(img->LayerCount, 1);
    // Slot 1 lies above the new layer count, yet its old flag must be gone, or the next layer put
    // there would inherit it.
    EXPECT_FALSE(img->Layers[1].nColorAdd);
    EXPECT_EQ(img->ShowBmp.Color(9, 4), ColorOf(255, 0, 0));
    // A width of 0 is refused, and the old picture is not kept: no layer is left and nothing can
    // be drawn.
    EXPECT_FALSE(img->CreatePicLayers(true, clWhite, 24, 0, 5));
    EXPECT_EQ(img->LayerCount, 0);
    EXPECT_FALSE(img->CanDraw);
}

TEST(Document, CompositesTheSameInPartsAndOnAnyNumberOfThreads)
{
    const auto img = NewImage(70, 45, false);
    for (int mode = 0; mode < BlendModeCount; ++mode) {
        // Each mode gets a layer, shifted so that many stick out of the canvas. An opacity of 0.6
        // is exactly 153 of 255, and the 0.4 of the adjustment below is 102, so whole and partial
        // drawing cannot round these two differently.
        TqzLayer& layer = Add(*img, QString("N(60,40,%1)").arg(mode), mode - 10, 12 - mode, mode, 0.6);
        if (mode % 7 == 0) {
            layer.UseMark = true;
            layer.Mark = PictureOf("N(33,52,9)").colors; // narrower than the layer
        }
    }
    // Read before Add, because the count is the index that the next layer will take.
    const int styled = img->LayerCount;
    Add(*img, "D(30,24)", 20, 9).nDrawFrameSet.nFillStyle = 2;
    ASSERT_TRUE(SetLayerProjection1(*img, styled, bmDissolve, 60, 5, 4, 0, 4, clBlack, {}));
    ASSERT_TRUE(SetLayerInnerLight(*img, styled, bmScreen, 80, 0, 3, clWhite, {}));
    ASSERT_TRUE(SetLayerDrawFrame(*img, styled, bmNormal, 70, 0, 3, clBlack, {}));
    TqzLayer& adjustment = AddAdjustment(*img, lkInvert);
    adjustment.Transparency = 0.4;
    adjustment.UseMark = true;
    adjustment.Mark = PictureOf("N(50,60,3)").colors;
    ASSERT_TRUE(img->UpdateShowBmp());
    const QString whole = Fingerprint(img->ShowBmp);
    const auto flattened = [&] {
        TBitmap flat;
        EXPECT_TRUE(img->OutBitmap(flat, false));
        return Fingerprint(flat);
    };
    const QString flat = flattened();

    img->CanUseThread = true;
    for (const int threads : {2, 7, 40}) {
        img->ThreadCount = threads;
        EXPECT_TRUE(img->UpdateShowBmp());
        EXPECT_EQ(Fingerprint(img->ShowBmp), whole) << threads;
        EXPECT_EQ(flattened(), flat) << threads;
    }
    // The last round asked for 40 threads; drawing brings the number down to 16.
    EXPECT_EQ(img->ThreadCount, 16);

    // A part wholly outside the picture is no failure and draws nothing. The two parts after it
    // stick out and overlap at x = 30, y = 20 to 28, where drawing twice must not blend twice.
    EXPECT_TRUE(img->UpdateShowBmpRect({-5, -5, 0, 0}));
    for (const TRect& part : {TRect{-9, 3, 31, 29}, TRect{30, 20, 500, 500}})
        EXPECT_TRUE(img->UpdateShowBmpRect(part));
    EXPECT_EQ(Fingerprint(img->ShowBmp), whole);
}

TEST(Document, APartRoundsTheOpacityInItsOwnWay)
{
    const auto img = NewImage(2, 1);
    Add(*img, "F(2,1,#000000,255)", 0, 0, bmNormal, 0.3);
    ASSERT_TRUE(img->UpdateShowBmp() && img->UpdateShowBmpRect({1, 0, 2, 1}));
    // 255 * 0.3 is 76.5. The whole drawing rounds it up to 77, the partial one cuts it to 76; the
    // part covers only pixel 1, so pixel 0 still has the first result.
    EXPECT_EQ(img->ShowBmp.Pixel(0, 0).r, 255 - 77);
    EXPECT_EQ(img->ShowBmp.Pixel(1, 0).r, 255 - 76);
}

TEST(Document, DissolveScattersWithItsWeight)
{
    const auto img = NewImage(100, 100);
    Add(*img, "F(100,100,#000000,255)", 0, 0, bmDissolve, 0.25);
    img->UpdateShowBmp();
    int black = 0;
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 100; ++x)
            black += img->ShowBmp.Color(x, y) == clBlack;
    // Dissolve paints a pixel fully or not at all, so a quarter of the 10000 pixels should be pure
    // black. The scatter is random in look, hence the margin of 200.
    EXPECT_NEAR(black, 2500, 200);
}

TEST(Document, AdjustsHuesInARange)
{
    const auto img = NewImage(1, 1);
    TqzLayer& layer = AddAdjustment(*img, lkHSL);
    // Pure colours of a hue, the centre as a colour, range and transition: the hue afterwards.
    const auto shifted = [&](double hue, TColor center, int range, int band) {
        SetHueSet(layer, {.Range = 1, .Hue = 120, .Center = center, .Width = range, .Transition = band});
        int R, G, B;
        HSLToRGB(hue, 100, 50, R, G, B);
        TBitmap pixel(1, 1);
        pixel.FillColor(ColorOf(R, G, B));
        EXPECT_TRUE(img->DoSetLayerToBmp(1, 7, 1, pixel));
        double H, S, L;
        // The shifted colour went through whole RGB bytes, so the hue that is read back may be off
        // by a fraction; the cases allow one degree.
        RGBToHSL(pixel.Pixel(0, 0).r, pixel.Pixel(0, 0).g, pixel.Pixel(0, 0).b, H, S, L);
        return H;
    };
    constexpr TColor red = 0x0000FF, blue = 0xFF0000, violet = 0xFF00FF;
    // Within half the range of the centre the full 120 degrees are added, and across the
    // transition the shift fades to nothing. Red with 60 and 30: hue 20 becomes 140; hue 45 is 15
    // past the edge, half of the band, and moves by 60 to 105; hue 90 stays. Distances and results
    // wrap at 360, so 340 becomes 100.
    const struct
    {
        double hue;
        TColor center;
        int range, band;
        double result;
    } cases[] = {
        {20, red, 60, 30, 140},     {45, red, 60, 30, 105},   {340, red, 60, 30, 100},
        {315, red, 60, 30, 15},     {90, red, 60, 30, 90},    {31, red, 60, 0, 31},
        {240, blue, 60, 30, 0},     {195, blue, 60, 30, 255}, {330, violet, 60, 60, 90},
        {0, violet, 60, 60, 60},    {15, violet, 60, 60, 45}, {40, violet, 60, 60, 40},
        {0, 0xFFFF00, 300, 40, 30},
    };
    for (const auto& c : cases)
        EXPECT_NEAR(shifted(c.hue, c.center, c.range, c.band), c.result, 1) << c.hue << " " << c.center;
}

TEST(Document, MergesWhatShows)
{
    const auto img = NewImage(40, 40);
    Add(*img, "F(10,10,#FF0000,255)", 3, 4).nProjection = true;
    img->Layers[1].nProjectionBmp = TBitmap(12, 12, 8);
    img->Layers[1].nProjectionset.nLx = -5;
    Add(*img, "F(10,10,#0000FF,255)", 23, 9, 0, 0.5);
    img->Layers[1].nShow = false;
    img->Layers[1].Transparency = 0.5;
    // There is no layer 3, as the indices end at 2.
    EXPECT_FALSE(img->ACLayers(1, 3));
    ASSERT_TRUE(img->ACLayers(1, 2));
    const TqzLayer& merged = img->Layers[1];
    // The box spans both layers and the effect: the left edge is 3 - 5 = -2 from the projection,
    // the right one 23 + 10 = 33, the bottom 9 + 10 = 19. The hidden layer counts for the box too.
    EXPECT_EQ(merged.Data.Box().Moved(merged.lx, merged.ly), (TRect{-2, 4, 33, 19}));
    // Column 6 is canvas column 4, inside the hidden red layer, which leaves nothing there. Row 5,
    // column 25 is the first blue pixel at (23,9): its opacity of 0.5 has moved into the alpha as
    // 128, while its colour stays pure.
    EXPECT_EQ(merged.mark8.Row(0)[6], 0);
    EXPECT_EQ(merged.mark8.Row(5)[25], 128);
    EXPECT_EQ(merged.Data.Color(25, 5), ColorOf(0, 0, 255));
    EXPECT_TRUE(merged.nShow);
    EXPECT_EQ(merged.Transparency, 1);
    EXPECT_FALSE(merged.nProjection);
    // Merging leaves the upper layer where it is; whoever merges has to remove it.
    EXPECT_EQ(img->Layers[2].lx, 23);
    EXPECT_EQ(img->CurrID, 1);

    // An adjustment layer changes the pixels below through its mask, which lies on the canvas.
    TqzLayer& invert = img->Layers[2] = {};
    invert.nType = lkInvert;
    invert.UseMark = true;
    invert.Mark = PictureOf("B(40,40,23,0,5,40)").colors;
    ASSERT_TRUE(img->ACLayers(1, 2));
    // The merged bitmap begins at canvas column -2, so its column 25 is canvas column 23, inside
    // the mask, and column 30 is column 28, just past it.
    EXPECT_EQ(merged.Data.Color(25, 5), ColorOf(255, 255, 0));
    EXPECT_EQ(merged.Data.Color(30, 5), ColorOf(0, 0, 255));
}

// The effects of a layer that shows become pixels first, else they would cover the change.
TEST(Document, MergesAnAdjustmentIntoWhatShows)
{
    for (const bool shown : {true, false}) {
        const auto img = NewImage(20, 20);
        TqzLayer& lower = Add(*img, "F(10,10,#FF0000,255)", 3, 4);
        lower.nShow = shown;
        lower.nColorAdd = true;
        lower.nColorAddSet = {};
        lower.nColorAddSet.nColor = ColorOf(0, 0, 255);
        lower.nColorAddSet.nTransparency = 100;
        AddAdjustment(*img, lkGray);
        ASSERT_TRUE(img->ACLayers(1, 2));
        const uint8_t grey = shown ? 29 : 76; // of blue and of red
        EXPECT_EQ(lower.Data.Color(2, 2), ColorOf(grey, grey, grey));
        EXPECT_EQ(lower.nColorAdd, !shown);
        EXPECT_EQ(lower.nShow, shown);
        EXPECT_EQ(lower.lx, 3);
    }
}

TEST(Document, MergedAlphaRoundsExactHalvesOfTheMask)
{
    const auto img = NewImage(4, 4, false);
    TqzLayer& upper = Add(*img, "F(2,2,#102030,35)", 0, 0, 0, 0.5);
    upper.UseMark = true;
    upper.Mark = PictureOf("F(2,2,#999999,255)").colors;
    ASSERT_TRUE(img->ACLayers(0, 1));
    // 35 * 0.5 * 153 / 255 is exactly 10.5 and must become 11, not 10.
    EXPECT_EQ(img->Layers[0].mark8.Row(1)[1], 11);
}

TEST(Document, ViewAndPictureCoordinates)
{
    const auto img = NewImage(300, 300);
    // The cases fit adding a half and cutting towards zero: -3 * 2 + 0.5 = -5.5 gives -5, and 5 /
    // 2 + 0.5 gives 3. At zoom 1 the value passes unchanged, so -7 stays -7.
    const struct
    {
        double zoom;
        int view, real, picture, zoomed;
    } cases[] = {{2, 5, 3, 3, 6}, {2, -3, -1, -3, -5}, {0.5, 3, 6, 3, 2}, {1, -7, -7, 9, 9}};
    for (const auto& c : cases) {
        img->ZoomValue = c.zoom;
        EXPECT_EQ(img->GetRealX(c.view), c.real);
        EXPECT_EQ(img->GetZoomY(c.picture), c.zoomed);
    }
    img->ZoomValue = 0.5;
    img->View.clip = {0, 0, 200, 101};
    // At half size the clip covers 400 by 202 pixels of the picture, and the width is then cut to
    // its 300.
    EXPECT_EQ(img->GetRefRect(), (TRect{0, 0, 300, 202}));
    img->ZoomValue = 0.001;
    EXPECT_TRUE(img->RefZoom());
    EXPECT_EQ(img->ZoomValue, 0.005);
    EXPECT_EQ(img->View.width, 2);
}

TEST(Document, PaintsTheVisiblePartPieceByPiece)
{
    const auto img = NewImage(64, 48);
    Add(*img, "N(64,48,5)");
    img->UpdateShowBmp();
    for (const double zoom : {0.3, 1.0, 1.7, 16.0}) {
        for (const bool filtered : {false, true}) {
            img->ZoomValue = zoom;
            img->HighZoom = filtered;
            img->RefZoom();
            TView& view = img->View;
            view.bitmap = TBitmap(30, 20);
            view.origin = {view.width / 2, view.height / 3};
            view.clip = {-1000, -1000, 5000, 5000};
            img->RefDraw();
            const QString whole = Fingerprint(view.bitmap);
            if (!filtered && zoom >= 1) {
                // Without the filter a view pixel shows the picture pixel under its centre. At
                // zoom 16 the origin is (512,256), so 514.5 / 16 and 257.5 / 16 lead to pixel
                // (32,16).
                const TPoint real{int((view.origin.x + 2.5) / zoom), int((view.origin.y + 1.5) / zoom)};
                EXPECT_EQ(view.bitmap.Color(2, 1), img->ShowBmp.Color(real.x, real.y));
            }
            // Wipes the first drawing, so that gaps between the pieces show up.
            view.bitmap.Fill(255);
            for (const TRect& part :
                 {TRect{-5, -5, 13, 400}, TRect{13, -5, 400, 7}, TRect{13, 7, 400, 400}}) {
                // The clip counts from the corner of the zoomed picture, not of the window, so
                // each piece is moved by the scroll origin.
                view.clip = part.Moved(view.origin.x, view.origin.y);
                img->RefDraw();
            }
            EXPECT_EQ(Fingerprint(view.bitmap), whole) << zoom << filtered;
        }
    }
}
