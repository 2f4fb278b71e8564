/*
 * Checks how bitmaps keep their pixels through changes of depth, size and palette, how numbers are
 * rounded, and when a bitmap is refused for lack of memory. Source pictures come from short
 * descriptions that PictureOf turns into bitmaps. The memory tests change shared settings through
 * QScopedValueRollback, so the former value returns when the test ends, even after a failed
 * assertion.
 */
#include "platform/bitmap.h"
#include "platform/memory.h"
#include "platform/numbers.h"
#include "platform/palette.h"
#include "support/golden.h"

#include <QScopedValueRollback>
#include <gtest/gtest.h>

#include <limits>

TEST(Numbers, RoundInTheirOwnWay)
{
    const double nan = std::numeric_limits<double>::quiet_NaN(),
                 infinity = std::numeric_limits<double>::infinity();
    // Halves tell the three apart: Round goes to the even neighbour (2.5 to 2, 3.5 to 4), Trunc
    // goes towards zero, and HalfUp takes floor(x + 0.5), so -1.5 gives -1. NaN, infinity and
    // values beyond int, such as 3e9, give 0.
    const struct
    {
        double value;
        int round, trunc, halfup;
    } cases[] = {
        {2.5, 2, 2, 3},     {3.5, 4, 3, 4},
        {-1.5, -2, -1, -1}, {-0.2, 0, 0, 0},
        {nan, 0, 0, 0},     {infinity, 0, 0, 0},
        {3e9, 0, 0, 0},     {2147483647.0, 2147483647, 2147483647, 2147483647},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Round(c.value), c.round) << c.value;
        EXPECT_EQ(Trunc(c.value), c.trunc) << c.value;
        EXPECT_EQ(HalfUp(c.value), c.halfup) << c.value;
    }
}

TEST(Bitmap, KeepsThePictureWhenItsFormatOrSizeChanges)
{
    TBitmap bitmap = PictureOf("C(3,2,#FF0000,#00FF00,#0000FF,#FFFFFF,#000000,#808080)").colors;
    for (const int bits : {1, 4, 8, 15, 16, 32}) {
        TBitmap other = bitmap;
        other.SetBits(bits);
        EXPECT_EQ(other.Bits(), bits);
        EXPECT_EQ(other.Color(0, 1), clWhite) << bits;
        EXPECT_EQ(other.Color(1, 1), clBlack) << bits;
        EXPECT_EQ(other.Color(0, 0), bits == 1 ? clBlack : ColorOf(255, 0, 0)) << bits;
        // Column 4 lies beyond the old width of 3 and has to come up white, while row 0 keeps its
        // colours.
        other.SetSize(5, 1);
        EXPECT_EQ(other.Color(4, 0), clWhite) << bits;
        EXPECT_EQ(other.Color(1, 0), bits == 1 ? clBlack : ColorOf(0, 255, 0)) << bits;
    }
    bitmap.SetBits(32);
    EXPECT_EQ(bitmap.Pixels32(0)[0].a, 0);
}

TEST(Bitmap, TakesTheNearestEntryOfItsPalette)
{
    const TBitmap noise = PictureOf("N(67,50,3)").colors;
    for (const int bits : {1, 4, 8}) {
        TBitmap few = noise;
        few.SetBits(bits);
        // The search stops at 1 << bits entries, since a 4-bit pixel cannot hold an index above
        // 15.
        const TPalette& palette = few.Palette();
        for (int y = 0; y < noise.Height(); ++y)
            for (int x = 0; x < noise.Width(); ++x)
                ASSERT_EQ(few.Color(x, y), palette[NearestEntry(palette, 1 << bits, noise.Color(x, y))]);
    }
}

TEST(Bitmap, AllTogetherStayWithinTheirMemory)
{
    const QScopedValueRollback small(MostBitmapBytes(), std::size_t(10 << 20));
    for (int round = 0; round < 2; ++round) { // the second takes the blocks that were kept
        const std::vector<TBitmap> three(3, TBitmap(1000, 800));
        const TBitmap fourth(1000, 800);
        // At three bytes a pixel each bitmap needs 2,400,000 bytes: four fit into 10,485,760, a
        // fifth does not.
        EXPECT_THROW(TBitmap(1000, 800), std::bad_alloc);
    }
}

TEST(Bitmap, LeaveOtherProgramsTheirMemory)
{
    EXPECT_GT(FreeMemory(), std::size_t(1 << 20)); // of this machine
    const QScopedValueRollback little(
        FreeMemory, +[] { return std::size_t(20 << 20); });
    const TBitmap small = TBitmap::Raw(3000, 2000);
    EXPECT_THROW(TBitmap::Raw(10'000, 5000), std::bad_alloc);
}

TEST(Bitmap, PlanesCarryTheGreyPalette)
{
    TBitmap colored(2, 1, 8);
    TPalette palette{};
    palette[7] = ColorOf(1, 2, 3);
    colored.SetPalette(palette);
    colored.Fill(7);
    EXPECT_EQ(colored.View().pixel(0, 0), qRgb(1, 2, 3));
    const TkvBitmapEx plane = colored;
    EXPECT_EQ(plane.Color(0, 0), ColorOf(7, 7, 7));
    colored.SetBits(24);
    EXPECT_EQ(colored.Color(1, 0), ColorOf(1, 2, 3));
    colored.SetBits(8);
    // The other entries are black, so index 7 comes back only if the palette outlived the 24-bit
    // stage.
    EXPECT_EQ(colored.Row(0)[0], 7);
}
