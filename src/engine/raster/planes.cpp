/*
 * Joins a row of colours and a row of alpha into 32-bit pixels and splits them again, with Joined
 * doing the first for a whole picture in bands.
 */
#include "raster/planes.h"

#include "platform/threads.h"

// Copies plain bytes, since the compiler makes poor vector code of the pixel records here.
KV_FAST void JoinRow(const TPixel* colors, const uint8_t* alpha, TPixel32* __restrict row, int count)
{
    // This relies on packed records, three bytes for TPixel and four for TPixel32, with the
    // colours in the same order and alpha last.
    const auto* const from = reinterpret_cast<const uint8_t*>(colors);
    auto* const to = reinterpret_cast<uint8_t*>(row);
    for (int x = 0; x < count; ++x) {
        to[4 * x] = from[3 * x];
        to[4 * x + 1] = from[3 * x + 1];
        to[4 * x + 2] = from[3 * x + 2];
        to[4 * x + 3] = alpha[x];
    }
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
    TBitmap joined = TBitmap::Raw(colors.Width(), colors.Height(), 32);
    RunBands(joined.Height(), threads, [&](int first, int last) {
        // Each band writes only its own rows.
        for (int y = first; y < last; ++y)
            JoinRow(colors.Pixels(y), alpha.Row(y), joined.Pixels32(y), joined.Width());
    });
    return joined;
}
