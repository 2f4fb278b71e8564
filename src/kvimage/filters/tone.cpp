// The Adjust dialogs that are only sliders and choices.

#include "adjust/adjust.h"
#include "docwindow/document_window.h"
#include "filters/adjustment_layers.h"
#include "filters/frame.h"
#include "model/adjustments.h"

namespace kvimage
{
namespace
{
// One slider: contrast, saturation or brightness.
class TForm18 : public TFilterDialog
{
public:
    using TChange = bool (*)(TqzImageVcl&, int index, const TBitmap& source, int value);
    // The two functions do the work on the whole layer and within a selection. For an adjustment
    // layer both are left null, see ResetBHDLayer, so DoChange must not run there; the value
    // leaves the dialog through Store instead.
    TForm18(TPreviewSession& layer, const QString& caption, const TRange& range, TChange whole = nullptr,
            TChange twin = nullptr)
        : TFilterDialog(layer, "TForm18", caption, {.DeferAbove = layer.IsAdjustment() ? Never : 600'000}),
          whole(whole), twin(twin), TB(Rows->Slider("Label1", "调整值:", "TB", "SpinEdit1", range))
    {
    }

private:
    bool DoChange(bool selected) override
    {
        return (selected ? twin : whole)(layer.img, layer.index, layer.tmpbmp, TB->Value());
    }
    // Writes saturation whatever the caption says. That fits as long as saturation is the only use
    // of this dialog for an adjustment layer.
    void Store(TqzLayer& settings) override { SetSaturationSet(settings, {TB->Value()}); }

    const TChange whole, twin;
    TSliderRow* const TB;
};

// Three sliders for red, green and blue or for Y, Cb and Cr, as amounts or as percentages.
class TForm19 : public TFilterDialog
{
public:
    // Order matters in this body: sliders, mode buttons, the connection between them, and only
    // then the stored settings.
    TForm19(TPreviewSession& layer, bool ycbcr)
        : TFilterDialog(layer, "TForm19", ycbcr ? "调整 YCbCr" : "调整三原色",
                        {.DeferAbove = layer.IsAdjustment() ? Never : 1'000'000}),
          ycbcr(ycbcr)
    {
        TB = Rows->Slider("Label1", ycbcr ? "亮度 Y:" : "红色值:", "TB", "SpinEdit1", {-255, 255});
        TB1 = Rows->Slider("Label3", ycbcr ? "蓝色Cb:" : "绿色值:", "TB1", "SpinEdit2", {-255, 255});
        TB2 = Rows->Slider("Label4", ycbcr ? "红色Cr:" : "蓝色值:", "TB2", "SpinEdit3", {-255, 255});
        RRb1 = Radio(this, "RRb1", "按百分比");
        QRadioButton* const RRb2 = Radio(this, "RRb2", "按数值");
        // The 1 checks the second button of this list, RRb2, so the dialog starts with amounts,
        // matching the ranges of -255 to 255 above. The row below shows the two the other way
        // round.
        Grouped({RRb1, RRb2}, 1);
        Rows->Add({}, {}, {RRb2, RRb1});
        // A number means something else in each mode: 50 adds 50 as an amount but halves as a
        // percentage. So the sliders are not converted but set to the value that changes nothing,
        // 100 percent or 0. The range is set first so that the new value falls into the right one.
        connect(RRb1, &QRadioButton::toggled, this, [this](bool percent) {
            Together([&] {
                for (TSliderRow* row : {TB, TB1, TB2}) {
                    percent ? row->SetRange(0, 1000) : row->SetRange(-255, 255);
                    row->SetValue(percent ? 100 : 0);
                }
            });
        });
        if (layer.IsAdjustment()) {
            const TRGBSet stored = RGBSetOf(layer.Layer());
            // The mode must be restored before the values and after the connection. Checking RRb1
            // widens the ranges to 1000 and resets the sliders to 100; done last, it would wipe
            // out the stored values, and without the handler a stored 300 percent would not fit
            // into -255 to 255. If amounts were stored, nothing toggles and the ranges already
            // fit.
            RRb1->setChecked(stored.Percent);
            TB->SetValue(stored.Red);
            TB1->SetValue(stored.Green);
            TB2->SetValue(stored.Blue);
        }
    }

private:
    bool DoChange(bool selected) override
    {
        // The sliders keep their order in both colour models: red, green, blue or Y, Cb, Cr. All
        // the functions called below take them in that order.
        const int a = TB->Value(), b = TB1->Value(), c = TB2->Value();
        if (RRb1->isChecked()) {
            const auto scale = ycbcr ? (selected ? LayerSetYCbCrRealWithSelRgn : LayerSetYCbCrReal)
                                     : (selected ? SetLayerRGBRealWithSelRgn : SetLayerRGBReal);
            // Percentages become factors, so 150 is passed as 1.5 and 100 as 1.0, which leaves a
            // channel as it is.
            return scale(layer.img, layer.index, layer.tmpbmp, a / 100.0, b / 100.0, c / 100.0);
        }
        const auto add = ycbcr ? (selected ? LayerSetYCbCrWithSelrgn : LayerSetYCbCr)
                               : (selected ? SetLayerRgbWithSelRgn : SetLayerRgb);
        return add(layer.img, layer.index, layer.tmpbmp, a, b, c);
    }
    void Store(TqzLayer& settings) override
    {
        // Stores the slider values as shown, not as factors, together with the mode: 150 percent
        // is kept as 150. The constructor depends on this when it puts them back.
        SetRGBSet(settings, {RRb1->isChecked(), TB->Value(), TB1->Value(), TB2->Value()});
    }

    const bool ycbcr;
    TSliderRow *TB, *TB1, *TB2;
    QRadioButton* RRb1;
};

// Brightness and contrast together.
class TForm82 : public TFilterDialog
{
public:
    explicit TForm82(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm82", "亮度/对比度",
                        {.DeferAbove = layer.IsAdjustment() ? Always : 600'000})
    {
        // Only an adjustment layer has settings to read; for other layers a default set supplies
        // the start values. Because the start is part of the range here, no later SetValue is
        // needed.
        const auto stored = layer.IsAdjustment() ? BrightContrastSetOf(layer.Layer()) : TBrightContrastSet();
        Tb1 = Rows->Slider("Label1", "  亮度:", "Tb1", "SpinEdit1", {-128, 128, stored.Brightness});
        Tb2 = Rows->Slider("Label2", "对比度:", "Tb2", "SpinEdit2", {-128, 128, stored.Contrast});
        Tb1->Label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    }

private:
    bool DoChange(bool selected) override
    {
        // Contrast comes first in the call although brightness is the upper slider. Both are plain
        // ints, so swapping them would compile without complaint.
        return (selected ? SetLayerDBDAndLightWithSelrgn : SetLayerDBDAndLight)(
            layer.img, layer.index, layer.tmpbmp, Tb2->Value(), Tb1->Value());
    }
    void Store(TqzLayer& settings) override
    {
        // The members are named, which rules out a mix-up, but C++ wants them in the order in
        // which the struct declares them.
        SetBrightContrastSet(settings, {.Contrast = Tb2->Value(), .Brightness = Tb1->Value()});
    }

    TSliderRow *Tb1, *Tb2;
};

// The brightness of the shadows and of the highlights.
class TForm81 : public TFilterDialog
{
public:
    explicit TForm81(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm81", "暗调/高光", {.DeferAbove = 786'432})
    {
    }

private:
    bool DoChange(bool selected) override
    {
        // Shadows first, then highlights. Both are ints of the same range, so the compiler would
        // not notice if they were swapped.
        return (selected ? LayerSetADGGWithSelRgn : LayerSetADGG)(layer.img, layer.index, layer.tmpbmp,
                                                                  TB1->Value(), Tb2->Value());
    }

    TSliderRow* const TB1 = Rows->Slider("Label1", "暗调亮度:", "TB1", "SpinEdit1", {-127, 127});
    TSliderRow* const Tb2 = Rows->Slider("Label2", "高光亮度:", "Tb2", "SpinEdit2", {-127, 127});
};

// Colour balance: three pairs of opposite colours in one tone range.
class TForm111 : public TFilterDialog
{
public:
    // The sliders must be added first: the loop below addresses grid rows 0 to 2 by number and
    // expects to find them there.
    explicit TForm111(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm111", "色彩平衡", {.DeferAbove = 480'000})
    {
        TB1 = Rows->Slider("Label1", "青色", "TB1", "SpinEdit1", {-100, 100, 0, 0, "红色"});
        Tb2 = Rows->Slider("Label3", "洋红", "Tb2", "SpinEdit2", {-100, 100, 0, 0, "绿色"});
        Tb3 = Rows->Slider("Label5", "黄色", "Tb3", "SpinEdit3", {-100, 100, 0, 0, "蓝色"});
        // The opposite colour stands at the end of its track bar.
        for (int line = 0; TSliderRow * row : {TB1, Tb2, Tb3}) {
            // Qt takes a widget out of its old cell when it is added again, so this moves both
            // widgets: the unit, here the opposite colour, to column 2 and the number field to
            // column 3. The row number goes up only in the second call, so that both land in the
            // same row.
            Rows->addWidget(row->Unit, line, 2);
            Rows->addWidget(row->Field, line++, 3);
        }
        auto *const shadows = Radio(this, "RadioButton1", "暗调"),
                    *const midtones = Radio(this, "RadioButton2", "中间调"),
                    *const highlights = Radio(this, "RadioButton3", "高光");
        // The ids 0, 1 and 2 stand for shadows, midtones and highlights and go to the function
        // unchanged. The dialog starts on the midtones.
        tones = Grouped({shadows, midtones, highlights}, 1);
        CheckBox1 = Check(this, "CheckBox1", "保持亮度", true);
        Rows->Add("Label7", "色调:", {shadows, midtones, highlights, CheckBox1});
        // Ck1 is the check box of the base. It takes the name CheckBox2, as CheckBox1 belongs to
        // the box made above.
        Ck1->setObjectName("CheckBox2");
    }

private:
    bool DoChange(bool selected) override
    {
        // The sign picks the colour of each pair: -30 on the first slider leans towards cyan, 30
        // towards red. tmpbmp is not passed, unlike in most dialogs here.
        return (selected ? LayerSetColorBalanceWithSelrgn
                         : LayerSetColorBalance)(layer.img, layer.index, tones->checkedId(), TB1->Value(),
                                                 Tb2->Value(), Tb3->Value(), CheckBox1->isChecked());
    }

    TSliderRow *TB1, *Tb2, *Tb3;
    QButtonGroup* tones;
    QCheckBox* CheckBox1;
};

// Adds to the alpha plane or scales it.
class TForm35 : public TFilterDialog
{
public:
    explicit TForm35(TPreviewSession& layer) : TFilterDialog(layer, "TForm35", "调整 Alpha 通道")
    {
        TB = Rows->Slider("Label1", "调整值:", "TB", "SpinEdit1", {-255, 255, 0, 0, "%"});
        // The percent sign is made with the slider but hidden, because the dialog starts with
        // adding amounts. The handler below shows it while Rb4 is checked.
        TB->Unit->hide();
        QRadioButton* const Rb3 = Radio(this, "Rb3", "按数值相加");
        Rb4 = Radio(this, "Rb4", "按百分比");
        Grouped({Rb3, Rb4}, 0);
        Rows->Add({}, {}, {Rb3, Rb4});
        connect(Rb4, &QRadioButton::toggled, this, [this](bool percent) {
            Together([&] {
                // The range is changed before the value. On the way to percentages the slider goes
                // to 100, which leaves alpha as it is; a leftover amount such as 0 would wipe it
                // out.
                percent ? TB->SetRange(0, 500) : TB->SetRange(-255, 255);
                if (percent)
                    TB->SetValue(100);
                TB->Unit->setVisible(percent);
            });
            if (!Ck1->isChecked())
                Preview();
        });
    }

private:
    bool DoChange(bool selected) override
    {
        // The work is done by methods of the image itself, with the layer given by its index. A
        // percentage becomes a factor, so 50 is passed as 0.5; an amount is added as it is, and
        // -255 to 255 covers the full span of 8 bit alpha in both directions.
        TqzImageVcl& img = layer.img;
        const int value = TB->Value();
        if (Rb4->isChecked())
            return selected ? img.SetAlphaRealWithSelrgn(layer.index, value / 100.0)
                            : img.SetAlphaReal(layer.index, value / 100.0);
        return selected ? img.SetAlphaValueWithSelrgn(layer.index, value)
                        : img.SetAlphaValue(layer.index, value);
    }

    TSliderRow* TB;
    QRadioButton* Rb4;
};

// Adjust > Contrast
void N30Click(TForm1& main)
{
    // What follows the filter goes to the constructor of TForm18: caption, range, the function for
    // the whole layer, then the one for a selection. The two functions have the same type, so a
    // wrong order would compile and treat the wrong pixels.
    RunFilter<TForm18>(main,
                       {.Step = "对比度",
                        .TextLayer = "当前图层为文字层，必须将其转换为光栅图层后才可以调整它的对比度。",
                        .NotRaster = "当前图层不是光栅图层，不能调整它的对比度。",
                        .Status = Adjusting},
                       "调整对比度", TRange{-128, 200}, SetLayerDBD1, SetLayerDBDWidthSelrgn);
}

// Adjust > Brightness
void N31Click(TForm1& main)
{
    RunFilter<TForm18>(main,
                       {.Step = "亮度",
                        .TextLayer = "当前图层为文字层，必须将其转换为光栅图层后才可以调整它的亮度。",
                        .NotRaster = "当前图层不是光栅图层,不能调整它的亮度。"},
                       "调整亮度", TRange{-255, 255}, SetLayerLight, SetLayerLightWithSelRgn);
}

// Adjust > Saturation
void N32Click(TForm1& main)
{
    // The range is the same as in ResetBHDLayer. Change both together, or a saturation set in one
    // dialog may not fit into the other.
    RunFilter<TForm18>(main,
                       {.Step = "饱和度",
                        .TextLayer = "当前图层为文字层，必须将其转换为光栅图层后才可以调整它的饱和度。",
                        .NotRaster = "当前图层不是光栅图层，不能调整它的饱和度。"},
                       "调整饱和度", TRange{-250, 500}, SetLayerBHD1, SetLayerBHDWithSelRgn);
}

// Adjust > Brightness and Contrast
void N370Click(TForm1& main)
{
    RunFilter<TForm82>(main, {.Step = "亮度/对比度",
                              .TextLayer = TextLayerToAdjust,
                              .NotRaster = "当前图层不是光栅图层，不能对它进行调整。"});
}

// Adjust > RGB
void N158Click(TForm1& main)
{
    // The false selects red, green and blue; YCbCr1Click opens the same dialog with true.
    RunFilter<TForm19>(main,
                       {.Step = "三原色",
                        .TextLayer = TextLayerToAdjustRGB,
                        .NotRaster = "当前图层不是光栅图层，不能调整它的三原色值。"},
                       false);
}

// Adjust > YCbCr
void YCbCr1Click(TForm1& main)
{
    RunFilter<TForm19>(main, {.Step = "调整 YCbCr", .TextLayer = TextLayerToAdjust}, true);
}

// Adjust > Alpha Channel
void Alpha1Click(TForm1& main)
{
    // Parts names only the alpha plane, which is all that the methods called by TForm35 are meant
    // to change. If the dialog came to touch colours, this would have to grow with it.
    RunFilter<TForm35>(
        main,
        {.Step = "调整Alpha通道", .TextLayer = TextLayerToAdjust, .Parts = lpAlpha, .Status = Adjusting});
}

// Adjust > Shadows/Highlights
void N369Click(TForm1& main)
{
    RunFilter<TForm81>(main,
                       {.Step = "暗调/高光",
                        .TextLayer = "当前图层为文字层，必须将其转换为光栅图层后才可以调整它的暗调/高光。",
                        .Status = Adjusting});
}

// Adjust > Colour Balance
void N462Click(TForm1& main)
{
    RunFilter<TForm111>(main, {.Step = "色彩平衡", .TextLayer = TextLayerToAdjust});
}

const TCommands commands{{"N30Click", N30Click},       {"N31Click", N31Click},   {"N32Click", N32Click},
                         {"N370Click", N370Click},     {"N158Click", N158Click}, {"YCbCr1Click", YCbCr1Click},
                         {"Alpha1Click", Alpha1Click}, {"N369Click", N369Click}, {"N462Click", N462Click}};
}

// This and the two functions below stand outside the unnamed namespace so that other files can
// call them. No values are passed, as TForm82 reads the stored settings itself when the layer is
// an adjustment layer.
bool ResetLDBHDLayer(TForm2& document)
{
    return RunAdjustment<TForm82>(document);
}

// The current layer must be the saturation layer to edit, since its settings are read here.
// TForm18 does not look them up itself, so the stored value goes in as the start of the range.
// Without the two functions the dialog can only store a value, not change pixels.
bool ResetBHDLayer(TForm2& document)
{
    const TqzImageVcl& img = *document.qzImg;
    return RunAdjustment<TForm18>(document, "饱和度",
                                  TRange{-250, 500, SaturationSetOf(img.CurrentLayer()).Saturation});
}

// The false keeps the dialog on red, green and blue, the only model for which settings are
// reopened here. The mode and the three values are restored by the constructor of TForm19.
bool ResetRGBLayer(TForm2& document)
{
    return RunAdjustment<TForm19>(document, false);
}
}
