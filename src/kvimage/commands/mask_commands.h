#pragma once

#include "model/document.h"

namespace kvimage
{
class TForm1;

// Runs a command that draws into the current layer's mask. It records `step`; a layer without a mask then
// gets a white one, and `second` is recorded with that. The mask covers the whole layer when `draw` runs.
void DrawIntoMask(TForm1& main, const QString& step, const QString& second,
                  const std::function<bool(TqzImageVcl& img, TBitmap& mask)>& draw);

// The names of all layers, from the bottom up.
QStringList LayerNames(const TqzImageVcl& img);
// Asks for a name and writes a BMP file; tells the user when that fails.
void SaveBitmapAs(QWidget* parent, const QString& title, const QString& type, const QString& name,
                  const TBitmap& bitmap);
}
