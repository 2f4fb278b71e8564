#pragma once
// Menus and tool bars from a table, one row for each item:
//     menu  name  caption  shortcut  handler  icon  state
// Words of the state: submenu, hidden, check, checked, radio (radio=2 for a group of its own, with "optional"
// when a second click unchecks), tag=5 and, for a tool button, menu=NAME for its drop-down. Every other word
// is a need, such as document or selection.

#include <QAction>
#include <QHash>
#include <QPointer>
#include <QStringList>

#include <functional>
#include <vector>

class QMenu;
class QMenuBar;
class QToolBar;

class TMenuTable
{
public:
    // `known` tells whether a handler exists. `run` runs a clicked item, which has changed its check mark.
    TMenuTable(QWidget& owner, const QString& file, std::function<bool(const QString& handler)> known,
               std::function<void(QAction& item)> run);

    void Fill(QMenuBar& bar, const QString& menu);
    void Fill(QToolBar& bar, const QString& menu);

    // A menu of the table; a pop-up is made at its first use.
    QMenu* Menu(const QString& name);
    // By its name, or by its handler when it has none.
    QAction* Item(const QString& name) const;
    // An item made at run time, before another one or at the end.
    QAction* Add(QMenu& menu, const QString& caption, const QString& handler, int tag = 0,
                 QAction* before = nullptr);

    // Enables the items that have a handler and whose needs are all met.
    void Update(const std::function<bool(const QString& need)>& met);

    static QString Handler(const QAction& item);
    // The caption with its accelerator mark. A tool button has the caption of its command in the menus.
    static QString Caption(const QAction& item);

private:
    struct TRow
    {
        QString Menu, Name, Caption, Shortcut, Handler, Icon;
        QStringList State;
    };
    struct TItem
    {
        QPointer<QAction> Action;
        QStringList Needs; // its own and those of the menus around it
    };

    QAction* MakeItem(const TRow& row, const QStringList& needs);
    template <class T> void FillRows(T& target, const QString& menu, const QStringList& needs);
    std::vector<TRow> RowsOf(const QString& menu) const;

    QWidget& owner;
    std::function<bool(const QString&)> known;
    std::function<void(QAction&)> run;
    std::vector<TRow> rows;
    std::vector<TItem> items;
    QHash<QString, QMenu*> menus;
    QHash<QString, QAction*> byname;
    QStringList shortcuts; // in use: each runs the first item that has it, further items only show it
};
