#include "ui/menu_table.h"

#include <gmock/gmock.h>

#include <QMenu>
#include <QMenuBar>
#include <QTemporaryFile>
#include <QWidget>

TEST(MenuTable, EnablesWhatHasAHandlerAndAllItNeeds)
{
    QTemporaryFile table;
    ASSERT_TRUE(table.open());
    table.write("menu\tname\tcaption\tshortcut\thandler\ticon\tstate\n"
                "Main\tEdit\t&Edit\t\t\t\tdocument submenu\n"
                "Edit\tCut\tCu&t\tCtrl+X\tCutClick\t\tselection\n"
                "Edit\tPaste\tPaste\tCtrl+V\tPasteClick\t\t\n"
                "Edit\t\t-\t\t\t\t\n"
                "Edit\tMode0\tFirst\t\tModeClick\t\tradio checked tag=0\n"
                "Edit\tMode1\tSecond\t\tModeClick\t\tradio tag=1\n"
                "Edit\tLost\tLost\t\tNobodyClick\t\t\n"
                "Popup\t\tCut again\tCtrl+X\tCutClick\t\t\n");
    table.close();

    QWidget owner;
    QMenuBar bar;
    QStringList run;
    TMenuTable menus(
        owner, table.fileName(), [](const QString& handler) { return handler != "NobodyClick"; },
        [&](QAction& item) { run += TMenuTable::Handler(item) + item.property("Tag").toString(); });
    menus.Fill(bar, "Main");

    const auto Enabled = [&](const QStringList& met) {
        menus.Update([&](const QString& need) { return met.contains(need); });
        QStringList names;
        for (const char* name : {"Edit", "Cut", "Paste", "Lost"})
            if (menus.Item(name)->isEnabled())
                names += name;
        return names.join(' ');
    };
    EXPECT_EQ(Enabled({}), "");
    EXPECT_EQ(Enabled({"document"}), "Edit Paste");
    EXPECT_EQ(Enabled({"selection"}), ""); // the menu around it counts
    EXPECT_EQ(Enabled({"document", "selection"}), "Edit Cut Paste");

    menus.Item("Mode1")->trigger();
    EXPECT_FALSE(menus.Item("Mode0")->isChecked());
    EXPECT_EQ(run, QStringList("ModeClick1"));

    // A shortcut belongs to one item; others only show it.
    QAction* again = menus.Menu("Popup")->actions().value(0);
    EXPECT_TRUE(again->shortcut().isEmpty());
    EXPECT_TRUE(again->text().endsWith("\tCtrl+X"));
    EXPECT_EQ(menus.Item("Cut")->shortcut(), QKeySequence("Ctrl+X"));

    delete menus.Add(*menus.Menu("Popup"), "Recent", "PasteClick", 7);
    Enabled({}); // does not touch the deleted item
}
