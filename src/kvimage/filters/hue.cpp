// Hue and saturation, and the replacement of one colour.

#include "adjust/adjust.h"
#include "filters/adjustment_layers.h"
#include "filters/frame.h"
#include "filters/picker.h"
#include "model/adjustments.h"
#include "ui/color_box.h"
#include "ui/opening_tip.h"

#include <QGroupBox>

namespace kvimage
{
namespace
{
// Shifts hue, saturation and lightness of all colours or of those around one. Two strips show the shift.
class TForm53 : public TFilterDialog
{
public:
    explicit TForm53(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm53", "色相/饱和度",
                        {.DeferAbove = layer.IsAdjustment() ? Always : 390'000})
    {
        Cb1 = List(this, "Cb1", {"全图", "红色", "黄色", "绿色", "青色", "蓝色", "洋红", "自定义颜色"});
        Rows->Add("Label5", "编辑:", {Cb1});
        TB = Rows->Slider("Label1", "色  相:", "TB", "SpinEdit1", {-180, 180});
        TB1 = Rows->Slider("Label3", "饱和度:", "TB1", "SpinEdit2", {-100, 100});
        TB2 = Rows->Slider("Label4", "亮  度:", "TB2", "SpinEdit3", {-100, 100});
        MakeColorRow();
        MakeStrips();
        ScopeLabel->setText("应用范围:");
        AddButton("BitBtn3", "拾取颜色(&P)...", [this] { Pick(); });
        ShowTipOnOpening("HSLSet", Cb1, "点击此处的下拉列表框，可以选择编辑范围。");

        // The stored values go in before the signals are connected, so these handlers don't run
        // for them. Cb1Click then runs once by hand, for an ordinary layer too: it fills CorBox
        // from tmpcor or a preset, shows or hides the custom row and draws the first strip.
        if (layer.IsAdjustment())
            Load(HueSetOf(layer.Layer()));
        Cb1Click();
        connect(Cb1, &QComboBox::currentIndexChanged, this, &TForm53::Cb1Click);
        connect(CorBox, &TColorBox::Chosen, this, [this] { SetCustomColor(CorBox->Selected()); });
        for (TSliderRow* row : {TB, TB1, TB2})
            connect(row, &TSliderRow::Changed, this, &TForm53::DrawStrip);
        for (TSpinEdit* spin : {SpinEdit4, SpinEdit5})
            connect(spin, &TSpinEdit::Changed, this, &TForm53::DrawStrip);
    }

private:
    void MakeColorRow()
    {
        CorBox = Named(new TColorBox(this, true), "CorBox");
        CorBox->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        CorBox->setMinimumContentsLength(6);
        SpinEdit4 = Spin(this, "SpinEdit4", 0, 360, 30);
        SpinEdit5 = Spin(this, "SpinEdit5", 0, 0, 30);
        SpinEdit5->setFixedWidth(SpinEdit4->sizeHint().width());
        const std::initializer_list<QWidget*> parts{CorBox,
                                                    Text(this, "Label7", "范围:"),
                                                    SpinEdit4,
                                                    Text(this, "Label9", "°"),
                                                    Text(this, "Label8", "过渡:"),
                                                    SpinEdit5,
                                                    Text(this, "Label10", "°")};
        custom = parts;
        custom << Rows->Add("Label6", "选择颜色:", parts);
        // The dialog keeps its size when they appear.
        for (QWidget* part : custom) {
            QSizePolicy policy = part->sizePolicy();
            policy.setRetainSizeWhenHidden(true);
            part->setSizePolicy(policy);
        }
    }

    void MakeStrips()
    {
        // The strip has 361 pixels for the hues 0 to 360. QColor takes hues up to 359, so pixel
        // 360 wraps to 0 and the strip ends in the red it began with.
        for (int hue = 0; hue < hues.Width(); ++hue)
            hues.Pixels(0)[hue] = PixelOf(ColorOf(QColor::fromHsv(hue % 360, 255, 255)));
        QLabel* const Image1 = Text(this, "Image1", {});
        Image1->setPixmap(QPixmap::fromImage(hues.View().copy()));
        for (QLabel* strip : {Image1, Image2}) {
            strip->setScaledContents(true);
            strip->setFixedHeight(10);
            Body->addWidget(strip);
        }
    }

    void DrawStrip()
    {
        // An edit being retyped can be empty for a moment and has no number to give. The last
        // strip stays until both have one.
        if (SpinEdit4->Empty() || SpinEdit5->Empty())
            return;
        // Each strip is worked out from the unshifted hues, so successive moves of a slider don't
        // add up. It lies under the first strip, and each hue can be compared with its result.
        TBitmap shifted = hues;
        if (Cb1->currentIndex() == THueSet::AllColors)
            SetImageHSL(TB->Value(), TB1->Value(), TB2->Value(), hues, shifted);
        else
            SetImageHSLEx(TB->Value(), TB1->Value(), TB2->Value(), hues, shifted, CorBox->Selected(),
                          SpinEdit4->Value(), SpinEdit5->Value());
        Image2->setPixmap(QPixmap::fromImage(shifted.View().copy()));
    }

    void Cb1Click()
    {
        // One colour for each entry of Cb1 in the same order, so a new entry needs a colour here.
        // Red is the low byte of a TColor: 0x0000FF is red and 0xFFFF00 cyan. The first and the
        // last entry use tmpcor, which a preset leaves untouched, so a custom colour comes back
        // when its entry is chosen again.
        const TColor colors[] = {tmpcor, 0x0000FF, 0x00FFFF, 0x00FF00, 0xFFFF00, 0xFF0000, 0xFF00FF, tmpcor};
        Together([&] { CorBox->SetSelected(colors[Cb1->currentIndex()]); });
        for (QWidget* part : custom)
            part->setVisible(Cb1->currentIndex() == THueSet::CustomColor);
        DrawStrip();
    }

    void SetCustomColor(TColor color)
    {
        // tmpcor has to be set first, as Cb1Click copies it into CorBox and would otherwise bring
        // the old colour back. The direct call to Cb1Click is needed when the custom entry is
        // already chosen: the index doesn't change then, and the list sends no signal.
        tmpcor = color;
        Together([this] {
            Cb1->setCurrentIndex(THueSet::CustomColor);
            Cb1Click();
        });
    }

    void Pick()
    {
        // An adjustment layer is picked from the picture below it, other layers from tmpbmp. The
        // local variable keeps the bitmap alive through the PickColor call. When no colour comes
        // back, the settings stay as they are.
        const TBitmap below = layer.IsAdjustment() ? layer.PictureBelow() : TBitmap();
        if (const auto color =
                PickColor(this, layer.IsAdjustment() ? below : layer.tmpbmp, CorBox->Selected()))
            SetCustomColor(*color);
    }

    bool DoChange(bool selected) override
    {
        // The branches match those of DrawStrip: for all colours the three shifts are enough,
        // otherwise the centre colour, the width and the transition go along. The two functions of
        // each pair take the same arguments, so selected only decides which one is called.
        const int h = TB->Value(), s = TB1->Value(), l = TB2->Value();
        if (Cb1->currentIndex() == THueSet::AllColors)
            return (selected ? SetLayerHSLWithSelrgn : SetLayerHSL)(layer.img, layer.index, h, s, l,
                                                                    layer.tmpbmp);
        return (selected ? SetLayerHSLExWithSelRgn : SetLayerHSLEx)(layer.img, layer.index, h, s, l,
                                                                    layer.tmpbmp, CorBox->Selected(),
                                                                    SpinEdit4->Value(), SpinEdit5->Value());
    }

    void Load(const THueSet& stored)
    {
        Cb1->setCurrentIndex(stored.Range);
        TB->SetValue(stored.Hue);
        TB1->SetValue(stored.Saturation);
        TB2->SetValue(stored.Lightness);
        // CorBox isn't set here. Cb1Click must follow to carry the colour over, as it does in the
        // constructor.
        tmpcor = stored.Center;
        SpinEdit4->SetValue(stored.Width);
        SpinEdit5->SetValue(stored.Transition);
    }

    void Store(TqzLayer& settings) override
    {
        // The order is range, hue, saturation, lightness, centre, width, transition. The centre
        // comes from CorBox, so a preset stores its own fixed colour, and Load later makes that
        // the custom colour.
        SetHueSet(settings, {Cb1->currentIndex(), TB->Value(), TB1->Value(), TB2->Value(), CorBox->Selected(),
                             SpinEdit4->Value(), SpinEdit5->Value()});
    }

    QComboBox* Cb1;
    TSliderRow *TB, *TB1, *TB2;
    TColorBox* CorBox;
    TSpinEdit *SpinEdit4, *SpinEdit5; // the width of the range and of its transition, in degrees
    QList<QWidget*> custom;           // shown for the custom colour only
    QLabel* const Image2 = Text(this, "Image2", {});
    TBitmap hues{361, 1};
    TColor tmpcor = layer.ForeColor();
};

// The layer to pick a colour from, its replacement and a tolerance for each channel.
class TForm20 : public TFilterDialog
{
public:
    explicit TForm20(TPreviewSession& layer) : TFilterDialog(layer, "TForm20", "替换颜色")
    {
        auto* const GroupBox1 = Named(new QGroupBox("三原色容差", this), "GroupBox1");
        auto* const fields = new QHBoxLayout(GroupBox1);
        for (int i = 0; const char* caption : {"红色容差:", "绿色容差:", "蓝色容差:"}) {
            // The counter rises before the label is named: the first pass makes SpinEdit1 and
            // Label3, as the colour rows use Label1 and Label2. The list ends up in the order red,
            // green, blue, on which DoChange relies.
            tolerances << Spin(GroupBox1, QString("SpinEdit%1").arg(++i), 0, 255, 10);
            fields->addWidget(Text(GroupBox1, QString("Label%1").arg(i + 2), caption));
            fields->addWidget(tolerances.last());
        }
        auto* const controls = new QHBoxLayout;
        auto* const colors = new TRows(this, controls);
        colors->Add("Label1", "被替换的颜色:", {PBColor1});
        colors->Add("Label2", "替换成的颜色:", {PBColor2});
        controls->addWidget(GroupBox1);
        Image1->ScrollBox1->setFixedHeight(297);
        Image1->ScrollBox1->setMinimumWidth(657);
        Body->addWidget(Image1->ScrollBox1);
        Body->addLayout(controls);

        Image1->OnPick = [this](TPoint point) {
            // The colour comes from the current layer's own data, not from the whole picture. The
            // lambda must write this-> to reach the member, because the constructor's parameter of
            // the same name hides it and isn't captured.
            PBColor1->SetSelColor(this->layer.Layer().Data.Color(point.x, point.y));
            Changed();
        };
        connect(Rb2, &QRadioButton::toggled, this, [this] {
            if (!Ck1->isChecked())
                Preview();
        });
        ShowTipOnOpening("ReplaceColor", Image1->ScrollBox1, "鼠标在图像中点击可以吸取并设置被替换的颜色。",
                         QPoint(20, 20));
    }

private:
    bool DoChange(bool selected) override
    {
        return (selected ? ReplaceLayerColorWithSelRgn : ReplaceLayerColor)(
            layer.img, layer.index, PBColor1->SelColor(), PBColor2->SelColor(), tolerances[0]->Value(),
            tolerances[1]->Value(), tolerances[2]->Value());
    }
    void Previewed() override { Image1->update(); }

    TPickImage* const Image1 = new TPickImage(this, layer.Layer().Data);
    TPBColor* const PBColor1 = Swatch("PBColor1", layer.ForeColor());
    TPBColor* const PBColor2 = Swatch("PBColor2", layer.ForeColor());
    QList<TSpinEdit*> tolerances;
};

// Adjust > Hue/Saturation
void N33Click(TForm1& main)
{
    RunFilter<TForm53>(main, {.Step = "色相/饱和度", .TextLayer = TextLayerToAdjustRGB});
}

// Adjust > Replace Colour
void R2Click(TForm1& main)
{
    RunFilter<TForm20>(main,
                       {.Step = "替换颜色",
                        .TextLayer = "当前图层为文字层，必须将其转换为光栅图层后才可以进行替换颜色的操作。"});
}

const TCommands commands{{"N33Click", N33Click}, {"R2Click", R2Click}};
}

// Uses the same dialog as N33Click; its constructor loads the stored settings when the layer is an
// adjustment layer.
bool ResetHSLLayer(TForm2& document)
{
    return RunAdjustment<TForm53>(document);
}
}
