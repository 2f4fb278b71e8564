#pragma once
// Calendars: their record, the stored settings, and the picture of a week or a month.

#include "formats/almanac.h"
#include "text3d/text_layers.h"

// Values of the fields nType and nAlign of TRiLiRcd.
enum TCalendarSpan
{
    csWeek,
    csMonth
};
enum TCalendarArrangement
{
    caGrid,
    caRow,
    caColumn
};
constexpr int LargestCalendarSpace = 200, LargestCalendarFont = 1000;

// Fields of the record that are alike, for loops over them.
constexpr TkvFontInfo TRiLiRcd::*CalendarFonts[] = {&TRiLiRcd::nWeekFont, &TRiLiRcd::nGongLiFont,
                                                    &TRiLiRcd::nNongLiFont};
constexpr int32_t TRiLiRcd::*CalendarSpaces[] = {&TRiLiRcd::WeekDateSpace, &TRiLiRcd::nDateHSpace,
                                                 &TRiLiRcd::nDateVSpace};
constexpr bool TRiLiRcd::*CalendarSwitches[] = {&TRiLiRcd::nShowNL, &TRiLiRcd::nShowJQ, &TRiLiRcd::nShowJJR};
constexpr TColor TRiLiRcd::*CalendarColors[] = {&TRiLiRcd::nSatColor, &TRiLiRcd::nSunColor,
                                                &TRiLiRcd::nJieQiColor};
constexpr const char* CalendarSwitchKeys[] = {"ShowNL", "ShowJQ", "ShowJR"};

QDate DateOf(const TRiLiRcd& calendar);
void SetDate(TRiLiRcd& calendar, QDate date);
// Day 0 is Monday.
QString DayName(const TRiLiRcd& calendar, int day);
void SetDayName(TRiLiRcd& calendar, int day, const QString& name);
TFont FontFrom(const TkvFontInfo& info);
TkvFontInfo FontInfoOf(const TFont& font);

// Both show the present month. Storing throws TSettingsError.
TRiLiRcd DefaultCalendar();
TRiLiRcd StoredCalendar();
void StoreCalendar(const TRiLiRcd& calendar);

// What stands under a date; the text may be empty.
struct TDayLabel
{
    QString Text;
    TColor Color;
};
TDayLabel LabelOf(const TRiLiRcd& calendar, const TAlmanac& almanac, QDate date);

// What is too large throws std::bad_alloc.
TDrawn DrawCalendar(const TRiLiRcd& calendar, const TAlmanac& almanac);
// Keeps the settings in the layer's calendar and shape records.
void MarkAsCalendar(TqzLayer& layer, const TRiLiRcd& calendar, TColor background);
// Whether the layer's settings still draw its pixels. They do not after a new size, a turn or new colours.
bool LooksAsSet(const TqzLayer& layer, const TAlmanac& almanac);
// A new top layer "日历" in the middle of the canvas.
bool AddCalendarLayer(TqzImageVcl& img, const TRiLiRcd& calendar, const TAlmanac& almanac);
