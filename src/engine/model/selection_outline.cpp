#include "model/selection_outline.h"

#include "model/selection.h"
#include "platform/canvas.h"
#include "platform/numbers.h"
#include "raster/masks.h"

#include <cstring>
#include <limits>

namespace
{
constexpr std::size_t MaxPathPoints = 60000;
constexpr int DashPhases = 16;

bool On(uint8_t value)
{
    return value >= 128;
}

// Whether eight 2 x 2 windows side by side hold no edge: the pixels of each are all alike or all selected.
bool Plain(const uint8_t* row, const uint8_t* below)
{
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
std::vector<TPoint> Trace(const TBitmap& part, TPoint place, int width, int height)
{
    std::vector<TPoint> points;
    for (int y = 0; y + 1 < part.Height(); ++y) {
        const uint8_t *const row = part.Row(y), *const below = part.Row(y + 1);
        const int i = place.y + y;
        const bool top = i == 0, bottom = i == height - 2;
        for (int x = 0; x + 1 < part.Width(); ++x) {
            const int j = place.x + x;
            if (!top && !bottom && j > 0 && j + 9 < width && x + 8 < part.Width() &&
                Plain(row + x, below + x)) {
                x += 7;
                continue;
            }
            const uint8_t a = row[x], b = row[x + 1], c = below[x], d = below[x + 1];
            const bool alike = (a == b && a == c) || (On(a) && On(b) && On(c) && On(d));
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
    return points;
}

// Where the mask's first pixel stands on the view's bitmap.
TPoint PlaceInView(const TqzImageVcl& img, const TSelRgn& sel)
{
    return {Round(sel.Lx * img.ZoomValue) - img.View.origin.x,
            Round(sel.Ly * img.ZoomValue) - img.View.origin.y};
}

// The edge of a mask that is shrunk to `whole`: each pixel in which a selected one lies beside one that is
// not. So a line or a gap shows however thin it gets.
std::vector<TPoint> TraceShrunk(const TBitmap& mask, const TRect& whole, const TRect& part)
{
    std::vector<int> columns; // where each pixel of the part begins in the mask, and where the last one ends
    for (int x = part.left; x <= part.right; ++x)
        columns.push_back(int(int64_t(x) * mask.Width() / whole.Width()));
    const int left = std::max(columns.front() - 1, 0), right = std::min(columns.back() + 1, mask.Width());
    // For each column: the mask values of the rows under one row of the view, combined by or and by and.
    // `every` includes the rows next to them, and is 0 beside the mask.
    std::vector<uint8_t> someRow(mask.Width()), everyRow(mask.Width() + 2);
    uint8_t *const some = someRow.data(), *const every = everyRow.data() + 1;
    std::vector<TPoint> points;
    for (int y = part.top; y < part.bottom; ++y) {
        const int top = int(int64_t(y) * mask.Height() / whole.Height());
        const int bottom = int(int64_t(y + 1) * mask.Height() / whole.Height());
        std::fill(some + left, some + right, 0);
        std::fill(every + left, every + right, top > 0 && bottom < mask.Height() ? 255 : 0);
        for (int i = std::max(top - 1, 0); i < std::min(bottom + 1, mask.Height()); ++i) {
            const uint8_t* const row = mask.Row(i);
            std::transform(row + left, row + right, every + left, every + left, std::bit_and());
            if (i >= top && i < bottom)
                std::transform(row + left, row + right, some + left, some + left, std::bit_or());
        }
        for (int x = 0; x < part.Width(); ++x) {
            const int first = columns[x], last = columns[x + 1];
            if (std::any_of(some + first, some + last, On) &&
                !std::all_of(every + first - 1, every + last + 1, On))
                points.push_back({part.left + x, y});
        }
    }
    return points;
}

// Of a zoomed mask only the part on the screen is scaled and traced.
std::vector<TPoint> OutlineOf(const TqzImageVcl& img, const TSelRgn& sel)
{
    const TBitmap& mask = sel.nRgn;
    if (img.ZoomValue == 1)
        return TraceOutline(mask);
    const auto zoomed = [&](int length) {
        return std::max(Round(length * img.ZoomValue), std::min(length, 1));
    };
    const TRect whole{0, 0, zoomed(mask.Width()), zoomed(mask.Height())};
    const TPoint place = PlaceInView(img, sel);
    const TRect visible = img.View.bitmap.Box().Moved(-place.x, -place.y);
    const TRect part =
        Intersection(whole, {visible.left - 2, visible.top - 2, visible.right + 2, visible.bottom + 2});
    if (part.Empty())
        return {};
    if (img.ZoomValue < 1)
        return TraceShrunk(mask, whole, part);
    TBitmap scaled = TBitmap::Raw(part.Width(), part.Height(), 8);
    StretchPlain(scaled, whole.Moved(-part.left, -part.top), mask, mask.Box());
    return Trace(scaled, {part.left, part.top}, whole.Width(), whole.Height());
}

// Rebuilds the outline. An empty mask counts as no selection.
void Outline(const TqzImageVcl& img, TSelRgn& sel)
{
    sel.nPts = OutlineOf(img, sel);
    sel.nSeled = !sel.nPts.empty() || !SelectedBox(sel.nRgn).Empty();
}

// Draws a line through each run of neighbouring points, enlarged by `factor` and `factor` pixels wide.
void StrokeRuns(TBitmap& large, TPoint origin, int factor, const std::vector<TPoint>& path)
{
    TCanvas canvas(large);
    canvas.Pen = {clWhite, factor};
    std::vector<TPoint> run;
    for (std::size_t i = 0; i < path.size(); ++i) {
        run.push_back({path[i].x * factor - origin.x, path[i].y * factor - origin.y});
        if (i + 1 < path.size() && std::abs(path[i + 1].x - path[i].x) < 2 &&
            std::abs(path[i + 1].y - path[i].y) < 2)
            continue;
        if (run.size() > 1)
            canvas.Polyline(run);
        run.clear();
    }
}

int Distance(TPoint a, TPoint b)
{
    return std::abs(a.x - b.x) + std::abs(a.y - b.y);
}

// The points that are not in the path yet. When one is removed, the last one takes its place in the order.
// Each cell of a coarse grid lists its points, so that the search for the nearest one looks at few.
class TPool
{
public:
    TPool(std::span<const TPoint> points) : points(points), order(points.size()), place(points.size())
    {
        const TRect box = BoxAround(points);
        low = {box.left, box.top};
        columns = box.Width() / Cell + 1;
        rows = box.Height() / Cell + 1;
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
        std::sort(nearest.begin(), nearest.end(), [&](int a, int b) { return place[a] < place[b]; });
        const auto away = [&](int i) {
            return TPoint{std::abs(points[i].x - last.x), std::abs(points[i].y - last.y)};
        };
        const TPoint first = away(nearest[0]);
        int best = nearest[0];
        for (const int i : nearest) {
            const auto [dx, dy] = away(i);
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
        order[place[i]] = order.back();
        place[order.back()] = place[i];
        order.pop_back();
    }
};
}

void SelectAndTrace(TqzImageVcl& img, TSelRgn made)
{
    Outline(img, made);
    made.nIID = img.SelRgn.nIID;
    img.SelRgn = std::move(made);
}

bool HasOutline(const TSelRgn& sel)
{
    for (int y = 0; y < sel.nRgn.Height(); ++y)
        if (std::any_of(sel.nRgn.Row(y), sel.nRgn.Row(y) + sel.nRgn.Width(), On))
            return true;
    return false;
}

bool TqzImageVcl::RefRgnPts()
{
    if (!SelRgn.nSeled)
        return false;
    return Attempt([&] {
        Outline(*this, SelRgn);
        return true;
    });
}

bool TqzImageVcl::ReDrawSelRgn()
{
    return Attempt([&] {
        if (ZoomValue != 1) // the view may have moved
            SelRgn.nPts = OutlineOf(*this, SelRgn);
        const auto& points = SelRgn.nPts;
        const TPoint place = PlaceInView(*this, SelRgn);
        for (std::size_t k = 0; k < points.size(); ++k) {
            const TPoint point = points[k],
                         near = points[k > 0 ? k - 1 : std::min<std::size_t>(1, points.size() - 1)];
            const int x = place.x + point.x, y = place.y + point.y;
            if (!View.bitmap.Box().Contains(x, y))
                continue;
            const bool across = point.x == near.x + 1 && point.y == near.y;
            const bool white = across ? CheckerParity4(point.x + SelRgn.nIID, point.y)
                                      : CheckerParity4(point.x, point.y + SelRgn.nIID);
            View.bitmap.Pixels(y)[x] = PixelOf(white ? clWhite : clBlack);
        }
        SelRgn.nIID = (SelRgn.nIID + 1) % DashPhases;
        return true;
    });
}

std::vector<TPoint> TraceOutline(const TBitmap& mask)
{
    return Trace(mask, {}, mask.Width(), mask.Height());
}

bool ChainOutline(std::vector<TPoint>& points)
{
    return !points.empty() && points.size() <= MaxPathPoints && Attempt([&] {
        std::vector<TPoint> path{points[0]};
        path.reserve(points.size());
        TPool pool({points.begin() + 1, points.end()});
        while (path.size() < points.size())
            path.push_back(pool.Take(path.back(), path[path.size() < 2 ? 0 : path.size() - 2]));
        points = std::move(path);
        return true;
    });
}

bool TqzImageVcl::ReArraySelPts()
{
    if (!SelRgn.nPts.empty())
        return ChainOutline(SelRgn.nPts);
    RefRgnPts();
    return false;
}

bool TqzImageVcl::OptimizeSelBorder()
{
    if (ZoomValue != 1 || !SelRgn.nSeled || !ReArraySelPts())
        return false;
    Attempt([&] {
        const int64_t area = int64_t(SelRgn.nRgn.Width()) * SelRgn.nRgn.Height();
        const int factor = area <= 2700000 ? 4 : area <= 5000000 ? 3 : 2;
        const TRect box = SelectedBox(SelRgn.nRgn);
        AddCoverage(SelRgn.nRgn, factor, {box.left - 1, box.top - 1, box.right + 1, box.bottom + 1},
                    [&](TBitmap& large, TPoint origin) { StrokeRuns(large, origin, factor, SelRgn.nPts); });
        return true;
    });
    return false;
}
