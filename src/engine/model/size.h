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
    uint8_t nType;

    void Exchange(TqzLayer& layer);
};
TLayerState StateOf(const TqzLayer& layer);

// The mask as large as the pixels that it covers.
TBitmap WholeMask(const TqzLayer& layer);

// Cuts or extends the planes of a layer to `frame`, given in the layer's pixels. New area gets these colours,
// in a layer mask white. lx and ly do not change.
void SetFrame(TqzLayer& layer, const TRect& frame, TColor color = clWhite, TColor alpha = clBlack);

// The canvas and the pictures of the view take another size; layers and masks stay as they are. On failure
// nothing changed.
bool SetCanvas(TqzImageVcl& img, int width, int height);

// How far the content moves when a canvas grows by dW and dH. Anchor 0 is the centre, 1 to 8 go clockwise
// from the top left corner; another one gives nothing.
std::optional<TPoint> AnchorShift(int Alv, int dW, int dH);

// Scales a group of layers about the point `from`, which comes to lie at `to`.
struct TScaling
{
    TPoint from, to;
    double sx, sy;

    TSize Size(TSize size) const;
    TPoint Place(TPoint place) const;
};

// The resampling methods are numbered 0 to 3.
constexpr int BestZoomMethod = 2;
// Resamples a layer and puts its top left corner at a place. Its effects are not rebuilt.
bool ReSetLayerSize(TqzImageVcl& img, int index, TPoint place, TSize size, int zoomty = BestZoomMethod);
