/*
 * Runs the layer operations on small pictures and compares the outcome with values worked out by
 * hand or by slow loops that follow the same rule pixel by pixel. For hand-made grey numbers, Grey
 * builds the bitmap, Made puts it into a document, runs one operation with an untouched copy as
 * its source, and ValuesOf turns the layer back into numbers. Larger generated pictures are
 * compared by fingerprint or at chosen pixels. Operations that draw random numbers are judged by
 * the range of their results, by the set of places they reach, or by seeding the generator again.
 */
#include "adjust/adjust.h"
#include "adjust/layers.h"
#include "platform/numbers.h"
#include "platform/random.h"
#include "support/golden.h"

#include <gtest/gtest.h>

#include <numbers>
#include <set>

namespace
{
using TValues = std::vector<int>;

// Grey pictures and planes by their values, row by row.
TBitmap Grey(int width, const TValues& values, int bits = 24)
{
    // The height comes from the number of values, which must be a multiple of the width: with a
    // remainder the loop below would write past the last row.
    TBitmap bitmap(width, int(values.size()) / width, bits);
    // Each value fills the bytes of its pixel: 3 at 24 bits, which makes it grey, and 1 at 8 bits,
    // which makes a plane. With width 3 and 24 bits, value 4 goes to row 1, bytes 3 to 5.
    for (std::size_t i = 0; i < values.size(); ++i)
        std::fill_n(bitmap.Row(i / width) + i % width * bits / 8, bits / 8, uint8_t(values[i]));
    return bitmap;
}

// Reads only the first byte of each pixel. That is enough for grey pictures and 8-bit planes; of a
// coloured picture it gives the blue alone.
TValues ValuesOf(const TBitmap& bitmap)
{
    TValues values;
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x)
            values.push_back(bitmap.Row(y)[x * bitmap.Bits() / 8]);
    return values;
}

// What an operation makes of a grey picture, also through a selection with one value everywhere.
using TOperate = std::function<bool(TqzImageVcl& img, const TBitmap& source)>;
// The source handed to the operation is a separate bitmap, so writes to the layer cannot reach it.
// A negative selected means no selection; 0 to 255 lays a mask of that value over the whole
// picture. A refusal fails the test, so calls that are meant to be refused are passed with a "!"
// in front.
TValues Made(int width, const TValues& values, const TOperate& operate, int selected = -1)
{
    const TBitmap picture = Grey(width, values);
    const auto img = With(picture);
    if (selected >= 0)
        Select(*img, {}, Grey(width, TValues(values.size(), selected), 8));
    EXPECT_TRUE(operate(*img, picture));
    return ValuesOf(img->Layers[0].Data);
}

// A single white pixel in the middle of a black square.
TValues Point(int side)
{
    // For an odd side only: 9 gives place 40, which is row 4, column 4. With an even side the
    // white pixel would lie at the start of a row.
    TValues values(side * side);
    values[side * side / 2] = 255;
    return values;
}
}

// Captures by value, so loop variables and a matrix are taken as they are at that moment. The
// source may go unused because some operations read the layer itself.
#define CALL(call) [=](TqzImageVcl& img, [[maybe_unused]] const TBitmap& src) { return call; }

TEST(Effects, EmbossesFromEachSide)
{
    // Expected values of the centre pixel, 5, for each side; side 8 leaves it alone. The light
    // form adds 100 to the difference from one neighbour: side 0 looks below, 5 - 8 + 100 = 97.
    // The strong form compares whole rows there: 1 + 2 + 3 - 7 - 8 - 9 + 100 = 82. The coloured
    // form adds the difference to the pixel: 5 + 5 - 8 = 2.
    const TValues picture{1, 2, 3, 4, 5, 6, 7, 8, 9}, light{97, 96, 99, 102, 103, 104, 101, 98, 5},
        strong{82, 90, 94, 102, 118, 110, 106, 98, 5}, color{2, 1, 4, 7, 8, 9, 6, 3, 5};
    for (uint8_t side = 0; side < 9; ++side) {
        EXPECT_EQ(Made(3, picture, CALL(LayerFudiao(img, 0, src, 100, side)))[4], light[side]);
        EXPECT_EQ(Made(3, picture, CALL(LayerFudiao2(img, 0, src, 100, side)))[4], strong[side]);
        EXPECT_EQ(Made(3, picture, CALL(LayerCaiSeFuDiao(img, 0, src, 2, side)))[4], color[side]);
    }
    // Covers the limits. The first pixel gives 0 - 200 + 128 = -72 and shows 72, the size without
    // the sign; the second gives 328 and stops at 255; the last has no row below, is compared with
    // itself and gets 128.
    EXPECT_EQ(Made(1, {0, 200, 0}, CALL(LayerFudiao(img, 0, src, 128, 0))), (TValues{72, 255, 128}));
    // The mask value 51 is a fifth of 255, so each pixel goes a fifth of the way to the results
    // above: 0 to 72 gives 14, 200 to 255 gives 211, 0 to 128 gives 26.
    EXPECT_EQ(Made(1, {0, 200, 0}, CALL(LayerfudiaoWithSelRgn(img, 0, src, 128, 0)), 51),
              (TValues{14, 211, 26}));
}

TEST(Effects, SharpensAwayFromTheUpperLeft)
{
    // The strength counts in tenths of the difference: 120 + 20 * 0.5 = 130. The selected form
    // below ends at 120 + 20 * 1.5 = 150.
    EXPECT_EQ(Made(2, {100, 120}, CALL(LayerRuiHua(img, 0, src, 5))), (TValues{100, 130}));
    // A selection gets one step more.
    EXPECT_EQ(Made(2, {100, 120}, CALL(LayerRuiHuaWithSelRgn(img, 0, src, 5)), 255), (TValues{100, 150}));
}

TEST(Effects, SoftensFromACopyOrInPlace)
{
    const auto row = [](const TOperate& operate, int y) {
        const TValues all = Made(9, Point(9), operate);
        return TValues(all.begin() + 9 * y, all.begin() + 9 * y + 9);
    };
    // From a copy, each pixel near the point gets 255 / 9 = 28. In place, pixels already softened
    // count again: after 28 comes (255 + 28) / 9 = 31, and the trail runs on to the right with 31
    // / 9 = 3. Reading from a copy in the second operation would break these rows.
    EXPECT_EQ(row(CALL(LayerRouhua(img, 0)), 3), (TValues{0, 0, 0, 28, 28, 28, 0, 0, 0}));
    EXPECT_EQ(row(CALL(LayerRouhua1(img, 0)), 3), (TValues{0, 0, 0, 28, 31, 31, 3, 0, 0}));
    EXPECT_EQ(row(CALL(LayerRouhua1(img, 0)), 4), (TValues{0, 0, 3, 35, 42, 11, 5, 0, 0}));
    // This one averages the four direct neighbours without the pixel itself, also in place. Above
    // the point it gives 255 / 4 = 63; the point itself then gets (63 + 63) / 4 = 31 from the
    // pixels above and to the left, which are already done.
    EXPECT_EQ(row(CALL(LayerBlur(img, 0)), 3)[4], 63);
    EXPECT_EQ(row(CALL(LayerBlur(img, 0)), 4), (TValues{0, 0, 0, 63, 31, 11, 3, 0, 0}));
    // Mixed pixels feed the next ones.
    EXPECT_EQ(Made(2, {0, 200}, CALL(LayerBlurWithSelRgn(img, 0)), 128), (TValues{25, 178}));
    // A full mask must give just what the plain operation gives, including its trail. The other
    // selected form does not mix by the mask: at 254 it still leaves the picture untouched.
    EXPECT_EQ(Made(9, Point(9), CALL(LayerRouhuaWithSelrgn1(img, 0)), 255),
              Made(9, Point(9), CALL(LayerRouhua1(img, 0))));
    EXPECT_EQ(Made(9, Point(9), CALL(LayerRouhuaWithSelrgn(img, 0)), 254), Point(9));
}

TEST(Effects, FiltersWithAnyWeights)
{
    // The weight at 24 acts on the pixel itself, as the results show, and the other weights stay
    // zero, so each expected value follows from one product.
    TMatrixRcd matrix{};
    // Weight and divisor are equal, so the picture must come back. The product 255 * 2147483647
    // does not fit in 32 bits and has to be formed in a wider type.
    matrix.nValue[24] = matrix.nDivValue = std::numeric_limits<int>::max();
    matrix.nLineScan[3] = matrix.nRed = matrix.nGreen = matrix.nBlue = 77; // as a file may hold them
    EXPECT_EQ(Made(1, {255, 9}, CALL(LayerCustomEffect(img, 0, matrix))), (TValues{255, 9}));
    // The smallest int divided by -1 has no result in an int either. The wide quotient is huge for
    // 255 and is cut to 255, while 0 stays 0.
    matrix.nValue[24] = std::numeric_limits<int>::min();
    matrix.nDivValue = -1;
    EXPECT_EQ(Made(1, {255, 0}, CALL(LayerCustomEffect(img, 0, matrix))), (TValues{255, 0}));
    // For pixel 1 the quotient -7 / 2 cut towards zero is -3, and adding 5 gives 2; rounding down
    // to -4 would give 1. Pixel 0 shows the added 5 alone.
    matrix.nValue[24] = -7;
    matrix.nDivValue = 2;
    matrix.nAddValue = 5;
    EXPECT_EQ(Made(1, {1, 0}, CALL(LayerCustomEffect(img, 0, matrix))), (TValues{2, 5}));
    // A divisor of zero is refused and the layer stays as it was.
    matrix.nDivValue = 0;
    EXPECT_EQ(Made(1, {1, 0}, CALL(!LayerCustomEffect(img, 0, matrix))), (TValues{1, 0}));
    // With no channel switched on there is nothing to divide, so the same zero divisor is accepted
    // and the picture is kept.
    matrix.nRed = matrix.nGreen = matrix.nBlue = 0;
    EXPECT_EQ(Made(1, {1, 0}, CALL(LayerCustomEffect(img, 0, matrix))), (TValues{1, 0}));
}

TEST(Effects, LooksThroughWindowsOfAnySize)
{
    // Both sides are smaller than the largest windows: radius 50 reaches past the opposite edges
    // from anywhere, and 23 rows do not divide evenly among the three threads set below.
    constexpr int width = 37, height = 23;
    const TBitmap picture = PictureOf("N(37,23,5)").colors;
    const auto img = With(picture);
    img->CanUseThread = true;
    img->ThreadCount = 3;
    // The sorted blues of a window.
    const auto window = [&](int x, int y, int before, int after) {
        // Slow reference: places beyond the edge repeat the nearest edge pixel, so the window
        // holds the same number of values everywhere. Sorting puts the smallest value first, the
        // largest last and the median in the middle.
        TValues values;
        for (int dy = -before; dy <= after; ++dy)
            for (int dx = -before; dx <= after; ++dx)
                values.push_back(picture.Pixel(Clamp(x + dx, 0, width - 1), Clamp(y + dy, 0, height - 1)).b);
        std::sort(values.begin(), values.end());
        return values;
    };
    // The operation has already run when this is entered, since its result is an argument. A
    // failed ASSERT leaves only this lambda, and the loop over the radii goes on. The points take
    // in two opposite corners, the right edge and the inside.
    const auto check = [&](bool done, auto expected) {
        ASSERT_TRUE(done);
        for (const TPoint p : {TPoint{0, 0}, TPoint{5, 12}, TPoint{20, 9}, TPoint{36, 3}, TPoint{36, 22}})
            EXPECT_EQ(img->Layers[0].Data.Pixel(p.x, p.y).b, expected(p.x, p.y)) << p.x << "," << p.y;
    };
    for (const int radius : {1, 3, 8, 30, 50}) {
        SCOPED_TRACE(radius);
        // Mode 0 takes the smallest value of the window and mode 2 the largest.
        check(LayerSameValue(*img, 0, picture, radius, 0),
              [&](int x, int y) { return window(x, y, radius, radius).front(); });
        check(LayerSameValue(*img, 0, picture, radius, 2),
              [&](int x, int y) { return window(x, y, radius, radius).back(); });
        check(LayerZhongJianZhi(*img, 0, picture, radius), [&](int x, int y) {
            const TValues values = window(x, y, radius, radius);
            return values[values.size() / 2];
        });
        // The mean uses an even window, one place shorter to the right and below: radius 1 covers
        // 2 by 2 pixels, from -1 to 0 each way. The division drops the fraction.
        check(LayerPJBluer(*img, 0, picture, radius), [&](int x, int y) {
            const TValues values = window(x, y, radius, radius - 1);
            return std::accumulate(values.begin(), values.end(), 0) / int(values.size());
        });
    }
    // Radius 0 leaves a window of one pixel, so the source comes back unchanged.
    EXPECT_TRUE(LayerSameValue(*img, 0, picture, 0, 1));
    EXPECT_EQ(Fingerprint(img->Layers[0].Data), Fingerprint(picture));
    // Without a radius there is no median, and the source comes back.
    img->Layers[0].Data.Fill(0);
    EXPECT_FALSE(LayerZhongJianZhi(*img, 0, picture, 0));
    EXPECT_EQ(Fingerprint(img->Layers[0].Data), Fingerprint(picture));
    EXPECT_FALSE(LayerPJBluer(*img, 0, picture, 0));
    // A layer without pixels counts as done rather than refused, even if the source has another
    // size or is that empty layer itself.
    img->Layers[0].Data = TBitmap(0, 5);
    EXPECT_TRUE(LayerPJBluer(*img, 0, picture, 3));
    EXPECT_TRUE(LayerPJBluer(*img, 0, img->Layers[0].Data, 3));
}

TEST(Effects, BlowsInEachDirection)
{
    // 750 stands for three quarters taken from the neighbour the wind comes from. Direction 0
    // takes it from above: 90 / 4 + 0 = 22.5, shown as 22. Direction 2 takes it from the left and
    // works in place: 200 / 4 = 50, then 40 / 4 + 50 * 3 / 4 = 47.5, shown as 48. Pixels without
    // such a neighbour keep their value, and direction 8 changes nothing.
    const TValues blown[] = {
        {0, 200, 40, 22, 152, 92},   {0, 200, 40, 90, 68, 72},   {0, 50, 48, 90, 70, 115},
        {0, 118, 102, 90, 70, 115},  {68, 58, 198, 90, 10, 250}, {85, 90, 40, 90, 10, 250},
        {60, 80, 40, 165, 190, 250}, {60, 80, 40, 66, 32, 250},  {0, 200, 40, 90, 10, 250}};
    for (uint8_t direction = 0; direction < 9; ++direction)
        EXPECT_EQ(Made(3, {0, 200, 40, 90, 10, 250}, CALL(LayerJFXG(img, 0, 750, direction))),
                  blown[direction])
            << int(direction);
}

TEST(Effects, AddsNoise)
{
    const TBitmap picture = PictureOf("F(40,30,#808080,255)").colors;
    const auto img = With(picture);
    const TBitmap& made = img->Layers[0].Data;
    // Counts pixels whose red and green differ. On an even grey picture that tells noise drawn for
    // each channel from noise shared by the three.
    const auto colored = [&] {
        int count = 0;
        for (int y = 0; y < 30; ++y)
            for (int x = 0; x < 40; ++x)
                count += made.Pixel(x, y).r != made.Pixel(x, y).g;
        return count;
    };
    EXPECT_TRUE(LayerAddColors(*img, 0, picture, 0, false));
    EXPECT_EQ(Fingerprint(made), Fingerprint(picture));
    EXPECT_TRUE(LayerAddColors(*img, 0, picture, 100, true));
    const QString first = Fingerprint(made);
    EXPECT_EQ(colored(), 0);
    // The same call again must differ, so the generator runs on between calls instead of starting
    // afresh.
    EXPECT_TRUE(LayerAddColors(*img, 0, picture, 100, true));
    EXPECT_NE(Fingerprint(made), first);
    EXPECT_TRUE(LayerAddColors(*img, 0, picture, 10, false));
    // The bound stays below the 1200 pixels because red and green may get the same noise by
    // chance.
    EXPECT_GT(colored(), 1000);
    const TValues values = ValuesOf(made);
    EXPECT_EQ(*std::ranges::min_element(values), 115); // 90 % of 128
    // The upper end is 128 * 1.1 = 140.8, rounded to 141. Reaching both ends exactly relies on
    // 1200 pixels being enough draws to hit them.
    EXPECT_EQ(*std::ranges::max_element(values), 141);
}

TEST(Effects, PaintsInOil)
{
    // A dark pixel spreads up and left by up to two, then by one around.
    TValues picture(11 * 11, 255);
    picture[5 * 11 + 5] = 0;
    std::set<int> dark;
    // One run shows only some of the places the dark pixel can reach. Collecting 200 runs fills
    // the whole set, which is then compared exactly, so a place too far and a place never reached
    // both fail.
    for (int i = 0; i < 200; ++i) {
        const TValues made = Made(11, picture, CALL(LayerYouhuaXG(img, 0)));
        for (int place = 0; place < 121; ++place)
            if (made[place] == 0)
                dark.insert(place);
    }
    std::set<int> expected;
    // From row and column 5, two steps up or left give 3 to 5, and one more around gives 2 to 6.
    for (int y = 2; y <= 6; ++y)
        for (int x = 2; x <= 6; ++x)
            expected.insert(11 * y + x);
    EXPECT_EQ(dark, expected);
    // The result does not depend on the random numbers: the 5 sits in the last corner, where a
    // move right or down ends on itself, and its spread by one covers the other three pixels.
    EXPECT_EQ(Made(2, {9, 7, 8, 5}, CALL(LayerYouhuaXG(img, 0))), (TValues{5, 5, 5, 5}));
    EXPECT_EQ(Made(11, picture, CALL(LayerYouhuaXGWithSelrgn(img, 0)), 0), picture);
}

TEST(Effects, SpraysPixelsWithTheirAlpha)
{
    // Each value is its own place, so a result tells where the pixel was taken from. Colours and
    // alpha hold the same numbers, which lets the lambda below prove that both planes moved
    // together.
    TValues values(100);
    std::iota(values.begin(), values.end(), 0);
    const TBitmap colors = Grey(10, values), alpha = Grey(10, values, 8);
    const auto img = With(colors);
    const auto spray = [&](int radius) {
        EXPECT_TRUE(LayerSpray(*img, 0, colors, alpha, radius));
        EXPECT_EQ(ValuesOf(img->Layers[0].mark8), ValuesOf(img->Layers[0].Data));
        return ValuesOf(img->Layers[0].Data);
    };
    // Moves run from 0 to radius - 1, so radius 1 moves nothing.
    EXPECT_EQ(spray(1), values);
    SeedRandom(7);
    const TValues first = spray(2);
    std::set<int> moves;
    // The last row and column are left out because a move there would leave the picture. Elsewhere
    // the difference is the move itself: 1 is a step right, 10 a step down, 11 both.
    for (int i = 0; i < 100; ++i)
        if (i % 10 < 9 && i < 90)
            moves.insert(first[i] - i);
    EXPECT_EQ(moves, (std::set{0, 1, 10, 11}));
    // Without a new seed the sequence goes on and the picture differs; seeding with 7 again must
    // bring back the first one.
    EXPECT_NE(spray(2), first);
    SeedRandom(7);
    EXPECT_EQ(spray(2), first);
}

TEST(Effects, LaysTiles)
{
    const auto planes = PictureOf("P(23,17)");
    const auto img = With(planes.colors);
    const TqzLayer& layer = img->Layers[0];
    const auto reset = [&] {
        img->Layers[0].Data = planes.colors;
        img->Layers[0].mark8 = planes.alpha;
    };
    for (uint8_t gaps = 0; gaps < 4; ++gaps) { // the remainder at the edges is tiled too
        reset();
        // Five tiles across 17 rows are 3 pixels high, and a tenth of that is less than one pixel.
        // No tile moves, so none of the four ways to fill gaps may show.
        EXPECT_TRUE(LayertoPinTie(*img, 0, planes.colors, 5, 0.1, clBlack, gaps));
        EXPECT_EQ(Fingerprint(layer.Data), Fingerprint(planes.colors));
        EXPECT_EQ(Fingerprint(layer.mark8), Fingerprint(planes.alpha));
        // Eighteen tiles in 17 rows would be 17 / 18 = 0 pixels high. The refusal must leave both
        // planes as they were.
        EXPECT_FALSE(LayertoPinTie(*img, 0, planes.colors, 18, 0.1, clBlack, gaps)); // no pixel for a tile
        EXPECT_EQ(Fingerprint(layer.Data), Fingerprint(planes.colors));
        EXPECT_EQ(Fingerprint(layer.mark8), Fingerprint(planes.alpha));
    }
    img->Layers[0].mark8.Fill(200);
    // Now tiles move by up to their own size, and this way of filling leaves the gaps transparent.
    // Alpha holds just 0 and 200, so tiles are moved whole and never blended.
    EXPECT_TRUE(LayertoPinTie(*img, 0, planes.colors, 2, 1, clBlack, 2));
    const TValues alpha = ValuesOf(layer.mark8);
    EXPECT_EQ(std::set(alpha.begin(), alpha.end()), (std::set{0, 200}));
}

TEST(Effects, ScattersOnlyThroughTheSelection)
{
    // Three operations with random results, so the test below checks how far the values go and not
    // the values themselves.
    const TOperate twins[] = {
        CALL(LayerAddColorsWithSelrgn(img, 0, src, 100, true)),
        CALL(LayerSprayWithSelrgn(img, 0, src, Grey(40, ValuesOf(src), 8), 9)),
        CALL(LayertoPinTieWithSelrgn(img, 0, src, 8, 1, clBlack, 0)),
    };
    const TValues picture = ValuesOf(PictureOf("N(40,30,2)").colors);
    for (const TOperate& twin : twins) {
        // A fifth of the way in the left half, nothing beside the mask.
        const auto img = With(Grey(40, picture), 7, -3);
        Select(*img, {-3, -3}, Grey(30, TValues(30 * 30, 51), 8));
        EXPECT_TRUE(twin(*img, Grey(40, picture)));
        const TValues made = ValuesOf(img->Layers[0].Data);
        int furthest[2] = {};
        // The mask spans 30 columns from -3 to 26 and the layer starts at 7, so it covers layer
        // columns 0 to 19, the left half. There a change is at most 255 / 5 = 51, and among 600
        // random pixels the largest should come near it.
        for (int i = 0; i < 40 * 30; ++i)
            furthest[i % 40 / 20] = std::max(furthest[i % 40 / 20], std::abs(made[i] - picture[i]));
        EXPECT_NEAR(furthest[0], 41, 10);
        EXPECT_EQ(furthest[1], 0);
    }
}

TEST(Effects, TakesTheLayersOwnPlanesAsSources)
{
    using TWithPlanes = bool (*)(TqzImageVcl&, const TBitmap&, const TBitmap&);
// Captures nothing, so each lambda turns into a plain function pointer and the table needs no
// wrapper.
#define WITH(call)                                                                                           \
    [](TqzImageVcl& img, const TBitmap& src, [[maybe_unused]] const TBitmap& alpha) { return call; }
    const TWithPlanes operations[] = {
        WITH(LayerWFTile(img, 0, src, alpha, 2, 8, 100)),
        WITH(LayerTile(img, 0, src, alpha, 3)),
        WITH(LayerFudiao2(img, 0, src, 128, 4)),
        WITH(LayerSameValueWithSelrgn(img, 0, src, 2, 1)),
        WITH(LayerToWeiyiWithSelRgn(img, 0, src, 5, 3, clBlack, 0)),
        WITH(LayerTouying(img, 0, src, 4, -2, clBlack, 0.5)),
        WITH(LayerWaveWithSelrgn(img, 0, src, alpha, 5, 5, 4, false, false, clWhite)),
        WITH(LayerDtBlurWithSelRgn(img, 0, 20, 9, src, alpha)),
        WITH(LayerRotateBlur(img, 0, src, alpha, 9, 0, 0, true)),
    };
    const auto planes = PictureOf("N(70,66,4)");
    const auto document = [&] {
        auto img = With(planes.colors);
        img->Layers[0].mark8 = planes.alpha;
        Select(*img, {3, 2}, planes.alpha);
        return img;
    };
    for (const TWithPlanes& operate : operations) {
        SCOPED_TRACE(&operate - operations);
        // Three equal documents: one whose own planes are the sources, one fed from separate
        // copies, and one for the refused call.
        const auto own = document(), apart = document(), refused = document();
        const TqzLayer& layer = own->Layers[0];
        // The layer is source and target at once. An operation that reads pixels it has already
        // overwritten gives another picture here than with separate planes.
        EXPECT_TRUE(operate(*own, layer.Data, layer.mark8) && operate(*apart, planes.colors, planes.alpha));
        EXPECT_EQ(Fingerprint(layer.Data), Fingerprint(apart->Layers[0].Data));
        EXPECT_EQ(Fingerprint(layer.mark8), Fingerprint(apart->Layers[0].mark8));

        // Sources that are too small do not even move the selection.
        EXPECT_FALSE(operate(*refused, TBitmap(70, 65), TBitmap(70, 65, 8)));
        EXPECT_EQ(Fingerprint(refused->Layers[0].Data), Fingerprint(planes.colors));
        EXPECT_EQ(refused->SelRgn.Lx, 3);
    }
}

TEST(Effects, MovesThePicture)
{
    const TValues picture{1, 2, 3, 4};
    const auto moved = [&](int dx, uint8_t uncovered) {
        return Made(4, picture, CALL(LayerToWeiyi(img, 0, src, dx, 0, ColorOf(9, 9, 9), uncovered)));
    };
    // The last argument chooses what fills the uncovered columns. 0 wraps around, also for moves
    // longer than the picture: -9 in a width of 4 is the same as -1.
    EXPECT_EQ(moved(1, 0), (TValues{4, 1, 2, 3}));
    EXPECT_EQ(moved(-9, 0), (TValues{2, 3, 4, 1}));
    // 1 repeats the edge pixel, 2 takes the given colour, and 3 leaves what the layer held there,
    // so the old 1 and 2 stay in front of the moved 1 and 2.
    EXPECT_EQ(moved(-1, 1), (TValues{2, 3, 4, 4}));
    EXPECT_EQ(moved(2, 2), (TValues{9, 9, 1, 2}));
    EXPECT_EQ(moved(2, 3), (TValues{1, 2, 1, 2}));
}

TEST(Effects, CastsAShadowOutsideTheLayer)
{
    const TBitmap picture = PictureOf("F(10,8,#C86432,255)").colors;
    const auto img = With(picture, 100, 50);
    TqzLayer& layer = img->Layers[0];
    layer.UseMark = true;
    layer.Mark = PictureOf("F(10,8,#000000,255)").colors;
    EXPECT_TRUE(LayerTouying(*img, 0, picture, -3, 2, ColorOf(100, 0, 20), 0.5));
    // The layer grows to hold both: the shadow lies 3 to the left and 2 lower, so the left edge
    // goes from 100 to 97, the width to 13 and the height to 10. The top stays at 50.
    EXPECT_EQ((TRect{layer.lx, layer.ly, layer.Width(), layer.Height()}), (TRect{97, 50, 13, 10}));
    EXPECT_TRUE(layer.mark8.SameSize(layer.Data) && layer.Mark.SameSize(layer.Data));
    // Beside both, on the shadow, on the picture, on both.
    const TPoint places[] = {{0, 0}, {0, 9}, {12, 0}, {9, 7}};
    // Written blue, green, red. The shadow is its colour at half strength, {10, 0, 50}, with alpha
    // 128. Where it meets the picture it is subtracted: {50, 100, 200} less {10, 0, 50} is {40,
    // 100, 150}. The added room gets mask 255, the picture keeps its 0.
    const TPixel colors[] = {{}, {10, 0, 50}, {50, 100, 200}, {40, 100, 150}};
    const int alphas[] = {0, 128, 255, 255}, masks[] = {255, 255, 0, 0};
    for (int i = 0; i < 4; ++i) {
        const auto [x, y] = places[i];
        EXPECT_EQ(layer.Data.Pixel(x, y), colors[i]) << i;
        EXPECT_EQ(layer.mark8.Row(y)[x], alphas[i]) << i;
        EXPECT_EQ(layer.Mark.Pixel(x, y).g, masks[i]) << i;
    }
}

TEST(Effects, FadesTheEdgesOfATile)
{
    const auto planes = PictureOf("G(64,48)");
    const auto img = With(planes.colors);
    const TBitmap& made = img->Layers[0].Data;
    const auto make = [&](int mode, int width, int percent = 100) {
        // Puts the picture back first, so no call builds on the result of an earlier one.
        img->Layers[0].Data = planes.colors;
        return LayerWFTile(*img, 0, planes.colors, planes.alpha, mode, width, percent);
    };
    // A band that does not fit twice changes nothing.
    EXPECT_FALSE(make(0, 33) || make(1, 25) || make(2, 25));
    EXPECT_EQ(Fingerprint(made), Fingerprint(planes.colors));
    EXPECT_TRUE(make(0, 1)); // too narrow to be soft
    EXPECT_EQ(Fingerprint(made), Fingerprint(planes.colors));
    EXPECT_TRUE(make(0, 16));
    // The left edge takes on the colour of the right edge, so that neighbouring tiles meet without
    // a seam. Column 32 lies outside both bands of 16 and stays exact.
    EXPECT_NEAR(made.Pixel(0, 20).r, planes.colors.Pixel(63, 20).r, 12);
    EXPECT_EQ(made.Pixel(32, 20), planes.colors.Pixel(32, 20));
    EXPECT_TRUE(make(1, 16, 50));
    EXPECT_NEAR(made.Pixel(20, 0).g, 128, 12);
    EXPECT_TRUE(make(3, 8));
    EXPECT_NEAR(made.Pixel(0, 0).r, planes.colors.Pixel(31, 24).r, 3);
    EXPECT_EQ(made.Pixel(32, 5), planes.colors.Pixel(32, 5));
}

TEST(Effects, CoversOrFoldsWhatAWaveUncovers)
{
    TValues ramp;
    // Row y holds 10 * y, so a result tells which row it came from.
    for (int i = 0; i < 20 * 6; ++i)
        ramp.push_back(i / 6 * 10);
    const TBitmap colors = Grey(6, ramp), alpha = Grey(6, ramp, 8);
    const auto img = With(colors);
    const TqzLayer& layer = img->Layers[0];
    // Column 4 moves by 10 sin 4 = -7.568 rows, the rows hardly move.
    EXPECT_TRUE(LayerWave(*img, 0, colors, alpha, 1, 1000000000, 10, true, true, ColorOf(1, 2, 3)));
    EXPECT_EQ(layer.Data.Pixel(4, 6), (TPixel{3, 2, 1}));
    EXPECT_EQ(layer.mark8.Row(6)[4], 0);
    EXPECT_EQ(layer.Data.Pixel(4, 8).g, 16); // rows 1 and 2
    EXPECT_EQ(layer.mark8.Row(8)[4], 16);
    EXPECT_TRUE(LayerWave(*img, 0, colors, alpha, 1, 1000000000, 10, false, false, clWhite));
    EXPECT_EQ(layer.Data.Pixel(4, 0).g, 110); // row 19 - 8
    EXPECT_EQ(layer.Data.Pixel(4, 9).g, 0);
    // A first length of zero means no wave: the call succeeds and the picture stays.
    EXPECT_TRUE(LayerWave(*img, 0, colors, alpha, 0, 5, 10, true, true, clWhite));
    EXPECT_EQ(ValuesOf(layer.Data), ramp);

    // A single row cannot be folded.
    const TBitmap row = Grey(4, {1, 2, 3, 4}), rowalpha = Grey(4, {5, 6, 7, 8}, 8);
    const auto flat = With(row);
    EXPECT_FALSE(LayerWave(*flat, 0, row, rowalpha, 1, 1, 10, false, false, clWhite));
    // Although the call is refused, the layer already holds the alpha of the source.
    EXPECT_EQ(ValuesOf(flat->Layers[0].mark8), (TValues{5, 6, 7, 8}));
}

TEST(Effects, DistortsAroundTheCentre)
{
    const auto planes = PictureOf("N(401,300,3)");
    const auto img = With(planes.colors);
    const TBitmap& made = img->Layers[0].Data;
    // With size 0 the same centre pixel is shown everywhere, so two distant places must agree.
    EXPECT_TRUE(LayerFishEyeEff(*img, 0, planes.colors, planes.alpha, 0)); // all of it the centre
    EXPECT_EQ(made.Pixel(0, 0), made.Pixel(77, 200));
    // A hair inside the ring the way is longer than any picture.
    for (double ring = 99.99999; ring < 100.0001; ring += 0.000007)
        EXPECT_TRUE(LayerFishEyeEff(*img, 0, planes.colors, planes.alpha, ring * 40 / 401));
    EXPECT_TRUE(LayerTwist(*img, 0, planes.colors, planes.alpha, 0));
    EXPECT_EQ(Fingerprint(made), Fingerprint(planes.colors));
}

TEST(Effects, BlursAlongALine)
{
    // Where a point is smeared to, on the right side or straight above it.
    struct TCase
    {
        // Only half of the line is listed; the test mirrors it through the centre. Negative y is
        // up, so 30 degrees rises to the right.
        int angle, length;
        std::vector<TPoint> line;
    };
    const TCase cases[] = {
        {0, 10, {{1, 0}, {2, 0}, {3, 0}, {4, 0}, {5, 0}}},
        {30, 10, {{1, -1}, {2, -1}, {3, -2}, {4, -2}, {5, -3}}},
        {-30, 10, {{1, 1}, {2, 1}, {3, 2}, {4, 2}}},
        {60, 10, {{1, -1}, {1, -2}, {2, -3}, {2, -4}, {3, -5}}},
        {46, 10, {{1, -1}, {2, -2}, {3, -3}, {4, -4}, {5, -5}}},
        {-45, 5, {{1, 1}, {2, 2}, {3, 3}}},
        {-90, 4, {{0, -1}, {0, -2}}},
        {90, 4, {{0, -1}, {0, -2}}},
        {-60, 2, {}},
    };
    constexpr int side = 25, centre = side * side / 2;
    const TBitmap alpha(side, side, 8);
    for (const TCase& c : cases) {
        TValues expected(side * side);
        // The centre and both halves share the light evenly: five places on each side give 255 /
        // 11, rounded to 23. An empty line keeps the full 255.
        const int mean = Round(255.0 / (1 + 2 * c.line.size()));
        expected[centre] = mean;
        for (const TPoint to : c.line)
            expected[centre + side * to.y + to.x] = expected[centre - side * to.y - to.x] = mean;
        EXPECT_EQ(Made(side, Point(side), CALL(LayerDtBlur(img, 0, c.angle, c.length, src, alpha))), expected)
            << c.angle;
    }
    // Places outside the picture are left out of the mean instead of repeating the edge: the first
    // pixel gets (0 + 60) / 2 = 30, the second (0 + 60 + 0) / 3 = 20.
    EXPECT_EQ(Made(4, {0, 60, 0, 1}, CALL(LayerDtBlur(img, 0, 0, 1, src, TBitmap(4, 1, 8)))),
              (TValues{30, 20, 20, 0}));
    // 91 degrees is beyond the accepted range and leaves the picture alone.
    EXPECT_EQ(Made(4, {0, 60, 0, 1}, CALL(!LayerDtBlur(img, 0, 91, 1, src, TBitmap(4, 1, 8)))),
              (TValues{0, 60, 0, 1}));
}

// All places that a pixel passes, one by one.
TEST(Effects, BlursAroundAPoint)
{
    constexpr int width = 83, height = 50, Vx = -7, Vy = 5, cx = width / 2 + Vx, cy = height / 2 + Vy;
    const auto planes = PictureOf("N(83,50,8)");
    // Step j moves a place away from the centre in proportion to its distance. With the centre at
    // column 34, column 17 goes at j = 10 to 17 - 10 * 0.5 = 12, and column 51 to 56. The centre
    // itself does not move.
    const auto zoom = [](int j, int x, int y) {
        const auto axis = [j](int p, int c) {
            return p < c ? Round(p - j * (1 - double(p) / c)) : Round(p + j * (double(p - c) / c));
        };
        return TPoint{axis(x, cx), axis(y, cy)};
    };
    // One sample for each degree, starting with the pixel itself at j = 0.
    const auto turn = [](int j, int x, int y) {
        const double angle = j * std::numbers::pi / 180, s = std::sin(angle), c = std::cos(angle);
        return TPoint{Round(cx + (x - cx) * c - (y - cy) * s), Round(cy + (x - cx) * s + (y - cy) * c)};
    };
    const auto img = With(planes.colors);
    // Counts the pixels whose red or alpha differs from the slow mean. With repeat, places outside
    // are moved to the edge; without it they are skipped, and n still never becomes 0, since the
    // first sample is the pixel itself.
    const auto wrong = [&](int samples, bool repeat, auto way) {
        int count = 0;
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                int red = 0, alpha = 0, n = 0;
                for (int j = 0; j < samples; ++j) {
                    const TPoint to = way(j, x, y);
                    if (!repeat && !planes.colors.Box().Contains(to.x, to.y))
                        continue;
                    const int sx = Clamp(to.x, 0, width - 1), sy = Clamp(to.y, 0, height - 1);
                    red += planes.colors.Pixel(sx, sy).r;
                    alpha += planes.alpha.Row(sy)[sx];
                    ++n;
                }
                count += img->Layers[0].Data.Pixel(x, y).r != red / n ||
                         img->Layers[0].mark8.Row(y)[x] != alpha / n;
            }
        }
        return count;
    };
    // 1 sample is the picture itself, and 361 go once round the circle and count the start twice.
    for (const int samples : {1, 61, 361}) {
        for (const bool repeat : {true, false}) {
            EXPECT_TRUE(LayerRotateBlur(*img, 0, planes.colors, planes.alpha, samples, Vx, Vy, repeat));
            EXPECT_EQ(wrong(samples, repeat, turn), 0);
            EXPECT_TRUE(LayerZoomBlur(*img, 0, planes.colors, planes.alpha, samples, Vx, Vy, repeat));
            // The centre keeps what the layer held, here that of the rotation: the same.
            EXPECT_EQ(wrong(samples, repeat, zoom), 0);
        }
    }
    // A centre far outside the picture is allowed.
    EXPECT_TRUE(LayerZoomBlur(*img, 0, planes.colors, planes.alpha, 61, -200, -200, false));
    // No samples are refused, but the layer gets the source back in place of the zoom above.
    EXPECT_FALSE(LayerRotateBlur(*img, 0, planes.colors, planes.alpha, 0, 0, 0, true));
    EXPECT_EQ(Fingerprint(img->Layers[0].Data), Fingerprint(planes.colors));
}

// A bright line far from the centre leaves an even streak, not a copy of itself for each degree.
TEST(Effects, RotationBlurIsSmoothOnLargePhotos)
{
    // The centre lies at column 600 - 599 = 1, so one degree moves column 1100 by about 1099 *
    // 3.1416 / 180 = 19 rows. The line is only 4 rows thick: three plain samples would leave dark
    // rows between its copies, so the operation has to take more steps on the way.
    TBitmap photo(1200, 60), alpha(1200, 60, 8);
    photo.Fill(0);
    for (int y = 28; y < 32; ++y)
        std::fill_n(photo.Pixels(y), 1200, PixelOf(clWhite));
    const auto img = With(photo);
    EXPECT_TRUE(LayerRotateBlur(*img, 0, photo, alpha, 3, -599, 0, true));
    for (int y = 0; y < 28; ++y)
        EXPECT_GT(img->Layers[0].Data.Pixel(1100, y).g, 8) << y;
    // A single sample covers no angle, so the photo comes back exactly.
    EXPECT_TRUE(LayerRotateBlur(*img, 0, photo, alpha, 1, -599, 0, true));
    EXPECT_EQ(Fingerprint(img->Layers[0].Data), Fingerprint(photo));
}
