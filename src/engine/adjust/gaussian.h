#pragma once
// Effects made from a Gaussian blur of the layer, by the rules of adjust.h. A radius of 0 skips the blur.

#include "model/document.h"

// With `selected` they work through the selection.
bool GaussianBlur(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcmark, double radius,
                  bool selected);
bool HighPass(TqzImageVcl& img, int index, const TBitmap& srcbmp, double radius, bool selected);
// Blurs by the radius OtherV, but only a little near edges. EdgesV is the radius around an edge.
bool SmartBlur(TqzImageVcl& img, int index, const TBitmap& srcbmp, double EdgesV, double OtherV,
               bool selected);
// The amount runs from 0 to 255; channels that differ from their blur by less than the threshold stay.
bool UnsharpMask(TqzImageVcl& img, int index, const TBitmap& srcbmp, int amount, double radius, int threshold,
                 bool selected);
