/*
 * Shows a list of texture bitmaps and applies the chosen one either to the pixels of the current
 * layer or as a new layer of the same size, blended over it. The list is filled only after the
 * dialog has first been painted. From then on a change of texture, range or preview switch goes
 * through Refresh, which asks for a preview only if the switch is on and a row is chosen. DoChange
 * reads the chosen file again on each call, then follows the target buttons.
 */
#include "adjust/adjust.h"
#include "docwindow/document_window.h"
#include "filters/frame.h"
#include "model/blend.h"
#include "model/selection.h"
#include "ui/formatted_text.h"
#include "ui/thumbnail_list.h"
#include "ui/web.h"

namespace kvimage
{
namespace
{
// A texture to choose, for the layer's own pixels or for a new layer above it. The dialog has its own preview
// switch, because switching it off keeps the last preview.
class TForm50 : public TFilterDialog
{
public:
    // The buttons, the list and the switch are members with initialisers, so they exist before
    // this body arranges and connects them.
    explicit TForm50(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm50", "纹理化", {.Preview = pvOnRequest, .Scope = scLayer})
    {
        QLabel* const more = Formatted(this, "Label3", "<a href=\"more\">单击此处，下载更多的纹理</a>");
        more->setAlignment(Qt::AlignRight);
        more->setFocusPolicy(Qt::NoFocus);
        Body->addLayout(InRow({Text(this, "Label1", "选择纹理:"), more}));
        Body->addWidget(ListView1, 1);
        ListView1->setMinimumSize(ListView1->SizeFor(6, 3));
        auto* const rows = new TRows(this, Body);
        rows->Add({target->button(OwnPixels)});
        rows->Add({target->button(NewLayer)});
        rows->Add("Label2", "应用范围:", {range->button(0), range->button(1)});
        Buttons->insertWidget(0, preview);
        // Without a selection this button is disabled, and range starts on the other one, the
        // whole layer.
        range->button(0)->setEnabled(layer.HasSelection());

        connect(more, &QLabel::linkActivated, this,
                [this] { OpenWebPage(this, "/kvimage/download/index.html"); });
        // A new layer has no preview, so leaving OwnPixels clears and disables the switch. Coming
        // back sets it again, and its toggled signal then leads to Refresh.
        connect(target->button(OwnPixels), &QRadioButton::toggled, this, [this](bool on) {
            preview->setEnabled(on);
            preview->setChecked(on);
        });
        connect(preview, &QCheckBox::toggled, this, &TForm50::Refresh);
        connect(range->button(0), &QRadioButton::toggled, this, &TForm50::Refresh);
        connect(ListView1, &QListWidget::currentRowChanged, this, &TForm50::Refresh);
        // This has to follow the connections above: choosing NewLayer switches OwnPixels off, and
        // that signal is what clears and disables the preview for a layer that is not raster.
        if (layer.Layer().nType != lkRaster) {
            target->button(NewLayer)->setChecked(true);
            target->button(OwnPixels)->setEnabled(false);
        }
    }

private:
    static constexpr int OwnPixels = 0, NewLayer = 1;

    void paintEvent(QPaintEvent*) override
    {
        // Paint events come again and again, but exchange returns false only the first time. The
        // timer of 0 ms lets this event finish before the list is loaded, so the dialog is on
        // screen while the user waits.
        if (!std::exchange(painted, true))
            QTimer::singleShot(0, this, &TForm50::ListTextures);
    }

    void ListTextures()
    {
        const TBusyCursor busy;
        ListView1->Fill(ListContent("Texture", {"*.bmp"}, TContentOf::Program));
        // Choosing a row emits currentRowChanged, so the first texture is previewed at once if the
        // switch is on. In an empty list the row stays at -1.
        ListView1->setCurrentRow(0);
        ListView1->setFocus();
    }

    void Refresh()
    {
        if (preview->isChecked() && ListView1->currentRow() >= 0)
            Preview();
    }

    // The flag passed in is ignored; the range buttons decide whether the selection counts. With
    // no row chosen the command fails without a message.
    bool DoChange(bool) override
    {
        if (ListView1->currentRow() < 0)
            throw TCommandFailed{};
        auto texture = ReadContentBitmap(ListView1->Path(ListView1->currentRow()));
        if (!texture || texture->Empty())
            throw TCommandFailed{"载入图像失败！"};
        const bool selected = range->checkedId() == 0;
        if (target->checkedId() == OwnPixels)
            return (selected ? TextureToLayerWithSelrgn : TextureToLayer)(layer.img, layer.index, *texture);
        texture->SetBits(24);
        AddTextureLayer(*texture, selected);
        return true;
    }

    // The frame is taken from the old layer before the insertion. The rest relies on InsertLayer1
    // making the new layer the current one. A frame at 10, 20 of 300 by 200 pixels gives a bitmap
    // of that size with lx 10 and ly 20.
    void AddTextureLayer(const TBitmap& texture, bool selected)
    {
        TqzImageVcl& img = layer.img;
        const TRect frame = LayerFrame(img, layer.index);
        if (!img.InsertLayer1(layer.index, TBitmap(frame.Width(), frame.Height())))
            throw TCommandFailed{"添加图层失败！"};
        TqzLayer& added = img.CurrentLayer();
        added.lx = frame.left;
        added.ly = frame.top;
        // In linear light a mid grey leaves what lies below almost unchanged, while lighter and
        // darker parts of the texture brighten and darken it.
        added.AC = bmLinearLight;
        layer.document.AddLayerAddHistory("添加图层", img.CurrID);
        img.FillLayerWithBitmap(img.CurrID, texture);
        // The texture fills the whole frame either way; the selection only sets the mask, so the
        // pixels outside it are still in the layer.
        if (selected)
            added.mark8 = MaskIn(img.SelRgn, frame);
        ShowChanges(layer.document, chStack);
    }

    TThumbnailList* const ListView1 = new TThumbnailList(this, "ListView1", 64);
    QButtonGroup* const target =
        Grouped({Radio(this, "Rb1", "将纹理应用到当前图层图像"),
                 Radio(this, "Rb2", "建立一个独立的纹理图层（这样可以不改变现有图层的图像数据）")},
                OwnPixels);
    // The last argument is the button to check, here made from a bool: 0, the selected area, if
    // there is a selection, otherwise 1, the whole layer.
    QButtonGroup* const range = Grouped(
        {Radio(this, "Rb3", "图层中选中的区域"), Radio(this, "Rb4", "整个图层")}, !layer.HasSelection());
    QCheckBox* const preview = Check(this, "Ck1", "预览", true);
    bool painted = false;
};

// Effects > Texture > Texturize
const TCommands commands{{"N251Click", DialogFilter<TForm50>({.Step = "纹理化", .TextLayer = {}})}};
}
}
