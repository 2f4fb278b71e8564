/*
 * Extends Qt's colour dialog with a field for a web colour and provides a swatch button that opens
 * it. THexEdit overwrites digits in place, so its text stays six digits long, and reports each
 * accepted edit through ColorTyped. ChooseColor links field and dialog in both directions, and
 * focus and cursor are guarded so that the dialog's answer does not disturb typing.
 */
#include "ui/color_dialog.h"

#include "ui/color_swatch.h"
#include "ui/message.h"
#include "ui/screen_capture.h"

#include <QClipboard>
#include <QColorDialog>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QRegularExpression>
#include <QVBoxLayout>
#include <QValidator>

constexpr int Digits = 6;

namespace
{
// Refuses every edit that would leave anything but six digits, also a dropped text.
class TSixDigits : public QValidator
{
public:
    using QValidator::QValidator;
    // Never reports Intermediate, so QLineEdit rejects an incomplete text at once instead of
    // waiting for more digits.
    State validate(QString& text, int&) const override { return Holds(text) ? Acceptable : Invalid; }

    static bool Holds(const QString& text)
    {
        // \z matches only at the very end, whereas $ would also accept a line break after the
        // digits. Lower case does not match, so input is converted to upper case first.
        static const QRegularExpression digits("^[0-9A-F]{6}\\z");
        return digits.match(text).hasMatch();
    }
};
}

THexEdit::THexEdit(QWidget* parent) : TDigitEdit("FFFFFF", parent)
{
    setObjectName("Edit1");
    setValidator(new TSixDigits(this));
}

TColor THexEdit::Color() const
{
    return ColorOf(QColor('#' + text()));
}

void THexEdit::SetColor(TColor color)
{
    // While the user types here, a colour reported by the dialog must not replace the text. With
    // the left button down the colour is being changed by mouse, and the field follows.
    if (hasFocus() && !(QGuiApplication::mouseButtons() & Qt::LeftButton))
        return;
    setText(WebColor(color));
}

void THexEdit::Type(const QString& digits, int cursor)
{
    if (!TSixDigits::Holds(digits))
        return;
    // setText puts the cursor at the end, so the position is set afterwards. The signal comes last
    // because its receiver in ChooseColor reads the cursor.
    setText(digits);
    setCursorPosition(cursor);
    emit ColorTyped(Color());
}

void THexEdit::keyPressEvent(QKeyEvent* event)
{
    // With FF0000 and the cursor at 2, typing 8 gives FF8000 and cursor 3; Backspace then puts a 0
    // back and returns to 2. At position 6 a digit would make seven, which Type refuses. Keys
    // without a printable character, such as the arrows, go to QLineEdit.
    const int at = hasSelectedText() ? selectionStart() : cursorPosition();
    const QString typed = event->text().toUpper();
    if (event->matches(QKeySequence::Paste))
        Type(QGuiApplication::clipboard()->text().trimmed().remove('#').toUpper(), Digits);
    else if (event->key() == Qt::Key_Backspace)
        Type(at > 0 ? text().replace(at - 1, 1, '0') : text(), std::max(0, at - 1));
    else if (event->key() == Qt::Key_Delete)
        Type(text().replace(at, 1, '0'), at + 1);
    else if (!typed.isEmpty() && typed[0].isPrint())
        Type(text().replace(at, 1, typed), at + 1);
    else
        QLineEdit::keyPressEvent(event);
}

void SetCustomColors(std::span<const TColor, 16> colors)
{
    // QColorDialog keeps its custom colours for the whole program, so they appear in every later
    // dialog.
    for (std::size_t i = 0; i < colors.size(); i++)
        QColorDialog::setCustomColor(int(i), QColorOf(colors[i]));
}

bool ChooseColor(QWidget* parent, TColor& color)
{
    QColorDialog dialog(QColorOf(color), parent);
    // The code below searches and rearranges the dialog's child widgets, which a native dialog
    // would not offer.
    dialog.setOption(QColorDialog::DontUseNativeDialog);
    dialog.setWindowTitle(QStringLiteral("颜色"));

    for (auto* label : dialog.findChildren<QLabel*>()) // our entry replaces the dialog's own
        if (auto* entry = qobject_cast<QLineEdit*>(label->buddy())) {
            label->hide();
            entry->hide();
        }

    // The button is found by its text, passed through the same translation as the dialog's own.
    // Its original connections are cut before the new one is made.
    if (!CanCaptureScreen()) // the button would pick black
        for (auto* button : dialog.findChildren<QPushButton*>())
            if (button->text() == QColorDialog::tr("&Pick Screen Color")) {
                button->disconnect();
                QObject::connect(button, &QPushButton::clicked, [&dialog] { MayCaptureScreen(&dialog); });
            }

    auto* frame = new QWidget(&dialog);
    frame->setObjectName("TFrame100");
    auto* row = new QHBoxLayout(frame);
    row->setContentsMargins(0, 0, 0, 0);
    auto* hex = new THexEdit(frame);
    row->addWidget(new QLabel(QStringLiteral("网页中使用的十六进制颜色值: #"), frame));
    row->addWidget(hex);
    row->addStretch();
    // Inserted before the last item of the layout, so that the last row stays at the bottom.
    if (auto* layout = qobject_cast<QVBoxLayout*>(dialog.layout()))
        layout->insertWidget(layout->count() - 1, frame);

    hex->SetColor(color);
    QObject::connect(&dialog, &QColorDialog::currentColorChanged, hex,
                     [hex](const QColor& current) { hex->SetColor(ColorOf(current)); });
    QObject::connect(hex, &THexEdit::ColorTyped, &dialog, [&dialog, hex](TColor typed) {
        const int cursor = hex->cursorPosition();
        dialog.setCurrentColor(QColorOf(typed));
        hex->setFocus(); // the dialog has moved the focus to the swatch of that colour, if there is one
        hex->setCursorPosition(cursor);
    });
    if (ShowDialog(dialog) != QDialog::Accepted)
        return false;
    // The caller's colour is written only here, so a cancelled dialog leaves it unchanged.
    color = ColorOf(dialog.currentColor());
    return true;
}

TPBColor* ColorButton(QWidget* parent, const QString& name, TColor color,
                      const std::function<void()>& changed)
{
    auto* const swatch = new TPBColor(parent, color);
    swatch->setObjectName(name);
    swatch->setFixedSize(68, 24);
    swatch->setCursor(Qt::PointingHandCursor);
    QObject::connect(swatch, &TPBColor::Clicked, swatch, [=] {
        // The dialog works on a copy. The swatch takes the new colour before the callback runs, so
        // the callback can read it from there.
        if (TColor chosen = swatch->SelColor(); ChooseColor(swatch->window(), chosen)) {
            swatch->SetSelColor(chosen);
            if (changed)
                changed();
        }
    });
    return swatch;
}
