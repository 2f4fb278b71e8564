#include "ui/message.h"

#include "ui/application.h"
#include "ui/composing.h"
#include "ui/screen_room.h"
#include "ui/window_manager.h"

#include <QGuiApplication>
#include <QLabel>
#include <QLineEdit>
#include <QScopeGuard>
#include <QScreen>

std::function<int(const QString& text)> MessageAnswer;
std::function<int(QDialog& dialog)> DialogAnswer;

// Shows the arrow instead of the busy cursor while a command in progress asks the user.
static auto ArrowCursor()
{
    const bool busy = QGuiApplication::overrideCursor();
    if (busy)
        QGuiApplication::setOverrideCursor(Qt::ArrowCursor);
    return qScopeGuard([busy] {
        if (busy)
            QGuiApplication::restoreOverrideCursor();
    });
}

int ShowMessage(QWidget* parent, const QString& text, QMessageBox::Icon icon,
                QMessageBox::StandardButtons buttons)
{
    if (MessageAnswer)
        return MessageAnswer(text);
    const auto arrow = ArrowCursor();
    QMessageBox box(icon, TApplication::Title, {}, buttons, parent);
    box.setTextFormat(Qt::PlainText); // before the text, since the box wraps and cuts what looks like markup
    box.setText(text);
    // Widen the box of a short text so that the title fits. The box would cut a long text at such a minimum.
    constexpr int TitleRoom = 280;
    if (auto* const label = box.findChild<QLabel*>("qt_msgbox_label");
        label && label->sizeHint().width() < TitleRoom)
        label->setMinimumWidth(TitleRoom);
    return box.exec();
}

void ShowError(QWidget* parent, const QString& text)
{
    ShowMessage(parent, text, QMessageBox::Critical);
}

bool Refuse(QWidget* field, const QString& text)
{
    ShowError(field->window(), text);
    field->setFocus();
    if (auto* const edit = qobject_cast<QLineEdit*>(field))
        edit->selectAll();
    return false;
}

bool Confirms(QWidget* parent, const QString& question)
{
    return ShowMessage(parent, question, QMessageBox::Question, QMessageBox::Yes | QMessageBox::No) ==
           QMessageBox::Yes;
}

int ShowDialog(QDialog& dialog)
{
    if (DialogAnswer) {
        const int answer = DialogAnswer(dialog);
        dialog.hide(); // as exec() does: a field must not lose the focus while its dialog is destroyed
        return answer;
    }
    const auto arrow = ArrowCursor();
    KeepOnScreen(dialog, dialog.screen()->availableSize());
    DetachOnGnome(dialog);
    const int answer = dialog.exec();
    EndComposing(dialog);
    // When several dialogs close at once, a window manager may give the focus to another program.
    if (QWidget* const behind = dialog.parentWidget();
        behind && !behind->window()->isMinimized() &&
        QGuiApplication::applicationState() == Qt::ApplicationActive)
        behind->activateWindow();
    return answer;
}
