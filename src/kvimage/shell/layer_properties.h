#pragma once

namespace kvimage
{
class TForm1;

// Lets the user change the name and kind of the current layer, without an undo step. With `shapeAsRaster`
// the dialog shows a shape as a raster layer, but it stays a shape.
void EditLayerProperties(TForm1& main, bool shapeAsRaster);
}
