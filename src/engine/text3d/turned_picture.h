#pragma once

#include "platform/bitmap.h"

// Draws a picture as a sheet that is turned in space about its centre: unlit, seen from three times its
// longer side, with a back that shows the picture mirrored.
class Tkv3DDraw
{
public:
    // The 24-bit colours and their alpha plane must outlive it.
    Tkv3DDraw(const TBitmap& colors, const TBitmap& alpha, int threads)
        : colors(colors), alpha(alpha), threads(threads)
    {
    }

    // Turns by x, then y, then z, in tenths of a degree. The result has 32 bits and holds all that is visible
    // inside a clear margin of one pixel; it is a single clear pixel when nothing is.
    TBitmap Draw(int x, int y, int z) const;

private:
    const TBitmap &colors, &alpha;
    const int threads;
};
