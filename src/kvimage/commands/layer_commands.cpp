// The Layer menu: delete, duplicate, order, merge, and the histogram.

#include "commands/layer_commands.h"

#include "docwindow/document_window.h"
#include "filters/histogram.h"
#include "shell/commands.h"
#include "shell/layers_palette.h"
#include "shell/main_window.h"
#include "ui/message.h"

namespace kvimage
{
// The step is recorded after the layer is added, unlike in the commands that change or delete one,
// because CurrID is the index of the new layer only then. If `add` fails, no step is recorded.
bool AddLayer(TForm1& main, const std::function<bool(TqzImageVcl&)>& add)
{
    return RunCommand(main, {.Changes = chStack, .Failure = "添加图层失败！"}, [&](TForm2& document) {
        if (!add(*document.qzImg))
            return false;
        document.AddLayerAddHistory("添加图层", document.qzImg->CurrID);
        return true;
    });
}

// An index outside the stack is ignored in silence, while the last remaining layer brings up a
// message, since a document must keep at least one.
void TForm1::RemoveLayerAL(int index)
{
    TForm2* const document = ActiveDocument();
    if (!document || index < 0 || index >= document->qzImg->LayerCount)
        return;
    if (document->qzImg->LayerCount == 1) {
        ShowError(this, "不能移除背景图层！");
        return;
    }
    RunCommand(*this, {.Changes = chStack, .Failure = "移除图层失败！"},
               [&](TForm2&) { return document->qzImg->RemoveLayer(index); });
}

// Layer > Delete layer: all that are selected in the palette.
static void D4Click(TForm1& main)
{
    TForm2* const document = CommandDocument(main);
    if (!document)
        return;
    TqzImageVcl& img = *document->qzImg;
    const std::vector<int> chosen = main.LayersPalette().SelectedLayers();
    // This also covers a document with a single layer, where selecting that layer means selecting
    // all.
    if (int(chosen.size()) == img.LayerCount) {
        ShowError(&main, "您选中了所有图层，但是不能一次删除所有图层。请重新选择您要删除的部分图层。");
        return;
    }
    const bool several = chosen.size() > 1;
    const QString question =
        several ? QString("确定要删除所有选中的 %1 个图层吗？").arg(chosen.size()) : "确定要删除当前图层吗？";
    if (!Confirms(&main, question))
        return;
    RunCommand(main, {.Changes = chStack, .Failure = "移除图层失败！"}, [&](TForm2&) {
        // With fewer than two layers selected, the current layer is deleted, whatever the palette
        // returned.
        if (!several) {
            document->AddLayerDelHistory("删除图层", img.CurrID);
            return img.RemoveLayer(img.CurrID);
        }
        document->AddFileChangeHistory("删除多个图层");
        // Goes from the highest index down, because a removal shifts the layers above it. For 1
        // and 3, removing 1 first would make 3 mean the former layer 4. This relies on
        // SelectedLayers being in ascending order. The first failure ends the loop.
        return std::all_of(chosen.rbegin(), chosen.rend(), [&](int layer) { return img.RemoveLayer(layer); });
    });
}

// Layer > Duplicate layer
static void N330Click(TForm1& main)
{
    AddLayer(main, [](TqzImageVcl& img) { return img.CreateLayerCopyed(img.CurrID); });
}

// Layer > Stamp visible layers: their composite becomes a layer of its own.
static void N519Click(TForm1& main)
{
    AddLayer(main, [](TqzImageVcl& img) {
        TBitmap picture;
        // The composite is made first, and a layer is inserted only if that worked.
        if (!img.OutBitmap(picture, false) || !img.InsertLayer1(img.CurrID, picture))
            return false;
        // Renames the new layer, which is the current one by now. AddLayer relies on the same when
        // it records the step.
        img.CurrentLayer().nName = "盖印图层";
        return true;
    });
}

// Up is +1, because index 0 is the bottom of the stack.
static void MoveLayerBy(TForm1& main, int way)
{
    if (const TForm2* document = CommandDocument(main))
        main.kvReSetLayerIndex(document->qzImg->CurrID, document->qzImg->CurrID + way);
}

// Layer > Move layer up
static void U3Click(TForm1& main)
{
    MoveLayerBy(main, 1);
}

// Layer > Move layer down
static void W3Click(TForm1& main)
{
    MoveLayerBy(main, -1);
}

// A merge can touch many layers, so the step is recorded for the whole file, and before the first
// layer changes.
static void Merge(TForm1& main, const std::function<bool(TqzImageVcl&)>& merge)
{
    RunCommand(main, {.Changes = chStack, .Failure = "合并图层失败！"}, [&](TForm2& document) {
        document.AddFileChangeHistory("合并图层");
        return merge(*document.qzImg);
    });
}

// Puts the upper layer into the lower one and then removes it. If ACLayers fails, the upper layer
// stays. After success, what lay above `upper` has moved down by one, and the loops in N62Click
// and N63Click count on that.
static bool MergeInto(TqzImageVcl& img, int lower, int upper)
{
    if (!img.ACLayers(lower, upper))
        return false;
    // A text or a shape that is drawn anew would lose a merged adjustment.
    if (!img.Layers[lower].IsAdjustment())
        img.Layers[lower].nType = lkRaster;
    return img.RemoveLayer(upper);
}

// Layer > Merge down: the merged layer is the current one afterwards.
static void N61Click(TForm1& main)
{
    const TForm2* const document = main.ActiveDocument();
    // The bottom layer has nothing beneath it, so an index below 1 ends the command.
    if (!document || document->qzImg->CurrID < 1)
        return;
    Merge(main, [](TqzImageVcl& img) {
        const int upper = img.CurrID;
        return MergeInto(img, upper - 1, upper);
    });
}

static bool HasSeveralLayers(TForm1& main)
{
    return main.ActiveDocument() && main.ActiveDocument()->qzImg->LayerCount > 1;
}

// Layer > Merge visible layers: into the lowest visible one.
static void N62Click(TForm1& main)
{
    if (!HasSeveralLayers(main))
        return;
    const TqzImageVcl& stack = *main.ActiveDocument()->qzImg;
    // Finds the lowest visible layer. If there is none, the command ends before Merge, so no empty
    // step is recorded.
    int target = 0;
    while (target < stack.LayerCount && !stack.Layers[target].nShow)
        ++target;
    if (target == stack.LayerCount)
        return;
    Merge(main, [target](TqzImageVcl& img) {
        // Only a hidden layer moves i on, since a merged one is removed and the next takes its
        // place. With layers 1, 3 and 4 of 0 to 4 visible, the target is 1: layer 2 is passed,
        // layer 3 is merged, the former 4 is now 3 and is merged too, and three layers remain.
        for (int i = target + 1; i < img.LayerCount;)
            if (!img.Layers[i].nShow)
                ++i;
            else if (!MergeInto(img, target, i))
                return false;
        return true;
    });
}

// Layer > Merge all layers: hidden layers vanish.
static void N63Click(TForm1& main)
{
    if (!HasSeveralLayers(main))
        return;
    Merge(main, [](TqzImageVcl& img) {
        // Layer 1 goes in each pass, by merging or removal, and the next one takes its index. The
        // stack shrinks by one each time until only layer 0 is left.
        while (img.LayerCount > 1) {
            // A hidden adjustment has no effect on the picture, so it is dropped instead of being
            // merged.
            const bool unused = img.Layers[1].IsAdjustment() && !img.Layers[1].nShow;
            if (!(unused ? img.RemoveLayer(1) : MergeInto(img, 0, 1)))
                return false;
        }
        return true;
    });
}

// Layer > Convert to raster layer: a text can no longer be edited.
static void N115Click(TForm1& main)
{
    TForm2* const document = CommandDocument(main);
    if (!document)
        return;
    TqzLayer& layer = document->qzImg->CurrentLayer();
    // Other kinds of layer are left as they are, and no step is recorded for them.
    if (layer.nType != lkText)
        return;
    RunCommand(main, {.Changes = chStack}, [&](TForm2&) {
        // The step is recorded while the layer still has its text type. Only the type changes
        // here, not the pixels.
        document->AddLayerTypeChangeHistory("转换为光栅图层", document->qzImg->CurrID);
        layer.nType = lkRaster;
        return true;
    });
}

// Layer > Histogram of the current layer
static void N59Click(TForm1& main)
{
    if (TForm2* const document = CommandDocument(main))
        ShowLayerHistogram(*document);
}

static const TCommands commands{
    {"N59Click", N59Click}, {"D4Click", D4Click},     {"N330Click", N330Click}, {"N519Click", N519Click},
    {"U3Click", U3Click},   {"W3Click", W3Click},     {"N61Click", N61Click},   {"N62Click", N62Click},
    {"N63Click", N63Click}, {"N115Click", N115Click},
};
}
