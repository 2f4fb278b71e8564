#pragma once
// Pixels and alpha of a layer that is drawn from outlines.

#include "text3d/text_layers.h"

#include <QPainter>
#include <QPainterPath>

#include <functional>
#include <vector>

// Many small outlines are drawn much faster than one large.
using TShapes = std::vector<QPainterPath>;
TShapes Mapped(const TShapes& shapes, const QTransform& view);
QRectF BoundsOf(const TShapes& shapes);

constexpr int FinestSmoothing = 3; // 0 gives hard edges

// White and clear at first.
class TPaper : public TDrawn
{
public:
    // For a frame of a sheet; turned, it is as large as a turned bitmap would be. What is too large throws
    // std::bad_alloc.
    TPaper(const QRect& frame, int degrees, int smoothing);

    QTransform view; // from the sheet onto the paper

    // What paint() covers with white takes the colour. Nothing is covered outside `reach`.
    void Cover(TColor color, const QRectF& reach, const std::function<void(QPainter&)>& paint);
    void Fill(TColor color, const TShapes& shapes, const QBrush& brush = Qt::white);
    // Lays a colour over a pixel, as far as the smoothing lets it.
    void Mix(int x, int y, TPixel color, int share);

private:
    std::array<uint8_t, 256> steps;
};

// The bounds of the pixels with an alpha above 0; empty when there are none.
TRect ShownBox(const TBitmap& alpha);
