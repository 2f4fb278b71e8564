#pragma once
// Text and shape layers: their pixels follow from their records.

#include "model/document.h"
#include "text3d/text_settings.h"

// While it is on, text layers are cut to what shows of them.
inline bool TrimTextLayer = false;

// Appends a layer and makes it the current one.
bool CreateTextLayer(TqzImageVcl& img, int x, int y, const TkvFont& txtFont);
// The layer reaches PenW beyond the shape on each side.
bool CreateLineLayer(TqzImageVcl& img, int x1, int y1, int x2, int y2, TColor Cor, int PenW, TPenStyle nTy);
bool CreateRoundRectLayer(TqzImageVcl& img, int x1, int y1, int x2, int y2, int x3, int y3, int PenW,
                          TColor Cor, TColor FillCor, TPenStyle nPenTy, TBrushStyle nFillMd);

// Draws a text, line or rounded-rectangle layer anew; the layer takes the size of what was drawn. On failure
// it stays as it was.
bool ReDrawTextLayer(TqzImageVcl& img, int index);
bool ReDrawShapeLayer(TqzImageVcl& img, int index);

// Whether the layer is a text with just these records.
bool IsText(const TqzLayer& layer, const TkvFont& font, const TqzGraphic& graphic);

// The same without a layer. What is too large throws std::bad_alloc.
struct TDrawn
{
    TkvBitmapEx colors, alpha;
};
TDrawn DrawText(const TkvFont& font, const TqzGraphic& graphic);
