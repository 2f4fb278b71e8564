// Layer > New adjustment layer.

#include "filters/adjustment_layers.h"
#include "commands/layer_commands.h"
#include "docwindow/document_window.h"
#include "docwindow/transaction.h"
#include "model/adjustments.h"
#include "shell/commands.h"

namespace kvimage
{
// Settings that change nothing. Those of the other kinds are all 0.
static void SetNeutral(TqzLayer& layer)
{
    if (layer.nType == lkLevels)
        SetLevelsSet(layer, {});
    else if (layer.nType == lkCurve)
        SetCurvesSet(layer, {});
}

// The pixels of an adjustment layer are only a transparent placeholder.
static bool InsertAdjustment(TqzImageVcl& img, TLayerKind kind)
{
    const QString name = img.GetNextLayerNameEx(kind);
    if (!img.InsertLayer1(img.CurrID, TBitmap(8, 8, 32)))
        return false;
    TqzLayer& layer = img.CurrentLayer();
    layer.nType = kind;
    layer.nName = name;
    SetNeutral(layer);
    return true;
}

// Layer > New adjustment layer > any kind. Cancelling its dialog takes the layer away again.
template <TLayerKind Kind> static void NewAdjustment(TForm1& main)
{
    TForm2* const document = CommandDocument(main);
    if (!document)
        return;
    TTransaction transaction(*document);
    if (AddLayer(main, [](TqzImageVcl& img) { return InsertAdjustment(img, Kind); }) &&
        (!HasAdjustmentDialog(Kind) || EditAdjustmentLayer(*document)))
        transaction.Commit();
}

static const TCommands commands{
    {"N482Click", NewAdjustment<lkInvert>},
    {"N491Click", NewAdjustment<lkGray>},
    {"N483Click", NewAdjustment<lkBrightContrast>},
    {"N484Click", NewAdjustment<lkSaturation>},
    {"N490Click", NewAdjustment<lkRGB>},
    {"N485Click", NewAdjustment<lkLevels>},
    {"N486Click", NewAdjustment<lkCurve>},
    {"N487Click", NewAdjustment<lkHSL>},
};
}
