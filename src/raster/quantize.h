#pragma once

#include "platform/bitmap.h"

// The palette of the 256 most frequent colours of a coarse grid. The bitmap becomes 24-bit; with ref its pixels
// take their nearest palette colour.
TPalette CreateYh256Pal(TBitmap& bmp, bool ref);
