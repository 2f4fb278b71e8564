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
    // The busy cursor lasts until the end of the function, so it covers the whole undo.
    const TBusyCursor busy;
    document.UnDoHistory();
}

// The note tells where the frame lies and, for a transparent one, its key colour.
static void CopyFrame(const TAmnrcd& frame)
{
    const TBusyCursor busy;
    // The note is the left, the top and perhaps a key, parted by spaces: a frame at 10, 20 gives
    // "10 20", and a transparent one has a third number. ClipboardPicture counts the numbers to
    // tell the two cases apart.
    QStringList note{QString::number(frame.nLeft), QString::number(frame.nTop)};
    if (frame.nTransparent)
        note << QString::number(frame.KeyColor());
    CopyPlainPicture(In24Bits(*frame.nBmp), note.join(' ').toLatin1());
}

// Edit > Copy. A frame that builds on others is copied as it plays.
static void C3Click(TForm2& document)
{
    CopyFrame(Complete(document.Amn, document.Amn.Selid));
}

// Edit > Cut
static void N6Click(TForm2& document)
{
    // The frame is taken as it is stored, whereas Copy takes what Complete makes of it.
    CopyFrame(document.Amn.Selected());
    ChangeAnimation(document, [](TAnimation& amn) {
        // A new bitmap of the same size replaces the picture. The frame stays in the animation, so
        // the number of frames does not change and even a single frame can be cut.
        TFramePicture& picture = amn.Selected().nBmp;
        picture = TBitmap(picture->Width(), picture->Height());
    });
}

// The picture on the clipboard. One that was copied here keeps its clear pixels and its place.
static std::optional<TAnimation> ClipboardPicture()
{
    auto picture = GetBmpFromClipboard1();
    // Without a usable picture there is no value, and the paste commands then do nothing.
    if (!picture || picture->Empty())
        return {};
    // This works on the picture in place, so it must run before ShownOf reads it.
    OpaqueIfUnused(*picture);
    TAnimation amn = AnimationOf(ShownOf(*picture));
    TAmnrcd& frame = amn.Selected();
    const QList<QByteArray> note = NoteOnClipboard().split(' ');
    // A note without spaces splits into one item, so both tests fail and the picture keeps the
    // place that AnimationOf gave it. With "10 20" it moves to 10, 20; with "10 20 255" it also
    // becomes transparent with the key 255.
    if (note.size() >= 2)
        frame.MoveTo({RoundPlace(note[0].toInt()), RoundPlace(note[1].toInt())});
    if (note.size() > 2) {
        frame.nTransparent = true;
        frame.KeepKey(note[2].toInt());
    }
    return amn;
}

using TPaste = void (*)(TAnimation& amn, const TAmnrcd& copied);

// Takes a picture as large as the canvas.
static void Replace(TAnimation& amn, const TAmnrcd& copied)
{
    // KeepHiding compares the states before and after, so the copy must be made before the first
    // assignment.
    const TAnimation before = amn;
    TAmnrcd& frame = amn.Selected();
    // Picture, transparency and key are taken over. The delay is not copied from the pasted frame.
    frame.nBmp = copied.nBmp;
    frame.nTransparent = copied.nTransparent;
    frame.nBackColor = copied.nBackColor;
    frame.MoveTo({});
    KeepHiding(before, amn);
}

// What is pasted is visible, and what was clear beside it stays so.
static void DrawInto(TAnimation& amn, const TAmnrcd& copied)
{
    TAmnrcd& frame = amn.Selected();
    const TSize size = SizeOf(*frame.nBmp);
    // Two frames form a small animation: the selected frame below, the copied one on top. Its
    // canvas is the size of the selected picture, so a 50 x 40 frame stays 50 x 40 whatever is
    // pasted into it.
    TAnimation layers{size.width, size.height, 0, 0, {frame, copied}};
    // The lower layer must stay when the upper one plays; with dmBackground it would be erased
    // first.
    layers.Frames[0].nDisposal = dmNone;
    // Both layers start at the corner of the small canvas. A frame at 30, 20 would otherwise be
    // drawn shifted within its own picture. These are copies, so the real frame keeps its place.
    for (TAmnrcd& layer : layers.Frames)
        layer.MoveTo({});
    StorePicture(frame, TPlayer().Play(layers, 1));
}

// A copied frame keeps its place if it fits the canvas there or covers it.
static void Insert(TAnimation& amn, const TAmnrcd& copied, int index)
{
    // The new frame takes the delay of the last frame, wherever it is inserted.
    TAmnrcd& frame = amn.InsertBmp(*copied.nBmp, amn.Frames.back().nStop, index, copied.nTransparent);
    frame.nBackColor = copied.nBackColor;
    // On a canvas 100 wide and high, a box from 10 to 60 equals its common part with the canvas,
    // and one from -5 to 110 has the whole canvas in common; both keep their place. A box from 80
    // to 130 shares just 80 to 100, which is neither, so it is not moved there.
    const TRect box = copied.Box(), canvas{0, 0, amn.AWidth, amn.AHeight};
    if (const TRect common = Intersection(box, canvas); common == box || common == canvas)
        frame.MoveTo({box.left, box.top});
    frame.Alone = true;
}

static void AddBefore(TAnimation& amn, const TAmnrcd& copied)
{
    Insert(amn, copied, amn.Selid);
}

static void AddBehind(TAnimation& amn, const TAmnrcd& copied)
{
    // With the last frame selected this index equals the number of frames, so the copy goes to the
    // end.
    Insert(amn, copied, amn.Selid + 1);
}

// Whether the copied picture is pasted as it is, or is first resized to the canvas.
enum TPasteSize
{
    OwnSize,
    CanvasSize
};

// Edit > Paste > all that change the active animation
static TCommands::TFunction Paste(TPaste paste, TPasteSize size)
{
    // Captured by value, because the command runs long after Paste has returned.
    return OnDocument([=](TForm2& document) {
        // The clipboard is read before ChangeAnimation, so a clipboard without a picture starts no
        // change at all.
        if (auto picture = ClipboardPicture())
            ChangeAnimation(document, [&](TAnimation& amn) {
                // This resizes the local copy from the clipboard, before its selected frame is
                // handed on.
                if (size == CanvasSize)
                    picture->ReSetAmnSize(amn.AWidth, amn.AHeight, true, {MachineThreads(), {}, {}});
                paste(amn, picture->Selected());
            });
    });
}

// Edit > Paste > As a new animation
static void N8Click(TForm1& main)
{
    if (auto picture = ClipboardPicture()) {
        // The place in the note belongs to the canvas the frame was copied from, so a new document
        // starts at the corner.
        picture->Selected().MoveTo({});
        picture->Selected().nKSFS = true;
        main.NewDocument(std::move(*picture));
    }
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
        // A step past either end does nothing: from the first frame -1 leads to -1, and from the
        // last of three 2 + 1 leads to 3.
        if (to >= 0 && to < document.Amn.FrameCnt())
            ChangeAnimation(document, [to](TAnimation& amn) {
                // Whole frames change places, and the selection then follows the moved one, so
                // repeating the command carries the same frame further.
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
    // An animation must keep at least one frame; other commands use Selected() without checking
    // for an empty one.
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
    // The range first proposed is all frames before the selected one: Selid counts from 0, so
    // Selid 4 is frame 5 and the range ends at 4. With the first frame selected it ends at 2, or
    // at 1 when there are just two frames.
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
        // Changing a number also chooses the option it belongs to, so the value entered last is
        // the one that counts.
        connect(SpinEdit1, &TSpinEdit::Changed, RadioButton1, &QRadioButton::click);
        connect(SpinEdit2, &TSpinEdit::Changed, RadioButton1, &QRadioButton::click);
        connect(SpinEdit3, &TSpinEdit::Changed, RadioButton2, &QRadioButton::click);
        SpinEdit1->setFocus();
    }

    // Frames count from 1.
    bool Deletes(int number) const
    {
        // A range that ends before it starts, such as 5 to 3, matches no frame.
        if (RadioButton1->isChecked())
            return number >= SpinEdit1->Value() && number <= SpinEdit2->Value();
        // With 2 entered the divisor is 3, and frames 3, 6, 9 go. The divisor is at least 2 even
        // for an entry of 0, so frame 1 stays in this mode.
        return number % (std::max(SpinEdit3->Value(), 1) + 1) == 0;
    }

    void accept() override
    {
        // Two tests are enough: a range that holds the first and the last frame holds them all,
        // and the other mode never deletes frame 1.
        if (Deletes(1) && Deletes(maxframecnt))
            return ShowError(this, "不能删除所有的帧。");
        TDialog::accept();
    }

private:
    // Must stay declared before the spin edits, because members are initialized in this order and
    // their limits use it.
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
        // The number counts the frames as they were, the index their place in the shrinking list.
        // Deleting 2 and 3 of four removes index 1 twice, because frame 3 has moved up after the
        // first deletion. The count is read beforehand, as FrameCnt falls on the way.
        for (int count = amn.FrameCnt(), number = 1, index = 0; number <= count; ++number) {
            if (dialog.Deletes(number))
                amn.DelBmp(index);
            else
                ++index;
        }
    });
}

// Replace is paired with CanvasSize alone, which is why it can put the frame at the corner of the
// canvas.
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
