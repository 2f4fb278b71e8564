#pragma once

#include "platform/bitmap.h"

// Makes a result this size and format and fills it; without a colour it keeps the picture it held.
inline void PrepareTarget(TBitmap& target, int width, int height, int bits, const TColor* background)
{
    if (background && (target.Bits() != bits || target.Width() != width || target.Height() != height))
        target = TBitmap::Raw(width, height, bits);
    target.SetBits(bits);
    target.SetSize(width, height);
    if (bits == 8)
        target.SetGreyPalette();
    if (background)
        target.FillColor(*background);
}
