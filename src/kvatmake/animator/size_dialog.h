#pragma once

#include "platform/geometry.h"
#include "ui/dialog.h"

#include <optional>

namespace kvatmake
{
// The size of a new animation or, given the old size, of a resized one. OK keeps it for the next new one.
class TForm3 : public TDialog
{
public:
    explicit TForm3(QWidget* parent, std::optional<TSize> old = {});

    TSize Size() const { return {SpinEdit1->Value(), SpinEdit2->Value()}; }
    bool Smooth() const { return CheckBox1->isChecked(); }
    void accept() override;

private:
    void Follow(const TSpinEdit& typed, int was, TSpinEdit& other, int otherwas);

    TSpinEdit *SpinEdit1, *SpinEdit2;
    QCheckBox *Ck1, *CheckBox1;
    bool following = false;
};
}
