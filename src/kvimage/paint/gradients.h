#pragma once
// These draw the option bar's gradient on the planes. Points are in the coordinates of the planes.

#include "docwindow/tool_codes.h"
#include "docwindow/tool_options.h"
#include "paint/planes.h"

namespace kvimage
{
// Draws in the box of a drag, in the way of the tool code.
void DrawBoxGradient(const TPaintPlanes& planes, TPoint from, TPoint to, const TToolOptions& options);

// Along a line that gives the direction alone: the gradient spans the whole layer, or the selection and the
// line.
struct TLineWay
{
    int dx = 0, dy = 0;
    bool Straight = false; // held to horizontal, diagonal or vertical
};
void DrawLineGradient(const TPaintPlanes& planes, TPoint from, TPoint to, TLineWay way,
                      const TToolOptions& options);
}
