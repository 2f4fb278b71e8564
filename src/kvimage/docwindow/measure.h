#pragma once

#include "platform/geometry.h"

#include <QString>

namespace kvimage
{
// Lengths in a unit of the lists: 0 pixels, 1 millimetres, 2 centimetres, 3 inches.
constexpr int InPixels = 0, InCentimetres = 2;
int PixelsOf(double length, int unit, int dpi);
double InUnit(int pixels, int unit, int dpi);

// The direction in degrees with two decimals, counter-clockwise from the right, -180 < angle <= 180.
double LineAngle(TPoint from, TPoint to);
// Shift holds a line to the directions of 0, 45 and 90 degrees.
TPoint Straightened(TPoint from, TPoint to);
// Size, length, angle and ends of a line between two pixels of the picture.
QString MeasureText(TPoint from, TPoint to, int dpi);
}
