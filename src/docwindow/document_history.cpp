/*
 * Passes the changes of a document to its TDocHistory and steps back and forth through them. The
 * methods that add a step go through Record, which stores it under a status text, marks the
 * document as changed and calls RefHistoryEnabled. Undo and redo go through Restore, which applies
 * a step and then refreshes as much as its kind and parts call for. The tables at the end tie both
 * to command names and to the conditions for having a step.
 */
#include "docwindow/history.h"
#include "docwindow/state.h"
#include "model/selection.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/message.h"
#include "ui/status_bar.h"

namespace kvimage
{
TDocHistory& TForm2::History() const
{
    return *state->history;
}

// Shows a text in the first status panel at once, without letting any event through.
template <class F> static auto WithStatus(TForm2& document, const QString& text, F&& work)
{
    auto& bar = static_cast<TqzStatusBar&>(*document.Main.statusBar());
    // A copy of the text, put back by the guard on every way out, also when the work throws.
    const QString before = bar.Text(0);
    const auto back = qScopeGuard([&] { bar.SetText(0, before); });
    bar.SetText(0, text);
    // repaint() draws at once. An update() would wait for the event loop, which does not run
    // during the work.
    bar.repaint();
    return work();
}

// P is deduced from the history's method and A from the arguments, separately, so an argument may
// differ in type from its parameter and convert at the call. If the method throws, the lines after
// it are not reached and docchanged keeps its value.
template <class... P, class... A>
static void Record(TForm2& document, void (TDocHistory::*add)(P...), const A&... step)
{
    WithStatus(document, "正在创建操作记录...", [&] { (document.History().*add)(step...); });
    document.docchanged = true;
    document.Main.RefHistoryEnabled();
}

// For kinds that need no more than a name and layers. Steps for the document, the canvas or the
// selection leave the layers empty.
static void Record(TForm2& document, TDocHistoryKind kind, const QString& name,
                   const std::vector<int>& layers = {})
{
    Record(document, &TDocHistory::Add, kind, name, layers);
}

void TForm2::AddLayerStyleChangeHistory(const QString& nName, int nLayerID)
{
    // The braces make a list that holds this one ID.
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

void TForm2::AddLayerDelMaskHistory(const QString& nName, int nLayerID)
{
    // A layer without UseMark gets no step, and docchanged stays as it was. The ID is used as an
    // index, so it must name an existing layer.
    if (qzImg->Layers[nLayerID].UseMark)
        Record(*this, hkDeleteMask, nName, {nLayerID});
}
void TForm2::AddLayerChangeHistory(const QString& nName, int nLayerID, const TRect& nRct, bool nUseRct,
                                   bool UseData, bool UseMask8, bool UseMark)
{
    Record(*this, &TDocHistory::AddLayerChangeHistory, nName, nLayerID, nRct, nUseRct, UseData, UseMask8,
           UseMark);
}
void TForm2::AddLayerMaskChangeHistory(const QString& nName, int nLayerID, const TRect& nRct, bool nUseRct)
{
    Record(*this, &TDocHistory::AddLayerMaskChangeHistory, nName, nLayerID, nRct, nUseRct);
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
    // The empty list is written with its type because a bare {} could not be deduced by Record's
    // template.
    Record(*this, &TDocHistory::AddMove, hkSelectionMove, nName, std::vector<int>());
}
void TForm2::AddLayerSwapHistory(const QString& nName, int nLayerID1, int nLayerID2, int nCurrID)
{
    Record(*this, &TDocHistory::AddLayerSwapHistory, nName, nLayerID1, nLayerID2, nCurrID);
}

static void ShowSelection(TForm2& document)
{
    document.SelectionChanged();
    const TSelRgn& selection = document.qzImg->SelRgn;
    // A selection can exist and still have no outline to draw. The user is told, since the picture
    // alone would look as if nothing were selected.
    if (selection.nSeled && !HasOutline(selection))
        ShowMessage(&document, "提示：任何像素都不大于50%选择，选区边将不可见（但此时选区是存在的）。",
                    QMessageBox::Warning);
}

static void ShowLayers(TForm2& document, const TDocHistoryItem& step)
{
    // Effects are renewed only for a step that touched more than place or name: with parts equal
    // to lpPlace the mask leaves 0 and the call is skipped. This comes before RefreshAll, so the
    // refresh finds them renewed.
    for (const int layer : step.layers)
        if (step.parts & ~(lpPlace | lpName))
            RefLayerEffects(*document.qzImg, layer);
    document.RefreshAll();
    for (const int layer : step.layers) {
        document.Main.updateLayerZoom(layer);
        document.Main.updateLayerMarkZoom(layer);
    }
    document.Main.updateLayerInfo(document.qzImg->CurrID);
}

// The broad refresh, for steps that may have changed the picture's size or the list of layers. The
// size goes to panel 1, so it stays when WithStatus puts back the text of panel 0.
static void ShowDocument(TForm2& document)
{
    TqzImageVcl& img = *document.qzImg;
    document.Main.SetStatus(1, QStringLiteral("图像尺寸: %1×%2 像素").arg(img.PicWidth).arg(img.PicHeight));
    img.UpdateShowBmp();
    document.FormResize();
    document.SelectionChanged();
    document.Main.UpdateZoomBmp();
    document.Main.UpdateLayerList();
    document.Main.updateLayerMarkZoom(img.CurrID);
}

// Undo or redo.
static void Restore(TForm2& document, const TDocHistoryItem* (TDocHistory::*step)())
{
    // The step is applied and the picture refreshed while the status text is showing. Selection
    // steps are only applied here and are shown further down.
    const TDocHistoryItem* const done = WithStatus(document, "正在恢复操作记录...", [&] {
        const TDocHistoryItem* const item = (document.History().*step)();
        if (item && item->kind != hkSelection && item->kind != hkSelectionMove) {
            // ShowLayers does not update the layer list, so a step with lpName takes ShowDocument
            // instead. So does a canvas step, or one without parts.
            if (item->parts && !(item->parts & lpName) && item->kind != hkCanvas)
                ShowLayers(document, *item);
            else
                ShowDocument(document);
        }
        return item;
    });
    document.Main.RefHistoryEnabled();
    // The flag is only ever raised here: undoing back to an earlier state still counts as a
    // change, and a failed step leaves the flag alone.
    document.docchanged |= done != nullptr;
    // Both branches can open a message, so they wait until the status text is back and the history
    // commands are refreshed.
    if (!done)
        ShowMessage(&document, "载入记录文件失败！", QMessageBox::Critical);
    else if (done->kind == hkSelection || done->kind == hkSelectionMove)
        ShowSelection(document);
}

void TForm2::UnDoHistory()
{
    // With this test made first, a null result from UnDo means that the step failed, not that
    // there was none.
    if (History().CanUnDo())
        Restore(*this, &TDocHistory::UnDo);
}

void TForm2::ReDoHistory()
{
    if (History().CanReDo())
        Restore(*this, &TDocHistory::ReDo);
}

// The step is a template argument, so each instance is a plain function that fits the command
// table. The tool is finished first, so that the history does not change under a stroke still in
// progress.
template <void (TForm2::*step)()> static void RunStep(TForm1& main)
{
    if (TForm2* document = main.ActiveDocument()) {
        document->FinishTool();
        document->clearmvsh();
        (document->*step)();
    }
}

static const TCommands commands{{"ToolButton12Click", RunStep<&TForm2::UnDoHistory>},
                                {"ToolButton13Click", RunStep<&TForm2::ReDoHistory>}};

template <bool (TDocHistory::*can)() const> static bool HasStep(TForm1& main)
{
    const TForm2* const document = main.ActiveDocument();
    // Without an open document the answer is false, and the history is not touched.
    return document && (document->History().*can)();
}

static const TNeeds needs{{"undo", HasStep<&TDocHistory::CanUnDo>}, {"redo", HasStep<&TDocHistory::CanReDo>}};
}
