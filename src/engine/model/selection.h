#pragma once
// What the operations on the selection share. They make a new selection aside and put it in place at the end.

#include "model/document.h"
#include "platform/threads.h"

#include <span>

// Areas of the canvas. The frame of an adjustment layer is the canvas itself.
TRect CanvasFrame(const TqzImageVcl& img);
TRect LayerFrame(const TqzImageVcl& img, int index);
TRect MaskFrame(const TSelRgn& sel);

// The smallest box around all mask values other than 0; an empty one without any.
TRect SelectedBox(const TBitmap& mask);
// What such a box covers of a layer's pixels, from the layer's corner.
TRect SelectedPart(const TqzImageVcl& img, int index);

// The box between the least and the greatest coordinates. Points also lie on its right and bottom edges.
TRect BoxAround(std::span<const TPoint> points);

// A mask of this size that selects nothing.
TkvBitmapEx EmptyMask(const TRect& frame);
// A part of a mask, 0 where the mask has no pixels.
TkvBitmapEx PartOfMask(const TBitmap& mask, const TRect& part);
// The mask of a selection in another frame.
TkvBitmapEx MaskIn(const TSelRgn& sel, const TRect& frame);

// A selection of the mask kind in the frame of a layer, with nothing selected yet.
TSelRgn EmptySelection(const TqzImageVcl& img, int index);

// The shape of a selection without its mask.
TSelRgn ShapeOf(const TSelRgn& sel);
void MovePoints(TSelRgn& shape, int dx, int dy);
// The shape of the document's selection, with its points relative to a layer.
TSelRgn ShapeOn(const TqzImageVcl& img, int index);
// The mask of a shape on a layer: see CreateRgnBmp.
TSelRgn MakeSelection(const TqzImageVcl& img, int index, TSelRgn shape, int x, int y, uint8_t RC, bool clsst);
// 255 on the 4-connected area around a pixel whose channels differ from it by at most RC. With an
// alpha plane, clear pixels are alike, whatever colours they hide, and like nothing that is visible.
TBitmap ColorArea(const TBitmap& colors, TPoint seed, int RC, int threads, const TBitmap* alpha = nullptr);
// The selection as it is, but in the frame of a layer. Shapes are drawn anew; what does not fit is cut off.
TSelRgn SelectionOn(const TqzImageVcl& img, int index);
// Replaces all fields except the outline and nSeled.
void Replace(TSelRgn& sel, TSelRgn made);
// Makes it the document's selection and rebuilds the outline.
void SelectAndTrace(TqzImageVcl& img, TSelRgn made);
// Brings back what an old selection has on the canvas outside the frame of the document's selection. False
// when memory runs out.
bool KeepBeside(TqzImageVcl& img, const TSelRgn& old);
// True when a pixel is selected by half or more. nPts does not tell this: it may hold only the visible part.
bool HasOutline(const TSelRgn& sel);

// Adds one mask to another, which must cover it.
void AddMask(TBitmap& mask, const TBitmap& more, TPoint place);
// Adds a shape with smooth edges to a mask. `draw` draws it `factor` times as large, and each pixel of the
// mask gains the mean of its block. `origin` is where the large bitmap begins in the enlarged mask.
using TDrawLarge = std::function<void(TBitmap& large, TPoint origin)>;
void AddCoverage(TBitmap& mask, int factor, const TRect& box, const TDrawLarge& draw);

// Calls pixel(x, y, value) for the selected pixels of a plane that lies at `place` on the canvas, in bands of
// rows on the document's threads.
template <class F> void EachSelected(const TqzImageVcl& img, TPoint place, const TBitmap& plane, F pixel)
{
    const TSelRgn& sel = img.SelRgn;
    const TRect area = Intersection(MaskFrame(sel), plane.Box().Moved(place.x, place.y));
    RunBands(area.Height(), img.Threads(), [&](int first, int last) {
        for (int y = area.top + first; y < area.top + last; ++y) {
            const uint8_t* value = sel.nRgn.Row(y - sel.Ly) + (area.left - sel.Lx);
            for (int x = area.left; x < area.right; ++x, ++value)
                if (*value)
                    pixel(x - place.x, y - place.y, *value);
        }
    });
}
