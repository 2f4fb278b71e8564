#pragma once
// The menu items that change a picture. Tests run each of them, so a new command is covered without a line.

#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/menu_table.h"

#include <QMenu>

inline QList<QAction*> ItemsOf(const QMenu& menu)
{
    QList<QAction*> items;
    for (QAction* item : menu.actions())
        items += item->menu() ? ItemsOf(*item->menu()) : QList{item};
    return items;
}

inline QList<QAction*> PictureItems(const kvimage::TForm1& main)
{
    QList<QAction*> items;
    for (const char* menu : {"mnuEdit", "mnuImg", "L3", "mnuSel", "N29", "mnuEff"})
        items += ItemsOf(*main.PopupMenu(menu));
    items.removeIf([](const QAction* item) {
        const QStringList elsewhere{"U1", "R1", "N8"}; // undo, redo, and what makes another document
        return !kvimage::FindCommand(TMenuTable::Handler(*item)) || elsewhere.contains(item->objectName());
    });
    return items;
}
