/*
 * Computes which pixels a shape covers, as spans sorted by row and column. Polygons come from
 * pairing the places where rows cross edges, rounded boxes from a formula for each row, and wide
 * lines from the widest reach of their parts. Sorted brings loose spans into the common form, on
 * which Without and Border rely. Shapes that may extend far beyond the bitmap take a range of
 * rows, so that no spans are built for the others.
 */
#include "platform/canvas_region.h"

#include "platform/numbers.h"

#include <limits>

namespace
{
// Rounds down where the language rounds towards zero: -7 / 2 is -3 with a remainder, which becomes
// -4. b must not be 0.
int64_t FloorDiv(int64_t a, int64_t b)
{
    return a / b - (a % b != 0 && (a < 0) != (b < 0));
}

// The pixels to the right and to the left of each point where a row meets an edge. Sorted apart, both lists
// still have the same order, that of the points.
struct TCrossings
{
    struct TPlace
    {
        int y, x;
        auto operator<=>(const TPlace&) const = default;
    };
    std::vector<TPlace> right, left;
};

// The pixels inside a polygon. `centre` is 0 when its points stand on pixel centres and 1 when they stand on
// pixel corners. An edge includes its upper or else its lower end; `boundary` adds the pixels on the edges.
TRegion Scan(std::span<const TPoint> points, const TRect& box, int centre, bool upperend, bool boundary)
{
    TCrossings crossings;
    for (std::size_t i = 0; i < points.size(); ++i) {
        TPoint a = Near(points[i]), b = Near(points[(i + 1) % points.size()]);
        if (a.y > b.y)
            std::swap(a, b);
        const int64_t dx = int64_t(b.x) - a.x, dy = int64_t(b.y) - a.y;
        // Each edge takes only one of its ends, so a corner between two edges is not counted twice
        // in a row that passes through it. With points on pixel corners, the middle of a row never
        // meets an end and no shift is needed. A horizontal edge has no rows at all, which also
        // keeps dy = 0 away from the divisions.
        const int shift = centre || upperend ? 0 : 1;
        const int last = std::min(box.bottom, b.y + shift);
        for (int y = std::max(box.top, a.y + shift); y < last; ++y) {
            // The place of the edge in this row, in pixels and multiplied by 2 * dy to stay exact.
            // From (0, 0) to (4, 2) with centre 0, row 1 has 2 * 1 * 4 = 8, and 8 / 4 is pixel 2.
            const int64_t place = (2 * int64_t(a.x) - centre) * dy + (2 * (int64_t(y) - a.y) + centre) * dx;
            const int below = int(FloorDiv(place, 2 * dy)), above = int(-FloorDiv(-place, 2 * dy));
            // An edge exactly on pixel 2 has below and above both 2. With the boundary, pixel 2
            // belongs to either side; without it, the right side begins at 3 and the left side
            // ends at 1.
            crossings.right.push_back({y, boundary ? above : below + 1});
            crossings.left.push_back({y, boundary ? below : above - 1});
        }
    }
    std::sort(crossings.right.begin(), crossings.right.end());
    std::sort(crossings.left.begin(), crossings.left.end());
    TRegion region;
    // Even-odd rule: the inside lies between the first and second crossing of a row, the third and
    // fourth, and so on. A pair with no pixel between its edges gives no span.
    for (std::size_t i = 0; i + 1 < crossings.right.size(); i += 2)
        if (crossings.left[i + 1].x >= crossings.right[i].x)
            region.push_back({crossings.right[i].y, crossings.right[i].x, crossings.left[i + 1].x + 1});
    return Sorted(std::move(region));
}
}

TRegion Sorted(TRegion region)
{
    const auto before = [](const TSpan& a, const TSpan& b) {
        return a.y != b.y ? a.y < b.y : a.left < b.left;
    };
    if (!std::is_sorted(region.begin(), region.end(), before))
        std::sort(region.begin(), region.end(), before);
    // Compacts in place. At most one span is written for each one read, so writing never overtakes
    // reading. Spans from 2 to 5 and from 5 to 8 become one from 2 to 8.
    std::size_t count = 0;
    for (const TSpan span : region) {
        if (span.left >= span.right)
            continue;
        if (count && region[count - 1].y == span.y && region[count - 1].right >= span.left)
            region[count - 1].right = std::max(region[count - 1].right, span.right);
        else
            region[count++] = span;
    }
    region.resize(count);
    return region;
}

// Both regions must be sorted and free of overlaps, as one pass goes through them side by side.
TRegion Without(const TRegion& region, const TRegion& hole)
{
    TRegion rest;
    rest.reserve(region.size() + hole.size());
    auto next = hole.begin();
    for (TSpan span : region) {
        while (next != hole.end() && (next->y < span.y || (next->y == span.y && next->right <= span.left)))
            ++next;
        // `next` stays where it is, because the same hole may reach into the following span too. A
        // span from 0 to 10 with holes 2 to 4 and 6 to 12 leaves 0 to 2 and 4 to 6.
        for (auto cut = next; cut != hole.end() && cut->y == span.y && cut->left < span.right; ++cut) {
            if (cut->left > span.left)
                rest.push_back({span.y, span.left, cut->left});
            span.left = std::max(span.left, cut->right);
        }
        if (span.left < span.right)
            rest.push_back(span);
    }
    return rest;
}

TRegion RectRegion(const TRect& box)
{
    return RoundRectRegion(box, 0, 0);
}

TRegion EllipseRegion(const TRect& box)
{
    return RoundRectRegion(box, std::abs(box.Width()), std::abs(box.Height()));
}

TRegion RoundRectRegion(const TRect& box, int cornerwidth, int cornerheight)
{
    return RoundRectRows(box, cornerwidth, cornerheight, std::min(box.top, box.bottom),
                         std::max(box.top, box.bottom));
}

TRegion RoundRectRows(const TRect& box, int cornerwidth, int cornerheight, int firstrow, int lastrow)
{
    const auto [left, right] = std::minmax(box.left, box.right);
    const auto [top, bottom] = std::minmax(box.top, box.bottom);
    const int w = Clamp(cornerwidth, 0, right - left), h = Clamp(cornerheight, 0, bottom - top);
    TRegion region;
    firstrow = std::max(top, firstrow);
    lastrow = std::min(bottom, lastrow);
    // The range may be inverted when the shape lies outside the wanted rows; a negative size must
    // not reach reserve.
    region.reserve(std::max(lastrow - firstrow, 0));
    for (int y = firstrow; y < lastrow; ++y) {
        // The distance to the nearer end makes the upper and lower half mirror images.
        const int row = std::min(y - top, bottom - 1 - y);
        int inset = 0;
        if (w > 0 && 2 * row + 1 < h) {
            // dy is twice the distance from the middle of the row to the centre of the ellipse.
            // For w = h = 10, row 0 has dy = 9 and 100 * 19 / 100 = 19; the root is cut to 4 and
            // the inset is (10 - 4) / 2 = 3.
            const double dy = h - 1 - 2 * row, hh = double(h) * h;
            inset = (w - Trunc(std::sqrt(std::floor(double(w) * w * (hh - dy * dy) / hh)))) / 2;
        }
        if (left + inset < right - inset)
            region.push_back({y, left + inset, right - inset});
    }
    return region;
}

TRegion PolygonRegion(std::span<const TPoint> points)
{
    if (points.size() < 3)
        return {};
    // Only the rows matter, since Scan does not look at the columns of its box.
    const auto [top, bottom] =
        std::minmax_element(points.begin(), points.end(), [](TPoint a, TPoint b) { return a.y < b.y; });
    return Scan(points, {0, top->y, 0, bottom->y}, 1, true, true);
}

TRegion PolygonInside(std::span<const TPoint> points, const TRect& box)
{
    // The pixels that both scans find: one on a horizontal edge or on a corner is missing in one of them.
    const TRegion upper = Scan(points, box, 0, true, false);
    // Removing from `upper` what the other scan lacks leaves what both have in common.
    return Without(upper, Without(upper, Scan(points, box, 0, false, false)));
}

// Goes clockwise, down the right half and up the left. It relies on one span per row and on rows
// without a gap.
std::vector<TRun> Border(const TRegion& shape)
{
    constexpr int far = std::numeric_limits<int>::max();
    const int rows = int(shape.size());
    // Beyond the first and last row stands a span that covers nothing, so those rows belong to the
    // border in full.
    const auto row = [&](int i) { return i < 0 || i >= rows ? TSpan{0, far, -far} : shape[i]; };
    const auto middle = [&](int i) { return shape[i].left + (shape[i].right - shape[i].left) / 2; };
    std::vector<TRun> runs;
    runs.reserve(2 * rows);
    for (int i = 0; i < rows; ++i) {
        // Pixels that both neighbouring rows cover are not on the border, but the outermost one
        // always is. The middle divides a row between the two passes, so no pixel appears twice: a
        // row of one pixel falls to the right half and leaves the left one empty.
        const int covered = std::min({row(i - 1).right, row(i + 1).right, shape[i].right - 1});
        runs.push_back({{shape[i].y, std::max(middle(i), covered), shape[i].right}, i < rows / 2});
    }
    for (int i = rows - 1; i >= 0; --i) {
        const int covered = std::max({row(i - 1).left, row(i + 1).left, shape[i].left + 1});
        runs.push_back({{shape[i].y, shape[i].left, std::min(middle(i), covered)}, i < rows / 2});
    }
    return runs;
}

TRegion WideLine(TPoint from, TPoint to, int width, const TRect& box)
{
    // An even pen is centred on the corner between four pixels.
    const double radius = width / 2.0, shift = width % 2 ? 0 : -0.5;
    const double x1 = from.x + shift, y1 = from.y + shift, x2 = to.x + shift, y2 = to.y + shift;
    const double length = std::hypot(x2 - x1, y2 - y1);
    // Half the width at a right angle to the line. Without a length there is no direction; the
    // offsets are 0 and just the round ends remain.
    const double nx = length > 0 ? (y1 - y2) / length * radius : 0,
                 ny = length > 0 ? (x2 - x1) / length * radius : 0;
    const double corners[4][2] = {
        {x1 + nx, y1 + ny}, {x2 + nx, y2 + ny}, {x2 - nx, y2 - ny}, {x1 - nx, y1 - ny}};
    TRegion region;
    const int top = std::max(box.top, Trunc(std::floor(std::min(y1, y2) - radius)));
    const int bottom = std::min(box.bottom, Trunc(std::ceil(std::max(y1, y2) + radius)) + 1);
    for (int y = top; y < bottom; ++y) {
        // The covered shape is convex, so its outermost places are enough for one span per row.
        // Rows that nothing reaches keep right below left.
        double left = 1e9, right = -1e9;
        const auto reach = [&](double x) {
            left = std::min(left, x);
            right = std::max(right, x);
        };
        for (const auto& [x, cy] : {std::pair{x1, y1}, std::pair{x2, y2}}) {
            const double half = radius * radius - (y - cy) * (y - cy);
            if (half >= 0) {
                reach(x - std::sqrt(half));
                reach(x + std::sqrt(half));
            }
        }
        for (int i = 0; i < 4; ++i) {
            const auto &a = corners[i], &b = corners[(i + 1) % 4];
            // Horizontal sides are left out to avoid dividing by zero; the sides next to them
            // reach the same corners.
            if (a[1] != b[1] && std::min(a[1], b[1]) <= y && y <= std::max(a[1], b[1]))
                reach(a[0] + (y - a[1]) * (b[0] - a[0]) / (b[1] - a[1]));
        }
        // Rounding in the last digits must not decide about a pixel.
        const int first = std::max(box.left, Trunc(std::ceil(left - 1e-7)));
        const int last = std::min(box.right, Trunc(std::floor(right + 1e-7)) + 1);
        if (right >= left && first < last)
            region.push_back({y, first, last});
    }
    return region;
}
