// The Layer menu: delete, duplicate, order, merge, and the adjustment layers that have nothing to set.

#include "commands/layer_commands.h"

#include "docwindow/document_window.h"
#include "filecmd/add_layers.h"
#include "shell/commands.h"
#include "shell/layers_palette.h"
#include "shell/main_window.h"
#include "ui/message.h"

namespace kvimage
{
// On success, add must leave CurrID on the one layer it made, because LayersAdded() is given that
// index. When add fails, LayersAdded() is not called.
bool AddLayer(TForm1& main, const std::function<bool(TqzImageVcl&)>& add)
{
    return RunCommand(main, {.Refresh = false}, [&](TForm2& document) {
        if (!Attempt([&] { return add(*document.qzImg); }))
            return false;
        LayersAdded(document, document.qzImg->CurrID, 1, "添加图层");
        return true;
    });
}

// For commands that remove or merge layers: marks the document as changed and brings the picture
// and the layer list up to date. It records no history; that is left to the callers.
static void StackChanged(TForm2& document)
{
    document.docchanged = true;
    document.RefreshAll();
    document.Main.UpdateLayerList();
}

// Asks nothing and records no history: D4Click() does both before the call. An index out of range
// is ignored, and the last layer stays.
void TForm1::RemoveLayerAL(int index)
{
    TForm2* const document = ActiveDocument();
    if (!document || index < 0 || index >= document->qzImg->LayerCount)
        return;
    if (document->qzImg->LayerCount == 1) {
        ShowMessage(this, "不能移除背景图层！", QMessageBox::Critical);
        return;
    }
    document->qzImg->RemoveLayer(index);
    StackChanged(*document);
}

// 删除图层: all that are selected in the palette.
static void D4Click(TForm1& main)
{
    main.BeforeCommand();
    TForm2* const document = main.ActiveDocument();
    if (!document)
        return;
    TqzImageVcl& img = *document->qzImg;
    const std::vector<int> chosen = main.LayersPalette().SelectedLayers();
    if (int(chosen.size()) == img.LayerCount) {
        ShowMessage(&main, "您选中了所有图层，但是不能一次删除所有图层。请重新选择您要删除的部分图层。",
                    QMessageBox::Critical);
        return;
    }
    const bool several = chosen.size() > 1;
    const QString question =
        several ? QString("确定要删除所有选中的 %1 个图层吗？").arg(chosen.size()) : "确定要删除当前图层吗？";
    if (ShowMessage(&main, question, QMessageBox::Question, QMessageBox::Yes | QMessageBox::No) !=
        QMessageBox::Yes)
        return;
    if (!several) {
        // RemoveLayerAL() refuses to remove the last layer, so no history is added for that. It
        // gets this far only with nothing selected in the palette; one selected layer out of one
        // was turned away above.
        if (img.LayerCount > 1)
            document->AddLayerDelHistory("删除图层", img.CurrID);
        main.RemoveLayerAL(img.CurrID);
        return;
    }
    document->AddFileChangeHistory("删除多个图层");
    // From the back, which needs chosen in ascending order: with 1 and 3, removing 3 first leaves
    // 1 in place, while removing 1 first would move 3 to 2.
    std::for_each(chosen.rbegin(), chosen.rend(), [&](int layer) { img.RemoveLayer(layer); });
    StackChanged(*document);
}

// 创建图层复本
static void N330Click(TForm1& main)
{
    AddLayer(main, [](TqzImageVcl& img) { return img.CreateLayerCopyed(img.CurrID); });
}

// 盖印可见图层: what shows becomes a layer of its own.
static void N519Click(TForm1& main)
{
    AddLayer(main, [](TqzImageVcl& img) {
        TBitmap picture;
        // The picture is composed before the insertion, so the new layer is no part of it.
        if (!img.OutBitmap(picture, false) || !img.InsertLayer1(img.CurrID, picture))
            return false;
        img.Layers[img.CurrID].nName = "盖印图层";
        return true;
    });
}

// way is 1 for up and -1 for down: a higher index lies higher in the stack.
static void MoveLayerBy(TForm1& main, int way)
{
    main.BeforeCommand();
    if (const TForm2* document = main.ActiveDocument())
        main.kvReSetLayerIndex(document->qzImg->CurrID, document->qzImg->CurrID + way);
}

// 上移图层
static void U3Click(TForm1& main)
{
    MoveLayerBy(main, 1);
}

// 下移图层
static void W3Click(TForm1& main)
{
    MoveLayerBy(main, -1);
}

static void Merge(TForm1& main, const std::function<bool(TqzImageVcl&)>& merge)
{
    const TCommandRun run{.Record = [](TForm2& document) { document.AddFileChangeHistory("合并图层"); },
                          .Refresh = false};
    RunCommand(main, run, [&](TForm2& document) {
        const bool merged = merge(*document.qzImg);
        // Needed after a failure too, because a merge in several steps may have removed layers
        // before it stopped.
        StackChanged(document);
        return merged;
    });
}

// The upper layer is removed only after it has been combined into the lower one. The layers above
// it then move down by one index.
static bool MergeInto(TqzImageVcl& img, int lower, int upper)
{
    return img.ACLayers(lower, upper) && img.RemoveLayer(upper);
}

// 向下合并图层: afterwards the layer above is the current one, if there is one.
static void N61Click(TForm1& main)
{
    const TForm2* const document = main.ActiveDocument();
    if (!document || document->qzImg->CurrID < 1)
        return;
    Merge(main, [](TqzImageVcl& img) {
        const int upper = img.CurrID;
        if (!MergeInto(img, upper - 1, upper))
            return false;
        // With five layers and upper 3, four remain and index 3 is the former layer 4. With upper
        // 4 nothing lies above, and min(4, 3) picks the merged layer.
        img.CurrID = std::min(upper, img.LayerCount - 1);
        return true;
    });
}

static bool HasSeveralLayers(TForm1& main)
{
    return main.ActiveDocument() && main.ActiveDocument()->qzImg->LayerCount > 1;
}

// 合并可见图层: into the lowest one that shows.
static void N62Click(TForm1& main)
{
    if (!HasSeveralLayers(main))
        return;
    Merge(main, [](TqzImageVcl& img) {
        int target = 0;
        while (target < img.LayerCount && !img.Layers[target].nShow)
            ++target;
        // i stays where it is after a merge, since the next layer has slid into its place. With
        // layers 0 to 3 and 1 hidden, i moves to 2, merges there twice and ends with two layers
        // left.
        for (int i = target + 1; i < img.LayerCount;)
            if (!img.Layers[i].nShow)
                ++i;
            else if (!MergeInto(img, target, i))
                return false;
        // When no layer shows, target has run up to LayerCount and nothing was merged.
        return target < img.LayerCount;
    });
}

// 合并所有图层: hidden pictures vanish, hidden adjustments still act.
static void N63Click(TForm1& main)
{
    if (!HasSeveralLayers(main))
        return;
    Merge(main, [](TqzImageVcl& img) {
        // The next layer becomes layer 1 after each merge, so three layers take two turns.
        while (img.LayerCount > 1)
            if (!MergeInto(img, 0, 1))
                return false;
        return true;
    });
}

// 转换为光栅图层: a text can no longer be edited.
static void N115Click(TForm1& main)
{
    main.BeforeCommand();
    TForm2* const document = main.ActiveDocument();
    if (!document)
        return;
    TqzLayer& layer = document->qzImg->Layers[document->qzImg->CurrID];
    if (layer.nType != lkText)
        return;
    // Recorded while the layer is still a text. What follows changes its kind and leaves its
    // pixels alone.
    document->AddLayerTypeChangeHistory("转换为光栅图层", document->qzImg->CurrID);
    layer.nType = lkRaster;
    document->docchanged = true;
}

// An adjustment layer has pixels that nobody sees: white ones, all clear.
template <TLayerKind Kind> static void NewAdjustment(TForm1& main)
{
    AddLayer(main, [](TqzImageVcl& img) {
        const QString name = img.GetNextLayerNameEx(Kind);
        if (!img.InsertLayer1(img.CurrID, TBitmap(8, 8, 32)))
            return false;
        // InsertLayer1() was given just a bitmap; the kind set here makes the layer an adjustment,
        // and relies on CurrID being the new layer.
        img.Layers[img.CurrID].nType = Kind;
        img.Layers[img.CurrID].nName = name;
        return true;
    });
}

static const TCommands commands{
    {"D4Click", D4Click},
    {"N330Click", N330Click},
    {"N519Click", N519Click},
    {"U3Click", U3Click},
    {"W3Click", W3Click},
    {"N61Click", N61Click},
    {"N62Click", N62Click},
    {"N63Click", N63Click},
    {"N115Click", N115Click},
    {"N482Click", NewAdjustment<lkInvert>},
    {"N491Click", NewAdjustment<lkGray>},
};
}
