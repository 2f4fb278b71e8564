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

    // Moves the point that is near in x, or an end point, there; else inserts one, unless the curve has
    // `most` already. Answers the index of the point, -1 without one.
    int AddPoint(TPoint point, int most);
    // Gives a point another x, 8 from its neighbours; without room for that it keeps its x. Where the two
    // limits cross, a dragged point keeps the distance on its left and a typed one on its right.
    void MovePoint(int index, int x, bool typed);
    // Of more than `most` points the first ones and the last remain.
    void Shorten(int most);
};
