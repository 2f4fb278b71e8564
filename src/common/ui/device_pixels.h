#pragma once
// For widgets that work in the pixels of the screen, whatever its scale factor is.

#include "platform/geometry.h"

#include <QPainter>
#include <QWidget>

inline QRect QtRect(const TRect& box)
{
    return {box.left, box.top, box.Width(), box.Height()};
}

// The widget's corner in its window. At a scale of 1.5 it can lie between two pixels.
inline QPointF DeviceOrigin(const QWidget& widget)
{
    return QPointF(widget.mapTo(widget.window(), QPoint())) * widget.devicePixelRatioF();
}

// The pixel at a position of a mouse event, counted from the widget's corner.
inline QPoint DevicePixelAt(const QWidget& widget, const QPointF& position)
{
    const QPointF origin = DeviceOrigin(widget);
    return (origin + position * widget.devicePixelRatioF()).toPoint() - origin.toPoint();
}

// The pixels that a part of the widget touches.
inline QRect DeviceRect(const QWidget& widget, const QRect& part)
{
    const QPointF origin = DeviceOrigin(widget);
    const double scale = widget.devicePixelRatioF();
    return QRectF(origin + QPointF(part.topLeft()) * scale, QSizeF(part.size()) * scale)
        .toAlignedRect()
        .translated(-origin.toPoint());
}

// From here on one unit of the painter is one whole pixel.
inline void UseDevicePixels(QPainter& painter, const QWidget& widget)
{
    const QPointF origin = DeviceOrigin(widget);
    painter.scale(1 / widget.devicePixelRatioF(), 1 / widget.devicePixelRatioF());
    painter.translate(origin.toPoint() - origin);
}
