// Commands on the animation as a whole.

#include "animation/pictures.h"
#include "animation/playing.h"
#include "animation/slimming.h"
#include "animator/commands.h"
#include "animator/dialog_parts.h"
#include "animator/size_dialog.h"

namespace kvatmake
{
namespace
{
// The new size of the canvas, and where the old one lies on it.
struct TForm18 : TDialog
{
    // Replacing the empty match at ^ puts the prefix before each placement name and leaves their
    // order alone, so the chosen index can go straight to Placed in N50Click.
    TForm18(QWidget* parent, TSize size)
        : TDialog(parent, "调整画布大小"), SpinEdit1(Spin(this, "SpinEdit1", 1, 9999, size.width)),
          SpinEdit2(Spin(this, "SpinEdit2", 1, 9999, size.height)),
          ComboBox1(
              List(this, "ComboBox1", PlacementNames().replaceInStrings(QRegularExpression("^"), "位于"), 1))
    {
        setObjectName("TForm18");
        Body->addLayout(SizeRows("画面宽度:", SpinEdit1, "画面高度:", SpinEdit2));
        Body->addWidget(new QLabel("调整画布尺寸后，原有内容在新画布中的排列位置:"));
        Body->addWidget(ComboBox1);
        SpinEdit1->setFocus();
    }

    TSpinEdit *const SpinEdit1, *const SpinEdit2;
    QComboBox* const ComboBox1;
};

// Delay, transparency and dithering for a range of frames.
class TForm17 : public TDialog
{
public:
    // The count is both the upper limit of the two boxes and the first value of SpinEdit3, so the
    // dialog opens with the range set to the whole animation.
    TForm17(QWidget* parent, int count)
        : TDialog(parent, "批量修改帧属性"), SpinEdit2(Spin(this, "SpinEdit2", 1, count, 1)),
          SpinEdit3(Spin(this, "SpinEdit3", 1, count, count))
    {
        setObjectName("TForm17");
        Body->addLayout(Sentence({new QLabel("要修改的帧范围: 从第"), SpinEdit2, new QLabel("帧到第"),
                                  SpinEdit3, new QLabel("帧")}));
        AddGroup(CheckBox1, Sentence({Edit1, new QLabel("秒（最小值为0.01秒）")}));
        AddGroup(CheckBox2, Sentence({Ck2}));
        AddGroup(CheckBox3, Sentence({Ck1}));
        // A value that the user changes is meant to be applied.
        connect(Edit1, &QLineEdit::textEdited, this, [this] { CheckBox1->setChecked(true); });
        // Qt emits clicked for the user's clicks but not for setChecked, so ticking one box from
        // code cannot set off another of these handlers.
        connect(Ck2, &QCheckBox::clicked, this, [this] { CheckBox2->setChecked(true); });
        connect(Ck1, &QCheckBox::clicked, this, [this] { CheckBox3->setChecked(true); });
        SpinEdit2->setFocus();
    }

    // Writes just the properties whose check box is ticked; the others keep the value each frame
    // had. A delay text that DelayOf cannot read leaves the delays alone, while the other two
    // properties still apply.
    void Apply(TAnimation& amn) const
    {
        const std::optional<int> delay = DelayOf(Edit1->text());
        // The boxes count from 1 and Frames from 0: the range 3 to 5 changes Frames[2] to
        // Frames[4]. The clamps keep the index inside the vector, and a range whose start lies
        // after its end changes nothing.
        for (int i = std::max(SpinEdit2->Value(), 1); i <= std::min(SpinEdit3->Value(), amn.FrameCnt());
             ++i) {
            TAmnrcd& frame = amn.Frames[i - 1];
            if (CheckBox1->isChecked() && delay)
                frame.nStop = *delay;
            if (CheckBox2->isChecked())
                frame.nTransparent = Ck2->isChecked();
            if (CheckBox3->isChecked())
                frame.nKSFS = Ck1->isChecked();
        }
    }

private:
    void AddGroup(QCheckBox* change, QHBoxLayout* value)
    {
        // The left margin indents the value under the check box that switches it on.
        value->setContentsMargins(22, 0, 0, 0);
        Body->addSpacing(4);
        Body->addWidget(change);
        Body->addLayout(value);
    }

    TSpinEdit *const SpinEdit2, *const SpinEdit3;
    QCheckBox* const CheckBox1 = Check(this, "CheckBox1", "修改帧停留时间:");
    QLineEdit* const Edit1 = DelayEdit(this, "0.5");
    QCheckBox* const CheckBox2 = Check(this, "CheckBox2", "修改背景透明:");
    QCheckBox* const Ck2 = Check(this, "Ck2", "背景透明");
    QCheckBox* const CheckBox3 = Check(this, "CheckBox3", "修改扩散仿色:");
    QCheckBox* const Ck1 = Check(this, "Ck1", "进行扩散仿色");
};

// How often the animation repeats.
struct TForm4 : TDialog
{
    // A loop count of 0 stands for endless repetition. For other counts the box shows the
    // magnitude, so both 3 and -3 appear as 3.
    TForm4(QWidget* parent, int loops)
        : TDialog(parent, "动画属性"), Rb1(Radio(this, "Rb1", "无限次重复", loops == 0)),
          Rb2(Radio(this, "Rb2", "重复次数:", loops != 0)),
          SpinEdit1(Spin(this, "SpinEdit1", 1, 1'000'000, std::abs(loops)))
    {
        setObjectName("TForm4");
        Body->addWidget(new QLabel("动画重复次数:"));
        Body->addWidget(Rb1);
        Body->addLayout(Sentence({Rb2, SpinEdit1}));
        // Changing the count also selects Rb2, because A4Click ignores the number while Rb1 is
        // checked.
        connect(SpinEdit1, &TSpinEdit::Changed, Rb2, &QRadioButton::click);
        (loops == 0 ? Rb1 : Rb2)->setFocus();
    }

    QRadioButton *const Rb1, *const Rb2;
    TSpinEdit* const SpinEdit1;
};
}

// Animation > Size
static void S2Click(TForm2& document)
{
    // The work refers to this local dialog. That holds because ChangeAnimation runs the work
    // before it returns.
    TForm3 dialog(&document.Main, document.Amn.Size());
    if (ShowDialog(dialog) == QDialog::Accepted)
        ChangeAnimation(document, [&](TAnimation& amn) {
            amn.ReSetAmnSize(dialog.Size().width, dialog.Size().height, dialog.Smooth(),
                             document.Main.Work());
        });
}

// Animation > Canvas size
static void N50Click(TForm2& document)
{
    TForm18 dialog(&document.Main, document.Amn.Size());
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    ChangeAnimation(document, [&](TAnimation& amn) {
        // The old size has to be read before AWidth and AHeight are overwritten, since Placed
        // compares the two sizes. All frames get the same shift, so they stay aligned: with a
        // shift of (10, 5), a frame at (3, 4) goes to (13, 9).
        const TSize old = amn.Size();
        amn.AWidth = dialog.SpinEdit1->Value();
        amn.AHeight = dialog.SpinEdit2->Value();
        const TPoint shift = Placed(dialog.ComboBox1->currentIndex(), old, amn.Size());
        for (TAmnrcd& frame : amn.Frames)
            frame.MoveTo({frame.nLeft + shift.x, frame.nTop + shift.y});
    });
}

// Animation > Properties of many frames
static void N49Click(TForm2& document)
{
    TForm17 dialog(&document.Main, document.Amn.FrameCnt());
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    // KeepHiding takes the animation before and after the edit, so it has to follow Apply.
    // document.Amn is still the old state here.
    ChangeAnimation(document, [&](TAnimation& amn) {
        dialog.Apply(amn);
        KeepHiding(document.Amn, amn);
    });
}

// Animation > Properties
static void A4Click(TForm2& document)
{
    TForm4 dialog(&document.Main, document.Amn.FrameLoopCnt);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    // This writes to the document directly, without a snapshot in the history, so Changed has to
    // be called here to mark the document and refresh the window.
    document.Amn.FrameLoopCnt = dialog.Rb1->isChecked() ? 0 : dialog.SpinEdit1->Value();
    document.Changed();
}

// Animation > Slim
static void N45Click(TForm2& document)
{
    // The work returns nothing, so its result comes out through this variable. The message appears
    // only if ChangeAnimation succeeded; after a failure Perform has already shown an error box.
    bool cropped = false;
    const auto slim = [&](TAnimation& amn) { cropped = SlimFrames(amn, document.Main.Work()); };
    if (ChangeAnimation(document, slim, "正在压缩动画...") && !cropped)
        ShowMessage(&document.Main, "动画减肥功能现在只能用于减小背景不透明的动画的体积。");
}

// Animation > Redraw whole frames
static void N51Click(TForm2& document)
{
    // If the redrawn frames equal the old ones, ChangeAnimation records no step and does not mark
    // the document as changed.
    ChangeAnimation(document, [&](TAnimation& amn) { RedrawFrames(amn, document.Main.Work()); });
}

// These handlers need a document, so each is wrapped in OnDocument and does nothing when no window
// is active.
static const TCommands commands{
    {"S2Click", OnDocument(S2Click)}, {"N50Click", OnDocument(N50Click)}, {"N49Click", OnDocument(N49Click)},
    {"A4Click", OnDocument(A4Click)}, {"N45Click", OnDocument(N45Click)}, {"N51Click", OnDocument(N51Click)},
};
}
