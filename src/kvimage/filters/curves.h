#pragma once

#include "raster/tone_curve.h"

class QWidget;

namespace kvimage
{
// The curves dialog on one curve alone, such as the contour of a layer style. It changes no document, and the
// curve only after OK. A curve that is not valid starts as the straight line. Presets: formats/curve_file.h
// and ListContent("Curve", {"*.cve"}).
bool EditContour(QWidget* parent, TToneCurve& curve);
}
