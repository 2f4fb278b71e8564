#pragma once

#include "platform/bitmap.h"

// Gaussian blurs in place; a radius of 0 or less, an empty bitmap or another depth changes nothing. Wide
// reaches up to 200 pixels far, the others 100.
void GaussBlurMask8(TBitmap& bitmap, double radius, int threads = 1);
void GaussBlur8Wide(TBitmap& bitmap, double radius, int threads = 1);
void GaussBlur24(TBitmap& bitmap, double radius, int threads = 1);
