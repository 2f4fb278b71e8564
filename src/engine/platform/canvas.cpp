/*
 * Turns shapes into lists of pixel spans and paints these into the bitmap. A stroker collects the
 * pixels of the pen, split into dashes and gaps, while the region functions supply the inside of
 * closed shapes. Both end in Paint, which clips each span and hands it to PaintRun with an ink
 * worked out once for the colour and the mode. An outline is complete before painting begins, so
 * that the fill can leave it out where the mode depends on the old pixel. Flood filling likewise
 * gathers its whole area before it changes a pixel.
 */
#include "platform/canvas.h"

#include "platform/canvas_region.h"
#include "platform/palette.h"

#include <cstring>

namespace
{
// A pixel that is drawn on becomes (pixel & keep) ^ flip, byte by byte.
struct TInk
{
    uint8_t keep[4]{}, flip[4]{};
    bool covers = true; // the old pixel does not matter
};

// Writes three bytes for 24 and 32 bits and one byte for 8 bits. The rest of raw stays as the
// caller set it, which is 0 in InkOf.
void RawColor(const TBitmap& bitmap, TColor color, uint8_t* raw)
{
    if (bitmap.Bits() != 8) {
        const TPixel pixel = PixelOf(color);
        std::memcpy(raw, &pixel, 3);
    } else if (!bitmap.HasOwnPalette()) {
        // The mean, rounded to the nearest: a sum of 2 gives 3 / 3 = 1, a sum of 1 gives 2 / 3 =
        // 0.
        raw[0] = (RedOf(color) + GreenOf(color) + BlueOf(color) + 1) / 3;
    } else {
        raw[0] = NearestEntry(bitmap.Palette(), 256, color);
    }
}

TInk InkOf(const TBitmap& bitmap, TColor color, TPenMode mode)
{
    // The truth table of each mode: the resulting bit for pen and old pixel 11, 10, 01, 00.
    constexpr uint8_t results[] = {0b0000, 0b1111, 0b1010, 0b0101, 0b1100, 0b0011, 0b1101, 0b0100,
                                   0b1011, 0b0010, 0b1110, 0b0001, 0b1000, 0b0111, 0b0110, 0b1001};
    // The outcome for old bits that are 0 (ground 0) or 1 (ground 1). After the shift, bit 2
    // answers for the set bits of the pen and bit 0 for the clear ones.
    const auto result = [&](uint8_t pen, int ground) {
        const int bits = results[mode] >> ground;
        return uint8_t((bits & 4 ? pen : 0) | (bits & 1 ? ~pen : 0));
    };
    uint8_t raw[4]{};
    RawColor(bitmap, color, raw);
    TInk ink;
    for (int i = 0; i < 4; ++i) {
        ink.flip[i] = result(raw[i], 0);
        // The old bit matters where the two outcomes differ. pmXor is 0b0110: flip is the pen, the
        // outcome for 1 is ~pen, so keep is 0xFF and the formula becomes old ^ pen. pmCopy is
        // 0b1100: both outcomes are the pen and keep is 0.
        ink.keep[i] = result(raw[i], 1) ^ ink.flip[i];
    }
    // Judged by the bytes and not by the mode: pmMask with a pen of zero bytes covers as well.
    ink.covers = std::count(ink.keep, ink.keep + 4, 0) == 4;
    return ink;
}

// Clips nothing: left and right must lie within the row, and left must not exceed right.
template <class T> void PaintRun(T* row, int left, int right, const TInk& ink)
{
    if (ink.covers) {
        T pixel;
        std::memcpy(static_cast<void*>(&pixel), ink.flip, sizeof(T));
        std::fill(row + left, row + right, pixel);
        return;
    }
    auto* byte = reinterpret_cast<uint8_t*>(row + left);
    for (int x = left; x < right; ++x)
        for (std::size_t i = 0; i < sizeof(T); ++i, ++byte)
            *byte = (*byte & ink.keep[i]) ^ ink.flip[i];
}

bool InHatch(TBrushStyle style, int x, int y)
{
    // Counted from the origin of the bitmap and not of the shape, so the hatches of neighbouring
    // fills join without a seam.
    const bool falling = (x - y) % 8 == 0, rising = (x + y) % 8 == 0;
    switch (style) {
    case bsHorizontal:
        return y % 8 == 0;
    case bsVertical:
        return x % 8 == 0;
    case bsFDiagonal:
        return falling;
    case bsBDiagonal:
        return rising;
    case bsCross:
        return x % 8 == 0 || y % 8 == 0;
    case bsDiagCross:
        return falling || rising;
    default:
        return true;
    }
}

// Takes spans in any order and beyond the bitmap. A pixel that occurs in two spans is combined
// twice, which shows in modes such as pmXor.
void Paint(TBitmap& bitmap, const TRegion& region, const TBrush& brush, TPenMode mode)
{
    if (region.empty() || brush.Style == bsClear || mode == pmNop)
        return;
    const TInk ink = InkOf(bitmap, brush.Color, mode);
    WithPixelType(bitmap, [&](auto type) {
        for (const TSpan& span : region) {
            if (span.y < 0 || span.y >= bitmap.Height())
                continue;
            auto* const row = bitmap.RowAs<decltype(type)>(span.y);
            const int left = std::max(span.left, 0), right = std::min(span.right, bitmap.Width());
            if (brush.Style == bsSolid) {
                // Clipping can leave left beyond right, and std::fill would then not stop where it
                // should.
                if (left < right)
                    PaintRun(row, left, right, ink);
                continue;
            }
            for (int x = left; x < right; ++x)
                if (InHatch(brush.Style, x, span.y))
                    PaintRun(row, x, x + 1, ink);
        }
    });
}

// Calls pixel(x, y, step) for the pixels of a line that lie in the box, without the end pixel. A line covers
// the same pixels in both directions but for its ends.
template <class F> void WalkLine(TPoint from, TPoint to, const TRect& box, F pixel)
{
    // The longer axis advances by one pixel per step, the other by a rounded share of it. Near
    // keeps 2 * i * length within 64 bits.
    const int64_t x = Near(from).x, y = Near(from).y, dx = Near(to).x - x, dy = Near(to).y - y;
    const bool steep = std::abs(dy) > std::abs(dx);
    const int64_t count = steep ? std::abs(dy) : std::abs(dx), start = steep ? y : x;
    const int64_t low = steep ? box.top : box.left, high = steep ? box.bottom : box.right;
    const bool ahead = (steep ? dy : dx) > 0;
    // Steps outside the box along the longer axis are left out by arithmetic, so a line that
    // starts far away costs little. When both points are equal, count is 0 and the loop with its
    // division is not entered.
    const int64_t first = std::max<int64_t>(0, ahead ? low - start : start - high + 1);
    const int64_t last = std::min(count, ahead ? high - start : start - low + 1);
    for (int64_t i = first; i < last; ++i) {
        const auto along = [&](int64_t length) {
            // Rounds to the nearest pixel, and halves to the smaller coordinate in either
            // direction. From (0, 0) to (4, 2), step 2 has 2 * 2 * 2 + 3 = 11 and 11 / 8 = 1,
            // which is (2, 1). Coming from (4, 2), step 2 has -8 + 3 = -5, which gives -1 and
            // again y = 1.
            const int64_t twice = 2 * i * length + count - 1;
            return twice >= 0 ? twice / (2 * count) : -((2 * count - 1 - twice) / (2 * count));
        };
        const int px = int(x + along(dx)), py = int(y + along(dy));
        // Only the longer axis was clipped above. The step counts from the real start of the line,
        // so dashes keep their place when that start is cut off.
        if (box.Contains(px, py))
            pixel(px, py, i);
    }
}

// The pixels that a pen covers, and those it passes over between its dashes.
struct TStroke
{
    TRegion on, off;
};

// Gathers lines or runs until Take hands over the result, after which the stroker is spent. It
// only refers to the pen, which must outlive it.
class TStroker
{
public:
    TStroker(const TPen& pen, const TRect& box) : pen(pen), box(box)
    {
        // Wide pens have no dashes. An empty list leaves the period at 0, and Dot then counts each
        // pixel as on.
        if (pen.Width <= 1)
            dashes = Dashes(pen.Style);
        for (const int length : dashes)
            period += length;
    }

    void Line(TPoint from, TPoint to)
    {
        if (pen.Style == psClear)
            return;
        if (pen.Width > 1) {
            const TRegion wide = WideLine(from, to, pen.Width, box);
            stroke.on.insert(stroke.on.end(), wide.begin(), wide.end());
            return;
        }
        WalkLine(from, to, box, [&](int x, int y, int64_t step) { Dot(x, y, walked + step); });
        // Pixels outside the box count too, so the next line continues the pattern where this one
        // ended.
        walked += std::max(std::abs(int64_t(to.x) - from.x), std::abs(int64_t(to.y) - from.y));
    }

    void Around(const std::vector<TRun>& runs)
    {
        // Dashes need the pixels in the order of the walk. A leftward run goes backwards: for left
        // 3 and right 6 it visits 5, 4 and 3.
        for (const auto& [span, rightward] : runs) {
            if (dashes.empty())
                stroke.on.push_back(span);
            else
                for (int i = span.left; i < span.right; ++i)
                    Dot(rightward ? i : span.left + span.right - 1 - i, span.y, walked++);
        }
    }

    TStroke Take()
    {
        // Wide lines overlap where they meet. Unmerged, those pixels would be painted twice, and
        // pmXor would undo itself there.
        if (pen.Width > 1)
            stroke.on = Sorted(std::move(stroke.on));
        return std::move(stroke);
    }

private:
    const TPen& pen;
    const TRect box;
    std::span<const int> dashes;
    int64_t period = 0, walked = 0;
    TStroke stroke;

    static std::span<const int> Dashes(TPenStyle style)
    {
        // Lengths in pixels, on and off by turns, beginning with on. They are static because the
        // returned span merely points to them.
        static constexpr int dash[] = {18, 6}, dot[] = {3, 3}, dashdot[] = {9, 6, 3, 6},
                             dashdotdot[] = {9, 3, 3, 3, 3, 3}, alternate[] = {1, 1};
        switch (style) {
        case psDash:
            return dash;
        case psDot:
            return dot;
        case psDashDot:
            return dashdot;
        case psDashDotDot:
            return dashdotdot;
        case psAlternate:
            return alternate;
        default:
            return {};
        }
    }

    void Dot(int x, int y, int64_t place)
    {
        bool on = true;
        // With psDashDot the period is 24. Place 40 leaves 16; taking off 9 and then 6 leaves 1,
        // which is less than 3, so after two changes the pixel is on.
        int64_t rest = period ? place % period : 0;
        for (std::size_t i = 0; i < dashes.size() && rest >= dashes[i]; ++i) {
            rest -= dashes[i];
            on = !on;
        }
        (on ? stroke.on : stroke.off).push_back({y, x, x + 1});
    }
};

void Draw(TBitmap& bitmap, const TStroke& stroke, const TPen& pen, const TBrush& brush)
{
    Paint(bitmap, stroke.on, {pen.Color, bsSolid}, pen.Mode);
    // Gaps get the plain colour of the brush even if it is hatched; a clear brush leaves them
    // untouched.
    Paint(bitmap, stroke.off, {brush.Color, brush.Style == bsClear ? bsClear : bsSolid}, pen.Mode);
}

// In pmCopy the outline simply covers the fill, so nothing is cut out. For the other modes the
// outline is sorted first, since Without relies on sorted input and thin strokes arrive in drawing
// order.
void DrawClosed(TBitmap& bitmap, TRegion inside, const TStroke& outline, const TPen& pen, const TBrush& brush)
{
    // The other modes combine with the old pixel, so no pixel may be drawn twice.
    if (pen.Mode != pmCopy && brush.Style != bsClear)
        inside = Without(Without(inside, Sorted(outline.on)), Sorted(outline.off));
    Paint(bitmap, inside, brush, pen.Mode);
    Draw(bitmap, outline, pen, brush);
}
}

void TCanvas::SetPixel(int x, int y, TColor color)
{
    // PaintRun does not clip, so the test has to come first. The mode of the pen plays no part
    // here.
    if (!target.Box().Contains(x, y))
        return;
    const TInk ink = InkOf(target, color, pmCopy);
    WithPixelType(target, [&](auto type) { PaintRun(target.RowAs<decltype(type)>(y), x, x + 1, ink); });
}

void TCanvas::LineTo(int x, int y)
{
    const TPoint points[] = {position, {x, y}};
    Polyline(points);
    position = points[1];
}

// With a thin pen each line leaves out its end, which the next one draws as its start; the last
// point stays undrawn. Fewer than two points draw nothing.
void TCanvas::Polyline(std::span<const TPoint> points)
{
    TStroker stroker(Pen, target.Box());
    for (std::size_t i = 1; i < points.size(); ++i)
        stroker.Line(points[i - 1], points[i]);
    ::Draw(target, stroker.Take(), Pen, Brush);
}

void TCanvas::Polygon(std::span<const TPoint> points)
{
    if (points.size() < 2)
        return;
    TStroker stroker(Pen, target.Box());
    // The remainder leads from the last point back to the first, so that each corner is the start
    // of one side.
    for (std::size_t i = 0; i < points.size(); ++i)
        stroker.Line(points[i], points[(i + 1) % points.size()]);
    const TRegion inside = Brush.Style == bsClear ? TRegion() : PolygonInside(points, target.Box());
    DrawClosed(target, inside, stroker.Take(), Pen, Brush);
}

void TCanvas::Rectangle(const TRect& box)
{
    RoundRect(box, 0, 0);
}

void TCanvas::Ellipse(const TRect& box)
{
    // Corners as large as the box leave no straight edges. The sizes are absolute because the
    // edges may be swapped.
    RoundRect(box, std::abs(box.Width()), std::abs(box.Height()));
}

void TCanvas::RoundRect(const TRect& box, int cornerwidth, int cornerheight)
{
    const TPoint a = Near({box.left, box.top}), b = Near({box.right, box.bottom});
    const TRect edges{std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
    if (edges.Empty())
        return;
    // Includes a row above and below the bitmap, so that no outline is drawn where the bitmap cuts the shape.
    const auto shape = [&](const TRect& grown, int by) {
        // Moving the edges out by `by` needs corners larger by twice as much to keep the curves
        // concentric. A negative value shrinks them, at most down to square corners.
        return RoundRectRows(grown, std::max(cornerwidth + 2 * by, 0), std::max(cornerheight + 2 * by, 0), -1,
                             target.Height() + 1);
    };
    TRegion inside;
    // A thin outline is the border of this region, so it is needed even if a clear brush will not
    // paint it.
    if (Brush.Style != bsClear || Pen.Width <= 1)
        inside = shape(edges, 0);
    TStroke outline;
    if (Pen.Style != psClear && Pen.Width <= 1) {
        TStroker stroker(Pen, target.Box());
        stroker.Around(Border(inside));
        outline = stroker.Take();
    } else if (Pen.Style != psClear) {
        // The pen is centred on the edge pixels, the last of which is right - 1. For edges 10 to
        // 20 and width 5, out is 2 and over is 2: outer runs from 8 to 22 and inner from 13 to 17,
        // so the pen covers 8 to 12 and 17 to 21.
        const int out = Pen.Style == psInsideFrame ? 0 : Pen.Width / 2, in = Pen.Width - out;
        const int over = Pen.Style == psInsideFrame ? 0 : in - 1;
        const TRect outer{edges.left - out, edges.top - out, edges.right + over, edges.bottom + over};
        const TRect inner{outer.left + Pen.Width, outer.top + Pen.Width, outer.right - Pen.Width,
                          outer.bottom - Pen.Width};
        outline.on = shape(outer, out);
        // RoundRectRows puts swapped edges in order, so it would cut a hole where a wide pen
        // already fills the whole shape.
        if (!inner.Empty())
            outline.on = Without(outline.on, shape(inner, -in));
    }
    DrawClosed(target, inside, outline, Pen, Brush);
}

void TCanvas::FillRect(const TRect& box)
{
    // Cutting the box first avoids spans for rows outside the bitmap. Fills ignore the mode of the
    // pen.
    Paint(target, RectRegion(Intersection(box, target.Box())), Brush, pmCopy);
}

void TCanvas::FillRegion(const TRegion& region)
{
    Paint(target, region, Brush, pmCopy);
}

namespace
{
// Neighbouring pixels of a row that have the colour of the seed.
struct TColorRun
{
    int left, right;
    bool reached;
};

// All of a row. An empty one at the right edge closes them, so that the list of a scanned row is never empty.
template <class T> std::vector<TColorRun> RunsOf(const T* row, int width, const T& seed)
{
    // A fourth byte takes no part in the comparison.
    constexpr std::size_t colorbytes = std::min<std::size_t>(sizeof(T), 3);
    const auto same = [&](int x) { return std::memcmp(row + x, &seed, colorbytes) == 0; };
    std::vector<TColorRun> runs;
    // After a run, the step of the loop skips the pixel that ended it, which is known to differ.
    // For the colours A A B A and seed A the runs are 0 to 2 and 3 to 4, then the closing one at
    // 4.
    for (int x = 0; x < width; ++x) {
        const int left = x;
        while (x < width && same(x))
            ++x;
        if (x > left)
            runs.push_back({left, x, false});
    }
    runs.push_back({width, width, true});
    return runs;
}
}

// Works on runs: each open run leads to those it touches in the rows above and below. Rows are
// scanned on first contact and painted only at the end, so all comparisons see the old colours.
void TCanvas::FloodFill(int x, int y)
{
    if (!target.Box().Contains(x, y))
        return;
    TRegion area;
    WithPixelType(target, [&](auto type) {
        using T = decltype(type);
        const T seed = target.RowAs<T>(y)[x];
        std::vector<std::vector<TColorRun>> rows(target.Height());
        std::vector<TSpan> open;
        const auto reach = [&](int row, int left, int right) {
            if (row < 0 || row >= target.Height())
                return;
            if (rows[row].empty())
                rows[row] = RunsOf(target.RowAs<T>(row), target.Width(), seed);
            // Finds the first run that ends beyond left. For left 2 and right 5, a run ending at 2
            // is passed over and one starting at 5 stops the loop, so corners do not connect. The
            // closing run has left equal to the width, so the search finds an entry and the loop
            // ends there at the latest. A reached run is not opened again, which makes the fill
            // finish.
            for (auto run = std::ranges::upper_bound(rows[row], left, {}, &TColorRun::right);
                 run->left < right; ++run)
                if (!std::exchange(run->reached, true))
                    open.push_back({row, run->left, run->right});
        };
        reach(y, x, x + 1);
        while (!open.empty()) {
            const TSpan span = open.back();
            open.pop_back();
            area.push_back(span);
            reach(span.y - 1, span.left, span.right);
            reach(span.y + 1, span.left, span.right);
        }
    });
    Paint(target, area, Brush, pmCopy);
}

void TCanvas::Draw(int x, int y, const TBitmap& source)
{
    CopyRect(source.Box().Moved(x, y), source, source.Box());
}

void TCanvas::CopyRect(const TRect& to, const TBitmap& source, const TRect& from)
{
    StretchPlain(target, to, source, from);
}
