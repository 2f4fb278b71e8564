#pragma once
// Parts of a document as bitmaps of their own. The 32-bit ones carry the alpha as fourth byte. On failure the
// bitmap stays as it was.

#include "model/document.h"

// A whole layer.
bool OutLayerBitmap(const TqzImageVcl& img, int index, TColor bkcor, TBitmap& bmp);
// The document over its background colour, in greys.
bool OutHD8bitBitmap(TqzImageVcl& img, TBitmap& bmp);
// The selected part of a layer and of the document; false when it is empty. to24bit as for OutBitmap: the
// document stands on its background colour, and only the selection decides the alpha.
bool outLayerSelBitmap(const TqzImageVcl& img, int index, TBitmap& Bmp);
bool outSelBitmap(TqzImageVcl& img, TBitmap& Bmp, bool to24bit = false);
