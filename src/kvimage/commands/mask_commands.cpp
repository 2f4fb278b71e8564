// Layer > Layer mask, which the layers palette offers twice more.

#include "commands/mask_commands.h"

#include "codecs/bmp.h"
#include "docwindow/document_window.h"
#include "model/selection.h"
#include "platform/canvas.h"
#include "platform/files.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/clipboard.h"
#include "ui/dialog.h"
#include "ui/file_dialog.h"
#include "ui/load_source.h"

namespace kvimage
{
// Shared by the mask commands. It names no Changes, so the default of TCommandRun applies to them.
static const TCommandRun Masking{.Status = "正在设置图层蒙板..."};

// The document may be const, yet the layer that comes back can be changed. MaskedLayer makes use
// of this.
static TqzLayer& Current(const TForm2& document)
{
    return document.qzImg->CurrentLayer();
}

// Gives the layer a mask of its full size. New parts are white, so nothing looks different afterwards.
static TBitmap& FullMask(TForm2& document)
{
    const TRect frame = LayerFrame(*document.qzImg, document.qzImg->CurrID);
    TqzLayer& layer = Current(document);
    // An existing mask is resized and a missing one is created. UseMark is set only afterwards,
    // since it decides between the two.
    if (layer.UseMark)
        layer.Mark.SetSize(frame.Width(), frame.Height());
    else
        layer.Mark = TBitmap(frame.Width(), frame.Height());
    layer.UseMark = true;
    return layer.Mark;
}

// Runs `draw` on a mask of the layer's full size. If the mask is new and `second` is given, two
// steps are recorded: one before the white mask appears and one before it is drawn on. Undo can
// then stop at the white mask.
void DrawIntoMask(TForm1& main, const QString& step, const QString& second,
                  const std::function<bool(TqzImageVcl&, TBitmap&)>& draw)
{
    RunCommand(main, Masking, [&](TForm2& document) {
        TqzImageVcl& img = *document.qzImg;
        // Must be noted before FullMask, which sets UseMark in either case.
        const bool created = !Current(document).UseMark;
        document.AddLayerMaskChangeHistory(step, img.CurrID);
        TBitmap& mask = FullMask(document);
        if (created && !second.isEmpty())
            document.AddLayerMaskChangeHistory(second, img.CurrID);
        return draw(img, mask);
    });
}

// The names are in the order of the stack, so a row in a list made from them is also the index of
// the layer. N256Click depends on this.
QStringList LayerNames(const TqzImageVcl& img)
{
    QStringList names;
    for (int i = 0; i < img.LayerCount; ++i)
        names << img.Layers[i].nName;
    return names;
}

void SaveBitmapAs(QWidget* parent, const QString& title, const QString& type, const QString& name,
                  const TBitmap& bitmap)
{
    TFileDialog dialog(parent, title, {{type, {"bmp"}}}, QFileDialog::AcceptSave);
    if (!name.isEmpty())
        dialog.SetFileName(name);
    // The bitmap is encoded and written only once the dialog has been accepted. Cancelling gives
    // no message, but a failed write does.
    if (ShowDialog(dialog) == QDialog::Accepted && !ReplaceFile(dialog.FileName(), WriteBmp(bitmap)))
        ShowError(parent, "保存文件失败！");
}

namespace
{
const QString AddStep = "添加蒙板", SetStep = "设置蒙板";

// The current layer, if it has a mask.
TqzLayer* MaskedLayer(TForm1& main)
{
    // Null stands both for no document and for a layer without a mask, so callers need a single
    // test.
    const TForm2* const document = CommandDocument(main);
    return document && Current(*document).UseMark ? &Current(*document) : nullptr;
}

// Reveal all, Hide all
template <uint8_t Value> void FillMaskClick(TForm1& main)
{
    // Filling with 0 asks for a second step, because it changes the new white mask. Filling with
    // 255 leaves a new mask as it was, so one step is enough.
    DrawIntoMask(main, AddStep, Value == 0 ? AddStep : QString(), [](TqzImageVcl&, TBitmap& mask) {
        mask.Fill(Value);
        return true;
    });
}

// From the selection
void N258Click(TForm1& main)
{
    if (CommandDocument(main) && IsMet(main, "selection"))
        DrawIntoMask(main, SetStep, {}, [](TqzImageVcl& img, TBitmap& mask) {
            // The selection is taken within the frame of the layer, so it has the size of the mask
            // and is drawn at 0, 0.
            TCanvas(mask).Draw(0, 0, MaskIn(img.SelRgn, LayerFrame(img, img.CurrID)));
            return true;
        });
}

// The layer whose colours become the mask.
class TForm54 : public TDialog
{
public:
    // The last row, which is the topmost layer, is chosen at first.
    TForm54(QWidget* parent, const QStringList& layers)
        : TDialog(parent, "从图层中载入蒙板"), Cb1(List(this, "Cb1", layers, layers.size() - 1))
    {
        setObjectName("TForm54");
        Body->addWidget(Text(this, "Label1", "选择要复制为蒙板的图层:"));
        Body->addWidget(Cb1);
        Cb1->setMinimumWidth(280);
    }
    QComboBox* const Cb1;
};

// From another layer
void N256Click(TForm1& main)
{
    const TForm2* const document = CommandDocument(main);
    if (!document)
        return;
    TForm54 dialog(&main, LayerNames(*document->qzImg));
    if (ShowDialog(dialog) == QDialog::Accepted)
        DrawIntoMask(main, SetStep, {}, [&](TqzImageVcl& img, TBitmap& mask) {
            const TqzLayer& source = img.Layers[dialog.Cb1->currentIndex()];
            const TRect frame = LayerFrame(img, img.CurrID);
            // The mask is set to 0 first, so the parts that the source does not cover hide the
            // layer. An adjustment as the source leaves the whole mask at 0.
            mask.Fill(0);
            // The place is converted from the canvas to the mask: a source at 50 over a layer that
            // starts at 20 is drawn at 30.
            if (!source.IsAdjustment())
                TCanvas(mask).Draw(source.lx - frame.left, source.ly - frame.top, source.Data);
            return true;
        });
}

// A picture that could not be read and an empty one give the same message, before any step is
// recorded. SetMarkPic stores the mask in the layer itself, so the bitmap that DrawIntoMask hands
// over is not used.
void StretchIntoMask(TForm1& main, const std::optional<TBitmap>& picture)
{
    if (!picture || picture->Empty())
        ShowError(&main, "载入图像失败！");
    else
        DrawIntoMask(main, AddStep, AddStep,
                     [&](TqzImageVcl& img, TBitmap&) { return img.SetMarkPic(img.CurrID, *picture); });
}

// From the clipboard
void N213Click(TForm1& main)
{
    if (CommandDocument(main))
        StretchIntoMask(main, GetBmpFromClipboard1());
}

// From a file
void N73Click(TForm1& main)
{
    if (!CommandDocument(main))
        return;
    const QString path =
        ChooseFile(&main, "选择蒙板图片",
                   {{"所有支持的蒙板图片格式", {"bmp", "gif", "jpg", "jpeg", "png", "wmf", "emf"}}});
    // An empty path means that the user cancelled, which is no error.
    if (path.isEmpty())
        return;
    auto file = ReadPicture(path);
    // A failed read is passed on as an empty optional, so StretchIntoMask shows the message for
    // it.
    StretchIntoMask(main, file ? std::optional(AsSeen(std::move(*file))) : std::nullopt);
}

// Returns true so that it can serve as a whole command in R3Click and as the last part of one in
// MaskToAlpha.
bool RemoveMask(TForm2& document)
{
    document.AddLayerMaskChangeHistory("删除蒙板", document.qzImg->CurrID);
    Current(document).UseMark = false;
    Current(document).Mark = {};
    return true;
}

// Remove
void R3Click(TForm1& main)
{
    if (MaskedLayer(main))
        RunCommand(main, Masking, RemoveMask);
}

// Replace the alpha channel by the mask, Apply the mask to the alpha channel
THandler MaskToAlpha(const QString& step, unsigned parts, bool (TqzImageVcl::*change)(int))
{
    // Both commands use up the mask and differ only in the method passed in. The step for `parts`
    // comes before the change, and RemoveMask then adds its own. If the change fails, the mask
    // stays.
    return [=](TForm1& main) {
        if (const TqzLayer* const layer = MaskedLayer(main); layer && !layer->IsAdjustment())
            RunCommand(main, Masking, [&](TForm2& document) {
                TqzImageVcl& img = *document.qzImg;
                document.AddLayerChangeHistory(step, img.CurrID, parts);
                return (img.*change)(img.CurrID) && RemoveMask(document);
            });
    };
}

// Turn the alpha channel into the mask, Apply the alpha channel to the mask
template <bool Replaces> void AlphaToMaskClick(TForm1& main)
{
    if (const TForm2* const active = CommandDocument(main); active && !Current(*active).IsAdjustment())
        RunCommand(main, Masking, [](TForm2& document) {
            TqzImageVcl& img = *document.qzImg;
            TqzLayer& layer = Current(document);
            document.AddLayerChangeHistory(SetStep, img.CurrID, lpColors | lpAlpha);
            // The mask now has the full size of the layer, so the alpha channel fits at 0, 0.
            TBitmap& mask = FullMask(document);
            document.AddLayerMaskChangeHistory(SetStep, img.CurrID);
            if (Replaces)
                TCanvas(mask).Draw(0, 0, layer.mark8);
            else if (!img.ApplyMask8ToMask(img.CurrID))
                return false;
            // The alpha channel becomes opaque last, after the mask has taken it over. Otherwise
            // it would be lost, and if both stayed the transparency would count twice.
            layer.mark8.Fill(255);
            return true;
        });
}

// Copy the mask to the clipboard
void N223Click(TForm1& main)
{
    // Copying only reads the mask, so it runs outside RunCommand and records no step.
    if (const TqzLayer* const layer = MaskedLayer(main))
        CopyPlainPicture(layer->Mark);
}

// Save the mask as
void N188Click(TForm1& main)
{
    if (const TqzLayer* const layer = MaskedLayer(main))
        SaveBitmapAs(&main, "保存蒙板图片", "位图文件", {}, layer->Mark);
}

const TNeeds needs{{"clipboard-picture", [](TForm1&) { return ClipboardHasPicture(); }}};

// Names that share a handler, such as R3Click and N108Click, are the same command offered in
// different places.
const TCommands commands{
    {"N47Click", FillMaskClick<255>},
    {"N109Click", FillMaskClick<255>},
    {"N48Click", FillMaskClick<0>},
    {"N110Click", FillMaskClick<0>},
    {"N258Click", N258Click},
    {"N256Click", N256Click},
    {"N213Click", N213Click},
    {"N73Click", N73Click},
    {"F3Click", N73Click},
    {"R3Click", R3Click},
    {"N108Click", R3Click},
    {"Alpha2Click", MaskToAlpha("替换Alpha通道", lpAlpha | lpMask, &TqzImageVcl::ReplaceLayerMasktoMask8)},
    {"Alpha7Click", MaskToAlpha("应用模板", lpColors | lpAlpha, &TqzImageVcl::ApplyMaskToMask8)},
    {"Alpha4Click", AlphaToMaskClick<true>},
    {"Alpha8Click", AlphaToMaskClick<false>},
    {"N223Click", N223Click},
    {"N188Click", N188Click},
};
}
}
