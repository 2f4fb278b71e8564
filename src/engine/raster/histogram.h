#pragma once

#include "platform/bitmap.h"

struct TZFTRcd
{
    int32_t AllCnt = 0;
    std::array<int32_t, 257> Cnt{}; // pixels of each level; the last one is not used
};

// Channels: 0 luminance, 1 red, 2 green, 3 blue, 4 the fourth byte. An 8-bit bitmap has one for all.
bool GetBmpZft(const TBitmap& bmp, uint8_t id, TZFTRcd& zftrcd);

// Bars in the columns 0 to 255, the highest ends 10 pixels below the top. False when there is nothing to
// draw.
bool DrawZft(TBitmap& bmp, const TZFTRcd& zftrcd, uint8_t id);
