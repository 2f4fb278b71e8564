#pragma once
// What can be measured of the look that all dialogs share.

#include "ui/dialog.h"
#include "ui/screen_room.h"

#include <QKeyEvent>
#include <gmock/gmock.h>

// Whether a key that is typed into the focused control gets to the dialog, which does not act on it.
inline bool KeyReaches(QDialog& dialog, Qt::Key key)
{
    struct TCatcher : QObject
    {
        bool eventFilter(QObject*, QEvent* event) override
        {
            caught |= event->type() == QEvent::KeyPress;
            return event->type() == QEvent::KeyPress;
        }
        bool caught = false;
    } catcher;
    dialog.installEventFilter(&catcher);
    QKeyEvent press(QEvent::KeyPress, key, Qt::NoModifier);
    QCoreApplication::sendEvent(dialog.focusWidget() ? dialog.focusWidget() : &dialog, &press);
    return catcher.caught;
}

inline bool IsCut(const QWidget& control)
{
    const auto* label = qobject_cast<const QLabel*>(&control);
    const auto* button = qobject_cast<const QAbstractButton*>(&control);
    if (label && label->wordWrap())
        return label->height() < label->heightForWidth(label->width());
    if (qobject_cast<const QPushButton*>(button)) // its size hint has room to spare
        return button->width() < button->fontMetrics().size(Qt::TextShowMnemonic, button->text()).width() + 6;
    if ((label && !label->text().isEmpty()) || (button && !button->text().isEmpty()))
        return control.width() < control.sizeHint().width() ||
               control.height() < control.fontMetrics().height();
    return false;
}

// Whether an input method would write into a field that refuses its words.
inline bool ComposesInVain(const QWidget& control)
{
    const auto* const edit = qobject_cast<const QLineEdit*>(&control);
    QString word = "字";
    int end = 1;
    return edit && edit->validator() && edit->validator()->validate(word, end) == QValidator::Invalid &&
           edit->inputMethodQuery(Qt::ImEnabled) != QVariant(false);
}

// Shows the dialog and lists the rules that it breaks. Those of Qt's own making are not judged.
inline QStringList LookFaults(QDialog& dialog)
{
    if (!qobject_cast<TDialog*>(&dialog))
        return {};
    constexpr QSize LeastScreen(960, 540);
    KeepOnScreen(dialog, LeastScreen);
    dialog.setModal(true);
    dialog.show();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    QStringList faults;
    const auto expect = [&](bool holds, const QString& fault) {
        if (!holds)
            faults << dialog.windowTitle() + ": " + fault;
    };
    expect(dialog.isMaximized() ||
               (dialog.width() < LeastScreen.width() && dialog.height() <= LeastScreen.height() - 40),
           QString("too large, %1 x %2").arg(dialog.width()).arg(dialog.height()));

    QList<QPushButton*> closers; // OK and Cancel
    for (QWidget* control : dialog.findChildren<QWidget*>()) {
        if (control->window() != &dialog || !control->isVisible())
            continue;
        expect(!IsCut(*control), control->objectName() + " is cut");
        expect(!ComposesInVain(*control), control->objectName() + " composes words that it refuses");
        if (auto* button = qobject_cast<QPushButton*>(control); button && button->autoDefault())
            closers << button;
    }
    expect(closers.size() == 1 || closers.size() == 2, "other buttons than OK and Cancel take Enter");
    if (!closers.isEmpty())
        expect(closers.last()->geometry().bottomRight() == dialog.rect().bottomRight() - QPoint(11, 11),
               "OK and Cancel are not in the corner");

    const QWidget* const focus = dialog.focusWidget();
    expect(focus && focus->isVisible(), "nothing has the focus");
    if (!focus)
        return faults;
    const auto* field = qobject_cast<const QAbstractSpinBox*>(focus) ? focus->findChild<QLineEdit*>()
                                                                     : qobject_cast<const QLineEdit*>(focus);
    expect(!field || field->hasSelectedText() || field->text().isEmpty(), "the first field is not selected");
    expect(KeyReaches(dialog, Qt::Key_Escape), "Escape is lost");
    expect(focus->inherits("QPlainTextEdit") || focus->inherits("QTextEdit") ||
               qobject_cast<const QPushButton*>(focus) || KeyReaches(dialog, Qt::Key_Return),
           "Enter is lost");
    return faults;
}

// For a test's answer to a dialog, which stays hidden.
inline void ExpectCommonLook(QDialog& dialog)
{
    EXPECT_EQ(LookFaults(dialog).join('\n').toStdString(), "");
    dialog.hide();
}
