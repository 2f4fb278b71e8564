// Layer > New adjustment layer, and the double click that edits one again.

#include "filters/adjustment_layers.h"
#include "commands/layer_commands.h"
#include "docwindow/document_window.h"
#include "docwindow/transaction.h"
#include "shell/commands.h"

#include <numeric>

namespace kvimage
{
// Settings that change nothing. Those of the other kinds are all 0.
static void SetNeutral(TqzLayer& layer)
{
    if (layer.nType == lkLevels) {
        layer.nGraphic.nColor = 128;
        layer.nGraphic.nAngle = layer.nGraphic.nHeight = 255;
    } else if (layer.nType == lkCurve) {
        for (const int table : {0, 500, 1000, 1500})
            std::iota(layer.nFont.nTextFontID + table, layer.nFont.nTextFontID + table + 256, uint8_t(0));
    }
}

// Its pixels are a clear placeholder.
static bool InsertAdjustment(TqzImageVcl& img, TLayerKind kind)
{
    const QString name = img.GetNextLayerNameEx(kind);
    if (!img.InsertLayer1(img.CurrID, TBitmap(8, 8, 32)))
        return false;
    TqzLayer& layer = img.Layers[img.CurrID];
    layer.nType = kind;
    layer.nName = name;
    SetNeutral(layer);
    return true;
}

// Layer > New adjustment layer > Invert, Grey
template <TLayerKind Kind> static void NewAdjustment(TForm1& main)
{
    AddLayer(main, [](TqzImageVcl& img) { return InsertAdjustment(img, Kind); });
}

static const TCommands commands{
    {"N482Click", NewAdjustment<lkInvert>},
    {"N491Click", NewAdjustment<lkGray>},
};
}
