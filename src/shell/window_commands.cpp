/*
 * Registers handlers for the view and window menus. ShowAsChecked, ShowPage and Tile build
 * handlers for several items, and the table at the end gives them their names. View handlers read
 * or set the clicked item through CommandSender; window handlers arrange or activate the documents
 * inside the QMdiArea of the main window.
 */
#include "docwindow/document_window.h"
#include "shell/color_table.h"
#include "shell/commands.h"
#include "shell/layers_palette.h"
#include "shell/main_window.h"
#include "shell/navigator.h"
#include "shell/toolbox.h"

#include <QAction>
#include <QMdiArea>
#include <QMenu>
#include <QStatusBar>
#include <QToolBar>

namespace kvimage
{
// The view menu: bars and palettes

template <class T> static THandler ShowAsChecked(T find)
{
    // A checkable item has already switched when it is triggered, so its new state is the wanted
    // visibility.
    return [find](TForm1& main) { find(main)->setVisible(CommandSender()->isChecked()); };
}

// Brings a page of a palette to the front and never hides it.
template <class T> static THandler ShowPage(T& (TForm1::*palette)() const, typename T::TPage page)
{
    return [=](TForm1& main) {
        (main.*palette)().show();
        (main.*palette)().ShowPage(page);
        // A click on a checked item would otherwise clear the mark while the page stays visible.
        CommandSender()->setChecked(true);
    };
}

// The window menu

static QMdiArea& Area(TForm1& main)
{
    return *main.findChild<QMdiArea*>();
}

static THandler Tile(bool rows)
{
    return [rows](TForm1& main) {
        std::vector<TForm2*> windows = main.Documents();
        std::erase_if(windows, [](TForm2* window) { return window->isMinimized() || window->isHidden(); });
        const int count = int(windows.size());
        const QSize space = Area(main).viewport()->size();
        for (int i = 0; i < count; i++) {
            // Both edges come from the same formula, so neighbours meet without a gap: 3 windows
            // in 1000 pixels get 0 to 333, 333 to 666 and 666 to 1000. With no windows the loop
            // never divides.
            const int from = (rows ? space.height() : space.width()) * i / count;
            const int to = (rows ? space.height() : space.width()) * (i + 1) / count;
            windows[i]->showNormal();
            windows[i]->setGeometry(rows ? QRect(0, from, space.width(), to - from)
                                         : QRect(from, 0, to - from, space.height()));
        }
    };
}

// Minimised documents stand along the lower edge.
static void A1Click(TForm1& main)
{
    const QSize space = Area(main).viewport()->size();
    int x = 0, y = space.height();
    for (TForm2* window : main.Documents()) {
        if (!window->isMinimized())
            continue;
        // A full row continues above. In 1000 pixels, windows 300 wide stand at 0, 300 and 600,
        // and the fourth starts a new row. The test of x keeps a window wider than the space from
        // leaving an empty row below it.
        if (x > 0 && x + window->width() > space.width()) {
            x = 0;
            y -= window->height();
        }
        window->move(x, y - window->height());
        x += window->width();
    }
}

static void mnuWindowsClick(TForm1& main)
{
    QMenu* menu = main.PopupMenu("mnuWindows");
    // Entries of an earlier opening carry data and go; items without data stay. actions() returns
    // a copy, so deleting does not disturb the loop.
    for (QAction* item : menu->actions())
        if (item->data().isValid())
            delete item;
    for (TForm2* document : main.Documents()) {
        QAction* item = menu->addAction(document->windowTitle().remove("[*]").replace('&', "&&"));
        item->setData(true);
        item->setCheckable(true);
        item->setChecked(document == main.ActiveDocument());
        // With the document as context, the connection ends when the document is destroyed.
        QObject::connect(item, &QAction::triggered, document,
                         [&main, document] { Area(main).setActiveSubWindow(document); });
    }
}

static const TCommands commands{
    {"T3Click", ShowAsChecked([](TForm1& main) { return main.findChild<QToolBar*>("ToolBar1"); })},
    {"S2Click", ShowAsChecked([](TForm1& main) { return main.statusBar(); })},
    {"N18Click", ShowAsChecked([](TForm1& main) { return &main.Tools(); })},
    {"N14Click", ShowAsChecked([](TForm1& main) { return &main.ColorTable(); })},
    {"V2Click", ShowPage(&TForm1::Navigator, TOpn::Thumbnail)},
    {"I2Click", ShowPage(&TForm1::Navigator, TOpn::Pointer)},
    {"N126Click", ShowPage(&TForm1::Navigator, TOpn::Layer)},
    {"L1Click", ShowPage(&TForm1::LayersPalette, THistory::Layers)},

    {"C1Click", [](TForm1& main) { Area(main).cascadeSubWindows(); }},
    {"H1Click", Tile(true)},
    {"V1Click", Tile(false)},
    {"A1Click", A1Click},
    {"mnuNextWndClick", [](TForm1& main) { Area(main).activateNextSubWindow(); }},
    {"mnuWindowsClick", mnuWindowsClick},
};
}
