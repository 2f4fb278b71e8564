#pragma once

#include "platform/bitmap.h"

// The size that fills the box and keeps the proportions, and a picture brought to it.
TSize Fitted(TSize picture, TSize box);
TBitmap FittedOnWhite(TBitmap picture, TSize box);
