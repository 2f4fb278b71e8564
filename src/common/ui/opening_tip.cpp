/*
 * Shows a balloon when a dialog first becomes active, by an event filter that belongs to the
 * dialog and dies with it. A mouse press on the dialog or its hiding closes the balloon.
 */
#include "ui/opening_tip.h"

#include "ui/balloon_tip.h"

#include <QEvent>
#include <QWidget>

#include <functional>

namespace
{
class TOpeningTip : public QObject
{
public:
    TOpeningTip(QWidget* dialog, std::function<void()> show) : QObject(dialog), show(std::move(show))
    {
        dialog->installEventFilter(this);
    }

private:
    bool eventFilter(QObject*, QEvent* event) override
    {
        // Emptied before the call, so that a further activation, even during it, shows nothing.
        if (event->type() == QEvent::WindowActivate && show)
            std::exchange(show, {})();
        else if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::Hide)
            CloseBalloonTip();
        return false;
    }

    std::function<void()> show;
};
}

void ShowTipOnOpening(const QString& counter, QWidget* target, const QString& text,
                      std::optional<QPoint> point)
{
    new TOpeningTip(target->window(), [=] {
        // The balloon takes its offset from the centre, so a given point is converted.
        const QPoint offset = point ? *point - target->rect().center() : QPoint();
        if (ShowBalloonIfDue(counter, target, text, offset.x(), offset.y()))
            FlashWindowFrame(target);
    });
}
