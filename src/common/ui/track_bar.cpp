/*
 * Lets a press on the groove take hold of the handle, by moving the handle there first and then
 * passing the base class a press on it. Changed comes from the value itself and from the release
 * of the left button.
 */
#include "ui/track_bar.h"

#include <QMouseEvent>
#include <QStyleOptionSlider>

TTrackBar::TTrackBar(QWidget* parent, int min, int max, int value) : QSlider(Qt::Horizontal, parent)
{
    setRange(min, max);
    setValue(value);
    setFocusPolicy(Qt::StrongFocus);
    // Connected last, so the starting range and value raise no Changed.
    connect(this, &QSlider::valueChanged, this, &TTrackBar::Changed);
}

void TTrackBar::mousePressEvent(QMouseEvent* event)
{
    const auto handle = [this] {
        QStyleOptionSlider option;
        initStyleOption(&option);
        return style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderHandle, this);
    };
    if (event->button() != Qt::LeftButton || handle().contains(event->position().toPoint()))
        return QSlider::mousePressEvent(event);

    // A press on the groove brings the handle there and holds it, so isSliderDown() is true for this change
    // too.
    const int size = handle().width();
    // The left edge of a handle centred on the pointer: with a handle 10 wide, a press at 50 gives
    // 45.
    const int at = int(event->position().x()) - size / 2;
    setSliderDown(true);
    setValue(QStyle::sliderValueFromPosition(minimum(), maximum(), at, width() - size, invertedAppearance()));
    // The handle has moved, so its rectangle is asked for again. The base class then starts an
    // ordinary drag.
    QMouseEvent onHandle(event->type(), handle().center(), event->globalPosition(), event->button(),
                         event->buttons(), event->modifiers());
    QSlider::mousePressEvent(&onHandle);
    setSliderDown(onHandle.isAccepted());
}

void TTrackBar::mouseReleaseEvent(QMouseEvent* event)
{
    QSlider::mouseReleaseEvent(event);
    if (event->button() == Qt::LeftButton)
        emit Changed();
}
