#include "support/golden.h"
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
}

TEST(Rotation, MatchesTheTable)
{
    CheckTable("transform.tsv", Operations, 3);
}

TEST(Rotation, KeepsPlanesTogetherInTenths)
{
    TScene s("", "P(40,30) mask=N(40,30,1)", {});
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
    const QString mask = s.Value("L2.mask");
    EXPECT_FALSE(RevolveLayer(s.img, 2, 90, 0, 0, false));
    for (int i = 0; i < 4; ++i) {
        ASSERT_TRUE(RevolveImage(s.img, 90, 0, 0, false));
        EXPECT_EQ(s.Value("L2.mask").section(':', 0, 0), s.Value("canvas"));
        EXPECT_EQ(s.Value("L2.pos"), "0,0");
    }
    EXPECT_EQ(s.Value("L2.mask"), mask);
    EXPECT_EQ(s.Value("L1.pos"), "20,10");
}

TEST(Rotation, LeavesTheDocumentAloneWhenOneLayerFails)
{
    TScene s("", "canvas=40x30 P(40,30) | P(11,7) at(20,10)", {});
    s.img.Layers[1].mark8 = {};
    const QString data = s.Value("L0.data");
    EXPECT_FALSE(RevolveImage(s.img, 30, 0, 0, false));
    EXPECT_EQ(s.Value("L0.data"), data);
    EXPECT_EQ(s.Value("L1.pos"), "20,10");
    EXPECT_EQ(s.Value("canvas"), "40x30");
}

TEST(Rotation, StretchesOnlyAdjustmentMasksWithTheCanvas)
{
    TScene s("", "canvas=40x30 P(40,30) mask=P(40,30) | F(40,30,#000000,0) kind=103 mask=P(40,30)", {});
    ZoomCanvas(s.img, 50, 30);
    EXPECT_EQ(s.img.Layers[0].Mark.Width(), 40);
    EXPECT_EQ(s.img.Layers[1].Mark.Width(), 50);
}
