/*
 * Checks the warps that press a layer into a rhombus, ellipse, triangle, trapezoid or
 * parallelogram. Overloaded adapters bring the different signatures into the form that the table
 * needs. Other tests warp a plain white picture onto black and count the white pixels per row or
 * column, which gives the outline as a list of lengths. The rest cover unknown kinds, growing
 * layers and calls that must change nothing.
 */
#include "raster/masks.h"
#include "support/golden.h"
#include "transform/shapes.h"

#include <gtest/gtest.h>

namespace
{
using TWarp = bool (*)(TqzImageVcl&, int, const TBitmap&, const TBitmap&, bool, bool, TColor);
using TWarpEdge = bool (*)(TqzImageVcl&, int, const TBitmap&, const TBitmap&, bool, bool, TColor, bool);
using TWarpLayout = bool (*)(TqzImageVcl&, int, const TBitmap&, const TBitmap&, bool, bool, TColor, uint8_t);
using TTrapezoid = bool (*)(TqzImageVcl&, int, const TBitmap&, const TBitmap&, bool, bool, TColor, uint8_t,
                            int);
using TBothWays = bool (*)(TqzImageVcl&, int, const TBitmap&, const TBitmap&, TColor, bool, bool, bool);

// The compiler picks among these overloads by the exact type of the function passed in. A warp
// whose parameters change therefore stops compiling here until an adapter fits it.
TOperation Warp(TWarp warp)
{
    return [=](TScene& s) { return warp(s.img, s.index, s.src, s.src8, s.Bool(0), s.Bool(1), s.Color(2)); };
}

TOperation Warp(TWarpEdge warp)
{
    return [=](TScene& s) {
        return warp(s.img, s.index, s.src, s.src8, s.Bool(0), s.Bool(1), s.Color(2), s.Bool(3));
    };
}

// The argument is read as an int and narrowed to the uint8_t of the warp, so the table has to keep
// it within 0 to 255.
TOperation Warp(TWarpLayout warp)
{
    return [=](TScene& s) {
        return warp(s.img, s.index, s.src, s.src8, s.Bool(0), s.Bool(1), s.Color(2), s.Int(3));
    };
}

TOperation Warp(TTrapezoid warp)
{
    return [=](TScene& s) {
        return warp(s.img, s.index, s.src, s.src8, s.Bool(0), s.Bool(1), s.Color(2), s.Int(3), s.Int(4));
    };
}

// Here the colour comes first and three flags follow, so the numbering of the scene's arguments
// differs from the overloads above.
TOperation Warp(TBothWays warp)
{
    return [=](TScene& s) {
        return warp(s.img, s.index, s.src, s.src8, s.Color(0), s.Bool(1), s.Bool(2), s.Bool(3));
    };
}
}

TEST(Shapes, MatchTheTable)
{
    CheckTable("transform.tsv", {{"LayerToLingXingH", Warp(LayerToLingXingH)},
                                 {"LayerToLingXingV", Warp(LayerToLingXingV)},
                                 {"LayerToEllipseH", Warp(LayerToEllipseH)},
                                 {"LayerToEllipseV", Warp(LayerToEllipseV)},
                                 {"LayerToSanjiaoXingV", Warp(LayerToSanjiaoXingV)},
                                 {"LayerToPingXingSiBanXingH", Warp(LayerToPingXingSiBanXingH)},
                                 {"LayerToPingXingSiBanXingV", Warp(LayerToPingXingSiBanXingV)},
                                 {"LayerToTiXingH", Warp(LayerToTiXingH)},
                                 {"LayerToTiXingV", Warp(LayerToTiXingV)},
                                 {"LayerToTiXingHV", Warp(LayerToTiXingHV)},
                                 {"LayerToEllipseEx", Warp(LayerToEllipseEx)},
                                 {"LayerToLingXingEx", Warp(LayerToLingXingEx)},
                                 {"layerToPingXingSiBianXingEx", [](TScene& s) {
                                      return layerToPingXingSiBianXingEx(s.img, s.index, s.src, s.src8,
                                                                         s.Bool(0), s.Bool(1), s.Color(2),
                                                                         s.Int(3), s.Int(4));
                                  }}});
}

namespace
{
// How many pixels of each row or column a white picture covers after the warp.
template <class F> std::vector<int> Lengths(int width, int height, bool columns, F&& warp)
{
    // The source is opaque white, and the warps are called with black as their colour, so white
    // marks what the shape still covers.
    TScene s("", QString("F(%1,%2,#FFFFFF,255)").arg(width).arg(height), {});
    EXPECT_TRUE(warp(s.img, s.src, s.src8));
    // One counter per column or per row. A pixel counts if it is pure white, so one blended with
    // the background at the edge is left out.
    std::vector<int> lengths(columns ? width : height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            lengths[columns ? x : y] += s.img.Layers[0].Data.Color(x, y) == clWhite;
    return lengths;
}

std::vector<int> TrapezoidLengths(bool columns, int width, int height, int opn, int side)
{
    return Lengths(width, height, columns,
                   [=](TqzImageVcl& img, const TBitmap& colors, const TBitmap& alpha) {
                       // Both functions have the same type, so one expression can choose between
                       // them. Columns belong to the V form and rows to the H form.
                       return (columns ? LayerToTiXingV : LayerToTiXingH)(img, 0, colors, alpha, true, false,
                                                                          clBlack, opn, side);
                   });
}
}

TEST(Shapes, GiveEachTrapezoidItsOwnLengths)
{
    // Kind 0 grows evenly from the side to the full width: 4 + 1.5 per row gives 4, 5.5, 7, 8.5
    // and 10, and the halves come out as 6 and 8.
    EXPECT_EQ(TrapezoidLengths(false, 10, 5, 0, 4), (std::vector{4, 6, 7, 8, 10}));
    // (11 - 5) / 2 leaves a slope of 3 rows, so each row gains 10 / 3. The shape is not
    // symmetrical: it starts at 0 but ends at 3.
    EXPECT_EQ(TrapezoidLengths(false, 10, 11, 1, 5), (std::vector{0, 3, 7, 10, 10, 10, 10, 10, 10, 7, 3}));
    // (100 - 51) / 2 is 24 in whole numbers, so a column gains 100 / 24, about 4.17. Column 24 is
    // the first full one, and column 78 is one step down again at 96.
    const auto band = TrapezoidLengths(true, 100, 100, 0, 51);
    EXPECT_EQ((std::vector{band[0], band[24], band[76], band[77], band[78]}),
              (std::vector{0, 100, 100, 100, 96}));
    // The slope takes a single column here: the first is empty and the next already has the full
    // height of 9.
    EXPECT_EQ(TrapezoidLengths(true, 6, 9, 2, 4), (std::vector{0, 9, 9, 9, 9, 9}));
    EXPECT_EQ(TrapezoidLengths(true, 5, 9, 8, 4), (std::vector{0, 9, 9, 9, 9}));
    // Kinds 9 and 3 both run from the height 8 down to the side 4, but kind 9 keeps its second
    // column full where kind 3 already loses a pixel.
    EXPECT_EQ(TrapezoidLengths(true, 5, 8, 9, 4), (std::vector{8, 8, 7, 6, 4}));
    EXPECT_EQ(TrapezoidLengths(true, 5, 8, 3, 4), (std::vector{8, 7, 6, 5, 4}));
}

TEST(Shapes, FillEachKindOfTrapezoid)
{
    constexpr int width = 120, height = 90, side = 31;
    // The mask drawn for the same side and kind serves as a second opinion on the shape. Kinds
    // beyond those of a warp are left to a test of their own.
    for (const TTrapezoid warp : {LayerToTiXingH, LayerToTiXingV, LayerToTiXingHV}) {
        for (int opn = 0; opn < (warp == LayerToTiXingHV ? 4 : 12); ++opn) {
            TScene s("", QString("F(%1,%2,#FFFFFF,255)").arg(width).arg(height), {});
            ASSERT_TRUE(warp(s.img, 0, s.src, s.src8, true, false, clBlack, opn, side));
            TBitmap shape(width, height, 8);
            DrawTiXingMask8(side, clBlack, shape, opn);
            int differing = 0;
            // Both pictures are cut at half brightness, so soft edges count as inside or outside.
            // The bound of 3 * 120 = 360 is small beside the 10800 pixels of the picture, and a
            // wrong kind or a mirrored shape would exceed it wherever the outlines clearly differ.
            for (int y = 0; y < height; ++y)
                for (int x = 0; x < width; ++x)
                    differing += (s.img.Layers[0].Data.Pixel(x, y).g > 127) != (shape.Row(y)[x] > 127);
            EXPECT_LT(differing, 3 * width) << opn; // only along the slanting sides
        }
    }
}

TEST(Shapes, CountTheTriangleFromItsLastColumn)
{
    const auto rhombus =
        Lengths(10, 100, true, [](TqzImageVcl& img, const TBitmap& colors, const TBitmap& alpha) {
            return LayerToLingXingV(img, 0, colors, alpha, true, false, clBlack);
        });
    const auto triangle =
        Lengths(10, 100, true, [](TqzImageVcl& img, const TBitmap& colors, const TBitmap& alpha) {
            return LayerToSanjiaoXingV(img, 0, colors, alpha, true, false, clBlack, 0);
        });
    // Half of 10 columns climbs 100 pixels, so a column is worth 20. Column 6 is one step past the
    // middle of the rhombus, which leaves 80. The triangle has 60, three steps for the three
    // columns up to its last one, 9.
    EXPECT_EQ(rhombus[6], 80);
    EXPECT_EQ(triangle[6], 60);
}

TEST(Shapes, OnlyTrimTheAlphaPlaneForAnUnknownKind)
{
    TScene s("", "P(20,16)", {});
    const QString before = s.Value("data");
    // 4 is one past the kinds of this warp. The call still succeeds and leaves the colours alone,
    // but the alpha plane is cut to a shape: the upper right corner becomes 0 while the lower
    // middle keeps its value.
    ASSERT_TRUE(LayerToTiXingHV(s.img, 0, s.src, s.src8, true, true, clBlack, 4, 5));
    EXPECT_EQ(s.Value("data"), before);
    EXPECT_EQ(s.img.Layers[0].mark8.Row(15)[10], s.src8.Row(15)[10]);
    EXPECT_EQ(s.img.Layers[0].mark8.Row(0)[19], 0);
}

TEST(Shapes, SkewKeepsThePlanesTogether)
{
    TScene s("", "P(20,16)", {});
    // A skew of 6 widens the layer from 20 to 26, so colours and alpha must be replaced together.
    // The new corner is opaque white here even though black is passed as the colour.
    ASSERT_TRUE(layerToPingXingSiBianXingEx(s.img, 0, s.src, s.src8, false, false, clBlack, 6, -4));
    const TqzLayer& layer = s.img.Layers[0];
    EXPECT_EQ(layer.Width(), 26);
    EXPECT_TRUE(layer.mark8.SameSize(layer.Data));
    EXPECT_EQ(layer.Data.Color(0, 0), clWhite);
    EXPECT_EQ(layer.mark8.Row(0)[0], 255);
}

TEST(Shapes, WriteNothingWhereTheyCannotWork)
{
    TScene s("", "P(20,16)", {});
    // One column more than the layer has is enough to be refused. Some calls below pair this alpha
    // with the fitting source, so the size of each plane has to be checked.
    const TBitmap larger(21, 16), alpha(21, 16, 8);
    const QString before = s.Value("data");
    // The scene has one layer, so 1 is the first index past it and MaxLayers the first past what
    // an image can hold.
    for (const int index : {-1, 1, MaxLayers})
        EXPECT_FALSE(LayerToLingXingH(s.img, index, s.src, s.src8, true, true, clBlack));
    EXPECT_FALSE(LayerToEllipseEx(s.img, 0, larger, alpha, clBlack, true, true, true));
    EXPECT_FALSE(LayerToTiXingHV(s.img, 0, larger, alpha, true, true, clBlack, 0, 5));
    EXPECT_FALSE(LayerToEllipseEx(s.img, 0, s.src, alpha, clBlack, true, true, true));
    EXPECT_FALSE(layerToPingXingSiBianXingEx(s.img, 0, larger, alpha, true, true, clBlack, 3, 3));
    EXPECT_FALSE(layerToPingXingSiBianXingEx(s.img, 0, s.src, alpha, true, true, clBlack, 3, 3));
    EXPECT_EQ(s.Value("data"), before);
}
