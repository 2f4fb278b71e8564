#pragma once

#include "platform/bitmap.h"
#include "platform/threads.h"

#include <algorithm>

// Fills on several threads, which also speeds up the page faults of fresh memory.
inline void FillRows(TBitmap& plane, TColor color, int threads)
{
    if (plane.Empty())
        return;
    TBitmap line = TBitmap::Raw(plane.Width(), 1, plane.Bits());
    line.FillColor(color);
    RunStrips(plane.Height(), 32, threads, [&](int first, int last) {
        for (int y = first; y < last; ++y)
            std::copy_n(line.Row(0), line.RowBytes(), plane.Row(y));
    });
}

// Makes a result this size and format and fills it; without a colour it keeps the picture it held.
inline void PrepareTarget(TBitmap& target, int width, int height, int bits, const TColor* background,
                          int threads = 1)
{
    if (background && (target.Bits() != bits || target.Width() != width || target.Height() != height))
        target = TBitmap::Raw(width, height, bits);
    target.SetBits(bits);
    target.SetSize(width, height);
    if (bits == 8)
        target.SetGreyPalette();
    if (background)
        FillRows(target, *background, threads);
}
