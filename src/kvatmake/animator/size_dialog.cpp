/*
 * Asks for a width and a height, proposing the last accepted size for a new animation and the
 * current one for a resize. Each box calls Follow when it changes, which keeps the other in
 * proportion while Ck1 is ticked.
 */
#include "animator/size_dialog.h"

#include "animator/dialog_parts.h"
#include "platform/numbers.h"
#include "platform/settings.h"

#include <QScopedValueRollback>

namespace kvatmake
{
TForm3::TForm3(QWidget* parent, std::optional<TSize> old) : TDialog(parent, old ? "改变动画大小" : "新建动画")
{
    setObjectName("TForm3");
    const TSize size = old.value_or(TSize{Setting("NEWGIF", "Width", 400), Setting("NEWGIF", "Height", 300)});
    const int most = old ? std::max({10000, old->width, old->height}) : 10000;
    SpinEdit1 = Spin(this, "SpinEdit1", 1, most, size.width);
    SpinEdit2 = Spin(this, "SpinEdit2", 1, most, size.height);
    Ck1 = Check(this, "Ck1", "保持原比例", old.has_value());
    CheckBox1 = Check(this, "CheckBox1", "平滑缩放", true);
    Ck1->setHidden(!old);
    CheckBox1->setHidden(!old);
    Body->addLayout(SizeRows("宽度:", SpinEdit1, "高度:", SpinEdit2));
    Body->addLayout(InRow({Ck1, CheckBox1}));
    connect(SpinEdit1, &TSpinEdit::Changed, this,
            [=, this] { Follow(*SpinEdit1, size.width, *SpinEdit2, size.height); });
    connect(SpinEdit2, &TSpinEdit::Changed, this,
            [=, this] { Follow(*SpinEdit2, size.height, *SpinEdit1, size.width); });
    SpinEdit1->setFocus();
}

void TForm3::Follow(const TSpinEdit& typed, int was, TSpinEdit& other, int otherwas)
{
    if (following || !Ck1->isChecked() || typed.Empty())
        return;
    // Setting the other box can signal Changed in turn, and the flag stops that from recomputing
    // the box being typed in. The ratio comes from the starting size, so roundings do not add up:
    // from 400 by 300, typing 200 gives 150.
    const QScopedValueRollback guard(following, true);
    other.SetValue(Round(double(typed.Value()) / was * otherwas));
}

void TForm3::accept()
{
    SetSetting("NEWGIF", "Width", Size().width);
    SetSetting("NEWGIF", "Height", Size().height);
    TDialog::accept();
}
}
