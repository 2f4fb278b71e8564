#pragma once
// Shapes with an edge and a filling, upright or turned.

#include "platform/canvas.h"
#include "raster/rotate.h"
#include "text3d/paper.h"

#include <QTransform>

#include <new>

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

constexpr double LargestArea = 1 << 27;

// The picture of a frame; turned, it is as large as a turned bitmap would be.
template <class F> TPaper DrawTurned(const QRectF& frame, int degrees, F&& draw)
{
    int width = int(frame.width()), height = int(frame.height());
    const auto check = [&] {
        if (double(width) * height > LargestArea)
            throw std::bad_alloc();
    };
    check(); // what is too large has no turned size
    if (degrees % 360 != 0)
        AcRevolveWidth(width, height, degrees, width, height);
    check();
    const QPointF middle = frame.center();
    return draw(width, height,
                QTransform::fromTranslate(width / 2.0, height / 2.0)
                    .rotate(degrees % 360)
                    .translate(-middle.x(), -middle.y()));
}
