// Effects that displace the layer's pixels: wave, fish-eye, twist, polar coordinates, pinch and hurricane.

#include "adjust/adjust.h"
#include "adjust/frame.h"
#include "filters/frame.h"
#include "transform/radial.h"

namespace kvimage
{
namespace
{
// Shared by fish-eye and twist. The wave dialog takes over the OffAbove limit but not the preview
// at the start.
constexpr TFilterOptions Costly{.DeferAbove = Always, .OffAbove = 480'000, .PreviewAtStart = true};

// Waves across and down.
class TForm59 : public TFilterDialog
{
public:
    explicit TForm59(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm59", "波浪效果", {.DeferAbove = Always, .OffAbove = Costly.OffAbove})
    {
        // Runs after the members below are built, so buttons and swatch exist. The 2 is the id of
        // the colour choice, the one for which DoChange reads the swatch.
        ChoiceBox("对背景的处理:", background, 2, PBColor1);
    }

private:
    bool DoChange(bool selected) override
    {
        // The id becomes two flags and a colour. Repeat (0) gives false, false; transparent (1)
        // gives true, true; fill (2) gives true, false and the swatch colour. The first two pass
        // white in its place.
        const int treatment = background->checkedId();
        return (selected ? LayerWaveWithSelrgn : LayerWave)(
            layer.img, layer.index, layer.tmpbmp, layer.tmpbmp1, TB1->Value(), Tb2->Value(), Tb3->Value(),
            treatment != 0, treatment == 1, treatment == 2 ? PBColor1->SelColor() : clWhite);
    }

    // Must stay declared before the sliders, which take it while they are built. The upper end is
    // four times the longer side: a picture of 800 x 600 gives 0 to 3200.
    const TRange range{0, 4 * std::max(layer.tmpbmp.Width(), layer.tmpbmp.Height())};
    TSliderRow* const TB1 = Rows->Slider("Label1", "水平浪宽:", "TB1", "SpinEdit1", range);
    TSliderRow* const Tb2 = Rows->Slider("Label2", "垂直浪宽:", "Tb2", "SpinEdit2", range);
    TSliderRow* const Tb3 = Rows->Slider("Label3", "浪高:", "Tb3", "SpinEdit3", range);
    QButtonGroup* const background =
        Grouped({Radio(this, "RRb1", "重复图像"), Radio(this, "RRB2", "背景透明"),
                 Radio(this, "RRB3", "用颜色填充:")},
                0);
    TPBColor* const PBColor1 = Swatch("PBColor1", layer.BackColor());
};

// A lens over the middle.
class TForm60 : public TFilterDialog
{
public:
    explicit TForm60(TPreviewSession& layer) : TFilterDialog(layer, "TForm60", "鱼眼效果", Costly) {}

private:
    bool DoChange(bool selected) override
    {
        // The slider counts in hundredths: its start of 100 gives 1.0 and its ends give 0.01 and
        // 2.55, so a factor of 0 cannot occur.
        return (selected ? LayerFishEyeEffWithSelrgn : LayerFishEyeEff)(layer.img, layer.index, layer.tmpbmp,
                                                                        layer.tmpbmp1, TB->Value() / 100.0);
    }

    TSliderRow* const TB = Rows->Slider("Label1", "设置值:", "TB", "SpinEdit1", {1, 255, 100});
};

// A whirl around the middle.
class TForm61 : public TFilterDialog
{
public:
    explicit TForm61(TPreviewSession& layer) : TFilterDialog(layer, "TForm61", "旋转扭曲", Costly) {}

private:
    bool DoChange(bool selected) override
    {
        // Unlike the fish-eye value, this one is passed on unscaled and with its sign, from -255
        // to 255.
        return (selected ? LayerTwistWithSelrgn : LayerTwist)(layer.img, layer.index, layer.tmpbmp,
                                                              layer.tmpbmp1, TB->Value());
    }

    TSliderRow* const TB = Rows->Slider("Label1", "设置值:", "TB", "SpinEdit1", {-255, 255, 50});
};

// The rows become rings; the dialog asks what lies around them.
class TForm88 : public TFilterDialog
{
public:
    explicit TForm88(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm88", "极坐标", {.Preview = pvOnRequest, .Scope = scSelection})
    {
        // The check box joins the rows of the choice box. Its state is passed on with each of the
        // three choices, not just with the colour.
        ChoiceBox("额外区域", outside, 2, PBColor1)->Add({nobk});
    }

private:
    bool DoChange(bool selected) override
    {
        // Translates button ids into the numbers the layer functions take: repeated edge 0 becomes
        // 1, kept original 1 becomes 2, colour 2 becomes 0. Moving a button in the group below
        // means moving its entry here.
        constexpr uint8_t opn[] = {1, 2, 0};
        return (selected ? LayerJZBWithSelrgn : LayerJZB)(layer.img, layer.index, layer.tmpbmp, layer.tmpbmp1,
                                                          PBColor1->SelColor(), opn[outside->checkedId()],
                                                          nobk->isChecked());
    }

    QButtonGroup* const outside = Grouped({Radio(this, "Rb1", "重复边缘像素"), Radio(this, "Rb2", "保留原图"),
                                           Radio(this, "Rb3", "用颜色填充:")},
                                          0);
    TPBColor* const PBColor1 = Swatch("PBColor1", layer.BackColor());
    QCheckBox* const nobk = Check(this, "Ck1", "透明");
};

// The one-slider dialog as it pinches and bulges.
class TPinch : public TFilterDialog
{
public:
    explicit TPinch(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm18", "收缩/膨胀", {.DeferAbove = Always})
    {
        Rows->Add({}, {}, {Ck2});
    }

private:
    bool DoChange(bool selected) override
    {
        // At 0 the call is skipped and the result is true, so the layer functions get values from
        // -100 to -1 or from 1 to 100.
        return TB->Value() == 0 ||
               (selected ? LayerJiYaWithSelrgn : LayerJiYa)(layer.img, layer.index, layer.tmpbmp,
                                                            layer.tmpbmp1, TB->Value(), Ck2->isChecked());
    }

    TSliderRow* const TB = Rows->Slider("Label1", "设置值:", "TB", "SpinEdit1", {-100, 100});
    QCheckBox* const Ck2 = Check(this, "Ck2", "保持边缘清晰");
};

// Wind from one of eight sides smears the pixels.
class TForm38 : public TFilterDialog
{
public:
    explicit TForm38(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm38", "飓风效果", {.PreviewAtStart = true})
    {
        // The slider is made in the body, after this call, so that its row comes below the wind
        // list; as a member initialiser it would be added first.
        Rows->Add("Label1", "风向:", {CB1});
        Tb = Rows->Slider("Label2", "强度:", "Tb", "SpinEdit1", {250, 1000, 750});
        ScopeLabel->setText("应用范围:");
        Rb2->setText("选定区域");
    }

private:
    bool DoChange(bool selected) override
    {
        // The effect has a single function for the whole layer. For a selection it is handed over
        // as a callback, in place of the separate selection functions the other dialogs here call.
        const auto blow = [this] {
            return LayerJFXG(layer.img, layer.index, Tb->Value(), uint8_t(CB1->currentIndex()));
        };
        return selected ? ThroughSelection(layer.img, layer.index, blow) : blow();
    }

    // The position in the list is the direction passed to the effect. It goes round in eighths
    // from the top by way of the left: 0 is top, 2 left, 4 bottom, 6 right. Entries must not be
    // sorted or moved.
    QComboBox* const CB1 =
        List(this, "CB1", {"顶部", "左上角", "左边", "左下角", "底部", "右下角", "右边", "右上角"});
    TSliderRow* Tb;
};

// Ties the handler names of the menu items to their dialogs. The pinch spells out its options,
// with alpha among its parts and Moves set; the hurricane sets neither.
const TCommands commands{
    // Effects > Distort
    {"N279Click", DialogFilter<TForm59>(Warping(Reshaping("波浪效果")))},
    {"N280Click", DialogFilter<TForm60>(Warping(Reshaping("鱼眼效果")))},
    {"N281Click", DialogFilter<TForm61>(Warping(Reshaping("旋转扭曲")))},
    {"N392Click", DialogFilter<TForm88>(Warping(Reshaping("极坐标")))},
    {"N393Click",
     DialogFilter<TPinch>({.Step = "收缩/膨胀",
                           .TextLayer = "当前图层为文字层，必须将其转换为光栅图层后才可以进行效果处理。",
                           .Parts = lpColors | lpAlpha,
                           .Status = Adjusting,
                           .Mixes = true,
                           .Moves = true})},
    // Effects > Stylize > Hurricane
    {"N177Click", DialogFilter<TForm38>({.Step = "飓风效果", .Status = Adjusting, .Mixes = true})},
};
}
}
