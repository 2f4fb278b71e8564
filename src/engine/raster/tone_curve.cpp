/*
 * Turns control points into a table of 256 levels and edits those points. Table draws the curve
 * from Polyline piece by piece. The editing methods keep x strictly rising, on which the search in
 * AddPoint and the neighbour limits in MovePoint rely.
 */
#include "raster/tone_curve.h"

#include "platform/numbers.h"
#include "raster/spline.h"

#include <algorithm>

bool TToneCurve::Valid() const
{
    const auto inside = [](TPoint p) { return TRect{0, 0, 256, 256}.Contains(p.x, p.y); };
    return Points.size() >= 2 && std::ranges::all_of(Points, inside) &&
           std::ranges::adjacent_find(Points, std::greater_equal(), &TPoint::x) == Points.end();
}

std::vector<TPoint> TToneCurve::Polyline() const
{
    return Points.size() == 2 ? Points : SplineToPoints(Points, 5000);
}

std::array<uint8_t, 256> TToneCurve::Table() const
{
    std::array<uint8_t, 256> table{};
    const auto join = [&](TPoint a, TPoint b) {
        // The limits keep the index inside the table even where the spline leaves it.
        for (int x = std::max(a.x, 0); x <= std::min(b.x, 255); ++x) {
            const int y =
                a.x == b.x ? (a.y + b.y) / 2 : Round(a.y + double(b.y - a.y) * (x - a.x) / (b.x - a.x));
            table[x] = 255 - Clamp255(y);
        }
    };
    join({0, Points.front().y}, Points.front());
    join(Points.back(), {255, Points.back().y});
    const std::vector<TPoint> line = Polyline();
    for (std::size_t i = 1; i < line.size(); ++i)
        join(line[i - 1], line[i]); // nothing where the line runs backwards
    // Comes last so that the table meets each control point exactly, whatever the rounded polyline
    // wrote there.
    for (const TPoint& point : Points)
        join(point, point);
    return table;
}

int TToneCurve::AddPoint(TPoint point, int most)
{
    constexpr int Near = 6;
    point = {Clamp255(point.x), Clamp255(point.y)};
    const int count = int(Points.size());
    // First point to the right. With points at 0, 100 and 255, x = 105 moves the middle one, as
    // does 95, while 50 inserts.
    const int next = int(std::ranges::upper_bound(Points, point.x, {}, &TPoint::x) - Points.begin());
    int index = next;
    if (next == count || (next > 0 && point.x <= Points[next - 1].x + Near)) {
        index = next - 1;
    } else if (next > 0 && point.x < Points[next].x - Near) {
        if (count >= most)
            return -1;
        Points.insert(Points.begin() + next, point);
    }
    Points[index] = point;
    return index;
}

void TToneCurve::MovePoint(int index, int x, bool typed)
{
    constexpr int Gap = 8;
    const bool first = index == 0, last = index + 1 == int(Points.size());
    const int before = first ? -1 : Points[index - 1].x, after = last ? 256 : Points[index + 1].x;
    const int low = first ? 0 : before + Gap, high = last ? 255 : after - Gap;
    // Between neighbours at 100 and 110, low is 108 and high 102: dragging gives 108, typing 102.
    x = typed && !first ? std::min(std::max(x, low), high) : std::max(std::min(x, high), low);
    if (x > before && x < after)
        Points[index].x = x;
}

void TToneCurve::Shorten(int most)
{
    // Ten points with most = 4 keep 0, 1, 2 and 9; most must be at least 2 for a valid curve.
    if (int(Points.size()) > most)
        Points.erase(Points.begin() + most - 1, Points.end() - 1);
}
