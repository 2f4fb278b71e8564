// Effects that move or repeat the layer's content: tiles, offset, cast shadow, seamless tile and thumbnails.

#include "adjust/adjust.h"
#include "docwindow/document_window.h"
#include "filters/frame.h"
#include "shell/main_window.h"

#include <QGroupBox>

namespace kvimage
{
namespace
{
// Shared by TForm91 and TForm92, whose DoChange ignores the flag for a selection.
constexpr TFilterOptions WithoutPreview{.Preview = pvOnRequest, .Scope = scLayer};

int ShorterSide(const TPreviewSession& layer)
{
    return std::min(layer.tmpbmp.Width(), layer.tmpbmp.Height());
}

// A shift by up to one side, either way.
TRange Shift(int side, int value)
{
    // Only the start value needs the cap: Shift(800, 5) gives -800 to 800 from 5, while Shift(3,
    // 5) gives -3 to 3 from 3, so a tiny layer does not start outside its own range.
    return {-side, side, std::min(value, side)};
}

// RadioButton1 to 4, the first one chosen.
QButtonGroup* Treatments(QWidget* dialog, const QStringList& captions)
{
    // The dialog is the parent and deletes the group. The ids count from 0 while the object names
    // count from 1, so RadioButton1 has id 0. Callers pass the id on as the treatment, which makes
    // the order of captions binding.
    auto* const choice = new QButtonGroup(dialog);
    for (int i = 0; i < captions.size(); ++i)
        choice->addButton(Radio(dialog, QString("RadioButton%1").arg(i + 1), captions[i], i == 0), i);
    return choice;
}

// The layer is cut into tiles that slip at random.
class TForm37 : public TFilterDialog
{
public:
    // The fields and the swatch already exist here through their initialisers; only gaps is made
    // in the body.
    explicit TForm37(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm37", "拼贴", {.Preview = pvOnRequest, .Scope = scSelection})
    {
        Rows->Add("Label1", "拼贴数:", {SpinEdit1});
        Rows->Add("Label2", "最大位移:", {SpinEdit2, Text(this, "Label3", "%")});
        gaps = Treatments(this, {"用颜色填充:", "对原图像作反色处理", "清除空白区域", "不改变原图像"});
        // The number is the choice the colour swatch belongs to: 0 here, as the fill with a colour
        // comes first, but 2 in TForm39, where it comes third.
        ChoiceBox("对空白区域的处理:", gaps, 0, PBColor1);
    }

private:
    bool DoChange(bool selected) override
    {
        // The field shows percent but the function takes a fraction, so 10 becomes 0.1.
        return (selected ? LayertoPinTieWithSelrgn : LayertoPinTie)(
            layer.img, layer.index, layer.tmpbmp, std::clamp(SpinEdit1->Value(), 1, most),
            SpinEdit2->Value() / 100.0, PBColor1->SelColor(), uint8_t(gaps->checkedId()));
    }

    // Must stay above SpinEdit1, whose initialiser reads it. A layer of 300 by 200 pixels allows
    // up to 200 tiles, one of 3000 by 2000 stops at 1000, and one with a shorter side of 12 starts
    // at 12 instead of 20.
    const int most = std::min(1000, ShorterSide(layer));
    TSpinEdit* const SpinEdit1 = Spin(this, "SpinEdit1", 1, most, std::min(20, most));
    TSpinEdit* const SpinEdit2 = Spin(this, "SpinEdit2", 1, 100, 10);
    TPBColor* const PBColor1 = Swatch("PBColor1", layer.BackColor());
    QButtonGroup* gaps;
};

// The content is shifted inside the layer.
class TForm39 : public TFilterDialog
{
public:
    // Both slider rows are made by the member initialisers, so they stand above the choice box.
    // Rb2 is inherited from the base and only gets another caption here.
    explicit TForm39(TPreviewSession& layer) : TFilterDialog(layer, "TForm39", "位移", {.Preview = pvLive})
    {
        uncovered = Treatments(this, {"折回", "重复边缘像素", "用颜色填充:", "保留原图"});
        ChoiceBox("未定义区域", uncovered, 2, PBColor1);
        Rb2->setText("选定区域");
    }

private:
    bool DoChange(bool selected) override
    {
        // Positive values move the content right and down, negative ones left and up. The colour
        // is always passed, though the choice may be one that does not fill with it.
        return (selected ? LayerToWeiyiWithSelRgn
                         : LayerToWeiyi)(layer.img, layer.index, layer.tmpbmp, Tb1->Value(), Tb2->Value(),
                                         PBColor1->SelColor(), uint8_t(uncovered->checkedId()));
    }

    TSliderRow* const Tb1 =
        Rows->Slider("Label1", "水平右移:", "Tb1", "SpinEdit1", Shift(layer.tmpbmp.Width(), 0));
    TSliderRow* const Tb2 =
        Rows->Slider("Label2", "垂直下移:", "Tb2", "SpinEdit2", Shift(layer.tmpbmp.Height(), 0));
    TPBColor* const PBColor1 = Swatch("PBColor1", layer.BackColor());
    QButtonGroup* uncovered;
};

// A shadow that becomes part of the layer's pixels.
class TForm40 : public TFilterDialog
{
public:
    // Ck1 comes from the base. This changes its object name, not the caption the user sees.
    explicit TForm40(TPreviewSession& layer)
        : TFilterDialog(layer, "TForm40", "投影", {.Scope = scLayer, .PreviewAtStart = true})
    {
        Ck1->setObjectName("ck1");
        Rows->Add("Label3", "阴影颜色:", {PBColor1});
        Rows->Add("Label4", "阴影不透明度:", {SpinEdit3, Text(this, "Label5", "%")});
    }

private:
    bool DoChange(bool) override
    {
        // Offsets are passed as they are, but opacity as a fraction: the initial 75 becomes 0.75.
        return LayerTouying(layer.img, layer.index, layer.tmpbmp, Tb1->Value(), Tb2->Value(),
                            PBColor1->SelColor(), SpinEdit3->Value() / 100.0);
    }

    TSliderRow* const Tb1 =
        Rows->Slider("Label1", "水平右移:", "Tb1", "SpinEdit1", Shift(layer.tmpbmp.Width(), 5));
    TSliderRow* const Tb2 =
        Rows->Slider("Label2", "垂直下移:", "Tb2", "SpinEdit2", Shift(layer.tmpbmp.Height(), 5));
    TPBColor* const PBColor1 = Swatch("PBColor1", clBlack);
    TSpinEdit* const SpinEdit3 = Spin(this, "SpinEdit3", 0, 100, 75);
};

// Opposite edges fade into each other, so that the layer can be repeated without a seam.
class TForm91 : public TFilterDialog
{
public:
    // SpinEdit2 is created with a range of 0 to 0. Its real maximum depends on the form chosen, so
    // limit is run once here and again whenever the form changes.
    explicit TForm91(TPreviewSession& layer) : TFilterDialog(layer, "TForm91", "无缝拼贴", WithoutPreview)
    {
        Rows->Add("Label3", "拼贴边长:", {SpinEdit2, Text(this, "Label4", "像素")});
        auto* const box = new QGroupBox("拼贴形式", this);
        box->setLayout(InRow({seams->button(0), seams->button(1), seams->button(2), seams->button(3)}));
        Body->addWidget(box);
        // The button is hidden but stays in the group, so the ids of the other three are not
        // affected.
        seams->button(3)->hide();
        const auto limit = [this] { SpinEdit2->SetRange(0, WidestEdge()); };
        // A change of form emits idToggled twice, for the button going off and for the one going
        // on. Running limit twice does no harm, as it only sets the range again.
        connect(seams, &QButtonGroup::idToggled, this, limit);
        limit();
    }

private:
    // Half the side is the most that strips at two opposite edges can take before they meet. For
    // 400 by 300 pixels this gives 200 for form 0 and 150 for form 1; other forms need room both
    // ways and use the shorter side, again 150.
    int WidestEdge() const
    {
        const int form = seams->checkedId();
        return (form == 0   ? layer.tmpbmp.Width()
                : form == 1 ? layer.tmpbmp.Height()
                            : ShorterSide(layer)) /
               2;
    }
    bool DoChange(bool) override
    {
        // The width is clamped to the same limit as the field, so the function never gets more
        // than half of the side in question.
        return LayerWFTile(layer.img, layer.index, layer.tmpbmp, layer.tmpbmp1, seams->checkedId(),
                           std::clamp(SpinEdit2->Value(), 0, WidestEdge()), TB->Value());
    }

    TSliderRow* const TB = Rows->Slider("Label1", "拼贴不透明度:", "TB", "SpinEdit1", {1, 100, 100, 0, "%"});
    // The suggested width is a quarter of the shorter side, but at most 60: a shorter side of 300
    // gives 75 and so 60, one of 80 gives 20.
    TSpinEdit* const SpinEdit2 = Spin(this, "SpinEdit2", 0, 0, std::min(ShorterSide(layer) / 4, 60));
    QButtonGroup* const seams =
        Grouped({Radio(this, "Rb1", "横向拼贴"), Radio(this, "Rb2", "纵向拼贴"),
                 Radio(this, "Rb3", "沿边缘双向拼贴"), Radio(this, "Rb4", "棱形拼贴")},
                2);
};

// The layer is filled with small pictures of itself.
class TForm92 : public TFilterDialog
{
public:
    // The body is empty because the only row comes from the initialiser of TB.
    explicit TForm92(TPreviewSession& layer) : TFilterDialog(layer, "TForm92", "平铺缩略图", WithoutPreview)
    {
    }

private:
    bool DoChange(bool) override
    {
        return LayerTile(layer.img, layer.index, layer.tmpbmp, layer.tmpbmp1, TB->Value());
    }

    // Must be declared before TB, which takes its range from it. A shorter side of 500 gives 2 to
    // 100 from 6, one of 4 gives 2 to 4 from 4, and one of 1 leaves only 1.
    const int side = ShorterSide(layer);
    TSliderRow* const TB = Rows->Slider("Label1", "缩放倍数:", "TB", "SpinEdit1",
                                        {std::min(2, side), std::min(100, side), std::min(6, side)});
};

// Effects > Other > Offset. Only the mask of a selection mixes what is moved with what was there.
void N212Click(TForm1& main)
{
    // The flag depends on the document at the moment of the click, so it cannot be fixed in the
    // table below as for the other commands. Without an active document the filter keeps what
    // Reshaping set, and RunFilter is still called.
    TFilter filter = Reshaping("位移");
    if (const TForm2* const document = main.ActiveDocument())
        filter.Mixes = document->qzImg->SelRgn.nSeled;
    RunFilter<TForm39>(main, filter);
}

// N212Click is entered as a plain function because it completes its filter first; the others have
// options that are fixed when the table is built.
const TCommands commands{
    // Effects > Stylize > Tiles
    {"N207Click", DialogFilter<TForm37>(Mixing(Reshaping("拼贴")))},
    // Effects > Other
    {"N212Click", N212Click},
    {"N215Click", DialogFilter<TForm40>({.Step = "投影", .Parts = lpColors | lpAlpha | lpMask})},
    {"N406Click", DialogFilter<TForm91>(Mixing(Reshaping("拼贴")))},
    {"N407Click", DialogFilter<TForm92>(Mixing(Reshaping("平铺缩略图")))},
};
}
}
