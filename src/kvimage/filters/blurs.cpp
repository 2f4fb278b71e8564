// Effects that blur and sharpen, and maximum and minimum.

#include "adjust/adjust.h"
#include "adjust/gaussian.h"
#include "filters/frame.h"
#include "filters/picker.h"
#include "model/selection.h"

namespace kvimage
{
namespace
{
// One radius for the Gaussian blur or the high pass.
class TForm28 : public TFilterDialog
{
public:
    // The base class is built before the members, so its arguments read the parameter highpass,
    // not the member of that name.
    TForm28(TPreviewSession& layer, bool highpass)
        : TFilterDialog(
              layer, "TForm28", highpass ? "高反差保留" : "高斯模糊",
              {.DeferAbove = Always, .OffAbove = highpass ? Never : Always, .PreviewAtStart = true}),
          highpass(highpass)
    {
    }

private:
    bool DoChange(bool selected) override
    {
        return highpass
                   ? HighPass(layer.img, layer.index, layer.tmpbmp, Tb->Real(), selected)
                   : GaussianBlur(layer.img, layer.index, layer.tmpbmp, layer.tmpbmp1, Tb->Real(), selected);
    }

    // Must stay above Tb: members are initialised in the order of declaration, and Tb's
    // initialiser reads highpass to start at 100 or 10.
    const bool highpass;
    TSliderRow* const Tb = Rows->Slider("Label1", "半径:", "Tb", "Edit1", {2, 1000, highpass ? 100 : 10, 1});
};

// A blur that spares the edges.
class TForm62 : public TFilterDialog
{
public:
    explicit TForm62(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm62", "优化模糊",
                        {.DeferAbove = Always, .OffAbove = 600'000, .PreviewAtStart = true})
    {
    }

private:
    bool DoChange(bool selected) override
    {
        return SmartBlur(layer.img, layer.index, layer.tmpbmp, Tb1->Real(), Tb2->Real(), selected);
    }

    TSliderRow* const Tb1 = Rows->Slider("Label1", "边缘模糊半径:", "Tb1", "Edit1", {0, 100, 10, 1});
    TSliderRow* const Tb2 = Rows->Slider("Label2", "图像模糊半径:", "Tb2", "Edit2", {0, 100, 20, 1});
};

// A blur along a straight way.
class TForm64 : public TFilterDialog
{
public:
    explicit TForm64(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm64", "动感模糊",
                        {.DeferAbove = Always, .OffAbove = 1'000'000, .PreviewAtStart = true})
    {
    }

private:
    bool DoChange(bool selected) override
    {
        // One argument list serves both functions, so the one for the whole layer and its twin for
        // the selection must keep the same signature.
        return (selected ? LayerDtBlurWithSelRgn : LayerDtBlur)(layer.img, layer.index, Tb1->Value(),
                                                                Tb2->Value(), layer.tmpbmp, layer.tmpbmp1);
    }

    // A half turn covers every slope a line can have; -90 and 90 give the same line.
    TSliderRow* const Tb1 = Rows->Slider("Label1", "角度:", "Tb1", "SpinEdit1", {-90, 90});
    TSliderRow* const Tb2 = Rows->Slider("Label2", "距离:", "Tb2", "SpinEdit2", {1, 999, 10, 0, "像素"});
};

// The mean of a square around each pixel.
class TForm79 : public TFilterDialog
{
public:
    explicit TForm79(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm79", "平均模糊", {.DeferAbove = Always, .OffAbove = Always})
    {
    }

private:
    bool DoChange(bool selected) override
    {
        return (selected ? LayerPJBluerWithSelrgn : LayerPJBluer)(layer.img, layer.index, layer.tmpbmp,
                                                                  Tb->Value());
    }

    TSliderRow* const Tb = Rows->Slider("Label1", "模糊半径:", "Tb", "SpinEdit1", {1, 20, 1});
};

// A blur towards a centre or around it.
class TForm86 : public TFilterDialog
{
public:
    TForm86(TPreviewSession& layer, bool rotate)
        : TFilterDialog(layer, "TForm86", rotate ? "旋转模糊" : "缩放模糊",
                        {.Preview = pvOnRequest, .Scope = scSelection, .DeferAbove = Always}),
          rotate(rotate)
    {
        // The check box and the button exist by now, because member initialisers run before this
        // body. The sliders joined Rows during that step, which puts this row below them.
        Rows->Add({}, {}, {reside, Button1});
        connect(Button1, &QPushButton::clicked, this, &TForm86::PickCentre);
        AddButton("BitBtn2", "预览(&P)", [this] { Preview(); });
    }

private:
    // The offsets count from the middle of what is blurred.
    static TPoint MiddleOf(const TPreviewSession& layer)
    {
        // An empty selected part counts as no selection: the whole bitmap is used. A box with left
        // 100 and width 51 has its middle at 100 + 25 = 125.
        const TRect selected = layer.HasSelection() ? SelectedPart(layer.img, layer.index) : TRect{};
        const TRect box = selected.Empty() ? layer.tmpbmp.Box() : selected;
        return {box.left + box.Width() / 2, box.top + box.Height() / 2};
    }
    // The centre can be anywhere on the layer.
    static TRange Offset(int middle, int size)
    {
        // In a width of 400 with the middle at 50, most is 199 and aside is 150, so the offset
        // runs from -49 to 349 and the centre from 1 to 399. The inner max keeps most from going
        // negative on a layer under two pixels wide. The outer min and max keep the start, 0,
        // inside the range: with the middle at 0 the lower end would be 1.
        const int most = std::max(size / 2 - 1, 0), aside = size / 2 - middle;
        return {std::min(aside - most, 0), std::max(aside + most, 0), 0, 0, "像素"};
    }
    // The sliders hold offsets but the picker works with points, so middle is added on the way in
    // and subtracted on the way out. With the middle at 200, a pick at 260 sets the offset to 60.
    // If no point comes back, the sliders stay as they are.
    void PickCentre()
    {
        const TPoint centre{middle.x + TB1->Value(), middle.y + TB2->Value()};
        if (const auto picked = PickPoint(this, Button1->text(), layer.Original(), centre)) {
            TB1->SetValue(picked->x - middle.x);
            TB2->SetValue(picked->y - middle.y);
        }
    }
    bool DoChange(bool selected) override
    {
        const auto blur = rotate ? (selected ? LayerRotateBlurWithSelrgn : LayerRotateBlur)
                                 : (selected ? LayerZoomBlurWithSelrgn : LayerZoomBlur);
        // The function gets one more than the slider shows, so 1 to 360 arrive as 2 to 361. The
        // offsets go in as they stand, without middle added.
        return blur(layer.img, layer.index, layer.tmpbmp, layer.tmpbmp1, TB->Value() + 1, TB1->Value(),
                    TB2->Value(), reside->isChecked());
    }

    const bool rotate;
    // Worked out once, when the dialog is built, and needed by the initialisers of TB1 and TB2, so
    // it must be declared before them.
    const TPoint middle = MiddleOf(layer);
    TSliderRow* const TB =
        Rows->Slider("Label1", "模糊值:", "TB", "SpinEdit1", {1, 360, rotate ? 10 : 60, 0, "像素"});
    TSliderRow* const TB1 =
        Rows->Slider("Label3", "水平偏移:", "TB1", "SpinEdit2", Offset(middle.x, layer.tmpbmp.Width()));
    TSliderRow* const TB2 =
        Rows->Slider("Label5", "垂直偏移:", "TB2", "SpinEdit3", Offset(middle.y, layer.tmpbmp.Height()));
    QCheckBox* const reside = Check(this, "Ck1", "重复边缘像素", true);
    QPushButton* const Button1 = Button(this, "Button1", rotate ? "定义旋转中心" : "定义缩放中心");
};

// The numbers matter: the constructor uses them as indexes into its captions, and DoChange passes
// Minimum or Maximum on to LayerSameValue. Maximum is 1 and picks the second caption.
enum TRank : uint8_t
{
    Minimum,
    Maximum,
    Median
};

// The smallest, largest or middle value of a square around each pixel.
class TForm87 : public TFilterDialog
{
public:
    TForm87(TPreviewSession& layer, TRank rank)
        : TFilterDialog(layer, "TForm87", std::array{"最小值", "最大值", "中间值"}[rank],
                        {.Preview = rank == Median ? pvOnRequest : pvSwitch,
                         .Scope = scSelection,
                         .DeferAbove = Always,
                         .PreviewAtStart = rank != Median}),
          rank(rank)
    {
        // A child widget that isn't hidden explicitly would appear with the dialog, and for
        // Minimum and Maximum the label is in no layout.
        Label2->hide();
        if (rank != Median)
            return;
        // The hidden label keeps its place in the layout, so the dialog doesn't jump when DoChange
        // shows it.
        QSizePolicy policy = Label2->sizePolicy();
        policy.setRetainSizeWhenHidden(true);
        Label2->setSizePolicy(policy);
        Body->addWidget(Label2);
        AddButton("Button1", "预览(&P)", [this] { Preview(); });
    }

private:
    bool DoChange(bool selected) override
    {
        if (rank != Median)
            return (selected ? LayerSameValueWithSelrgn : LayerSameValue)(layer.img, layer.index,
                                                                          layer.tmpbmp, TB->Value(), rank);
        Label2->show();
        // The calculation holds up the event loop, so a normal update would be painted only after
        // it; repaint() draws the label at once.
        Label2->repaint();
        // Hides the label again once the result is computed, also if the function fails or throws.
        const auto hide = qScopeGuard([this] { Label2->hide(); });
        return (selected ? LayerZhongJianZhiWithSelrgn : LayerZhongJianZhi)(layer.img, layer.index,
                                                                            layer.tmpbmp, TB->Value());
    }

    const TRank rank;
    TSliderRow* const TB =
        Rows->Slider("Label1", "半径:", "TB", "SpinEdit1", {1, rank == Median ? 32 : 20, 1});
    QLabel* const Label2 = Text(this, "Label2", "由于该效果运算量非常大，所以速度比较慢，请耐心等待...");
};

// Sharpening by one strength.
class TForm68 : public TFilterDialog
{
public:
    explicit TForm68(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm68", "锐化",
                        {.Preview = pvLive, .Scope = scSelection, .PreviewAtStart = true})
    {
        Rows->Add("Label1", "强度:", {SpinEdit1});
    }

private:
    bool DoChange(bool selected) override
    {
        return (selected ? LayerRuiHuaWithSelRgn : LayerRuiHua)(layer.img, layer.index, layer.tmpbmp,
                                                                uint8_t(SpinEdit1->Value()));
    }

    TSpinEdit* const SpinEdit1 = Spin(this, "SpinEdit1", 1, 30, 5);
};

// The unsharp mask.
class TForm118 : public TFilterDialog
{
public:
    explicit TForm118(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm118", "USM 锐化",
                        {.DeferAbove = Always, .PreviewAtStart = layer.HasSelection()})
    {
    }

private:
    bool DoChange(bool selected) override
    {
        return UnsharpMask(layer.img, layer.index, layer.tmpbmp, Tb1->Value(), Tb2->Real(), Tb3->Value(),
                           selected);
    }

    TSliderRow* const Tb1 = Rows->Slider("Label1", "数量:", "Tb1", "SpinEdit1", {0, 255, 80, 0, "%"});
    TSliderRow* const Tb2 = Rows->Slider("Label3", "半径:", "Tb2", "Edit1", {0, 500, 10, 1, "像素"});
    TSliderRow* const Tb3 = Rows->Slider("Label5", "阈值:", "Tb3", "SpinEdit2", {0, 255, 0, 0, "色阶"});
};

// What follows the filter goes to the dialog's constructor after the layer: false makes TForm28
// the Gaussian blur, true the high pass. DirectFilter takes the function for the whole layer first
// and its twin for the selection second. N193Click and N180Click share a step name but run
// different functions.
const TCommands commands{
    // Effects > Blur
    {"N178Click", DialogFilter<TForm28>(Mixing(Reshaping("高斯模糊")), false)},
    {"N300Click", DialogFilter<TForm64>(Mixing(Reshaping("动感模糊")))},
    {"N389Click", DialogFilter<TForm86>(Mixing(Reshaping("缩放模糊")), false)},
    {"N390Click", DialogFilter<TForm86>(Mixing(Reshaping("旋转模糊")), true)},
    {"N366Click", DialogFilter<TForm79>(Mixing({"平均模糊"}))},
    {"N282Click", DialogFilter<TForm62>(Mixing({"优化模糊"}))},
    {"N391Click", DialogFilter<TForm87>(Mixing({"中间值"}), Median)},
    {"N179Click", DirectFilter(Mixing({"模糊"}), LayerBlur, LayerBlurWithSelRgn)},
    {"N193Click", DirectFilter(Mixing({"柔化"}), LayerRouhua, LayerRouhuaWithSelrgn)},
    {"N180Click", DirectFilter(Mixing({"柔化"}), LayerRouhua1, LayerRouhuaWithSelrgn1)},
    // Effects > Sharpen
    {"N174Click", DialogFilter<TForm68>(Mixing({"锐化"}))},
    {"USM1Click", DialogFilter<TForm118>(Mixing({"USM 锐化", TextLayerToAdjust}))},
    // Effects > Other
    {"N470Click", DialogFilter<TForm28>(Mixing({"高反差保留"}), true)},
    {"N216Click", DialogFilter<TForm87>(Mixing({"最大值"}), Maximum)},
    {"N217Click", DialogFilter<TForm87>(Mixing({"最小值"}), Minimum)},
};
}
}
