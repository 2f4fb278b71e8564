#pragma once

#include "platform/colors.h"

#include <QComboBox>

// A list of named colours; its first item opens the colour dialog.
class TColorBox : public QComboBox
{
    Q_OBJECT
public:
    // The colours of the desktop follow the fixed ones when asked for.
    explicit TColorBox(QWidget* parent, bool systemcolors = false);

    TColor Selected() const { return selected; }
    void SetSelected(TColor color);

signals:
    void Chosen(); // by the user

protected:
    void wheelEvent(QWheelEvent* event) override;

private:
    void Choose(int index);

    TColor selected = clBlack;
};
