// The commands that resample or crop the whole picture, and its backdrop.

#include "commands/size_dialog.h"
#include "docwindow/document_window.h"
#include "filters/histogram.h"
#include "layerstyle/layer_style.h"
#include "platform/numbers.h"
#include "platform/texts.h"
#include "shell/commands.h"
#include "shell/toolbox.h"
#include "shell/work_time.h"

#include <QGroupBox>

namespace kvimage
{
namespace
{
// The picture's size in pixels and on paper. Each field follows the others.
class TForm8 : public TSizeDialog
{
public:
    // DPI is read back from the spin box rather than from the dpi argument, so 100 percent in the
    // print fields refers to the value the box shows at the start. That works because SpinEdit1 is
    // declared before DPI and is therefore initialised first. Keep that order.
    TForm8(QWidget* parent, TSize old, int dpi)
        : TSizeDialog(parent, "TForm8", "图像大小", old, 0), SpinEdit1(Spin(this, "SpinEdit1", 1, 3000, dpi)),
          Cb3(ZoomMethodList(this, "Windows 提供的平滑缩放")),
          CheckBox1(Check(this, "CheckBox1", "重定图像像素:", true)),
          prints{PrintSide("Edit4", "Cb4", old.width), PrintSide("Edit3", "Cb5", old.height)},
          DPI(SpinEdit1->Value())
    {
        AddSizeRows(*Group("像素大小"));
        TRows* const paper = Group("文档大小");
        paper->Add("Label4", "宽度:", {prints[0].Edit, prints[0].Unit});
        paper->Add("Label3", "高度:", {prints[1].Edit, prints[1].Unit});
        paper->Add("Label5", "分辩率:", {SpinEdit1, new QLabel("像素/英寸")});
        SpinEdit1->setFixedWidth(sides[0].Edit->width());
        auto* const rows = new TRows(this, Body);
        rows->Add({CheckBox1});
        rows->Add("Label6", "缩放方法:", {Cb3});

        for (const int side : {0, 1}) {
            ShowPrintSize(side);
            // A typed print size has two meanings. With resampling on it sets the pixels at a
            // fixed resolution, and with resampling off it sets the resolution at fixed pixels.
            OnEdit(prints[side].Edit,
                   [=, this] { Resamples() ? PixelsFollowPrint(side) : ResolutionFollowsPrint(side); });
            // A new unit only restates the same size. Nothing but the text of that one field
            // changes.
            connect(prints[side].Unit, &QComboBox::currentIndexChanged, this,
                    [=, this] { ShowPrintSize(side); });
        }
        connect(SpinEdit1, &TSpinEdit::Changed, this, &TForm8::ResolutionChanged);
        connect(CheckBox1, &QCheckBox::toggled, this, &TForm8::CheckBox1Click);
    }

    TSpinEdit* const SpinEdit1;
    QComboBox* const Cb3;

private:
    // The units of the size on paper: percent, or how many of them make an inch.
    static constexpr int PrintPercent = 0;
    // The index is the row in the unit list of PrintSide, so both must keep the same order. The 0
    // only fills the place of percent, and each use tests for PrintPercent before it reads or
    // divides by an entry.
    static constexpr double PerInch[] = {0, 1, 2.54, 25.4};

    TSide PrintSide(const QString& edit, const QString& unit, int old)
    {
        return {NumberEdit(this, edit), List(this, unit, {"百分比", "英寸", "厘米", "毫米"}, 2), old};
    }

    TRows* Group(const QString& title)
    {
        auto* const box = new QGroupBox(title, this);
        Body->addWidget(box);
        auto* const rows = new TRows(box);
        // Both groups reserve the width of the same label, so their fields line up although each
        // group has a grid of its own.
        rows->setColumnMinimumWidth(0, fontMetrics().horizontalAdvance("分辩率:"));
        return rows;
    }

    bool Resamples() const { return CheckBox1->isChecked(); }
    int PrintUnit(int side) const { return prints[side].Unit->currentIndex(); }
    QString PercentText(double percent) const override { return NumberText(percent); }

    // FollowRatio has to come first, because ShowPrintSize reads the pixels of the other side from
    // its field. Without the ratio the other side keeps its size, so its print field is left
    // alone.
    void SideChanged(int side) override
    {
        FollowRatio(side);
        ShowPrintSize(side);
        if (Ck2->isChecked())
            ShowPrintSize(1 - side);
    }

    // Without resampling, the size on paper grows as the resolution falls.
    void ShowPrintSize(int side)
    {
        // While the pixel field holds nothing usable, the print field keeps its last text.
        const auto exact = PixelsOf(side);
        if (!exact)
            return;
        // Pixels are rounded before the conversion, so the print size belongs to a whole number of
        // pixels. For example, 1200 pixels at 300 per inch are 4 inches, shown as 10.16
        // centimetres.
        const double pixels = NearestUp(*exact), d = SpinEdit1->Value();
        // With resampling, percent compares the pixels with the old ones. Without it the pixels
        // are fixed and only the resolution counts: from 300 down to 150 the print doubles, 300 /
        // 150 * 100 = 200.
        const double percent = (Resamples() ? pixels / sides[side].Old : DPI / d) * 100;
        Write(
            prints[side].Edit,
            NumberText(PrintUnit(side) == PrintPercent ? percent : pixels / d * PerInch[PrintUnit(side)], 2));
    }

    // Writes a pixel count in whatever unit the field has now: 800 of 1600 pixels appear as 800
    // or, in percent, as 50.
    void ShowPixels(int side, double pixels)
    {
        const bool percent = sides[side].Unit->currentIndex() == Percent;
        Write(sides[side].Edit, NumberText(percent ? pixels / sides[side].Old * 100 : pixels));
    }

    // The reverse of ShowPrintSize: 10.16 centimetres at 300 per inch give 10.16 * 300 / 2.54 =
    // 1200 pixels. Rounding also absorbs what the two decimals of the field lose. The result is
    // empty when the field holds no number.
    std::optional<double> PrintedPixels(int side) const
    {
        const auto value = NumberIn(prints[side].Edit);
        if (!value)
            return {};
        return NearestUp(PrintUnit(side) == PrintPercent
                             ? sides[side].Old * *value / 100
                             : *value * SpinEdit1->Value() / PerInch[PrintUnit(side)]);
    }

    // Runs while the user types a print size with resampling on. The typed field itself is not
    // rewritten, so the text does not change under the cursor.
    void PixelsFollowPrint(int side)
    {
        const auto pixels = PrintedPixels(side);
        if (!pixels)
            return;
        ShowPixels(side, *pixels);
        if (Ck2->isChecked()) {
            // The other side is worked out from the old proportions, not from its current field.
            // In a picture of 1600 x 1200, a width of 800 gives 800 * 1200 / 1600 = 600.
            ShowPixels(1 - side, NearestUp(*pixels * sides[1 - side].Old / sides[side].Old));
            ShowPrintSize(1 - side);
        }
    }

    void ResolutionFollowsPrint(int side)
    {
        // An unreadable field counts as 0, and 0 is ignored because the value is a divisor below.
        const double value = NumberIn(prints[side].Edit).value_or(0);
        if (value == 0)
            return;
        // The pixels stay, so a larger print means a lower resolution: 1200 pixels on 4 inches
        // give 300, and 200 percent of a print that began at 300 gives 150.
        const double d = PrintUnit(side) == PrintPercent
                             ? DPI / (value / 100)
                             : sides[side].Old / (value / PerInch[PrintUnit(side)]);
        // Without the blocker, ResolutionChanged would run and rewrite both print fields,
        // including the one being typed in.
        const QSignalBlocker quiet(SpinEdit1);
        // The limit is applied before the conversion to a whole number, since a very small print
        // size can give a resolution far beyond the range of the box.
        SpinEdit1->SetValue(HalfUp(std::min(d, 3000.0)));
        ShowPrintSize(1 - side);
    }

    // With resampling on, a length on paper is kept and the pixels follow: 10.16 centimetres are
    // 1200 pixels at 300 but 600 at 150. With it off, the pixels are kept and the print sizes are
    // rewritten.
    void ResolutionChanged()
    {
        // The box can be empty or 0 while a number is being typed. The resolution is a divisor in
        // ShowPrintSize, so such a state is passed over.
        if (LenientInt(SpinEdit1->text()) == 0)
            return;
        for (const int side : {0, 1}) {
            const auto pixels = PrintedPixels(side);
            if (!Resamples()) {
                ShowPrintSize(side);
            } else if (pixels && PrintUnit(side) != PrintPercent) {
                ShowPixels(side, *pixels);
                // A side in percent has no length to keep. It follows the side that has one, and
                // then its percentage is shown again. If both sides are in percent, the pixels do
                // not depend on the resolution and nothing changes.
                if (PrintUnit(1 - side) == PrintPercent) {
                    FollowRatio(side);
                    ShowPrintSize(1 - side);
                }
            }
        }
    }

    // Switching resampling off locks the pixel fields and puts the old size back, so that only the
    // resolution can still change.
    void CheckBox1Click(bool on)
    {
        for (const int side : {0, 1}) {
            sides[side].Edit->setEnabled(on);
            if (!on) {
                // The unit is set before the number, because ShowPixels writes in the unit it
                // finds. ShowPrintSize comes last, as it reads the pixel field.
                sides[side].Unit->setCurrentIndex(Pixels);
                ShowPixels(side, sides[side].Old);
            }
            ShowPrintSize(side);
        }
    }

    QCheckBox* const CheckBox1;
    const std::array<TSide, 2> prints;
    const int DPI; // at the start
};

void ResampleImage(TForm1& main, TSize size, int method, int dpi)
{
    RunCommand(main, {.Changes = chCanvas, .Failure = "缩放图像失败！", .Status = "正在缩放图像..."},
               [&](TForm2& document) {
                   TqzImageVcl& img = *document.qzImg;
                   document.AddFileChangeHistory("缩放图像");
                   const TWorkTime time(main);
                   // Copied before ZoomImage, because the factor for the layer styles compares the
                   // new size with this one.
                   const TSize former{img.PicWidth, img.PicHeight};
                   // With an unchanged size the pixels are not touched, and the command just
                   // stores the new resolution.
                   if (size != former && !img.ZoomImage(size.width, size.height, uint8_t(method)))
                       return false;
                   // Styles take one factor for both directions, the geometric mean of the two.
                   // Four times the width at the same height gives sqrt(4 * 1) = 2. The division
                   // starts with a double, so no fraction is cut off.
                   ScaleAllLayerStyles(
                       img, std::sqrt(double(size.width) / former.width * size.height / former.height));
                   RefAllLayerStyles(img);
                   img.PicDPI = dpi;
                   return true;
               });
}

// Image > Image size > Resize the whole picture
void N19Click(TForm1& main)
{
    const TForm2* const document = CommandDocument(main);
    if (!document)
        return;
    const TqzImageVcl& img = *document->qzImg;
    TForm8 dialog(&main, {img.PicWidth, img.PicHeight}, img.PicDPI);
    if (ShowDialog(dialog) == QDialog::Accepted)
        ResampleImage(main, dialog.Size, dialog.Cb3->currentIndex(), dialog.SpinEdit1->Value());
}

// Image > Enlarge or reduce the area or the sides > the factor, which is the item's Tag
template <bool Enlarges, bool Area> void ZoomClick(TForm1& main)
{
    const TForm2* const document = CommandDocument(main);
    if (!document)
        return;
    const TqzImageVcl& img = *document->qzImg;
    // The factor comes from the menu item that was clicked, so one handler serves a whole submenu.
    // Enlarging and reducing each have a stored method of their own.
    const int n = CommandSender()->property("Tag").toInt(),
              method = Setting("Application", Enlarges ? "BigZoom" : "SmallZoom", BestZoomMethod);
    // For an area the sides change by the root: n = 2 turns 1000 x 500 into 1414 x 707, about
    // twice the pixels. For sides, n = 2 gives 2000 x 1000.
    const double factor = Area ? std::sqrt(n) : n;
    const auto scaled = [=](int side) { return Nearest(Enlarges ? side * factor : side / factor); };
    // No size from CheckedSize means no command. A stored method outside 0 to 3 is replaced by
    // BestZoomMethod, and the resolution stays as it is.
    if (const auto size = CheckedSize(&main, scaled(img.PicWidth), scaled(img.PicHeight)))
        ResampleImage(main, *size, method >= 0 && method <= 3 ? method : BestZoomMethod, img.PicDPI);
}

// Image > Crop to the selection
void N357Click(TForm1& main)
{
    const TForm2* const active = CommandDocument(main);
    if (!active || !active->qzImg->SelRgn.nSeled)
        return;
    RunCommand(main, {.Changes = chCanvas, .Failure = "裁剪图像失败！"}, [](TForm2& document) {
        TqzImageVcl& img = *document.qzImg;
        document.AddFileChangeHistory("裁剪图像");
        if (!img.CutoutImage())
            return false;
        // Counts the layers below the current one that will be kept, which is the index of the
        // current layer after the removal. It must be done before the loop, which shifts the
        // indices. With layer 3 current and layer 1 outside, the result is 2.
        const int current = int(std::count_if(img.Layers, img.Layers + img.CurrID, [](const TqzLayer& layer) {
            return layer.nState != lsOutside;
        }));
        // After a removal the next layer slides into place i, so i moves on only when a layer
        // stays. A layer that RemoveLayer refuses to remove is stepped over too, or the loop would
        // not end.
        for (int i = 0; i < img.LayerCount;)
            if (img.Layers[i].nState != lsOutside || !img.RemoveLayer(i))
                ++i;
        // If the current layer was the topmost and has been removed, the count points one past the
        // end: with 2 of 3 layers left it is 2, and becomes 1.
        img.CurrID = std::min(current, img.LayerCount - 1);
        RefAllLayerStyles(img);
        return true;
    });
}

// Image > Backdrop, when it opens
void N341Click(TForm1& main)
{
    // Without a document the mark goes to N343, the transparent backdrop. BackdropClick calls this
    // as well, to set the marks after a choice.
    const TForm2* const document = main.ActiveDocument();
    const bool colored = document && document->qzImg->BackType != 0;
    main.Item("N342")->setChecked(colored);
    main.Item("N343")->setChecked(!colored);
}

// Image > Backdrop > Background colour, Transparent
template <bool Colored> void BackdropClick(TForm1& main)
{
    const TForm2* const active = main.ActiveDocument();
    // Choosing the kind of backdrop that is already set runs no command, so the stored colour
    // stays even if the toolbox has another one by now.
    if (active && (active->qzImg->BackType != 0) != Colored)
        RunCommand(main, {.Changes = chStack}, [&](TForm2& document) {
            TqzImageVcl& img = *document.qzImg;
            // The transparent backdrop is drawn before BackType changes, so a failure leaves the
            // old kind in force.
            if (!Colored && !img.RedrawBackBmp())
                return false;
            if (Colored)
                img.backColor = main.Tools().BackColor();
            img.BackType = Colored;
            return true;
        });
    // Outside the condition on purpose: the marks must match the document even when nothing
    // changed or the command failed.
    N341Click(main);
}

// Image > Histogram
void N36Click(TForm1& main)
{
    if (TForm2* const document = CommandDocument(main))
        ShowPictureHistogram(*document);
}

// Among the zoom entries, the names with a 1 scale the sides and those without it scale the area.
const TCommands commands{
    {"N19Click", N19Click},
    {"BigZoomClick", ZoomClick<true, true>},
    {"SmallZoomClick", ZoomClick<false, true>},
    {"BigZoom1Click", ZoomClick<true, false>},
    {"SmallZoom1Click", ZoomClick<false, false>},
    {"N357Click", N357Click},
    {"N36Click", N36Click},
    {"N341Click", N341Click},
    {"N342Click", BackdropClick<true>},
    {"N343Click", BackdropClick<false>},
};
}
}
