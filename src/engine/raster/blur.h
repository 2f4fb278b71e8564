#pragma once

#include "platform/bitmap.h"

// Gaussian blurs in place; a radius of 0 or less, an empty bitmap or another depth changes nothing.
void GaussBlurMask8(TBitmap& bitmap, double radius, int threads = 1);
void GaussBlur8Wide(TBitmap& bitmap, double radius, int threads = 1);
void GaussBlur24(TBitmap& bitmap, double radius, int threads = 1);
