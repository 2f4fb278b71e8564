#pragma once
// A document as one flat picture, for the formats without layers. Out of memory throws std::bad_alloc.

#include "model/document.h"

namespace kvimage
{
// The choices of the bit-depth dialog, in their order.
enum TDepth
{
    Bits1,
    Bits4,
    Bits8,
    Grey8,
    Bits16,
    Bits24,
    Bits32
};

// 24 bits, over the background colour: the whole picture or what is selected.
TBitmap OnBackground(TqzImageVcl& img, bool selection = false);
TBitmap WithAlpha(TqzImageVcl& img); // 32 bits
TBitmap InDepth(TqzImageVcl& img, TDepth depth);

// The depth in which the document was opened or last saved as BMP; the next plain save keeps it.
// A frame of the animation maker always keeps its transparency, unless the user has chosen a background
// colour.
void RememberDepth(TqzImageVcl& img, TDepth depth);
TBitmap InRememberedDepth(TqzImageVcl& img, const QString& path);
}
