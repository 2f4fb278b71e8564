#pragma once
// Pixels and alpha of a layer that is drawn from outlines.

#include "platform/bitmap.h"

#include <QPainter>
#include <QPainterPath>

#include <functional>
#include <vector>

// Many small outlines are drawn much faster than one large.
using TShapes = std::vector<QPainterPath>;
TShapes Mapped(const TShapes& shapes, const QTransform& view);
QRectF BoundsOf(const TShapes& shapes);

// White and clear at first.
class TPaper
{
public:
    // smoothing: 0 hard edges to 3 the finest steps.
    TPaper(int width, int height, int smoothing);

    TkvBitmapEx colors, alpha;

    // What paint() covers with white takes the colour. Nothing is covered outside `reach`.
    void Cover(TColor color, const QRectF& reach, const std::function<void(QPainter&)>& paint);
    void Fill(TColor color, const TShapes& shapes, const QBrush& brush = Qt::white);
    // Lays a colour over a pixel, as far as the smoothing lets it.
    void Mix(int x, int y, TPixel color, int share);

private:
    std::array<uint8_t, 256> steps;
};

// The smallest box of all that shows; empty when nothing does.
TRect ShownBox(const TBitmap& alpha);
