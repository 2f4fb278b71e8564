#pragma once

#include "platform/bitmap.h"

#include <algorithm>
#include <array>
#include <climits>
#include <vector>

// Returns the nearest of the first `count` palette entries; a tie goes to the lowest index.
uint8_t NearestEntry(const TPalette& palette, int count, TColor color);

// The same, faster for many pixels: it keeps the candidate entries for each small cube of colours.
class TNearestEntries
{
public:
    TNearestEntries(const TPalette& colors, int colorcount) : palette(colors), count(colorcount) {}

    uint8_t operator()(TColor color)
    {
        const int r = RedOf(color) / Side, g = GreenOf(color) / Side, b = BlueOf(color) / Side;
        auto& candidates = cubes[(r * Cubes + g) * Cubes + b];
        if (candidates.empty())
            candidates = Candidates(r * Side, g * Side, b * Side);
        int best = INT_MAX; // distance and entry in one number
        for (const uint8_t i : candidates)
            best = std::min(best, Distance(palette[i], color) << 8 | i);
        return best & 255;
    }

    static int Distance(TColor a, TColor b)
    {
        const int red = RedOf(a) - RedOf(b), green = GreenOf(a) - GreenOf(b), blue = BlueOf(a) - BlueOf(b);
        return red * red + green * green + blue * blue;
    }

private:
    static constexpr int Side = 8, Cubes = 256 / Side;
    const TPalette& palette;
    int count;
    std::vector<std::vector<uint8_t>> cubes{Cubes * Cubes * Cubes};

    std::vector<uint8_t> Candidates(int r, int g, int b) const;
};

// Which entries the pixels of an 8-bit picture have.
std::array<bool, 256> UsedEntries(const TBitmap& bmp);

// A GIF file has one key colour for its transparent pixels. This finds the colour nearest to `wanted` that no
// visible pixel has. `visible` tells for each of the ColorCount colours whether a visible pixel has it.
constexpr int ColorCount = 1 << 24;
TColor UnusedColor(const std::vector<bool>& visible, TColor wanted);
