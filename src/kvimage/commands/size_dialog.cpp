/*
 * Keeps two size fields, each with its own unit, in step with each other and turns them into whole
 * pixels on OK. An edit runs the rule given to OnEdit, which by default leads to FollowRatio: it
 * reads the edited side and writes the opposite one through Write. The `writing` flag set there
 * stops that text from running the rule again, which would send the two fields back and forth. On
 * OK both sides are read anew and rounded, and the dialog closes only if CheckedSize accepts them.
 */
#include "commands/size_dialog.h"

#include "platform/numbers.h"
#include "platform/texts.h"

#include <QScopedValueRollback>

namespace kvimage
{
double Nearest(double value)
{
    // Tests value + 1 so that rounding up cannot leave the range of int; larger values pass
    // unrounded.
    return FitsInt(value + 1) ? Round(value) : value;
}

double NearestUp(double value)
{
    return FitsInt(value + 1) ? HalfUp(value) : value;
}

std::optional<TSize> CheckedSize(QWidget* parent, double width, double height)
{
    if (width >= 1 && height >= 1)
        return TSize{Trunc(std::min<double>(width, INT_MAX)), Trunc(std::min<double>(height, INT_MAX))};
    ShowError(parent, "面积为 0 的图像是不存在的，请输入正确的图像宽度和高度。");
    return {};
}

QComboBox* ZoomMethodList(QWidget* parent, const QString& lastcaption)
{
    return List(parent, "Cb3",
                {"普通缩放（速度最快，质量最差）", "优化缩放（速度慢，质量高）",
                 "高级优化缩放（速度最慢，质量最高，边缘清晰）", lastcaption},
                BestZoomMethod);
}

static QStringList Units(int dpi)
{
    // The order must match TUnit, as the list index is compared with it. Centimetres come last so
    // that they can be cut off.
    return QStringList{"像素", "百分比", "厘米"}.first(dpi > 0 ? 3 : 2);
}

TSizeDialog::TSizeDialog(QWidget* parent, const QString& name, const QString& caption, TSize old, int dpi)
    : TDialog(parent, caption), sides{TSide{NumberEdit(this, "Edit1", QString::number(old.width)),
                                            List(this, "Cb1", Units(dpi)), old.width},
                                      TSide{NumberEdit(this, "Edit2", QString::number(old.height)),
                                            List(this, "Cb2", Units(dpi)), old.height}},
      Ck2(Check(this, "Ck2", "锁定比例", true)), dpi(dpi)
{
    setObjectName(name);
    for (const int side : {0, 1}) {
        OnEdit(sides[side].Edit, [=, this] { SideChanged(side); });
        connect(sides[side].Unit, &QComboBox::currentIndexChanged, this, [=, this] {
            // A new unit shows the old size again, dropping what was typed. Write keeps the rule
            // silent, so it is called by hand.
            Write(sides[side].Edit, SideText(side, 1));
            SideChanged(side);
        });
    }
}

void TSizeDialog::AddSizeRows(TRows& rows)
{
    rows.Add("Label1", "宽度:", {sides[0].Edit, sides[0].Unit});
    rows.Add("Label2", "高度:", {sides[1].Edit, sides[1].Unit, Ck2});
}

void TSizeDialog::OnEdit(QLineEdit* field, const std::function<void()>& rule)
{
    field->setFixedWidth(110);
    connect(field, &QLineEdit::textChanged, this, [=, this] {
        if (!writing)
            rule();
    });
}

void TSizeDialog::Write(QLineEdit* field, const QString& text)
{
    const QScopedValueRollback busy(writing, true);
    field->setText(text);
    field->setCursorPosition(0);
}

std::optional<double> TSizeDialog::PixelsOf(int side) const
{
    const auto value = NumberIn(sides[side].Edit);
    if (!value)
        return {};
    switch (sides[side].Unit->currentIndex()) {
    case Pixels:
        return std::floor(*value);
    case Percent:
        return sides[side].Old * *value / 100;
    default:
        // At 300 dpi, 2.54 cm are 300 pixels.
        return *value * dpi / 2.54;
    }
}

QString TSizeDialog::PercentText(double percent) const
{
    return NumberText(percent, 2);
}

QString TSizeDialog::SideText(int side, double ratio) const
{
    switch (sides[side].Unit->currentIndex()) {
    case Pixels:
        return NumberText(Nearest(sides[side].Old * ratio), 0);
    case Percent:
        return PercentText(ratio * 100);
    default:
        return NumberText(sides[side].Old * ratio / (dpi / 2.54), 2);
    }
}

void TSizeDialog::FollowRatio(int side)
{
    const TSide &own = sides[side], &other = sides[1 - side];
    const auto pixels = PixelsOf(side);
    if (!pixels || !Ck2->isChecked())
        return;
    const bool percent = own.Unit->currentIndex() == Percent;
    // With an old size of 800 x 600, typing 400 pixels as the width gives 0.5 and so a height of
    // 300. A percentage is used as typed, without a detour through pixels.
    const double ratio = percent ? *NumberIn(own.Edit) / 100 : Nearest(*pixels) / own.Old;
    Write(other.Edit,
          percent && other.Unit->currentIndex() == Percent ? own.Edit->text() : SideText(1 - side, ratio));
}

void TSizeDialog::accept()
{
    double wanted[2];
    for (const int side : {0, 1}) {
        const int unit = sides[side].Unit->currentIndex();
        const auto pixels = PixelsOf(side);
        // While typing, 400.5 pixels count as 400, but OK refuses the decimal point.
        if (!pixels || (unit == Pixels && sides[side].Edit->text().contains('.'))) {
            Refuse(sides[side].Edit, "请输入正确的数值。");
            return;
        }
        // 2.5 pixels become 3 if they come from centimetres, otherwise 2.
        wanted[side] = unit == Centimetres ? NearestUp(*pixels) : Nearest(*pixels);
    }
    if (const auto size = CheckedSize(this, wanted[0], wanted[1])) {
        Size = *size;
        TDialog::accept();
    }
}
}
