#pragma once
// The rows of a dialog: captions in one column, controls in the next.
//     auto* rows = new TRows(this, Body);
//     radius = rows->Slider("Label1", "半径:", "Tb", "Edit1", {2, 1000, 10, /*Decimals*/ 1, "像素"});
//     rows->Add("Label2", "方向:", {List(this, "CB1", directions)});

#include "ui/slider_row.h"

#include <QGridLayout>

class TRows : public QGridLayout
{
public:
    // The controls belong to `parent`. The rows join the end of `into`; without it they become the layout of
    // `parent` (a group box, a page).
    explicit TRows(QWidget* parent, QBoxLayout* into = nullptr);

    // A caption and controls side by side at their own widths; returns the caption's label.
    QLabel* Add(const QString& label, const QString& caption, std::initializer_list<QWidget*> controls);
    void Add(QLabel* caption, std::initializer_list<QWidget*> controls);
    // Controls over the whole width, without a caption.
    void Add(std::initializer_list<QWidget*> controls);
    // `label`, `track` and `field` are the object names of the three controls.
    TSliderRow* Slider(const QString& label, const QString& caption, const QString& track,
                       const QString& field, const TRange& range);

private:
    QWidget* const owner;
    int next = 0;
};
