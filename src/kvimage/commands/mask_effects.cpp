// Effects > Mask effects, and the weave as an effect on the pixels.

#include "commands/mask_commands.h"
#include "docwindow/document_window.h"
#include "filters/frame.h"
#include "model/blend.h"
#include "model/selection.h"
#include "raster/gradients.h"
#include "raster/weave.h"
#include "shell/main_window.h"
#include "ui/color_dialog.h"

namespace kvimage
{
namespace
{
// Draws banded and woven patterns, inverts masks, and can multiply the weave straight into a
// layer's pixels. For the two pattern masks, PatternMask takes the document, shows the dialog
// sized for the current layer, and after OK hands the dialog's Draw to DrawIntoMask, which records
// the step and supplies the mask. N504Click reuses the weave dialog but draws into a temporary
// bitmap and works on the colours through ApplyFilter. The dialogs hold nothing but their fields,
// so Draw has to run while the dialog still exists.
TRect CurrentFrame(const TForm2& document)
{
    return LayerFrame(*document.qzImg, document.qzImg->CurrID);
}

// Four buttons, named from Button<first> on, that set a field to a fraction of a length.
QWidget* FractionButtons(TSpinEdit* field, int first, const QString& caption, std::array<int, 4> parts,
                         const std::function<int()>& length)
{
    // The buttons get the field's parent, and their names count up from `first`, so two groups in
    // one dialog need ranges that don't overlap.
    auto* const buttons = new QWidget(field->parentWidget());
    auto* const row = new QHBoxLayout(buttons);
    row->setContentsMargins({});
    for (const int part : parts) {
        QPushButton* const button = Button(buttons, QString("Button%1").arg(first++), caption.arg(part));
        button->setFixedWidth(68);
        row->addWidget(button);
        // `length` is called at each click, not when the button is made, so it can follow a choice
        // made in between. The division drops the remainder: a length of 310 with part 20 gives
        // 15.
        QObject::connect(button, &QPushButton::clicked, field, [=] { field->SetValue(length() / part); });
    }
    return buttons;
}

// Bands that each run from one colour to another.
class TForm44 : public TDialog
{
public:
    TForm44(QWidget* parent, const TRect& frame) : TDialog(parent, "创建遮蔽蒙板")
    {
        setObjectName("TForm44");
        auto* const rows = new TRows(this, Body);
        rows->Add("Label1", "颜色1:", {PBColor1});
        rows->Add("Label2", "颜色2:", {PBColor2});
        // `frame` is copied into the lambda because the constructor's reference may be gone by the
        // time a button is clicked. Rb1 is read through `this` at that moment: on a layer of 400
        // by 300, 1/10 gives 30 for horizontal bands and 40 for vertical ones.
        const auto length = [=, this] { return Rb1->isChecked() ? frame.Height() : frame.Width(); };
        QLabel* const Label3 = rows->Add(
            "Label3", "高度:",
            {SpinEdit1, new QLabel("像素"), FractionButtons(SpinEdit1, 1, "1/%1", {10, 15, 20, 25}, length)});
        rows->Add({Rb1, Radio(this, "Rb2", "垂直遮蔽")});
        // Rb1 changes state whichever of the two directions is chosen, so Rb2 needs no connection
        // and no member.
        connect(Rb1, &QRadioButton::toggled, this, [=](bool on) { Label3->setText(on ? "高度:" : "宽度:"); });
    }

    bool Draw(TBitmap& mask) const
    {
        // Both functions must keep the same signature, since the condition picks one to call. Its
        // result goes back to DrawIntoMask.
        return (Rb1->isChecked() ? DrawBlindsH : DrawBlindsV)(mask, SpinEdit1->Value(), PBColor1->SelColor(),
                                                              PBColor2->SelColor());
    }

private:
    TPBColor* const PBColor1 = ColorButton(this, "PBColor1", clBlack);
    TPBColor* const PBColor2 = ColorButton(this, "PBColor2", clWhite);
    TSpinEdit* const SpinEdit1 = Spin(this, "SpinEdit1", 1, 10000, 20);
    QRadioButton* const Rb1 = Radio(this, "Rb1", "水平遮蔽", true);
};

// The gaps and strips of a weave.
class TForm45 : public TDialog
{
public:
    TForm45(QWidget* parent, const TRect& frame) : TDialog(parent, "创建编织效果蒙板")
    {
        setObjectName("TForm45");
        // Unlike in TForm44, each field has one fixed length, the frame's width for `c` and its
        // height for `d`. The first numbers 1 and 5 yield Button1 to Button4 and Button5 to
        // Button8.
        const auto fractions = [](TSpinEdit* field, int first, int length) {
            return FractionButtons(field, first, "1/%1 宽", {5, 10, 15, 20}, [=] { return length; });
        };
        auto* const rows = new TRows(this, Body);
        rows->Add("Label1", "水平间隙:", {a, new QLabel("像素")});
        rows->Add("Label2", "水平宽度:", {c, new QLabel("像素"), fractions(c, 1, frame.Width())});
        rows->Add("Label3", "垂直间隙:", {b, new QLabel("像素")});
        rows->Add("Label4", "垂直高度:", {d, new QLabel("像素"), fractions(d, 5, frame.Height())});
    }

    // A weave without a period is black, which is no failure.
    bool Draw(TBitmap& bitmap) const
    {
        // The two gaps go first and then the two strip sizes, which is not the order of the rows
        // on screen.
        DrawWeavePattern(bitmap, a->Value(), b->Value(), c->Value(), d->Value());
        return true;
    }

private:
    TSpinEdit* const a = Spin(this, "SpinEdit1", 0, 10000, 25);
    TSpinEdit* const c = Spin(this, "SpinEdit2", 0, 10000, 75);
    TSpinEdit* const b = Spin(this, "SpinEdit3", 0, 10000, 25);
    TSpinEdit* const d = Spin(this, "SpinEdit4", 0, 10000, 75);
};

// Effects > Mask effects > Banded mask, Weave mask
template <class TForm> THandler PatternMask(const QString& secondstep)
{
    // The handler outlives this call, so it keeps its own copy of `secondstep`.
    return [=](TForm1& main) {
        const TForm2* const document = CommandDocument(main);
        if (!document)
            return;
        TForm dialog(&main, CurrentFrame(*document));
        if (ShowDialog(dialog) == QDialog::Accepted)
            DrawIntoMask(main, "设置蒙板", secondstep,
                         [&](TqzImageVcl&, TBitmap& mask) { return dialog.Draw(mask); });
    };
}

// Effects > Mask effects > Invert the mask
void N201Click(TForm1& main)
{
    // DrawIntoMask by itself would give a layer without a mask a white one, and inverting would
    // then turn it black.
    if (IsMet(main, "mask"))
        DrawIntoMask(main, "蒙板反色", {}, [](TqzImageVcl&, TBitmap& mask) {
            // Works on whole rows of bytes in place: 0 becomes 255 and 200 becomes 55. Running it
            // twice restores the mask.
            for (int y = 0; y < mask.Height(); ++y)
                std::transform(mask.Row(y), mask.Row(y) + mask.RowBytes(), mask.Row(y),
                               std::bit_not<uint8_t>());
            return true;
        });
}

// Effects > Other > Weave
void N504Click(TForm1& main)
{
    const TFilter filter = Reshaping("编织效果");
    TForm2* const document = FilterDocument(main, filter);
    if (!document)
        return;
    TForm45 dialog(&main, CurrentFrame(*document));
    if (ShowDialog(dialog) == QDialog::Accepted)
        ApplyFilter(*document, filter, [&] {
            // The layer is looked up when the step runs. The transform below reads as many pattern
            // bytes as a row of `data` holds, so the pattern's rows must be at least that long.
            TBitmap& data = document->qzImg->CurrentLayer().Data;
            TBitmap pattern = TBitmap::Raw(data.Width(), data.Height());
            dialog.Draw(pattern);
            for (int y = 0; y < data.Height(); ++y)
                std::transform(data.Row(y), data.Row(y) + data.RowBytes(), pattern.Row(y), data.Row(y), Mul);
            return true;
        });
}

const TCommands commands{
    {"N201Click", N201Click},
    {"N224Click", PatternMask<TForm44>("设置蒙板")},
    {"N228Click", PatternMask<TForm45>("编织蒙板")},
    {"N504Click", N504Click},
};
}
}
