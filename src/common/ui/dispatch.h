#pragma once
// How the main window of either program runs the command of a menu item. TMain has UpdateMenus(),
// ShowActivity(text) and ShowReady().

#include "ui/menu_table.h"
#include "ui/message.h"
#include "ui/registry.h"

#include <QGuiApplication>
#include <QScopedValueRollback>

inline QAction* RunningItem = nullptr;

// The menu item or tool button whose handler is running: its objectName, caption, Tag (property "Tag") and
// check, which has already changed. Null outside a command.
inline QAction* CommandSender()
{
    return RunningItem;
}

// Runs the item's handler. A submenu's handler runs when it opens, after UpdateMenus, so it can override it.
template <class TMain> void Dispatch(TMain& main, QAction& item)
{
    const auto* handler = TRegistry<TMain, void>::Find(TMenuTable::Handler(item));
    if (!handler)
        return;
    const QScopedValueRollback running(RunningItem, &item);
    const bool submenu = item.menu();
    if (submenu)
        main.UpdateMenus();
    try {
        (*handler)(main);
    } catch (const std::bad_alloc&) { // Qt's menus do not clean up when an exception passes
        ShowMessage(&main, "内存不足，操作没有完成。", QMessageBox::Warning);
    }
    if (!submenu)
        main.UpdateMenus();
}

// A need is a word in the last column of menus.tsv; one that nobody has registered is not met.
template <class TMain> bool IsMet(TMain& main, const QString& need)
{
    const auto* met = TRegistry<TMain, bool>::Find(need);
    return met && (*met)(main);
}

// Shows the busy cursor for as long as it lives.
class TBusyCursor
{
public:
    TBusyCursor() { QGuiApplication::setOverrideCursor(Qt::WaitCursor); }
    ~TBusyCursor() { QGuiApplication::restoreOverrideCursor(); }
    Q_DISABLE_COPY_MOVE(TBusyCursor)
};

// Shows the busy cursor and a status text for as long as it lives.
template <class TMain> class TWorking : TBusyCursor
{
public:
    TWorking(TMain& main, const QString& status) : main(main) { main.ShowActivity(status); }
    ~TWorking() { main.ShowReady(); }

private:
    TMain& main;
};
