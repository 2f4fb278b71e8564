#pragma once
// Every message box and modal dialog goes through these two, so that a test can answer them.

#include <QDialog>
#include <QMessageBox>

#include <functional>

int ShowMessage(QWidget* parent, const QString& text, QMessageBox::Icon icon = QMessageBox::Information,
                QMessageBox::StandardButtons buttons = QMessageBox::Ok);
int ShowDialog(QDialog& dialog);

// A test's answers; none outside tests.
extern std::function<int(const QString& text)> MessageAnswer;
extern std::function<int(QDialog& dialog)> DialogAnswer;
