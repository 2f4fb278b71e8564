// Shapes, fills and gradients on planes, without a window.

#include "paint/fill.h"
#include "paint/gradients.h"
#include "paint/marks.h"
#include "paint/stroke.h"

#include <gmock/gmock.h>

using namespace kvimage;
using testing::ElementsAre;

namespace
{
// A small picture to paint on: a colour plane, an 8 bit alpha plane and a selection that counts
// only after Select(). The tests set up the planes, hand Paint() to a drawing function and read
// single pixels back with At(). New colours are white, so white under an alpha of 0 is the hidden
// colour that must not show through.
struct TPlanes
{
    TBitmap colors{40, 30}, alpha{40, 30, 8};
    TSelRgn sel;
    // The result points into this object, so it is made afresh for each call and must not outlive
    // it. The selection is looked up here, which means that Select() has to come first.
    TPaintPlanes Paint() { return {colors, &alpha, sel.nSeled ? &sel : nullptr}; }
    TPaintPlanes Mask() { return {colors, nullptr, sel.nSeled ? &sel : nullptr}; }
    // Selects the whole plane at one strength: 255 is full, 128 about half and 51 a fifth.
    void Select(uint8_t value)
    {
        sel.nSeled = true;
        sel.nRgn = TkvBitmapEx(40, 30, 8);
        sel.nRgn.Fill(value);
    }
    // Gives red, green, blue and alpha in this order, while a TPixel is written blue first:
    // TPixel{0, 0, 255} reads as 255, 0, 0 here.
    std::vector<int> At(int x, int y) const
    {
        const TPixel pixel = colors.Pixel(x, y);
        return {pixel.r, pixel.g, pixel.b, alpha.Row(y)[x]};
    }
};
}

TEST(Stroke, StampsAtMultiplesOfTheSpacing)
{
    const auto stamps = [](TPoint to, TPoint spacing) {
        std::vector<TPoint> points;
        Between({0, 0}, to, spacing, [&](TPoint at) { points.push_back(at); });
        return points;
    };
    // The longer axis sets the pace and the other follows in proportion: at x = 8 of 20, y is 5 *
    // 8 / 20 = 2. The start gets no stamp, and neither does the end at 20, which is no multiple of
    // 8.
    EXPECT_THAT(stamps({20, 5}, {8, 8}), ElementsAre(TPoint{8, 2}, TPoint{16, 4}));
    EXPECT_THAT(stamps({-3, 20}, {8, 8}), ElementsAre(TPoint{-1, 8}, TPoint{-2, 16}));
    EXPECT_THAT(stamps({8, 0}, {8, 8}), ElementsAre(TPoint{8, 0}));
    // Without a spacing there is nothing to step by, so only the end is stamped.
    EXPECT_THAT(stamps({90, 70}, {}), ElementsAre(TPoint{90, 70}));

    std::vector<TPoint> stroke;
    Along({{3, 3}}, {8, 8}, [&](TPoint at) { stroke.push_back(at); });
    // Unlike Between, Along stamps the first point as well. A joint such as (8, 0) is stamped
    // once, though it ends one piece and begins the next.
    Along({{0, 0}, {8, 0}, {16, 1}}, {8, 8}, [&](TPoint at) { stroke.push_back(at); });
    EXPECT_THAT(stroke, ElementsAre(TPoint{3, 3}, TPoint{0, 0}, TPoint{8, 0}, TPoint{16, 1}));

    TStrokePoints points;
    points.Start({0, 0});
    // 20005 points are offered, but the list stops growing at 20000. Those before the last keep
    // their places, while the last one goes on following the newest point, so the stroke still
    // ends where the pointer is.
    for (int i = 1; i < 20005; ++i)
        points.Add({i, 0});
    EXPECT_EQ(points.All().size(), 20000u);
    EXPECT_EQ(points.All()[19998].x, 19998);
    EXPECT_EQ(points.Last().x, 20004);
}

TEST(Marks, AreSmoothWhereTheirOptionsAllowIt)
{
    TToolOptions thin, dashed, wide, filled, same, later;
    dashed.PenStyle = psDash;
    wide.PenStyle = psDash;
    wide.LineWidth = 2;
    filled.FillStyle = same.FillStyle = bsSolid;
    filled.FillColor = 0xFF;
    // A filling in the colour of the outline leaves no seam between the two, and such an ellipse
    // stays smooth. The red filling of the case before does not.
    same.FillColor = same.ForeColor;
    later.DrawMode = 5;
    const TMark slanting{TMark::Line, {{0, 0}, {9, 5}}}, level{TMark::Line, {{0, 0}, {9, 0}}};
    const TMark ellipse{TMark::Ellipse, {{0, 0}, {9, 5}}}, box{TMark::Rectangle, {{0, 0}, {9, 5}}};
    // The rows only refer to the marks and options above. A dash rules out smoothing for the thin
    // line but not for the line of width 2, and a level thin line has nothing to smooth.
    const struct
    {
        const TMark& mark;
        const TToolOptions& options;
        bool onlayer, onmask;
    } cases[] = {
        {slanting, thin, true, false},    {level, thin, false, false},     {level, wide, true, false},
        {slanting, dashed, false, false}, {slanting, later, false, false}, {ellipse, thin, true, true},
        {ellipse, filled, false, false},  {ellipse, same, true, true},     {box, thin, false, false},
    };
    for (const auto& c : cases) {
        // The distance of c from the start of the table is the number of the failing row. It works
        // only because c is a reference and not a copy.
        EXPECT_EQ(IsSmooth(c.mark, c.options, false), c.onlayer) << &c - cases;
        EXPECT_EQ(IsSmooth(c.mark, c.options, true), c.onmask) << &c - cases;
    }
    TToolOptions round;
    round.CornerWidth = 1;
    // Corners of width 1 are too small to be smoothed on a layer, yet on a mask the same mark is
    // smooth.
    EXPECT_FALSE(IsSmooth({TMark::RoundRect, {{0, 0}, {9, 5}}}, round, false));
    EXPECT_TRUE(IsSmooth({TMark::RoundRect, {{0, 0}, {9, 5}}}, round, true));
}

TEST(Marks, CoverAlphaAndGround)
{
    // Fully inked in the middle, half on its upper edge; by drawing mode.
    const struct
    {
        int mode;
        bool smooth;
        std::vector<int> middle;
    } cases[] = {
        {0, true, {0x12, 0x34, 0x56, 255}},  {1, true, {0xED, 0xCB, 0xA9, 255}},
        {2, true, {0xED, 0xCB, 0xA9, 255}},  {3, true, {0, 0, 0, 255}},
        {4, true, {255, 255, 255, 255}},     {0, false, {0x12, 0x34, 0x56, 255}},
        {2, false, {0xED, 0xCB, 0xA9, 255}}, {8, false, {0x12, 0x34, 0x56, 255}},
    };
    for (const auto& c : cases) {
        TPlanes planes;
        planes.alpha.Fill(0);
        TToolOptions options;
        // The lowest byte is red, so this is 0x12, 0x34, 0x56 in the order of At(). On white,
        // modes 1 and 2 both give the complement, as in 255 - 0x12 = 0xED.
        options.ForeColor = 0x563412;
        options.LineWidth = 7;
        options.Smooth = c.smooth;
        options.DrawMode = c.mode;
        // The pen mode is derived from the drawing mode and does not follow by itself, so both are
        // set.
        options.PenMode = GetPenMode(c.mode);
        DrawMark(planes.Paint(), {TMark::Line, {{5, 15}, {30, 15}}}, options);
        EXPECT_EQ(planes.At(15, 15), c.middle) << c.mode << c.smooth;
        // Row 3 is far above a line of width 7 around row 15, so it must stay clear and keep its
        // hidden white.
        EXPECT_THAT(planes.At(15, 3), ElementsAre(255, 255, 255, 0));
    }
    TPlanes planes;
    planes.alpha.Fill(0);
    TToolOptions options;
    // A slanting line has partly covered pixels. These must carry the full black of the pen and
    // show their share in the alpha alone, since mixing with the hidden white would turn them
    // grey.
    DrawMark(planes.Paint(), {TMark::Line, {{5, 5}, {35, 20}}}, options);
    int soft = 0;
    for (int x = 5; x < 35; ++x)
        for (int y = 5; y < 21; ++y)
            if (const std::vector<int> pixel = planes.At(x, y); pixel[3] > 0 && pixel[3] < 255) {
                ++soft;
                EXPECT_EQ(pixel[0], 0) << "the colour is not mixed with what was clear";
            }
    // Makes sure that the loop met enough soft pixels for its check to mean something.
    EXPECT_GT(soft, 20);
}

TEST(Marks, CarryArrowHeads)
{
    TPlanes planes;
    planes.alpha.Fill(0);
    TToolOptions options;
    options.LineWidth = 2;
    DrawArrow(planes.Paint(), {4, 15}, {36, 15}, options);
    // Counts the rows of a column that are more than half covered, so that the faint rims of
    // smoothing do not widen the result.
    const auto covered = [&](int x) {
        int rows = 0;
        for (int y = 0; y < 30; ++y)
            rows += planes.alpha.Row(y)[x] > 127;
        return rows;
    };
    EXPECT_LE(covered(10), 3);
    EXPECT_GE(covered(22), 9); // the base of the head: 6 line widths
    EXPECT_LE(covered(34), 3);
    // The tip is at x = 36, and nothing may reach beyond it.
    EXPECT_EQ(covered(38), 0);
    for (int y = 0; y < 30; ++y)
        for (int x = 0; x < 40; ++x)
            EXPECT_TRUE(planes.At(x, y)[3] == 0 || planes.At(x, y)[0] == 0)
                << "pale edge at " << x << ',' << y;
}

TEST(Fill, CoversWhatIsAlikeOrEqual)
{
    TPlanes planes;
    // Makes three bands: white up to column 19, a grey of 250 up to 29 and black from 30 on. A
    // tolerance of 5 just bridges 255 to 250, which takes the count from 20 to 30.
    for (int y = 0; y < 30; ++y)
        for (int x = 20; x < 40; ++x)
            planes.colors.Pixels(y)[x] = x < 30 ? TPixel{250, 250, 250} : TPixel{0, 0, 0};
    TToolOptions options;
    options.ForeColor = 0xFF;
    options.FillSmooth = false;
    const auto filled = [&](TToolOptions by) {
        // Each fill gets its own copy, or the red of one would change the area that the next one
        // finds.
        TPlanes copy = planes;
        Fill(copy.Paint(), {5, 5}, by);
        int count = 0;
        for (int x = 0; x < 40; ++x)
            count += copy.colors.Pixel(x, 8) == TPixel{0, 0, 255};
        return count;
    };
    EXPECT_EQ(filled(options), 20);
    options.FillTolerance = 5;
    EXPECT_EQ(filled(options), 30);
    options.FillToolStyle = bsVertical; // exact, whatever the tolerance; gaps keep the old pixels
    EXPECT_EQ(filled(options), 3);
    options.FillToolStyle = bsClear;
    EXPECT_EQ(filled(options), 0);
}

TEST(Fill, LeavesHalfClearPixelsBeyondItsAreaAlone)
{
    TPlanes planes;
    planes.Select(51);
    planes.alpha.Fill(100);
    for (int y = 0; y < 30; ++y)
        std::fill_n(planes.colors.Pixels(y) + 20, 20, TPixel{9, 9, 9});
    // The fill ends at column 20. Beyond it the pixels must not even pass through the mixing
    // formula, where an alpha of 100 could shift their values by rounding.
    Fill(planes.Paint(), {2, 2}, {});
    EXPECT_THAT(planes.At(30, 12), ElementsAre(9, 9, 9, 100));
}

// The hole hides what was erased, or the colour around it.
TEST(Fill, TellsAHoleFromWhatIsVisible)
{
    TToolOptions smooth, exact, hatched;
    smooth.ForeColor = exact.ForeColor = hatched.ForeColor = 0xFF;
    exact.FillSmooth = false;
    hatched.FillToolStyle = bsCross;
    // Runs each way of filling over a hole that hides the white around it, and over one that hides
    // many colours. The first needs the alpha to find the border, the second must not stop at
    // colours that nobody sees.
    for (const TToolOptions& options : {smooth, exact, hatched})
        for (const bool varied : {false, true}) {
            TPlanes planes;
            planes.alpha.Fill(255);
            for (int y = 5; y < 25; ++y)
                for (int x = 5; x < 20; ++x) {
                    planes.alpha.Row(y)[x] = 0;
                    if (varied)
                        planes.colors.Pixels(y)[x] = {uint8_t(x * 9), uint8_t(y * 9), 0};
                }
            Fill(planes.Paint(), {10, 10}, options);
            EXPECT_THAT(planes.At(15, 16), ElementsAre(255, 0, 0, 255)) << varied;
            EXPECT_THAT(planes.At(30, 16), ElementsAre(255, 255, 255, 255)) << varied;
            int shown = 0; // hidden colours at a soft edge or between the lines of the hatch
            // The red paint has no green, but white and the varied colours do. A visible pixel of
            // the hole with any green in it therefore shows something that was hidden.
            for (int y = 5; y < 25; ++y)
                for (int x = 5; x < 20; ++x)
                    shown += planes.At(x, y)[3] > 0 && planes.At(x, y)[1] > 0;
            EXPECT_EQ(shown, 0) << varied;
        }
}

// White letters on clear ground that hides white, too.
TEST(Fill, StaysInALetterAndOffHiddenColours)
{
    TToolOptions exact, hatched, tolerant;
    exact.ForeColor = hatched.ForeColor = tolerant.ForeColor = 0xFF;
    exact.FillSmooth = tolerant.FillSmooth = false;
    hatched.FillToolStyle = bsVertical;
    tolerant.FillTolerance = 255;
    // All colours are the same white, and a tolerance of 255 takes any colour anyway. Only the
    // alpha can keep the fill in the left letter, away from the clear ground and from the right
    // letter.
    for (const TToolOptions& options : {exact, hatched, tolerant}) {
        TPlanes planes;
        planes.alpha.Fill(0);
        for (int y = 5; y < 25; ++y)
            for (const int x : {5, 25})
                std::fill_n(planes.alpha.Row(y) + x, 10, 255);
        const TBitmap alpha = planes.alpha;
        Fill(planes.Paint(), {8, 10}, options);
        int filled = 0, other = 0;
        // A green of 0 marks a painted pixel: inside the left letter it counts as filled,
        // elsewhere as wrong. Any change of alpha is wrong too, as the letter was opaque already.
        for (int y = 0; y < 30; ++y)
            for (int x = 0; x < 40; ++x) {
                (x >= 5 && x < 15 && y >= 5 && y < 25 ? filled : other) += planes.At(x, y)[1] == 0;
                other += planes.alpha.Row(y)[x] != alpha.Row(y)[x];
            }
        // More than none is all that can be asked, because the hatch leaves gaps.
        EXPECT_GT(filled, 0);
        EXPECT_EQ(other, 0);
    }
}

// The last pixels of a soft shadow hardly show, so they do not darken the smooth edge of a fill beside them.
TEST(Fill, LeavesNoRimAtASoftShadow)
{
    TPlanes planes;
    TToolOptions options;
    options.ForeColor = 0xFF;
    // Black whose alpha grows along the diagonal: in row 14 it is x - 16, so it begins with 1 at
    // column 17 and reaches 23 at the right edge.
    for (int y = 0; y < 30; ++y)
        for (int x = 0; x < 40; ++x) {
            planes.colors.Pixels(y)[x] = {};
            planes.alpha.Row(y)[x] = uint8_t(std::max(0, x + y - 30));
        }
    Fill(planes.Paint(), {2, 2}, options);
    int smooth = 0;
    // The shadow alone stays below 40, so a higher alpha comes from the fill. Such an edge pixel
    // must be nearly pure red, where mixed in black would pull it down.
    for (int x = 10; x < 40; ++x)
        if (const auto pixel = planes.At(x, 14); pixel[3] > 40 && pixel[3] < 255) {
            EXPECT_GT(pixel[0], 240);
            ++smooth;
        }
    EXPECT_GT(smooth, 0);
}

TEST(Gradient, ShowsNoHiddenColourAtItsEdge)
{
    for (const int tool : {tcHorizontalGradient, tcVerticalGradient, tcRectGradient, tcEllipseGradient})
        for (const TPoint to : {TPoint{33, 25}, {34, 26}, {20, 25}, {4, 25}}) {
            TPlanes planes;
            planes.alpha.Fill(0);
            TToolOptions options;
            options.BackColor = options.ForeColor = clBlack;
            options.ToolCode = tool;
            DrawBoxGradient(planes.Paint(), {3, 2}, to, options);
            int wrong = 0;
            for (int y = 0; y < 30; ++y)
                for (int x = 0; x < 40; ++x)
                    wrong += (planes.At(x, y)[3] > 0) != (planes.At(x, y)[0] == 0);
            EXPECT_EQ(wrong, 0) << tool;
        }
}

TEST(Gradient, BeginsWhereItsToolSays)
{
    const struct
    {
        int tool;
        bool selection;
        // Tool 22 starts at the bottom for an upward drag, but at the top once there is a
        // selection. For tool 23 the direction of the drag decides between the middle and the left
        // edge.
        TPoint from, to, first; // where the background colour lies
    } cases[] = {
        {17, false, {0, 0}, {40, 30}, {0, 15}},  {17, false, {40, 0}, {0, 30}, {39, 15}},
        {22, false, {0, 30}, {40, 0}, {20, 29}}, {22, false, {40, 0}, {0, 30}, {20, 0}},
        {22, true, {0, 30}, {40, 0}, {20, 0}},   {22, true, {40, 0}, {0, 30}, {20, 29}},
        {23, false, {0, 30}, {40, 0}, {20, 15}}, {23, false, {40, 0}, {0, 30}, {0, 15}},
    };
    TToolOptions options;
    options.BackColor = 0x0000FF;
    options.ForeColor = 0xFF0000;
    for (const auto& c : cases) {
        for (const bool reversed : {false, true}) {
            TPlanes planes;
            if (c.selection)
                planes.Select(255);
            options.ToolCode = c.tool;
            options.GradientReversed = reversed;
            DrawBoxGradient(planes.Paint(), c.from, c.to, options);
            // The background is red and the foreground blue, so reversing moves the check from red
            // to blue at the same pixel. The limit leaves room for a pixel that is not quite at
            // the end: over 30 rows, one row makes 8.5 levels.
            EXPECT_GT(planes.At(c.first.x, c.first.y)[reversed ? 2 : 0], 225) << &c - cases;
        }
    }
}

TEST(Gradient, KeepsTheLengthsOfItsTransitionsWhenReversed)
{
    TPlanes planes;
    TToolOptions options;
    options.ToolCode = tcHorizontalGradient;
    // Red to green takes 0.2 of the way and green to blue 0.8. Reversed, the long part comes
    // first, so green lies at 0.8 * 40 = 32. If only the colours were swapped, it would lie at 8.
    options.Gradient = {{0x0000FF, 0, 0.2}, {0x00FF00, 0, 0.8}, {0xFF0000}};
    options.GradientReversed = true;
    DrawBoxGradient(planes.Paint(), {0, 0}, {40, 30}, options);
    EXPECT_THAT(planes.At(0, 9), ElementsAre(0, 0, 255, 255));
    EXPECT_THAT(planes.At(32, 9), ElementsAre(0, 255, 0, 255));
    EXPECT_THAT(planes.At(39, 9), ElementsAre(255, 0, 0, 255));
}

// Black through a half selection onto white of three alphas: each tool has its own formula.
TEST(Painting, MixesThroughTheSelectionByTheFormulaOfItsTool)
{
    TToolOptions smooth, exact;
    smooth.BackColor = clBlack;
    smooth.ToolCode = tcHorizontalGradient;
    exact.FillSmooth = false;
    const struct
    {
        std::function<void(const TPaintPlanes&)> paint;
        std::vector<int> results; // grey and alpha for the alphas 0, 100 and 255
    } cases[] = {
        {[&](auto& planes) {
             // All tools agree on clear and on opaque ground and differ at an alpha of 100. This
             // one and the next two reach 100 + 155 * 128 / 255 = 178, though with another grey,
             // while the line gradient simply adds 100 + 128 = 228.
             Fill(planes, {5, 5}, exact);
         },
         {0, 128, 50, 178, 127, 255}},
        {[&](auto& planes) {
             Fill(planes, {5, 5}, smooth);
         },
         {0, 128, 84, 178, 127, 255}},
        {[&](auto& planes) {
             DrawBoxGradient(planes, {0, 0}, {40, 30}, smooth);
         },
         {0, 128, 84, 178, 127, 255}},
        {[&](auto& planes) { DrawLineGradient(planes, {}, {}, {}, smooth); }, {0, 128, 84, 228, 127, 255}},
    };
    for (const auto& c : cases) {
        std::vector<int> results;
        // Each alpha starts from new planes and adds two numbers, so the six results stand in the
        // order of the table.
        for (const uint8_t alpha : {0, 100, 255}) {
            TPlanes planes;
            planes.alpha.Fill(alpha);
            planes.Select(128);
            c.paint(planes.Paint());
            results.insert(results.end(), {planes.At(20, 15)[0], planes.At(20, 15)[3]});
        }
        EXPECT_EQ(results, c.results) << &c - cases;
    }
}

TEST(Gradient, WithoutStopsChangesTheAlphaAlone)
{
    TPlanes planes;
    planes.alpha.Fill(7);
    TToolOptions options;
    // A gradient that is set but has no stops is not the same as none at all: the colours stay as
    // they are and only the alpha is painted.
    options.Gradient.emplace();
    options.ToolCode = 24;
    DrawBoxGradient(planes.Paint(), {0, 0}, {40, 30}, options);
    EXPECT_THAT(planes.At(20, 15), ElementsAre(255, 255, 255, 255));
    // The corner lies outside the shape and keeps its 7. The line gradient below builds on that
    // and adds the selection: 7 + 100 = 107.
    EXPECT_THAT(planes.At(0, 0), ElementsAre(255, 255, 255, 7));
    planes.Select(100);
    DrawLineGradient(planes.Paint(), {0, 0}, {9, 9}, {9, 9}, options);
    EXPECT_THAT(planes.At(0, 0), ElementsAre(255, 255, 255, 107));
}

TEST(Gradient, FollowsTheLine)
{
    TToolOptions options;
    options.BackColor = 0x0000FF;
    options.ForeColor = 0xFF0000;
    const struct
    {
        // Only the direction of the way counts, not its length: 9 pixels still spread the colours
        // from edge to edge. With the flag set, (9, 1) runs from the bottom left and (9, 9) from
        // the top right.
        TLineWay way;
        TPoint first, last;
    } cases[] = {
        {{9, 0}, {0, 0}, {39, 0}},    {{-9, 0}, {0, 0}, {39, 0}},       {{0, -9}, {0, 0}, {0, 29}},
        {{9, 5}, {0, 0}, {39, 29}},   {{-9, 5}, {39, 0}, {0, 29}},      {{9, -5}, {0, 29}, {39, 0}},
        {{-9, -5}, {39, 29}, {0, 0}}, {{9, 1, true}, {0, 29}, {39, 0}}, {{9, 9, true}, {39, 0}, {0, 29}},
    };
    for (const auto& c : cases) {
        TPlanes planes;
        planes.alpha.Fill(0);
        // The box is empty here, and the gradient covers the whole plane all the same, as the
        // middle and both ends show.
        DrawLineGradient(planes.Paint(), {0, 0}, {0, 0}, c.way, options);
        EXPECT_GT(planes.At(c.first.x, c.first.y)[0], 235) << &c - cases;
        EXPECT_GT(planes.At(c.last.x, c.last.y)[2], 235) << &c - cases;
        EXPECT_EQ(planes.At(20, 15)[3], 255);
    }
}
