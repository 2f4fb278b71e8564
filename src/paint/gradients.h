#pragma once
// Gradients by the option bar onto the planes; points are those of the planes.

#include "docwindow/tool_options.h"
#include "paint/planes.h"

namespace kvimage
{
// In the box of a drag: across (tool 17), down (22), rectangles (23) or ellipses (24) around the centre.
void DrawBoxGradient(const TPaintPlanes& planes, TPoint from, TPoint to, const TToolOptions& options);

// Along a line that gives the direction alone: the gradient spans the whole layer, or the selection and the
// line.
struct TLineWay
{
    int dx = 0, dy = 0;
    bool Straight = false; // level, slanting or upright
};
void DrawLineGradient(const TPaintPlanes& planes, TPoint from, TPoint to, TLineWay way,
                      const TToolOptions& options);
}
