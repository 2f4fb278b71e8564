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

// The planes to draw on: white and transparent at first.
class TPaper : public TDrawn
{
public:
    // Holds the part `frame` of the sheet on which texts are arranged, turned by `degrees`. It is as large as
    // a turned bitmap of that size would be. What is too large throws std::bad_alloc.
    TPaper(const QRect& frame, int degrees, int smoothing);

    QTransform view; // from the sheet onto the paper

    // Draws in a colour what paint() draws in white, as far as it lies within `reach`.
    void Cover(TColor color, const QRectF& reach, const std::function<void(QPainter&)>& paint);
    void Fill(TColor color, const TShapes& shapes, const QBrush& brush = Qt::white);
    // Lays a colour over a pixel. The smoothing rounds `share`, from 0 to 255, to the steps that it allows.
    void Mix(int x, int y, TPixel color, int share);

private:
    std::array<uint8_t, 256> steps;
};

// The bounds of the pixels with an alpha above 0; empty when there are none.
TRect ShownBox(const TBitmap& alpha);
