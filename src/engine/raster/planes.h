#pragma once
// A layer keeps its pixels and its alpha apart; as one 32-bit picture they can be moved together.

#include "platform/bitmap.h"

void JoinRow(const TPixel* colors, const uint8_t* alpha, TPixel32* row, int count);
void SplitRow(const TPixel32* row, TPixel* colors, uint8_t* alpha, int count);

// Both planes must have the same size.
TBitmap Joined(const TBitmap& colors, const TBitmap& alpha, int threads);
