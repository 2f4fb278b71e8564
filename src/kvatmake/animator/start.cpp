#include "animator/start.h"

#include "animator/commands.h"
#include "animator/file_commands.h"
#include "animator/round_trip.h"
#include "link/exchange.h"
#include "link/link.h"
#include "ui/application.h"
#include "ui/start_page.h"
#include "ui/window_manager.h"

#include <QMdiArea>
#include <QTimer>

namespace kvatmake
{
static void AddStartPage(TForm1& main)
{
    const auto Link = [&main](const char* address, const char* item) {
        return TStartPage::TCommandLink{address, [&main, item] { main.Item(item)->trigger(); }};
    };
    auto* const page = new TStartPage(
        main.Area->viewport(),
        {Link("kvimage:open", "O1"), Link("kvimage:new", "N1"), Link("kvimage:scrshot", "ToolButton26"),
         Link("kvimage:mulpic", "PicturesToAnimationClick"), Link("kvimage:video", "ToolButton30"),
         Link("kvimage:phone", "ToolButton27")});
    QObject::connect(page, &TStartPage::FileChosen, &main,
                     [&main](const QString& path) { LoadFileName(main, path); });
    QObject::connect(&main, &TForm1::DocumentsChanged, page,
                     [&main, page] { page->setVisible(main.Documents().empty()); });
    page->Load({"tip-kvatmake.html", "tip.html"}, "/kvimage/tips/tip1.html");
}

// Message 100 comes from another copy of this program that wants to send a frame to the editor.
// Message 101 asks with 1 whether there is a mailbox, and with 2 and 3 to open the GIF file that it names. No
// document opens under a dialog, which works on the active one.
static int OnCustomMessage(TForm1& main, int wParam, int lParam, const QString& mailbox)
{
    if (wParam == 100 && lParam == 200)
        return main.RoundTrip->Recall() ? MessageDone : 0;
    if (wParam != 101 || lParam < 1 || lParam > 3 || QApplication::activeModalWidget())
        return 0;
    if (lParam > 1 && !LoadFileName(main, mailbox))
        return 0;
    if (lParam == 3)
        main.ActiveDocument()->SetUnnamed(QFileInfo(main.ActiveDocument()->Caption()).fileName());
    return MessageDone;
}

// At a logout the editor may be asking about the frame that it holds. What it saves comes back later.
bool HasUnsavedWork(TForm1& main)
{
    return !main.RoundTrip->Recall() || std::ranges::any_of(main.Documents(), &TForm2::docchanged);
}

int RunAnimator(int argc, char** argv)
{
    TApplication application(argc, argv, "Korvane动画制作 简化版", "kvatmake");
    SnapshotPath(); // clears what a killed program has left
    TForm1 main;
    AddStartPage(main);
    TLink link(
        {"TForm1", main.windowTitle(), {}},
        {.OnCustomMessage = [&](int wParam,
                                int lParam) { return OnCustomMessage(main, wParam, lParam, link.Mailbox); },
         .OnMacro = {},
         .OnActivate = [&] { ComeToFront(main); }});
    CloseAtLogout(main, [&] { return HasUnsavedWork(main); });
    ShowMaximized(main);
    // A new document takes its size from the main window, which the window manager has yet to maximise.
    QTimer::singleShot(100, &main, [&] { OpenCommandLine(main, application.arguments().value(1)); });
    return application.exec();
}
}
