/*
 * Runs message boxes and dialogs modally and returns their result. If an answer function is set,
 * it supplies the result and no window opens here; otherwise a busy cursor gives way to an arrow
 * until exec returns.
 */
#include "ui/message.h"

#include <QGuiApplication>
#include <QScopeGuard>

std::function<int(const QString& text)> MessageAnswer;
std::function<int(QDialog& dialog)> DialogAnswer;

// The command behind may be busy; its questions are not.
static auto ArrowCursor()
{
    const bool busy = QGuiApplication::overrideCursor();
    if (busy)
        QGuiApplication::setOverrideCursor(Qt::ArrowCursor);
    // Restores only if a cursor was pushed, as Qt keeps the override cursors on a stack.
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
    return QMessageBox(icon, QCoreApplication::applicationName(), text, buttons, parent).exec();
}

int ShowDialog(QDialog& dialog)
{
    if (DialogAnswer)
        return DialogAnswer(dialog);
    const auto arrow = ArrowCursor();
    return dialog.exec();
}
