#pragma once
// A tone curve through control points. x is the input level, y is 255 minus the output level.

#include "platform/geometry.h"

#include <array>
#include <cstdint>
#include <vector>

struct TToneCurve
{
    std::vector<TPoint> Points{{0, 255}, {255, 0}};

    // At least two points, all within 0..255 and rising in x. Every other function needs that and keeps it.
    bool Valid() const;
    std::vector<TPoint> Polyline() const;   // from the first point to the last; it may leave 0..255
    std::array<uint8_t, 256> Table() const; // the output level of each input level

    // Moves the control point with a near x, or an end point, to `point`. Without one it inserts a new
    // control point, unless there are `most` already. Returns the index of the control point, or -1.
    int AddPoint(TPoint point, int most);
    // Moves a control point to another x, at least 8 from its neighbours. Where they are too close, a
    // dragged point keeps the distance on its left, a typed one on its right; without any room it stays.
    void MovePoint(int index, int x, bool typed);
    // Keeps at most `most` control points: the first ones and the last.
    void Shorten(int most);
};
