#pragma once

#include "platform/geometry.h"
#include "platform/numbers.h"

#include <vector>

namespace kvimage
{
// Calls at(point) for the stamps on the way of the pointer from one position to the next: one at each
// multiple of the spacing along the longer side. Without a spacing, or when the way is not longer than it,
// there is one stamp at the end.
template <class F> void Between(TPoint from, TPoint to, TPoint spacing, F at)
{
    const int dx = to.x - from.x, dy = to.y - from.y, across = std::abs(dx), down = std::abs(dy);
    if (spacing.x == 0 || (across <= spacing.x && down <= spacing.y)) {
        at(to);
        return;
    }
    const int length = std::max(across, down), step = across >= down ? spacing.x : spacing.y;
    for (int i = step; i <= length; i += step)
        at(TPoint{Round(from.x + double(dx) * i / length), Round(from.y + double(dy) * i / length)});
}

// The same for a pointer that is dragged: nothing until it is a whole spacing away.
template <class F> void Dragged(TPoint from, TPoint to, TPoint spacing, F at)
{
    if (spacing.x == 0 || std::abs(to.x - from.x) >= spacing.x || std::abs(to.y - from.y) >= spacing.y)
        Between(from, to, spacing, at);
}

// The same for a whole stroke, from its first point on.
template <class F> void Along(const std::vector<TPoint>& points, TPoint spacing, F at)
{
    TPoint last = points.front();
    for (const TPoint point : points) {
        Between(last, point, spacing, at);
        last = point;
    }
}

// The positions of the pointer. Once the list is full, each new one replaces the last.
class TStrokePoints
{
public:
    static constexpr std::size_t Most = 20000;

    void Start(TPoint first) { penpts = {first}; }
    void Add(TPoint point)
    {
        if (penpts.size() == Most)
            penpts.pop_back();
        penpts.push_back(point);
    }
    const std::vector<TPoint>& All() const { return penpts; }
    TPoint Last() const { return penpts.back(); }

private:
    std::vector<TPoint> penpts;
};
}
