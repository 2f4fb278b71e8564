#pragma once
// Operations on regions that are sorted by row and column and have no overlaps.

#include "platform/canvas.h"

// Coordinates are clamped to this range, so that the products of two differences fit 64 bits.
constexpr int Far = 1 << 29;
inline TPoint Near(TPoint point)
{
    return {std::clamp(point.x, -Far, Far), std::clamp(point.y, -Far, Far)};
}

// Sorts any spans and joins those that touch or overlap.
TRegion Sorted(TRegion region);
TRegion Without(const TRegion& region, const TRegion& hole);

// The rows of a rounded rectangle from top to bottom (exclusive).
TRegion RoundRectRows(const TRect& box, int cornerwidth, int cornerheight, int top, int bottom);

// The pixels strictly inside a polygon whose points stand on pixel centres, even-odd, in the rows of the box.
TRegion PolygonInside(std::span<const TPoint> points, const TRect& box);

// The outermost pixels of a convex region, one run after the other around it.
struct TRun
{
    TSpan span;
    bool rightward;
};
std::vector<TRun> Border(const TRegion& shape);

// What a round pen of this width covers along a line, both ends included.
TRegion WideLine(TPoint from, TPoint to, int width, const TRect& box);
