#pragma once
// Finds what a user can see in the main window of either program but can never click, and what a menu shows
// twice.

#include "support/test_data.h"

#include <QAbstractButton>
#include <QMenu>
#include <QSet>
#include <QTabBar>
#include <QToolBar>

template <class TMain> class TGreyItems
{
public:
    // Makes every pop-up menu of the program's table.
    TGreyItems(TMain& main, const QString& table) : main(main)
    {
        for (const QString& line : LinesOf(table).mid(1))
            if (const QString menu = line.section('\t', 0, 0); menu != "ToolBar1" && menu != "MainMenu1")
                menus.insert(main.PopupMenu(menu));
    }

    // Opens each menu and notes what is enabled in the present state.
    void Look()
    {
        main.UpdateMenus();
        for (QMenu* menu : menus) {
            emit menu->aboutToShow();
            if (menu->menuAction()->isVisible())
                Look(*menu);
            CompareCaptions(*menu);
        }
        for (const QToolBar* bar : main.template findChildren<QToolBar*>())
            Look(*bar);
        for (const QAbstractButton* button : main.template findChildren<QAbstractButton*>())
            if (!button->isHidden() && !qobject_cast<QTabBar*>(button->parent()))
                enabled[button->objectName() + ' ' + button->text() + button->toolTip()] |=
                    button->isEnabled();
    }

    // What was grey at every look.
    QStringList Names() const { return enabled.keys(false); }
    int Seen() const { return int(enabled.size()); }
    const QStringList& Twins() const { return twins; }

private:
    // Some captions change with the state.
    static QString NameOf(const QAction& item)
    {
        return item.objectName().isEmpty() ? item.text() : item.objectName();
    }
    void Look(const QWidget& list)
    {
        for (const QAction* item : list.actions())
            if (item->isVisible() && !item->isSeparator())
                enabled[list.objectName() + ' ' + NameOf(*item)] |= item->isEnabled();
    }

    void CompareCaptions(const QMenu& menu)
    {
        QSet<QString> captions;
        for (const QAction* item : menu.actions()) {
            if (!item->isVisible() || item->isSeparator())
                continue;
            if (captions.contains(item->text()))
                twins << menu.objectName() + ' ' + item->text();
            captions.insert(item->text());
        }
    }

    TMain& main;
    QStringList twins;
    QSet<QMenu*> menus;
    QMap<QString, bool> enabled;
};
