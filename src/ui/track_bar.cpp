/*
 * A horizontal slider whose handle jumps to a left click beside it and can be dragged on at once.
 * Changed follows every new value and comes once more when the left button is released.
 */
#include "ui/track_bar.h"

#include <QMouseEvent>
#include <QStyleOptionSlider>

TTrackBar::TTrackBar(QWidget* parent, int min, int max, int value) : QSlider(Qt::Horizontal, parent)
{
    setRange(min, max);
    setValue(value);
    setFocusPolicy(Qt::StrongFocus);
    connect(this, &QSlider::valueChanged, this, &TTrackBar::Changed);
}

void TTrackBar::mousePressEvent(QMouseEvent* event)
{
    QStyleOptionSlider option;
    initStyleOption(&option);
    const QRect handle = style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderHandle, this);
    if (event->button() == Qt::LeftButton && !handle.contains(event->position().toPoint())) {
        // The handle's centre goes to the pointer: with width 210 and handle 10, a click at 105
        // gives 100 of 200, the middle.
        const int span = width() - handle.width();
        const int at = int(event->position().x()) - handle.width() / 2;
        setValue(QStyle::sliderValueFromPosition(minimum(), maximum(), at, span, invertedAppearance()));
    }
    QSlider::mousePressEvent(event); // the handle is under the pointer now
}

void TTrackBar::mouseReleaseEvent(QMouseEvent* event)
{
    QSlider::mouseReleaseEvent(event);
    if (event->button() == Qt::LeftButton)
        emit Changed();
}
