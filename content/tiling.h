#pragma once
// Parts of seamless pictures. Places run from 0 to 1, and everything repeats beyond them.

#include "platform/numbers.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <tuple>

constexpr double Pi = std::numbers::pi, Turn = 2 * Pi;

inline int Floor(double value)
{
    return Trunc(std::floor(value));
}

inline double Fraction(double value)
{
    return value - std::floor(value);
}

// From 0 at whole numbers to 0.5 between them.
inline double FromWhole(double value)
{
    return std::abs(value - Round(value));
}

// From 0 to just under 1, fixed for each cell of a grid that repeats after so many columns and rows.
inline double Chance(int column, int row, int columns, int rows, int seed)
{
    uint32_t bits = uint32_t((column % columns + columns) % columns) * 0x9E3779B1u +
                    uint32_t((row % rows + rows) % rows) * 0x85EBCA77u + uint32_t(seed + 1) * 0xC2B2AE3Du;
    for (const uint32_t factor : {0x7FEB352Du, 0x846CA68Bu})
        bits = (bits ^ bits >> 15) * factor;
    return (bits ^ bits >> 16) / 0x1p32;
}

// Soft noise from -0.5 to 0.5; each further octave is twice as fine and half as strong.
inline double Noise(double x, double y, int columns, int rows, int octaves = 1, int seed = 0)
{
    const int i = Floor(x * columns), j = Floor(y * rows);
    const auto ease = [](double t) { return t * t * (3 - 2 * t); };
    const auto along = [&](int row) {
        return std::lerp(Chance(i, row, columns, rows, seed), Chance(i + 1, row, columns, rows, seed),
                         ease(Fraction(x * columns)));
    };
    const double value = std::lerp(along(j), along(j + 1), ease(Fraction(y * rows))) - 0.5;
    return octaves == 1 ? value : value + Noise(x, y, 2 * columns, 2 * rows, octaves - 1, seed + 1) / 2;
}

// A place among scattered points, one in each cell of a grid. Lengths count in cells.
struct TScatter
{
    double x = 9, y = 9;       // from the nearest point
    double Second = 9;         // the distance to the next one
    double Pick = 0, Spin = 0; // random numbers of the nearest point, from 0 to 1

    TScatter(double px, double py, int cells, double disorder)
    {
        for (int j = Floor(py * cells) - 2; j <= Floor(py * cells) + 2; ++j)
            for (int i = Floor(px * cells) - 2; i <= Floor(px * cells) + 2; ++i) {
                const auto chance = [&](int seed) { return Chance(i, j, cells, cells, seed); };
                const double dx = px * cells - i - 0.5 - (chance(1) - 0.5) * disorder,
                             dy = py * cells - j - 0.5 - (chance(2) - 0.5) * disorder;
                const double square = dx * dx + dy * dy, least = x * x + y * y;
                Second = std::min(Second, std::sqrt(std::max(square, least)));
                if (square < least)
                    std::tie(x, y, Pick, Spin) = std::tuple(dx, dy, chance(3), chance(4));
            }
    }
    double Distance() const { return std::hypot(x, y); }
    double Edge() const { return Second - Distance(); }
    double Angle() const { return std::atan2(y, x) + Spin * Turn; }
};
