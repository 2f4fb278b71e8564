#pragma once

#include "model/document.h"

// Composites the effects of a layer that lie below its pixels, and those that lie above them, inside `clip`.
// The target is the 24-bit composite or a 32-bit picture with alpha. Called for strips of rows, on several
// threads at once.
void DrawEffectsBelow(const TqzImageVcl& img, int index, TBitmap& bmp, const TRect& clip);
void DrawEffectsAbove(const TqzImageVcl& img, int index, TBitmap& bmp, const TRect& clip);
