/*
 * Starts Qt, shows the main window and returns the event loop's exit code.
 */
#include "shell/main_window.h"

#include <QApplication>

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    kvimage::TForm1 main;
    main.show();
    return application.exec();
}
