// Undo, the clipboard, and frames inserted, deleted and moved.

#include "animation/pictures.h"
#include "animation/playing.h"
#include "animator/commands.h"
#include "animator/dialog_parts.h"
#include "codecs/bmp.h"
#include "codecs/pictures.h"
#include "platform/threads.h"
#include "ui/clipboard.h"

namespace kvatmake
{
// Edit > Undo
static void ToolButton8Click(TForm2& document)
{
    const TBusyCursor busy;
    document.UnDoHistory();
}

// Edit > Copy
static void C3Click(TForm2& document)
{
    const TBusyCursor busy;
    CopyPlainPicture(In24Bits(*document.Amn.Selected().nBmp));
}

// Edit > Cut
static void N6Click(TForm2& document)
{
    C3Click(document);
    ChangeAnimation(document, [](TAnimation& amn) {
        TFramePicture& picture = amn.Selected().nBmp;
        picture = TBitmap(picture->Width(), picture->Height());
    });
}

// The picture on the clipboard, in 24 bits.
static std::optional<TBitmap> ClipboardPicture()
{
    auto picture = GetBmpFromClipboard1();
    if (!picture || picture->Empty())
        return {};
    OpaqueIfUnused(*picture);
    return OnWhite(std::move(*picture));
}

using TPaste = void (*)(TAnimation& amn, TBitmap picture);

static void Replace(TAnimation& amn, TBitmap picture)
{
    amn.Selected().nBmp = std::move(picture);
}

// The picture is visible, and what was clear beside it stays so. One that covers the frame brings its own
// colour for the clear pixels, as after a cut.
static void DrawInto(TAnimation& amn, TBitmap picture)
{
    TAmnrcd& frame = amn.Selected();
    const TSize size = SizeOf(*frame.nBmp);
    if (!Exceeds(size, SizeOf(picture)))
        return Replace(amn, Cropped(picture, frame.nBmp->Box()));
    TAnimation layers{size.width, size.height, 0, 0, {frame, {.nBmp = std::move(picture)}}};
    layers.Frames[0].nDisposal = dmNone;
    layers.Frames[0].MoveTo({});
    StorePicture(frame, TPlayer().Play(layers, 1));
}

static void AddBefore(TAnimation& amn, TBitmap picture)
{
    amn.InsertBmp(std::move(picture), amn.Frames.back().nStop, amn.Selid).Alone = true;
}

static void AddBehind(TAnimation& amn, TBitmap picture)
{
    amn.AddBehindSelected(std::move(picture), amn.Frames.back().nStop).Alone = true;
}

enum TPasteSize
{
    OwnSize,
    CanvasSize
};

// Edit > Paste > all that change the active animation
static TCommands::TFunction Paste(TPaste paste, TPasteSize size)
{
    return OnDocument([=](TForm2& document) {
        if (auto picture = ClipboardPicture())
            ChangeAnimation(document, [&](TAnimation& amn) {
                paste(amn, size == CanvasSize ? Resampled(*picture, amn.Size(), MachineThreads())
                                              : std::move(*picture));
            });
    });
}

// Edit > Paste > As a new animation
static void N8Click(TForm1& main)
{
    if (auto picture = ClipboardPicture())
        NewDocFromBmp(main, std::move(*picture));
}

// Animation > Insert a frame > Blank
static void N11Click(TForm2& document)
{
    ChangeAnimation(document, [](TAnimation& amn) {
        amn.AddBehindSelected(TBitmap(amn.AWidth, amn.AHeight), amn.Selected().nStop, true).Alone = true;
    });
}

// Animation > Move the frame forward, backward
static TCommands::TFunction MoveFrame(int step)
{
    return OnDocument([step](TForm2& document) {
        const int to = document.Amn.Selid + step;
        if (to >= 0 && to < document.Amn.FrameCnt())
            ChangeAnimation(document, [to](TAnimation& amn) {
                std::swap(amn.Selected(), amn.Frames[to]);
                amn.Selid = to;
            });
    });
}

// Edit > Delete the frame
static void D1Click(TForm2& document)
{
    if (!Confirms(&document.Main, "确实要删除当前帧吗？"))
        return;
    if (document.Amn.FrameCnt() == 1)
        return ShowError(&document.Main, "动画只有一帧，不能删除唯一的一帧。");
    ChangeAnimation(document, [](TAnimation& amn) { amn.DelBmp(amn.Selid); });
}

namespace
{
// Which frames to delete: a range, or one after every so many.
class TFormDelMulFrame : public TDialog
{
public:
    TFormDelMulFrame(QWidget* parent, const TAnimation& amn)
        : TDialog(parent, "删除多个帧"), maxframecnt(amn.FrameCnt()),
          RadioButton1(Radio(this, "RadioButton1", "连续的帧: 从第:", true)),
          SpinEdit1(Spin(this, "SpinEdit1", 1, maxframecnt, 1)),
          SpinEdit2(Spin(this, "SpinEdit2", 1, maxframecnt,
                         amn.Selid > 0 ? amn.Selid : std::min(maxframecnt - 1, 2))),
          RadioButton2(Radio(this, "RadioButton2", "每隔:")),
          SpinEdit3(Spin(this, "SpinEdit3", 1, maxframecnt, 1))
    {
        setObjectName("TFormDelMulFrame");
        Body->addLayout(
            Sentence({RadioButton1, SpinEdit1, new QLabel("到第:"), SpinEdit2, new QLabel("帧")}));
        Body->addLayout(Sentence({RadioButton2, SpinEdit3, new QLabel("帧，删除一个帧")}));
        connect(SpinEdit1, &TSpinEdit::Changed, RadioButton1, &QRadioButton::click);
        connect(SpinEdit2, &TSpinEdit::Changed, RadioButton1, &QRadioButton::click);
        connect(SpinEdit3, &TSpinEdit::Changed, RadioButton2, &QRadioButton::click);
        SpinEdit1->setFocus();
    }

    // Frames count from 1.
    bool Deletes(int number) const
    {
        if (RadioButton1->isChecked())
            return number >= SpinEdit1->Value() && number <= SpinEdit2->Value();
        return number % (std::max(SpinEdit3->Value(), 1) + 1) == 0;
    }

    void accept() override
    {
        if (Deletes(1) && Deletes(maxframecnt))
            return ShowError(this, "不能删除所有的帧。");
        TDialog::accept();
    }

private:
    const int maxframecnt;
    QRadioButton* const RadioButton1;
    TSpinEdit *const SpinEdit1, *const SpinEdit2;
    QRadioButton* const RadioButton2;
    TSpinEdit* const SpinEdit3;
};
}

// Edit > Delete several frames
static void N79Click(TForm2& document)
{
    TFormDelMulFrame dialog(&document.Main, document.Amn);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    ChangeAnimation(document, [&](TAnimation& amn) {
        for (int count = amn.FrameCnt(), number = 1, index = 0; number <= count; ++number) {
            if (dialog.Deletes(number))
                amn.DelBmp(index);
            else
                ++index;
        }
    });
}

static const TCommands commands{
    {"ToolButton8Click", OnDocument(ToolButton8Click)},
    {"N6Click", OnDocument(N6Click)},
    {"C3Click", OnDocument(C3Click)},
    {"N7Click", Paste(DrawInto, OwnSize)},
    {"B1Click", Paste(AddBefore, OwnSize)},
    {"C4Click", Paste(AddBehind, OwnSize)},
    {"N32Click", Paste(Replace, CanvasSize)},
    {"N33Click", Paste(AddBefore, CanvasSize)},
    {"N34Click", Paste(AddBehind, CanvasSize)},
    {"N8Click", N8Click},
    {"N11Click", OnDocument(N11Click)},
    {"N84Click", MoveFrame(-1)},
    {"N85Click", MoveFrame(1)},
    {"D1Click", OnDocument(D1Click)},
    {"N79Click", OnDocument(N79Click)},
};
}
