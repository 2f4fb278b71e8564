#include "texttools/text_draft.h"

#include "docwindow/document_window.h"
#include "layerstyle/layer_style.h"
#include "layerstyle/style_file.h"
#include "model/size.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/tips.h"
#include "text3d/text_layers.h"
#include "ui/message.h"

namespace kvimage
{
TTextDraft::TTextDraft(TForm2& document)
    : Document(document), index(document.qzImg->CurrID), oldCurrent(index), before(Layer())
{
    const TqzImageVcl& img = *document.qzImg;
    for (int i = 0; i < img.LayerCount; ++i)
        places.push_back({img.Layers[i].lx, img.Layers[i].ly});
}

std::optional<TTextDraft> TTextDraft::Create(TForm2& document, TPoint place, const TkvFont& font)
{
    const int current = document.qzImg->CurrID;
    if (!CreateTextLayer(*document.qzImg, place.x, place.y, font)) {
        ShowError(&document, "创建文字层失败！");
        return {};
    }
    TTextDraft draft(document);
    draft.IsNew = true;
    draft.oldCurrent = current;
    ShowChanges(document, chStack);
    return draft;
}

TqzLayer& TTextDraft::Layer() const
{
    return Document.qzImg->Layers[index];
}

void TTextDraft::ApplyEffect()
{
    TqzLayer& layer = Layer();
    static_cast<TLayerStyleSet&>(layer) = before;
    if (shown.Kind == TTextEffect::None && HasEffects(before) &&
        !LoadLayerStyle(*Document.qzImg, index, NullStyle()))
        static_cast<TLayerStyleSet&>(layer) = {};
    layer.Transparency = before.Transparency;
    layer.AC = before.AC;
    if (shown.Kind == TTextEffect::File)
        LoadLayerStyle(*Document.qzImg, index, shown.Path);
}

void TTextDraft::MoveTo(TPoint place)
{
    TqzLayer& layer = Layer();
    if (layer.UseMark) {
        const TBitmap& mask = before.Mark;
        const int x = place.x - before.lx, y = place.y - before.ly;
        layer.Mark =
            PartOf(mask, {x, y, std::max(x + 1, mask.Width()), std::max(y + 1, mask.Height())}, clWhite);
    }
    layer.lx = place.x;
    layer.ly = place.y;
}

bool TTextDraft::Show(const TkvFont& font, const TqzGraphic& graphic, const TTextEffect& effect,
                      std::optional<TPoint> place)
{
    return Attempt([&] {
        TqzLayer& layer = Layer();
        std::optional<TDrawn> drawn;
        if (!IsText(layer, font, graphic))
            drawn = DrawText(font, graphic);
        if (place && *place != TPoint{layer.lx, layer.ly})
            MoveTo(*place);
        if (drawn) {
            layer.Data = std::move(drawn->colors);
            layer.mark8 = std::move(drawn->alpha);
            layer.nFont = font;
            layer.nGraphic = graphic;
        }
        shown = effect;
        ApplyEffect();
        ShowChanges(Document, chPixels);
        return true;
    });
}

std::vector<int> TTextDraft::DraggedAlong() const
{
    std::vector<int> moved;
    for (int i = 0; i < int(places.size()); ++i)
        if (const TqzLayer& layer = Document.qzImg->Layers[i];
            i != index && places[i] != TPoint{layer.lx, layer.ly})
            moved.push_back(i);
    return moved;
}

void TTextDraft::ExchangePlaces(const std::vector<int>& layers)
{
    for (const int i : layers) {
        std::swap(Document.qzImg->Layers[i].lx, places[i].x);
        std::swap(Document.qzImg->Layers[i].ly, places[i].y);
    }
}

void TTextDraft::Commit(const QString& addName)
{
    TForm1& main = Document.Main;
    const std::vector<int> moved = DraggedAlong();
    ExchangePlaces(moved);
    if (!IsNew)
        std::swap(Layer(), before);
    const bool done = RunCommand(main, {.Changes = chPixels | chStack}, [&](TForm2&) {
        if (IsNew) {
            Document.AddLayerAddHistory(addName, index);
        } else {
            Document.AddLayerChangeHistory("编辑文字", index, lpColors | lpAlpha | lpMask);
            Layer() = std::move(before);
        }
        if (!moved.empty())
            Document.AddLayerGroupMoveHistory("移动图层", moved);
        ExchangePlaces(moved);
        return true;
    });
    if (!done)
        return ShowChanges(Document, chPixels | chStack);
    if (const THandler* styles = FindCommand("N299Click"); styles && shown.Kind == TTextEffect::Custom)
        (*styles)(main);
    if (IsNew)
        ShowMoveToolTip(main, "文字");
}

void TTextDraft::Cancel()
{
    ExchangePlaces(DraggedAlong());
    if (IsNew)
        Document.qzImg->RemoveLayer(index);
    else
        Layer() = std::move(before);
    Document.qzImg->CurrID = oldCurrent;
    ShowChanges(Document, chStack);
}
}
