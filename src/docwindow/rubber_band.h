#pragma once
// What tools draw over the picture until it is final, visible on any ground.

#include <QPainter>

namespace kvimage
{
// Lines that invert what lies below them.
inline void UseInvertingPen(QPainter& painter, Qt::PenStyle style = Qt::SolidLine)
{
    painter.setPen(QPen(Qt::white, 1, style, Qt::FlatCap));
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
    painter.setPen(QPen(Qt::black, 1, Qt::DotLine, Qt::FlatCap));
    draw();
}
}
