/*
 * Draws text into layer 1 of a 20 by 20 image and judges the result by the layer's size, the sum
 * of its coverage values and fingerprints of its pixels. A test changes a TkvFont record and
 * passes it to Draw, then reads mark8, the coverage from 0 to 255, and Data, the colours. The
 * record stays in the layer, and so does whatever a test has set in nGraphic, so later calls in
 * the same test start from both. The tests near the end add line and rectangle layers to the same
 * image and zoom the text layer.
 */
#include "platform/fonts.h"
#include "platform/numbers.h"
#include "raster/rotate.h"
#include "support/golden.h"
#include "text3d/arrange.h"

#include <QPainter>
#include <gmock/gmock.h>

#include <numeric>

namespace
{
constexpr TColor Red = ColorOf(200, 30, 20);

struct Text : testing::Test
{
    std::unique_ptr<TqzImageVcl> img = std::make_unique<TqzImageVcl>();
    // Bound while the fixture is being built, so img has to be declared first: members are
    // initialised in the order of their declaration.
    TqzLayer& layer = img->Layers[1];

    Text()
    {
        // A global switch, set before the layer is drawn below, because Touches and the exact
        // sizes count on layers cut to their ink. The destructor turns it off again for the other
        // tests in the process.
        TrimTextLayer = true;
        img->CreatePicLayers(true, clWhite, 24, 20, 20);
        CreateTextLayer(*img, 5, 6, Font("春江Ag"));
    }
    ~Text() override { TrimTextLayer = false; }

    static TkvFont Font(const QString& text, int style = tsLines)
    {
        TkvFont font{};
        SetText(font.nText, text);
        SetText(font.FontName, "宋体");
        font.FontColor = Red;
        // Negative sizes are pixels, so a full-width letter here is 40 wide. Positive sizes are
        // points: at 96 dots per inch 10000 of them make 13333 pixels.
        font.FontSize = -40;
        font.nOptimize = 3;
        font.nStyle = int16_t(style);
        return font;
    }
    // Draws another text into the layer.
    TSize Draw(const TkvFont& font)
    {
        // The layer takes over the whole record. If the drawing fails the test goes on, and the
        // size returned is that of the picture left in the layer.
        layer.nFont = font;
        EXPECT_TRUE(ReDrawTextLayer(*img, 1));
        return {layer.Width(), layer.Height()};
    }
    // Adds up coverage, so a fully covered pixel counts 255 and a half-covered one about 128. The
    // right and bottom edges are exclusive, and the box is not clipped: it has to lie within
    // mark8.
    int Ink(const TRect& box) const
    {
        int ink = 0;
        for (int y = box.top; y < box.bottom; ++y)
            ink = std::accumulate(layer.mark8.Row(y) + box.left, layer.mark8.Row(y) + box.right, ink);
        return ink;
    }
    int Ink() const { return Ink(layer.mark8.Box()); }
    // Stretches of columns, or of rows, that have ink between others that have none.
    int Islands(bool rows = false) const
    {
        const int w = layer.Width(), h = layer.Height();
        // Index -1 counts as blank, so a stretch that begins in the very first column or row is
        // counted too.
        const auto inked = [&](int i) {
            return i >= 0 && Ink(rows ? TRect{0, i, w, i + 1} : TRect{i, 0, i + 1, h}) > 0;
        };
        int count = 0;
        for (int i = 0; i < (rows ? h : w); ++i)
            count += inked(i) && !inked(i - 1);
        return count;
    }
    // True when the outermost row or column on all four sides has ink, that is, when nothing is
    // cut too wide.
    bool Touches() const
    {
        const int w = layer.Width(), h = layer.Height();
        return Ink({0, 0, w, 1}) && Ink({0, h - 1, w, h}) && Ink({0, 0, 1, h}) && Ink({w - 1, 0, w, h});
    }
};

bool Same(const TBitmap& a, const TBitmap& b)
{
    return Fingerprint(a) == Fingerprint(b);
}
}

TEST_F(Text, IsPutOnTopAndNamed)
{
    EXPECT_EQ(img->LayerCount, 2);
    EXPECT_EQ(img->CurrID, 1);
    EXPECT_EQ(layer.nName, "文本层 1");
    EXPECT_EQ((TPoint{layer.lx, layer.ly}), (TPoint{5, 6}));
    EXPECT_EQ(layer.Transparency, 1);
}

TEST_F(Text, EveryStyleDrawsAllLettersInTheirColour)
{
    const int upright = Ink();
    for (int style = tsLines; style <= ts3D; ++style) {
        SCOPED_TRACE(style);
        TkvFont font = Font("春江Ag", style);
        // RCValue packs two numbers. For tsWrapAround the upper 16 bits are the radius, here 80;
        // for tsLines the lower half is the gap between letters and the upper half the gap between
        // lines.
        font.RCValue = style == tsWrapAround ? 80 << 16 | 0xffff : 30;
        for (int i = 0; i < 4; ++i)
            if (style == tsFree)
                SetFreeLetter(font, i, {{i * 50, i * 10}, i * 30});
        Draw(font);
        EXPECT_TRUE(style == tsFree || Touches());
        EXPECT_NEAR(Ink(), upright, upright / 50);
        int soft = 0;
        for (int y = 0; y < layer.Height(); ++y) {
            for (int x = 0; x < layer.Width(); ++x) {
                const int alpha = layer.mark8.Row(y)[x];
                // Smoothing goes into the coverage alone: a pixel touched at all has the pure font
                // colour, and an untouched one stays white. Colours mixed with the background here
                // would show as a fringe on other layers.
                ASSERT_EQ(layer.Data.Color(x, y), alpha ? Red : clWhite);
                soft += alpha > 0 && alpha < 255;
            }
        }
        EXPECT_GT(soft, 100);
        // A copy, since the next Draw overwrites mark8. The same record must give the same pixels
        // twice.
        const TkvBitmapEx before = layer.mark8;
        Draw(font);
        EXPECT_TRUE(Same(layer.mark8, before));
    }
}

TEST_F(Text, KeepsItsSpacesAndBreaksLongLines)
{
    const TSize one = Draw(Font("春江花月"));
    TkvFont font = Font("春江花月");
    font.RCValue = 10; // between four letters
    // Four letters have three gaps, so a gap of 10 adds 30.
    EXPECT_EQ(Draw(font).width, one.width + 30);
    font = Font("春江\r\n花月");
    const TSize two = Draw(font);
    font.RCValue = 25 << 16;
    EXPECT_EQ(Draw(font).height, two.height + 25);

    font = Font("春江花月");
    // Two letters of 40 fit into 90 and three would need 120, so the text breaks after the second,
    // just as the one with a written line break did.
    font.nMaxWidth = 90;
    EXPECT_EQ(Draw(font), two);
    // A word stays whole, a letter wider than the line gets one of its own.
    font = Font("ab cdef");
    font.nMaxWidth = 95;
    const TSize words = Draw(font);
    EXPECT_EQ(words, Draw(Font("ab\ncdef")));
    font = Font("春江", tsColumns);
    // A limit below the size of one letter still has to end: both letters get a column of their
    // own, and two columns of 40 plus the space between them exceed 80.
    font.nMaxWidth = 10;
    EXPECT_GT(Draw(font).width, 80);
    // The ampersand must be drawn as a letter, not swallowed as the mark of a shortcut key.
    EXPECT_GT(Draw(Font("A&B")).width, Draw(Font("AB")).width + 20);
}

TEST_F(Text, SetsEachLetterOnceAndApart)
{
    Draw(Font("f"));
    const int one = Ink();
    TkvFont font = Font("fff"); // no ligature
    font.RCValue = 20;
    Draw(font);
    // Overlapping or joined letters would lose ink, so three letters must have three times the ink
    // of one, within a twentieth of a letter.
    EXPECT_NEAR(Ink(), 3 * one, one / 20);
    EXPECT_EQ(Islands(), 3);

    // Letters with tails above letters with tall stems: in a column these would run into each
    // other first if the letters were set too close.
    Draw(Font("yhglpb", tsColumns));
    EXPECT_EQ(Islands(true), 6);
    font = Font("Wave", tsTurnedLetters);
    font.RCValue = 90;
    Draw(font);
    EXPECT_EQ(Islands(), 4);
}

TEST_F(Text, DoesNotDependOnWhatWindowsDrewBefore)
{
    TkvFont font = Font("迎");
    font.FontSize = -160;
    Draw(font);
    const TBitmap first = layer.mark8;
    for (int i = 0; i < 255; ++i) // many other texts in between change nothing
        Draw(Font("春"));
    // Qt itself draws the same face at another size, without hinting and at a fractional position.
    // None of this may leave a trace in the next text.
    QImage window(20, 20, QImage::Format_RGB32);
    QPainter painter(&window);
    QFont small = FontOf({"宋体", -11});
    small.setHintingPreference(QFont::PreferNoHinting);
    painter.setFont(small);
    painter.drawText(QPointF(0.75, 15), "好");
    Draw(font);
    EXPECT_TRUE(Same(layer.mark8, first));
}

TEST_F(Text, MayHaveTenThousandPoints)
{
    TkvFont font = Font("春");
    font.FontSize = 10000;
    double width = 0;
    for (int i = 0; i < 8200; ++i) // drawing glyphs at a growing scale used to crash after 8139 texts
        width = Paragraphs(font, "春", true)[0].Length(0);
    EXPECT_NEAR(width, 13333, 1);
}

TEST_F(Text, AlignsItsLines)
{
    TkvFont font = Font("回回回\n回");
    for (const int align : {0, 1, 2}) {
        font.LineAlign = align;
        const auto [w, h] = Draw(font);
        // The second line is one letter under three, so it fills a third of the width: the left
        // one for 0, the middle one for 1, the right one for 2.
        for (const int third : {0, 1, 2})
            EXPECT_EQ(Ink({third * w / 3, h / 2, (third + 1) * w / 3, h}) > 0, third == align);
    }
}

TEST_F(Text, UnderlinesInOnePieceThatBendsWithTheLine)
{
    constexpr int radius = 200;
    // Full-width spaces have no ink of their own, so what Islands and the height measure is the
    // underline alone.
    TkvFont font = Font("　　　　　　", tsWrapAround);
    font.FontStyle = fsUnderline;
    font.RCValue = radius << 16 | 0xffff;
    layer.nGraphic.pts[0].x = 30;
    const TSize arc = Draw(font);
    EXPECT_EQ(Islands(), 1);
    // The line is 6 letters of 40 and 5 gaps of 30 long, 390 in all. On a radius of 200 half of it
    // spans 0.975 radians, and the arc rises by 200 * (1 - cos 0.975), about 88.
    EXPECT_NEAR(arc.height, radius * (1 - std::cos((6 * 40 + 5 * 30) / 2.0 / radius)), 5);
}

TEST_F(Text, HasFinerStepsWithMoreSmoothing)
{
    TkvFont font = Font("春江Ag");
    // The second number counts different coverage values, zero included: 1, 4 or 16 levels of ink
    // besides none.
    for (const auto& [smoothing, steps] : {std::pair{0, 2u}, {1, 5u}, {2, 17u}}) {
        font.nOptimize = smoothing;
        const TSize size = Draw(font);
        std::set<int> values;
        for (int y = 0; y < size.height; ++y)
            values.insert(layer.mark8.Row(y), layer.mark8.Row(y) + size.width);
        EXPECT_EQ(values.size(), steps);
    }
}

TEST_F(Text, SpreadsEvenlyAroundACircle)
{
    Draw(Font("回回回回回回回回回回回回", tsCircle));
    const int w = layer.Width(), h = layer.Height();
    EXPECT_NEAR(w, h, 4);
    // Twelve letters put three into each quarter, so the quarters must agree within 5 percent.
    // Letters bunched at the start or a gap at the end would upset this.
    const int quarter = Ink() / 4;
    for (const TRect& box : {TRect{0, 0, w / 2, h / 2}, TRect{w / 2, 0, w, h / 2}, TRect{0, h / 2, w / 2, h},
                             TRect{w / 2, h / 2, w, h}})
        EXPECT_NEAR(Ink(box), quarter, quarter / 20);
}

TEST_F(Text, StaysSmallOnACircleWhenItsLettersOverlap)
{
    TkvFont font = Font(QString(120, u'回'), tsCircle);
    font.FontStyle = fsUnderline;
    // With a gap of -100 a letter of 40 moves the next one back by 60, so the length of the text,
    // from which a radius could follow, is negative. The circle must not grow huge from it.
    layer.nGraphic.pts[0].x = -100;
    EXPECT_LT(Draw(font).width, 200);
}

TEST_F(Text, IsDrawnAnewWhenTheLayerTurns)
{
    TBitmap upright = layer.mark8;
    const TSize size = Draw(Font("春江Ag"));
    TkvFont font = Font("春江Ag");
    // UnderLineWidth holds the angle of the whole layer in degrees. At 90 the fresh drawing must
    // match the upright one turned pixel by pixel, within 4 of 255.
    font.UnderLineWidth = 90;
    Draw(font);
    Revolvebmp90(upright);
    ASSERT_TRUE(layer.mark8.SameSize(upright));
    for (int y = 0; y < upright.Height(); ++y)
        for (int x = 0; x < upright.Width(); ++x)
            ASSERT_NEAR(layer.mark8.Row(y)[x], upright.Row(y)[x], 4);
    // -330 is the same turn as 30, so the size is compared with that of a box turned by 30.
    font.UnderLineWidth = -330;
    TSize turned;
    AcRevolveWidth(size.width, size.height, 30, turned.width, turned.height);
    EXPECT_EQ(Draw(font), turned);
    // Rich text has its angle elsewhere.
    font.nUseRTF = true;
    // For rich text the angle is read from RCValue, so the same 30 must give the same size while
    // UnderLineWidth is 0.
    font.RCValue = 30;
    font.UnderLineWidth = 0;
    EXPECT_EQ(Draw(font), turned);
}

TEST_F(Text, GivesEachLetterItsFont)
{
    const TSize plain = Draw(Font("春江Ag"));
    TkvFont font = Font("春江Ag");
    font.nUseRTF = true;
    // Font numbers start at 1, and 0 stands for the record's own font, so 64 means Fnts[63]. The
    // second letter grows from 40 to 80 pixels, which widens the text by 40.
    font.nTextFontID[1] = 64;
    SetText(font.Fnts[63].FontName, "黑体");
    font.Fnts[63].FontSize = -80;
    font.Fnts[63].FontColor = ColorOf(0, 0, 255);
    const TSize rich = Draw(font);
    EXPECT_NEAR(rich.width, plain.width + 40, 3);
    std::set<TColor> colors;
    for (int x = 0; x < rich.width; ++x)
        for (int y = 0; y < rich.height; ++y)
            if (layer.mark8.Row(y)[x])
                colors.insert(layer.Data.Color(x, y));
    // The set is sorted by the numeric value of TColor, and ElementsAre checks that order as well.
    EXPECT_THAT(colors, testing::ElementsAre(Red, ColorOf(0, 0, 255)));
}

TEST_F(Text, HasEdgesFillingsAndABackground)
{
    const int filled = Ink();
    TqzGraphic& graphic = layer.nGraphic;
    graphic.ptsCount = 888;
    graphic.nPenWidth = 1;
    graphic.nFillColor = clWhite;
    graphic.nFillMode = bsClear;
    const TSize hollow = Draw(layer.nFont);
    EXPECT_LT(Ink(), filled * 1.2);
    graphic.nFillMode = bsSolid;
    graphic.nPenStyle = psDash;
    // Dashes leave the edge's extent as it was, so the size is that of the hollow text, while the
    // filling adds ink.
    EXPECT_EQ(Draw(layer.nFont), hollow);
    EXPECT_GT(Ink(), filled);
    graphic.nPenStyle = psSolid;
    graphic.nWidth = 1;
    const TSize all = Draw(layer.nFont);
    // nWidth set to 1 switches the background on: the sum is 255 for the full area, so no pixel is
    // left uncovered.
    EXPECT_EQ(Ink(), 255 * all.width * all.height);
    EXPECT_EQ(layer.Data.Color(0, 0), clWhite);
}

TEST_F(Text, StandsInSpace)
{
    TkvFont font = Font("春江Ag", ts3D);
    const TSize flat = Draw(font);
    const int ink = Ink();
    Settxt3DSet(layer.nGraphic, {30, 0, 60, 0, false, true});
    EXPECT_EQ(layer.nGraphic.pts[2], (TPoint{60, 0}));
    const TSize turned = Draw(font);
    EXPECT_LT(turned.width, flat.width);
    EXPECT_TRUE(Touches());
    // Without a thickness its front alone is half as wide.
    Settxt3DSet(layer.nGraphic, {0, 0, 60, 0, false, false});
    Draw(font);
    // A flat front turned by 60 degrees keeps cos 60, one half, of its width and so about half its
    // ink.
    EXPECT_NEAR(Ink(), ink / 2, ink / 10);
}

TEST_F(Text, TurnsSidewaysThoughSomeEdgesAreNearlyLevel)
{
    TkvFont font = Font("文字层", ts3D);
    SetText(font.FontName, "楷体");
    for (const int degrees : {15, 30, 45, 60, 75}) {
        Settxt3DSet(layer.nGraphic, {30, 0, degrees, 0, false, false});
        Draw(font);
        EXPECT_TRUE(Touches()) << degrees;
    }
}

TEST_F(Text, ShowsLightAndMetalAlsoOnBlackLetters)
{
    TkvFont font = Font("回", ts3D);
    font.FontColor = clBlack;
    std::set<QString> looks;
    for (const bool metal : {false, true}) {
        for (const bool light : {false, true}) {
            Settxt3DSet(layer.nGraphic, {30, 20, 30, 0, metal, light});
            const TSize size = Draw(font);
            std::set<int> greys;
            // Reads one row through the middle and only fully covered pixels, so that smoothed
            // edges do not pass for shading. One channel is enough to tell greys apart.
            for (int x = 0; x < size.width; ++x)
                if (layer.mark8.Row(size.height / 2)[x] == 255)
                    greys.insert(layer.Data.Pixel(x, size.height / 2).g);
            EXPECT_GT(*greys.rbegin() - *greys.begin(), 50) << "walls stand out from faces";
            looks.insert(Fingerprint(layer.Data));
        }
    }
    // Metal and light, each on or off, make four pictures, and no two may be alike.
    EXPECT_EQ(looks.size(), 4u);
}

TEST_F(Text, StaysAsItWasWhenItCannotBeDrawn)
{
    const TkvBitmapEx before = layer.mark8;
    layer.nFont = Font("春江Ag", tsFree);
    // The record can hold such a place, but a picture reaching that far cannot be made. The
    // drawing has to fail before it touches the layer.
    SetFreeLetter(layer.nFont, 1, {{1 << 30, -5}, 0});
    EXPECT_EQ(FreeLetter(layer.nFont, 1).place, (TPoint{1 << 30, -5}));
    EXPECT_FALSE(ReDrawTextLayer(*img, 1));
    EXPECT_TRUE(Same(layer.mark8, before));
    EXPECT_FALSE(CreateTextLayer(*img, 0, 0, layer.nFont));
    // The failed creation must not leave a half-made layer: the count is unchanged, and the slot
    // it would have used is not marked as text.
    EXPECT_EQ(img->LayerCount, 2);
    EXPECT_EQ(img->Layers[2].nType, lkRaster);
    EXPECT_FALSE(ReDrawTextLayer(*img, 0));
    // Nothing to show is no failure.
    for (const char* text : {"", " ", "\n"})
        EXPECT_EQ(Draw(Font(text)), (TSize{1, 1}));
}

TEST_F(Text, ShapesFollowFromTheirRecords)
{
    constexpr TColor blue = ColorOf(0, 0, 250), yellow = ColorOf(250, 250, 0);
    ASSERT_TRUE(CreateLineLayer(*img, 30, 40, 10, 20, blue, 3, psSolid));
    const TqzLayer& line = img->Layers[2];
    // The TRect merely groups four numbers here, place and then size. The line is given from its
    // lower right end, yet the layer starts at the smaller coordinates, 10 and 20, and 27 is the
    // span of 20 plus 7 for the pen.
    EXPECT_EQ((TRect{line.lx, line.ly, line.Width(), line.Height()}), (TRect{10, 20, 27, 27}));
    EXPECT_EQ(line.mark8.Row(13)[13], 255);
    EXPECT_EQ(line.mark8.Row(5)[20], 0);

    ASSERT_TRUE(CreateRoundRectLayer(*img, 10, 10, 60, 40, 20, 20, 2, blue, yellow, psSolid, bsSolid));
    EXPECT_EQ(img->CurrID, 3);
    TqzLayer& box = img->Layers[3];
    EXPECT_EQ(box.mark8.Row(2)[2], 0);
    EXPECT_EQ(box.Data.Color(27, 17), yellow);
    EXPECT_EQ(box.Data.Color(27, 2), blue);
    const TBitmap before = box.Data;
    // Emptied, so that the picture can only come back from the record in nGraphic.
    box.Data = {};
    ASSERT_TRUE(ReDrawShapeLayer(*img, 3));
    EXPECT_TRUE(Same(box.Data, before));
    // A record that cannot be drawn leaves the layer as it was.
    for (const int angle : {0, 30}) {
        box.nGraphic.nAngle = angle;
        box.nGraphic.nWidth = box.nGraphic.nHeight = std::numeric_limits<int>::max();
        EXPECT_FALSE(ReDrawShapeLayer(*img, 3));
        EXPECT_TRUE(Same(box.Data, before));
    }
}

TEST_F(Text, LevelLinesCoverWholePixels)
{
    for (const TPenStyle pen : {psSolid, psInsideFrame}) {
        for (const int width : {1, 2, 3}) {
            ASSERT_TRUE(CreateLineLayer(*img, 0, 0, 30, 0, Red, width, pen));
            const TBitmap& alpha = img->Layers[img->CurrID].mark8;
            int full = 0;
            // Column 15 is halfway along, clear of the ends. A line of width 1 lying between two
            // rows would give two half-covered pixels and no full one.
            for (int y = 0; y < alpha.Height(); ++y)
                full += alpha.Row(y)[15] == 255;
            EXPECT_EQ(full, width);
        }
    }
}

TEST_F(Text, KeepsItsLinesAndItsPlacesInAnotherSize)
{
    // Breaks the text again from the record now in the layer, so it shows whether the letter size,
    // the gap and the width limit were scaled in step.
    const auto lines = [&] {
        const TkvFont& font = layer.nFont;
        const double gap = SpacingOf(font, layer.nGraphic).letter;
        return LineEnds(UnbrokenLines(font)[0].letters, gap, font.nMaxWidth);
    };
    for (const int style : {tsLines, tsColumns, tsTurnedLetters}) {
        TkvFont font = Font("The spring river flows 春江花月夜 into the sea，滟滟随波千万里。", style);
        font.FontSize = -17;
        // Ten widths, from 60 to 393, with three styles and four zooms make 120 cases, so that
        // rounding has many chances to push a letter over a line's end.
        for (font.nMaxWidth = 60; font.nMaxWidth < 400; font.nMaxWidth += 37) {
            for (const auto& [across, down] : {std::pair(2.0, 2.0), {0.5, 0.5}, {1.37, 1.37}, {2.0, 1.0}}) {
                SCOPED_TRACE(testing::Message() << style << ' ' << font.nMaxWidth << ' ' << across);
                // Drawn afresh for each zoom, because zooming rewrites the record in the layer.
                const TSize size = Draw(font);
                const auto before = lines();
                ASSERT_TRUE(img->ZoomLayer(1, Round(size.width * across), Round(size.height * down), 2));
                EXPECT_EQ(lines(), before);
            }
        }
    }

    TkvFont font = Font("春江花月", tsFree);
    for (int i = 0; i < 4; ++i)
        SetFreeLetter(font, i, {{100 * i, 30 * i}, 20});
    const TSize size = Draw(font);
    ASSERT_TRUE(img->ZoomLayer(1, size.width / 2, size.height / 2, 2));
    EXPECT_NEAR(layer.Width(), size.width / 2, 2);
    EXPECT_NEAR(layer.Height(), size.height / 2, 2);
    // Zooming moves and shrinks free letters but must not turn them.
    EXPECT_EQ(FreeLetter(layer.nFont, 3).angle, 20);
}
