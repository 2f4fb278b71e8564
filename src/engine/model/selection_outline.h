#pragma once
// The whole outline of a mask in its own pixels, whatever the view shows.

#include "platform/bitmap.h"

#include <vector>

// The points of the outline, row by row.
std::vector<TPoint> TraceOutline(const TBitmap& mask);
// Orders the points so that each is followed by the nearest of the rest. False, with nothing changed, for no
// points or more than 60,000.
bool ChainOutline(std::vector<TPoint>& points);
