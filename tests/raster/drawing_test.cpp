/*
 * Checks drawing and mask routines in two ways. The table test maps routine names to operations on
 * a TScene, which supplies the sources and the numbered arguments and receives the outcome in dst,
 * through Answer or as a returned flag. The helpers at the top adapt families of routines with a
 * common signature to that form. The other tests draw small pictures and compare them with values
 * that can be worked out by hand, including empty, zero-sized and out-of-range input.
 */
#include "raster/gradients.h"
#include "raster/histogram.h"
#include "raster/hsl.h"
#include "raster/masks.h"
#include "raster/quantize.h"
#include "raster/spline.h"
#include "raster/text_drawing.h"
#include "raster/trapezoid.h"
#include "support/golden.h"

#include <gmock/gmock.h>

#include <limits>

using testing::ElementsAre;

namespace
{
// An operation that changes the 8-bit, 24-bit or 32-bit source in place.
TOperation InPlace(auto change)
{
    return [=](TScene& s) {
        // The depth of src decides: 32 bits send src itself, other depths send the 8-bit plane. A
        // routine that needs a 24-bit source in place must set dst from src on its own, as the
        // MirrorBmp24H entry does.
        s.dst = s.src.Bits() == 32 ? s.src : s.src8;
        // The call's result is passed on unchanged, so one wrapper serves routines that answer a
        // bool and those that answer nothing.
        return change(s.dst);
    };
}

TOperation OnMask(auto draw)
{
    // dst goes in as the scene holds it, and the scene comes along so that draw can read its own
    // arguments.
    return [=](TScene& s) { return draw(s, s.dst); };
}

TOperation Warp8(auto warp)
{
    // The table supplies a colour and one integer; the last parameter is fixed at 2 here and does
    // not come from the row.
    return [=](TScene& s) { warp(s.src8, s.dst, s.Color(0), s.Int(1), 2); };
}

TOperation Warp24(auto warp)
{
    // As in Warp8, but a flag from argument 2 stands between the integer and the fixed 2.
    return [=](TScene& s) { warp(s.src, s.dst, s.Color(0), s.Int(1), s.Bool(2), 2); };
}

TOperation Gradient(auto fill)
{
    return [=](TScene& s) {
        TCanvas canvas(s.dst);
        // The stops are argument 0 and the four integers begin at 2; argument 1 is not read here.
        fill(s.Stops(0), canvas, s.Int(2), s.Int(3), s.Int(4), s.Int(5));
    };
}

TOperation Angled(auto fill)
{
    return [=](TScene& s) {
        TCanvas canvas(s.dst);
        // A real number takes place 2, which leaves two integers where Gradient has four.
        fill(s.Stops(0), canvas, s.Real(2), s.Int(3), s.Int(4));
    };
}

// Reads one column from top to bottom by its red values. That is enough for grey masks and for
// gradients that change in red alone, and untouched white shows up as 255.
std::vector<int> Column(const TBitmap& bitmap, int x)
{
    std::vector<int> values;
    for (int y = 0; y < bitmap.Height(); ++y)
        values.push_back(RedOf(bitmap.Color(x, y)));
    return values;
}
}

TEST(Drawing, MatchesTheTable)
{
    CheckTable(
        "select.tsv",
        {
            {"SplineToPoints",
             [](TScene& s) {
                 QStringList texts;
                 for (const TPoint point : SplineToPoints(s.Points(0), s.Int(2)))
                     texts << QString("%1,%2").arg(point.x).arg(point.y);
                 // The points become one text such as "0,0;4,0;8,0", so their number and order are
                 // compared along with their places.
                 s.Answer("points", texts.join(';'));
             }},
            {"BoxReduce8x2", InPlace(BoxReduce8x2)},
            {"BoxReduce8x3", InPlace(BoxReduce8x3)},
            {"BoxReduce8x4", InPlace(BoxReduce8x4)},
            {"BoxReduce32x2", InPlace(BoxReduce32x2)},
            {"BoxReduce32x3", InPlace(BoxReduce32x3)},
            {"BoxReduce32x4", InPlace(BoxReduce32x4)},
            {"kvMakeGoodBmp2", InPlace([](TBitmap& mask) { kvMakeGoodBmp2(mask, 255); })},
            {"MirrorLeftHalf8", InPlace(MirrorLeftHalf8)},
            {"MirrorTopHalf8", InPlace(MirrorTopHalf8)},
            {"InvertBmp8", InPlace(InvertBmp8)},
            {"ShearBitmap8",
             [](TScene& s) { return ShearBitmap8(s.src8, s.dst, s.Color(0), s.Int(1), s.Int(2)); }},
            {"ShearBitmap24",
             [](TScene& s) {
                 return ShearBitmap24(s.src, s.dst, s.Color(0), s.Int(1), s.Int(2), s.Bool(3));
             }},
            {"DrawGoodEllipseToBitmap", OnMask([](TScene& s, TBitmap& mask) {
                 DrawGoodEllipseToBitmap(mask, s.Int(0), s.Int(1), s.Int(2), s.Int(3));
             })},
            {"DrawGoodRoundRectToBitmap", OnMask([](TScene& s, TBitmap& mask) {
                 DrawGoodRoundRectToBitmap(mask, s.Int(0), s.Int(1), s.Int(2), s.Int(3), s.Int(4), s.Int(5));
             })},
            {"CreateRoundRectBmp",
             OnMask([](TScene& s, TBitmap& mask) { CreateRoundRectBmp(s.Int(0), s.Int(1), mask); })},
            {"DrawGoodLine", OnMask([](TScene& s, TBitmap& mask) {
                 DrawGoodLine(s.Real(0), s.Real(1), s.Real(2), s.Real(3), mask);
             })},
            {"DrawEllipseMask8", OnMask([](TScene&, TBitmap& mask) { return DrawEllipseMask8(mask); })},
            {"DrawLingXingMask8", OnMask([](TScene&, TBitmap& mask) { return DrawLingXingMask8(mask); })},
            {"DrawTiXingMask8",
             OnMask([](TScene& s, TBitmap& mask) { DrawTiXingMask8(s.Int(0), s.Color(1), mask, s.Int(2)); })},
            {"TiXingWarp8Right", Warp8(TiXingWarp8Right)},
            {"TiXingWarp8Bottom", Warp8(TiXingWarp8Bottom)},
            {"TiXingWarp8Left", Warp8(TiXingWarp8Left)},
            {"TiXingWarp8Top", Warp8(TiXingWarp8Top)},
            {"TiXingWarp24Right", Warp24(TiXingWarp24Right)},
            {"TiXingWarp24Bottom", Warp24(TiXingWarp24Bottom)},
            {"TiXingWarp24Left", Warp24(TiXingWarp24Left)},
            {"TiXingWarp24Top", Warp24(TiXingWarp24Top)},
            {"CheckerParity4", [](TScene& s) { return CheckerParity4(s.Int(0), s.Int(1)); }},
            {"CheckerParity16", [](TScene& s) { return CheckerParity16(s.Int(0), s.Int(1)); }},
            {"CreateYh256Pal",
             [](TScene& s) {
                 s.dst = s.src;
                 std::vector<uint8_t> bytes;
                 // Each entry adds three bytes in the order red, green, blue, so the checksum
                 // changes when two different entries swap places.
                 for (const TColor color : CreateYh256Pal(s.dst, s.Bool(0)))
                     bytes.insert(bytes.end(), {RedOf(color), GreenOf(color), BlueOf(color)});
                 s.Answer("palette", CrcText(bytes.data(), bytes.size()));
             }},
            {"GetBmpZft",
             [](TScene& s) {
                 TZFTRcd zftrcd;
                 const bool done = GetBmpZft(s.src, s.Int(0), zftrcd);
                 // The answer is given before the flag is returned, so the histogram is recorded
                 // even when GetBmpZft reports failure. AllCnt stays readable, while Cnt shrinks
                 // to a checksum over 1024 bytes.
                 s.Answer("hist", QString("%1:%2").arg(zftrcd.AllCnt).arg(CrcText(zftrcd.Cnt.data(), 1024)));
                 return done;
             }},
            {"DrawZft",
             [](TScene& s) {
                 TZFTRcd zftrcd;
                 // DrawZft runs only after the histogram of src was taken successfully, and both
                 // calls get the same argument 1.
                 return GetBmpZft(s.src, s.Int(1), zftrcd) && DrawZft(s.dst, zftrcd, s.Int(1));
             }},
            {"DrawGradientV", Gradient(DrawGradientV)},
            {"DrawGradientH", Gradient(DrawGradientH)},
            {"DrawGradientRect", Gradient(DrawGradientRect)},
            {"DrawGradientAngle", Angled(DrawGradientAngle)},
            {"DrawGradientAngleMirror", Angled(DrawGradientAngleMirror)},
            {"DrawGradientAngleToBmp",
             [](TScene& s) { DrawGradientAngleToBmp(s.Stops(0), s.dst, s.Real(2), s.Int(3), s.Int(4)); }},
            {"MirrorBmp24H",
             [](TScene& s) {
                 // InPlace would pass the 8-bit plane for a 24-bit source, so src is assigned here
                 // directly.
                 s.dst = s.src;
                 return MirrorBmp24H(s.dst);
             }},
            {"DrawBlindsH", OnMask([](TScene& s, TBitmap& mask) {
                 return DrawBlindsH(mask, s.Int(0), s.Color(1), s.Color(2));
             })},
            {"DrawBlindsV", OnMask([](TScene& s, TBitmap& mask) {
                 return DrawBlindsV(mask, s.Int(0), s.Color(1), s.Color(2));
             })},
        });
}

TEST(Spline, TakesADoubleClickAsOnePoint)
{
    // The second list repeats its last point, as a double click at the end of a line would.
    const TPoint once[] = {{0, 0}, {40, 0}, {40, 40}}, twice[] = {{0, 0}, {40, 0}, {40, 40}, {40, 40}};
    EXPECT_EQ(SplineToPoints(twice), SplineToPoints(once));
    const TPoint straight[] = {{0, 0}, {8, 0}}, same[] = {{5, 6}, {5, 6}};
    // Two points 8 apart give both ends and the middle at 4, while two equal points shrink to a
    // single one instead of a line without length.
    EXPECT_THAT(SplineToPoints(straight), ElementsAre(TPoint{0, 0}, TPoint{4, 0}, TPoint{8, 0}));
    EXPECT_THAT(SplineToPoints(same), ElementsAre(TPoint{5, 6}));
    EXPECT_TRUE(SplineToPoints({}).empty());
    EXPECT_EQ(SplineToPoints(once, 9).size(), 10u);
}

TEST(Gradient, StopsMeetInTheirOwnColour)
{
    // The last field is the share of the whole length up to the next stop, so red runs from 0 to
    // 100 in the first half and from 100 to 200 in the second; the last stop needs no length.
    const TColorListRcd stops[] = {
        {ColorOf(0, 0, 0), 0, 0.5}, {ColorOf(100, 0, 0), 0, 0.5}, {ColorOf(200, 0, 0), 0, 0}};
    TBitmap bitmap(1, 11);
    TCanvas canvas(bitmap);
    DrawGradientV(stops, canvas, 0, 1, 1, 9);
    // Nine rows from row 1 make eight steps of 200 / 8 = 25, with 100 exactly in the middle. Rows
    // 0 and 10 lie outside the gradient and stay white.
    EXPECT_THAT(Column(bitmap, 0), ElementsAre(255, 0, 25, 50, 75, 100, 125, 150, 175, 200, 255));

    DrawGradientAngleToBmp(stops, bitmap, 1, 1, 4);
    // The bitmap is replaced by one of the requested size. Its four rows hold 200 x (y + 1) / 4,
    // so the last row reaches the final colour, but the first already stands one step past the
    // first.
    EXPECT_THAT(Column(bitmap, 0), ElementsAre(50, 100, 150, 200));
    DrawGradientAngleToBmp(stops, bitmap, 0, 0, 5);
    EXPECT_TRUE(bitmap.Empty());
    DrawGradientAngleToBmp(stops, bitmap, 0.5, 1, 1);
    EXPECT_EQ(bitmap.Width(), 1);

    // Nothing to draw, and lengths as only a damaged file has them.
    bitmap = TBitmap(3, 3);
    for (const std::size_t count : {0, 1}) {
        DrawGradientH(TStops(stops, count), canvas, 0, 0, 3, 3);
        DrawGradientEllipse(TStops(stops, count), canvas, 0, 0, 3, 3);
    }
    DrawGradientV(stops, canvas, 0, 3, 3, -3);
    EXPECT_EQ(bitmap.Color(1, 1), clWhite);
    DrawGradientAngle({}, canvas, 0, 3, 3);
    EXPECT_EQ(bitmap.Color(1, 1), clWhite);
    const TColorListRcd damaged[] = {
        {1, 0, -1e300}, {2, 0, std::numeric_limits<double>::quiet_NaN()}, {3, 0, 1e300}, {4, 0, 0}};
    // No colours are checked here; the calls just have to return. Converting a NaN or a huge
    // product to an integer is undefined in C++, so such lengths must be bounded before they
    // become pixel positions.
    DrawGradientH(damaged, canvas, 0, 0, 3, 3);
    DrawGradientAngle(damaged, canvas, 0.5, 3, 3);
}

TEST(Gradient, RingsFillTheirShapeWithoutGaps)
{
    const TColorListRcd stops[] = {{ColorOf(0, 0, 100), 0, 1}, {ColorOf(0, 0, 200), 0, 0}};
    // One shape is wider than high and one higher than wide, so that either axis gets to be the
    // longer one.
    for (const auto& [w, h] : {std::pair{100, 50}, std::pair{60, 90}}) {
        TBitmap bitmap(w, h);
        TCanvas canvas(bitmap);
        DrawGradientEllipse(stops, canvas, 0, 0, w, h);
        // The ellipse is drawn in, by one pixel on each side, so that its rim is not tested.
        // Inside it a white pixel would be a gap between two rings.
        for (const TSpan span : EllipseRegion({1, 1, w - 1, h - 1}))
            for (int x = span.left; x < span.right; ++x)
                ASSERT_NE(bitmap.Color(x, span.y), clWhite) << x << ' ' << span.y;
        EXPECT_EQ(bitmap.Color(0, 0), clWhite);
        // Blue grows from 100 to 200 towards the rim, so just below the top it must be close to
        // 200.
        EXPECT_GE(BlueOf(bitmap.Color(w / 2, 1)), 190);
    }
}

TEST(Masks, TrapezoidsHaveTheSidesOfTheirKind)
{
    // Of a mask of 60 x 40 with a short side of 24: top, left, bottom, right; 0 where only a corner lies.
    const std::array<int, 4> kinds[] = {{24, 0, 60, 0},  {0, 24, 0, 40},  {60, 0, 24, 0},  {0, 40, 0, 24},
                                        {24, 40, 60, 0}, {60, 24, 0, 40}, {0, 24, 60, 40}, {60, 40, 24, 0},
                                        {60, 0, 24, 40}, {0, 40, 60, 24}, {60, 40, 0, 24}, {24, 0, 60, 40}};
    for (int kind = 0; kind < 12; ++kind) {
        TBitmap mask(60, 40, 8);
        DrawTiXingMask8(24, clBlack, mask, kind);
        // Counts the pixels of at least half cover on a straight walk from x, y until it leaves
        // the mask. The four calls below walk along the top, left, bottom and right edges.
        const auto length = [&](int x, int y, int dx, int dy) {
            int count = 0;
            for (; mask.Box().Contains(x, y); x += dx, y += dy)
                count += mask.Row(y)[x] >= 128;
            return count;
        };
        const int found[] = {length(0, 0, 1, 0), length(0, 0, 0, 1), length(0, 39, 1, 0),
                             length(59, 0, 0, 1)};
        for (int side = 0; side < 4; ++side)
            EXPECT_NEAR(found[side], kinds[kind][side], kinds[kind][side] ? 1 : 6) << kind << ' ' << side;
    }

    TBitmap steps(10, 4, 8);
    DrawTiXingMask8(2, clBlack, steps, 11);
    // Kind 11 has its full upright side on the right, so row 1 runs from clear through a single
    // half value to solid.
    EXPECT_THAT(std::vector<int>(steps.Row(1), steps.Row(1) + 10),
                ElementsAre(0, 0, 0, 0, 128, 255, 255, 255, 255, 255));
    // Kind 12 lies past the twelve shapes tested above; here the last column takes the given
    // colour in all four rows.
    DrawTiXingMask8(2, ColorOf(7, 7, 7), steps, 12);
    EXPECT_THAT(Column(steps, 9), ElementsAre(7, 7, 7, 7));
}

TEST(Masks, SheetsWithoutShiftStayAsTheyAre)
{
    const TPlanes planes = PictureOf("N(9,7,4)");
    // colors starts with a foreign size and depth, so the call has to set up its target anew.
    TBitmap mask, colors(2, 2, 32);
    EXPECT_TRUE(ShearBitmap8(planes.alpha, mask, clBlack, 0, 0));
    EXPECT_TRUE(ShearBitmap24(planes.colors, colors, clBlack, 0, 0, false));
    EXPECT_EQ(Fingerprint(mask), Fingerprint(planes.alpha));
    EXPECT_EQ(Fingerprint(colors), Fingerprint(planes.colors));
    EXPECT_FALSE(ShearBitmap8(planes.colors, mask, clBlack, 3, 0));
    // The two shifts add up to 2 to the power of 31, one more than a 32-bit int can hold, so the
    // call must refuse them.
    EXPECT_FALSE(ShearBitmap8(planes.alpha, mask, clBlack, 1 << 30, 1 << 30));
    // The side length 7 equals the height of the 9 x 7 picture, so the trapezoid is the full
    // rectangle and nothing moves.
    TiXingWarp24Left(planes.colors, colors, clBlack, 7, true);
    EXPECT_EQ(Fingerprint(colors), Fingerprint(planes.colors));
    TiXingWarp8Top(TBitmap(0, 0, 8), mask, clBlack, 3);
    EXPECT_TRUE(mask.Empty());
}

TEST(Palette, KeepsTheOrderOfItsExchanges)
{
    // The cells 0 to 5 with the counts 1, 1, 2, 0, 1, 2: red 0, 16, 32, 32, 64, 80, 80.
    TBitmap bitmap = PictureOf("C(7,1,#000000,#100000,#200000,#200000,#400000,#500000,#500000)").colors;
    const TPalette palette = CreateYh256Pal(bitmap, true);
    // Entries go by falling count, with ties left as an exchange sort leaves them: cells 2, 5, 0,
    // 4, 1, 3. Cell 4 comes before cell 1 though both count 1, an order that a stable sort would
    // turn round. The last 0 belongs to the empty cell 3. Red sits in the low byte, so 0x20 is red
    // 32.
    EXPECT_THAT(std::vector<int>(palette.begin(), palette.begin() + 6),
                ElementsAre(0x20, 0x50, 0, 0x40, 0x10, 0));
    EXPECT_EQ(bitmap.Color(4, 0), 0x40);
    TBitmap mixed = PictureOf("C(2,1,#102100,#112000)").colors;
    // The two pixels share one entry, which is the colour of neither: red 16 out of 16 and 17,
    // green 32 out of 33 and 32.
    EXPECT_EQ(CreateYh256Pal(mixed, false)[0], ColorOf(16, 32, 0));
}

TEST(Hsl, StaysInItsRange)
{
    double H, S, L;
    int R, G, B;
    RGBToHSL(255, 9, 9, H, S, L);
    // The exact value is 246 / (510 - 264) = 1, so rounding must not carry it past 100.
    EXPECT_EQ(S, 100);
    HSLToRGB(30, 100, 50, R, G, B);
    // At hue 30 green lies halfway, and 127.5 rounds up to 128.
    EXPECT_EQ(ColorOf(R, G, B), ColorOf(255, 128, 0));
    // Hue 360 is not taken as hue 0; it lies outside the range and gives black.
    HSLToRGB(360, 50, 50, R, G, B);
    EXPECT_EQ(ColorOf(R, G, B), clBlack);
}

TEST(TextOnArc, StandsCentredOnTheCircle)
{
    // Angle 0 points up and angles grow clockwise, so 270 lies to the left. The two radii are
    // horizontal and vertical: 100 - 40 = 60 above the centre.
    EXPECT_EQ(ArcPoint(100, 100, 0, 50, 40), (TPoint{100, 60}));
    EXPECT_EQ(ArcPoint(100, 100, 270, 50, 50), (TPoint{50, 100}));
    // The last character takes two UTF-16 units, so the QString has length 4 while 3 characters
    // count.
    EXPECT_EQ(TextCharCount(QString::fromUtf8("a中\xF0\x9F\x98\x80")), 3);
    EXPECT_EQ(GetValidFontName("no such font"), "宋体");

    // Draws five equal characters on a white sheet and returns the box around the pixels that
    // changed, which allows checks of the position without knowing the glyphs.
    const auto inked = [](double start, bool reverse, int radius) {
        TBitmap bitmap(200, 200);
        TCanvas canvas(bitmap);
        canvas.Font.Size = -16;
        EXPECT_TRUE(DrawTextOnArc(canvas, "口口口口口", 100, 100, radius, 2, start, reverse));
        // The union must ignore this empty start; if it counted as a point at the origin, the
        // check that around.left exceeds 50 could not hold.
        TRect found;
        for (int y = 0; y < 200; ++y)
            for (int x = 0; x < 200; ++x)
                if (bitmap.Color(x, y) != clWhite)
                    found = United(found, {x, y, x + 1, y + 1});
        return found;
    };
    // Negative starts stand for placements instead of angles: -1 centres the text at the top of
    // the circle and -3 at the bottom.
    const TRect top = inked(-1, false, 70), bottom = inked(-3, false, 70), around = inked(-2, false, 70);
    EXPECT_NEAR(top.left + top.right, 200, 8);
    EXPECT_LT(top.bottom, 80);
    EXPECT_GT(bottom.top, 120);
    EXPECT_NEAR(bottom.left + bottom.right, 200, 8);
    EXPECT_TRUE(around.left > 50 && around.right < 150);
    EXPECT_FALSE(inked(0, true, 70).Empty());
    EXPECT_FALSE(inked(-1, false, 0).Empty());
}
