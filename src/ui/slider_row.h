#pragma once
// The rows of a dialog: captions in one column, controls in the next.
//     auto* rows = new TRows(this, Body);
//     radius = rows->Slider("Label1", "半径:", "Tb", "Edit1", {2, 1000, 10, /*Decimals*/ 1, "像素"});
//     rows->Add("Label2", "方向:", {List(this, "CB1", directions)});

#include "ui/controls.h"

#include <QButtonGroup>
#include <QGridLayout>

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

class TRows : public QGridLayout
{
public:
    // The controls belong to `parent`. The rows join the end of `into`; without it they become the layout of
    // `parent` (a group box, a page).
    explicit TRows(QWidget* parent, QBoxLayout* into = nullptr);

    // A caption and controls side by side at their own widths; answers the caption's label.
    QLabel* Add(const QString& label, const QString& caption, std::initializer_list<QWidget*> controls);
    void Add(QLabel* caption, std::initializer_list<QWidget*> controls);
    // Controls over the whole width, without a caption.
    void Add(std::initializer_list<QWidget*> controls);
    // The texts are the names of label, track bar and field, and the label's caption.
    TSliderRow* Slider(const QString& label, const QString& caption, const QString& track,
                       const QString& field, const TRange& range);

private:
    QWidget* const owner;
    int next = 0;
};

// Makes radio buttons one choice, apart from the others of their parent. checkedId() counts from 0.
QButtonGroup* Grouped(std::initializer_list<QAbstractButton*> buttons, int checked);
