/*
 * Lays out a dialog's controls as rows of one grid, with captions in column 0 and controls from
 * column 1 on. Each adding method fills the row `next` and then moves it on, so rows appear in the
 * order of the calls.
 */
#include "ui/rows.h"

TRows::TRows(QWidget* parent, QBoxLayout* into) : QGridLayout(into ? nullptr : parent), owner(parent)
{
    if (into)
        into->addLayout(this);
    setColumnStretch(1, 1);
}

static QHBoxLayout* SideBySide(std::initializer_list<QWidget*> controls)
{
    auto* row = new QHBoxLayout;
    for (QWidget* control : controls)
        row->addWidget(control);
    row->addStretch();
    return row;
}

QLabel* TRows::Add(const QString& label, const QString& caption, std::initializer_list<QWidget*> controls)
{
    QLabel* const text = Text(owner, label, caption);
    Add(text, controls);
    return text;
}

void TRows::Add(QLabel* caption, std::initializer_list<QWidget*> controls)
{
    if (controls.size() > 0)
        caption->setBuddy(*controls.begin());
    addWidget(caption, next, 0);
    // The column span of -1 reaches to the last column, so these controls also lie over the field
    // and unit columns of slider rows. The stretch at their end keeps them to the left.
    addLayout(SideBySide(controls), next++, 1, 1, -1);
}

void TRows::Add(std::initializer_list<QWidget*> controls)
{
    addLayout(SideBySide(controls), next++, 0, 1, -1);
}

TSliderRow* TRows::Slider(const QString& label, const QString& caption, const QString& track,
                          const QString& field, const TRange& range)
{
    auto* row = new TSliderRow(owner, label, caption, track, field, range);
    addWidget(row->Label, next, 0);
    addWidget(row->Track, next, 1);
    addWidget(row->Field, next, 2);
    if (row->Unit)
        addWidget(row->Unit, next, 3);
    ++next;
    return row;
}
