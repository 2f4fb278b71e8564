/*
 * Checks that flattening a picture or merging its layers does not change how it looks. Random
 * pictures are drawn into ShowBmp, then flattened or merged layer by layer, and the distance
 * between both looks must stay below MostRounding. The seed picks the picture and its ground and
 * is printed on failure, so that a case can be run again. Small handmade pictures then fix exact
 * values for soft alpha and for linear overlay, where rounding or a wrong cover would show.
 */
#include "layerstyle/layer_style.h"
#include "model/blend.h"
#include "model/images.h"
#include "support/random_layers.h"

// Odd seeds take the second ground. Its three channels differ, so swapped channels would show
// there, which white would hide.
static const TColor Grounds[] = {clWhite, ColorOf(90, 160, 40)};

TEST(Flatten, APictureLaidOnItsGroundLooksAsItsWindow)
{
    for (int seed = 0; seed < 300; ++seed) {
        const TColor ground = Grounds[seed % 2];
        const auto img = TRandomLayers(seed).Picture(ground);
        TBitmap clear, opaque;
        ASSERT_TRUE(img->UpdateShowBmp() && img->OutBitmap(clear, false) && img->OutBitmap(opaque, true));
        ASSERT_TRUE(BmpTo24bitEx(clear, ground) && BmpTo24bitEx(opaque, ground));
        EXPECT_LT(Distance(clear, img->ShowBmp), MostRounding) << "seed " << seed;
        // Against the window a little rounding is allowed, but the clear and the opaque way must
        // agree to the last bit once both lie on the ground.
        EXPECT_EQ(clear.View(), opaque.View()) << "seed " << seed;
    }
}

// How much merging a layer into the one below changes the window.
static double ChangeOfMerging(TqzImageVcl& img, int upper)
{
    EXPECT_TRUE(img.UpdateShowBmp());
    const TBitmap before = img.ShowBmp;
    // ACLayers leaves the upper layer in its place. Without RemoveLayer it would be drawn a second
    // time, over the layer that already contains it.
    EXPECT_TRUE(img.ACLayers(upper - 1, upper) && img.RemoveLayer(upper) && img.UpdateShowBmp());
    return Distance(img.ShowBmp, before);
}

TEST(Flatten, MergingChangesNothingThatIsSeen)
{
    for (int seed = 0; seed < 300; ++seed) {
        TRandomLayers random(seed);
        const auto img = random.Picture(Grounds[seed % 2]);
        while (img->LayerCount > 1) // nothing lies below the lower one
            EXPECT_LT(ChangeOfMerging(*img, 1), MostRounding) << "seed " << seed;
        // The loop above ended with one layer, so this one becomes layer 1. Moved by -40 it spans
        // -40 to 99 across and -40 to 79 down, and the random layer after it becomes layer 2.
        ASSERT_TRUE(img->AddLayerFromBitmap(TBitmap(140, 120))); // covers all that the next one draws
        img->Layers[1].lx = img->Layers[1].ly = -40;
        random.Add(*img);
        EXPECT_LT(ChangeOfMerging(*img, 2), MostRounding) << "seed " << seed;
    }
}

TEST(Flatten, SoftEdgesStayExactlyAsTheyAreWhenOtherLayersAreMerged)
{
    const auto img = NewImage(256, 256);
    img->backColor = ColorOf(245, 222, 179);
    TBitmap soft(256, 256, 32);
    // Each column has its own alpha from 0 to 255 and each row its own colour; 7 * y wraps round
    // at 256. The layers merged into it are clear, so a loss in any of the three merges would be
    // the fault of rounding.
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x)
            soft.Pixels32(y)[x] = {uint8_t(y), uint8_t(255 - y), uint8_t(7 * y), uint8_t(x)};
    ASSERT_TRUE(img->SetLayerImage(0, soft) && img->UpdateShowBmp());
    const TBitmap before = img->ShowBmp;
    for (int merges = 0; merges < 3; ++merges) {
        Add(*img, "F(1,1,#000000,0)");
        ASSERT_TRUE(img->ACLayers(0, 1) && img->RemoveLayer(1) && img->UpdateShowBmp());
    }
    EXPECT_EQ(img->ShowBmp.View(), before.View());
}

TEST(Flatten, LinearOverlayLeavesAClearGroundClearWhereItIsDark)
{
    // The cover is twice the grey, at most 255: 60 gives 120, and 200 gives 255 rather than 400.
    constexpr int Light[][2] = {{0, 0}, {60, 120}, {200, 255}}; // a grey, and how much it covers
    for (const auto& [grey, alpha] : Light)
        for (const char* by : {"layer", "mask", "effect"}) {
            const auto img = NewImage(4, 4, false);
            TqzLayer& frame = Add(*img, "F(4,4,#000000,255)", 0, 0, bmLinearOverlay);
            // The same light comes from the layer, from a layer whose mask is switched on without
            // a bitmap of its own being set here, or from an effect alone. For the effect the
            // layer itself is made clear and the effect's shape is filled completely.
            if (by == std::string("effect")) {
                frame.mark8.Fill(0);
                SetLayerProjection1(*img, 1, bmLinearOverlay, 100, 0, 0, 0, 0, ColorOf(grey, grey, grey), {});
                frame.nProjectionBmp.Fill(255);
            } else {
                frame.Data.Fill(uint8_t(grey));
                frame.UseMark = by == std::string("mask");
            }
            TBitmap flat;
            // Flattening comes first, because merging changes layer 0.
            ASSERT_TRUE(img->OutBitmap(flat, false) && img->ACLayers(0, 1));
            EXPECT_EQ(flat.Pixels32(1)[1].a, alpha) << by << " " << grey;
            EXPECT_EQ(img->Layers[0].mark8.Row(1)[1], alpha) << by << " " << grey;
            EXPECT_TRUE(alpha == 0 || flat.Pixels32(1)[1].r == grey) << by << " " << grey;
        }
}

TEST(Flatten, ALightFrameStaysAsItIsWhenTheLayerAboveIsMergedIntoIt)
{
    const auto img = NewImage(4, 4, false);
    Add(*img, "F(4,4,#C8A050,255)", 0, 0);
    Add(*img, "F(4,4,#3C3C3C,255)", 0, 0, bmLinearOverlay);
    Add(*img, "F(2,2,#102030,255)", 0, 0);
    EXPECT_LT(ChangeOfMerging(*img, img->LayerCount - 1), 1);
}

// Black light covers nothing, whatever an adjustment makes of black.
TEST(Flatten, AnAdjustmentMergedIntoALightFrameLaysNoVeil)
{
    const auto img = NewImage(4, 4, false);
    Add(*img, "F(4,4,#C8A050,255)");
    Add(*img, "F(4,4,#000000,255)", 0, 0, bmLinearOverlay).Data.Pixels(1)[1] = {0, 200, 200};
    img->Layers[img->LayerCount++].nType = lkInvert;
    ASSERT_TRUE(img->ACLayers(2, 3) && img->RemoveLayer(3) && img->UpdateShowBmp());
    // Inverted black would be white, but here the ground must show through unchanged. At (1,1)
    // there was light of 200, 200, 0, which is inverted to 55, 55, 255.
    EXPECT_EQ(img->ShowBmp.Color(2, 2), ColorOf(0xC8, 0xA0, 0x50));
    EXPECT_EQ(img->ShowBmp.Color(1, 1), ColorOf(55, 55, 255));
}
