#include "animator/file_commands.h"
#include "ui/application.h"

#include <QTimer>

int main(int argc, char** argv)
{
    TApplication application(argc, argv, "Korvane动画制作 简化版", "kvatmake");
    kvatmake::TForm1 main;
    main.showMaximized();
    // A new document takes its size from the main window, which the window manager has yet to maximise.
    QTimer::singleShot(100, &main,
                       [&] { kvatmake::OpenCommandLine(main, application.arguments().value(1)); });
    return application.exec();
}
