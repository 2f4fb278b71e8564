/*
 * Builds the controls for one page of the layer-style dialog and ties them to the fields of
 * Values. Each control adds a closure to fills that shows its field, and its signal writes the
 * field back through Set or directly, followed by Touch. Touch updates which controls are enabled
 * and emits Changed. Fill runs the closures the other way, from Values to the controls, with the
 * filling flag up so that Set ignores the signals this causes.
 */
#include "styledialog/settings_page.h"

#include "filters/curves.h"
#include "formats/curve_file.h"
#include "paint/gradient_list.h"
#include "paint/pattern_list.h"
#include "shell/blend_modes.h"
#include "shell/main_window.h"
#include "shell/toolbox.h"
#include "ui/color_dialog.h"
#include "ui/content_list.h"
#include "ui/message.h"
#include "ui/rows.h"

#include <QPainter>
#include <QScopedValueRollback>

namespace kvimage
{
using V = TStyleValues;

TSettingsPage::TSettingsPage(TForm1& main, TStylePage page, QWidget* parent)
    : QWidget(parent), main(main), rows(new TRows(this))
{
    switch (page) {
    case spStyles:
        break;
    case spBlending:
        // The dialog looks this list up by the name Cb1 to disable it for adjustment layers.
        rows->Add({}, "混合模式:", {Choice("Cb1", BlendModeNames(), &V::Mode)});
        Number("Tb1", "不透明度:", &V::Opacity, 0, 100);
        rows->Add({Switch("FadesEffects", "将图层不透明度应用到图层样式", &V::FadesEffects)});
        break;
    case spShadow:
    case spInnerShadow:
    case spOuterGlow:
    case spInnerGlow:
        AddMixing(true);
        AddShape(page == spShadow || page == spInnerShadow);
        break;
    case spBevel:
        rows->Add({}, "斜面样式:", {Choice("Place", {"内斜面", "外斜面"}, &V::Place)});
        AddBevelSides();
        AddShape(true);
        break;
    case spColor:
        AddMixing(true);
        break;
    case spGradient:
        AddMixing(false);
        AddGradient(false);
        break;
    case spPattern:
        AddMixing(false);
        AddPattern();
        break;
    case spStroke:
        AddMixing(false);
        rows->Add({}, "位置:", {Choice("Place", {"外部", "内部", "居中"}, &V::Place)});
        Number("Size", "大小:", &V::Size, 0, 200);
        Number("Spread", "柔化:", &V::Spread, 0, 200);
        AddStrokeFill();
        AddGradient(true);
        AddContour();
        break;
    }
    // The same first column on each page keeps the controls in line when the user switches pages.
    rows->setColumnMinimumWidth(0, fontMetrics().horizontalAdvance("不透明度:") + 8);
    // An empty row after the last one takes the spare height, so the rows stay together at the
    // top.
    rows->setRowStretch(rows->rowCount(), 1);
}

// Shows Values in the controls. The enables run last and read Values, not the controls. The
// rollback lowers the flag again even if a closure throws.
void TSettingsPage::Fill()
{
    const QScopedValueRollback silent(filling, true);
    for (const auto& fill : fills)
        fill();
    for (const auto& enable : enables)
        enable();
}

// To be called after Values has changed through the user; a listener of Changed finds the new
// values in place.
void TSettingsPage::Touch()
{
    for (const auto& enable : enables)
        enable();
    emit Changed();
}

template <class T> void TSettingsPage::Set(T V::*field, T value)
{
    // The flag is tested first, so during Fill not even the field is written. Otherwise a signal
    // sent while a control is being refilled could overwrite the value about to be shown. An equal
    // value emits nothing.
    if (!filling && std::exchange(Values.*field, value) != value)
        Touch();
}

// ---- Controls that are bound to one value

QComboBox* TSettingsPage::Choice(const QString& name, const QStringList& items, TNumber field)
{
    // The stored number is the position in the list, so the order of items must match the meaning
    // of the field's values.
    QComboBox* const list = List(this, name, items);
    list->setMaxVisibleItems(int(items.size()));
    list->setMinimumWidth(110);
    connect(list, &QComboBox::currentIndexChanged, this, [=, this](int index) { Set(field, index); });
    fills.push_back([=, this] { list->setCurrentIndex(Values.*field); });
    return list;
}

QWidget* TSettingsPage::Swatch(const QString& name, TColor V::*field)
{
    // The callback is made before the swatch exists, so it finds the swatch by name when it runs.
    // The name must therefore be unique within the page; the stroke page leaves the colour out of
    // AddMixing and adds its own.
    TPBColor* const swatch =
        ColorButton(this, name, 0, [=, this] { Set(field, findChild<TPBColor*>(name)->SelColor()); });
    fills.push_back([=, this] { swatch->SetSelColor(Values.*field); });
    return swatch;
}

QWidget* TSettingsPage::Switch(const QString& name, const QString& caption, bool V::*field)
{
    QCheckBox* const box = Check(this, name, caption);
    connect(box, &QCheckBox::toggled, this, [=, this](bool on) { Set(field, on); });
    fills.push_back([=, this] { box->setChecked(Values.*field); });
    return box;
}

TSliderRow* TSettingsPage::Number(const QString& name, const QString& caption, TNumber field, int min,
                                  int max)
{
    TSliderRow* const row = rows->Slider({}, caption, name, name + "Edit", {min, max, min});
    row->Track->setMinimumWidth(180);
    connect(row, &TSliderRow::Changed, this, [=, this] { Set(field, row->Value()); });
    fills.push_back([=, this] {
        // A file may hold more than the dialog offers.
        row->SetRange(std::min(min, Values.*field), std::max(max, Values.*field));
        row->SetValue(Values.*field);
    });
    return row;
}

// ---- Groups of rows

void TSettingsPage::AddMixing(bool colored)
{
    rows->Add({}, "混合模式:", {Choice("Mode", BlendModeNames(), &V::Mode)});
    Number("Opacity", "不透明度:", &V::Opacity, 0, 100);
    if (colored)
        rows->Add({}, "颜色:", {Swatch("Color", &V::Color)});
}

void TSettingsPage::AddBevelSides()
{
    rows->Add({}, "高光模式:",
              {Choice("Mode", BlendModeNames(), &V::Mode), Text(this, {}, "高光颜色:"),
               Swatch("Color", &V::Color)});
    Number("Opacity", "不透明度:", &V::Opacity, 0, 100);
    rows->Add({}, "暗调模式:",
              {Choice("DarkMode", BlendModeNames(), &V::DarkMode), Text(this, {}, "暗调颜色:"),
               Swatch("DarkColor", &V::DarkColor)});
    Number("DarkOpacity", "不透明度:", &V::DarkOpacity, 0, 100);
}

void TSettingsPage::AddShape(bool offsets)
{
    if (offsets) {
        Number("X", "水平右移:", &V::X, -180, 180);
        Number("Y", "垂直下移:", &V::Y, -180, 180);
    }
    Number("Spread", "扩展:", &V::Spread, 0, 200);
    Number("Size", "大小:", &V::Size, 0, 200);
    AddContour();
}

// Draws the curve as a filled area. Polygon points run from the lower left corner over the 256
// levels to the lower right; 255 - table[level] turns them upright, since y grows downwards. Level
// 255 with the value 255 lands in the upper right corner.
static QIcon ContourIcon(const std::array<uint8_t, 256>& table)
{
    constexpr int Side = 32;
    QPolygonF area{{0, 255}};
    for (int level = 0; level < 256; ++level)
        area << QPointF(level, 255 - table[level]);
    area << QPointF(255, 255);
    QPixmap picture(Side, Side);
    picture.fill(QColor(0xE4, 0xE8, 0xEE));
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(Side / 255.0, Side / 255.0);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0x55, 0x60, 0x70));
    painter.drawPolygon(area);
    return picture;
}

// Lists the presets and chooses the one that gives this table. If none does, a last entry stands for it.
static void FillContourList(QComboBox& list, const std::array<uint8_t, 256>& table)
{
    list.clear();
    int chosen = -1;
    for (const TContentFile& file : ListContent("Curve", {"*.cve"})) {
        const std::optional<TToneCurve> curve = kvLoadCurveFromFile(file.Path);
        // The first preset with an equal table wins. Before the entry is added, the count is the
        // index it will get.
        if (curve && curve->Table() == table && chosen < 0)
            chosen = list.count();
        // A file that cannot be read still gets an entry, without an icon; choosing it leads to
        // the error message in AddContour.
        list.addItem(curve ? ContourIcon(curve->Table()) : QIcon(), file.Title(), file.Path);
    }
    // This entry has no path as its data, and that is how AddContour tells it from a preset.
    if (chosen < 0)
        list.addItem(ContourIcon(table), "当前选择");
    list.setCurrentIndex(chosen < 0 ? list.count() - 1 : chosen);
}

// Adds the contour row: a switch, the list of presets and the editor button. A chosen or edited
// curve goes into Values through take, which also switches the contour on.
void TSettingsPage::AddContour()
{
    QCheckBox* const use = Check(this, "UseContour", "使用等高线:");
    QComboBox* const list = List(this, "Contour", {});
    QPushButton* const edit = Button(this, "EditContour", "编辑等高线");
    list->setMaxVisibleItems(20);
    list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    list->setMinimumWidth(130);
    rows->Add({use, list, edit});

    // Shared, because the closures hold copies of what they capture and must all see the same
    // object after a refill.
    const auto own = std::make_shared<TStyleValues>(); // with the curve that the list's last entry stands for
    fills.push_back([=, this] {
        *own = Values;
        // A layer without a contour has no curve to show, so the copy gets the default one. Values
        // stays untouched, and showing the page changes nothing.
        if (own->Points.size() < 2 && !own->UseContour)
            own->SetContour({});
        use->setChecked(Values.UseContour);
        FillContourList(*list, own->Table);
    });
    const auto take = [this](const TToneCurve& curve) {
        Values.SetContour(curve);
        Values.UseContour = true;
        Touch();
    };
    connect(use, &QCheckBox::toggled, this, [=, this](bool on) {
        // The default curve must be in Values before Set emits Changed, or the listener would see
        // a contour that is on but has too few points.
        if (!filling && on && Values.Points.size() < 2)
            Values.SetContour({});
        Set(&V::UseContour, on);
    });
    // activated comes from the user's choice and not from setCurrentIndex, so the handler needs no
    // test of filling.
    connect(list, &QComboBox::activated, this, [=, this] {
        const QString file = list->currentData().toString();
        if (file.isEmpty()) {
            // Points and Table are copied as they were stored, not computed anew from the points.
            Values.Points = own->Points;
            Values.Table = own->Table;
            Values.UseContour = true;
            Touch();
        } else if (const std::optional<TToneCurve> curve = kvLoadCurveFromFile(file)) {
            take(*curve);
        } else {
            ShowError(this, "载入等高线失败！");
            // Puts the list back to the entry that matches Values.
            return Fill();
        }
        // Values.UseContour is already true here, so Set finds no change and emits no second
        // Changed.
        use->setChecked(true);
    });
    connect(edit, &QPushButton::clicked, this, [=, this] {
        // A preset may have more points than the layer keeps.
        const QString file = list->currentData().toString();
        TToneCurve curve{Values.Points};
        // A preset that cannot be read falls back to the points in Values.
        if (!file.isEmpty())
            curve = kvLoadCurveFromFile(file).value_or(curve);
        if (EditContour(this, curve))
            take(curve);
        // Runs after a cancel as well. After an edit it rebuilds the list, so the new curve is
        // matched to a preset or gets the last entry.
        Fill();
    });
}

void TSettingsPage::AddStrokeFill()
{
    QRadioButton* const solid = Radio(this, "Solid", "纯色描边");
    QRadioButton* const shaded = Radio(this, "UseGradient", "渐变描边");
    QWidget* const color = Swatch("Color", &V::Color);
    Grouped({solid, shaded}, 0);
    rows->Add({solid, color});
    rows->Add({shaded});
    // One connection is enough: the buttons exclude each other, so choosing solid switches shaded
    // off.
    connect(shaded, &QRadioButton::toggled, this, [this](bool on) { Set(&V::UseGradient, on); });
    fills.push_back([=, this] { (Values.UseGradient ? shaded : solid)->setChecked(true); });
    enables.push_back([=, this] { color->setEnabled(!Values.UseGradient); });
}

// Stops that are in no file get a last entry of their own.
static void ShowGradient(QComboBox& list, const TGradient& stops)
{
    FillGradientList(list);
    // The index is looked up again afterwards, because adding the entry changes the list.
    if (GradientEntry(list, stops) < 0)
        AddGradientEntry(list, stops);
    list.setCurrentIndex(GradientEntry(list, stops));
}

// With optional set, the gradient counts only while Values.UseGradient is on, as on the stroke
// page; otherwise its controls are always enabled.
void TSettingsPage::AddGradient(bool optional)
{
    // The position of the fifth gradient type in the list below, the one type that uses the angle.
    constexpr int Slanted = 4;
    QComboBox* const list = List(this, "Stops", {});
    const auto clicked = std::make_shared<int>();
    // Connected ahead of MakeGradientList: Qt runs slots in the order of connection, so clicked is
    // up to date for a slot connected later to the same signal.
    connect(list, &QComboBox::activated, this, [clicked](int entry) { *clicked = entry; });
    MakeGradientList(main, *list, [=, this] {
        const std::optional<TGradient> stored = ChosenGradient(*list);
        // No stops after the entry for a new gradient means that nothing was made, and Values
        // stays. No stops after another entry means the gradient between the toolbox colours, from
        // background to foreground.
        const bool cancelled = *clicked == NewGradientEntry && !stored;
        if (!cancelled) {
            const TTools& tools = main.Tools();
            Values.Stops = stored.value_or(
                TGradient{{.Color = tools.BackColor(), .Length = 1}, {.Color = tools.ForeColor()}});
            Touch();
        }
        // Sent even after a cancel, and after Values has its new stops, so that a refill in answer
        // to it selects the right entry.
        if (*clicked == NewGradientEntry)
            emit GradientsChanged();
    });
    fills.push_back([=, this] { ShowGradient(*list, Values.Stops); });

    QComboBox* const type = Choice(
        "GradientType", {"横向渐变", "纵向渐变", "矩形渐变", "椭圆渐变", "斜向渐变"}, &V::GradientType);
    QWidget* const reversed = Switch("Reversed", "颜色反向", &V::Reversed);
    const QWidgetList parts{rows->Add({}, "渐变色:", {list}), rows->Add({}, "渐变类型:", {type, reversed}),
                            list, type, reversed};
    TSliderRow* const angle = Number("Angle", "角度:", &V::Angle, 0, 360);
    enables.push_back([=, this] {
        const bool used = !optional || Values.UseGradient;
        for (QWidget* part : parts)
            part->setEnabled(used);
        angle->SetEnabled(used && Values.GradientType == Slanted);
    });
}

void TSettingsPage::AddPattern()
{
    auto* const picker = new TPatternPicker(this, TPatternPicker::WithButtons);
    rows->Add({}, "图案:", {picker});
    Number("Scale", "缩放:", &V::Scale, 1, 1000);
    // Each choice makes a new constant bitmap, so copies of Values can share a tile and keep the
    // old one when the user picks another.
    const auto take = [=, this] { Values.Tile = std::make_shared<const TBitmap>(picker->Pattern()); };
    connect(picker, &TPatternPicker::Chosen, this, [=, this] {
        take();
        Touch();
    });
    fills.push_back([=, this] {
        // Without a tile, the picker's current pattern goes into Values. Fill thus changes Values
        // here, and does so without emitting Changed.
        if (Values.Tile)
            picker->SetPattern(*Values.Tile);
        else
            take();
    });
}
}
