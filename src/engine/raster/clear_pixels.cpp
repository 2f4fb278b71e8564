#include "raster/clear_pixels.h"

#include "platform/threads.h"
#include "raster/planes.h"

#include <algorithm>

namespace
{
// Steps to the nearest visible pixel, across and down.
using TSteps = uint16_t;
constexpr TSteps Unknown = 0xFFFF;

KV_FAST bool HasClearBlock(const uint8_t* upper, const uint8_t* lower, int width)
{
    uint8_t found = 0;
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

struct TRow
{
    TPixel* colors;
    TSteps* steps;
};

// Pixels that are nearer to a visible one by way of the next row take their colour from there.
void TakeFrom(const TRow& next, const TRow& row, int width)
{
    for (int x = 0; x < width; ++x)
        if (next.steps[x] + 1 < row.steps[x]) {
            row.steps[x] = next.steps[x] + 1;
            row.colors[x] = next.colors[x];
        }
}

// The same within a row. Only the ends of each clear run can be nearer to what lies beside it.
void TakeFromSides(const TRow& row, int width)
{
    for (int x = 0; x < width; ++x) {
        if (row.steps[x] == 0)
            continue;
        const int first = x;
        x = int(std::find(row.steps + first, row.steps + width, 0) - row.steps);
        if (first > 0)
            for (int i = first; i < x && i - first + 1 < row.steps[i]; ++i) {
                row.steps[i] = TSteps(i - first + 1);
                row.colors[i] = row.colors[first - 1];
            }
        if (x < width)
            for (int i = x - 1; i >= first && x - i < row.steps[i]; --i) {
                row.steps[i] = TSteps(x - i);
                row.colors[i] = row.colors[x];
            }
    }
}
}

TBitmap Filled(const TBitmap& colors, const TBitmap& alpha)
{
    if (!HasClearBlock(alpha))
        return {};
    const int width = colors.Width(), height = colors.Height();
    TBitmap filled = colors, steps = TBitmap::Raw(width, height, 16);
    const auto row = [&](int y) { return TRow{filled.Pixels(y), steps.RowAs<TSteps>(y)}; };
    for (int y = 0; y < height; ++y) {
        std::transform(alpha.Row(y), alpha.Row(y) + width, row(y).steps,
                       [](uint8_t value) { return value ? 0 : Unknown; });
        if (y > 0)
            TakeFrom(row(y - 1), row(y), width);
        TakeFromSides(row(y), width);
    }
    if (row(height - 1).steps[0] == Unknown)
        return {};
    for (int y = height - 1; y > 0; --y)
        TakeFrom(row(y), row(y - 1), width);
    return filled;
}

TBitmap Filled(const TBitmap& picture)
{
    TBitmap colors = TBitmap::Raw(picture.Width(), picture.Height()),
            alpha = TBitmap::Raw(picture.Width(), picture.Height(), 8);
    for (int y = 0; y < picture.Height(); ++y)
        SplitRow(picture.Pixels32(y), colors.Pixels(y), alpha.Row(y), picture.Width());
    const TBitmap filled = Filled(colors, alpha);
    return filled.Empty() ? TBitmap() : Joined(filled, alpha, 1);
}

void KeepClear(TBitmap& colors, const TBitmap& alpha, const TBitmap& former, const TBitmap& formeralpha,
               TPoint place)
{
    const TRect both = Intersection(colors.Box(), former.Box().Moved(place.x, place.y));
    for (int y = both.top; y < both.bottom; ++y) {
        const uint8_t *const now = alpha.Row(y), *const then = formeralpha.Row(y - place.y);
        const TPixel* const from = former.Pixels(y - place.y);
        for (int x = both.left; x < both.right; ++x)
            if ((now[x] | then[x - place.x]) == 0)
                colors.Pixels(y)[x] = from[x - place.x];
    }
}

void KeepClear(TBitmap& picture, const TBitmap& former)
{
    for (int y = 0; y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x)
            if ((picture.Pixels32(y)[x].a | former.Pixels32(y)[x].a) == 0)
                picture.Pixels32(y)[x] = former.Pixels32(y)[x];
}
