#pragma once
// Files and bitmaps become layers of the active document. False without one, or when nothing was added.

#include "model/document.h"

namespace kvimage
{
class TForm1;
class TForm2;

// Call it after adding `count` layers from index `first`. Records them as one undo step, unless `step` is
// empty, and refreshes the view and the palettes.
void LayersAdded(TForm2& document, int first, int count, const QString& step);
// Centres the layer in the visible part of the canvas.
void CentreOnView(const TqzImageVcl& img, TqzLayer& layer);

// Adds all layers of a layered document, or any other picture as one layer. This is one undo step of this
// name. Lack of memory throws std::bad_alloc.
bool AddFileLayers(TForm1& main, const QString& path, const QString& step);
// The same for a small picture, with a message on failure; then the move tool is ready to place the layer.
void qzaddimagefromfile(TForm1& main, const QString& path);
// Adds one picture above the current layer, without questions.
bool qzInsertLayerFromFile(TForm1& main, const QString& path);
// These add a bitmap, given by handle or directly, as the top layer. They record no undo step.
bool qzAddlayerfrombmpid(TForm1& main, int64_t bmpid, int lxx, int lyy);
bool AddBitmapToLayer(TForm1& main, const TBitmap& bmp, const QString& name);
// Adds a transparent layer "描边层" above the current one.
bool AddAlphaLayer(TForm1& main);
}
