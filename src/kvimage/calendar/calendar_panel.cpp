/*
 * Builds the form that edits a calendar's settings beside a live preview, together with the date
 * field, the holiday list and the insert dialog around it. A control writes straight into its
 * field of the panel's settings record and then calls DoChange, which draws the calendar again and
 * fits it into the preview. Callers read the record by reference once their dialog is accepted.
 * Changes reach the stored settings only through SaveSet, so a cancelled dialog leaves those as
 * they were. The date field also serves alone, without the panel.
 */
#include "calendar/calendar_panel.h"

#include "platform/settings.h"
#include "raster/planes.h"
#include "ui/color_dialog.h"
#include "ui/font_dialog.h"
#include "ui/rows.h"
#include "ui/thumbnail_list.h"

#include <QCalendarWidget>
#include <QDateEdit>
#include <QKeyEvent>
#include <QLineEdit>

namespace kvimage
{
namespace
{
constexpr QSize PreviewSize{600, 480};

// The list of the user's own holidays.
class TFeastDialog : public TDialog
{
public:
    // Works on its own copy of the holidays, which the caller fetches from Feasts after
    // acceptance; Cancel thus needs no undoing. Row n of the list is Feasts[n], and Fill restores
    // this after each change.
    TFeastDialog(QWidget* parent, const std::vector<TFeast>& feasts) : TDialog(parent, "节日"), Feasts(feasts)
    {
        setObjectName("TFeastDialog");
        name->setPlaceholderText("节日名称");
        name->setMaxLength(12);
        QPushButton *const add = Button(this, "Button1", "添加"),
                           *const change = Button(this, "Button2", "修改"),
                           *const remove = Button(this, "Button3", "删除");
        Body->addWidget(list);
        Body->addLayout(
            InRow({kind, month, Text(this, "Label1", "月"), day, Text(this, "Label2", "日"), name}));
        Body->addLayout(InRow({add, change, remove}));
        // Change and Remove need a selected row as their index, so they are disabled whenever the
        // row is -1.
        const auto showRow = [=, this](int row) {
            change->setEnabled(row >= 0);
            remove->setEnabled(row >= 0);
            if (row < 0)
                return;
            // The flag doubles as the list index: false selects entry 0 (公历), true entry 1 (农历).
            // Put translates it back.
            kind->setCurrentIndex(Feasts[row].Lunar);
            month->SetValue(Feasts[row].Month);
            day->SetValue(Feasts[row].Day);
            name->setText(Feasts[row].Name);
        };
        connect(list, &QListWidget::currentRowChanged, this, showRow);
        // Put leaves the new row selected. StartNext deselects it again, so that the next name
        // typed before OK is added and does not replace the one just entered.
        connect(add, &QPushButton::clicked, this, [this] {
            if (Put(list->count()))
                StartNext();
        });
        connect(change, &QPushButton::clicked, this, [this] { Put(list->currentRow()); });
        connect(remove, &QPushButton::clicked, this, [this] {
            Feasts.erase(Feasts.begin() + list->currentRow());
            Fill();
            StartNext();
        });
        Fill();
        // The list has had no current row since it was created, so no signal has come yet; the
        // call by hand gives the buttons their disabled state.
        showRow(-1);
        // A Qt item view makes its first row current when it takes the focus without one. Starting
        // on another control lets the dialog open with nothing selected.
        kind->setFocus();
    }

    // Adds what was typed but not yet put into the list.
    void accept() override
    {
        // A blank name counts as nothing typed. Otherwise the entry replaces the selected row or
        // goes behind the last one, and if Put refuses it the dialog stays open.
        if (name->text().trimmed().isEmpty() ||
            Put(list->currentRow() < 0 ? list->count() : list->currentRow()))
            TDialog::accept();
    }

    std::vector<TFeast> Feasts;

private:
    void Fill()
    {
        // Deselecting first sends -1 to showRow, which disables the buttons that depend on a row.
        list->setCurrentRow(-1);
        list->clear();
        for (const TFeast& feast : Feasts)
            list->addItem(
                QString("%1  %2月%3日  ").arg(kind->itemText(feast.Lunar)).arg(feast.Month).arg(feast.Day) +
                feast.Name);
    }
    void StartNext()
    {
        name->setText({});
        name->setFocus();
        list->setCurrentRow(-1);
    }
    // Replaces a row, or adds one behind the last.
    bool Put(size_t row)
    {
        const TFeast feast{kind->currentIndex() == 1, month->Value(), day->Value(), name->text().trimmed()};
        // Lunar months have at most 30 days, so lunar day 31 is refused. Other dates are tested in
        // 2000, a leap year, so that 29 February passes and 30 February does not.
        const bool exists = feast.Lunar ? feast.Day <= 30 : QDate::isValid(2000, feast.Month, feast.Day);
        if (feast.Name.isEmpty() || !exists) {
            ShowMessage(this, exists ? "请输入节日名称。" : "请输入正确的日期。", QMessageBox::Warning);
            return false;
        }
        // Grows the list only for a new row: with three entries, row 3 gives max(3, 4) = 4, while
        // row 1 gives max(3, 2) = 3 and changes nothing.
        Feasts.resize(std::max(Feasts.size(), row + 1));
        Feasts[row] = feast;
        Fill();
        list->setCurrentRow(int(row));
        return true;
    }

    QListWidget* const list = Named(new QListWidget(this), "ListView1");
    QComboBox* const kind = List(this, "ComboBox1", {"公历", "农历"});
    TSpinEdit *const month = Spin(this, "SpinEdit1", 1, 12, 1), *const day =
                                                                    Spin(this, "SpinEdit2", 1, 31, 1);
    QLineEdit* const name = Edit(this, "Edit1");
};

// Digits replace a complete year, month or day; Qt takes none after a click or over the whole date. Since it
// goes on to the next part by itself, a "-" typed there adds nothing.
class TDateEdit : public QDateEdit
{
public:
    explicit TDateEdit(QWidget* parent) : QDateEdit(QDate::currentDate(), parent)
    {
        setLineEdit(new TDigitEdit(this));
    }

private:
    void keyPressEvent(QKeyEvent* event) override
    {
        const QString typed = event->text(), selected = lineEdit()->selectedText();
        const Section part = currentSection();
        if (typed == "-" && selected == sectionText(part))
            return;
        // Keys without text, such as the arrows, give an empty string, which sorts before "0", so
        // they go to Qt untouched.
        if (typed >= "0" && typed <= "9") {
            // With the whole date selected, typing starts over at the year. With nothing selected,
            // a complete part is selected so that the digit replaces it: after a click into "2024"
            // a typed 1 starts a new year. A half-typed "20" is shorter than four digits and is
            // simply continued.
            if (selected == text())
                setSelectedSection(YearSection);
            else if (selected.isEmpty() && sectionText(part).size() == (part == YearSection ? 4 : 2))
                setSelectedSection(part);
        }
        QDateEdit::keyPressEvent(event);
    }
};
}

QWidget* DateField(QWidget* parent, const std::function<void(QDate)>& changed)
{
    auto* field = Named(new TDateEdit(parent), "DateTimePicker1");
    field->setDateRange({FirstCalendarYear, 1, 1}, {LastCalendarYear, 12, 31});
    field->setDisplayFormat("yyyy-MM-dd");
    field->setCalendarPopup(true);
    field->calendarWidget()->setFirstDayOfWeek(Qt::Monday);
    // Connected last, so that setting the range and the format reports nothing. A caller hears of
    // a date only when it changes and needs a starting value of its own.
    QObject::connect(field, &QDateEdit::dateChanged, parent, changed);
    return field;
}

TCalendarPanel::TCalendarPanel(QWidget* parent, TColor tmpBkCor)
    : QWidget(parent), tmpBkCor(tmpBkCor), preview(Text(this, "Image1", {}))
{
    auto* const sides = new QHBoxLayout(this);
    auto* const left = new QVBoxLayout;
    sides->setContentsMargins({});
    sides->addLayout(left);
    sides->addWidget(preview);
    preview->setFixedSize(PreviewSize);
    preview->setAlignment(Qt::AlignCenter);
    preview->setFrameShape(QFrame::StyledPanel);
    // A label paints no background by default; without this the colour from SetBackground would
    // not show.
    preview->setAutoFillBackground(true);
    auto* const rows = new TRows(this, left);
    AddContentRows(*rows);
    AddLookRows(*rows);
    left->addStretch();
    // Comes last because it also draws the first preview, which needs the label at its final size.
    SetBackground(tmpBkCor);
}

void TCalendarPanel::AddContentRows(TRows& rows)
{
    // The slot keeps a reference to a field of the member `calendar`, so pass no local variable as
    // `value`. The field holds the list index itself, which ties the order of the items to the
    // numbers in nType and nAlign.
    const auto list = [this](const QString& name, const QStringList& items, int32_t& value) {
        QComboBox* const box = List(this, name, items, value);
        connect(box, &QComboBox::currentIndexChanged, this, [this, &value](int index) {
            value = index;
            DoChange();
        });
        return box;
    };
    // CalendarSwitches holds pointers to members, and i picks the switch. The captions passed in
    // below must follow the order of that table.
    const auto check = [this](int i, const QString& caption) {
        QCheckBox* const box =
            Check(this, "CheckBox" + QString::number(i + 1), caption, calendar.*CalendarSwitches[i]);
        connect(box, &QCheckBox::toggled, this, [this, i](bool on) {
            calendar.*CalendarSwitches[i] = on;
            DoChange();
        });
        return box;
    };
    QPushButton* const feasts = Button(this, "Button4", "节日...");
    connect(feasts, &QPushButton::clicked, this, [this] {
        TFeastDialog dialog(this, almanac.Own);
        // Only acceptance replaces the holidays; the redraw after it happens either way.
        if (ShowDialog(dialog) == QDialog::Accepted)
            almanac.Own = dialog.Feasts;
        DoChange();
    });
    QWidget* const date = DateField(this, [this](QDate day) {
        SetDate(calendar, day);
        DoChange();
    });
    rows.Add({}, "日期:", {date, feasts});
    rows.Add({}, "类型:",
             {list("Cb1", {"一个星期", "一个月"}, calendar.nType),
              list("Cb2", {"按星期排列", "横向排列", "纵向排列"}, calendar.nAlign)});
    rows.Add({check(0, "显示农历"), check(1, "显示节气"), check(2, "显示节日")});
}

void TCalendarPanel::AddLookRows(TRows& rows)
{
    const auto color = [this](int i) {
        TPBColor* const swatch =
            ColorButton(this, "PBColor" + QString::number(i + 1), calendar.*CalendarColors[i]);
        connect(swatch, &TPBColor::Clicked, this, [=, this] { // after the swatch has chosen
            calendar.*CalendarColors[i] = swatch->SelColor();
            DoChange();
        });
        return swatch;
    };
    const auto name = [this](int day) {
        QLineEdit* const edit = Edit(this, "Edit" + QString::number(day + 1), DayName(calendar, day));
        edit->setMaxLength(9);
        edit->setFixedWidth(fontMetrics().horizontalAdvance("星期一"));
        edit->setAlignment(Qt::AlignCenter);
        connect(edit, &QLineEdit::textChanged, this, [this, day](const QString& text) {
            SetDayName(calendar, day, text);
            DoChange();
        });
        return edit;
    };
    // The numbers 0 to 2 yield the names Button1 to Button3; Button4 is the holiday button.
    for (int i = 0; const char* caption : {"星期字体:", "公历字体:", "农历字体:"})
        rows.Add({}, caption, {FontButton(i++)});
    for (int i = 0; const char* caption : {"周六颜色:", "周日颜色:", "节气颜色:"})
        rows.Add({}, caption, {color(i++)});
    rows.Add({}, "星期名称:", {name(0), name(1), name(2), name(3), name(4), name(5), name(6)});
    for (int i = 0; const char* caption : {"星期间距:", "横向间距:", "纵向间距:"}) {
        // i is raised within the subscript: the first pass takes CalendarSpaces[0] and then names
        // its control SpinEdit1.
        int32_t& space = calendar.*CalendarSpaces[i++];
        TSpinEdit* const spin = Spin(this, "SpinEdit" + QString::number(i), 0, LargestCalendarSpace, space);
        connect(spin, &TSpinEdit::Changed, this, [this, spin, &space] {
            space = spin->Value();
            DoChange();
        });
        rows.Add({}, caption, {spin});
    }
}

QWidget* TCalendarPanel::FontButton(int number)
{
    TkvFontInfo& info = calendar.*CalendarFonts[number];
    // Reads the font record anew at each call, so the same function serves the first caption and
    // the one after a change.
    const auto caption = [&info] { return TextOf(info.FontName) + QString(", %1").arg(info.FontSize); };
    QPushButton* const button = Button(this, "Button" + QString::number(number + 1), caption());
    button->setFixedWidth(220);
    connect(button, &QPushButton::clicked, this, [=, this, &info] {
        TFont font = FontFrom(info);
        if (!ChooseFont(this, font))
            return;
        // The font dialog may return a larger size than a calendar accepts. It is capped before
        // the conversion, so the caption and the drawing both show the reduced value.
        font.Size = std::min(font.Size, LargestCalendarFont);
        info = FontInfoOf(font);
        button->setText(caption());
        DoChange();
    });
    return button;
}

// The colour is kept as well as shown, because SaveSet stores it and the wizard starts with it as
// its plain colour.
void TCalendarPanel::SetBackground(TColor color)
{
    tmpBkCor = color;
    QPalette colors = preview->palette();
    colors.setColor(QPalette::Window, QColorOf(color));
    preview->setPalette(colors);
    DoChange();
}

void TCalendarPanel::DoChange()
{
    try {
        const TDrawn drawn = DrawCalendar(calendar, almanac);
        QImage picture = ImageOf(Joined(drawn.colors, drawn.alpha, 1));
        // Eight pixels stay free on each side: 600 x 480 leaves 584 x 464, or 1168 x 928 device
        // pixels at a ratio of 2. Larger pictures are reduced to this; smaller ones are not
        // enlarged.
        const QSize room = PreviewSize.shrunkBy({8, 8, 8, 8}) * devicePixelRatioF();
        if (picture.width() > room.width() || picture.height() > room.height())
            picture = picture.scaled(room, Qt::KeepAspectRatio, Qt::SmoothTransformation);
        // Marks the picture as measured in device pixels. Without this it would appear twice as
        // large on a screen with a ratio of 2.
        picture.setDevicePixelRatio(devicePixelRatioF());
        preview->setPixmap(QPixmap::fromImage(picture));
    } catch (const std::bad_alloc&) {
        // Text takes the place of the pixmap in the label, and the next calendar that can be drawn
        // takes the place of the text.
        preview->setText("日历太大，请缩小字体或间距。");
    }
}

void TCalendarPanel::SaveSet()
{
    // The three writes share one try: the first that fails skips those after it, and the user sees
    // one message.
    try {
        StoreCalendar(calendar);
        StoreFeasts(almanac.Own);
        RegWriteInt("Calendar", "BackColor", tmpBkCor);
    } catch (const TSettingsError&) {
        ShowError(this, "保存日历设置失败！");
    }
}

TForm77::TForm77(QWidget* parent, TColor tmpBkCor)
    : TDialog(parent, "插入日历"), Panel(new TCalendarPanel(this, tmpBkCor))
{
    setObjectName("TForm77");
    Body->addWidget(Panel);
}

void TForm77::accept()
{
    // Saved before closing, while the dialog can still be the parent of an error message. A
    // failure does not keep it open.
    Panel->SaveSet();
    TDialog::accept();
}
}
