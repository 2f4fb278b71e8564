/*
 * Joins colours and alpha into rows of 32-bit pixels and splits them again; both planes must have
 * the same size.
 */
#include "raster/planes.h"

#include "platform/threads.h"

KV_FAST void JoinRow(const TPixel* colors, const uint8_t* alpha, TPixel32* row, int count)
{
    for (int x = 0; x < count; ++x)
        row[x] = {colors[x].b, colors[x].g, colors[x].r, alpha[x]};
}

KV_FAST void SplitRow(const TPixel32* row, TPixel* colors, uint8_t* alpha, int count)
{
    for (int x = 0; x < count; ++x) {
        colors[x] = {row[x].b, row[x].g, row[x].r};
        alpha[x] = row[x].a;
    }
}

TBitmap Joined(const TBitmap& colors, const TBitmap& alpha, int threads)
{
    // Raw is enough as every pixel gets written. Each band has rows of its own, so threads never
    // write the same one.
    TBitmap joined = TBitmap::Raw(colors.Width(), colors.Height(), 32);
    RunBands(joined.Height(), threads, [&](int first, int last) {
        for (int y = first; y < last; ++y)
            JoinRow(colors.Pixels(y), alpha.Row(y), joined.Pixels32(y), joined.Width());
    });
    return joined;
}
