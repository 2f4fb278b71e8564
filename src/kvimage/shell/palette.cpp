/*
 * Builds a dock window with its own low title bar and keeps the mouse wheel away from fields
 * without the focus. SetContent() filters only the combo and spin boxes that exist when it is
 * called, so the content must be complete by then. Shown and Hidden report changes made inside the
 * program and leave out spontaneous events, which come from the window system.
 */
#include "shell/palette.h"

#include <QAbstractSpinBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QHideEvent>
#include <QLabel>
#include <QPainter>
#include <QToolButton>

namespace kvimage
{
TPaletteWindow::TPaletteWindow(QWidget* parent, const QString& name, const QString& caption,
                               Qt::DockWidgetArea column)
    : QDockWidget(caption, parent), Column(column)
{
    setObjectName(name);
    setAllowedAreas(column);

    // A title bar that is lower than the platform's own.
    auto* title = new QWidget(this);
    title->setObjectName("PaletteTitle");
    auto* row = new QHBoxLayout(title);
    row->setContentsMargins(6, 0, 1, 0);
    row->setSpacing(0);
    auto* text = new QLabel(caption, title);
    auto* close = new QToolButton(title);
    close->setText(QStringLiteral("×"));
    close->setAutoRaise(true);
    close->setFixedSize(15, 18);
    close->setToolTip(QStringLiteral("关闭，可从“视图”菜单再次打开"));
    close->setFocusPolicy(Qt::NoFocus);
    row->addWidget(text, 1);
    row->addWidget(close);
    setTitleBarWidget(title);
    connect(close, &QToolButton::clicked, this, &QWidget::close);
}

void TPaletteWindow::SetContent(QWidget* content)
{
    setWidget(content);
    for (QWidget* field : content->findChildren<QWidget*>())
        if (qobject_cast<QComboBox*>(field) || qobject_cast<QAbstractSpinBox*>(field)) {
            field->setFocusPolicy(Qt::StrongFocus); // without the wheel
            field->installEventFilter(this);
        }
}

bool TPaletteWindow::eventFilter(QObject* field, QEvent* event)
{
    if (event->type() != QEvent::Wheel || static_cast<QWidget*>(field)->hasFocus())
        return false;
    // The filter swallows the event for the field, but an ignored wheel event still goes on to the
    // parent widget, so an enclosing scroll area can use it.
    event->ignore();
    return true;
}

// Draws a frame around a floating palette, which would otherwise blend into the picture below.
void TPaletteWindow::paintEvent(QPaintEvent* event)
{
    QDockWidget::paintEvent(event);
    if (isFloating()) {
        QPainter painter(this);
        painter.setPen(palette().color(QPalette::Dark));
        // A one-pixel pen reaches one pixel beyond the given width and height. In a window 200
        // wide, the rectangle of width 199 paints columns 0 to 199.
        painter.drawRect(rect().adjusted(0, 0, -1, -1));
    }
}

void TPaletteWindow::showEvent(QShowEvent* event)
{
    QDockWidget::showEvent(event);
    if (!event->spontaneous())
        emit Shown();
}

void TPaletteWindow::hideEvent(QHideEvent* event)
{
    QDockWidget::hideEvent(event);
    // isHidden() stays false when only an ancestor was hidden, which tells the two cases apart.
    if (!event->spontaneous() && isHidden())
        emit Hidden();
}
}
