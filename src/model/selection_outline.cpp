/*
 * Turns the selection mask into outline points, draws them into the view and strokes them back
 * into the mask. RefRgnPts traces the mask through OutlineOf and Trace, and ReDrawSelRgn paints
 * the points with a pattern that moves on at each call. ReArraySelPts uses TPool to chain the
 * loose points into a path, which OptimizeSelBorder needs for its lines. They share SelRgn.nPts,
 * whose points count from the mask's corner in pixels at the zoom of the last trace.
 */
#include "model/selection.h"

#include "platform/canvas.h"
#include "platform/numbers.h"
#include "raster/masks.h"

#include <cstring>
#include <limits>

namespace
{
bool On(uint8_t value)
{
    return value >= 128;
}

// Eight 2 x 2 windows side by side that hold no edge: all alike or all on.
bool Plain(const uint8_t* row, const uint8_t* below)
{
    // Window k needs bytes k and k + 1, so nine bytes of both rows are read. Equality leaves out
    // the lower right corner, just as alike does in Trace; the two tests must agree, or a skip
    // would change the outline. A byte has its top bit set exactly from 128 on, as in On.
    uint64_t a, b, c, d;
    std::memcpy(&a, row, 8);
    std::memcpy(&b, row + 1, 8);
    std::memcpy(&c, below, 8);
    std::memcpy(&d, below + 1, 8);
    constexpr uint64_t on = 0x8080808080808080;
    return (a == b && a == c) || (a & b & c & d & on) == on;
}

// The edge of the selection in a part of a mask of width x height pixels: at most one point for each 2 x 2
// window, and the mask's own border where it is selected.
void Trace(const TBitmap& part, TPoint place, int width, int height, std::vector<TPoint>& points)
{
    for (int y = 0; y + 1 < part.Height(); ++y) {
        const uint8_t *const row = part.Row(y), *const below = part.Row(y + 1);
        const int i = place.y + y;
        const bool top = i == 0, bottom = i == height - 2;
        for (int x = 0; x + 1 < part.Width(); ++x) {
            const int j = place.x + x;
            // Windows at the mask's border add points even when all on, so they are not skipped.
            // The last of the eight starts at j + 7 and must stay below width - 2, hence j + 9 <
            // width; x + 8 is the last byte read.
            if (!top && !bottom && j > 0 && j + 9 < width && x + 8 < part.Width() &&
                Plain(row + x, below + x)) {
                x += 7;
                continue;
            }
            const uint8_t a = row[x], b = row[x + 1], c = below[x], d = below[x + 1];
            const bool alike = (a == b && a == c) || (On(a) && On(b) && On(c) && On(d));
            // The first case that fits wins, and points can repeat: a lone pixel at (5, 5) is
            // added as c of the window at (5, 4), as b of the one at (4, 5) and as a of its own.
            // The border tests close the outline where the selection runs into the mask's edge.
            if (On(a) && (!alike || top))
                points.push_back({j, i});
            else if (On(c) && (!alike || bottom))
                points.push_back({j, i + 1});
            else if (On(a) && j == 0)
                points.push_back({j, i});
            else if (On(b) && (!alike || j == width - 2))
                points.push_back({j + 1, i});
        }
    }
}

// Where the mask's first pixel stands in the view.
TPoint PlaceInView(const TqzImageVcl& img)
{
    const auto zoomed = [&](int value) { return Round(value * img.ZoomValue); };
    return {zoomed(img.SelRgn.Lx), zoomed(img.SelRgn.Ly)};
}

// An enlarged outline would have no bounds: only the part on the screen is traced then.
std::vector<TPoint> OutlineOf(const TqzImageVcl& img)
{
    const TBitmap& mask = img.SelRgn.nRgn;
    std::vector<TPoint> points;
    if (img.ZoomValue == 1) {
        Trace(mask, {}, mask.Width(), mask.Height(), points);
        return points;
    }
    const TRect whole{0, 0, Round(mask.Width() * img.ZoomValue), Round(mask.Height() * img.ZoomValue)};
    TRect part = whole;
    if (img.ZoomValue > 1 && !img.View.bitmap.Empty()) {
        const TPoint place = PlaceInView(img);
        // The view's box counted from the mask's first pixel: origin.x 1000 and place.x 800 put
        // its left edge at 200.
        const TRect visible =
            img.View.bitmap.Box().Moved(img.View.origin.x - place.x, img.View.origin.y - place.y);
        part =
            Intersection(whole, {visible.left - 2, visible.top - 2, visible.right + 2, visible.bottom + 2});
    }
    TBitmap scaled = TBitmap::Raw(part.Width(), part.Height(), 8);
    StretchPlain(scaled, whole.Moved(-part.left, -part.top), mask, mask.Box());
    // Trace gets the size of the whole, so that it does not take the cut edges of the part for the
    // mask's border.
    Trace(scaled, {part.left, part.top}, whole.Width(), whole.Height(), points);
    return points;
}

int Distance(TPoint a, TPoint b)
{
    return std::abs(a.x - b.x) + std::abs(a.y - b.y);
}

// The points that are not in the path yet, in an order that a removal changes: the last one takes the free
// place. Each cell of a coarse grid lists its own, so that the nearest one is found without a look at all.
class TPool
{
public:
    // The span does not own the points, so the caller's vector must stay unchanged while the pool
    // is used. The grid covers their bounds: x from 5 to 100 makes 95 / 16 + 1 = 6 columns.
    TPool(std::span<const TPoint> points) : points(points), order(points.size()), place(points.size())
    {
        TPoint high = points.empty() ? TPoint{} : points[0];
        low = high;
        for (const TPoint& point : points) {
            low = {std::min(low.x, point.x), std::min(low.y, point.y)};
            high = {std::max(high.x, point.x), std::max(high.y, point.y)};
        }
        columns = (high.x - low.x) / Cell + 1;
        rows = (high.y - low.y) / Cell + 1;
        cells.resize(std::size_t(columns) * rows);
        for (int i = 0; i < int(points.size()); ++i) {
            order[i] = place[i] = i;
            CellOf(points[i]).push_back(i);
        }
    }

    // Removes the nearest point to `last`; of several the one that goes on in the direction of the last step.
    TPoint Take(TPoint last, TPoint before)
    {
        FindNearest(last);
        const int across = std::abs(last.x - before.x), down = std::abs(last.y - before.y);
        // The search finds points cell by cell; sorting by place makes the choice among equals
        // independent of the grid.
        std::sort(nearest.begin(), nearest.end(), [&](int a, int b) { return place[a] < place[b]; });
        const auto away = [&](int i) {
            return TPoint{std::abs(points[i].x - last.x), std::abs(points[i].y - last.y)};
        };
        const TPoint first = away(nearest[0]);
        int best = nearest[0];
        for (const int i : nearest) {
            const auto [dx, dy] = away(i);
            // After a step from (10, 9) down to (10, 10), the points (11, 10) and (10, 11) are
            // equally near, and the second is taken even if it comes later in the order. After a
            // diagonal step, or at the start where both arguments are the same point, the first
            // one stays.
            if ((across < down && dx < dy && dx < first.x) || (across > down && dy < dx && dy < first.y))
                best = i;
        }
        Remove(best);
        return points[best];
    }

private:
    static constexpr int Cell = 16;
    std::span<const TPoint> points;
    std::vector<int> order, place; // the points in their order; the place of each in it
    std::vector<std::vector<int>> cells;
    std::vector<int> nearest;
    TPoint low;
    int columns, rows;

    std::vector<int>& CellOf(TPoint point)
    {
        return cells[std::size_t((point.y - low.y) / Cell) * columns + (point.x - low.x) / Cell];
    }

    // Collects all points at the least distance, and needs a pool that is not empty. A hit at
    // distance 16 still lets ring 1 be searched but not ring 2, whose points are farther away than
    // 16, so no equal one is missed.
    void FindNearest(TPoint from)
    {
        nearest.clear();
        int least = std::numeric_limits<int>::max();
        const int column = (from.x - low.x) / Cell, row = (from.y - low.y) / Cell;
        const auto look = [&](int x, int y) {
            if (x < 0 || y < 0 || x >= columns || y >= rows)
                return;
            for (const int i : cells[std::size_t(y) * columns + x]) {
                const int distance = Distance(points[i], from);
                if (distance > least)
                    continue;
                if (distance < least)
                    nearest.clear();
                least = distance;
                nearest.push_back(i);
            }
        };
        // Ring by ring: what lies in ring r is more than (r - 1) cells away.
        for (int r = 0; least > (r - 1) * Cell; ++r) {
            // The rows include the corners and the columns below leave them out, because a cell
            // looked at twice would list its points twice.
            for (int x = column - r; x <= column + r; ++x) {
                look(x, row - r);
                if (r > 0)
                    look(x, row + r);
            }
            for (int y = row - r + 1; y < row + r; ++y) {
                look(column - r, y);
                look(column + r, y);
            }
        }
    }

    void Remove(int i)
    {
        auto& cell = CellOf(points[i]);
        *std::find(cell.begin(), cell.end(), i) = cell.back();
        cell.pop_back();
        // Taking 1 out of 0, 1, 2, 3 leaves 0, 3, 2 and sets place[3] to 1. The old place of 1 is
        // not read again, as no cell lists it now.
        order[place[i]] = order.back();
        place[order.back()] = place[i];
        order.pop_back();
    }
};
}

bool TqzImageVcl::RefRgnPts()
{
    if (!SelRgn.nSeled)
        return false;
    return Attempt([&] {
        SelRgn.nPts = OutlineOf(*this);
        // At a high zoom the outline is also empty when the selection lies off the screen, so the
        // mask is asked too before nSeled is dropped.
        if (SelRgn.nPts.empty() && SelectedBox(SelRgn.nRgn).Empty())
            SelRgn.nSeled = false;
        return true;
    });
}

bool TqzImageVcl::ReDrawSelRgn()
{
    return Attempt([&] {
        if (ZoomValue > 1) // the view may have moved
            SelRgn.nPts = OutlineOf(*this);
        const auto& points = SelRgn.nPts;
        const TPoint place = PlaceInView(*this);
        for (std::size_t k = 0; k < points.size(); ++k) {
            const TPoint point = points[k],
                         near = points[k > 0 ? k - 1 : std::min<std::size_t>(1, points.size() - 1)];
            const int x = place.x + point.x - View.origin.x, y = place.y + point.y - View.origin.y;
            if (!View.bitmap.Box().Contains(x, y))
                continue;
            // After a step to the right the pattern shifts along x, otherwise along y; nIID moves
            // it by one for each call and starts over at 16.
            const bool across = point.x == near.x + 1 && point.y == near.y;
            const bool white = across ? CheckerParity4(point.x + SelRgn.nIID, point.y)
                                      : CheckerParity4(point.x, point.y + SelRgn.nIID);
            View.bitmap.Pixels(y)[x] = PixelOf(white ? clWhite : clBlack);
        }
        SelRgn.nIID = (SelRgn.nIID + 1) % 16;
        return true;
    });
}

bool TqzImageVcl::ReArraySelPts()
{
    const auto& points = SelRgn.nPts;
    if (points.empty() || points.size() > 60000)
        return false;
    return Attempt([&] {
        std::vector<TPoint> path{points[0]};
        path.reserve(points.size());
        // The pool reads SelRgn.nPts through its span, so the path grows aside and replaces the
        // points only after the last Take.
        TPool pool({points.begin() + 1, points.end()});
        while (path.size() < points.size())
            path.push_back(pool.Take(path.back(), path[path.size() < 2 ? 0 : path.size() - 2]));
        SelRgn.nPts = std::move(path);
        return true;
    });
}

bool TqzImageVcl::OptimizeSelBorder()
{
    // At another zoom the points would not be pixels of the mask.
    if (ZoomValue != 1 || !SelRgn.nSeled || !ReArraySelPts())
        return false;
    Attempt([&] {
        const int64_t area = int64_t(SelRgn.nRgn.Width()) * SelRgn.nRgn.Height();
        // Larger masks are enlarged less: 1000 x 1000 takes 4, 2000 x 2000 takes 3 and 3000 x 2000
        // takes 2. The pen has the same width, which is one pixel of the mask.
        const int factor = area <= 2700000 ? 4 : area <= 5000000 ? 3 : 2;
        const auto& points = SelRgn.nPts;
        const TRect box = SelectedBox(SelRgn.nRgn);
        AddCoverage(SelRgn.nRgn, factor, {box.left - 1, box.top - 1, box.right + 1, box.bottom + 1},
                    [&](TBitmap& large, TPoint origin) {
                        TCanvas canvas(large);
                        canvas.Pen = {clWhite, factor};
                        std::vector<TPoint> run;
                        for (std::size_t i = 0; i < points.size(); ++i) {
                            run.push_back({points[i].x * factor - origin.x, points[i].y * factor - origin.y});
                            // A gap of two or more pixels in x or y ends the run, so that no line
                            // joins separate outlines; a run of one point draws nothing.
                            const bool goes = i + 1 < points.size() &&
                                              std::abs(points[i + 1].x - points[i].x) < 2 &&
                                              std::abs(points[i + 1].y - points[i].y) < 2;
                            if (goes)
                                continue;
                            if (run.size() > 1)
                                canvas.Polyline(run);
                            run.clear();
                        }
                    });
        return true;
    });
    return false;
}
