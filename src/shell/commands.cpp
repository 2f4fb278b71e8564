/*
 * Keeps the registry of start steps and wraps the running of menu commands. Static objects fill
 * the registry, and RunStartSteps later goes through it in order. RunHandler shows a help tip
 * before it dispatches, while RunCommand puts undo, busy state and refresh around the work on the
 * active document.
 */
#include "shell/commands.h"

#include "docwindow/document_window.h"
#include "shell/main_window.h"
#include "shell/tips.h"
#include "ui/message.h"

#include <map>

namespace kvimage
{
const THandler* FindCommand(const QString& name)
{
    return TCommands::Find(name);
}

// Filled before main() runs.
static auto& StartSteps()
{
    // Made on first use, so it exists whichever file registers first. Equal numbers may repeat and
    // keep their order of insertion.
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

void RunHandler(TForm1& main, QAction& item)
{
    if (!item.menu() && FindCommand(TMenuTable::Handler(item)))
        ShowMenuTip(main, item);
    Dispatch(main, item);
}

bool CanSetLayerEff(TForm1& main, int LayerID)
{
    // LayerID must be a valid index. Without a document the answer is false and no message
    // appears.
    const TForm2* const document = main.ActiveDocument();
    if (document && document->qzImg->Layers[LayerID].IsAdjustment()) {
        ShowMessage(&main,
                    "当前图层是“调整图层”，不能对它进行效果处理。\r\n\r\n"
                    "您可以在右下角的图层控制面板中，双击调整图层，修改调整设置。",
                    QMessageBox::Critical);
        return false;
    }
    return document;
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
    // A false answer leaves the document unmarked and unrefreshed, though Record has already run.
    if (!work(*document))
        return false;
    document->docchanged = true;
    if (run.Refresh)
        document->UpdateLayerChange(document->qzImg->CurrID);
    main.RefHistoryEnabled();
    return true;
}
}
