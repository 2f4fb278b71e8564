#pragma once

#include "platform/settings.h"
#include "shell/main_window.h"

#include <QElapsedTimer>

namespace kvimage
{
// Shows in the status bar how long it has lived, if the user has asked for such times.
class TWorkTime
{
public:
    explicit TWorkTime(TForm1& main) : main(main) { clock.start(); }
    ~TWorkTime()
    {
        if (Setting("Application", "ShowDoWorkTime", 0) != 0)
            main.SetStatus(2, QString("%1 毫秒").arg(clock.elapsed()));
    }
    Q_DISABLE_COPY_MOVE(TWorkTime)

private:
    TForm1& main;
    QElapsedTimer clock;
};
}
