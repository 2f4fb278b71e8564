#pragma once
// What all painting tools share: where they paint, and how the result is recorded and shown.

#include "docwindow/tool.h"
#include "paint/stamping.h"
#include "ui/device_pixels.h"

#include <QRegion>

namespace kvimage
{
struct TMark;

// What the painting tools of one document remember together.
struct TPaintMemory
{
    std::optional<TPoint> anchor; // the last press, in the picture: Shift paints from there
};
TPaintMemory& PaintMemory(TForm2& document);

// Tools paint on the current layer, or on its mask while the mask's thumbnail is open.
bool PaintsOnMask(const TForm2& document);
// Tools ask at the press. An adjustment layer has no pixels to paint on, which the user is told.
bool CanPaint(TForm2& document);
bool CanPaintPixels(TForm2& document); // for tools that never paint on the mask
// A mask that is smaller than its layer counts as white beyond its edge. This adds the missing pixels.
void CompleteMask(TForm2& document);

TPoint LayerPlace(const TForm2& document);

// Records the step, lets `draw` change the planes and shows the result. Only the area changes; an empty one
// stands for the whole layer.
void PaintLayer(TForm2& document, const QString& name, const QRegion& area,
                const std::function<void(const TPaintPlanes& planes)>& draw);

// The same on the layer's own planes, also while its mask is open.
void PaintPixels(TForm2& document, const QString& name, const QRegion& area,
                 const std::function<void(const TPaintPlanes& planes)>& draw);
// The same for a mark in picture coordinates.
void DrawOnLayer(TForm2& document, const QString& name, const TMark& mark, const TToolOptions& options);

// The two halves of PaintLayer, recording and refreshing, for a tool that draws during the drag.
void RecordPainting(TForm2& document, const QString& name, const QRegion& area);
void ShowPainted(TForm2& document, const QRegion& area); // in the picture

// Shows a part of the composite, in picture coordinates.
void ShowPart(TForm2& document, const TRect& part);
}
