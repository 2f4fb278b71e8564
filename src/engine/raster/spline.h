#pragma once

#include "platform/geometry.h"

#include <span>
#include <vector>

// The polyline of a smooth curve through all points, about one point for four pixels. Inner control points
// stand twice. At most MaxIndex + 1 points come out; an equal neighbour counts once.
std::vector<TPoint> SplineToPoints(std::span<const TPoint> Points, int MaxIndex = 100000);
