#pragma once

#include <QApplication>

// What both programs start with: the title of their message boxes, Chinese texts and fonts, the icon. A
// failure that no command has caught is shown to the user and the program goes on.
class TApplication : public QApplication
{
public:
    TApplication(int& argc, char** argv, const QString& title, const QString& icon); // see Icon()

    bool notify(QObject* receiver, QEvent* event) override;
};
