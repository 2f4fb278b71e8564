/*
 * Records undo steps for a document window, takes back commands that did not complete, and carries
 * out undo and redo. The recorders pass through the Record templates, which hand the step to the
 * document's history, mark the document changed and refresh the undo commands. TTransaction
 * brackets a command: unless Commit is reached, its destructor rolls back the steps recorded since
 * it opened and repaints what they touched. Undo and redo share Restore, which lets the history
 * step back or forward and then redraws according to the kind of step.
 */
#include "docwindow/history.h"
#include "docwindow/state.h"
#include "docwindow/transaction.h"
#include "layerstyle/layer_style.h"
#include "model/selection.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/toolbox.h"
#include "ui/message.h"
#include "ui/status_bar.h"

#include <bitset>
#include <span>

namespace kvimage
{
TDocHistory& TForm2::History() const
{
    return *state->history;
}

// Warns once when an undo step could not be written, and again only after another one could. The message
// waits for the end of the command. It also ends a drag, since the message box takes the mouse.
static void WarnOfLostStep(TForm2& document)
{
    // Record calls this right after adding, so HistoryCurID is the index of the new step.
    const TDocHistoryItem& step = document.History().HistoryList[document.History().HistoryCurID];
    // A step that is not lost and has no file tells nothing about the disk, so the flag stays as
    // it was.
    if (!step.lost && step.file.Path().isEmpty())
        return;
    // The exchange stores the new state and yields the old one, so only a change from false to
    // true warns. For steps that were kept, lost, lost, kept, lost, the message appears at the
    // second and the fifth. With the document as its context, the timer drops the call if the
    // window is destroyed first.
    if (!std::exchange(document.state->losingsteps, step.lost) && step.lost)
        QTimer::singleShot(0, &document, [&document] {
            document.FinishTool();
            ShowMessage(&document, "无法保存操作记录，请检查磁盘空间。", QMessageBox::Warning);
        });
}

// Records a step, then restores the status text of the command that records it.
template <class... P, class... A>
static void Record(TForm2& document, void (TDocHistory::*add)(P...), const A&... step)
{
    const QString before = static_cast<TqzStatusBar*>(document.Main.statusBar())->Text(0);
    document.Main.ShowActivity("正在创建操作记录...");
    (document.History().*add)(step...);
    document.Main.SetStatus(0, before);
    WarnOfLostStep(document);
    // Set even when the step was lost, since the command goes on to change the document either
    // way. If adding the step throws, this line is not reached and both flags keep their values.
    document.docchanged = document.state->recorded = true;
    document.Main.RefHistoryEnabled();
}

// For steps that a kind and a list of layers describe in full. The default empty list serves steps
// that name no layer, such as those of the selection or the canvas. Recorders that need other
// arguments pass a method of TDocHistory to the template above.
static void Record(TForm2& document, TDocHistoryKind kind, const QString& name,
                   const std::vector<int>& layers = {})
{
    Record(document, &TDocHistory::Add, kind, name, layers);
}

void TForm2::AddLayerStyleChangeHistory(const QString& nName, int nLayerID)
{
    Record(*this, hkStyle, nName, {nLayerID});
}
void TForm2::AddMulLayerStyleChangeHistory(const QString& nName, const std::vector<int>& nLayerIDS)
{
    Record(*this, hkStyles, nName, nLayerIDS);
}
void TForm2::AddLayerGroupDataChangeHistory(const QString& nName, const std::vector<int>& nLayerIDS)
{
    Record(*this, hkGroupLayers, nName, nLayerIDS);
}
void TForm2::AddLayerTypeChangeHistory(const QString& nName, int nLayerID)
{
    Record(*this, hkType, nName, {nLayerID});
}
void TForm2::AddLayerNameChangeHistory(const QString& nName, int nLayerID)
{
    Record(*this, hkName, nName, {nLayerID});
}
void TForm2::AddLayerAcModeChangeHistory(const QString& nName, int nLayerID)
{
    Record(*this, hkBlendMode, nName, {nLayerID});
}
void TForm2::AddLayerTMChangeHistory(const QString& nName, int nLayerID)
{
    Record(*this, hkOpacity, nName, {nLayerID});
}
void TForm2::AddLayerAddMaskHistory(const QString& nName, int nLayerID)
{
    Record(*this, hkAddMask, nName, {nLayerID});
}
void TForm2::AddFileChangeHistory(const QString& nName)
{
    Record(*this, hkDocument, nName);
}
void TForm2::AddLayerAddHistory(const QString& nName, int nLayerID)
{
    Record(*this, hkAdd, nName, {nLayerID});
}
void TForm2::AddLayerDelHistory(const QString& nName, int nLayerID)
{
    Record(*this, hkDelete, nName, {nLayerID});
}
void TForm2::AddLayerAddMulHistory(const QString& nName, const std::vector<int>& nLayerIDS)
{
    Record(*this, hkAddSeveral, nName, nLayerIDS);
}
void TForm2::AddLayerDelMulHistory(const QString& nName, const std::vector<int>& nLayerIDS)
{
    Record(*this, hkDeleteSeveral, nName, nLayerIDS);
}
void TForm2::AddSelRgnChangeHistory(const QString& nName)
{
    Record(*this, hkSelection, nName);
}
void TForm2::AddCanvasChangeHistory(const QString& nName)
{
    Record(*this, hkCanvas, nName);
}

// Without UseMark on the layer no step is recorded, and docchanged keeps its value.
void TForm2::AddLayerDelMaskHistory(const QString& nName, int nLayerID)
{
    if (qzImg->Layers[nLayerID].UseMark)
        Record(*this, hkDeleteMask, nName, {nLayerID});
}
void TForm2::AddLayerChangeHistory(const QString& name, int layer, unsigned parts, const QRegion& area)
{
    Record(*this, &TDocHistory::AddLayerChangeHistory, name, layer, parts, area);
}
void TForm2::AddLayerMaskChangeHistory(const QString& name, int layer, const QRegion& area)
{
    Record(*this, &TDocHistory::AddLayerMaskChangeHistory, name, layer, area);
}
void TForm2::AddLayerMoveHistory(const QString& nName, int nLayerID, bool UseGroup)
{
    Record(*this, &TDocHistory::AddLayerMoveHistory, nName, nLayerID, UseGroup);
}
void TForm2::AddLayerGroupMoveHistory(const QString& nName, const std::vector<int>& nLayerIDS)
{
    Record(*this, &TDocHistory::AddMove, hkGroupMove, nName, nLayerIDS);
}
void TForm2::AddSelrgnMoveHistory(const QString& nName)
{
    // The empty vector is spelled out because the parameter pack of Record cannot deduce a type
    // from bare braces.
    Record(*this, &TDocHistory::AddMove, hkSelectionMove, nName, std::vector<int>());
}
void TForm2::AddLayerSwapHistory(const QString& nName, int nLayerID1, int nLayerID2, int nCurrID)
{
    Record(*this, &TDocHistory::AddLayerSwapHistory, nName, nLayerID1, nLayerID2, nCurrID);
}

// A step that kept nothing but the place leaves the effects valid, so they are not rebuilt.
// Otherwise the effects must be renewed first, because LayersMoved composes the picture from them.
static void ShowLayers(TForm2& document, const TDocHistoryItem& step)
{
    if (step.parts != lpPlace)
        for (const int layer : step.layers)
            RefLayerStyle(*document.qzImg, layer);
    document.LayersMoved(step.layers);
}

static void ShowStep(TForm2& document, const TDocHistoryItem& step)
{
    if (step.kind == hkDocument) {
        document.ShowGuideItems();
        if (document.qzImg->BackType != 0)
            document.Main.Tools().SetBackColor(document.qzImg->backColor);
    }
    // ShowLayers is reached only by steps that kept parts of layers. Names, canvas steps and steps
    // without parts get one canvas change instead.
    if (step.OfSelection())
        document.SelectionChanged();
    else if (step.parts == 0 || step.kind == hkName || step.kind == hkCanvas)
        ShowChanges(document, chCanvas);
    else
        ShowLayers(document, step);
}

// Notes docchanged as it stood before the command, so that a rollback can put it back.
TTransaction::TTransaction(TForm2& document)
    : document(document), changed(document.docchanged), open(document.History().Begin())
{
}

void TTransaction::Commit()
{
    document.History().SettleTexts(*open);
    document.History().Commit(*open);
    // Clearing this last tells the destructor that nothing is left to take back. If settling or
    // committing throws, it is still set and the steps are rolled back.
    open.reset();
    document.Main.RefHistoryEnabled();
}

TTransaction::~TTransaction()
{
    if (!open)
        return;
    TDocHistory& history = document.History();
    TqzImageVcl& img = *document.qzImg;
    // The mark is the index that the first step of this command would get. If it is 5, a current
    // index of 5 or more means that something was recorded; at 4 nothing was, and no repaint is
    // needed.
    const bool recorded = history.HistoryCurID >= open->steps;
    // Gathered before RollBack, while the steps can still be read. One bit per layer means that
    // steps on layers 2, 2 and 5 lead to one repaint each of 2 and 5.
    std::bitset<MaxLayers> repainted;
    for (const TDocHistoryItem& step : std::span(history.HistoryList).subspan(open->steps))
        for (const int layer : step.layers)
            if (step.parts & (lpColors | lpAlpha | lpMask) && step.kind != hkCanvas)
                repainted[layer] = true;
    // RollBack stands left of the operator, so it runs whatever the old flag was. When it
    // succeeds, the old flag returns; when it fails, the document counts as changed.
    document.docchanged = !history.RollBack(*open) || changed;
    if (recorded)
        Attempt([&] {
            // Runs to the layer count after the rollback, since a marked layer that the command
            // had added may be gone by now.
            for (int i = 0; i < img.LayerCount; ++i)
                if (repainted[i])
                    RefLayerStyle(img, i);
            ShowChanges(document, chCanvas);
            return true;
        });
    document.Main.RefHistoryEnabled();
}

// Runs undo or redo, and shows what it has changed.
static void Restore(TForm2& document, const TDocHistoryItem* (TDocHistory::*way)())
{
    // Declared outside the lambda because the messages below depend on it. It stays null when the
    // history could not deliver the step, and docchanged is then left alone.
    const TDocHistoryItem* step = nullptr;
    const bool fits = Attempt([&] {
        // Lives only as long as the lambda, so the activity ends before a message box opens.
        const TWorking working(document.Main, "正在恢复操作记录...");
        if ((step = (document.History().*way)())) {
            document.docchanged = true;
            ShowStep(document, *step);
        }
        return true;
    });
    document.Main.RefHistoryEnabled();
    const TSelRgn& selection = document.qzImg->SelRgn;
    // Tested first: an attempt that broke off may also have left the step null, which would
    // otherwise be reported as an unreadable file.
    if (!fits)
        ShowError(&document, "内存不足");
    else if (!step)
        ShowError(&document, "载入记录文件失败！");
    else if (step->kind == hkSelection && selection.nSeled && !HasOutline(selection))
        ShowMessage(&document, "提示：任何像素都不大于50%选择，选区边将不可见（但此时选区是存在的）。",
                    QMessageBox::Warning);
}

void TForm2::UnDoHistory()
{
    if (History().CanUnDo())
        Restore(*this, &TDocHistory::UnDo);
}

void TForm2::ReDoHistory()
{
    if (History().CanReDo())
        Restore(*this, &TDocHistory::ReDo);
}

// Edit > Undo. An open outline is what the user takes back first.
static void ToolButton12Click(TForm1& main)
{
    if (TForm2* document = main.ActiveDocument()) {
        // False means that an unfinished drag or outline was dropped, and that was the undo. Going
        // on would take back an older step as well.
        const bool finished = document->FinishTool();
        document->clearmvsh();
        if (finished)
            document->UnDoHistory();
    }
}

// Edit > Redo
static void ToolButton13Click(TForm1& main)
{
    if (TForm2* document = main.ActiveDocument()) {
        // This may alter the history, so ReDoHistory asks CanReDo again afterwards.
        document->FinishTool();
        document->clearmvsh();
        document->ReDoHistory();
    }
}

static const TCommands commands{{"ToolButton12Click", ToolButton12Click},
                                {"ToolButton13Click", ToolButton13Click}};

static bool CanUnDo(TForm1& main)
{
    const TForm2* const document = main.ActiveDocument();
    // Busy counts even with an empty history, because Undo then drops the open drag or outline.
    return document && (document->History().CanUnDo() || document->Busy());
}

static bool CanReDo(TForm1& main)
{
    const TForm2* const document = main.ActiveDocument();
    return document && document->History().CanReDo();
}

static const TNeeds needs{{"undo", CanUnDo}, {"redo", CanReDo}};
}
