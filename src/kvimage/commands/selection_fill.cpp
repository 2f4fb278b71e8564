// Fills the selection with a colour, a layer's picture or a pattern.

#include "commands/selection_commands.h"
#include "docwindow/document_window.h"
#include "paint/painting.h"
#include "paint/pattern_list.h"
#include "raster/planes.h"
#include "shell/main_window.h"
#include "ui/color_box.h"
#include "ui/dialog.h"

namespace kvimage
{
namespace
{
// What to fill with, and how opaque.
class TForm49 : public TDialog
{
public:
    TForm49(QWidget* parent, const TqzImageVcl& img, TColor color) : TDialog(parent, "填充选区"), img(img)
    {
        setObjectName("TForm49");
        QStringList layers;
        // The list follows the order of the layers, so its index serves as the layer's index in
        // Picture.
        for (int i = 0; i < img.LayerCount; ++i)
            layers << img.Layers[i].nName;
        Rb1 = Radio(this, "Rb1", "填充颜色:", true);
        Cor1 = Named(new TColorBox(this, true), "Cor1");
        Cor1->SetSelected(color);
        Rb2 = Radio(this, "Rb2", "填充图层图形:");
        CB = List(this, "CB", layers, img.LayerCount - 1);
        CB->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        QRadioButton* const Rb3 = Radio(this, "Rb3", "填充图案:");
        patterns = new TPatternPicker(this);
        SpinEdit1 = Spin(this, "SpinEdit1", 0, 100, 100);

        QHBoxLayout* const opacity = InRow({SpinEdit1, Text(this, "Label3", "%")});
        opacity->addStretch();
        auto* const form = new QGridLayout;
        // Fills the grid two to a row. The seventh control lands in row 3, column 0, which leaves
        // column 1 there for the opacity added below.
        for (int i = 0; QWidget * control : std::initializer_list<QWidget*>{
                            Rb1, Cor1, Rb2, CB, Rb3, patterns, Text(this, "Label2", "不透明度:")}) {
            form->addWidget(control, i / 2, i % 2);
            ++i;
        }
        form->addLayout(opacity, 3, 1);
        Body->addLayout(form);
        // Choosing a colour, a layer or a pattern also picks the radio button beside it.
        connect(Cor1, &TColorBox::Chosen, Rb1, &QRadioButton::click);
        connect(CB, &QComboBox::activated, Rb2, &QRadioButton::click);
        connect(patterns, &TPatternPicker::Chosen, Rb3, &QRadioButton::click);
    }

    double Opacity() const { return SpinEdit1->Value() / 100.0; }
    TColor Color() const { return Cor1->Selected(); }

    // No value for a colour; an empty bitmap when the choice has no pixels.
    std::optional<TBitmap> Picture() const
    {
        if (Rb1->isChecked())
            return std::nullopt;
        // Rb3 needs no member: when neither Rb1 nor Rb2 is checked, the pattern is meant.
        if (!Rb2->isChecked())
            return patterns->Pattern();
        const TqzLayer& layer = img.Layers[CB->currentIndex()];
        // An adjustment layer gives the empty bitmap, which F4Click treats as a failure. Other
        // layers give their colours and their alpha plane joined in one bitmap.
        return layer.IsAdjustment() ? TBitmap() : Joined(layer.Data, layer.mark8, img.Threads());
    }

private:
    // Only a reference, so the image must outlive the dialog: Picture reads the layer when it is
    // called, not when the dialog opens.
    const TqzImageVcl& img;
    QRadioButton *Rb1, *Rb2;
    TColorBox* Cor1;
    QComboBox* CB;
    TPatternPicker* patterns;
    TSpinEdit* SpinEdit1;
};

// Picks one of four fills: with the colour or a picture, on the layer or on its mask. Without a
// picture the colour counts; with one the colour is ignored.
bool Fill(TqzImageVcl& img, bool mask, const std::optional<TBitmap>& picture, TColor color, double opacity)
{
    const int layer = img.CurrID;
    if (!picture)
        return mask ? img.FillselrgnToMask(layer, color, opacity) : img.Fillselrgn(layer, color, opacity);
    if (!mask)
        return img.FillSelRgnWithBitmap(layer, *picture, opacity);
    const QScopedValueRollback selection(img.SelRgn); // restored after the fill, which cuts it to the layer
    return img.FillSelRgnWithBitmapToMask(layer, *picture, opacity);
}

// Select > Fill selection
void F4Click(TForm1& main)
{
    TForm2* const document = SelectedDocument(main);
    if (!document)
        return;
    TqzImageVcl& img = *document->qzImg;
    // The layer itself must allow changes only when the fill goes to it and not to its mask.
    const bool mask = PaintsOnMask(*document);
    if (!mask && !CanSetLayerEff(main, img.CurrID))
        return;
    TForm49 dialog(&main, img, main.ToolOptions().ForeColor);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    RunCommand(main, {.Status = "正在填充选定区域..."}, [&](TForm2&) {
        // The picture is fetched before RecordPainting, so an empty one ends the command before a
        // step is recorded for a fill that cannot happen.
        const std::optional<TBitmap> picture = dialog.Picture();
        if (picture && picture->Empty())
            throw TCommandFailed();
        RecordPainting(*document, "填充", {});
        return Fill(img, mask, picture, dialog.Color(), dialog.Opacity());
    });
}

const TCommands commands{{"F4Click", F4Click}};
}
}
