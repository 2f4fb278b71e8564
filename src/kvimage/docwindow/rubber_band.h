#pragma once
// What tools draw over the picture while the user works, visible on any background.

#include "model/document.h"
#include "platform/canvas.h"

#include <QPainter>

namespace kvimage
{
// Places of the picture in view coordinates.
inline QPoint InView(const TqzImageVcl& img, TPoint point)
{
    return {img.GetZoomX(point.x), img.GetZoomY(point.y)};
}

inline QRectF InView(const TqzImageVcl& img, TPoint corner, TPoint opposite)
{
    return QRectF(QPointF(InView(img, corner)), QPointF(InView(img, opposite))).normalized();
}

inline QPolygon InView(const TqzImageVcl& img, const std::vector<TPoint>& points)
{
    QPolygon line;
    for (const TPoint& point : points)
        line.append(InView(img, point));
    return line;
}

// Dashes and dots repeat after so many pixels.
constexpr int PenPeriod = 24;

inline QPen ThinPen(const QColor& color, int style)
{
    QPen pen(color, 1, Qt::SolidLine, Qt::FlatCap);
    if (style == psDash)
        pen.setDashPattern({18, 6});
    if (style == psDot)
        pen.setDashPattern({3, 3});
    if (style == psDashDot)
        pen.setDashPattern({9, 6, 3, 6});
    if (style == psDashDotDot)
        pen.setDashPattern({9, 3, 3, 3, 3, 3});
    return pen;
}

// An ellipse, or a rectangle with corners of this size.
inline void DrawShape(QPainter& painter, TSelKind kind, const QRectF& box, const QPoint& corner)
{
    if (kind == skEllipse)
        painter.drawEllipse(box);
    else if (kind == skRoundRect)
        painter.drawRoundedRect(box, corner.x() / 2.0, corner.y() / 2.0);
    else
        painter.drawRect(box);
}

// Lines that invert what lies below them.
inline void UseInvertingPen(QPainter& painter)
{
    painter.setPen(ThinPen(Qt::white, psSolid));
    painter.setBrush(Qt::NoBrush);
    painter.setCompositionMode(QPainter::CompositionMode_Difference);
}

// Black dots on white.
template <class F> void DrawDotted(QPainter& painter, F&& draw)
{
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(Qt::white);
    draw();
    painter.setPen(ThinPen(Qt::black, psDot));
    draw();
}
}
