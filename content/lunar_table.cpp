// NLDate.dat: the Chinese calendar, computed from the places of sun and moon.

#include "content.h"
#include "formats/almanac.h"
#include "platform/files.h"

#include <erfa.h>
#include <erfam.h>

#include <cmath>
#include <stdexcept>

namespace
{
// Times are days of TT since the epoch J2000.
constexpr double Year = 365.2422, Lunation = 29.530589;

// The apparent ecliptic longitude in radians, from a vector of any length: it is turned to the
// mean ecliptic of the date and nutation is added. The result is not brought into one turn;
// DayOfZero does that.
double Longitude(double time, double place[3])
{
    double ecliptic[3][3], turned[3], nutation, obliquity;
    eraEcm06(ERFA_DJ00, time, ecliptic);
    eraRxp(ecliptic, place, turned);
    eraNut00b(ERFA_DJ00, time, &nutation, &obliquity);
    return std::atan2(turned[1], turned[0]) + nutation;
}

double Sun(double time)
{
    double earth[2][3], barycentric[2][3], sun[3];
    eraEpv00(ERFA_DJ00, time, earth, barycentric);
    // Light needs about 0.0058 days for 1 au, in which the sun moves some 20 arcseconds. The first
    // call only serves to find the distance.
    eraEpv00(ERFA_DJ00, time - eraPm(earth[0]) / ERFA_DC, earth, barycentric); // when its light left
    eraSxp(-1, earth[0], sun);
    return Longitude(time, sun);
}

double Moon(double time)
{
    double moon[2][3];
    eraMoon98(ERFA_DJ00, time, moon);
    return Longitude(time, moon[0]);
}

// The day in China on which an angle that goes round once in `period` days is zero, near `time`.
QDate DayOfZero(double time, double period, auto angle)
{
    // The angle, wrapped to between -pi and pi, tells how many days time is past the zero; that is
    // taken off until the correction is no more than 1e-6 days. The guess must be within half a
    // period, or a neighbouring zero is found.
    for (double step = 1; std::abs(step) > 1e-6; time -= step)
        step = eraAnpm(angle(time)) / ERFA_D2PI * period;
    const double centuries = time / ERFA_DJC, lead = 64 + centuries * (centuries < 0 ? 64 : 136); // TT - UTC
    // Julian days begin at noon, so 0.5 moves the start to midnight, and 8 hours make it midnight
    // in China: a zero at 16:00 UTC already falls on the next day.
    return QDate::fromJulianDay(qint64(std::floor(ERFA_DJ00 + time - lead / ERFA_DAYSEC + 0.5 + 8.0 / 24)));
}

// The published tables differ from the calculation by a day in a few places.
QDate Published(QDate day, std::initializer_list<QDate> fixed)
{
    // A day is replaced only if it is exactly one off, so an entry cannot touch any other term or
    // month.
    for (const QDate other : fixed)
        if (std::abs(day.daysTo(other)) == 1)
            return other;
    return day;
}

// Term 0 is 小寒, term 23 冬至.
QDate TermDay(int year, int k)
{
    // The sun stands at 285 degrees at term 0, and at 285 + 345 = 630, that is 270, at term 23.
    const auto angle = [k](double time) { return Sun(time) - (285 + 15 * k) * ERFA_DD2R; };
    return Published(DayOfZero((year - 2000 + k / 24.0) * Year + 5, Year, angle), {{1912, 11, 23},
                                                                                   {1913, 9, 24},
                                                                                   {1917, 12, 7},
                                                                                   {1927, 9, 8},
                                                                                   {1928, 6, 21},
                                                                                   {1951, 12, 23},
                                                                                   {1979, 1, 21}});
}

// Number 0 is the first of the year 2000.
QDate NewMoonDay(int number)
{
    const auto angle = [](double time) { return Moon(time) - Sun(time); };
    return Published(DayOfZero(5.1 + number * Lunation, Lunation, angle),
                     {{1914, 11, 17}, {1916, 2, 3}, {1920, 11, 10}});
}

struct TLunarYear
{
    QDate first;
    int leap = 0;
    QString months;
    QStringList terms;
};
}

void MakeLunarTable(const QString& program)
{
    std::vector<QDate> moons;
    // Reaches about two years beyond the calendar at both ends, so that monthOf and moons[month +
    // 1] stay inside the list.
    for (int n = int((FirstCalendarYear - 2002) * Year / Lunation);
         n < (LastCalendarYear - 1997) * Year / Lunation; ++n)
        moons.push_back(NewMoonDay(n));
    const auto monthOf = [&](QDate day) {
        // The last new moon on or before the day: a term on the day of a new moon belongs to the
        // month that begins then.
        return int(std::ranges::upper_bound(moons, day) - moons.begin()) - 1;
    };

    // From one month 11, which holds the winter solstice, to the next.
    QMap<int, TLunarYear> years;
    int from = monthOf(TermDay(FirstCalendarYear - 1, 23));
    // One pass more than there are years: months 11 and 12 of a year are added in the pass of the
    // next.
    for (int year = FirstCalendarYear; year <= LastCalendarYear + 1; ++year) {
        QList<int> withMainTerm{from};
        for (int k = 0; k < 24; ++k) {
            const QDate day = TermDay(year, k);
            years[year].terms << QString::number(day.day());
            if (k % 2 == 1)
                withMainTerm << monthOf(day);
        }
        const int to = withMainTerm.last();
        bool leapDue = to - from == 13;
        // number starts at 10 so that the first month becomes 11; after 12 comes 1, and with it
        // the next lunar year.
        for (int month = from, number = 10, lunarYear = year - 1; month < to; ++month) {
            // Only the first month without a main term is the leap month. It keeps the number of
            // the month before; a later one without a main term counts as usual.
            if (leapDue && !withMainTerm.contains(month)) {
                leapDue = false;
                years[lunarYear].leap = number;
            } else if (number = number % 12 + 1; number == 1) {
                years[++lunarYear].first = moons[month];
            }
            years[lunarYear].months += moons[month].daysTo(moons[month + 1]) == 30 ? '1' : '0';
        }
        from = to;
    }

    QString text = "# Each year: its first day, the month before the leap month, the months of 30 days, the "
                   "days of the terms.\n"
                   "year\tnew_year\tleap\tmonths\tterms\n";
    for (int year = FirstCalendarYear; year <= LastCalendarYear; ++year) {
        const TLunarYear& row = years[year];
        text += QStringList{QString::number(year), row.first.toString("MM-dd"), QString::number(row.leap),
                            row.months, row.terms.join(' ')}
                    .join('\t') +
                '\n';
    }
    if (!ReplaceFile(program + "NLDate.dat", text.toUtf8()))
        throw std::runtime_error("cannot write NLDate.dat");
}
