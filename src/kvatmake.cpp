#include "animator/main_window.h"
#include "ui/application.h"

int main(int argc, char** argv)
{
    TApplication application(argc, argv, "Korvane动画制作 简化版", "kvatmake");
    kvatmake::TForm1 main;
    main.showMaximized();
    return application.exec();
}
