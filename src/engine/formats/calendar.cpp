/*
 * Draws a week or a month as a calendar and keeps its options in the settings and in layers. A
 * TRiLiRcd holds the options; VisitSettings walks through them for loading, storing and clamping
 * alike. DrawCalendar measures the fonts, lays out the cells and writes each text to a TSheet,
 * which yields colours and a separate alpha. AddCalendarLayer puts the result into an image and
 * records the options in the new layer. LooksAsSet draws again from that record to see whether the
 * layer still shows the same pixels.
 */
#include "formats/calendar.h"

#include "model/decoration.h"
#include "platform/draw_budget.h"
#include "platform/fonts.h"
#include "platform/numbers.h"
#include "platform/settings.h"

#include <QFontMetrics>
#include <QPainter>

namespace
{
// Dates are stored as a count of days from here: 45292 is 1 January 2024.
const QDate DayZero(1899, 12, 30);
// Each name is 20 bytes, that is ten UTF-16 units. Index 0 is Monday.
constexpr uint8_t (TRiLiRcd::*DayNames[])[20] = {
    &TRiLiRcd::WeekName1, &TRiLiRcd::WeekName2, &TRiLiRcd::WeekName3, &TRiLiRcd::WeekName4,
    &TRiLiRcd::WeekName5, &TRiLiRcd::WeekName6, &TRiLiRcd::WeekName7};

constexpr const char* ColorKeys[] = {"SatColor", "SunColor", "JieQiColor"};
constexpr const char* StyleKeys[] = {"FontBold", "FontItalic", "FontUnderLine", "FontStrikeOut"}; // by bit

// Replaces each value by what `number(key, value)` or `text(key, value)` answers.
void VisitSettings(TRiLiRcd& calendar, auto number, auto text)
{
    // Whatever the callbacks answer is clamped before it enters the record, so a stored font size
    // of 0 becomes 1.
    calendar.nType = Clamp(number("Type", calendar.nType), csWeek, csMonth);
    calendar.nAlign = Clamp(number("Array", calendar.nAlign), caGrid, caColumn);
    for (int i = 0; i < 3; ++i) {
        const QString n = QString::number(i + 1);
        TkvFontInfo& font = calendar.*CalendarFonts[i];
        SetText(font.FontName, text("FontName" + n, TextOf(font.FontName)));
        font.FontSize = Clamp(number("FontSize" + n, font.FontSize), 1, LargestCalendarFont);
        font.FontColor = number("FontColor" + n, font.FontColor);
        // The style is rebuilt from four separate switches. Style 5 has bits 0 and 2 and so
        // travels as FontBold and FontUnderLine; only the answer 1 sets a bit.
        uint8_t style = 0;
        for (int bit = 0; bit < 4; ++bit)
            style |= (number(StyleKeys[bit] + n, font.FontStyle >> bit & 1) == 1) << bit;
        font.FontStyle = style;
        int32_t& space = calendar.*CalendarSpaces[i];
        space = Clamp(number("Space" + n, space), 0, LargestCalendarSpace);
        calendar.*CalendarSwitches[i] = number(CalendarSwitchKeys[i], calendar.*CalendarSwitches[i]) == 1;
        calendar.*CalendarColors[i] = number(ColorKeys[i], calendar.*CalendarColors[i]);
    }
    for (int day = 0; day < 7; ++day)
        SetDayName(calendar, day, text("Week" + QString::number(day + 1), DayName(calendar, day)));
}

// One of the three fonts with its measures.
struct TFace
{
    explicit TFace(const TkvFontInfo& info) : font(FontOf(FontFrom(info))), color(info.FontColor) {}

    // The width of a text, with room for italic letters that lean out.
    int Width(const QString& text) const
    {
        return QFontMetrics(font).horizontalAdvance(text) + 2 + (font.italic() ? font.pixelSize() / 2 : 0);
    }
    int Height() const { return QFontMetrics(font).height(); }
    // The part of a line that stays empty below digits and their underline.
    int BelowDigits() const
    {
        const QFontMetrics metrics(font);
        // Measured downwards from the baseline. With a descent of 8 and digits that end at 1, 5
        // pixels are free, as 2 are kept as a gap.
        const int lowest = std::max(metrics.tightBoundingRect("0123456789").bottom(),
                                    font.underline() ? metrics.underlinePos() + metrics.lineWidth() : 0);
        return std::max(0, metrics.descent() - lowest - 2);
    }
    // The same face, with smaller letters where the text is wider than `width`.
    TFace Fitting(const QString& text, int width) const
    {
        TFace face = *this;
        // Rounding down takes off at least one pixel each time, as in 20, 19, 18, 17, so the loop
        // ends. At one pixel the text is accepted even if it is still too wide.
        while (face.Width(text) > width && face.font.pixelSize() > 1)
            face.font.setPixelSize(face.font.pixelSize() * 19 / 20);
        return face;
    }

    QFont font;
    TColor color;
};

// Each text colours its whole box and only the alpha has its shape, so no edge mixes with another colour.
class TSheet
{
public:
    TSheet(int width, int height, TColor ground)
        : colors(width, height), cover(width, height, QImage::Format_RGB32)
    {
        // QImage reports failed memory only by being null; throwing makes it look like any other
        // failed allocation.
        if (cover.isNull())
            throw std::bad_alloc();
        colors.FillColor(ground);
        cover.fill(Qt::black);
    }
    void Write(const QRect& box, const TFace& face, TColor color, const QString& text, int lowered = 0)
    {
        // Nothing is clipped here, so the box must lie within the sheet. Where boxes overlap, the
        // later one sets the colour.
        for (int y = box.top(); y <= box.bottom(); ++y)
            std::fill_n(colors.Pixels(y) + box.left(), box.width(), PixelOf(color));
        QPainter painter(&cover);
        painter.setFont(face.font);
        painter.setPen(Qt::white);
        painter.drawText(box.translated(0, lowered), Qt::AlignCenter | Qt::TextSingleLine, text);
    }
    TDrawn Finished()
    {
        TBitmap alpha(cover.width(), cover.height(), 8);
        for (int y = 0; y < cover.height(); ++y) {
            const auto* row = reinterpret_cast<const QRgb*>(cover.constScanLine(y));
            // The text is white on black, so the brightness of a channel is the coverage.
            std::transform(row, row + cover.width(), alpha.Row(y), [](QRgb pixel) { return qGreen(pixel); });
        }
        // Both bitmaps are moved out, so nothing may be written to the sheet afterwards.
        return {std::move(colors), std::move(alpha)};
    }

private:
    TBitmap colors;
    QImage cover;
};
}

QDate DateOf(const TRiLiRcd& calendar)
{
    // The fraction, a time of day, is dropped.
    return DayZero.addDays(Trunc(calendar.nDate));
}

void SetDate(TRiLiRcd& calendar, QDate date)
{
    calendar.nDate = double(DayZero.daysTo(date));
}

QString DayName(const TRiLiRcd& calendar, int day)
{
    char16_t units[10];
    // Copied because the record holds bytes, which need not be aligned for char16_t. `day` must be
    // 0 to 6.
    std::memcpy(units, calendar.*DayNames[day], sizeof units);
    return TextOf(units);
}

void SetDayName(TRiLiRcd& calendar, int day, const QString& name)
{
    char16_t units[10];
    SetText(units, name);
    std::memcpy(calendar.*DayNames[day], units, sizeof units);
}

TFont FontFrom(const TkvFontInfo& info)
{
    return {TextOf(info.FontName), info.FontSize, info.FontStyle, info.FontColor};
}

TkvFontInfo FontInfoOf(const TFont& font)
{
    TkvFontInfo info{{}, font.Color, font.Size, font.Style, {}};
    SetText(info.FontName, font.Name);
    return info;
}

TRiLiRcd DefaultCalendar()
{
    // What is not set below stays zero, among it nAlign and nDateVSpace.
    TRiLiRcd calendar{};
    SetDate(calendar, QDate::currentDate());
    calendar.nType = csMonth;
    calendar.nShowNL = calendar.nShowJQ = calendar.nShowJJR = true;
    calendar.nWeekFont = FontInfoOf({"幼圆", 18, fsBold});
    calendar.nGongLiFont = FontInfoOf({"Times New Roman", 22, fsBold});
    calendar.nNongLiFont = FontInfoOf({"宋体", 11});
    calendar.nSatColor = calendar.nSunColor = ColorOf(255, 0, 0);
    calendar.nJieQiColor = ColorOf(0, 128, 0);
    for (int day = 0; day < 7; ++day)
        SetDayName(calendar, day, QString("一二三四五六日").mid(day, 1));
    calendar.WeekDateSpace = 6;
    calendar.nDateHSpace = 30;
    return calendar;
}

TRiLiRcd StoredCalendar()
{
    // The defaults serve as the fallback for each key. The date is no setting, so a loaded
    // calendar shows today.
    TRiLiRcd calendar = DefaultCalendar();
    VisitSettings(
        calendar, [](const QString& key, int value) { return Setting("Calendar", key, value); },
        [](const QString& key, const QString& value) { return RegReadStr("Calendar", key, value); });
    return calendar;
}

void StoreCalendar(const TRiLiRcd& calendar)
{
    QMap<QString, QString> values;
    // VisitSettings writes into its record, hence the copy. The values are noted before they are
    // clamped; StoredCalendar clamps them when it reads them back.
    TRiLiRcd copy = calendar;
    VisitSettings(
        copy,
        [&](const QString& key, int value) {
            values[key] = QString::number(value);
            return value;
        },
        [&](const QString& key, const QString& value) { return values[key] = value; });
    RegWriteValues("Calendar", values);
}

TDayLabel LabelOf(const TRiLiRcd& calendar, const TAlmanac& almanac, QDate date)
{
    // A day has one label: a holiday goes before a solar term, and that before the lunar day.
    // Switching one kind off lets the next one show.
    if (const QString holiday = almanac.Holiday(date); calendar.nShowJJR && !holiday.isEmpty())
        return {holiday, calendar.nSunColor};
    if (const QString term = almanac.Term(date); calendar.nShowJQ && !term.isEmpty())
        return {term, calendar.nJieQiColor};
    const auto lunar = almanac.Lunar(date);
    return {calendar.nShowNL && lunar ? lunar->Name() : QString(), calendar.nNongLiFont.FontColor};
}

TDrawn DrawCalendar(const TRiLiRcd& calendar, const TAlmanac& almanac)
{
    const TFace names(calendar.nWeekFont), dates(calendar.nGongLiFont), labels(calendar.nNongLiFont);
    const QDate date = DateOf(calendar);
    const bool month = calendar.nType == csMonth, column = calendar.nAlign == caColumn;
    const bool labelled = calendar.nShowNL || calendar.nShowJQ || calendar.nShowJJR;
    // The first day shown is the first of the month, or the Monday of the week: from a Thursday,
    // day 4, it is 3 days back.
    const QDate first = date.addDays(1 - (month ? date.day() : date.dayOfWeek()));
    const int count = month ? date.daysInMonth() : 7;
    // Only the grid leaves cells empty before the first day: 3 when the month starts on a
    // Thursday.
    const int skipped = calendar.nAlign == caGrid ? first.dayOfWeek() - 1 : 0;
    const int columns = column ? 1 : calendar.nAlign == caRow ? count : 7;
    // Rounded up: 3 skipped cells and 31 days in 7 columns give 40 / 7 = 5 rows.
    const int rows = (skipped + count + columns - 1) / columns;

    // All months get cells of one width, so that they keep their places in a template. A long label shrinks.
    int nameWidth = 0;
    for (int day = 0; day < 7; ++day)
        nameWidth = std::max(nameWidth, names.Width(DayName(calendar, day)));
    // In a column the day names stand beside the cells and do not widen them. Labels are measured
    // by one of three characters; wider ones are shrunk when written.
    const int cellWidth = calendar.nDateHSpace + std::max({column ? 0 : nameWidth, dates.Width("00"),
                                                           labelled ? labels.Width("国庆节") : 0});
    const int labelHeight = labelled ? labels.Height() : 0;
    const int cellHeight = std::max(dates.Height() + labelHeight, column ? names.Height() : 0);

    // The day names stand above the cells, in a column to their left.
    const QString title = QString("%1年%2月").arg(date.year()).arg(date.month());
    const int indent = column ? nameWidth + calendar.WeekDateSpace : 0;
    const int tableWidth = indent + columns * cellWidth, width = std::max(tableWidth, names.Width(title));
    // The title takes a quarter more than its own height: names of 24 pixels start at 30.
    const int left = (width - tableWidth) / 2, namesTop = names.Height() * 5 / 4;
    const int top = column ? namesTop : namesTop + names.Height() + calendar.WeekDateSpace;
    // The last row has no spacing below it, so only rows - 1 steps are counted.
    const int pitch = cellHeight + calendar.nDateVSpace, height = top + (rows - 1) * pitch + cellHeight;
    // The area is computed in 64 bits, as the product of two permitted sides can exceed a limit
    // meant for the whole picture. Too large a calendar ends like a failed allocation.
    if (std::max(width, height) > 32767 || qint64(width) * height > 200'000'000)
        throw std::bad_alloc();
    // Charged before the sheet takes its memory.
    TDrawBudget::Charge(double(width) * height);

    TSheet sheet(width, height, dates.color);
    const auto colorOf = [&](QDate day, const TFace& face) {
        return day.dayOfWeek() == Qt::Saturday ? calendar.nSatColor
               : day.dayOfWeek() == Qt::Sunday ? calendar.nSunColor
                                               : face.color;
    };
    sheet.Write({0, 0, width, names.Height()}, names, names.color, title);
    for (int i = 0; i < (column ? rows : columns); ++i) {
        // In a grid this goes back to Monday, so the headings run from Monday whatever day the
        // month starts on. In the other layouts nothing is skipped and each name belongs to its
        // own date.
        const QDate day = first.addDays(i - skipped);
        const QRect box = column ? QRect(left, top + i * pitch, nameWidth, cellHeight)
                                 : QRect(left + i * cellWidth, namesTop, cellWidth, names.Height());
        sheet.Write(box, names, colorOf(day, names), DayName(calendar, day.dayOfWeek() - 1));
    }
    const int lowered = labelled ? dates.BelowDigits() : 0; // a date stands close to its own label
    for (int i = 0; i < count; ++i) {
        const QDate day = first.addDays(i);
        const int x = left + indent + (i + skipped) % columns * cellWidth;
        // The cell number gives the place: day index 4 after 3 skipped cells is cell 7, so column
        // 0 of row 1. The last term centres date and label when the day name makes the cell
        // taller.
        const int y = top + (i + skipped) / columns * pitch + (cellHeight - dates.Height() - labelHeight) / 2;
        sheet.Write({x, y, cellWidth, dates.Height()}, dates, colorOf(day, dates), QString::number(day.day()),
                    lowered);
        // Days without a label leave their space empty, so the dates stay aligned.
        if (const TDayLabel label = LabelOf(calendar, almanac, day); !label.Text.isEmpty())
            sheet.Write({x, y + dates.Height(), cellWidth, labelHeight},
                        labels.Fitting(label.Text, cellWidth), label.Color, label.Text);
    }
    return sheet.Finished();
}

void MarkAsCalendar(TqzLayer& layer, const TRiLiRcd& calendar, TColor background)
{
    // The record is what LooksAsSet draws from later. The fields of the graphic repeat the options
    // in addition.
    layer.nRiLiInfo = calendar;
    TqzGraphic& graphic = layer.nGraphic;
    // From here on the graphic's fields serve as plain storage, whatever their names say: nAngle
    // holds a colour and ptsCount a spacing.
    graphic.nFillColor = calendar.nWeekFont.FontColor;
    graphic.nColor = calendar.nGongLiFont.FontColor;
    graphic.nAngle = calendar.nNongLiFont.FontColor;
    graphic.nPenWidth = 1;
    graphic.nWidth = calendar.WeekDateSpace;
    graphic.nHeight = calendar.nDateHSpace;
    graphic.ptsCount = calendar.nDateVSpace;

    // The order is fixed: four colours, three sizes, nine style flags, type and alignment.
    std::vector<int> numbers{background, calendar.nSunColor, calendar.nSatColor, calendar.nJieQiColor};
    for (const auto font : CalendarFonts)
        numbers.push_back((calendar.*font).FontSize);
    for (const int style : {fsBold, fsItalic, fsUnderline})
        for (const auto font : CalendarFonts)
            numbers.push_back(((calendar.*font).FontStyle & style) != 0);
    numbers.insert(numbers.end(), {calendar.nType, calendar.nAlign});
    // The numbers are stored in pairs, so their count must stay even: 4 + 3 + 9 + 2 = 18 fill nine
    // points.
    for (size_t i = 0; i < numbers.size(); i += 2)
        graphic.pts[i / 2] = {numbers[i], numbers[i + 1]};
}

bool LooksAsSet(const TqzLayer& layer, const TAlmanac& almanac)
{
    // A copy, so that clamping does not alter the layer.
    TRiLiRcd calendar = layer.nRiLiInfo;
    // Handing back each value unchanged leaves only the clamping of VisitSettings at work.
    const auto same = [](const QString&, const auto& value) { return value; };
    VisitSettings(calendar, same, same); // clamps what a file may hold
    // The budget does not cover a picture larger than the layer.
    const TDrawBudget budget(double(layer.Width()) * layer.Height());
    return Attempt([&] {
        const TDrawn drawn = DrawCalendar(calendar, almanac);
        // Colours and alpha must both match, so even painting on fully transparent parts counts as
        // a change.
        return drawn.colors.View() == layer.Data.View() && drawn.alpha.View() == layer.mark8.View();
    });
}

bool AddCalendarLayer(TqzImageVcl& img, const TRiLiRcd& calendar, const TAlmanac& almanac)
{
    return Attempt([&] {
        const TDrawn drawn = DrawCalendar(calendar, almanac);
        // If the layer cannot be added, nothing is marked; otherwise the options would land on a
        // layer that was there before.
        if (!AddCentredLayer(img, drawn.colors, drawn.alpha, "日历"))
            return false;
        // Must follow the adding directly, since it relies on the new layer being the current one.
        MarkAsCalendar(img.CurrentLayer(), calendar, img.backColor);
        return true;
    });
}
