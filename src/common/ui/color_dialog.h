#pragma once

#include "ui/color_swatch.h"
#include "ui/digit_edit.h"

#include <functional>
#include <span>

// A field for a web colour. It always holds six hexadecimal digits, which typing overwrites.
class THexEdit : public TDigitEdit
{
    Q_OBJECT
public:
    explicit THexEdit(QWidget* parent);
    TColor Color() const;
    void SetColor(TColor color);

signals:
    void ColorTyped(TColor color);

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent*) override {}

private:
    void Type(const QString& digits, int cursor); // ignored unless there are six digits
};

// The colour dialog of both programs, with the web colour below its own controls. False when it is cancelled.
bool ChooseColor(QWidget* parent, TColor& color);
// A swatch for a dialog: a click chooses its colour, and then `changed` runs.
TPBColor* ColorButton(QWidget* parent, const QString& name, TColor color,
                      const std::function<void()>& changed = {});
// Fills the dialog's cells for custom colours, which the user can change.
void SetCustomColors(std::span<const TColor, 16> colors);
