#pragma once

#include "docwindow/tool_options.h"
#include "paint/planes.h"

namespace kvimage
{
// Fills the area around a point of the planes with the foreground colour: what is alike within the tolerance,
// with soft edges, or exactly the colour found there with the pattern of the option bar.
void Fill(const TPaintPlanes& planes, TPoint seed, const TToolOptions& options);
}
