#include "paint/drop_list.h"

#include <QMouseEvent>
#include <QScreen>

namespace kvimage
{
TDropList::TDropList(QWidget& parent, const char* name, int side) : TThumbnailList(&parent, name, side)
{
    setWindowFlags(Qt::Popup);
    setAttribute(Qt::WA_NoMouseReplay); // the press that hides it does not drop it again
    const auto chosen = [this](QListWidgetItem* item) {
        if (isVisible()) // on some desktops a click is an activation too
            Choose(row(item));
    };
    connect(this, &QListWidget::itemClicked, this, chosen);
    connect(this, &QListWidget::itemActivated, this, chosen);
}

void TDropList::DropsAtPress(QWidget& control)
{
    openers << &control;
    control.installEventFilter(this);
}

void TDropList::ShowBelow(const QWidget& control, int row)
{
    const QPoint below = control.mapToGlobal(QPoint(0, control.height() + 2));
    const QRect room = control.screen()->availableGeometry();
    move(std::max(room.left(), std::min(below.x(), room.right() + 1 - width())),
         std::max(room.top(), std::min(below.y(), room.bottom() + 1 - height())));
    setCurrentRow(row);
    show();
    setFocus();
}

// Unlike other popups a list does not hide by itself.
bool TDropList::event(QEvent* event)
{
    const bool escaped =
        event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->matches(QKeySequence::Cancel);
    const bool outside = event->type() == QEvent::MouseButtonPress &&
                         !rect().contains(static_cast<QMouseEvent*>(event)->position().toPoint());
    if (!escaped && !outside)
        return QListWidget::event(event);
    hide();
    return true;
}

// The list also watches its own scroll bars through this.
bool TDropList::eventFilter(QObject* target, QEvent* event)
{
    const bool press =
        event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
    if (!press || !openers.contains(target))
        return QListWidget::eventFilter(target, event);
    Drop();
    return true;
}
}
