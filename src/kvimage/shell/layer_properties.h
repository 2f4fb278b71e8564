#pragma once

namespace kvimage
{
class TForm1;

// Opens TForm14 on the current layer. There is no undo step. A shape stays a shape, also when it is shown as
// a raster layer.
void EditLayerProperties(TForm1& main, bool shapeAsRaster);
}
