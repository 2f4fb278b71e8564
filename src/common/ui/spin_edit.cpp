/*
 * A spin box whose text is its only state: Value parses and limits it, and SetValue writes it.
 * While the user types, numbers outside the limits are let through, and leaving the field puts the
 * text right. Changes of the text are passed on as Changed.
 */
#include "ui/spin_edit.h"

#include "ui/digit_edit.h"

#include <QRegularExpression>
#include <QStyleOptionSpinBox>

TSpinEdit::TSpinEdit(QWidget* parent, int min, int max, int value)
    : QAbstractSpinBox(parent), min(min), max(max)
{
    setLineEdit(new TDigitEdit(this));
    SetValue(value);
    connect(lineEdit(), &QLineEdit::textChanged, this, &TSpinEdit::Changed);
}

int TSpinEdit::Value() const
{
    bool number;
    const int value = text().toInt(&number);
    // With limits 1 and 100, "500" counts as 100 and an empty text as 1.
    return number ? Limited(value) : min;
}

void TSpinEdit::SetValue(int value)
{
    lineEdit()->setText(QString::number(Limited(value)));
}

void TSpinEdit::SetRange(int low, int high)
{
    min = low;
    max = high;
    // A field that the user has emptied stays empty instead of jumping to the lowest value.
    if (!Empty())
        SetValue(Value());
    updateGeometry();
}

QSize TSpinEdit::sizeHint() const
{
    // One digit more than the longer limit: 0 to 255 gives 4, which a dialog raises to 5.
    const int digits =
        min == max ? 6 : std::max(QString::number(min).size(), QString::number(max).size()) + 1;
    const int least = window()->inherits("QDialog") ? 5 : 3; // a dialog has room to make most of them equal
    QStyleOptionSpinBox option;
    initStyleOption(&option);
    const QSize content(fontMetrics().horizontalAdvance(QString(std::max(digits, least), '8')) + 4,
                        lineEdit()->sizeHint().height());
    return style()->sizeFromContents(QStyle::CT_SpinBox, &option, content, this);
}

QAbstractSpinBox::StepEnabled TSpinEdit::stepEnabled() const
{
    StepEnabled steps = StepNone;
    if (min == max || Value() > min)
        steps |= StepDownEnabled;
    if (min == max || Value() < max)
        steps |= StepUpEnabled;
    return steps;
}

QValidator::State TSpinEdit::validate(QString& input, int&) const
{
    // Nine digits always fit an int. The empty text and a lone minus pass too, since typing goes
    // through them.
    static const QRegularExpression number("^-?\\d{0,9}$");
    const bool negative = min == max || min < 0;
    return number.match(input).hasMatch() && (negative || !input.startsWith('-')) ? QValidator::Acceptable
                                                                                  : QValidator::Invalid;
}

void TSpinEdit::focusOutEvent(QFocusEvent* event)
{
    QAbstractSpinBox::focusOutEvent(event);
    // Value already gave the limited number, so turning "007" into "7" or "500" into the upper
    // limit is no news to listeners.
    const QSignalBlocker quiet(this); // only the text changes, not the value
    if (!Empty())
        SetValue(Value());
}
