#pragma once
// Every message box and modal dialog goes through ShowMessage and ShowDialog, so that a test can answer them.

#include <QDialog>
#include <QMessageBox>

#include <functional>

int ShowMessage(QWidget* parent, const QString& text, QMessageBox::Icon icon = QMessageBox::Information,
                QMessageBox::StandardButtons buttons = QMessageBox::Ok);
void ShowError(QWidget* parent, const QString& text);
// Shows the error and puts the cursor into the field that has it. Always false.
bool Refuse(QWidget* field, const QString& text);
bool Confirms(QWidget* parent, const QString& question); // asks Yes or No
int ShowDialog(QDialog& dialog);

// Tests set these to answer in the user's place.
extern std::function<int(const QString& text)> MessageAnswer;
extern std::function<int(QDialog& dialog)> DialogAnswer;
