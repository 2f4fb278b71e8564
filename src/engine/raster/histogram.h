#pragma once

#include "platform/bitmap.h"

// A histogram.
struct TZFTRcd
{
    int32_t AllCnt = 0;
    std::array<int32_t, 257> Cnt{}; // pixels of each level; the last one is not used
};

// Counts a channel: 0 luminance, 1 red, 2 green, 3 blue, 4 the fourth byte. 8-bit bitmaps have only one.
bool GetBmpZft(const TBitmap& bmp, uint8_t id, TZFTRcd& zftrcd);

// Draws bars in the columns 0 to 255; the highest ends 10 pixels below the top. False without any pixels.
bool DrawZft(TBitmap& bmp, const TZFTRcd& zftrcd, uint8_t id);
