#include "ui/message.h"

#include <QCoreApplication>

std::function<int(const QString& text)> MessageAnswer;
std::function<int(QDialog& dialog)> DialogAnswer;

int ShowMessage(QWidget* parent, const QString& text, QMessageBox::Icon icon,
                QMessageBox::StandardButtons buttons)
{
    if (MessageAnswer)
        return MessageAnswer(text);
    return QMessageBox(icon, QCoreApplication::applicationName(), text, buttons, parent).exec();
}

int ShowDialog(QDialog& dialog)
{
    return DialogAnswer ? DialogAnswer(dialog) : dialog.exec();
}
