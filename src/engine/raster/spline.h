#pragma once

#include "platform/geometry.h"

#include <span>
#include <vector>

// The polyline of a smooth curve through all points, about one point for every four pixels and at most
// MaxIndex + 1. It holds inner control points twice. Equal neighbours among the given points count once.
std::vector<TPoint> SplineToPoints(std::span<const TPoint> Points, int MaxIndex = 100000);
