/*
 * Finds and runs the handlers of menu items, runs the start-up steps, and wraps changes of a
 * document in a transaction. RunCommand fetches the document, lets the work change it, commits,
 * and passes the kinds of change to ShowChanges, which refreshes only what they touch.
 */
#include "shell/commands.h"

#include "docwindow/document_window.h"
#include "docwindow/transaction.h"
#include "layerstyle/layer_style.h"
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
    // A static inside the function exists at its first use, whichever file's TStartStep is
    // constructed first. A multimap lets steps share a number.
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
    const TForm2* const document = main.ActiveDocument();
    if (document && document->qzImg->Layers[LayerID].IsAdjustment()) {
        ShowError(&main, "当前图层是“调整图层”，不能对它进行效果处理。\r\n\r\n"
                         "您可以在右下角的图层控制面板中，双击调整图层，修改调整设置。");
        return false;
    }
    // Without a document the result is false and no message appears.
    return document;
}

void ShowChanges(TForm2& document, unsigned changes)
{
    TForm1& main = document.Main;
    TqzImageVcl& img = *document.qzImg;
    // The effects are rebuilt before the composing below, which would otherwise show the old ones.
    if (changes & chPixels)
        RefLayerStyle(img, img.CurrID);
    // The palette comes first: it must not keep rows of deleted layers when composing runs out of memory.
    if (changes & (chStack | chCanvas))
        main.UpdateLayerList();
    else if (changes & chPixels)
        main.updateLayerZoom(img.CurrID);
    // This branch composes by itself, so a canvas change skips RefreshAll even when other bits are
    // set.
    if (changes & chCanvas) {
        main.SetStatus(1, QStringLiteral("图像尺寸: %1×%2 像素").arg(img.PicWidth).arg(img.PicHeight));
        img.UpdateShowBmp();
        document.FormResize();
        main.UpdateZoomBmp();
    } else if (changes & (chPixels | chStack | chStyles)) {
        document.RefreshAll();
    }
    if (changes & (chSelection | chCanvas))
        document.SelectionChanged();
    if (changes & ~chSelection) {
        main.updateLayerMarkZoom(img.CurrID);
        main.updateLayerInfo(img.CurrID);
    }
}

TForm2* CommandDocument(TForm1& main)
{
    main.BeforeCommand();
    return main.ActiveDocument();
}

bool RunCommand(TForm1& main, const TCommandRun& run, const std::function<bool(TForm2&)>& work)
{
    TForm2* const document = CommandDocument(main);
    if (!document)
        return false;
    bool done = false;
    QString message;
    try {
        const TWorking working(main, run.Status);
        // Leaving the block without Commit undoes the recorded steps.
        TTransaction transaction(*document);
        if (!work(*document))
            throw TCommandFailed{run.Failure};
        transaction.Commit();
        // Set before the refresh: if that runs out of memory, the message appears but the change
        // stays and the result is true.
        done = true;
        // A change of the selection alone does not mark the document as changed.
        document->docchanged |= bool(run.Changes & ~chSelection);
        ShowChanges(*document, run.Changes);
    } catch (const TCommandFailed& failure) {
        message = failure.Message;
    } catch (const std::bad_alloc&) {
        message = "内存不足";
    }
    // Shown after the try block, when the undoing and the busy state are over.
    if (!message.isEmpty())
        ShowError(&main, message);
    return done;
}
}
