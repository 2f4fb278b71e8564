/*
 * Binds the commands of the view and window menus to their handlers by name. The view handlers
 * come from two templates: one makes a bar or palette follow the check mark of the menu entry, the
 * other opens a palette at a given page. The window handlers act on the main window's QMdiArea.
 */
#include "shell/color_table.h"
#include "shell/commands.h"
#include "shell/layers_palette.h"
#include "shell/main_window.h"
#include "shell/navigator.h"
#include "shell/toolbox.h"
#include "ui/mdi_windows.h"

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
    // find runs at each call, not when the table is built, as no main window is at hand then.
    return [find](TForm1& main) { find(main)->setVisible(CommandSender()->isChecked()); };
}

// Brings a page of a palette to the front and never hides it.
template <class T> static THandler ShowPage(T& (TForm1::*palette)() const, typename T::TPage page)
{
    return [=](TForm1& main) {
        (main.*palette)().show();
        (main.*palette)().ShowPage(page);
        // Choosing an entry that is already checked would clear its mark, though the page stays in
        // view.
        CommandSender()->setChecked(true);
    };
}

// The window menu

static QMdiArea& Area(TForm1& main)
{
    // The result is dereferenced at once, so the main window must already have its QMdiArea when a
    // window command runs.
    return *main.findChild<QMdiArea*>();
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
    {"M1Click", ShowPage(&TForm1::LayersPalette, THistory::Masks)},
    {"P3Click", ShowPage(&TForm1::LayersPalette, THistory::Pictures)},

    {"C1Click", [](TForm1& main) { Area(main).cascadeSubWindows(); }},
    {"H1Click", [](TForm1& main) { TileWindows(Area(main), Qt::Horizontal); }},
    {"V1Click", [](TForm1& main) { TileWindows(Area(main), Qt::Vertical); }},
    {"A1Click", [](TForm1& main) { ArrangeIcons(Area(main)); }},
    {"mnuNextWndClick", [](TForm1& main) { Area(main).activateNextSubWindow(); }},
    {"mnuWindowsClick", [](TForm1& main) { ListWindows(*main.PopupMenu("mnuWindows"), Area(main)); }},
};
}
