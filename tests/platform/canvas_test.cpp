/*
 * Draws small shapes, copies, stretched pictures and text, then compares the resulting pixels with
 * patterns written out by hand. For most shapes, Drawn makes a white bitmap, hands a canvas to the
 * callback and turns the changed pixels into rows of text. Copies, stretches and text work on
 * bitmaps of their own, where single pixels, sums or bounding boxes are checked. Several tests
 * repeat at 8, 24 and 32 bits, because the same drawing has to come out alike in each depth.
 */
#include "platform/canvas.h"
#include "platform/fonts.h"
#include "support/golden.h"

#include <gmock/gmock.h>

#include <functional>

namespace
{
// Draws with a black pen and a clear brush on white; one string for each row, '#' where a pixel changed.
std::vector<std::string> Drawn(int width, int height, const std::function<void(TCanvas&)>& draw,
                               int bits = 24)
{
    TBitmap bitmap(width, height, bits);
    TCanvas canvas(bitmap);
    // Without a brush the inside of a closed shape stays '.', so a pattern shows the outline alone
    // unless the callback sets a brush.
    canvas.Brush.Style = bsClear;
    draw(canvas);
    std::vector<std::string> rows(height, std::string(width, '.'));
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (bitmap.Color(x, y) != clWhite)
                rows[y][x] = '#';
    return rows;
}
using TRows = std::vector<std::string>;
}

TEST(Canvas, LinesLeaveOutTheirEndInEveryDirection)
{
    // The count is the longer of the two distances, so {0,0} to {7,3} gives 7. Lines that leave
    // the 8 by 8 bitmap count just the pixels within it. The last case spans 4,000,000,000 steps,
    // more than an int holds, so clipping needs wider arithmetic.
    const struct
    {
        TPoint from, to;
        int count;
    } cases[] = {
        {{1, 2}, {5, 2}, 4},   {{5, 2}, {1, 2}, 4},
        {{3, 6}, {3, 1}, 5},   {{0, 0}, {7, 3}, 7},
        {{7, 3}, {0, 0}, 7},   {{2, 2}, {2, 2}, 0},
        {{-5, 4}, {30, 4}, 8}, {{-2000000000, 3}, {2000000000, 3}, 8},
    };
    for (const int bits : {8, 24, 32}) {
        for (const auto& c : cases) {
            const auto rows = Drawn(
                8, 8,
                [&](TCanvas& canvas) {
                    canvas.MoveTo(c.from.x, c.from.y);
                    canvas.LineTo(c.to.x, c.to.y);
                },
                bits);
            int count = 0;
            for (const auto& row : rows)
                count += std::count(row.begin(), row.end(), '#');
            EXPECT_EQ(count, c.count) << c.from.x << ',' << c.from.y << " bits " << bits;
            // Ends outside the bitmap have no entry in rows and must not be looked up.
            if (TRect{0, 0, 8, 8}.Contains(c.to.x, c.to.y)) {
                EXPECT_EQ(rows[c.to.y][c.to.x], '.');
            }
        }
    }
}

TEST(Canvas, PensAreCentredAndRound)
{
    // A line without length leaves a dot when the pen is wide, though a pen of width 1 draws
    // nothing there. The dot reaches from 3 - width / 2 up to, but not including, 3 + width / 2:
    // columns 2 and 3 for width 2, columns 1 to 4 for width 4.
    const auto dot = [](int width) {
        return Drawn(7, 6, [=](TCanvas& canvas) {
            canvas.Pen.Width = width;
            canvas.MoveTo(3, 3);
            canvas.LineTo(3, 3);
        });
    };
    EXPECT_EQ(dot(2), (TRows{".......", ".......", "..##...", "..##...", ".......", "......."}));
    EXPECT_EQ(dot(4), (TRows{".......", "..##...", ".####..", ".####..", "..##...", "......."}));
    const auto frame = [](TPenStyle style) {
        return Drawn(7, 6, [=](TCanvas& canvas) {
            canvas.Pen.Width = 2;
            canvas.Pen.Style = style;
            canvas.Rectangle({1, 1, 6, 5});
        });
    };
    // Inside the frame, the 2-pixel border stays within columns 1 to 5 and rows 1 to 4; with four
    // rows to share, top and bottom meet and no hole remains.
    EXPECT_EQ(frame(psInsideFrame),
              (TRows{".......", ".#####.", ".#####.", ".#####.", ".#####.", "......."}));
    EXPECT_EQ(frame(psSolid)[0], "######.");
    // A solid pen straddles the edge instead: the left side at 1 covers columns 0 and 1, the right
    // side, running through 5, covers columns 4 and 5.
    EXPECT_EQ(frame(psSolid)[2], "##..##.");
}

TEST(Canvas, ShapesLeaveOutTheRightAndBottomEdge)
{
    EXPECT_EQ(Drawn(6, 5,
                    [](TCanvas& canvas) {
                        canvas.Rectangle({1, 1, 5, 4});
                    }),
              (TRows{"......", ".####.", ".#..#.", ".####.", "......"}));
    EXPECT_EQ(Drawn(6, 5,
                    [](TCanvas& canvas) {
                        canvas.Ellipse({0, 0, 6, 5});
                    }),
              (TRows{".####.", "#....#", "#....#", "#....#", ".####."}));
    const TPoint square[] = {{0, 0}, {4, 0}, {4, 4}, {0, 4}};
    const auto polygon = [&](TPenStyle pen, TBrushStyle brush) {
        return Drawn(6, 6, [&](TCanvas& canvas) {
            canvas.Pen.Style = pen;
            canvas.Brush = {clBlack, brush};
            canvas.Polygon(square);
        });
    };
    EXPECT_EQ(polygon(psSolid, bsClear), (TRows{"#####.", "#...#.", "#...#.", "#...#.", "#####.", "......"}));
    // The pen reaches the corners at 4, but the fill alone stays strictly between the edges, in
    // columns and rows 1 to 3. PolygonRegion counts differently: four entries, the last with its
    // right side at 4.
    EXPECT_EQ(polygon(psClear, bsSolid), (TRows{"......", ".###..", ".###..", ".###..", "......", "......"}));
    EXPECT_EQ(PolygonRegion(square).size(), 4u);
    EXPECT_EQ(PolygonRegion(square)[3].right, 4);
}

TEST(Canvas, PolygonsFillEvenOddBetweenTheirEdges)
{
    // A star's centre stays empty; the outline closes.
    const TPoint star[] = {{8, 0}, {13, 15}, {0, 6}, {16, 6}, {3, 15}};
    TBitmap bitmap(17, 16);
    TCanvas canvas(bitmap);
    canvas.Brush.Color = ColorOf(255, 0, 0);
    canvas.Polygon(star);
    EXPECT_EQ(bitmap.Color(8, 9), clWhite);
    EXPECT_EQ(bitmap.Color(8, 4), ColorOf(255, 0, 0));
    EXPECT_EQ(bitmap.Color(8, 0), clBlack);
}

TEST(Canvas, DashesAndHatchesRepeat)
{
    const auto dashes = [](TPenStyle style) {
        return Drawn(30, 1, [=](TCanvas& canvas) {
            canvas.Pen.Style = style;
            canvas.LineTo(30, 0);
        })[0];
    };
    // The pattern starts anew after 24 pixels, which is why 30 pixels end in six solid ones:
    // psDash is 18 on and 6 off, psDashDot 9 on, 6 off, 3 on, 6 off. For psDot the period is 6.
    EXPECT_EQ(dashes(psDash), "##################......######");
    EXPECT_EQ(dashes(psDot), "###...###...###...###...###...");
    EXPECT_EQ(dashes(psDashDot), "#########......###......######");
    EXPECT_EQ(dashes(psDashDotDot), "#########...###...###...######");
    EXPECT_EQ(dashes(psClear), std::string(30, '.'));

    const auto hatch = [](TBrushStyle style) {
        return Drawn(16, 3, [=](TCanvas& canvas) {
            canvas.Brush = {clBlack, style};
            canvas.FillRect({0, 0, 16, 3});
        });
    };
    // Hatch lines lie 8 pixels apart. The forward one sets pixels where x - y is a multiple of 8,
    // the backward one where x + y is, so row 1 has them at 1 and 9 or at 7 and 15.
    EXPECT_EQ(hatch(bsFDiagonal), (TRows{"#.......#.......", ".#.......#......", "..#.......#....."}));
    EXPECT_EQ(hatch(bsBDiagonal), (TRows{"#.......#.......", ".......#.......#", "......#.......#."}));
}

TEST(Canvas, PenModesWorkBitByBit)
{
    // The low four bits of P and D pair up each combination of a pen bit and a bitmap bit, so one
    // pixel shows the whole truth table of a mode. P & ~D, for example, gives 0100.
    constexpr int P = 0b1100, D = 0b1010;
    // Indexed by the mode's number, so the order here must follow that of TPenMode.
    const int results[] = {0,      15,     D,     ~D,       P,     ~P,       P | ~D, P & ~D,
                           ~P | D, ~P & D, P | D, ~(P | D), P & D, ~(P & D), P ^ D,  ~(P ^ D)};
    for (int mode = pmBlack; mode <= pmNotXor; ++mode) {
        TBitmap bitmap(3, 3, 8);
        bitmap.Fill(D);
        TCanvas canvas(bitmap);
        canvas.Pen = {ColorOf(P, P, P), 1, psSolid, TPenMode(mode)};
        // With brush and pen alike, the middle pixel shows that the fill obeys the pen mode as the
        // outline does. The mask of 15 drops the high bits that ~ sets.
        canvas.Brush.Color = canvas.Pen.Color;
        canvas.Rectangle({0, 0, 3, 3});
        EXPECT_EQ(bitmap.Row(0)[0] & 15, results[mode] & 15) << mode;
        EXPECT_EQ(bitmap.Row(1)[1] & 15, results[mode] & 15) << mode;
    }
}

TEST(Canvas, FloodFillsTheConnectedArea)
{
    for (const int bits : {8, 24, 32}) {
        EXPECT_EQ(Drawn(
                      6, 5,
                      [](TCanvas& canvas) {
                          canvas.Rectangle({1, 1, 5, 4});
                          canvas.Brush = {clBlack, bsSolid};
                          // The outline leaves two pixels inside, (2,2) and (3,2); the fill starts
                          // at one, reaches the other and stops at the black border. A start
                          // outside the bitmap, as in the next call, changes nothing.
                          canvas.FloodFill(3, 2);
                          canvas.FloodFill(-1, 9);
                      },
                      bits),
                  (TRows{"......", ".####.", ".####.", ".####.", "......"}));
    }
}

TEST(Canvas, CopiesBetweenFormats)
{
    const TBitmap colors = PictureOf("P(7,5)").colors;
    TBitmap grey(7, 5, 8);
    TCanvas(grey).Draw(0, 0, colors);
    const TPixel first = colors.Pixel(3, 2);
    EXPECT_NEAR(grey.Row(2)[3], (first.b + first.g + first.r) / 3.0, 0.5);

    TBitmap opaque(7, 5, 32);
    opaque.Fill(9);
    // Drawing at x = -2 cuts off two source columns, so target (0,1) shows source (2,0), and row 0
    // keeps its fill.
    TCanvas(opaque).Draw(-2, 1, colors);
    EXPECT_EQ(opaque.Color(0, 1), colors.Color(2, 0));
    EXPECT_EQ(opaque.Color(0, 0), ColorOf(9, 9, 9));

    TBitmap moved = colors;
    // Source and target overlap. A plain copy from the top left would read pixels it had just
    // written and carry (2,0) all the way to (6,4), which must be the old (5,3).
    TCanvas(moved).Draw(1, 1, moved);
    EXPECT_EQ(moved.Color(6, 4), colors.Color(5, 3));
    EXPECT_EQ(moved.Color(0, 4), colors.Color(0, 4));
}

TEST(Stretch, PlainTakesTheMiddleAndMirrors)
{
    TBitmap source(5, 1, 8), target(4, 1, 8);
    for (int x = 0; x < 5; ++x)
        source.Row(0)[x] = x;
    const auto row = [&] { return std::vector<int>(target.Row(0), target.Row(0) + 4); };
    // Each target pixel takes the source pixel under its middle: (2 * i + 1) * 5 / 8 gives 0, 1,
    // 3, 4 for i from 0 to 3. A target whose right lies before its left is mirrored.
    StretchPlain(target, {0, 0, 4, 1}, source, {0, 0, 5, 1});
    EXPECT_THAT(row(), testing::ElementsAre(0, 1, 3, 4));
    StretchPlain(target, {4, 0, 0, 1}, source, {0, 0, 5, 1});
    EXPECT_THAT(row(), testing::ElementsAre(4, 3, 1, 0));
    // The scale belongs to the whole target of 10 pixels, not the visible four. Pixel 0 is
    // therefore the third, with its middle at 1.25 in the source.
    StretchPlain(target, {-2, 0, 8, 1}, source, {0, 0, 5, 1});
    EXPECT_THAT(row(), testing::ElementsAre(1, 1, 2, 2));
    target.Fill(77);
    // Source columns 5 and 6 do not exist, so their target pixels keep the 77.
    StretchPlain(target, {0, 0, 4, 1}, source, {3, 0, 7, 1});
    EXPECT_THAT(row(), testing::ElementsAre(3, 4, 77, 77));
}

TEST(Stretch, HalfToneAveragesAndInterpolates)
{
    TBitmap source(4, 2, 8);
    for (int i = 0; i < 8; ++i)
        source.Row(i / 4)[i % 4] = i * 20;
    TBitmap small(2, 1, 24), large(8, 1, 8), third(3, 1, 8);
    // Shrinking takes the mean of the covered pixels: 0, 20, 80 and 100 make 50.
    StretchHalfTone(small, small.Box(), source, source.Box());
    EXPECT_EQ(small.Color(0, 0), ColorOf(50, 50, 50));
    EXPECT_EQ(small.Color(1, 0), ColorOf(90, 90, 90));
    // Enlarging interpolates between pixel middles. Target pixel 1 lies at 0.25, giving 5; pixels
    // 0 and 7 fall outside the outer middles and take the edge values 0 and 60.
    StretchHalfTone(large, large.Box(), source, {0, 0, 4, 1});
    EXPECT_THAT(std::vector<int>(large.Row(0), large.Row(0) + 8),
                testing::ElementsAre(0, 5, 15, 25, 35, 45, 55, 60));
    // Each target pixel covers 4/3 source pixels, weighted by their share: (0 + 20 / 3) / (4 / 3)
    // = 5. The reversed target puts that value last.
    StretchHalfTone(third, {3, 0, 0, 1}, source, {0, 0, 4, 1});
    EXPECT_THAT(std::vector<int>(third.Row(0), third.Row(0) + 3), testing::ElementsAre(55, 30, 5));

    // One colour stays one colour, whatever the sizes; an edge beyond the source counts as the last pixels.
    const TBitmap even = PictureOf("F(97,61,#FE01FF,255)").colors;
    for (const TRect& from : {even.Box(), TRect{-1, -1, 98, 62}, TRect{90, 3, 95, 60}}) {
        TBitmap target(41, 83);
        StretchHalfTone(target, target.Box(), even, from);
        for (int y = 1; y < 82; ++y)
            for (int x = 1; x < 40; ++x)
                ASSERT_EQ(target.Color(x, y), ColorOf(0xFE, 1, 0xFF)) << x << ' ' << y;
    }
}

TEST(Text, StandsAtItsReferencePointAndTurnsAboutIt)
{
    TBitmap bitmap(120, 120);
    TCanvas canvas(bitmap);
    canvas.Brush.Style = bsClear;
    canvas.Font.Size = -20;
    // Finds the box around the inked pixels. The bitmap is wiped first because the angles share
    // it, and the empty box at the start must add nothing to the union, or left would fall below
    // 60.
    const auto box = [&](int angle) {
        bitmap.FillColor(clWhite);
        canvas.Font.Angle = angle;
        canvas.TextOut(60, 60, "口&口");
        TRect found;
        for (int y = 0; y < 120; ++y)
            for (int x = 0; x < 120; ++x)
                if (bitmap.Color(x, y) != clWhite)
                    found = United(found, {x, y, x + 1, y + 1});
        return found;
    };
    // Two square letters of size 20 make 40, so a width of 50 shows that the '&' is measured as a
    // letter.
    const TSize extent = canvas.TextExtent("口&口");
    EXPECT_GE(extent.width, 50);
    // Angles are tenths of a degree, counterclockwise: at 900 the text climbs from the reference
    // point, at 1800 it lies to the left of and above it.
    const TRect level = box(0), up = box(900), turned = box(1800);
    EXPECT_TRUE(level.left >= 60 && level.right <= 60 + extent.width && level.top >= 60) << level.left;
    EXPECT_TRUE(up.left >= 60 && up.bottom <= 60 && up.top >= 60 - extent.width) << up.bottom;
    EXPECT_TRUE(turned.right <= 60 && turned.bottom <= 60) << turned.right;
    EXPECT_TRUE(FontInstalled("宋体"));
    EXPECT_EQ(FontFamily("宋体"), "Noto Serif CJK SC");
}

// Neither family has a bold face, so their letters are thickened.
TEST(Text, IsAsBoldWhenLarge)
{
    for (const QString name : {"楷体", "幼圆"}) {
        // Adds up the darkness of all pixels. The bitmap is twice the letter size and the text
        // starts a quarter in, leaving a margin for thickened strokes.
        const auto ink = [&](int size, uint8_t style) {
            TBitmap bitmap(size * 2, size * 2);
            TCanvas canvas(bitmap);
            canvas.Brush.Style = bsClear;
            canvas.Font = {.Name = name, .Size = -size, .Style = style};
            canvas.TextOut(size / 2, size / 2, "永");
            double sum = 0;
            for (int y = 0; y < size * 2; ++y)
                for (int x = 0; x < size * 2; ++x)
                    sum += 255 - PixelOf(bitmap.Color(x, y)).g;
            return sum;
        };
        const double small = ink(60, fsBold) / ink(60, 0);
        EXPECT_GT(small, 1.3);
        // Thickening has to grow with the letter. A fixed number of pixels would let the ratio
        // sink towards 1 at size 400.
        for (const int size : {64, 72, 400})
            EXPECT_NEAR(ink(size, fsBold) / ink(size, 0), small, 0.05) << name.toStdString() << size;
    }
}
