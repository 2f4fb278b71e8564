#pragma once
// Shapes with an edge and a filling.

#include "platform/canvas.h"
#include "text3d/paper.h"

// How a shape is drawn: an edge around a filling.
struct TLook
{
    TPenStyle pen = psSolid;
    int width = 0;
    TBrushStyle fill = bsSolid;
    TColor fillcolor = clWhite;

    // Letters without an edge of their own are simply filled in their colour.
    bool Plain() const { return width == 0 || (pen == psSolid && fill == bsSolid); }
    double Reach() const { return Plain() || pen == psInsideFrame ? 0 : width / 2.0; }
};

void DrawShapes(TPaper& paper, const TShapes& shapes, const TLook& look, TColor color);
