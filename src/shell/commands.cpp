#include "shell/commands.h"

#include "docwindow/document_window.h"
#include "shell/main_window.h"
#include "shell/tips.h"
#include "ui/menu_table.h"

#include <QGuiApplication>
#include <QMenu>
#include <QScopedValueRollback>

#include <map>

namespace kvimage
{
const THandler* FindCommand(const QString& name)
{
    return TCommands::Find(name);
}

bool IsMet(TForm1& main, const QString& need)
{
    const auto* met = TNeeds::Find(need);
    return met && (*met)(main);
}

// Filled before main() runs.
static auto& StartSteps()
{
    static std::multimap<int, std::pair<QString, THandler>> steps;
    return steps;
}

TStartStep::TStartStep(int order, const char* text, THandler load)
{
    StartSteps().insert({order, {QString::fromUtf8(text), std::move(load)}});
}

void RunStartSteps(TForm1& main, const std::function<void(const QString&)>& show)
{
    for (const auto& [order, step] : StartSteps()) {
        show(step.first);
        try {
            step.second(main);
        } catch (const std::exception& error) {
            qWarning("%s %s", qPrintable(step.first), error.what()); // the editor works without it
        }
    }
}

static QAction* sender = nullptr;

QAction* CommandSender()
{
    return sender;
}

void RunHandler(TForm1& main, QAction& item)
{
    const THandler* handler = FindCommand(TMenuTable::Handler(item));
    if (!handler)
        return;
    const QScopedValueRollback running(sender, &item);
    if (item.menu()) { // it opens, and its handler has the last word on its items
        main.UpdateMenus();
        (*handler)(main);
        return;
    }
    ShowMenuTip(main, item);
    (*handler)(main);
    main.UpdateMenus();
}

TWorking::TWorking(TForm1& main, const QString& status) : main(main)
{
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    main.ShowActivity(status);
}

TWorking::~TWorking()
{
    main.ShowProgress(0, 0);
    main.SetStatus(0, QStringLiteral("就绪"));
    QGuiApplication::restoreOverrideCursor();
}

bool RunCommand(TForm1& main, const TCommandRun& run, const std::function<bool(TForm2&)>& work)
{
    main.BeforeCommand();
    TForm2* const document = main.ActiveDocument();
    if (!document)
        return false;
    const TWorking working(main, run.Status);
    if (run.Record)
        run.Record(*document);
    if (!work(*document))
        return false;
    document->docchanged = true;
    if (run.Refresh)
        document->UpdateLayerChange(document->qzImg->CurrID);
    main.RefHistoryEnabled();
    return true;
}
}
