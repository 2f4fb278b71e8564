// Effects that squeeze the whole layer into a shape, and the mirrors.

#include "transform/shapes.h"
#include "adjust/adjust.h"
#include "filters/frame.h"
#include "filters/skew_rows.h"

namespace kvimage
{
namespace
{
// What the shape dialogs share: the choices for the area around the shape.
class TShapeDialog : public TFilterDialog
{
protected:
    TShapeDialog(TPreviewSession& layer, const QString& name, const QString& caption, bool preview)
        : TFilterDialog(layer, name, caption,
                        {.Scope = scLayer, .DeferAbove = 120'000, .PreviewAtStart = preview})
    {
        // The base class already has a Ck1, and the check box for the fill below uses that object
        // name, so the inherited one is renamed to keep the two apart.
        Ck1->setObjectName("Ck3");
        Background->Add({fill, PBColor1});
        Background->Add({clear});
    }

    // Warp runs the warps that go row by row or column by column, WarpEx those that go both ways.
    template <class... T> bool Warp(auto warp, T... more) const
    {
        // The two flags come before the colour here, but after it in WarpEx. A warp must go
        // through the helper that fits its parameter list; extra arguments follow at the end.
        return warp(layer.img, layer.index, layer.tmpbmp, layer.tmpbmp1, fill->isChecked(),
                    clear->isChecked(), PBColor1->SelColor(), more...);
    }
    bool WarpEx(auto warp, bool smooth) const
    {
        return warp(layer.img, layer.index, layer.tmpbmp, layer.tmpbmp1, PBColor1->SelColor(),
                    fill->isChecked(), clear->isChecked(), smooth);
    }

    TRows* const Background = new TRows(this, Body);

private:
    QCheckBox* const fill = Check(this, "Ck1", "用颜色填充背景:", true);
    TPBColor* const PBColor1 = Swatch("PBColor1", layer.BackColor());
    QCheckBox* const clear = Check(this, "Ck2", "删除背景", true);
};

// The values are used as button ids in Scalings and as indices in Trapezoids, so the three orders
// must agree.
enum TScaling
{
    Horizontal,
    Vertical,
    BothWays
};
constexpr std::array Trapezoids{LayerToTiXingH, LayerToTiXingV, LayerToTiXingHV};

// The two strings differ in role: vertical is the object name of the second button, whereas both
// is the caption of the third.
QButtonGroup* Scalings(QWidget* dialog, TRows* rows, const QString& vertical, const QString& both,
                       TScaling first)
{
    QButtonGroup* const group = Grouped({Radio(dialog, "Rb1", "水平缩放像素"),
                                         Radio(dialog, vertical, "垂直缩放像素"), Radio(dialog, "Rb3", both)},
                                        first);
    rows->Add({group->button(Horizontal), group->button(Vertical), group->button(BothWays)});
    return group;
}

// Also the index in ShapeNames, which must keep the same order.
enum TShape
{
    Rhombus,
    Ellipse,
    Triangle
};
constexpr const char* ShapeNames[] = {"变形为棱形", "变形为圆形", "变形为三角形"};

// Rhombus, ellipse and the eight triangles.
class TForm26 : public TShapeDialog
{
public:
    TForm26(TPreviewSession& layer, TShape shape)
        : TShapeDialog(layer, "TForm26", ShapeNames[shape], true), shape(shape)
    {
        // Both controls exist for every shape, so that DoChange can read them freely. They are
        // hidden here and added to a row only where they apply.
        Cb1->setVisible(shape == Triangle);
        Ck4->setVisible(shape == Ellipse);
        if (shape == Triangle)
            Rows->Add("Label1", "三角形类型:", {Cb1});
        if (shape == Ellipse)
            Background->Add({Ck4});
        scaling = Scalings(this, Rows, "Rb2", "双向缩放像素", shape == Triangle ? Horizontal : BothWays);
        // Even items are isosceles triangles, odd ones right-angled, and only the former can be
        // scaled both ways. The selection moves to Horizontal before the button is disabled;
        // otherwise a disabled choice would stay checked and DoChange would use it.
        connect(Cb1, &QComboBox::currentIndexChanged, this, [this](int item) {
            const bool isosceles = item % 2 == 0;
            if (!isosceles && scaling->checkedId() == BothWays)
                scaling->button(Horizontal)->setChecked(true);
            scaling->button(BothWays)->setEnabled(isosceles);
        });
    }

private:
    bool DoChange(bool) override
    {
        const int way = scaling->checkedId(), item = Cb1->currentIndex();
        // The rhombus has no check box for smoothing, so scaling it both ways always smooths. The
        // ellipse passes its check box on in all three ways.
        if (shape == Rhombus)
            return way == BothWays ? WarpEx(LayerToLingXingEx, true)
                                   : Warp(way == Vertical ? LayerToLingXingV : LayerToLingXingH);
        if (shape == Ellipse)
            return way == BothWays
                       ? WarpEx(LayerToEllipseEx, Ck4->isChecked())
                       : Warp(way == Vertical ? LayerToEllipseV : LayerToEllipseH, Ck4->isChecked());
        // Items 0 and 4 have their vertex at the top or the bottom. Scaled vertically they have a
        // warp of their own, which takes the item number as it is.
        if (way == Vertical && item % 4 == 0)
            return Warp(LayerToSanjiaoXingV, uint8_t(item));
        // The others are trapezoids whose short side is one pixel.
        constexpr uint8_t Kinds[] = {0, 4, 1, 7, 2, 8, 3, 11};
        // The table translates a triangle into the trapezoid at that position in TForm36's list.
        // Item 3, with the vertex at the lower left, becomes trapezoid 7, whose short side lies at
        // the left of the bottom edge; the final 1 shrinks that side to a pixel.
        return Warp(Trapezoids[way], Kinds[item], 1);
    }

    const TShape shape;
    QComboBox* const Cb1 =
        List(this, "Cb1",
             {"顶点在顶部的等腰三角形", "顶点在左上角的直角三角形", "顶点在左边的等腰三角形",
              "顶点在左下角的直角三角形", "顶点在底部的等腰三角形", "顶点在右下角的直角三角形",
              "顶点在右边的等腰三角形", "顶点在右上角的直角三角形"});
    QCheckBox* const Ck4 = Check(this, "Ck4", "平滑处理边缘", true);
    QButtonGroup* scaling;
};

// The twelve trapezoids and the length of their short side.
class TForm36 : public TShapeDialog
{
public:
    explicit TForm36(TPreviewSession& layer) : TShapeDialog(layer, "TForm36", "变形为梯形", true)
    {
        // Half the width is 0 for a layer one pixel wide, hence the lower bound of 1, which keeps
        // the number inside the slider's range.
        const int width = layer.tmpbmp.Width();
        Rows->Add("Label1", "梯形类型:", {Cb1});
        TB = Rows->Slider("Label2", "顶边边长:", "TB", "SpinEdit1",
                          {1, width, std::max(width / 2, 1), 0, "像素"});
        scaling = Scalings(this, Rows, "RB2", "两边都缩放", Horizontal);
        connect(Cb1, &QComboBox::currentIndexChanged, this,
                [this](int kind) { Together([&] { Choose(kind); }); });
    }

private:
    // Fits the controls to a newly chosen trapezoid. On a layer of 400 by 300, kind 5 selects
    // Vertical, disables scaling both ways and lets the short side run from 1 to 300.
    void Choose(int kind)
    {
        const bool upright = QList{1, 3, 5, 6, 9, 10}.contains(kind); // the short side is vertical
        // Each change of kind resets the direction, even if both ways was selected and remains
        // possible. That also guarantees that the button disabled next is not the checked one.
        scaling->button(upright ? Vertical : Horizontal)->setChecked(true);
        scaling->button(BothWays)->setEnabled(kind < 4);
        TB->SetRange(1, upright ? layer.tmpbmp.Height() : layer.tmpbmp.Width());
    }
    bool DoChange(bool) override
    {
        return Warp(Trapezoids[scaling->checkedId()], uint8_t(Cb1->currentIndex()), TB->Value());
    }

    QComboBox* const Cb1 =
        List(this, "Cb1",
             {"顶边在顶部的等腰梯形", "顶边在左边的等腰梯形", "顶边在底部的等腰梯形", "顶边在右边的等腰梯形",
              "顶边在上左部的直角梯形", "顶边在左上部的直角梯形", "顶边在左下部的直角梯形",
              "顶边在下左部的直角梯形", "顶边在下右部的直角梯形", "顶边在右下部的直角梯形",
              "顶边在右上部的直角梯形", "顶边在上右部的直角梯形"});
    TSliderRow* TB;
    QButtonGroup* scaling;
};

// A skew in both directions, by which the layer grows.
class TForm75 : public TShapeDialog
{
public:
    // Unlike the other two shape dialogs, this one opens without a preview.
    explicit TForm75(TPreviewSession& layer) : TShapeDialog(layer, "TForm75", "变形为平行四边形", false) {}

private:
    bool DoChange(bool) override
    {
        return Warp(layerToPingXingSiBianXingEx, skew.Tb1->Value(), skew.Tb2->Value());
    }

    // Creating this member adds the two sliders to Rows, which the base class has already set up.
    // Their limits come from the size of the layer's bitmap at that time.
    const TSkewRows skew{*Rows, layer.tmpbmp};
};

// Three entries share TForm26 and differ in the shape at the end. The dialog takes its caption
// from that shape and not from the title beside it, so both must name the same one.
const TCommands commands{
    // Effects > Geometry; the parallelogram is also under Distort
    {"N186Click", DialogFilter<TForm26>(Warping(Reshaping(ShapeNames[Rhombus])), Rhombus)},
    {"N182Click", DialogFilter<TForm26>(Warping(Reshaping(ShapeNames[Ellipse])), Ellipse)},
    {"N183Click", DialogFilter<TForm26>(Warping(Reshaping(ShapeNames[Triangle])), Triangle)},
    {"N184Click", DialogFilter<TForm75>(Warping(Reshaping("变形为平行四边形")))},
    {"N185Click", DialogFilter<TForm36>(Warping(Reshaping("变形为梯形")))},
    // Effects > Mirror
    {"N163Click", DirectFilter(Reshaping("镜相"), LayerJingxiangH)},
    {"N164Click", DirectFilter(Reshaping("镜相"), LayerJingxiangV)},
    {"N210Click", DirectFilter(Reshaping("镜相"), LayerJingXiangHR2)},
    {"N166Click", DirectFilter(Reshaping("镜相"), LayerJingXiangHR1)},
    {"N211Click", DirectFilter(Reshaping("镜相"), LayerJingXiangVR2)},
    {"N167Click", DirectFilter(Reshaping("镜相"), LayerJingXiangVR1)},
};
}
}
