#include "ui/screen_room.h"

#include <QDialog>
#include <QScrollArea>
#include <QScrollBar>
#include <QVBoxLayout>

// Moves the first rows of controls into a page that scrolls.
static void LetScroll(QDialog& dialog, QVBoxLayout& frame, QLayout& controls)
{
    auto* const area = new QScrollArea(&dialog);
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus);
    area->setWidgetResizable(true);
    const QSize wanted = dialog.testAttribute(Qt::WA_Resized) ? dialog.size() : QSize(),
                bar(area->verticalScrollBar()->sizeHint().width(), 0);
    dialog.resize(wanted.expandedTo(frame.totalSizeHint() + bar));
    const int place = frame.indexOf(&controls);
    frame.takeAt(place);
    auto* const page = new QWidget;
    page->setLayout(&controls);
    controls.setContentsMargins({});
    area->setWidget(page);
    frame.insertWidget(place, area, 1);
}

void KeepOnScreen(QDialog& dialog, QSize workarea)
{
    constexpr QSize Frame(12, 40); // that the desktop draws around a window
    if (dialog.isMaximized() || dialog.isFullScreen())
        return;
    const QSize room = workarea - Frame;
    auto* const frame = qobject_cast<QVBoxLayout*>(dialog.layout());
    if (frame && frame->totalMinimumSize().boundedTo(room) != frame->totalMinimumSize())
        if (QLayout* const controls = frame->findChild<QLayout*>({}, Qt::FindDirectChildrenOnly))
            LetScroll(dialog, *frame, *controls);
    const QSize wanted = dialog.testAttribute(Qt::WA_Resized) ? dialog.size() : dialog.sizeHint();
    if (wanted.boundedTo(room) != wanted)
        dialog.resize(wanted.boundedTo(room));
}
