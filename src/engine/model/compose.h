#pragma once
// What the composite, the flattened picture and the merged layer have in common.

#include "model/document.h"

// Draws the visible layers in their order, each between its effects, inside `clip`. `pixels` puts the pixels
// of one layer onto the picture.
using TDrawPixels = std::function<void(int index, const TRect& clip)>;
void DrawLayers(const TqzImageVcl& img, TBitmap& bmp, const TRect& clip, const TDrawPixels& pixels);

// Returns `count` pixels of the layer's mask from (x, y) on. `row` is the buffer for a mask that is too
// small.
const TPixel* MaskRow(const TqzLayer& layer, int x, int y, int count, std::vector<TPixel>& row);

// Applies an adjustment layer to the pixels inside `clip`, through the mask if there is one; bmp lies at
// `place` on the mask, and a pixel beside it stays as it is. False when the kind changes nothing.
bool AdjustBitmap(const TqzLayer& layer, int nSetType, double nTM, TBitmap& bmp, const TRect& clip,
                  const TBitmap* mask = nullptr, TPoint place = {});

// These rows of the composite, exactly as UpdateShowBmp makes them.
bool UpdateShowBmpRows(TqzImageVcl& img, int top, int bottom);
