#pragma once

#include "platform/bitmap.h"

// The largest size that fits into the box and keeps the picture's proportions.
TSize Fitted(TSize picture, TSize box);
// The picture in that size, with white behind its transparent pixels.
TBitmap FittedOnWhite(TBitmap picture, TSize box);
