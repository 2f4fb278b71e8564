/*
 * Lets the user choose the ranges, frame count and delay of an effect, preview it and insert the
 * resulting frames into the animation. The base dialog holds the selected frame as its source and
 * both ways of running: the preview button renders thumbnails into a GIF that plays in the dialog,
 * and OK renders full frames into the document. Both get their settings from the virtual Run,
 * which the derived dialogs extend with their own controls. A derived constructor adds its rows in
 * order and calls Finish last. Each effect of the table is registered as a command that opens the
 * dialog suited to it.
 */
#include "animation/gif_files.h"
#include "animation/playing.h"
#include "animgen/effect_frames.h"
#include "animgen/generator.h"
#include "platform/numbers.h"
#include "platform/settings.h"
#include "ui/balloon_tip.h"
#include "ui/long_work.h"

#include <QProgressBar>
#include <QStackedWidget>

namespace kvatmake
{
namespace
{
// The two fields of a range.
struct TSweepFields
{
    TSpinEdit *Start = nullptr, *End = nullptr;
    TSweep Sweep() const { return {Start->Value(), End->Value()}; }
};

// What both dialogs share: the preview at the left, ranges, frame count and delay at the right.
class TEffectDialog : public TDialog
{
public:
    void accept() override;

protected:
    TEffectDialog(TForm2& document, const TEffectItem& item, const QString& tip, TSize room);

    TSweepFields AddSweep(const QString& label, const QString& caption, const QString& start,
                          const QString& end, int min, int max, TSweep sweep);
    void AddCommonRows();
    void Finish(); // call it after adding the last row
    virtual TEffectRun Run() const;

    TForm2& document;
    const TEffectItem& item;
    // The selected frame as it was when the dialog opened; preview and final frames both start
    // from it. It is declared before tmpbmp, which refers into it.
    const TSeen source;
    const TBitmap& tmpbmp = source.Picture.Colors;
    QStackedWidget* const views = new QStackedWidget(this);
    TAnimationPreview* const Image1;
    QVBoxLayout* const settings = new QVBoxLayout;
    TRows* const rows = new TRows(this, settings);
    // Holds null pointers until the derived constructor stores the result of AddSweep here. Finish
    // and Run both dereference it.
    TSweepFields value;

private:
    void MakeDBDGif();
    void ShowStep(int frames);
    // Text that DelayOf cannot read counts as 10.
    int Delay() const { return DelayOf(Edit1->text()).value_or(10); }

    TSpinEdit* SpinEdit3 = nullptr;
    QLineEdit* Edit1 = nullptr;
    QProgressBar* const PB = Named(new QProgressBar(this), "PB");
};

TEffectDialog::TEffectDialog(TForm2& document, const TEffectItem& item, const QString& tip, TSize room)
    : TDialog(&document.Main, item.Caption + tip), document(document), item(item),
      source(AsSeen(document.Amn, document.Amn.Selid)), Image1(new TAnimationPreview(this, "Image1", room))
{
    auto* sides = new QHBoxLayout;
    Body->addLayout(sides);
    sides->addWidget(views);
    sides->addSpacing(8);
    sides->addLayout(settings, 1);
    views->addWidget(Image1);
    // The stack keeps the size of the preview, so a page added later, such as the path box, does
    // not change the layout.
    views->setFixedSize(Image1->size());
    Image1->Show(PreviewPicture(tmpbmp, room));
    Body->addWidget(PB);
}

TSweepFields TEffectDialog::AddSweep(const QString& label, const QString& caption, const QString& start,
                                     const QString& end, int min, int max, TSweep sweep)
{
    const TSweepFields fields{Spin(this, start, min, max, sweep.Start), Spin(this, end, min, max, sweep.End)};
    for (TSpinEdit* edit : {fields.Start, fields.End})
        edit->setToolTip(QString("最小值: %1 最大值: %2").arg(min).arg(max));
    rows->Add(label, caption, {fields.Start, Text(this, label + "To", "至"), fields.End});
    return fields;
}

void TEffectDialog::AddCommonRows()
{
    SpinEdit3 = Spin(this, "SpinEdit3", 1, 1000, item.Run.Frames);
    rows->Add("Label3", "动画帧数:", {SpinEdit3});
    Edit1 = AddDelayRow(this, *rows);
}

void TEffectDialog::Finish()
{
    settings->addStretch();
    QPushButton* const BitBtn3 = Button(this, "BitBtn3", "预览动画效果(&P)");
    Buttons->insertWidget(0, BitBtn3);
    connect(BitBtn3, &QPushButton::clicked, this, &TEffectDialog::MakeDBDGif);
    InTabOrder({BitBtn3, Ok, Cancel});
    value.Start->setFocus();
}

TEffectRun TEffectDialog::Run() const
{
    return {item.Run.Effect, value.Sweep(), SpinEdit3->Value()};
}

void TEffectDialog::ShowStep(int frames)
{
    // A bar that is new or has been reset has the value -1, so the first step is lifted to 0 and
    // then shows 1. Both callers therefore reset the bar when their work is over.
    PB->setMaximum(frames);
    PB->setValue(std::max(PB->value(), 0) + 1);
    LetWindowsPaint();
}

void TEffectDialog::MakeDBDGif()
{
    // Renders at thumbnail size with the current settings, collects the frames in a GIF and hands
    // that over to Image1. The path box may be in front, so Image1 is brought forward to play.
    Perform(document.Main, Processing, [&] {
        const TEffectRun run = Run();
        TGIFImage gif;
        PreviewEffectFrames(tmpbmp, Image1->Room(), run, [&](TBitmap frame) {
            AddPreviewGifFrame(gif, frame, Delay());
            ShowStep(run.Frames);
        });
        Image1->Play(std::move(gif));
        views->setCurrentWidget(Image1);
    });
    PB->reset();
}

void TEffectDialog::accept()
{
    const TEffectRun run = Run();
    // The settings are read once before the change begins, so all frames share them. If the change
    // reports failure, the dialog stays open with its settings for another try.
    const bool done = ChangeAnimation(document, [&](TAnimation& amn) {
        MakeEffectFrames(source.Picture, run, [&](TShown frame) {
            // A blur leaves soft gradients, however few colours it has.
            AddMade(amn, source, std::move(frame), Delay()).nKSFS |= run.Effect >= TEffect::MotionBlur;
            ShowStep(run.Frames);
        });
    });
    PB->reset();
    if (done)
        TDialog::accept();
}

// One effect whose value runs through a range.
class TForm21 : public TEffectDialog
{
public:
    TForm21(TForm2& document, const TEffectItem& item)
        : TEffectDialog(document, item, " - ☆☆提示：变化范围可由小到大，也可由大到小", {199, 151})
    {
        setObjectName("TForm21");
        value = AddSweep("Label1", "变化范围:", "SpinEdit1", "SpinEdit2", item.Min, item.Max, item.Run.Value);
        AddCommonRows();
        CheckBox1 = Check(this, "CheckBox1", "彩色杂色", true);
        rows->Add({CheckBox1});
        // The box exists for each effect, because Run reads it without a check, but it shows only
        // for noise.
        CheckBox1->setVisible(item.Run.Effect == TEffect::Noise);
        Finish();
    }

private:
    TEffectRun Run() const override
    {
        TEffectRun run = TEffectDialog::Run();
        run.ColoredNoise = CheckBox1->isChecked();
        return run;
    }

    QCheckBox* CheckBox1;
};

// A thumbnail on which the user drags the path of a blur's centre.
class TPathBox : public TAnimationPreview
{
public:
    TPathBox(QWidget* parent, const TBitmap& picture, TSize room)
        : TAnimationPreview(parent, "Pb1", room), full(SizeOf(picture))
    {
        Show(PreviewPicture(picture, room));
        setCursor(Qt::CrossCursor);
    }

    const TSize full;
    // Both ends start in the middle, (200, 150) for a picture of 400 by 300, so the centre stands
    // still until the user drags. The initialisers read full, which must be declared first.
    TPoint SetPt1{full.width / 2, full.height / 2}, SetPt2 = SetPt1; // in the full picture

private:
    void mousePressEvent(QMouseEvent* event) override
    {
        SetPt1 = InPicture(event->pos());
        // Puts the end on the start as well, so that a plain click defines a fixed centre and a
        // new drag drops the old path.
        mouseMoveEvent(event);
    }
    // Moves arrive only while a button is down.
    void mouseMoveEvent(QMouseEvent* event) override
    {
        SetPt2 = InPicture(event->pos());
        update();
    }
    void mouseReleaseEvent(QMouseEvent* event) override { mouseMoveEvent(event); }

    void paintEvent(QPaintEvent* event) override
    {
        TAnimationPreview::paintEvent(event);
        QPainter painter(this);
        const QLine path(InBox(SetPt1), InBox(SetPt2));
        painter.setPen(QPen(Qt::black, 2, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
        painter.setBrush(Qt::white);
        for (const QPoint end : {path.p1(), path.p2()})
            painter.drawRect(end.x() - 4, end.y() - 4, 8, 8);
        // White dots over a solid black line keep the path visible on dark and light pictures
        // alike.
        for (const QPen& pen : {QPen(Qt::black), QPen(Qt::white, 1, Qt::DotLine)}) {
            painter.setPen(pen);
            painter.drawLine(path);
        }
    }

    // Converts from the widget to the full picture. With a picture 800 wide in a box 200 wide that
    // begins at x = 10, a click at 60 gives 800 / 200 * 50 = 200. Nothing is clamped, so a drag
    // beyond the box gives a centre outside the picture, which may be negative.
    TPoint InPicture(QPoint point) const
    {
        const QRect box = PictureBox();
        return {Round(double(full.width) / box.width() * (point.x() - box.x())),
                Round(double(full.height) / box.height() * (point.y() - box.y()))};
    }
    // The inverse of InPicture, for drawing: in the same box, 200 in the picture lands at 10 + 50
    // = 60.
    QPoint InBox(TPoint point) const
    {
        const QRect box = PictureBox();
        return box.topLeft() + QPoint(Round(double(box.width()) / full.width * point.x),
                                      Round(double(box.height()) / full.height * point.y));
    }
};

// A motion blur with ranges for angle and distance, or a zoom or spin blur with a path for its centre.
class TForm22 : public TEffectDialog
{
public:
    TForm22(TForm2& document, const TEffectItem& item)
        : TEffectDialog(document, item, " - ☆☆提示：范围可由小到大，也可由大到小", {231, 175})
    {
        setObjectName("TForm22");
        const bool motion = item.Run.Effect == TEffect::MotionBlur;
        value = AddSweep("Label1", motion ? "角度范围:" : "变化范围:", "SpinEdit1", "SpinEdit2", item.Min,
                         item.Max, item.Run.Value);
        if (motion)
            distance = AddSweep("Label2", "距离范围:", "SpinEdit4", "SpinEdit5", 1, 999, item.Run.Distance);
        AddCommonRows();
        if (!motion)
            AddPath();
        Finish();
    }

private:
    void AddPath()
    {
        Pb1 = new TPathBox(this, tmpbmp, Image1->Room());
        // addWidget returns the index of the new page, so the dialog opens with the path box in
        // front. After a preview has covered it, Button1 brings it back.
        views->setCurrentIndex(views->addWidget(Pb1));
        Button1 = Button(this, "Button1", "定义中心位置变化范围");
        rows->Add({Button1});
        connect(Button1, &QPushButton::clicked, this, [this] {
            views->setCurrentWidget(Pb1);
            ShowMessage(this, "请在左边的缩略图上点击并拖动鼠标定义中心位置变化路径。");
        });
    }

    TEffectRun Run() const override
    {
        TEffectRun run = TEffectDialog::Run();
        // Pb1 exists only for zoom and spin blur, and the fields of distance only for motion blur.
        // Reading the wrong pair would dereference null.
        if (Pb1) {
            run.From = Pb1->SetPt1;
            run.To = Pb1->SetPt2;
        } else {
            run.Distance = distance.Sweep();
        }
        return run;
    }

    bool event(QEvent* event) override
    {
        // Button1 is null for a motion blur and until AddPath has run, and activations then show
        // no hint.
        if (event->type() == QEvent::WindowActivate && Button1)
            PointAtButton();
        return TEffectDialog::event(event);
    }

    void PointAtButton()
    {
        // The count is kept in the settings, so the hint appears for six activations in all, at
        // counts 0 to 5, and not six times per dialog.
        const int shown = Setting("ToolTip", "EffCenter", 0);
        if (shown >= 6)
            return;
        ShowBalloonTip(Button1, "提示信息", "点击此按钮可以" + Button1->text());
        FlashWindowFrame(Button1);
        SetSetting("ToolTip", "EffCenter", shown + 1);
    }

    TSweepFields distance;
    TPathBox* Pb1 = nullptr;
    QPushButton* Button1 = nullptr;
};

template <class TForm> void Ask(TForm2& document, const TEffectItem& item)
{
    TForm dialog(document, item);
    ShowDialog(dialog);
}

// Animation effects > Insert an effect animation > each item
const bool registered = [] {
    for (const TEffectItem& item : EffectItems) {
        // Relies on the order of TEffect: MotionBlur and whatever follows it get TForm22, the rest
        // TForm21. The command keeps a reference to its entry, so EffectItems must live as long as
        // the commands.
        const auto ask = item.Run.Effect >= TEffect::MotionBlur ? Ask<TForm22> : Ask<TForm21>;
        TCommands{{item.Handler, OnDocument([&item, ask](TForm2& document) { ask(document, item); })}};
    }
    return true;
}();
}
}
