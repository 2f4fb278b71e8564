/*
 * Lets the user create guides and edit existing ones, in two dialogs. The first turns its fields
 * into guides of the picture and can store the entered values in the settings, from which the next
 * dialog starts. The second edits a list of its own: input goes into Guides at the current row and
 * from there into the text of that row, while choosing a row fills the fields from Guides.
 * Positions are kept in pixels and converted by the dpi for the other units.
 */
#include "commands/guide_dialogs.h"

#include "docwindow/guide_options.h"
#include "docwindow/measure.h"
#include "model/places.h"
#include "platform/numbers.h"
#include "platform/settings.h"
#include "platform/texts.h"
#include "shell/main_window.h"

#include <QFormLayout>
#include <QGroupBox>
#include <QHeaderView>
#include <QTreeWidget>

namespace kvimage
{
const QString Section = QStringLiteral("ConsultLine");

// Pixels are read as a lenient integer, other units as a strict real number. The inner call passes
// a number and so reaches the other overload, not this one.
int PixelsOf(const QString& text, int unit, int dpi)
{
    return unit == InPixels ? LenientInt(text) : PixelsOf(StrictReal(text), unit, dpi);
}

// The row number is used directly as the unit code in PixelsOf and InUnit, so the order of the
// entries must match the unit constants.
static QComboBox* Units(QWidget* parent, const QString& name)
{
    return List(parent, name, {"像素", "毫米", "厘米", "英寸"});
}

static QGroupBox* Direction(QWidget* parent, QRadioButton* horizontal, QRadioButton* vertical)
{
    auto* box = new QGroupBox("取向", parent);
    auto* row = InRow({horizontal, vertical});
    row->addStretch();
    box->setLayout(row);
    return box;
}

// Starts from the stored values. Without any, it offers a vertical guide at 0 pixels and a series
// of 2 at a distance of 100 pixels.
TForm94::TForm94(QWidget* parent) : TDialog(parent, "新建参考线")
{
    Rb1 = Radio(this, "Rb1", "水平");
    Rb2 = Radio(this, "Rb2", "垂直");
    Edit1 = NumberEdit(this, "Edit1");
    Cb = Units(this, "Cb");
    CheckBox1 = Check(this, "CheckBox1", "以上面位置为起点,每隔");
    Edit2 = NumberEdit(this, "Edit2");
    Cb1 = Units(this, "Cb1");
    SpinEdit1 = Spin(this, "SpinEdit1", 1, 32, 2);
    Body->addWidget(Direction(this, Rb1, Rb2));
    auto* series = InRow({SpinEdit1, Text(this, "Label3", "条")});
    series->addStretch();
    auto* const form = new QFormLayout;
    form->addRow(Text(this, "Label1", "位置:"), InRow({Edit1, Cb}));
    form->addRow(CheckBox1, InRow({Edit2, Cb1}));
    form->addRow(Text(this, "Label2", "连续建"), series);
    Body->addLayout(form);

    (Setting(Section, "way", 1) == 1 ? Rb2 : Rb1)->setChecked(true);
    Edit1->setText(RegReadStr(Section, "Pos", "0"));
    Cb->setCurrentIndex(Setting(Section, "Unit", 0));
    Edit2->setText(RegReadStr(Section, "PosSpace", "100"));
    SpinEdit1->SetValue(Setting(Section, "SCount", 2));
    Cb1->setCurrentIndex(Setting(Section, "SpaceUint", 0));
    Edit1->setFocus();
}

void TForm94::AddGuides(TqzImageVcl& img) const
{
    // The limit is tested for each guide, because a series can reach MaxGuides halfway; the rest
    // of it is then left out.
    const auto add = [&](int place) {
        if (img.CKLines.size() < MaxGuides)
            img.CKLines.push_back({Rb1->isChecked() ? 0 : 1, HeldPlace(place)});
    };
    if (img.CKLines.size() >= MaxGuides)
        return;
    const int first = PixelsOf(Edit1->text(), Cb->currentIndex(), img.PicDPI);
    add(first);
    if (!CheckBox1->isChecked())
        return;
    const int space = PixelsOf(Edit2->text(), Cb1->currentIndex(), img.PicDPI);
    // The count comes on top of the first guide: position 10, distance 100 and count 2 give 10,
    // 110 and 210. The product is formed as a double, so a large distance cannot overflow an int
    // before HeldPlace sees it.
    for (int i = 1; i <= SpinEdit1->Value(); ++i)
        add(Round(first + double(i) * space));
}

// The keys must stay the same as those the constructor reads, "SpaceUint" included, or the values
// are not found again.
void TForm94::SaveValues() const
{
    RegWriteInt(Section, "way", Rb1->isChecked() ? 0 : 1);
    RegWriteStr(Section, "Pos", Edit1->text());
    RegWriteInt(Section, "Unit", Cb->currentIndex());
    RegWriteStr(Section, "PosSpace", Edit2->text());
    RegWriteInt(Section, "SCount", SpinEdit1->Value());
    RegWriteInt(Section, "SpaceUint", Cb1->currentIndex());
}

// Guides is a copy, so edits do not reach the caller's list by themselves.
TForm95::TForm95(QWidget* parent, const std::vector<TGuide>& guides, int dpi)
    : TDialog(parent, "管理参考线"), Guides(guides), dpi(dpi)
{
    LV = Named(new QTreeWidget(this), "LV");
    LV->setHeaderLabels({"ID", "位置及取向"});
    LV->setRootIsDecorated(false);
    LV->header()->resizeSection(0, 48);
    LV->setMinimumWidth(300);
    QPushButton* const remove = Button(this, "Button1", "删除选中的参考线");
    Rb1 = Radio(this, "Rb1", "水平");
    Rb2 = Radio(this, "Rb2", "垂直");
    Edit1 = NumberEdit(this, "Edit1");
    Cb = Units(this, "Cb");
    CorBox = Named(new TColorBox(this), "CorBox");
    ComboBox1 = List(this, "ComboBox1", {"实线", "点划线", "点线"}, GuideOptions().Style);
    CorBox->SetSelected(GuideOptions().Color);
    Body->addWidget(LV);
    Body->addWidget(remove);
    Body->addWidget(Direction(this, Rb1, Rb2));
    auto* form = new QFormLayout;
    form->addRow("位置:", InRow({Edit1, Cb}));
    form->addRow("参考线颜色:", CorBox);
    form->addRow("线型:", ComboBox1);
    Body->addLayout(form);

    FillList(0);
    for (int row = 0; row < int(Guides.size()); ++row)
        ShowPlace(row, NumberText(InUnit(Guides[row].Pos, InCentimetres, dpi), 3));
    // Called by hand because the first row became current before the signal was connected.
    ShowGuide();
    connect(LV, &QTreeWidget::currentItemChanged, this, [this] { ShowGuide(); });
    connect(Cb, &QComboBox::activated, this, [this](int unit) {
        if (Row() >= 0)
            Edit1->setText(NumberText(InUnit(Guides[Row()].Pos, unit, this->dpi), 3));
    });
    // textEdited comes from typing, not from setText. A rounded value shown by ShowGuide or by a
    // change of unit is therefore not read back into Pos.
    connect(Edit1, &QLineEdit::textEdited, this, [this](const QString& text) {
        if (Row() < 0 || text.isEmpty())
            return;
        try {
            Guides[Row()].Pos = HeldPlace(PixelsOf(text, Cb->currentIndex(), this->dpi));
        } catch (const TConvertError&) {
            return; // half typed
        }
        Changed();
    });
    // clicked is not emitted by setChecked, so ShowGuide can set these buttons without changing a
    // guide.
    for (QRadioButton* way : {Rb1, Rb2})
        connect(way, &QRadioButton::clicked, this, [this] {
            if (Row() < 0)
                return;
            Guides[Row()].Kind = Rb1->isChecked() ? 0 : 1;
            Changed();
        });
    connect(remove, &QPushButton::clicked, this, [this] { Remove(); });
}

// Gives -1 when no row is current. Rows and Guides share their index, so the result can be used
// for both.
int TForm95::Row() const
{
    return LV->indexOfTopLevelItem(LV->currentItem());
}

// Builds the whole list anew, which also renumbers the IDs. A row past the end has no item, and
// then no row is current.
void TForm95::FillList(int row)
{
    LV->clear();
    for (int i = 0; i < int(Guides.size()); ++i) {
        LV->addTopLevelItem(new QTreeWidgetItem({QString::number(i + 1)}));
        ShowPlace(i, NumberText(InUnit(Guides[i].Pos, InCentimetres, dpi)));
    }
    LV->setCurrentItem(LV->topLevelItem(row));
}

void TForm95::ShowPlace(int row, const QString& centimetres)
{
    const TGuide& guide = Guides[row];
    LV->topLevelItem(row)->setText(1, (guide.Kind == 0 ? QStringLiteral("水平 ") : QStringLiteral("垂直 ")) +
                                          QString::number(guide.Pos) + QStringLiteral(" 像素 | ") +
                                          centimetres + QStringLiteral(" 厘米"));
}

// Needs a current row; the callers return early when there is none.
void TForm95::Changed()
{
    ShowPlace(Row(), NumberText(InUnit(Guides[Row()].Pos, InCentimetres, dpi)));
}

void TForm95::ShowGuide()
{
    // The list also reports a change when it is cleared, and at that moment there is no guide to
    // show.
    if (Row() < 0)
        return;
    const TGuide& guide = Guides[Row()];
    (guide.Kind == 0 ? Rb1 : Rb2)->setChecked(true);
    Edit1->setText(NumberText(InUnit(guide.Pos, Cb->currentIndex(), dpi)));
}

void TForm95::Remove()
{
    const int row = Row();
    if (row < 0) {
        ShowError(this, "请首先选中要删除的参考线。");
        return;
    }
    Guides.erase(Guides.begin() + row);
    // The guide after the removed one moves up into its row and becomes current. If the last one
    // was removed, no row is current until the user picks one.
    FillList(row);
}
}
