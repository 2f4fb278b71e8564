/*
 * Gives clear pixels, those with alpha 0, the colour of the nearest visible pixel, and can put
 * hidden colours back afterwards. Filled counts steps in a plane of its own: one pass down and one
 * up each column, then one to the right and one to the left in each row, all through TRow::Take.
 * KeepClear goes the other way and copies former colours to where both the present and the former
 * alpha are 0.
 */
#include "raster/clear_pixels.h"

#include "platform/threads.h"
#include "raster/planes.h"

#include <algorithm>
#include <cstring>

namespace
{
// Steps to the nearest visible pixel, across and down.
using TSteps = uint16_t;
// Also the largest value, so that any known number of steps is smaller.
constexpr TSteps Unknown = 0xFFFF;

KV_FAST bool HasClearBlock(const uint8_t* upper, const uint8_t* lower, int width)
{
    uint8_t found = 0;
    // Gathers the result without leaving early, which keeps the loop simple enough for vector
    // code.
    for (int x = 1; x < width; ++x)
        found |= (upper[x - 1] | upper[x] | lower[x - 1] | lower[x]) == 0;
    return found;
}

bool HasClearBlock(const TBitmap& alpha)
{
    for (int y = 1; y < alpha.Height(); ++y)
        if (HasClearBlock(alpha.Row(y - 1), alpha.Row(y), alpha.Width()))
            return true;
    return false;
}

bool HasClear(const uint8_t* first, const uint8_t* last)
{
    return std::memchr(first, 0, last - first);
}

struct TRow
{
    TPixel* colors;
    TSteps* steps;

    // A pixel whose neighbour is nearer to a visible one takes its colour.
    void Take(int x, const TRow& from, int neighbour) const
    {
        // The sum is an int: an unknown neighbour gives 65536, which is not less than anything
        // here. Visible pixels have 0 steps and so keep their colour. On a tie the colour found
        // first stays.
        if (from.steps[neighbour] + 1 < steps[x]) {
            steps[x] = from.steps[neighbour] + 1;
            colors[x] = from.colors[neighbour];
        }
    }
};
}

TBitmap Filled(const TBitmap& colors, const TBitmap& alpha, int threads, bool all)
{
    // One clear block anywhere is enough to have all clear pixels filled, single ones too.
    if (!all && !HasClearBlock(alpha))
        return {};
    const int width = colors.Width(), height = colors.Height();
    TBitmap filled = colors, steps = TBitmap::Raw(width, height, 16);
    const auto row = [&](int y) { return TRow{filled.Pixels(y), steps.RowAs<TSteps>(y)}; };
    // First along the columns, then along the rows.
    RunBands(width, threads, [&](int first, int last) {
        // A band owns a range of columns and touches no others, so the threads do not meet. Going
        // row by row within it follows the order in memory.
        for (int y = 0; y < height; ++y) {
            std::transform(alpha.Row(y) + first, alpha.Row(y) + last, row(y).steps + first,
                           [](uint8_t value) { return value ? 0 : Unknown; });
            if (y > 0 && HasClear(alpha.Row(y) + first, alpha.Row(y) + last))
                for (int x = first; x < last; ++x)
                    row(y).Take(x, row(y - 1), x);
        }
        // After this way up, steps holds the distance to the nearest visible pixel of the same
        // column.
        for (int y = height - 2; y >= 0; --y)
            if (HasClear(alpha.Row(y) + first, alpha.Row(y) + last))
                for (int x = first; x < last; ++x)
                    row(y).Take(x, row(y + 1), x);
    });
    RunBands(height, threads, [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            if (!HasClear(alpha.Row(y), alpha.Row(y) + width))
                continue;
            // Adds the way across to the distances within the columns. A pixel 3 below a visible
            // one, whose right neighbour has 1 step, ends with 2 steps and that neighbour's
            // colour.
            const TRow line = row(y);
            for (int x = 1; x < width; ++x)
                line.Take(x, line, x - 1);
            for (int x = width - 2; x >= 0; --x)
                line.Take(x, line, x + 1);
        }
    });
    // A visible pixel reaches its whole column and from there every row, so an unknown first pixel
    // means that nothing is visible.
    return *row(0).steps == Unknown ? TBitmap() : std::move(filled);
}

TBitmap Filled(const TBitmap& picture, bool all)
{
    TBitmap colors = TBitmap::Raw(picture.Width(), picture.Height()),
            alpha = TBitmap::Raw(picture.Width(), picture.Height(), 8);
    for (int y = 0; y < picture.Height(); ++y)
        SplitRow(picture.Pixels32(y), colors.Pixels(y), alpha.Row(y), picture.Width());
    const TBitmap filled = Filled(colors, alpha, 1, all);
    return filled.Empty() ? TBitmap() : Joined(filled, alpha, 1);
}

void KeepClear(TBitmap& colors, const TBitmap& alpha, const TBitmap& former, const TBitmap& formeralpha,
               TPoint place)
{
    // In coordinates of colors. With place.x = 10, column 12 here is column 2 of the former
    // planes.
    const TRect both = Intersection(colors.Box(), former.Box().Moved(place.x, place.y));
    for (int y = both.top; y < both.bottom; ++y) {
        const uint8_t *const now = alpha.Row(y), *const then = formeralpha.Row(y - place.y);
        if (!HasClear(now + both.left, now + both.right))
            continue;
        const TPixel* const from = former.Pixels(y - place.y);
        for (int x = both.left; x < both.right; ++x)
            if ((now[x] | then[x - place.x]) == 0)
                colors.Pixels(y)[x] = from[x - place.x];
    }
}

void KeepClear(TBitmap& picture, const TBitmap& former)
{
    // The loops follow the size of picture, so former must be at least as large. Copied pixels
    // have alpha 0 on both sides, which leaves the alpha as it was.
    for (int y = 0; y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x)
            if ((picture.Pixels32(y)[x].a | former.Pixels32(y)[x].a) == 0)
                picture.Pixels32(y)[x] = former.Pixels32(y)[x];
}
