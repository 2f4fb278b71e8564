#pragma once

#include "platform/colors.h"

#include <QLineEdit>

// Always six hexadecimal digits; typing overwrites.
class THexEdit : public QLineEdit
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
    void Overwrite(int at, QChar digit, int cursor);
};

// The colour dialog of both programs, with the web colour below its own controls. False when it is cancelled.
bool ChooseColor(QWidget* parent, TColor& color);
// The sixteen cells for own colours.
void SetCustomColors(const TColor* colors);
