/*
 * Builds the start page and ties it to the main window: each link address is paired with the
 * handler of a menu item, chosen files go to OpenFile, and page titles are read for update
 * notices. Titles are heard only after the window has emitted Opened, starting with the one
 * already loaded.
 */
#include "shell/start_page.h"

#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/balloon_tip.h"
#include "ui/message.h"
#include "ui/start_page.h"

#include <QRegularExpression>
#include <QTimer>
#include <QToolBar>

namespace kvimage
{
static void WebTitleChange(TForm1& main, const QString& title)
{
    // Without newver[...] in the title the capture is empty, the caption counts as starting with
    // it, and no balloon appears.
    const QString newest = QRegularExpression(R"(newver\[([^\]]*)\])").match(title).captured(1);
    if (!QString(EditorCaption).section(' ', 1).startsWith(newest))
        ShowBalloonTip(main.findChild<QToolBar*>("ToolBar1")->widgetForAction(main.Item("ToolButton19")),
                       "提示信息", "软件现在最新版本是 " + newest + " 点击“在线升级”可以进行升级。");
    // close() comes before the item runs, so a refused close also cancels the update.
    if (title.contains(QRegularExpression(R"(\bupt\b)")) &&
        Confirms(&main, "软件需要升级。是否现在退出软件并进行在线升级？") && main.close())
        main.RunItem("N235");
}

QWidget* MakeStartPage(QWidget* parent, TForm1& main)
{
    // Not by RunItem: the user may have hidden a tool button, which disables it.
    const auto Link = [&main](const char* address, const char* name, bool anywhere = true) {
        TStartPage::TCommandLink link{address, {}, anywhere};
        // An item whose handler FindCommand does not know leaves Run empty.
        if (QAction* item = main.Item(name); FindCommand(TMenuTable::Handler(*item)))
            link.Run = [&main, item] { RunHandler(main, *item); };
        return link;
    };
    auto* page =
        new TStartPage(parent, {Link("kvimage:update", "N235", false), Link("kvalbum:quickhelp", "N417"),
                                Link("kvimage:open", "O1"), Link("kvimage:new", "N1"),
                                Link("kvimage:templet", "M2"), Link("kvimage:scrshot", "N140"),
                                Link("kvimage:animation", "N247"), Link("kvimage:phone", "ToolButton5")});
    QObject::connect(page, &TStartPage::FileChosen, &main, &TForm1::OpenFile);
    const auto hear = [&main](const QString& title) {
        // The delay lets the page's signal return first, since the question in WebTitleChange may
        // close the window.
        QTimer::singleShot(1, &main, [&main, title] { WebTitleChange(main, title); });
    };
    // The shipped page is loaded before the window is visible.
    QObject::connect(&main, &TForm1::Opened, page, [page, hear] {
        hear(page->documentTitle());
        QObject::connect(page, &TStartPage::Titled, page, hear);
    });
    page->Load({"tip.html"}, "/kvimage/tips/tip7.html");
    return page;
}
}
