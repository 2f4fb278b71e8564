#pragma once

#include "docwindow/tool_options.h"
#include "paint/planes.h"

namespace kvimage
{
// Fills the area around a point of the planes with the foreground colour. A solid fill with a tolerance or
// smooth edges takes similar colours too. Any other fill takes the exact colour, and may have a pattern.
void Fill(const TPaintPlanes& planes, TPoint seed, const TToolOptions& options);
}
