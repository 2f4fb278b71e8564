/*
 * Builds the main window and ties its menus to handlers that are registered by name. The
 * constructor fills the menu bar and the tool bar from one table, and a chosen item then goes
 * through Dispatch(). UpdateMenus() checks the needs of the items with IsMet(), once at the start
 * and again whenever the active animation window changes.
 */
#include "animator/main_window.h"

#include "animator/commands.h"
#include "ui/menu_table.h"
#include "ui/status_bar.h"

#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMenuBar>
#include <QToolBar>

namespace kvatmake
{
TForm1::TForm1() : Area(new QMdiArea(this)), qzStb(new TqzStatusBar(this, {200, 180, 50}))
{
    setObjectName("Form1");
    setWindowTitle("Korvane动画制作 7.8 简化版 （Korvane图像处理系统 附赠软件）");
    resize(1056, 590);
    setCentralWidget(Area);
    setStatusBar(qzStb);
    SetStatus(0, "就绪");

    const auto known = [](const QString& handler) { return TCommands::Find(handler) != nullptr; };
    const auto run = [this](QAction& item) { Dispatch(*this, item); };
    menus = std::make_unique<TMenuTable>(*this, ":/animator/menus.tsv", known, run);
    menus->Fill(*menuBar(), "MainMenu1");
    auto* tools = addToolBar("工具栏");
    tools->setObjectName("ToolBar1");
    tools->setMovable(false);
    menus->Fill(*tools, "ToolBar1");
    // Connected after menus is made, because UpdateMenus() uses it. Qt also sends this signal when
    // no window is active any more.
    connect(Area, &QMdiArea::subWindowActivated, this, &TForm1::UpdateMenus);
    UpdateMenus();
}

// Defined here because the unique_ptr needs the complete TMenuTable to delete it.
TForm1::~TForm1() = default;

QAction* TForm1::Item(const QString& name) const
{
    return menus->Item(name);
}

void TForm1::UpdateMenus()
{
    menus->Update([this](const QString& need) { return IsMet(*this, need); });
}

void TForm1::SetStatus(int panel, const QString& text)
{
    qzStb->SetText(panel, text);
}

void TForm1::ShowActivity(const QString& text)
{
    SetStatus(0, text);
    qzStb->repaint();
}

void TForm1::ShowReady()
{
    SetStatus(0, "就绪");
}

static void C2Click(TForm1& main)
{
    main.close();
}
static const TCommands commands{{"C2Click", C2Click}};
}
