#pragma once
// What calendars, templates and the picture lists add to the active document, with undo steps and messages.
// The pixel work is in model/decoration.h.

#include "model/decoration.h"

namespace kvimage
{
class TForm1;

// Adds a layer in the middle of the selection, which is then dropped, or of the canvas. The mask may be
// empty.
bool kvAddBitmapToImage(TForm1& main, const TBitmap& srcbmp, const TBitmap& mskbmp, const QString& layername);
bool kvCreateTextLayer(TForm1& main, int x, int y, const TkvFont& txtft);
// These two work on the current layer and do nothing when the file is missing.
bool kvAddFrametoLayer(TForm1& main, const QString& filename, TFrameSource source = fsTemplate);
bool qzSetLayerMaskFile(TForm1& main, const QString& filename);
}
