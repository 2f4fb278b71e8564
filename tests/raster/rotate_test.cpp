/*
 * Checks rotation by free angles and by quarter turns. The two Turned overloads and Size adapt
 * routines that fill a new bitmap, turn one in place or merely compute a size, so that one table
 * can hold them all. The remaining tests compare rotations with each other: equivalent angles,
 * degrees against tenths, different thread counts, and a quarter turn followed by the rest.
 */
#include "raster/rotate.h"
#include "support/golden.h"

#include <gtest/gtest.h>

namespace
{
using TRevolve = bool (*)(const TBitmap&, TBitmap&, int, TColor, const TWork&);

TOperation Turned(int bits, TRevolve revolve)
{
    return [=](TScene& s) {
        return revolve(bits == 8 ? s.src8 : s.src, s.dst, s.Int(0), s.Color(1), s.img.Work());
    };
}

// Serves the quarter turns, which take no angle or colour and change their bitmap in place, so dst
// is set from the source first.
TOperation Turned(int bits, bool (*turn)(TBitmap&))
{
    return [=](TScene& s) {
        s.dst = bits == 8 ? s.src8 : s.src;
        return turn(s.dst);
    };
}

// No bitmap is made here; the two sizes come back by reference and are answered as text such as
// "40x23".
TOperation Size(void (*measure)(int, int, int, int&, int&))
{
    return [=](TScene& s) {
        int width = 0, height = 0;
        measure(s.Int(0), s.Int(1), s.Int(2), width, height);
        s.Answer("size", QString("%1x%2").arg(width).arg(height));
    };
}

TBitmap Grey(int width, int height, uint8_t value)
{
    TBitmap plane(width, height, 8);
    plane.Fill(value);
    return plane;
}
}

TEST(Rotate, MatchesTheTable)
{
    CheckTable("transform.tsv",
               {{"Revolvebmp", Turned(24, Revolvebmp)},
                {"RevolvebmpEx", Turned(24, RevolvebmpEx)},
                {"Revolvebmp8bit", Turned(8, Revolvebmp8bit)},
                {"Revolvebmp8bitEx", Turned(8, Revolvebmp8bitEx)},
                {"Revolvebmp32Bit", Turned(32, Revolvebmp32Bit)},
                {"Revolvebmp90", Turned(24, Revolvebmp90)},
                {"Revolvebmp180", Turned(24, Revolvebmp180)},
                {"Revolvebmp270", Turned(24, Revolvebmp270)},
                {"Revolvebmp8bit90", Turned(8, Revolvebmp90)},
                {"Revolvebmp8bit180", Turned(8, Revolvebmp180)},
                {"Revolvebmp8bit270", Turned(8, Revolvebmp270)},
                {"Revolvebmp32Bit90", Turned(32, Revolvebmp90)},
                {"Revolvebmp32Bit180", Turned(32, Revolvebmp180)},
                {"Revolvebmp32Bit270", Turned(32, Revolvebmp270)},
                {"AcRevolveWidth", Size(AcRevolveWidth)},
                {"AcRevolveWidthEx", Size(AcRevolveWidthEx)},
                {"AcRevolveRect", [](TScene& s) {
                     TRect box;
                     // The four corner values are outputs by reference, placed between the five
                     // integers and the closing flag.
                     AcRevolveRect(s.Int(0), s.Int(1), s.Int(2), s.Int(3), s.Int(4), box.left, box.top,
                                   box.right, box.bottom, s.Bool(5));
                     s.Answer(
                         "box",
                         QString("%1,%2,%3,%4").arg(box.left).arg(box.top).arg(box.right).arg(box.bottom));
                 }}});
}

TEST(Rotate, TakesEveryAngle)
{
    const TBitmap picture = PictureOf("P(40,23)").colors;
    const auto turned = [&](auto revolve, int value, int threads = 1) {
        TBitmap result;
        EXPECT_TRUE(revolve(picture, result, value, clBlack, TWork{threads, {}, {}}));
        return Fingerprint(result);
    };
    EXPECT_EQ(turned(Revolvebmp, 360), Fingerprint(picture));
    // Negative angles wrap round: -90 must equal 270 and -1 must equal 359.
    EXPECT_EQ(turned(Revolvebmp, -90), turned(Revolvebmp, 270));
    EXPECT_EQ(turned(Revolvebmp, -1), turned(Revolvebmp, 359));
    // One angle from each quarter, 20 + 90 x n, so that each whole turn before the remaining 20
    // degrees is used.
    for (const int value : {20, 110, 200, 290}) {
        // RevolvebmpEx counts in tenths of a degree: 20 degrees are passed as 200.
        EXPECT_EQ(turned(Revolvebmp, value), turned(RevolvebmpEx, 10 * value)) << value;
        EXPECT_EQ(turned(Revolvebmp, value), turned(Revolvebmp, value, 7)) << value;
    }
}

TEST(Rotate, TurnsByWholeQuartersAndThenByTheRest)
{
    const TBitmap picture = PictureOf("G(80,50)").colors;
    for (int quarters = 1; quarters < 4; ++quarters) {
        TBitmap whole, stepwise;
        ASSERT_TRUE(Revolvebmp(picture, whole, 90 * quarters + 20, clBlack));
        ASSERT_TRUE(Revolvebmp(picture.Turned(quarters), stepwise, 20, clBlack));
        // The sizes must agree before pixels at equal coordinates can be compared.
        ASSERT_TRUE(whole.SameSize(stepwise));
        // Only the middle 24 x 24 pixels are compared, well away from the borders, where the two
        // ways may differ.
        for (int y = whole.Height() / 2 - 12; y < whole.Height() / 2 + 12; ++y)
            for (int x = whole.Width() / 2 - 12; x < whole.Width() / 2 + 12; ++x)
                ASSERT_EQ(whole.Color(x, y), stepwise.Color(x, y)) << quarters << ": " << x << "," << y;
    }
}

TEST(Rotate, FadesThePlaneAtItsEdgesAndKeepsColoursInRange)
{
    TBitmap plane, colors, edged(60, 40);
    ASSERT_TRUE(Revolvebmp8bit(Grey(60, 40, 255), plane, 30, clBlack));
    // The middle stays solid while the corner, which the turned plane does not reach, becomes 0.
    EXPECT_EQ(plane.Row(plane.Height() / 2)[plane.Width() / 2], 255);
    EXPECT_EQ(plane.Row(0)[0], 0);
    // Left of a white first column the step to a darker second one leads beyond white.
    for (int y = 0; y < 40; ++y)
        edged.Pixels(y)[1] = {200, 200, 200};
    ASSERT_TRUE(Revolvebmp(edged, colors, 30, clWhite));
    for (int y = 0; y < colors.Height(); ++y)
        for (int x = 0; x < colors.Width(); ++x)
            ASSERT_GE(colors.Pixel(x, y).g, 200) << x << "," << y;
    EXPECT_FALSE(Revolvebmp({}, colors, 30, clWhite));
    // An empty picture and an 8-bit plane are both refused by the colour routine.
    EXPECT_FALSE(Revolvebmp(plane, colors, 30, clWhite));
}
