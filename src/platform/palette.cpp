/*
 * Finds the palette entry nearest to a colour, and narrows the palette to the entries that can be
 * nearest somewhere in a cube of colours.
 */
#include "platform/palette.h"

#include <cstdlib>

uint8_t NearestEntry(const TPalette& palette, int count, TColor color)
{
    const auto nearer = [=](TColor a, TColor b) {
        return TNearestEntries::Distance(a, color) < TNearestEntries::Distance(b, color);
    };
    // Of equally near entries the first wins.
    return std::min_element(palette.begin(), palette.begin() + count, nearer) - palette.begin();
}

std::vector<uint8_t> TNearestEntries::Candidates(int r, int g, int b) const
{
    // Squares of the ways to the nearest and to the farthest corner of the cube.
    const auto ways = [&](TColor color) {
        int near = 0, far = 0;
        for (const int d : {RedOf(color) - r, GreenOf(color) - g, BlueOf(color) - b}) {
            // Were Side 8, a channel 10 above the corner would give low 3 and high 10.
            const int low = std::max({-d, d - (Side - 1), 0}),
                      high = std::max(std::abs(d), std::abs(d - (Side - 1)));
            near += low * low;
            far += high * high;
        }
        return std::pair(near, far);
    };
    // Some entry is within reach of every colour in the cube, so one whose nearest way is longer
    // can't win. Equal ones stay in.
    int reach = INT_MAX;
    for (int i = 0; i < count; ++i)
        reach = std::min(reach, ways(palette[i]).second);
    std::vector<uint8_t> candidates;
    for (int i = 0; i < count; ++i)
        if (ways(palette[i]).first <= reach)
            candidates.push_back(uint8_t(i));
    return candidates;
}
