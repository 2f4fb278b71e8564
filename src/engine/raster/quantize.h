#pragma once

#include "platform/bitmap.h"

// The number of a cell in a grid of 16 x 16 x 16 colours. Each channel is given by its upper four bits.
constexpr int PackColor444(int red, int green, int blue)
{
    return red | green << 4 | blue << 8;
}

// A palette for the 256 cells of this grid that have the most pixels. The bitmap becomes 24-bit; with ref its
// pixels take their nearest palette colour.
TPalette CreateYh256Pal(TBitmap& bmp, bool ref);

// The same for 24-bit pictures with few colours: entries that remain take further shades of the busiest
// cells. The last one is white.
TPalette BuildOptimizedPalette(const TBitmap& bmp);
