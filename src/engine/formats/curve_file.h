#pragma once
// A curve preset, "*.cve": one tone curve with its table.

#include "raster/tone_curve.h"

#include <QString>

#include <optional>

constexpr int MaxCurvePoints = 101;

// Nothing for a missing, foreign or damaged file. The stored table is not read: it follows from the points.
std::optional<TToneCurve> kvLoadCurveFromFile(const QString& path);
bool kvSaveCurveToFile(const QString& path, const TToneCurve& curve);
