/*
 * Shows a still picture or plays a GIF in a box, and builds pieces of layout for dialogs. Show and
 * PlayNext both set `picture`, the bitmap that paintEvent draws. For a GIF, PlayNext composes it
 * on `ground` and starts a timer that calls PlayNext again for the next frame. The functions after
 * the class arrange controls in groups, rows and a tab order, and the range box offers frame
 * numbers counted from 1.
 */
#include "animgen/generator.h"

#include "animation/pictures.h"
#include "platform/canvas.h"
#include "raster/fitted.h"

#include <QPainter>

namespace kvatmake
{
// The frame style has to be set before SetRoom, which adds frameWidth() on both sides. The timer
// is single-shot because each GIF frame has its own delay.
TAnimationPreview::TAnimationPreview(QWidget* parent, const QString& name, TSize room) : QFrame(parent)
{
    setObjectName(name);
    setFrameStyle(StyledPanel | Sunken);
    setAutoFillBackground(true);
    SetRoom(room);
    timer.setSingleShot(true);
    timer.setTimerType(Qt::PreciseTimer);
    connect(&timer, &QTimer::timeout, this, &TAnimationPreview::PlayNext);
}

void TAnimationPreview::SetRoom(TSize room)
{
    setFixedSize(room.width + 2 * frameWidth(), room.height + 2 * frameWidth());
}

void TAnimationPreview::SetGround(const QColor& color)
{
    QPalette colors = palette();
    colors.setColor(QPalette::Window, color);
    setPalette(colors);
}

void TAnimationPreview::Show(TBitmap still)
{
    timer.stop();
    gif = {};
    picture = In24Bits(std::move(still));
    update();
}

void TAnimationPreview::Play(TGIFImage animation)
{
    // Stops the timer and empties the box first, so a GIF without frames leaves nothing of the old
    // one.
    Show({});
    gif = std::move(animation);
    next = 0;
    if (!gif.Frames.empty())
        PlayNext();
}

void TAnimationPreview::PlayNext()
try {
    const QColor window = palette().color(QPalette::Window);
    const TColor clear = ColorOf(window.red(), window.green(), window.blue());
    // Each round begins on a fresh ground in the window's colour, so nothing of the last frame
    // stays under the first.
    if (next == 0) {
        ground = TBitmap::Raw(gif.Width, gif.Height);
        ground.FillColor(clear);
    }
    picture = ground;
    gif.Draw(picture, 0, 0, next);
    const TGIFFrame& frame = gif.Frames[next];
    // The disposal decides what the next frame is drawn on: dmBackground clears this frame's
    // rectangle, dmPrevious leaves the ground as it was before this frame, and the rest keep what
    // now shows.
    if (frame.Disposal == dmBackground) {
        TCanvas canvas(ground);
        canvas.Brush.Color = clear;
        canvas.FillRect(frame.Image.Box().Moved(frame.Left, frame.Top));
    } else if (frame.Disposal != dmPrevious) {
        ground = picture;
    }
    next = (next + 1) % gif.Frames.size();
    // GIF delays are hundredths of a second: 3 becomes 30 ms, and 0 counts as 1. A single frame
    // needs no timer.
    if (gif.Frames.size() > 1)
        timer.start(10 * std::clamp(frame.Delay, 1, 0xFFFF));
    update();
} catch (const std::bad_alloc&) {
    Show({});
}

QRect TAnimationPreview::PictureBox() const
{
    const TSize room = Room();
    const bool fits = picture.Width() <= room.width && picture.Height() <= room.height;
    const TSize size = fits ? SizeOf(picture) : Fitted(SizeOf(picture), room);
    const TPoint place = Placed(0, size, room);
    return {contentsRect().topLeft() + QPoint(place.x, place.y), QSize(size.width, size.height)};
}

void TAnimationPreview::paintEvent(QPaintEvent* event)
{
    QFrame::paintEvent(event);
    if (picture.Empty())
        return;
    const QRect box = PictureBox();
    const QImage shown = picture.View().scaled(box.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    QPainter(this).drawImage(box, shown);
}

void TAnimationPreview::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton && rect().contains(event->pos()))
        emit Clicked();
}

QGroupBox* Framed(const QString& caption, QWidget* control)
{
    auto* group = new QGroupBox(caption, control->parentWidget());
    (new QVBoxLayout(group))->addWidget(control);
    return group;
}

void InTabOrder(std::initializer_list<QWidget*> controls)
{
    for (auto control = controls.begin(); control + 1 < controls.end(); ++control)
        QWidget::setTabOrder(control[0], control[1]);
    (*controls.begin())->setFocus();
}

QLineEdit* AddDelayRow(QWidget* parent, TRows& rows, const QString& unit)
{
    QLineEdit* const edit = NumberEdit(parent, "Edit1", "0.1");
    edit->setFixedWidth(edit->fontMetrics().horizontalAdvance("000000000"));
    rows.Add("DelayLabel", "每帧显示时间:", {edit, Text(parent, "DelayUnit", unit)});
    return edit;
}

TFrameRangeBox::TFrameRangeBox(QWidget* parent, const TAnimation& amn, bool all)
    : QGroupBox("合成范围", parent), Rows(new TRows(this)), count(amn.FrameCnt()),
      RadioButton1(Radio(this, "RadioButton1", "合成到指定范围的帧: 从第", !all)),
      SpinEdit1(Spin(this, "SpinEdit1", 1, count, amn.Selid + 1)),
      SpinEdit2(Spin(this, "SpinEdit2", 1, count, count))
{
    Rows->Add(
        {RadioButton1, SpinEdit1, Text(this, "ToLabel", "帧到第"), SpinEdit2, Text(this, "EndLabel", "帧")});
    Rows->Add({Radio(this, "RadioButton2", "合成到所有的帧", all)});
    // Editing either number picks the range button. The signals are connected after the start
    // values are set, so filling the fields does not undo a choice of all frames.
    for (TSpinEdit* edit : {SpinEdit1, SpinEdit2}) {
        edit->setEnabled(count > 1);
        connect(edit, &TSpinEdit::Changed, this, [this] { RadioButton1->setChecked(true); });
    }
}
}
