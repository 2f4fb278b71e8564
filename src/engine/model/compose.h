#pragma once
// What the composite, the flattened picture and the merged layer have in common.

#include "model/document.h"

// Draws the visible layers inside `clip` with their effects. `pixels` draws the pixels of one layer.
using TDrawPixels = std::function<void(int index, const TRect& clip)>;
void DrawLayers(const TqzImageVcl& img, TBitmap& bmp, const TRect& clip, const TDrawPixels& pixels);

// Returns `count` pixels of the layer's mask from (x, y) on. `row` is the buffer for a mask that is too
// small.
const TPixel* MaskRow(const TqzLayer& layer, int x, int y, int count, std::vector<TPixel>& row);

// Weights the alpha of `count` pixels of a row, from (x, y) on, with the layer's mask if it has one. Pixels
// beside the layer may be among them.
void MaskAlpha(const TqzLayer& layer, int x, int y, int count, uint8_t* alpha);

// Applies an adjustment layer to the pixels inside `clip`, through the mask if there is one. bmp lies at
// `place` on the mask; pixels beside the mask stay. False for a kind that changes nothing.
bool AdjustBitmap(const TqzLayer& layer, int nSetType, double nTM, TBitmap& bmp, const TRect& clip,
                  const TBitmap* mask = nullptr, TPoint place = {});

// Updates some rows of the composite, exactly as UpdateShowBmp would.
bool UpdateShowBmpRows(TqzImageVcl& img, int top, int bottom);
