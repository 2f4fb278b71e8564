/*
 * Searches palettes and colours by squared distance in RGB. NearestEntry compares all entries for
 * one colour. TNearestEntries instead calls Candidates once for each cube of 8 x 8 x 8 colours
 * that it meets, and then compares just the entries that can win there.
 */
#include "platform/palette.h"

#include "platform/threads.h"

#include <ranges>

uint8_t NearestEntry(const TPalette& palette, int count, TColor color)
{
    const auto nearer = [=](TColor a, TColor b) {
        return TNearestEntries::Distance(a, color) < TNearestEntries::Distance(b, color);
    };
    // min_element returns the first of equal entries, which gives a tie to the lowest index.
    return std::min_element(palette.begin(), palette.begin() + count, nearer) - palette.begin();
}

std::array<bool, 256> UsedEntries(const TBitmap& bmp)
{
    std::array<bool, 256> used{};
    for (int y = 0; y < bmp.Height(); ++y)
        std::for_each_n(bmp.Row(y), bmp.Width(), [&](uint8_t entry) { used[entry] = true; });
    return used;
}

TColor UnusedColor(const std::vector<bool>& visible, TColor wanted)
{
    std::pair<int, TColor> best{INT_MAX, wanted};
    // Searches a cube around the wanted colour and doubles it while nothing is found. A reach of
    // 256 covers all colours, so if every one is visible, `wanted` itself comes back.
    for (int reach = 8; reach <= 256 && best.first == INT_MAX; reach *= 2) {
        const auto near = [reach](int value) {
            // iota leaves out its end, hence the + 1. For value 3 and reach 8 this gives 0 to 11.
            return std::views::iota(std::max(value - reach, 0), std::min(value + reach, 255) + 1);
        };
        for (const int r : near(RedOf(wanted)))
            for (const int g : near(GreenOf(wanted)))
                for (const int b : near(BlueOf(wanted)))
                    if (const TColor color = ColorOf(r, g, b); !visible[color])
                        best = std::min(best, {TNearestEntries::Distance(color, wanted), color});
    }
    return best.second;
}

// Writes to `nears` the squared distance of each entry to the nearest point of a cube. Returns the smallest
// squared distance of any entry to its farthest point: an entry beyond that is never the nearest in the cube.
KV_FAST static int WaysToCube(const TColor* palette, int count, int r, int g, int b, int edge,
                              int* __restrict nears)
{
    // `d` counts from the cube's low side. With edge 7, an offset of 10 is 3 from the nearest
    // point and 10 from the farthest; 5 lies inside and gives 0 and 5.
    const auto near = [=](int d) { return d - std::min(std::max(d, 0), edge); };
    const auto far = [=](int d) { return std::max(d, edge - d); };
    int reach = INT_MAX;
    for (int i = 0; i < count; ++i) {
        const int x = (palette[i] & 255) - r, y = (palette[i] >> 8 & 255) - g,
                  z = (palette[i] >> 16 & 255) - b;
        nears[i] = near(x) * near(x) + near(y) * near(y) + near(z) * near(z);
        reach = std::min(reach, far(x) * far(x) + far(y) * far(y) + far(z) * far(z));
    }
    return reach;
}

std::vector<uint8_t> TNearestEntries::Candidates(int r, int g, int b) const
{
    int nears[256];
    const int reach = WaysToCube(palette.data(), count, r, g, b, Side - 1, nears);
    uint8_t entries[256];
    int found = 0;
    for (int i = 0; i < count; ++i) {
        entries[found] = uint8_t(i);
        // The entry is written first and kept only if the count moves on, which avoids a branch.
        // With at least one entry the list is not empty: the one that set `reach` passes the test
        // itself. The caller takes an empty list for one not yet made.
        found += nears[i] <= reach;
    }
    return {entries, entries + found};
}
