/*
 * Turns pictures in space with Tkv3DDraw and checks the pixels. Angles are in tenths of a degree,
 * so 900 is a quarter turn. One test wants right angles to lose nothing; the other turns a fine
 * checkerboard by 60 degrees and wants an even grey with clean edges.
 */
#include "text3d/turned_picture.h"

#include "model/size.h"
#include "raster/planes.h"
#include "support/golden.h"

#include <gmock/gmock.h>

TEST(TurnedPicture, RightAnglesKeepEveryPixel)
{
    for (const char* picture : {"P(7,4)", "P(6,6)", "P(1,1)"}) {
        const auto [colors, alpha] = PictureOf(picture);
        const TBitmap joined = Joined(colors, alpha, 1);
        // Takes off one pixel on each side of the drawing, so that what is left has the size of
        // the flat picture and can be compared exactly.
        const auto inside = [&](int x, int y, int z) {
            const TBitmap drawn = Tkv3DDraw(colors, alpha, 2).Draw(x, y, z);
            TBitmap part(drawn.Width() - 2, drawn.Height() - 2, 32);
            for (int row = 0; row < part.Height(); ++row)
                std::copy_n(drawn.Pixels32(row + 1) + 1, part.Width(), part.Pixels32(row));
            return Fingerprint(part);
        };
        TBitmap mirrored = joined;
        for (int y = 0; y < mirrored.Height(); ++y)
            std::reverse(mirrored.Pixels32(y), mirrored.Pixels32(y) + mirrored.Width());
        EXPECT_EQ(inside(0, 0, 0), Fingerprint(joined)) << picture;
        EXPECT_EQ(inside(0, 1800, 0), Fingerprint(mirrored)) << picture;
        EXPECT_EQ(inside(0, 0, 900), Fingerprint(joined.Turned(1))) << picture;
        // A quarter turn about this axis shows the sheet edge-on, and the result is one pixel, not
        // an empty bitmap.
        EXPECT_EQ(Tkv3DDraw(colors, alpha, 1).Draw(900, 0, 0).Box(), (TRect{0, 0, 1, 1}));
    }
}

TEST(TurnedPicture, AFineCheckerboardBecomesGreyWithoutAFringe)
{
    const auto [colors, alpha] = PictureOf("C(201,201,#000000,#C8C8C8)");
    const TBitmap drawn = Tkv3DDraw(colors, alpha, 2).Draw(0, 600, 0);
    const auto height = [&](int x) {
        int rows = 0;
        for (int y = 0; y < drawn.Height(); ++y)
            rows += drawn.Pixels32(y)[x].a > 0;
        return rows;
    };
    // Perspective: the side nearer to the viewer is more than 40 rows taller.
    EXPECT_GT(height(drawn.Width() - 5), height(4) + 40);
    int soft = 0;
    for (int y = 0; y < drawn.Height(); ++y)
        for (int x = 0; x < drawn.Width(); ++x) {
            const TPixel32 pixel = drawn.Pixels32(y)[x];
            soft += pixel.a > 0 && pixel.a < 255;
            // The squares are 0 and 200, so a brighter pixel would have taken in something from
            // outside the sheet. Fully covered pixels must lie near the mean of 100.
            ASSERT_TRUE(pixel.a == 0 || pixel.g <= 200);
            // Towards the corners the sheet is sheared, and a faint trace of the squares remains.
            const int most = std::abs(y - drawn.Height() / 2) < 40 ? 8 : 20;
            ASSERT_TRUE(pixel.a < 255 || std::abs(pixel.g - 100) <= most)
                << x << ' ' << y << ' ' << int(pixel.g);
        }
    EXPECT_GT(soft, 200);
}
