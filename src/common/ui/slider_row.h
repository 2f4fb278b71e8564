#pragma once

#include "ui/controls.h"

// Positions of a track bar. With decimals the field shows the position divided by 10 or 100.
struct TRange
{
    int Min = 0, Max = 100, Value = 0;
    int Decimals = 0;
    QString Unit = {}; // shown behind the field
};

// A caption, a track bar and a field that show one number. A field keeps its text while it is typed in; one
// that is empty or no number leaves the value as it is.
class TSliderRow : public QObject
{
    Q_OBJECT
public:
    TSliderRow(QWidget* parent, const QString& label, const QString& caption, const QString& track,
               const QString& field, const TRange& range);

    int Value() const { return Track->value(); }
    double Real() const { return Value() / scale; } // as the field shows it
    void SetValue(int value) { Track->setValue(value); }
    void SetRange(int min, int max);
    void SetEnabled(bool enabled);
    void SetVisible(bool visible);

    QLabel* const Label;
    TTrackBar* const Track;
    QWidget* const Field; // a TSpinEdit, with decimals a QLineEdit
    QLabel* const Unit;   // null without one

signals:
    void Changed(); // at every new value, and once more when the mouse releases the track bar

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void ReadField();
    void WriteField();

    const double scale;
    bool copying = false; // between field and track bar
};
