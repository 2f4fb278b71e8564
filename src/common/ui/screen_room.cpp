/*
 * Fits a dialog into the work area before it is shown. KeepOnScreen first checks whether the
 * layout's minimum size has room; if not, LetScroll puts the controls into a scroll area, which
 * lowers that minimum so that the final resize can take effect.
 */
#include "ui/screen_room.h"

#include <QDialog>
#include <QScrollArea>
#include <QScrollBar>
#include <QVBoxLayout>

// Moves the first row, which holds the controls, into a page that scrolls.
static void LetScroll(QDialog& dialog, QVBoxLayout& frame)
{
    auto* const area = new QScrollArea(&dialog);
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus);
    area->setWidgetResizable(true);
    // Without an explicit size `wanted` is invalid, and expandedTo then yields the layout's own
    // size. The bar's width is added so that it takes no room from the controls.
    const QSize wanted = dialog.testAttribute(Qt::WA_Resized) ? dialog.size() : QSize(),
                bar(area->verticalScrollBar()->sizeHint().width(), 0);
    dialog.resize(wanted.expandedTo(frame.totalSizeHint() + bar));
    int place = 0;
    while (frame.itemAt(place)->spacerItem())
        ++place;
    QWidget* page = frame.itemAt(place)->widget();
    if (page)
        frame.removeWidget(page);
    else {
        // The layout has to leave the frame before it can become the layout of the new page.
        QLayout* const controls = frame.takeAt(place)->layout();
        controls->setContentsMargins({});
        page = new QWidget;
        page->setLayout(controls);
    }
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
    // True when either side is too long: a work area of 1366 by 728 leaves 1354 by 688, so a
    // minimum of 500 by 700 has to scroll.
    if (frame && frame->totalMinimumSize().boundedTo(room) != frame->totalMinimumSize())
        LetScroll(dialog, *frame);
    const QSize wanted = dialog.testAttribute(Qt::WA_Resized) ? dialog.size() : dialog.sizeHint();
    if (wanted.boundedTo(room) != wanted)
        dialog.resize(wanted.boundedTo(room));
}
