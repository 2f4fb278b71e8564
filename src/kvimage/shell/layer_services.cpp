/*
 * Carries layer properties between the active document and the palettes. The update methods read
 * the model and write to the layer list, the navigator and the blend mode menu. The set methods go
 * the other way: they write a property into the model and then have the view follow. A change of
 * the stacking order runs as a command with a history step. Without an active document nothing
 * happens.
 */
#include "docwindow/document_window.h"
#include "model/places.h"
#include "shell/commands.h"
#include "shell/layers_palette.h"
#include "shell/mask_thumbnail.h"
#include "shell/navigator.h"
#include "shell/state.h"
#include "shell/work_time.h"

#include <QMenu>

namespace kvimage
{
void TForm1::UpdateLayerList()
{
    TForm2* const document = ActiveDocument();
    if (!document || document->qzImg->ShowBmp.Empty())
        return;
    // The thumbnails are drawn again, unless the user has just switched to this document.
    const bool anew = std::exchange(state->listed, document) == document;
    state->layers->Fill(*document, anew);
    updateLayerInfo(document->qzImg->CurrID);
}

void TForm1::updateLayerZoom(int index)
{
    if (TForm2* document = ActiveDocument())
        state->layers->UpdateThumbnail(*document, index);
}

void TForm1::updateLayerMarkZoom(int index)
{
    if (TForm2* document = ActiveDocument())
        state->layers->UpdateMaskThumbnail(*document, index);
    if (state->mask->isVisible())
        state->mask->FormShow();
}

void TForm1::updateLayerInfo(int index)
{
    TForm2* const document = ActiveDocument();
    if (!document || index < 0 || index >= document->qzImg->LayerCount)
        return;
    const TqzLayer& layer = document->qzImg->Layers[index];
    // WriteLayer guards the palette's controls, so the opacity written here does not come back
    // through SetLayerAlphaValue as an edit by the user.
    state->layers->WriteLayer(layer.AC, layer.Transparency);
    state->navigator->WriteLayerPosition(layer.lx, layer.ly);
    for (QAction* item : PopupMenu("mnuBlendMode")->actions())
        if (item->property("Tag").toInt() == layer.AC)
            item->setChecked(true);
}

void TForm1::SetLayerACStyle(int index, uint8_t value)
{
    TForm2* const document = ActiveDocument();
    if (!document)
        return;
    const TWorking working(*this, "正在处理图像...");
    document->qzImg->Layers[index].AC = value;
    document->RefreshAll();
    document->docchanged = true;
}

// `Value` is a fraction: the palette passes 35 percent as 0.35. The caller must pass a valid
// index, since it is not checked here.
void TForm1::SetLayerAlphaValue(int index, double Value)
{
    TForm2* const document = ActiveDocument();
    if (!document)
        return;
    document->qzImg->Layers[index].Transparency = Value;
    const TWorkTime time(*this);
    document->qzImg->UpdateShowBmp();
    document->FormPaint();
    UpdateZoomBmp();
    document->docchanged = true;
}

void TForm1::SetLayerVisible(int index, bool value)
{
    if (TForm2* document = ActiveDocument()) {
        document->qzImg->Layers[index].nShow = value;
        document->docchanged = true;
        document->RefreshAll();
    }
}

void TForm1::SetLayerXY(int X, int Y)
{
    TForm2* const document = ActiveDocument();
    if (!document)
        return;
    const int layer = document->qzImg->CurrID;
    // An adjustment layer has no place of its own: the navigator's fields go back to 0, and
    // neither the history nor the layer is touched.
    if (document->qzImg->Layers[layer].IsAdjustment()) {
        state->navigator->WriteLayerPosition(0, 0);
        return;
    }
    // The history step is added while lx and ly still hold the old place.
    document->AddLayerMoveHistory("移动图层", layer, false);
    document->qzImg->Layers[layer].lx = HeldPlace(X);
    document->qzImg->Layers[layer].ly = HeldPlace(Y);
    document->LayersMoved({layer});
}

void TForm1::kvReSetLayerIndex(int src, int dst)
{
    TForm2* const document = ActiveDocument();
    if (!document || src == dst)
        return;
    TqzImageVcl& img = *document->qzImg;
    // This also stops a drop without a selected row: row -1 converts to layer LayerCount, which is
    // out of range.
    if (std::min(src, dst) < 0 || std::max(src, dst) >= img.LayerCount)
        return;
    RunCommand(*this, {.Changes = chStack}, [&](TForm2&) {
        // The step is recorded before the layers move and while CurrID is still the old one.
        document->AddLayerSwapHistory("改变图层次序", src, dst, img.CurrID);
        TqzLayer* const layers = img.Layers;
        // The layers between the two places shift by one and keep their order. With A B C D,
        // moving 0 to 2 gives B C A D, and moving 2 to 0 gives C A B D.
        if (src < dst)
            std::rotate(layers + src, layers + src + 1, layers + dst + 1);
        else
            std::rotate(layers + dst, layers + src, layers + src + 1);
        img.CurrID = dst;
        return true;
    });
}

// Layer > Blend mode > any of the 33; the item's Tag is the mode.
static void ChooseBlendMode(TForm1& main)
{
    TForm2* const document = main.ActiveDocument();
    if (!document)
        return;
    main.SetLayerACStyle(document->qzImg->CurrID, CommandSender()->property("Tag").toInt());
    // Brings the palette's drop-down list and the check in the menu in line with the new mode.
    main.updateLayerInfo(document->qzImg->CurrID);
}

// Layer > Lock position
static void N459Click(TForm1& main)
{
    if (TForm2* document = main.ActiveDocument()) {
        document->qzImg->CurrentLayer().nState = CommandSender()->isChecked() ? 1 : 0;
        document->docchanged = true;
    }
}

static const TCommands commands{{"N459Click", N459Click}};
// One handler serves all these items; they differ only in their Tag.
static const TCommands
    blendmodes(ChooseBlendMode,
               {"N66Click",  "N67Click",  "N68Click",  "N69Click",  "N70Click",  "N71Click",  "N240Click",
                "N241Click", "N242Click", "P5Click",   "N243Click", "T5Click",   "N248Click", "F8Click",
                "N253Click", "N254Click", "S4Click",   "N274Click", "N275Click", "E3Click",   "G1Click",
                "C8Click",   "N314Click", "N315Click", "N316Click", "N317Click", "N399Click", "N400Click",
                "N401Click", "N402Click", "N403Click", "N404Click", "N405Click"});
}
