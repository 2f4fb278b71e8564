#pragma once
// What the source files of the main window share.

#include "shell/main_window.h"
#include "ui/menu_table.h"

#include <QTimer>

class QMdiArea;
class QProgressBar;
class QToolBar;
class TqzStatusBar;

namespace kvimage
{
struct TForm1::TState
{
    explicit TState(TForm1& main);

    TMenuTable menus;
    QTimer update; // updates the menus after the pending events

    QMdiArea* area = nullptr;
    QWidget* start = nullptr;
    QToolBar* ToolBar1 = nullptr;
    TqzStatusBar* Ads = nullptr;
    QProgressBar* ProBar1 = nullptr;

    TOptionBar* options = nullptr;
    TTools* tools = nullptr;
    TOpn* navigator = nullptr;
    TCor* colors = nullptr;
    THistory* layers = nullptr;
    TForm29* mask = nullptr;

    TForm2* listed = nullptr; // the document that the layers palette shows
    int documentcount = 0;    // since the start
    bool shown = false, painted = false;
};
}
