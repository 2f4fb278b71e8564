/*
 * Paints a widget in its one colour with a thin border and turns a finished left click into the
 * signal Clicked.
 */
#include "ui/color_swatch.h"

#include <QMouseEvent>
#include <QPainter>

void TPBColor::SetSelColor(TColor value)
{
    if (value == color)
        return;
    color = value;
    update();
}

void TPBColor::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), QColorOf(color));
    painter.setPen(palette().color(QPalette::Mid));
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}

void TPBColor::mousePressEvent(QMouseEvent* event)
{
    // An ignored press would pass on to the parent widget.
    event->accept();
}

void TPBColor::mouseReleaseEvent(QMouseEvent* event)
{
    // Releasing the button outside the swatch cancels the click.
    if (event->button() == Qt::LeftButton && rect().contains(event->position().toPoint()))
        emit Clicked();
}
