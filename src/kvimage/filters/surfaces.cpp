// Effects that give the layer another surface: emboss, mosaic, noise, spatter, dots, lines and clouds.

#include "adjust/adjust.h"
#include "adjust/clouds.h"
#include "filters/frame.h"
#include "platform/random.h"

namespace kvimage
{
namespace
{
// Emboss in grey, light or strong, or in the layer's colours.
class TForm24 : public TFilterDialog
{
public:
    // The flag colored fixes three things: the title, the brightness range and whether strength
    // exists. For the coloured emboss strength stays null, and DoChange tests that pointer instead
    // of a copy of the flag.
    TForm24(TPreviewSession& layer, bool colored)
        : TFilterDialog(layer, "TForm24", colored ? "轻度彩色浮雕" : "浮雕", {.PreviewAtStart = true})
    {
        // DoChange hands the position in this list to the emboss function as a number, so the
        // order of the entries matters: 左上角 is 1 and 右上角 is 7.
        CB1 = List(this, "CB1", {"顶部", "左上角", "左边", "左下角", "底部", "右下角", "右边", "右上角"}, 1);
        Rows->Add("Label1", "光源位置:", {CB1});
        // A TRange holds minimum, maximum and start. Both ranges end at or below 255, so the cast
        // to uint8_t in DoChange cannot wrap.
        TB = Rows->Slider("Label2", "亮度:", "TB", "SpinEdit1",
                          colored ? TRange{2, 50, 3} : TRange{0, 255, 128});
        if (!colored) {
            strength = Grouped({Radio(this, "RRB1", "轻度浮雕"), Radio(this, "RRb2", "强度浮雕")}, 0);
            Rows->Add({}, {}, {strength->button(0), strength->button(1)});
        }
    }

private:
    bool DoChange(bool selected) override
    {
        // The null test must come first, since the coloured dialog has no button group to ask. The
        // six functions share one signature, so one call serves them all: in the grey dialog, the
        // second button with a selection picks LayerFudiaoWithSelrgn2.
        const auto emboss = !strength ? (selected ? LayerCaiSeFuDiaoWithSelRgn : LayerCaiSeFuDiao)
                            : strength->checkedId() == 0 ? (selected ? LayerfudiaoWithSelRgn : LayerFudiao)
                                                         : (selected ? LayerFudiaoWithSelrgn2 : LayerFudiao2);
        return emboss(layer.img, layer.index, layer.tmpbmp, uint8_t(TB->Value()),
                      uint8_t(CB1->currentIndex()));
    }

    QComboBox* CB1;
    TSliderRow* TB;
    QButtonGroup* strength = nullptr; // none for the coloured emboss
};

// One slider: the cells of a mosaic, or the opacity of noise.
class TForm27 : public TFilterDialog
{
public:
    // TB is declared before Ck2 and is therefore built first, which puts the slider's row above
    // that of the check box. Ck2 is created for noise only, and DoChange takes a null Ck2 to mean
    // mosaic.
    TForm27(TPreviewSession& layer, bool noise)
        : TFilterDialog(layer, "TForm27", noise ? "添加杂色" : "马赛克", {.PreviewAtStart = true}),
          TB(Rows->Slider("Label1", noise ? "不透明度:" : "单元格大小:", "TB", "SpinEdit1",
                          noise ? TRange{1, 100, 10} : TRange{1, 255, 5})),
          Ck2(noise ? Check(this, "Ck2", "灰度化处理杂色") : nullptr)
    {
        if (Ck2)
            Rows->Add({}, {}, {Ck2});
    }

private:
    bool DoChange(bool selected) override
    {
        // This test also guards the return below it, which dereferences Ck2.
        if (!Ck2)
            return (selected ? LayerToMosaicWithSelRgn : LayerToMosaic)(layer.img, layer.index, layer.tmpbmp,
                                                                        TB->Value());
        return (selected ? LayerAddColorsWithSelrgn : LayerAddColors)(layer.img, layer.index, layer.tmpbmp,
                                                                      TB->Value(), Ck2->isChecked());
    }

    TSliderRow* const TB;
    QCheckBox* const Ck2; // only for noise
};

// How far the pixels are spattered.
class TForm58 : public TFilterDialog
{
public:
    // The radius can go up to half the longer side: a layer of 800 by 600 pixels allows 0 to 400.
    explicit TForm58(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm58", "喷溅", {.DeferAbove = 600'000}),
          Tb(Rows->Slider("Label1", "半径:", "Tb", "SpinEdit1",
                          {0, std::max(layer.tmpbmp.Width(), layer.tmpbmp.Height()) / 2}))
    {
    }

private:
    bool DoChange(bool selected) override
    {
        // At radius 0 the || stops early: the method returns true and neither spray function is
        // called. Otherwise the result is that of the function chosen, which also gets tmpbmp1 as
        // a second bitmap.
        return Tb->Value() == 0 || (selected ? LayerSprayWithSelrgn : LayerSpray)(
                                       layer.img, layer.index, layer.tmpbmp, layer.tmpbmp1, Tb->Value());
    }

    TSliderRow* const Tb;
};

// A grid of dots, or lines, in one colour over the layer.
class TForm99 : public TFilterDialog
{
public:
    // The two sliders make their rows while the members are initialised, so they stand above the
    // rows added in the body. Cb exists for lines only, and DoChange uses it to tell lines from
    // dots.
    TForm99(TPreviewSession& layer, bool lines)
        : TFilterDialog(layer, "TForm99", lines ? "抽线效果" : "点阵效果",
                        {.Preview = pvLive, .Scope = scSelection, .PreviewAtStart = true}),
          TB(Rows->Slider("Label1", "点阵边长:", "TB", "SpinEdit1", {1, 255, 2})),
          TB1(Rows->Slider("Label5", "空隙边长:", "TB1", "SpinEdit3", {1, 255, lines ? 2 : 1})),
          Cb(lines ? List(this, "Cb", {"横线抽线", "竖线抽线"}) : nullptr)
    {
        Rows->Add("Label2", "点阵颜色:", {PBColor1});
        Rows->Add("Label3", "不透明度:", {SpinEdit2, Text(this, "Label4", "%")});
        if (Cb)
            Rows->Add({}, {}, {Cb});
    }

private:
    bool DoChange(bool selected) override
    {
        // Unlike the mosaic and the spatter, these functions are not given tmpbmp; they get only
        // the image and the index of the layer.
        const int width = TB->Value(), gap = TB1->Value(), opacity = SpinEdit2->Value();
        const TColor color = PBColor1->SelColor();
        if (!Cb)
            return (selected ? LayerAddDianZhenWithSelrgn : LayerAddDianZhen)(layer.img, layer.index, width,
                                                                              gap, color, opacity);
        // The list position is the direction: 0 for horizontal lines, 1 for vertical ones. Keep
        // the entries of Cb in that order.
        return (selected ? LayerAddChouXianWithSelrgn : LayerAddChouXian)(layer.img, layer.index, width, gap,
                                                                          color, opacity, Cb->currentIndex());
    }

    TSliderRow *const TB, *const TB1;
    QComboBox* const Cb; // only for lines
    // Here layer is the member inherited from the base. The base is built before these members, so
    // it can already be read.
    TPBColor* const PBColor1 = Swatch("PBColor1", layer.BackColor());
    TSpinEdit* const SpinEdit2 = Spin(this, "SpinEdit2", 0, 100, 90);
};

// The two colours of clouds.
class TForm89 : public TFilterDialog
{
public:
    TForm89(TPreviewSession& layer, bool difference)
        : TFilterDialog(layer, "TForm89", difference ? "分层云彩" : "云彩",
                        {.Preview = pvOnRequest, .Scope = scSelection}),
          difference(difference)
    {
        PBColor1->setToolTip("点击此处设置前景色");
        PBColor2->setToolTip("点击此处设置背景色");
        Rows->Add("Label1", "前景色:", {PBColor1, Text(this, "Label2", "    背景色:"), PBColor2});
        Rows->Add({distinct});
    }

private:
    // The flag for a selection is ignored, and PaintClouds is not told of one either. The picture
    // is drawn by lot on each call, so the same settings can give different clouds.
    bool DoChange(bool) override
    {
        SeedRandom();
        TBitmap picture;
        // Numbers from 116 on are the distinct pictures, those from 101 on the others. As 101 + 15
        // = 116, the two groups stay apart as long as Random(n) is below n. A failed load throws
        // before PaintClouds, so this call has not painted anything yet.
        if (!LoadCloudPicture(distinct->isChecked() ? 116 + Random(6) : 101 + Random(15), picture))
            throw TCommandFailed{"生成云彩失败！请注意您是否完整的安装了《Korvane图像处理系统》！"};
        PaintClouds(layer.img, layer.index, picture, PBColor1->SelColor(), PBColor2->SelColor(), difference);
        return true;
    }

    const bool difference;
    TPBColor* const PBColor1 = Swatch("PBColor1", layer.ForeColor());
    TPBColor* const PBColor2 = Swatch("PBColor2", layer.BackColor());
    QCheckBox* const distinct = Check(this, "Ck1", "生成色彩较分明的云彩");
};

// The value after the filter options goes to the dialog's constructor, which is how one class
// serves two commands: false and true give grey or coloured emboss, mosaic or noise, dots or
// lines, and plain or difference clouds.
const TCommands commands{
    // Effects > Emboss
    {"N172Click", DialogFilter<TForm24>(Mixing({"浮雕"}), false)},
    {"N173Click", DialogFilter<TForm24>(Mixing({"彩色浮雕"}), true)},
    // Effects > Pixelate
    {"N197Click", DialogFilter<TForm27>(Mixing({"马赛克"}), false)},
    {"N198Click", DialogFilter<TForm27>({.Step = "添加杂色"}, true)},
    {"N277Click", DialogFilter<TForm58>(Mixing(Reshaping("喷溅")))},
    // Effects > Artistic
    {"N421Click", DialogFilter<TForm99>({.Step = "点阵效果"}, false)},
    {"N422Click", DialogFilter<TForm99>({.Step = "抽线效果"}, true)},
    // Effects > Render
    {"N395Click", DialogFilter<TForm89>(Reshaping("云彩"), false)},
    {"N396Click", DialogFilter<TForm89>(Reshaping("分层云彩"), true)},
};
}
}
