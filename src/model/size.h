#pragma once
// What changes of layer and canvas sizes share: they make all new planes aside and put them in place at the
// end.

#include "model/document.h"

// What such a change replaces in a layer.
struct TLayerState
{
    TkvBitmapEx Data, mark8, Mark;
    TkvFont nFont;
    TqzGraphic nGraphic;
    int lx, ly;

    void Exchange(TqzLayer& layer);
};
TLayerState StateOf(const TqzLayer& layer);

// The mask as large as the pixels that it covers.
TBitmap WholeMask(const TqzLayer& layer);

// A part of a bitmap, in one colour where the bitmap has no pixels.
TBitmap PartOf(const TBitmap& bitmap, const TRect& part, TColor outside);

// The planes of a layer take another frame, given in its pixels. New area has these colours, that of a mask
// is white. The layer keeps its position.
void SetFrame(TqzLayer& layer, const TRect& frame, TColor color = clWhite, TColor alpha = clBlack);

// The canvas and the pictures of the view take another size; layers and masks stay as they are. On failure
// nothing changed.
bool SetCanvas(TqzImageVcl& img, int width, int height);
