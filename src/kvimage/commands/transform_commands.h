#pragma once

#include "ui/dialog.h"

namespace kvimage
{
// Asks whether a rectangular selection gets handles for its four corners or for its sides.
class TForm106 : public TDialog
{
    Q_OBJECT
public:
    explicit TForm106(QWidget* parent);
    bool BySides() const { return Rb2->isChecked(); }

private:
    QRadioButton *RB1, *Rb2;
};
}
