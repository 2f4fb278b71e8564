/*
 * Checks turning a layer or the whole image and resizing the canvas, first against the table and
 * then on small scenes. The scenes follow what has to move along with the colours: alpha plane,
 * mask, position and the angle kept in a text's font. Failing calls are checked for leaving the
 * scene as it was. Angles are whole degrees or, with the last argument true, tenths of a degree.
 */
#include "support/golden.h"
#include "text3d/text_layers.h"
#include "transform/rotation.h"

#include <gtest/gtest.h>

namespace
{
const TOperations Operations = {
    {"RevolveLayer",
     [](TScene& s) { return RevolveLayer(s.img, s.index, s.Int(0), s.Int(1), s.Int(2), s.Bool(3)); }},
    {"RevolveImage", [](TScene& s) { return RevolveImage(s.img, s.Int(0), s.Int(1), s.Int(2), s.Bool(3)); }},
    {"ZoomCanvas", [](TScene& s) { return ZoomCanvas(s.img, s.Int(0), s.Int(1)); }},
};

// Adds a text layer at 40,90 through the program's own creation call and returns the layer that
// has become current. In the scenes here, which start with one layer, that is index 1.
TqzLayer& AddText(TqzImageVcl& img, int style, bool rich)
{
    TkvFont font{};
    SetText(font.nText, "春江潮水连海平");
    font.FontSize = -30;
    font.nStyle = int16_t(style);
    font.nUseRTF = rich;
    EXPECT_TRUE(CreateTextLayer(img, 40, 90, font));
    return img.Layers[img.CurrID];
}
}

TEST(Rotation, MatchesTheTable)
{
    CheckTable("transform.tsv", Operations);
}

TEST(Rotation, KeepsPlanesTogetherInTenths)
{
    TScene s("", "P(40,30) mask=N(40,30,1)", {});
    // 125 tenths are 12.5 degrees, and the layer notes them as 13.
    ASSERT_TRUE(RevolveLayer(s.img, 0, 125, 0, 0, true));
    const TqzLayer& layer = s.img.Layers[0];
    EXPECT_TRUE(layer.mark8.SameSize(layer.Data));
    EXPECT_TRUE(layer.Mark.SameSize(layer.Data));
    EXPECT_EQ(layer.nGraphic.nAngle, 13);
    EXPECT_FALSE(RevolveLayer(s.img, 1, 10, 0, 0, false));
    EXPECT_FALSE(RevolveLayer(s.img, -1, 10, 0, 0, false));
}

TEST(Rotation, TurnsASmallerMaskWithTheLayer)
{
    // The mask covers the left 10 of 40 columns. After half a turn its black must stand at the
    // right end, with white where it did not reach, so it has to be turned within the layer's full
    // size and not within its own.
    TScene s("", "P(40,30) mask=F(10,30,#000000,255)", {});
    ASSERT_TRUE(RevolveLayer(s.img, 0, 180, 0, 0, false));
    EXPECT_EQ(s.img.Layers[0].Mark.Color(0, 0), clWhite);
    EXPECT_EQ(s.img.Layers[0].Mark.Color(39, 0), clBlack);
}

TEST(Rotation, TurnsTheMaskOfAnAdjustmentLayerWithTheCanvas)
{
    TScene s("",
             "canvas=40x30 back=transparent P(40,30) | P(11,7) at(20,10) | F(40,30,#000000,0) kind=103 "
             "mask=N(40,30,4)",
             {});
    // The mask is kept to compare after four quarter turns, which must bring back each pixel.
    const QString mask = s.Value("L2.mask");
    EXPECT_FALSE(RevolveLayer(s.img, 2, 90, 0, 0, false));
    for (int i = 0; i < 4; ++i) {
        ASSERT_TRUE(RevolveImage(s.img, 90, 0, 0, false));
        // The first field of the mask's description is its size. It has to follow the canvas,
        // which changes between 40x30 and 30x40 with each turn.
        EXPECT_EQ(s.Value("L2.mask").section(':', 0, 0), s.Value("canvas"));
        EXPECT_EQ(s.Value("L2.pos"), "0,0");
    }
    EXPECT_EQ(s.Value("L2.mask"), mask);
    EXPECT_EQ(s.Value("L1.pos"), "20,10");
}

TEST(Rotation, LeavesTheDocumentAloneWhenOneLayerFails)
{
    TScene s("", "canvas=40x30 P(40,30) | P(11,7) at(20,10)", {});
    // Without its alpha plane the second layer cannot be turned. The first one must then keep its
    // data too, so nothing may be stored before all layers have succeeded.
    s.img.Layers[1].mark8 = {};
    const QString data = s.Value("L0.data");
    EXPECT_FALSE(RevolveImage(s.img, 30, 0, 0, false));
    EXPECT_EQ(s.Value("L0.data"), data);
    EXPECT_EQ(s.Value("L1.pos"), "20,10");
    EXPECT_EQ(s.Value("canvas"), "40x30");
}

TEST(Rotation, StretchesOnlyAdjustmentMasksWithTheCanvas)
{
    // Both layers get the same mask, so the kind of the layer alone decides whether its mask grows
    // from 40 to 50.
    TScene s("", "canvas=40x30 P(40,30) mask=P(40,30) | F(40,30,#000000,0) kind=103 mask=P(40,30)", {});
    ZoomCanvas(s.img, 50, 30);
    EXPECT_EQ(s.img.Layers[0].Mark.Width(), 40);
    EXPECT_EQ(s.img.Layers[1].Mark.Width(), 50);
}

TEST(Rotation, ChangesOnlyTheAngleThatATextIsDrawnWith)
{
    // Both fields start equal, which shows which one the turn changes. Plain lines and the circle
    // change UnderLineWidth; rich lines and columns change RCValue. 350 + 20 wraps to 10, while
    // 340 + 20 stays 360. -350 - 12.5 is -362.5 and ends as -2.
    const struct
    {
        int style;
        bool rich;
        int before, tenths, RCValue, UnderLineWidth;
    } cases[] = {
        {tsLines, false, 350, 200, 350, 10},     {tsLines, true, 350, 200, 10, 350},
        {tsColumns, true, -350, -125, -2, -350}, {tsCircle, true, 340, 200, 340, 360},
        {tsLines, false, 0, -900, 0, -90},       {tsLines, false, 0, -10, 0, -1},
    };
    for (const auto& c : cases) {
        TScene s("", "P(40,30)", {});
        TkvFont& font = AddText(s.img, c.style, c.rich).nFont;
        font.RCValue = font.UnderLineWidth = c.before;
        ASSERT_TRUE(RevolveLayer(s.img, 1, c.tenths, 0, 0, true));
        EXPECT_EQ(font.RCValue, c.RCValue);
        EXPECT_EQ(font.UnderLineWidth, c.UnderLineWidth);
    }
}

TEST(Rotation, KeepsASlantingTextInItsPlaceAndUnderItsMask)
{
    TScene s("", "P(300,200)", {});
    TqzLayer& text = AddText(s.img, tsLines, false);
    text.Mark = TBitmap(text.Width(), text.Height());
    text.UseMark = true;
    const QString upright = s.Value("L1.alpha");
    ASSERT_TRUE(RevolveImage(s.img, 30, 0, 0, false) && RevolveImage(s.img, -30, 0, 0, false));
    // An exact match after turning by 30 and back means that the text is drawn anew from its font;
    // pixels resampled twice would hardly return unchanged.
    EXPECT_EQ(s.Value("L1.alpha"), upright);
    // The canvas grows around its middle, so half of the growth is taken off before the position
    // is compared with the 40 and 90 where the text was put.
    EXPECT_NEAR(text.lx - (s.img.PicWidth - 300) / 2, 40, 2);
    EXPECT_NEAR(text.ly - (s.img.PicHeight - 200) / 2, 90, 2);
    ASSERT_TRUE(text.Mark.SameSize(text.Data));
    EXPECT_EQ(text.Mark.Color(text.Width() / 2, text.Height() / 2), clWhite);
}

TEST(Rotation, NeitherMakesNorUnmakesACalendar)
{
    // A layer that had 0 must not gain the mark by a turn, and one that had 1 must not lose it.
    for (const int mark : {0, 1}) {
        TScene s("", QString("P(40,30) nPenWidth=%1").arg(mark), {});
        ASSERT_TRUE(RevolveLayer(s.img, 0, 90, 0, 0, false));
        EXPECT_EQ(s.img.Layers[0].nGraphic.nPenWidth, mark);
    }
}
