#pragma once
// Pinch, bulge and polar coordinates.

#include "model/document.h"

// Change a bitmap within the largest circle around its centre: a value below 0 pinches, above 0 bulges, 0
// answers false. jiyaorg takes the nearest pixel, jiya is bilinear, jiyaBest bicubic. Source and target may
// be the same bitmap, else they must have the same size.
bool jiyaorg(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads = 1);
bool jiyaorg8bit(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads = 1);
bool jiya(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads = 1);
bool jiya8bit(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads = 1);
bool jiyaBest(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads = 1);
bool jiyaBest8bit(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads = 1);

// Pinch or bulge the ellipse that fills the layer, or its selected part. srcbmp and srcbmp1 are copies of the
// layer's pixels and alpha plane from before, which only LayerJiYa reads. bestjl keeps edges sharp.
bool LayerJiYa(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcbmp1, int Value,
               bool bestjl);
bool LayerJiYaWithSelrgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcbmp1,
                         int Value, bool bestjl);

// The picture's rows become rings around the centre. Outside them opn 0 fills with bkcor, 1 repeats the edge
// pixels, 2 keeps the picture; nobk makes that area transparent.
bool LayerJZB(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcbmp1, TColor bkcor,
              uint8_t opn, bool nobk);
bool LayerJZBWithSelrgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcbmp1,
                        TColor bkcor, uint8_t opn, bool nobk);
