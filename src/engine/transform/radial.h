#pragma once
// Pinch, bulge and polar coordinates.

#include "model/document.h"

// One bitmap within the largest circle around its centre: value below 0 pinches, above 0 bulges, 0 answers
// false. Source and target may be one bitmap, else they have one size. Nearest pixel, bilinear, bicubic.
bool jiyaorg(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads = 1);
bool jiyaorg8bit(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads = 1);
bool jiya(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads = 1);
bool jiya8bit(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads = 1);
bool jiyaBest(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads = 1);
bool jiyaBest8bit(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads = 1);

// The ellipse in the layer, or in the selected part of it. srcbmp and srcbmp1 are copies of the layer's
// pixels and alpha plane from before; only the operations on the whole layer read them. bestjl keeps edges
// sharp.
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
