#pragma once

#include "platform/bitmap.h"

// Fills a 24-bit bitmap with grey strips that pass over and under each other on black. a and b are the
// horizontal and the vertical gap, c and d the strips' width and height. False, and all black, when a period
// is 0.
bool DrawWeavePattern(TBitmap& bitmap, int a, int b, int c, int d);
