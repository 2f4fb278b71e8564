#pragma once
// What a day is called beside its date: lunar day, solar term and holiday.

#include <QDate>
#include <QMap>
#include <QString>

#include <optional>
#include <vector>

constexpr int FirstCalendarYear = 1901, LastCalendarYear = 2100;

struct TFeast
{
    bool Lunar = false;
    int Month = 1, Day = 1;
    QString Name;
};
// The user's own holidays, in the settings. Storing throws TSettingsError.
std::vector<TFeast> StoredFeasts();
void StoreFeasts(const std::vector<TFeast>& feasts);

struct TLunarDay
{
    int Month = 1, Day = 1;
    bool Leap = false;

    QString Name() const; // 初二; on the first day the month: 正月, 闰六月
};

class TAlmanac
{
public:
    TAlmanac(); // the shipped table and the user's holidays
    // Without the table there are no lunar days and no solar terms. Damaged rows are skipped.
    explicit TAlmanac(const QString& table, std::vector<TFeast> own = {});

    std::optional<TLunarDay> Lunar(QDate date) const;
    // Empty on an ordinary day.
    QString Term(QDate date) const;
    QString Holiday(QDate date) const;

    std::vector<TFeast> Own; // they go before the common holidays

private:
    struct TMonth
    {
        int number, days;
        bool leap;
    };
    void AddYear(const QStringList& row);

    QMap<QDate, TMonth> months; // by their first days
    QMap<QDate, int> terms;
};
