#pragma once
// Draws the effects of a layer onto the 24-bit composite or onto a 32-bit picture with alpha.

#include "model/document.h"

enum TEffect
{
    efProjection,
    efOutLight,
    efDrawFrame,
    efShadeFrame,
    efOutBevel, // below the layer's pixels
    efColor,
    efShade,
    efDesign,
    efInnerProjection,
    efInnerLight,
    efInnerFrame,
    efShadeInnerFrame,
    efInnerBevel
};

// Composites the effects of a layer that lie below its pixels, and those that lie above them, inside `clip`.
// They may run on several threads at once, each with a strip of rows.
void DrawEffectsBelow(const TqzImageVcl& img, int index, TBitmap& bmp, const TRect& clip);
void DrawEffectsAbove(const TqzImageVcl& img, int index, TBitmap& bmp, const TRect& clip);

// One effect alone, if it is on.
void DrawEffect(TEffect effect, const TqzImageVcl& img, TBitmap& dstBmp, int Index, const TRect& rct);
