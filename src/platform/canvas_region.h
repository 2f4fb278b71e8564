#pragma once
// Regions as sets: sorted by row and column, without overlaps.

#include "platform/canvas.h"

TRegion Sorted(TRegion region);
TRegion Without(const TRegion& region, const TRegion& hole);

// The pixels strictly inside a polygon whose points stand on pixel centres, even-odd, in the rows of the box.
TRegion PolygonInside(std::span<const TPoint> points, const TRect& box);

// The outermost pixels of a convex region, one after the other around it.
std::vector<TPoint> Border(const TRegion& shape);

// What a round pen of this width covers along a line, both ends included.
TRegion WideLine(TPoint from, TPoint to, int width, const TRect& box);
