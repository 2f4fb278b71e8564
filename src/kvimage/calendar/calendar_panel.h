#pragma once
// The settings of a calendar, as the insert dialog and the wizard show them.

#include "formats/calendar.h"
#include "ui/dialog.h"

class TRows;

namespace kvimage
{
// Takes the days from 1901 to 2100 and starts with today.
QWidget* DateField(QWidget* parent, const std::function<void(QDate)>& changed);

// The controls at the left, a live preview at the right. It starts with the stored settings.
class TCalendarPanel : public QWidget
{
public:
    TCalendarPanel(QWidget* parent, TColor tmpBkCor);

    const TRiLiRcd& Calendar() const { return calendar; }
    const TAlmanac& Almanac() const { return almanac; }
    void SetBackground(TColor color);
    // Stores the settings and the holidays; a failure is shown.
    void SaveSet();

private:
    void AddContentRows(TRows& rows);
    void AddLookRows(TRows& rows);
    QWidget* FontButton(int number);
    void DoChange();

    TRiLiRcd calendar = StoredCalendar();
    TAlmanac almanac;
    TColor tmpBkCor;
    QLabel* const preview;
};

// Inserts a calendar; OK stores its settings.
class TForm77 : public TDialog
{
public:
    TForm77(QWidget* parent, TColor tmpBkCor);
    void accept() override;

    TCalendarPanel* const Panel;
};
}
