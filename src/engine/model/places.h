#pragma once

#include <algorithm>
#include <cstdint>

// Layers and guides lie within this distance of the canvas's corner, so sums of places and sizes fit an int.
constexpr int MaxPlace = 1 << 29;

constexpr int HeldPlace(int64_t place)
{
    return int(std::clamp<int64_t>(place, -MaxPlace, MaxPlace));
}
