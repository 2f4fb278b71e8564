/*
 * Keeps a track bar and a number field showing the same value, which is stored in the track bar
 * alone. A move of the bar runs WriteField, and typing runs ReadField, which sets the bar. The
 * flag `copying` stops either direction from setting off the other.
 */
#include "ui/slider_row.h"

#include "platform/numbers.h"
#include "platform/texts.h"

#include <QScopedValueRollback>

static QWidget* MakeField(QWidget* parent, const QString& name, const TRange& range)
{
    QWidget* field = nullptr;
    if (range.Decimals == 0) {
        field = Spin(parent, name, range.Min, range.Max, range.Value);
    } else {
        auto* const edit = Named(new TDigitEdit(parent), name);
        // This admits unfinished numbers, and also texts such as "1.2.3", which ReadField then
        // ignores because they do not convert.
        const QRegularExpression number(range.Min < 0 ? "-?[0-9.]*" : "[0-9.]*");
        edit->setValidator(new QRegularExpressionValidator(number, edit));
        field = edit;
    }
    field->setFixedWidth(std::max(68, range.Decimals == 0 ? field->sizeHint().width() : 0));
    return field;
}

TSliderRow::TSliderRow(QWidget* parent, const QString& label, const QString& caption, const QString& track,
                       const QString& field, const TRange& range)
    : QObject(parent), Label(Text(parent, label, caption)),
      Track(::Track(parent, track, range.Min, range.Max, range.Value)),
      Field(MakeField(parent, field, range)),
      Unit(range.Unit.isEmpty() ? nullptr : new QLabel(range.Unit, parent)),
      scale(std::pow(10, range.Decimals))
{
    Track->setMinimumWidth(240);
    Label->setBuddy(Field);
    // The first text is written before the signals are connected, so it does not come back through
    // ReadField.
    WriteField();
    connect(Track, &TTrackBar::Changed, this, [this] {
        WriteField();
        emit Changed();
    });
    if (auto* spin = qobject_cast<TSpinEdit*>(Field))
        connect(spin, &TSpinEdit::Changed, this, &TSliderRow::ReadField);
    else
        connect(static_cast<QLineEdit*>(Field), &QLineEdit::textChanged, this, &TSliderRow::ReadField);
    Field->installEventFilter(this);
}

void TSliderRow::SetRange(int min, int max)
{
    if (auto* spin = qobject_cast<TSpinEdit*>(Field)) {
        // The field may correct its text to the new limits while the track bar still has the old
        // ones; ReadField must not pass that on.
        const QScopedValueRollback busy(copying, true);
        spin->SetRange(min, max);
    }
    Track->setRange(min, max);
    WriteField();
}

void TSliderRow::SetEnabled(bool enabled)
{
    for (QWidget* part : std::initializer_list<QWidget*>{Label, Track, Field, Unit})
        if (part)
            part->setEnabled(enabled);
}

void TSliderRow::SetVisible(bool visible)
{
    for (QWidget* part : std::initializer_list<QWidget*>{Label, Track, Field, Unit})
        if (part)
            part->setVisible(visible);
}

bool TSliderRow::eventFilter(QObject*, QEvent* event)
{
    // Leaving the field replaces an empty or out-of-range text with the current value. The result
    // false lets the field handle the event as well.
    if (event->type() == QEvent::FocusOut)
        WriteField();
    return false;
}

void TSliderRow::ReadField()
{
    bool number = false;
    // Both kinds of field have a `text` property, so one reading serves them.
    const double typed = Field->property("text").toString().toDouble(&number);
    if (copying || !number)
        return;
    // While this is set, the bar's signal still emits Changed, but WriteField returns at once and
    // leaves the text as typed.
    const QScopedValueRollback busy(copying, true);
    // With one decimal, "1.5" becomes position 15; a number beyond the limits moves the bar to its
    // end.
    SetValue(Round(std::clamp<double>(typed * scale, Track->minimum(), Track->maximum())));
}

void TSliderRow::WriteField()
{
    if (copying)
        return;
    const QScopedValueRollback busy(copying, true);
    if (auto* spin = qobject_cast<TSpinEdit*>(Field))
        spin->SetValue(Value());
    else
        static_cast<QLineEdit*>(Field)->setText(NumberText(Real()));
}
