/*
 * Asks for a colour with Qt's own dialog, whose line entry gives way to a THexEdit below the other
 * controls. Two connections keep them in step: a key in the field emits ColorTyped, which sets the
 * dialog's current colour, and a change in the dialog comes back through SetColor. The echo of a
 * typed digit is dropped there while the field has the focus. Custom colours wait in static
 * storage until the next dialog opens.
 */
#include "ui/color_dialog.h"

#include "ui/color_swatch.h"
#include "ui/message.h"

#include <QClipboard>
#include <QColorDialog>
#include <QDialogButtonBox>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QVBoxLayout>

static QString HexOf(TColor color)
{
    return QColorOf(color).name().mid(1).toUpper();
}

// Capitals only, so callers convert to upper case first.
static bool IsHexDigit(QChar c)
{
    return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'F');
}

THexEdit::THexEdit(QWidget* parent) : QLineEdit("FFFFFF", parent)
{
    setObjectName("Edit1");
    setMaxLength(6);
}

TColor THexEdit::Color() const
{
    return ColorOf(QColor('#' + text()));
}

void THexEdit::SetColor(TColor color)
{
    // setText would throw the cursor to the end after a typed digit. With the left button down the
    // change comes from the mouse, so the field follows although it still has the focus.
    if (hasFocus() && !(QGuiApplication::mouseButtons() & Qt::LeftButton))
        return;
    setText(HexOf(color));
}

void THexEdit::Overwrite(int at, QChar digit, int cursor)
{
    setText(text().replace(at, 1, digit));
    setCursorPosition(cursor);
}

void THexEdit::keyPressEvent(QKeyEvent* event)
{
    const int at = cursorPosition();
    const QChar typed = event->text().isEmpty() ? QChar() : event->text()[0].toUpper();
    if (event->matches(QKeySequence::Paste)) {
        // Takes six digits or nothing: " #ff8000 " becomes FF8000, while "fff" leaves the text
        // alone.
        const QString pasted = QGuiApplication::clipboard()->text().trimmed().remove('#').toUpper();
        if (pasted.size() == 6 && std::all_of(pasted.begin(), pasted.end(), IsHexDigit))
            setText(pasted);
    } else if (event->key() == Qt::Key_Backspace) {
        // The digit before the cursor becomes 0 instead of vanishing: with the cursor at 4, 12ABCD
        // turns into 12A0CD and the cursor goes to 3.
        if (at > 0)
            Overwrite(at - 1, '0', at - 1);
    } else if (event->key() == Qt::Key_Delete) {
        if (at < 6)
            Overwrite(at, '0', at + 1);
    } else if (!typed.isNull() && typed.isPrint()) {
        if (IsHexDigit(typed) && at < 6)
            Overwrite(at, typed, at + 1);
    } else {
        QLineEdit::keyPressEvent(event);
        return;
    }
    emit ColorTyped(Color());
}

static TColor customcolors[16];
static bool hascustomcolors = false;

void SetCustomColors(const TColor* colors)
{
    std::copy_n(colors, 16, customcolors);
    hascustomcolors = true;
}

bool ChooseColor(QWidget* parent, TColor& color)
{
    if (hascustomcolors)
        for (int i = 0; i < 16; i++)
            QColorDialog::setCustomColor(i, QColorOf(customcolors[i]));

    QColorDialog dialog(QColorOf(color), parent);
    // A native dialog would have no child widgets to search and no layout to extend.
    dialog.setOption(QColorDialog::DontUseNativeDialog);
    dialog.setWindowTitle(QStringLiteral("颜色"));

    for (auto* label : dialog.findChildren<QLabel*>()) // our entry replaces the dialog's own
        if (auto* entry = qobject_cast<QLineEdit*>(label->buddy())) {
            label->hide();
            entry->hide();
        }

    auto* frame = new QWidget(&dialog);
    frame->setObjectName("TFrame100");
    auto* row = new QHBoxLayout(frame);
    row->setContentsMargins(0, 0, 0, 0);
    auto* hex = new THexEdit(frame);
    row->addWidget(new QLabel(QStringLiteral("网页中使用的十六进制颜色值: #"), frame));
    row->addWidget(hex);
    row->addStretch();
    if (auto* layout = qobject_cast<QVBoxLayout*>(dialog.layout()))
        layout->insertWidget(layout->count() - 1, frame);

    hex->SetColor(color);
    QObject::connect(&dialog, &QColorDialog::currentColorChanged, hex,
                     [hex](const QColor& current) { hex->SetColor(ColorOf(current)); });
    QObject::connect(hex, &THexEdit::ColorTyped, &dialog,
                     [&dialog](TColor typed) { dialog.setCurrentColor(QColorOf(typed)); });
    if (ShowDialog(dialog) != QDialog::Accepted)
        return false;
    color = ColorOf(dialog.currentColor());
    return true;
}
