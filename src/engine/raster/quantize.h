#pragma once

#include "platform/bitmap.h"

// The cell of the coarse grid for the upper halves of the channels.
constexpr int PackColor444(int red, int green, int blue)
{
    return red | green << 4 | blue << 8;
}

// The palette of the 256 most frequent colours of a coarse grid. The bitmap becomes 24-bit; with ref its
// pixels take their nearest palette colour.
TPalette CreateYh256Pal(TBitmap& bmp, bool ref);

// The same for 24-bit pictures with few colours: entries that remain take further shades of the busiest
// cells. The last one is white.
TPalette BuildOptimizedPalette(const TBitmap& bmp);
