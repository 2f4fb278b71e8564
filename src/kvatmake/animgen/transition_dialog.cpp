/*
 * Lets the user choose a transition from the selected frame to a target picture, previews it in a
 * loop and inserts its frames into the animation. The constructor sets the source and, if there is
 * a next frame, a target from it. SetTarget brings the target to the size of the source, and
 * RefDstBmp hands both to qzpic, whose steps the timer shows. On OK, accept computes the frames
 * again from the unreduced pictures with Between and adds them through ChangeAnimation. After a
 * change of source or target, RefDstBmp has to run, or the preview keeps playing the old pair.
 */
#include "animation/pictures.h"
#include "animation/playing.h"
#include "animator/file_commands.h"
#include "animgen/generator.h"
#include "animgen/transition.h"
#include "platform/numbers.h"
#include "platform/random.h"
#include "platform/threads.h"
#include "raster/fitted.h"
#include "ui/file_dialog.h"

#include <climits>

namespace kvatmake
{
namespace
{
// Each count must divide 100, because Step() is an integer division and the last value has to be
// exactly 100: 20 frames give steps of 5.
constexpr int FrameCounts[] = {2, 4, 5, 10, 20, 25, 50, 100};

// A frame of a transition. It runs on the masks of the pictures, too, with the same random numbers.
TShown Between(const TShown& source, const TShown& target, int value, int number)
{
    const auto drawn = [&](const TBitmap& from, const TBitmap& to) {
        TBitmap frame = TBitmap::Raw(from.Width(), from.Height());
        qzrunxg(from, to, value, frame, number);
        return frame;
    };
    if (source.Clear.Empty() && target.Clear.Empty())
        return {drawn(source.Colors, target.Colors)};
    const int seed = Random(INT_MAX);
    SeedRandom(seed);
    TBitmap colors = drawn(source.Colors, target.Colors);
    // Drawing the colours has used up random numbers, so the sequence is rewound before the masks
    // are drawn. Otherwise a bar of random length could end elsewhere in the mask than in the
    // colours.
    SeedRandom(seed);
    return {std::move(colors), ClearPartsOf(drawn(MaskOf(source), MaskOf(target))), clWhite};
}

// A cut-out turns into the next one where that lies on the canvas, so both are taken in the box around them.
// Without a cut-out, the next picture is fitted to the selected one.
std::optional<TRect> BoxOfCutOuts(const TAnimation& amn, int next)
{
    const TAmnrcd source = Complete(amn, amn.Selid), target = Complete(amn, next);
    const auto iscutout = [](const TAmnrcd& frame) { return !OwnPicture(frame).Clear.Empty(); };
    // A cut-out as the source is enough. A cut-out as the target counts only if that frame does
    // not build on others.
    if (!iscutout(source) && (!iscutout(target) || TPlayer().BuildsOnOthers(amn, next)))
        return {};
    // Boxes {10, 10, 50, 50} and {40, 40, 120, 90} on a canvas of 100 x 100 give {10, 10, 100,
    // 90}. If nothing lies on the canvas, the caller goes on as if there were no cut-out.
    const TRect box = Intersection(United(source.Box(), target.Box()), {0, 0, amn.AWidth, amn.AHeight});
    return box.Empty() ? std::nullopt : std::optional(box);
}

// A list of transitions from the selected frame to a target picture, with a running preview.
class TForm7 : public TDialog
{
public:
    explicit TForm7(TForm2& document);
    void accept() override;

private:
    void ChooseTarget();
    void SetTarget(const TShown& picture, TSeen from);
    void RefDstBmp();
    void ShowNextStep();
    std::optional<double> Seconds() const;
    void FollowDelay();
    void NormaliseDelay();

    int Step() const { return 100 / FrameCounts[Cb1->currentIndex()]; }
    // Rows count from 0 and entries from 1. Without a selection the row is -1, which is taken as
    // the first entry.
    int Number() const { return TransitionOf(std::max(ListBox1->currentRow(), 0) + 1); }

    TForm2& document;
    TSeen source;
    // Refers to the member itself, so it follows when SetTarget assigns a new source.
    const TBitmap& tmpbmp = source.Picture.Colors;
    TShown target;         // as large as tmpbmp; empty until there is one
    TqzPicMovieunit qzpic; // holds the small pictures of the preview
    // The percentage that the next tick shows; a value above 100 means that the round is over.
    int fPos = 0;

    QListWidget* const ListBox1 = Named(new QListWidget(this), "ListBox1");
    TAnimationPreview* const PB = new TAnimationPreview(this, "PB", {337, 257});
    TAnimationPreview* const Image1 = new TAnimationPreview(this, "Image1", {103, 79});
    QPushButton* const Button1 = Button(this, "Button1", "设置转场目标图像");
    QComboBox* const Cb1 = List(this, "Cb1", {});
    QLineEdit* Edit1;
    QTimer* const kvTimer1 = new QTimer(this);
};

TForm7::TForm7(TForm2& document)
    : TDialog(&document.Main, "插入转场动画"), document(document),
      source(AsSeen(document.Amn, document.Amn.Selid))
{
    setObjectName("TForm7");
    for (int entry = 1; entry <= TransitionEntries; ++entry)
        ListBox1->addItem(QString("转场效果 %1").arg(entry));
    // Row 19 is entry 20, as the rows count from 0.
    ListBox1->setCurrentRow(19);
    for (const int count : FrameCounts)
        Cb1->addItem(QString("%1 帧").arg(count));
    Cb1->setCurrentText("10 帧");

    auto* groups = new QHBoxLayout;
    groups->addWidget(Framed("预览", PB));
    groups->addWidget(Framed("效果列表", ListBox1), 1);
    Body->addLayout(groups);
    auto* settings = new QHBoxLayout;
    Body->addLayout(settings);
    settings->addWidget(Image1);
    auto* rows = new TRows(this, settings);
    rows->Add({Button1});
    rows->Add("Label1", "动画帧数:", {Cb1});
    Edit1 = AddDelayRow(this, *rows, "秒 （最小值为0.01秒）");
    InTabOrder({ListBox1, Button1, Cb1, Edit1, Ok, Cancel});

    connect(Button1, &QPushButton::clicked, this, &TForm7::ChooseTarget);
    connect(Edit1, &QLineEdit::textChanged, this, &TForm7::FollowDelay);
    connect(Edit1, &QLineEdit::editingFinished, this, &TForm7::NormaliseDelay);
    connect(kvTimer1, &QTimer::timeout, this, &TForm7::ShowNextStep);
    connect(this, &QDialog::finished, kvTimer1, &QTimer::stop);

    const TAnimation& amn = document.Amn;
    if (const int next = amn.Selid + 1; next < amn.FrameCnt()) {
        const std::optional<TRect> box = BoxOfCutOuts(amn, next);
        TSeen from = box ? AsSeen(amn, amn.Selid, *box) : source;
        // Where the source lies on the canvas, so that the next frame can be cut out at the same
        // spot. It is computed before `from` is moved away.
        const TRect place = from.Picture.Colors.Box().Moved(from.Place.x, from.Place.y);
        const bool inplace = box || TPlayer().BuildsOnOthers(amn, next);
        SetTarget((inplace ? AsSeen(amn, next, place) : AsSeen(amn, next)).Picture, std::move(from));
    }
    const QColor face = palette().color(QPalette::Window);
    qzpic.bkcor = ColorOf(face.red(), face.green(), face.blue());
    RefDstBmp();
    ShowNextStep();
    kvTimer1->setObjectName("kvTimer1");
    kvTimer1->setTimerType(Qt::PreciseTimer);
    kvTimer1->start(150);
}

void TForm7::RefDstBmp()
{
    // Without a target the source stands in for it, so the preview can run before one is chosen.
    const TSize size = Fitted(SizeOf(tmpbmp), PB->Room());
    qzpic.qzSetPic(tmpbmp, target.Colors.Empty() ? tmpbmp : target.Colors, size.width, size.height, false,
                   true, false, false, 2);
}

void TForm7::SetTarget(const TShown& picture, TSeen from)
{
    // The frames are computed pixel by pixel, so both pictures need one size. That size is read
    // before `from` is moved from.
    target = Resampled(picture, SizeOf(from.Picture.Colors), MachineThreads());
    source = std::move(from);
    Image1->Show(picture.Colors);
}

void TForm7::ChooseTarget()
{
    const QString path = ChooseFile(
        this, Button1->text(), PictureTypes({"bmp", "jpg", "jpeg", "gif", "png", "tif", "tiff", "webp"}));
    if (path.isEmpty())
        return;
    Perform(document.Main, "正在载入图像...", [&] {
        // The place of the next frame no longer counts.
        SetTarget(PictureOrError(path), AsSeen(document.Amn, document.Amn.Selid));
        Image1->setToolTip(path);
        RefDstBmp();
    });
}

// Ten frames run through 0, 10, ..., 100, and 110 then starts again at 0. After a change from
// steps of 1 to steps of 50, 51 leads to 101, which becomes 100; the following 150 goes back to 0.
void TForm7::ShowNextStep()
{
    // With steps above 1, this is 101 only after a change of the frame count. The end is then still to come.
    if (fPos > 100)
        fPos = fPos == 101 && Step() > 1 ? 100 : 0;
    // Every step begins with a fresh copy, so nothing of the step before remains in it.
    TBitmap shown = qzpic.srcbitmap;
    qzpic.qzShowPic(fPos, shown, Number());
    PB->Show(std::move(shown));
    fPos += Step();
}

std::optional<double> TForm7::Seconds() const
{
    bool number = false;
    const double seconds = Edit1->text().toDouble(&number);
    return number ? std::optional(seconds) : std::nullopt;
}

void TForm7::FollowDelay()
{
    // Text that is not a number, as while typing, leaves the interval alone. The upper limit gives
    // 1e9 milliseconds, which still fits an int.
    if (const std::optional<double> seconds = Seconds())
        kvTimer1->setInterval(HalfUp(std::clamp(*seconds, 0.01, 1e6) * 1000));
}

void TForm7::NormaliseDelay()
{
    // An empty field, 0.005 and -3 all become 0.01. Other text that is not a number counts as 1
    // here and stays, so that accept can have it checked.
    if (Edit1->text().isEmpty() || Seconds().value_or(1) < 0.01)
        Edit1->setText("0.01");
    FollowDelay();
}

void TForm7::accept()
{
    // Pulls values that are too small up to the minimum before the check sees them. If a check
    // fails, the dialog stays open.
    NormaliseDelay();
    if (!CheckedDelay(*Edit1))
        return;
    if (target.Colors.Empty()) {
        Refuse(Button1, "请首先设置目标图像！");
        return;
    }
    // Halves go up, also those that a double holds a little too low, such as 0.145.
    const int delay = std::min(HalfUp(Seconds().value_or(0) * 100 + 1e-9), MostStop);
    const auto insert = [&](TAnimation& amn) {
        RequireRoom(100 / Step(), SizeOf(tmpbmp));
        // Starts at one step instead of 0, because the selected frame already shows the beginning.
        // Each frame is computed from the source and not from the frame before, so no rounding
        // errors add up.
        for (int value = Step(); value <= 100; value += Step()) {
            AddMade(amn, source, Between(source.Picture, target, value, Number()), delay);
            document.Main.ShowProgress(100, value);
        }
    };
    // The dialog closes only if the change went through; otherwise the settings remain for another
    // try.
    if (ChangeAnimation(document, insert))
        TDialog::accept();
}

// Animation effects > Insert a transition
void N15Click(TForm2& document)
{
    TForm7 dialog(document);
    ShowDialog(dialog);
}

const TCommands commands{{"N15Click", OnDocument(N15Click)}};
}
}
