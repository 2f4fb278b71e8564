// New: an empty document from the last choices.

#include "codecs/pictures.h"
#include "docwindow/document_window.h"
#include "filecmd/documents.h"
#include "filecmd/new_image.h"
#include "platform/memory.h"
#include "platform/settings.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/toolbox.h"

namespace kvimage
{
static const QString Section = "New";

// The values stand in the order of the fields of TNewImage. Width and height are kept as typed,
// since they may be fractions in a unit other than pixels.
static TNewImage LastChoices()
{
    return {RegReadStr(Section, "Width", "400"),  RegReadStr(Section, "Height", "300"),
            Setting(Section, "Index1", 0),        Setting(Section, "Index2", 0),
            Setting(Section, "DPI", ScreenDpi()), Setting(Section, "Background", 0),
            RegReadStr(Section, "BackImage", {})};
}

// The keys must match those in LastChoices.
static void Remember(const TNewImage& image)
{
    RegWriteValues(Section, {{"Width", image.Width},
                             {"Height", image.Height},
                             {"Index1", QString::number(image.WidthUnit)},
                             {"Index2", QString::number(image.HeightUnit)},
                             {"DPI", QString::number(image.DPI)},
                             {"Background", QString::number(image.Background)},
                             {"BackImage", image.BackImage}});
}

static bool Create(TqzImageVcl& img, const TNewImage& image, TColor backcolor)
{
    const int width = LengthInPixels(image.Width, image.WidthUnit, image.DPI).value_or(0);
    const int height = LengthInPixels(image.Height, image.HeightUnit, image.DPI).value_or(0);
    const TColor color = image.Background == TNewImage::BackColor ? backcolor : clWhite;
    const bool filled = image.Background != TNewImage::Transparent;
    // The dialog checks only that the size is not zero, so sizes too large for memory are stopped
    // here, before the layers are created.
    if (BytesToWorkOn(width, height) >= MostBitmapBytes() ||
        !img.CreatePicLayers(filled, color, 24, width, height))
        return false;
    // The layer is already white at this point. A background picture that can't be loaded leaves
    // it so, and the document is still made.
    if (image.Background == TNewImage::Picture)
        if (auto picture = LoadPicture(image.BackImage)) {
            // A 32-bit picture goes in as it is; other depths, such as 8 bits with a palette, are
            // converted to 24 first.
            if (picture->Bits() != 32)
                picture->SetBits(24);
            img.FillLayerWithBitmap(0, *picture);
        }
    img.BackType = 0;
    img.PicDPI = image.DPI;
    return img.UpdateShowBmp();
}

// File > New
static void N1Click(TForm1& main)
{
    main.BeforeCommand();
    TfrmNew dialog(&main, LastChoices());
    if (ShowDialog(dialog) != QDialog::Accepted) {
        // The template button closes the dialog by rejecting it, so that wish has to be told apart
        // from a plain cancel here.
        if (dialog.FromTemplate())
            main.RunItem("M2");
        return;
    }
    const TNewImage image = dialog.Values();
    const TWorking working(main, "正在创建图像...");
    const bool made = MakeDocument(main, [&](TForm2& document) {
        document.SetUnnamed(UnnamedCaption(document));
        return Create(*document.qzImg, image, main.Tools().BackColor());
    });
    // Choices that led to no document are not stored, so the next dialog does not start with a
    // size that failed.
    if (made)
        Remember(image);
    else
        ShowError(&main, "创建图像失败！");
}

static const TCommands commands{{"N1Click", N1Click}};
}
