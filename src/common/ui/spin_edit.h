#pragma once

#include <QAbstractSpinBox>

// A number field that reports every change of its text and may be empty while the user types. Equal limits
// mean that there are none.
class TSpinEdit : public QAbstractSpinBox
{
    Q_OBJECT
public:
    TSpinEdit(QWidget* parent, int min, int max, int value);

    int Value() const; // within the limits; the lowest for a text that is no number
    void SetValue(int value);
    void SetRange(int min, int max);
    bool Empty() const { return text().isEmpty() || text() == "-"; }

    void stepBy(int steps) override { SetValue(Value() + steps); }
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

signals:
    void Changed();

protected:
    StepEnabled stepEnabled() const override;
    QValidator::State validate(QString& input, int& pos) const override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    int Limited(int value) const { return min == max ? value : std::clamp(value, min, max); }

    int min, max;
};
