#pragma once

#include "model/document.h"

namespace kvimage
{
class TForm1;

// Adds a layer to the active document and records "添加图层" for it. `add` makes the new layer current and
// returns whether it succeeded.
bool AddLayer(TForm1& main, const std::function<bool(TqzImageVcl&)>& add);
}
