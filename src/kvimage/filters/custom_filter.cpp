// Custom filters: the designer, and the saved ones from their menu items.

#include "docwindow/document_window.h"
#include "filters/effect_menu.h"
#include "filters/frame.h"
#include "formats/filter_file.h"
#include "shell/main_window.h"

#include <QGroupBox>

namespace kvimage
{
namespace
{
// Both dialogs here use these options, and each adds its own button that calls Preview().
constexpr TFilterOptions OnRequest{.Preview = pvOnRequest, .Scope = scSelection};

// The designer, the offset dialog and the direct run all end here, so a saved filter goes through
// the same functions as the one being designed.
bool Convolve(TqzImageVcl& img, int index, const TMatrixRcd& matrix, bool selected)
{
    return (selected ? LayerCustomEffectWithSelrgn : LayerCustomEffect)(img, index, matrix);
}

// A grid of 7 x 7 weights with divisor, offset and channels.
class TForm41 : public TFilterDialog
{
public:
    explicit TForm41(TPreviewSession& layer) : TFilterDialog(layer, "TForm41", "自定义滤镜", OnRequest)
    {
        Body->addWidget(Weights());

        auto* const GroupBox2 = Named(new QGroupBox("矩阵修改量", this), "GroupBox2");
        auto* const rows = new TRows(GroupBox2);
        // The range goes from -100000 to 100000, so 0 can be entered; Matrix() turns it into 1.
        SpinEdit1 = Number(GroupBox2, "SpinEdit1", 100000, 1);
        SpinEdit2 = Number(GroupBox2, "SpinEdit2", 255, 0);
        rows->Add("Label1", "除数:", {SpinEdit1});
        rows->Add("Label2", "偏离:", {SpinEdit2});
        SpinEdit2->setMinimumWidth(SpinEdit1->sizeHint().width());

        auto* const GroupBox3 = Named(new QGroupBox("应用到", this), "GroupBox3");
        // Needs no member: the two buttons exclude each other, so the state of grey tells the
        // choice.
        QRadioButton* const colors = Radio(GroupBox3, "Rb1", "颜色通道", true);
        grey = Radio(GroupBox3, "Rb2", "灰色值");
        RCk = Check(GroupBox3, "RCk", "红色", true);
        GCk = Check(GroupBox3, "GCk", "绿色", true);
        BCk = Check(GroupBox3, "BCk", "蓝色", true);
        auto* const choices = new TRows(GroupBox3);
        choices->Add({colors, grey});
        choices->Add({RCk, GCk, BCk});
        Body->addLayout(InRow({GroupBox2, GroupBox3}));

        // Clears the 49 weights; divisor, offset and channels keep their values.
        AddButton("Button1", "全部清零(&L)", [this] {
            for (TSpinEdit* cell : spinedits)
                cell->SetValue(0);
        });
        AddButton("BitBtn3", "预览效果(&P)", [this] { Preview(); });
        AddButton("BitBtn4", "保存滤镜(&S)", [this] { Save(); });
    }

private:
    // A number field that becomes 0 when it is left empty.
    TSpinEdit* Number(QWidget* parent, const QString& name, int limit, int value)
    {
        TSpinEdit* const spin = Spin(parent, name, -limit, limit, value);
        connect(spin, &TSpinEdit::editingFinished, this, [spin] { spin->SetValue(ValueOf(spin)); });
        return spin;
    }

    // Reads an empty field as 0, so Matrix() does not depend on editingFinished having come first.
    static int ValueOf(const TSpinEdit* spin) { return spin->Empty() ? 0 : spin->Value(); }

    QGroupBox* Weights()
    {
        auto* const box = Named(new QGroupBox("滤镜矩阵", this), "GroupBox1");
        auto* const grid = new QGridLayout(box);
        grid->setSpacing(2);
        auto* const PBColor1 =
            Named(new TPBColor(box, ColorOf(palette().color(QPalette::Highlight))), "PBColor1");
        // The centre weight goes into the same grid cell later and so lies on top. Its margin of 2
        // pixels leaves a rim of the highlight colour in view.
        grid->addWidget(PBColor1, 3, 3); // frames the centre cell
        for (int row = 0; row < 7; ++row)
            for (int column = 0; column < 7; ++column) {
                // Steps from the centre, counted along rows and columns. The centre (0) starts at
                // 5, its four direct neighbours (1) at -1, and the rest, diagonals included (2 or
                // more), at 0. The weights add up to 5 - 4 = 1, the same as the starting divisor,
                // so even areas keep their level while edges are sharpened.
                const int away = std::abs(row - 3) + std::abs(column - 3);
                TSpinEdit* const cell = Number(box, QString("spinedits%1%2").arg(row + 1).arg(column + 1), 0,
                                               away == 0   ? 5
                                               : away == 1 ? -1
                                                           : 0);
                cell->setFixedWidth(64);
                QHBoxLayout* const margin = InRow({cell});
                margin->setContentsMargins(2, 2, 2, 2);
                grid->addLayout(margin, row, column);
                // Cell (row, column) gets index row * 7 + column, the order in which Matrix()
                // copies the weights. The centre is 3 * 7 + 3 = 24.
                spinedits << cell;
            }
        spinedits[24]->setFocus(Qt::TabFocusReason);
        return box;
    }

    TMatrixRcd Matrix()
    {
        // An empty or zero divisor is changed in the field itself, so the user sees the value in
        // use and the plain Value() below has a number to read.
        if (ValueOf(SpinEdit1) == 0)
            SpinEdit1->SetValue(1);
        TMatrixRcd matrix{};
        std::ranges::transform(spinedits, matrix.nValue, ValueOf);
        // Comes after the weights are copied, since until then the matrix is all zeros.
        MarkUsedRows(matrix);
        matrix.nDivValue = SpinEdit1->Value();
        matrix.nAddValue = ValueOf(SpinEdit2);
        matrix.nHuidu = grey->isChecked();
        matrix.nRed = RCk->isChecked();
        matrix.nGreen = GCk->isChecked();
        matrix.nBlue = BCk->isChecked();
        return matrix;
    }

    // The fields are read anew at each run, so no edit has to be tracked in between.
    bool DoChange(bool selected) override { return Convolve(layer.img, layer.index, Matrix(), selected); }

    void Save()
    {
        // Taken before the second dialog opens. That dialog supplies names and path, and the file
        // is written in the callback after OK. The designer stays open either way.
        const TMatrixRcd matrix = Matrix();
        TForm42 item(this, layer.document.Main, TForm42::Filter);
        if (ShowDialog(item) == Accepted)
            item.Save(layer.document.Main, [&](const QString& path) {
                return WriteFilterFile(path, {matrix, item.AsksOffset(), item.OffsetCaption(), item.Caption(),
                                              item.Hint(), item.Group()});
            });
    }

    QList<TSpinEdit*> spinedits; // row by row
    TSpinEdit *SpinEdit1, *SpinEdit2;
    QRadioButton* grey;
    QCheckBox *RCk, *GCk, *BCk;
};

// One slider: the offset of a saved filter.
class TForm43 : public TFilterDialog
{
public:
    // The slider starts at the saved offset, which it reads from tmpMatrix; that member must
    // therefore stay declared before Tb1.
    TForm43(TPreviewSession& layer, const TCustomFilter& filter)
        : TFilterDialog(layer, "TForm43", filter.Caption, OnRequest), tmpMatrix(filter.Matrix),
          Tb1(Rows->Slider("Label1", filter.OffsetCaption, "Tb1", "SpinEdit1",
                           {-255, 255, tmpMatrix.nAddValue}))
    {
        Cancel->setObjectName("BitBtn3");
        AddButton("BitBtn2", "预览(&P)", [this] { Preview(); });
    }

private:
    bool DoChange(bool selected) override
    {
        // Only the offset comes from the slider; weights, divisor and channels stay as the file
        // gave them.
        tmpMatrix.nAddValue = Tb1->Value();
        return Convolve(layer.img, layer.index, tmpMatrix, selected);
    }

    TMatrixRcd tmpMatrix;
    TSliderRow* const Tb1;
};

// Effects > Custom filter
void N218Click(TForm1& main)
{
    RunFilter<TForm41>(main, Mixing({"自定义滤镜"}));
}

const TCommands commands{{"N218Click", N218Click}};
}

void RunCustomEffect(TForm1& main, const QString& filename)
{
    const TFilter command = Mixing({"矩阵滤镜"});
    // The file is read before anything else happens, so an unreadable one ends in a message with
    // the picture unchanged.
    const std::optional<TCustomFilter> filter = ReadFilterFile(filename);
    if (!filter)
        ShowError(&main, "载入文件失败！");
    else if (filter->AsksOffset)
        RunFilter<TForm43>(main, command, *filter);
    else
        DirectFilter(command, [&](TqzImageVcl& img, int index) {
            // No dialog asks for the range here, so an existing selection decides it.
            return Convolve(img, index, filter->Matrix, img.SelRgn.nSeled);
        })(main);
}
}
