#pragma once
// Lines and shapes of the pen and the brush in the option bar.

#include "docwindow/tool_options.h"
#include "paint/planes.h"

namespace kvimage
{
struct TMark
{
    enum TKind : uint8_t
    {
        Line,
        Freehand, // these through all points
        Polyline, // a polygon that stays open
        Curve,    // a spline
        Polygon,
        Ellipse, // these in the box of two points
        RoundRect,
        Rectangle
    } Kind = Line;
    std::vector<TPoint> Points;
    int CornerWidth = 0, CornerHeight = 0;
    bool Ring = false; // around the last point of a smooth line

    void Draw(TCanvas& canvas) const;
    TRect Area(int linewidth) const; // all that it may cover
    TMark Moved(int dx, int dy) const;
    TMark Enlarged(int factor) const;
};

TPen PenOf(const TToolOptions& options);
// Lines have no inside.
TBrush BrushOf(const TMark& mark, const TToolOptions& options);

// Draws a mark, with smooth edges where the options and the shape allow it. Marks ignore the selection.
void DrawMark(const TPaintPlanes& planes, const TMark& mark, const TToolOptions& options);
bool IsSmooth(const TMark& mark, const TToolOptions& options, bool onmask);

// A smooth line with the arrow heads of the option bar.
TRect ArrowArea(TPoint from, TPoint to, const TToolOptions& options);
void DrawArrow(const TPaintPlanes& planes, TPoint from, TPoint to, const TToolOptions& options);
}
