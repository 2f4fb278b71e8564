/*
 * Checks single stamps of a brush tip on small colour and alpha planes, without a window. Helpers
 * build a square tip of even coverage and a pair of planes; a test stamps or erases at a point and
 * compares the pixels with values worked out by hand. Covered are how coverage, opacity, ground
 * alpha and selection combine, how cells are picked from a sheet, and how colour, place and angle
 * vary from stamp to stamp. A stamper carries its cell and its turn from one call to the next, so
 * the order of calls on one object matters.
 */
#include "paint/stamping.h"

#include "platform/random.h"

#include <gmock/gmock.h>

using namespace kvimage;

namespace
{
// The low byte of a TColor is red.
constexpr TColor Red = 0x0000FF;

// A square tip of one colour and coverage.
TStamper Square(int size, int coverage, TColor color = Red)
{
    TStamper stamper;
    stamper.penbmp = TBitmap(size, size, 32);
    stamper.nPenWidth = stamper.nPenHeight = size;
    // Pixels are stored blue, green, red, coverage, the reverse of the order in which results are
    // compared.
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            stamper.penbmp.Pixels32(y)[x] = {BlueOf(color), GreenOf(color), RedOf(color), uint8_t(coverage)};
    return stamper;
}

struct TPlanes
{
    TBitmap colors{20, 10}, alpha{20, 10, 8};
    // The result refers to the planes held here, so this object must outlive it; tests read the
    // painted pixels back from the planes.
    TPaintPlanes Paint(const TSelRgn* sel = nullptr) { return {colors, &alpha, sel}; }
    std::vector<int> At(int x, int y) const
    {
        const TPixel pixel = colors.Pixel(x, y);
        return {pixel.r, pixel.g, pixel.b, alpha.Row(y)[x]};
    }
};
using testing::ElementsAre;
}

// Alpha grows by coverage over ground: 128 on 128 gives 128 + 128 - 64 = 192. On clear ground the
// colour is pure red whatever the coverage, and a stamp of no coverage or no opacity changes
// nothing.
TEST(Stamp, PaintsOverTheAlphaOfTheGround)
{
    const struct
    {
        int coverage, opacity, alpha;
        std::vector<int> result; // red, green, blue, alpha on white
    } cases[] = {
        {255, 100, 255, {255, 0, 0, 255}},   {255, 50, 255, {255, 127, 127, 255}},
        {128, 100, 0, {255, 0, 0, 128}},     {128, 50, 0, {255, 0, 0, 64}},
        {0, 100, 0, {255, 255, 255, 0}},     {255, 0, 100, {255, 255, 255, 100}},
        {128, 100, 128, {255, 95, 95, 192}}, {255, 40, 51, {255, 51, 51, 133}},
    };
    for (const auto& c : cases) {
        TPlanes planes;
        planes.alpha.Fill(uint8_t(c.alpha));
        Square(4, c.coverage).DrawBmpToBmp(planes.Paint(), {5, 5}, c.opacity, 0);
        EXPECT_EQ(planes.At(5, 5), c.result) << c.coverage << ' ' << c.opacity << ' ' << c.alpha;
        // A tip of 4 at x = 5 covers columns 3 to 6, so this is the first pixel to its right.
        EXPECT_EQ(planes.At(7, 5), (std::vector<int>{255, 255, 255, c.alpha}));
    }
}

// With nothing beneath, each blend mode must yield the tip's own colour, whether the hidden colour
// is black or white.
TEST(Stamp, HasNothingToBlendWithOnClearGround)
{
    TSelRgn sel;
    sel.nSeled = true;
    sel.nRgn = TkvBitmapEx(20, 10, 8);
    sel.nRgn.Fill(100);
    for (int mode = 0; mode < BlendModeCount; ++mode)
        for (const uint8_t hidden : {0, 255})
            for (const TSelRgn* within : {static_cast<const TSelRgn*>(nullptr), &std::as_const(sel)}) {
                TPlanes planes;
                planes.colors.Fill(hidden);
                planes.alpha.Fill(0);
                Square(4, 200, 0x4080C0).DrawBmpToBmp(planes.Paint(within), {5, 5}, 100, uint8_t(mode));
                // The selection scales the coverage: 200 * 100 / 255 gives 78.
                EXPECT_THAT(planes.At(5, 5), ElementsAre(0xC0, 0x80, 0x40, within ? 78 : 200)) << mode;
            }
}

// The selection and the planes have separate origins. Columns 104 and 105 of the picture are
// columns 4 and 5 of planes placed at 100.
TEST(Stamp, IsWeightedByTheSelection)
{
    TSelRgn sel;
    sel.nSeled = true;
    sel.Lx = 104;
    sel.Ly = 50;
    sel.nRgn = TkvBitmapEx(2, 10, 8);
    for (int y = 0; y < 10; ++y) {
        sel.nRgn.Row(y)[0] = 255;
        sel.nRgn.Row(y)[1] = 51;
    }
    TPlanes planes;
    TPaintPlanes paint = planes.Paint(&sel);
    paint.Place = {100, 50};
    TStamper stamper = Square(8, 255);
    stamper.DrawBmpToBmp(paint, {5, 5}, 100, 0);
    EXPECT_THAT(planes.At(3, 5), ElementsAre(255, 255, 255, 255));
    EXPECT_THAT(planes.At(4, 5), ElementsAre(255, 0, 0, 255));
    // A strength of 51 is a fifth, so white keeps 255 * 0.8 = 204 in green and blue.
    EXPECT_THAT(planes.At(5, 5), ElementsAre(255, 204, 204, 255));
    EXPECT_THAT(planes.At(6, 5), ElementsAre(255, 255, 255, 255));
    // Erasing at 50 percent halves alpha under full selection, to 128, and takes a tenth under a
    // fifth of it, to 230.
    stamper.ErasureToBmp(paint, {5, 5}, 50);
    EXPECT_THAT(std::vector<int>(planes.alpha.Row(5) + 3, planes.alpha.Row(5) + 7),
                ElementsAre(255, 128, 230, 255));
}

// Each pass takes half of what is left rather than of the full 255, and the colour under the
// thinning alpha stays.
TEST(Stamp, ErasesTimesAfterTimes)
{
    TPlanes planes;
    const TStamper stamper = Square(4, 255);
    for (const int left : {128, 64, 32}) {
        // The tip is centred on the corner, so part of it lies off the planes and must be clipped.
        stamper.ErasureToBmp(planes.Paint(), {0, 0}, 50);
        EXPECT_EQ(planes.alpha.Row(0)[0], left);
    }
    EXPECT_THAT(planes.At(0, 0), ElementsAre(255, 255, 255, 32));
}

// The cells show which one was used by their colour.
static std::string Cells(bool random, int width, int height, int cell, int count)
{
    TStamper stamper = Square(cell, 255);
    stamper.nOldPenBmp = TBitmap(width, height, 32);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            stamper.nOldPenBmp.Pixels32(y)[x] = {uint8_t(y / cell * (width / cell) + x / cell + 1), 0, 0,
                                                 255};
    stamper.Variation.nPenRndBrush = random;
    std::string used;
    for (int i = 0; i < count; ++i) {
        TPlanes planes;
        stamper.DrawBmpToBmp(planes.Paint(), {5, 5}, 100, 0);
        used += char('0' + planes.colors.Pixel(5, 5).b);
    }
    return used;
}

TEST(Stamp, TakesTheCellsOfASheet)
{
    // Twelve by eight holds six cells of 4; the seventh stamp starts over with the first.
    EXPECT_EQ(Cells(false, 12, 8, 4, 8), "12345612");
    // Five by five holds one whole cell, and the remainder is not used as another.
    EXPECT_EQ(Cells(false, 5, 5, 4, 3), "111");
    EXPECT_EQ(Cells(true, 5, 5, 4, 3), "111");
    // With 200 draws over six cells, a cell that never turns up points to a faulty range.
    const std::string random = Cells(true, 12, 8, 4, 200);
    for (const char cell : std::string("123456"))
        EXPECT_NE(random.find(cell), std::string::npos) << cell;
    EXPECT_EQ(random.find_first_not_of("123456"), std::string::npos);
}

TEST(Stamp, VariesColourPlaceAndAngle)
{
    // Makes the random stamps repeatable.
    SeedRandom(7);
    TStamper stamper = Square(1, 255, 0x6432C8);
    stamper.Color = 0x6432C8;
    stamper.Variation = {
        .nPenRndColor = true, .nPenRndRed = 10, .nPenRndGreen = 0, .nPenRndBlue = 0, .nPenRndX = 5};
    int first = 20, last = 0;
    for (int i = 0; i < 300; ++i) {
        TPlanes planes;
        stamper.DrawBmpToBmp(planes.Paint(), {8, 5}, 100, 0);
        for (int x = 0; x < 20; ++x) {
            const TPixel pixel = planes.colors.Pixel(x, 5);
            if (pixel == TPixel{255, 255, 255})
                continue;
            first = std::min(first, x);
            last = std::max(last, x);
            EXPECT_EQ(pixel.g, 0x32);
            EXPECT_EQ(pixel.b, 0x64);
            // A range of 10 lets red stray by at most 9 to either side; green and blue have range
            // 0 and must stay exact.
            EXPECT_LE(std::abs(pixel.r - 0xC8), 9);
        }
    }
    // Around 8 with a range of 5 the offsets run from -5 to 4, so the far end is 12 and not 13.
    EXPECT_EQ(first, 3);
    EXPECT_EQ(last, 12);

    // A flat tip that turns by quarter circles: across, down, across.
    TStamper flat = Square(9, 0);
    // Just the middle row has coverage, which makes a horizontal bar.
    for (int x = 0; x < 9; ++x)
        flat.penbmp.Pixels32(4)[x].a = 255;
    flat.Variation.nPenRevSpace = 90;
    // Looks 3 pixels to the right of the centre: the bar covers that point when level and misses
    // it when upright. Each call is a stamp and so advances the turn.
    const auto across = [&](TPoint at) {
        TPlanes planes;
        flat.DrawBmpToBmp(planes.Paint(), at, 100, 0);
        return planes.colors.Pixel(at.x + 3, at.y).b == 0;
    };
    EXPECT_TRUE(across({10, 5}));
    EXPECT_FALSE(across({10, 5}));
    EXPECT_TRUE(across({10, 5}));
    flat.Variation = {.nPenRevSpace = 1, .nPenRevOrder = TPenVariation::FromPress};
    flat.Press = {10, 0};
    // The angle now follows the line from the press: (10, 5) lies straight below (10, 0), and (15,
    // 0) lies level with it.
    EXPECT_FALSE(across({10, 5}));
    EXPECT_TRUE(across({15, 0}));
}

TEST(Stamp, AddsItsCoverage)
{
    TBitmap plane(6, 6, 8);
    plane.Fill(0);
    const TStamper stamper = Square(2, 200);
    stamper.DrawPenBmpTotmpBmp(plane, {0, 0});
    stamper.DrawPenBmpTotmpBmp(plane, {1, 1});
    // The stamps overlap at column 0 alone, where 200 + 200 is capped at 255.
    EXPECT_THAT(std::vector<int>(plane.Row(0), plane.Row(0) + 3), ElementsAre(255, 200, 0));
}
