#include "docwindow/document_window.h"
#include "shell/mask_thumbnail.h"
#include "shell/option_bar.h"
#include "shell/palette.h"
#include "shell/state.h"
#include "ui/balloon_tip.h"
#include "ui/picture_view.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSlider>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMdiArea>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QTabBar>
#include <QTextEdit>

namespace kvimage
{
static bool IsTextEntry(const QWidget* widget)
{
    if (const auto* list = qobject_cast<const QComboBox*>(widget))
        return list->isEditable();
    return qobject_cast<const QLineEdit*>(widget) || qobject_cast<const QPlainTextEdit*>(widget) ||
           qobject_cast<const QTextEdit*>(widget);
}

static bool IsNumberField(const QWidget* widget)
{
    const auto* const edit = qobject_cast<const QLineEdit*>(widget);
    return qobject_cast<const QAbstractSpinBox*>(widget) || (edit && edit->validator());
}

// True for a key that moves in a list or a field, or ends an entry.
static bool MovesOrEnds(int key)
{
    return (key >= Qt::Key_Home && key <= Qt::Key_PageDown) || key == Qt::Key_Return ||
           key == Qt::Key_Enter || key == Qt::Key_Escape;
}

// True for a key that a number is typed, corrected or copied with.
static bool EditsNumber(const QKeyEvent& event)
{
    const int key = event.key();
    const auto command = event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    if (command == Qt::ControlModifier && !(event.modifiers() & Qt::ShiftModifier) &&
        (key == Qt::Key_A || key == Qt::Key_C || key == Qt::Key_X || key == Qt::Key_V))
        return true;
    const bool types =
        (key >= Qt::Key_0 && key <= Qt::Key_9) || key == Qt::Key_Minus || key == Qt::Key_Period;
    return (types && !command) || MovesOrEnds(key) || key == Qt::Key_Backspace || key == Qt::Key_Delete;
}

// True for a key that moves inside this list or presses this button. A drop-down list leaves Space to the
// document, so that it moves the view right after a choice in the list.
static bool UsesKey(const QWidget* widget, int key)
{
    if (key == Qt::Key_Space && qobject_cast<const QComboBox*>(widget))
        return false;
    return (MovesOrEnds(key) || key == Qt::Key_Space) &&
           (qobject_cast<const QAbstractItemView*>(widget) || qobject_cast<const QAbstractSlider*>(widget) ||
            qobject_cast<const QAbstractButton*>(widget) || qobject_cast<const QComboBox*>(widget) ||
            qobject_cast<const QTabBar*>(widget));
}

// Wherever the focus is, the document gets the keys that the focused control does not need itself. It always
// hears of Space, with which a drag moves the view. A number field would also take the shortcuts of the
// menus.
bool TForm1::ForwardKey(QKeyEvent& event)
{
    TForm2* const document = ActiveDocument();
    QWidget* const focus = QApplication::focusWidget();
    QWidget* const window = QApplication::activeWindow();
    const bool own =
        !window || window == this || window == state->mask || qobject_cast<TPaletteWindow*>(window);
    if (!document || !own || QApplication::activeModalWidget() || QApplication::activePopupWidget())
        return false;
    const int key = event.key();
    const bool text = IsTextEntry(focus), number = IsNumberField(focus);
    if ((text || number) && event.type() == QEvent::KeyPress &&
        (key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Escape))
        document->setFocus(); // this ends the entry
    const bool used = key == Qt::Key_Tab || key == Qt::Key_Backtab || focus == menuBar() ||
                      (number ? EditsNumber(event) : text || UsesKey(focus, key));
    if (event.type() == QEvent::ShortcutOverride) {
        if (number && !used)
            event.ignore();
        return number && !used;
    }
    if (used && key != Qt::Key_Space)
        return false;
    if (event.type() == QEvent::KeyPress)
        document->FormKeyDown(key, event.modifiers());
    else if (!event.isAutoRepeat())
        document->FormKeyUp(key, event.modifiers());
    return !used;
}

// Closes an open drop-down list as a menu closes: on Escape and on a click beside it.
static bool LeavesList(const QObject* target, const QEvent& event)
{
    auto* const list = qobject_cast<QAbstractItemView*>(QApplication::activePopupWidget());
    if (!list || !target->isWidgetType())
        return false;
    const bool leaves =
        event.type() == QEvent::KeyPress
            ? static_cast<const QKeyEvent&>(event).key() == Qt::Key_Escape
            : event.type() == QEvent::MouseButtonPress && target == list &&
                  !list->rect().contains(static_cast<const QMouseEvent&>(event).position().toPoint());
    if (leaves)
        list->close();
    return leaves;
}

bool TForm1::eventFilter(QObject* target, QEvent* event)
{
    if (LeavesList(target, *event))
        return true;
    switch (event->type()) {
    case QEvent::ShortcutOverride:
        if (target->isWidgetType() && ForwardKey(static_cast<QKeyEvent&>(*event)))
            return true;
        break;
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
        state->update.start();
        // Qt misses the activation when a dialog closes together with its list of proposals. The menu bar
        // would then keep the focus after a command.
        if (target->isWidgetType() && !QApplication::activeWindow())
            QApplication::setActiveWindow(static_cast<QWidget*>(target)->window());
        if (target->isWidgetType() && ForwardKey(static_cast<QKeyEvent&>(*event)))
            return true;
        break;
    case QEvent::MouseButtonRelease:
        state->update.start();
        break;
    case QEvent::MouseButtonPress:
        if (target->isWidgetType()) {
            CloseBalloonTip();
            state->options->Pressed(static_cast<QWidget*>(target));
        }
        break;
    case QEvent::MouseButtonDblClick:
        if (target == state->area->viewport() && Documents().empty())
            RunItem("O1");
        break;
    default:
        break;
    }
    return QMainWindow::eventFilter(target, event);
}
}
