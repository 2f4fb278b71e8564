/*
 * Finds the lunar day, solar term and holiday of a date. AddYear turns each row of the table into
 * entries of two sorted maps, one with the first days of lunar months and one with the days of
 * solar terms. Lunar searches the first map, and Holiday builds on Lunar for feasts that follow
 * the moon. The user's feasts are kept in the settings as numbered lines of text.
 */
#include "formats/almanac.h"

#include "platform/files.h"
#include "platform/settings.h"

#include <QFile>

constexpr int MostFeasts = 2000;

std::vector<TFeast> StoredFeasts()
{
    std::vector<TFeast> feasts;
    const int count = std::min(Setting("Feast", "Count", 0), MostFeasts);
    for (int i = 0; i < count; ++i) {
        const QString entry = RegReadStr("Feast", QString::number(i), {});
        const auto number = [&](int place) { return entry.section(',', place, place).toInt(); };
        // The name is all that follows the third comma, so it may contain commas itself.
        const TFeast feast{number(0) == 1, number(1), number(2), entry.section(',', 3)};
        if (!feast.Name.isEmpty())
            feasts.push_back(feast);
    }
    return feasts;
}

void StoreFeasts(const std::vector<TFeast>& feasts)
{
    QMap<QString, QString> values{{"Count", QString::number(feasts.size())}};
    // The name is added after the numbers are filled in, so a %1 in it stays as typed.
    for (int i = 0; const TFeast& feast : feasts)
        values[QString::number(i++)] =
            QString("%1,%2,%3,").arg(int(feast.Lunar)).arg(feast.Month).arg(feast.Day) + feast.Name;
    RegWriteValues("Feast", values);
}

QString TLunarDay::Name() const
{
    static const QStringList months = QString("正 二 三 四 五 六 七 八 九 十 十一 十二").split(' ');
    static const QString tens = "初十廿", ones = "一二三四五六七八九十";
    if (Day == 1)
        return (Leap ? "闰" : "") + months[Month - 1] + "月";
    // The rule below would turn 20 into 十十 and 30 into 廿十. It fits the others: 10 gives 初十, 23
    // gives 廿三.
    if (Day == 20 || Day == 30)
        return Day == 20 ? "二十" : "三十";
    return QString(tens[(Day - 1) / 10]) + ones[(Day - 1) % 10];
}

TAlmanac::TAlmanac() : TAlmanac(FindFile(ContentRootPath() + "NLDate.dat"), StoredFeasts()) {}

TAlmanac::TAlmanac(const QString& table, std::vector<TFeast> own) : Own(std::move(own))
{
    QFile file(table);
    if (file.open(QIODevice::ReadOnly))
        for (const QString& line : QString::fromUtf8(file.read(1 << 20)).split('\n'))
            AddYear(line.trimmed().split('\t'));
}

void TAlmanac::AddYear(const QStringList& row)
{
    if (row.size() < 5)
        return;
    const int year = row[0].toInt(), leap = row[2].toInt();
    QDate first = QDate::fromString(row[0] + '-' + row[1], Qt::ISODate);
    const QStringList days = row[4].split(' ');
    // A leap year has 13 month lengths. All checks come before the first entry, so a bad row
    // leaves nothing behind.
    if (!first.isValid() || leap < 0 || leap > 12 || row[3].size() != (leap ? 13 : 12) || days.size() != 24)
        return;
    if (year == FirstCalendarYear) { // the end of the lunar year before the table
        // These two months cover 22 December 1900 to 18 February 1901.
        months[QDate(1900, 12, 22)] = {11, 29, false};
        months[QDate(1901, 1, 20)] = {12, 30, false};
    }
    for (int i = 0; i < row[3].size(); ++i) {
        // The leap month repeats the number before it: with leap 4, the months count 1, 2, 3, 4, 4
        // (leap), 5.
        const TMonth month{leap && i >= leap ? i : i + 1, row[3][i] == '1' ? 30 : 29, leap && i == leap};
        months[first] = month;
        first = first.addDays(month.days);
    }
    // Two terms fall in each month of the solar year: k = 0 and 1 in January, 23 in December.
    for (int k = 0; k < 24; ++k)
        terms[QDate(year, k / 2 + 1, days[k].toInt())] = k;
}

std::optional<TLunarDay> TAlmanac::Lunar(QDate date) const
{
    // upperBound finds the first month that starts after the date; the one before it may contain
    // the date.
    auto month = months.upperBound(date);
    if (month == months.begin())
        return {};
    const qint64 day = (--month).key().daysTo(date) + 1;
    // The date lies in a gap left by a skipped row, or after the table's end.
    if (day > month->days)
        return {};
    return TLunarDay{month->number, int(day), month->leap};
}

QString TAlmanac::Term(QDate date) const
{
    static const QString names = "小寒大寒立春雨水惊蛰春分清明谷雨立夏小满芒种夏至"
                                 "小暑大暑立秋处暑白露秋分寒露霜降立冬小雪大雪冬至";
    return terms.contains(date) ? names.mid(2 * terms[date], 2) : QString();
}

QString TAlmanac::Holiday(QDate date) const
{
    static const std::vector<TFeast> common{
        {false, 1, 1, "元旦"},    {false, 3, 8, "妇女节"}, {false, 5, 1, "劳动节"}, {false, 5, 4, "青年节"},
        {false, 6, 1, "儿童节"},  {false, 7, 1, "建党节"}, {false, 8, 1, "建军节"}, {false, 9, 10, "教师节"},
        {false, 10, 1, "国庆节"}, {true, 1, 1, "春节"},    {true, 1, 15, "元宵"},   {true, 5, 5, "端午"},
        {true, 7, 7, "七夕"},     {true, 8, 15, "中秋"},   {true, 9, 9, "重阳"},    {true, 12, 8, "腊八"}};
    const auto isLunar = [this](QDate day, int month, int number) {
        const auto lunar = Lunar(day);
        return lunar && !lunar->Leap && lunar->Month == month && lunar->Day == number;
    };
    for (const std::vector<TFeast>* list : {&Own, &common})
        for (const TFeast& feast : *list)
            if (feast.Lunar ? isLunar(date, feast.Month, feast.Day)
                            : feast.Month == date.month() && feast.Day == date.day())
                return feast.Name;
    // The last lunar month has 29 or 30 days, so the eve is recognised by the day after it.
    return isLunar(date.addDays(1), 1, 1) ? "除夕" : "";
}
