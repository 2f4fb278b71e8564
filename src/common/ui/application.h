#pragma once

#include <QApplication>

#include <functional>

// What both programs share: the look, Chinese texts for Qt's own dialogs, and errors that end as a message
// instead of ending the program.
class TApplication : public QApplication
{
public:
    // `name` is that of the program's file and icon. Desktops read it as Latin letters.
    TApplication(int& argc, char** argv, const QString& title, const QString& name);
    static QString Title; // of message boxes
    bool notify(QObject* receiver, QEvent* event) override;
};

// Restores a minimised window and gives it the focus.
void ComeToFront(QWidget& window);

// When the user logs out with unsaved work, the main window closes and asks about it. Cancel there stops the
// logout, and so does an open dialog.
void CloseAtLogout(QWidget& main, const std::function<bool()>& unsaved);
