/*
 * Records a rectangle of the primary screen into a new animation. ToolButton26Click minimizes the
 * main window, takes a still picture of the screen and opens a full-screen dialog on it, where the
 * user drags the rectangle and chooses the settings. Start then makes the document, and Timer2
 * drives Tick, which counts down, checks for the end and takes the captures that AddCapture turns
 * into frames and display times. Timer1 runs from the opening of the dialog, to blink the outline
 * and watch the memory. The dialog's document pointer tells the two phases apart: it is null until
 * recording starts.
 */
#include "animator/screen_recorder.h"

#include "animator/commands.h"
#include "model/document.h"
#include "platform/memory.h"
#include "platform/numbers.h"
#include "ui/application.h"
#include "ui/dialog.h"
#include "ui/rows.h"
#include "ui/screen_capture.h"

#include <QElapsedTimer>
#include <QPainterPath>
#include <QScreen>

#include <cstring>

namespace kvatmake
{
// Compares the rows byte by byte. Size and row length are taken from the first bitmap alone, so
// both must have the same size and format.
static bool IsSameBmp(const TBitmap& a, const TBitmap& b)
{
    for (int y = 0; y < a.Height(); ++y)
        if (std::memcmp(a.Row(y), b.Row(y), a.RowBytes()) != 0)
            return false;
    return true;
}

// The elapsed milliseconds belong to the last frame, which was on the screen until this capture.
// They are stored in hundredths of a second. If A is the last frame with time 0 and A, then B
// arrive at intervals of 200 ms, A grows to 20 and then 40, and B is added with 0. B gets its own
// time from the next capture.
void AddCapture(TForm2& document, TBitmap capture, int elapsed)
{
    std::vector<TAmnrcd>& frames = document.Amn.Frames;
    const int time = Round(elapsed / 10.0);
    // A frame that would exceed the longest display time is continued by a second one with the
    // same picture, which counts from 0.
    if (frames.back().nStop + time > MostStop) {
        AddNewFrame(document, *frames.back().nBmp);
        frames.back().nStop = 0;
    }
    frames.back().nStop += time;
    if (!IsSameBmp(*frames.back().nBmp, capture)) {
        AddNewFrame(document, std::move(capture));
        frames.back().nStop = 0;
    }
}

constexpr QSize StopButton(96, 30), SmallStopButton(16, 16);

// Tries below, above, right and left of the outline, first with the large button and then with the
// small one. On a screen of 1920×1080, an outline at 100,100 of 640×480 ends at 739,579, so the
// large button goes below it at 643,587.
QRect StopButtonOf(const QRect& outline, const QRect& screen)
{
    constexpr int Gap = 8;
    for (const QSize size : {StopButton, SmallStopButton}) {
        const int x = std::max(0, outline.right() - size.width()),
                  y = std::max(0, outline.bottom() - size.height() - Gap);
        for (const QPoint place :
             {QPoint(x, outline.bottom() + Gap), QPoint(x, outline.top() - Gap - size.height()),
              QPoint(outline.right() + Gap, y), QPoint(outline.left() - Gap - size.width(), y)})
            if (screen.contains(QRect(place, size)))
                return {place, size};
    }
    // Reached when the outline leaves no room on any side. The button then lies in the lower right
    // corner of the screen, at 1815,1041 on one of 1920×1080, and may be part of what is recorded.
    return {screen.bottomRight() - QPoint(StopButton.width() + Gap, StopButton.height() + Gap), StopButton};
}

namespace
{
// The limit is 300 × 2^20, or 314,572,800 bytes. Watch asks twice a second.
bool MemoryIsLow()
{
    constexpr std::size_t LeastBytes = 300 << 20;
    return FreeMemory() < LeastBytes;
}

// The settings of a recording, on a panel that is dragged by its title strip.
class TRecordPanel : public QFrame
{
public:
    explicit TRecordPanel(QWidget* parent) : QFrame(parent)
    {
        setObjectName("Panel1");
        setFrameShape(StyledPanel);
        setAutoFillBackground(true);
        // Without a cursor of its own, the panel would inherit the cross or the move cursor of the
        // window around it.
        setCursor(Qt::ArrowCursor);
        // Gives F6 to F12 at indexes 0 to 6 and the same keys with Ctrl at 7 to 13. StopKeyIsDown
        // calculates with this order.
        for (const char* modifier : {"", "Ctrl+"})
            for (int key = 6; key <= 12; ++key)
                ComboBox1->addItem(modifier + QString("F%1").arg(key));
        ComboBox1->setCurrentText("F9");
        strip->setStyleSheet(
            "background: palette(highlight); color: palette(highlighted-text); padding: 4px");
        strip->setCursor(Qt::SizeAllCursor);
        auto* const column = new QVBoxLayout(this);
        column->addWidget(strip);
        auto* const rows = new TRows(this, column);
        rows->Add({new QLabel("录制区域大小(像素)：宽度:"), SpinEdit1, new QLabel("高度:"), SpinEdit2});
        rows->Add({new QLabel("每秒录制"), SpinEdit3, new QLabel("帧    "), CheckBox3});
        rows->Add({CheckBox1, SpinEdit4, new QLabel("秒后停止录制    "), CheckBox4, ComboBox1,
                   new QLabel("停止录制")});
        rows->Add({Text(this, "Label5", "提示:GIF适用于短小的动画，不建议录制过大过长。")});
        QHBoxLayout* const buttons = InRow({CheckBox2, Button1, Button2});
        buttons->insertStretch(0);
        column->addLayout(buttons);
        // Changing the seconds or choosing a key also ticks the box that puts the setting into
        // force.
        connect(SpinEdit4, &TSpinEdit::Changed, CheckBox1, [this] { CheckBox1->setChecked(true); });
        connect(ComboBox1, &QComboBox::activated, CheckBox4, [this] { CheckBox4->setChecked(true); });
        Button1->setDefault(true);
        // StandBeside needs the final size before the panel has ever been shown.
        adjustSize();
    }

    bool StopKeyIsDown() const
    {
        const int chosen = ComboBox1->currentIndex();
        // Ctrl+F9 has index 10: 10 % 7 is 3, which gives F9, and since 10 is not below 7, Ctrl
        // must be down too. For a plain key Ctrl is not looked at.
        return CheckBox4->isChecked() && IsKeyDown(Qt::Key(Qt::Key_F6 + chosen % 7)) &&
               (chosen < 7 || IsKeyDown(Qt::Key_Control));
    }

    // Below the box, above, right or left of it, or else inside it.
    void StandBeside(const QRect& box)
    {
        constexpr int Gap = 8;
        const QRect room = parentWidget()->rect();
        // Centres the panel on the box but keeps it within the window. If the panel is larger than
        // the window, its left or top edge stays visible.
        const int x = std::max(0, std::min(box.center().x() - width() / 2, room.width() - width())),
                  y = std::max(0, std::min(box.center().y() - height() / 2, room.height() - height()));
        for (const QPoint place : {QPoint(x, box.bottom() + Gap), QPoint(x, box.top() - Gap - height()),
                                   QPoint(box.right() + Gap, y), QPoint(box.left() - Gap - width(), y)})
            if (room.contains(QRect(place, size())))
                return move(place);
        // No side has room, so the panel covers the lower part of the box.
        move(x, std::max(0, box.bottom() - Gap - height()));
    }

    // These initializers run before the constructor's body, which can therefore lay out finished
    // controls. Width and height are in pixels of the screen.
    TSpinEdit* const SpinEdit1 = Spin(this, "SpinEdit1", 1, 3840, 320);
    TSpinEdit* const SpinEdit2 = Spin(this, "SpinEdit2", 1, 3840, 180);
    TSpinEdit* const SpinEdit3 = Spin(this, "SpinEdit3", 1, 30, 5);
    QCheckBox* const CheckBox3 = Check(this, "CheckBox3", "录制鼠标", true);
    QCheckBox* const CheckBox1 = Check(this, "CheckBox1", "录制");
    TSpinEdit* const SpinEdit4 = Spin(this, "SpinEdit4", 1, 1000, 10);
    QCheckBox* const CheckBox4 = Check(this, "CheckBox4", "按");
    QComboBox* const ComboBox1 = List(this, "ComboBox1", {});
    QCheckBox* const CheckBox2 = Check(this, "CheckBox2", "3秒之后", true);
    QPushButton* const Button1 = Button(this, "Button1", "开始录制(&B)");
    QPushButton* const Button2 = Button(this, "Button2", "退出，取消(&C)");

private:
    // The event stays accepted, because the base class is not called. Otherwise a press on the
    // panel would pass to the window below and start a new rectangle.
    void mousePressEvent(QMouseEvent* event) override
    {
        grab = strip->geometry().contains(event->pos()) ? std::optional(event->pos()) : std::nullopt;
    }
    void mouseMoveEvent(QMouseEvent* event) override
    {
        // The position is relative to the panel, which moves along, so the difference from the
        // grabbed point is just the step still missing.
        if (grab)
            move(pos() + event->pos() - *grab);
    }
    void mouseReleaseEvent(QMouseEvent*) override { grab.reset(); }

    QLabel* const strip = new QLabel(" 拖动此长条可以移动设置窗口位置", this);
    std::optional<QPoint> grab;
};

// Covers the screen. The user drags a rectangle over its frozen picture; then all but the outline and its
// handles is cut out of the window, and the rectangle is recorded.
class TScrCapFrm : public QDialog
{
public:
    TScrCapFrm(TForm1& main, const TRect& screen, TBitmap frozen)
        : QDialog(nullptr, Qt::Window | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint), main(main),
          origin(screen.left, screen.top), tmpbmp(std::move(frozen))
    {
        setObjectName("TScrCapFrm");
        setWindowTitle("录制屏幕动画");
        setCursor(Qt::CrossCursor);
        // Without tracking, moves would arrive only while a button is down, and the cursor and the
        // hint could not follow the pointer.
        setMouseTracking(true);
        setGeometry(QGuiApplication::primaryScreen()->geometry());
        setWindowState(Qt::WindowFullScreen);
        panel->hide();
        for (TSpinEdit* const side : {panel->SpinEdit1, panel->SpinEdit2})
            connect(side, &TSpinEdit::Changed, this, [this, side] {
                // Only the user's own input counts. When mouseReleaseEvent fills in both fields,
                // the first change would otherwise resize the area with the old value of the
                // second.
                if (side->hasFocus() && !side->Empty())
                    SetArea({area.topLeft(), QSize(panel->SpinEdit1->Value(), panel->SpinEdit2->Value())});
            });
        connect(panel->Button1, &QPushButton::clicked, this, &TScrCapFrm::Start);
        connect(panel->Button2, &QPushButton::clicked, this, &QDialog::reject);
        connect(&Timer1, &QTimer::timeout, this, &TScrCapFrm::Watch);
        connect(&Timer2, &QTimer::timeout, this, &TScrCapFrm::Tick);
        // No further capture may be added once the dialog has ended.
        connect(this, &QDialog::finished, &Timer2, &QTimer::stop);
        Timer2.setTimerType(Qt::PreciseTimer);
        Timer1.start(500);
    }

private:
    static constexpr int PenWidth = 2;

    // ---- What is shown, in the window's units

    QRect Inside() const
    {
        // Converts pixels to the window's units and rounds outwards, so that the outline does not
        // cover recorded pixels. At a ratio of 2, pixels 101 to 301 become 50.5 to 150.5 and then
        // 50 to 151.
        return QRectF(QPointF(area.topLeft()) / devicePixelRatio(), QSizeF(area.size()) / devicePixelRatio())
            .toAlignedRect();
    }
    // The outline is a ring of PenWidth around the area and so stays out of the captures. The
    // handle sits outside its upper left corner.
    QRect Shape1() const { return Inside() + QMargins(PenWidth, PenWidth, PenWidth, PenWidth); }
    QRegion Outline() const { return QRegion(Shape1()) - Inside(); }
    QRect Shape11() const { return {Shape1().topLeft() - QPoint(16, 16), QSize(16, 16)}; }

    // Worked out anew at each call, so the button follows when the outline is moved.
    QRect Image1() const { return StopButtonOf(Shape1(), rect()); }

    QPainterPath Digit() const
    {
        QFont large = font();
        large.setPixelSize(133);
        large.setBold(true);
        QPainterPath path;
        // A countdown of 0 gives an empty path, which adds nothing to the mask.
        path.addText(0, 0, large, countdown ? QString::number(countdown) : QString());
        return path.translated(Inside().center() - path.boundingRect().center());
    }

    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        if (document)
            painter.fillRect(rect(), Qt::red); // the digit is cut out of it
        else
            painter.drawImage(rect(), tmpbmp.View());
        if (area.isEmpty())
            return PaintPrompt(painter);
        // Blinking stops while the mouse is down, so the outline stays red during a drag.
        for (const QRect& side : Outline())
            painter.fillRect(side, blink && !press ? Qt::yellow : Qt::red);
        painter.fillRect(Shape11(), Qt::red);
        painter.fillRect(Shape11().adjusted(1, 1, -1, -1), Qt::yellow);
        if (document) {
            // On a picture of the whole screen, each blink would make a frame.
            const bool blinks = blink && !Inside().intersects(Image1());
            painter.fillRect(Image1(), QColor(blinks ? 0xC62828 : 0xE53935));
            painter.setPen(Qt::white);
            // The small button has room for the square only.
            painter.drawText(Image1(), Qt::AlignCenter, Image1().size() == StopButton ? "■ 结束录制" : "■");
        }
    }

    void PaintPrompt(QPainter& painter) const
    {
        const QString Label8 = "请点击并拖动鼠标选择要录制的屏幕区域";
        QFont large = font();
        large.setPixelSize(24);
        large.setBold(true);
        painter.setFont(large);
        painter.fillRect(painter.boundingRect(rect(), Qt::AlignCenter, Label8).adjusted(-18, -10, 18, 10),
                         QColor(255, 255, 255, 230));
        painter.setPen(blink ? Qt::red : Qt::blue);
        painter.drawText(rect(), Qt::AlignCenter, Label8);
    }

    void Show()
    {
        // From the start of the recording only these parts of the window exist, so the programs
        // beneath can be seen, used and captured. The mask must be set again whenever the outline
        // moves or the digit changes, which is why both go through Show.
        if (document)
            setMask(Outline() + Shape11() + Image1() + QRegion(Digit().toFillPolygon().toPolygon()));
        update();
    }

    // ---- The rectangle

    // Sets the rectangle and keeps it on the screen.
    void SetArea(const QRect& wanted)
    {
        // The size is limited first, so the upper bounds for the position cannot be negative. On a
        // screen 1920 wide, a width of 320 wanted at 1800 ends up at 1600.
        const QSize screen(tmpbmp.Width(), tmpbmp.Height()),
            size = wanted.size().expandedTo({1, 1}).boundedTo(screen);
        area = {Clamp(wanted.x(), 0, screen.width() - size.width()),
                Clamp(wanted.y(), 0, screen.height() - size.height()), size.width(), size.height()};
        Show();
    }

    QPoint PixelAt(const QMouseEvent& event) const
    {
        return (event.position() * devicePixelRatio()).toPoint();
    }
    // Takes a point in the window's units, not the pixels in which area and press are kept.
    bool Grips(QPoint at) const
    {
        return !area.isEmpty() && (Shape1().contains(at) || Shape11().contains(at));
    }

    void mousePressEvent(QMouseEvent* event) override
    {
        if (document && Image1().contains(event->pos()))
            return accept();
        press = PixelAt(*event);
        // A filled rectangle makes the drag a move, an empty one starts a new outline. Once
        // recording has begun a drag can only move, because the frames have their size.
        moved = document || Grips(event->pos()) ? area : QRect();
        panel->hide();
    }

    void mouseMoveEvent(QMouseEvent* event) override
    {
        const QPoint at = PixelAt(*event);
        if (!press) {
            const bool stops = document && Image1().contains(event->pos()), grips = Grips(event->pos());
            setCursor(stops ? Qt::PointingHandCursor : grips ? Qt::SizeAllCursor : Qt::CrossCursor);
            setToolTip(stops   ? "点击此处结束录制"
                       : grips ? "拖动此处可以拖动录制区域"
                               : "点击并拖动鼠标选择录制区域");
        } else if (!moved.isEmpty()) {
            // Goes from the area at the press, not from the last step, so pushing against the edge
            // of the screen does not shift the grip.
            SetArea(moved.translated(at - *press));
        } else { // the outline runs from the press to just before the pointer
            // A press at 100,100 with the pointer at 300,250 gives the end 298,248, and an area at
            // 102,102 of 196×146. With its outline that covers 100 to 299 across, so the pointer
            // stays just outside. Very short drags give a size below 1, which SetArea raises.
            const QPoint end = at - QPoint(PenWidth, PenWidth);
            SetArea({std::min(press->x(), end.x()) + PenWidth, std::min(press->y(), end.y()) + PenWidth,
                     std::abs(end.x() - press->x()) - PenWidth, std::abs(end.y() - press->y()) - PenWidth});
        }
    }

    void mouseReleaseEvent(QMouseEvent*) override
    {
        // While recording, a release only ends the move, and the panel stays hidden.
        if (!press || document)
            return press.reset();
        // Applies only while nothing has been chosen. A later click beside the outline keeps the
        // existing rectangle.
        if (area.isEmpty()) // a mere click takes the proposed size
            SetArea({*press, QSize(panel->SpinEdit1->Value(), panel->SpinEdit2->Value())});
        press.reset();
        panel->SpinEdit1->SetValue(area.width());
        panel->SpinEdit2->SetValue(area.height());
        panel->StandBeside(Shape1());
        panel->show();
        // Enter now starts the recording, and the number fields are left without the focus that
        // would let them resize the area.
        panel->Button1->setFocus();
    }

    // ---- The recording

    void Start()
    {
        // The document opens with a blank picture of the right size, since an animation needs a
        // frame. The first capture replaces it.
        document = &NewDocFromBmp(main, TBitmap(area.width(), area.height()));
        panel->hide();
        panel->setEnabled(false); // a hidden button still takes Enter, which would start again
        startTM = panel->CheckBox2->isChecked() ? 3000 : 0;
        clock.start();
        Show();
        // Ticks come far more often than captures, so that a short press of the stop key is
        // noticed and up to 30 frames a second can be kept.
        Timer2.start(16);
    }

    // With a start at 3000 ms, the digit is 3 at 0 ms, 2 at 1500 ms and 0 at 2950 ms, when less
    // than 100 ms remain. The window is redrawn only when the digit changes.
    void Tick()
    {
        // Without a chosen limit, the recording ends after 6,000,000 ms, which is 100 minutes.
        const qint64 now = clock.elapsed(), MaxRecTime = panel->CheckBox1->isChecked()
                                                             ? panel->SpinEdit4->Value() * 1000
                                                             : 6'000'000;
        // The digit leaves the screen before the first capture.
        if (const int digit = startTM - now < 100 ? 0 : std::min(3, int(startTM - now) / 1000 + 1);
            digit != std::exchange(countdown, digit))
            Show();
        if (now < startTM)
            return;
        // The limit counts from the end of the countdown.
        if (now - startTM > MaxRecTime || panel->StopKeyIsDown())
            return accept();
        // At 5 frames a second, a capture is due once more than 200 ms have passed. Ticks do not
        // hit that moment exactly, so the time really elapsed is passed on and the animation keeps
        // the pace of the screen. A failed capture ends the recording.
        if (now - LastCapTime > 1000.0 / panel->SpinEdit3->Value() &&
            !Attempt([&] { return Capture(int(now - std::exchange(LastCapTime, now))); }))
            StopWith("意外错误，请重试。", QMessageBox::Critical);
    }

    bool Capture(int elapsed)
    {
        // The area is relative to the screen, while captures and the mouse cursor need positions
        // on the desktop.
        const QRect box = area.translated(origin);
        TBitmap capture = CaptureScreen({box.x(), box.y(), box.x() + box.width(), box.y() + box.height()});
        if (capture.Empty())
            return false;
        if (panel->CheckBox3->isChecked())
            DrawMouseCursor(capture, box.x(), box.y());
        if (std::exchange(FirstFrameIsUpdate, true)) {
            AddCapture(*document, std::move(capture), elapsed);
        } else {
            // The first capture replaces the blank frame and drops its elapsed time, which would
            // include the countdown. Its display time starts at 0 and grows with the next
            // captures.
            document->Amn.Frames.back().nStop = 0;
            updateFrameBmp(*document, -2, std::move(capture));
        }
        return true;
    }

    void Watch()
    {
        blink = !blink;
        update();
        if (MemoryIsLow())
            StopWith("剩余可用内存过低，停止屏幕录制。", QMessageBox::Warning);
    }

    void StopWith(const QString& text, QMessageBox::Icon icon)
    {
        // Both timers stop before the message, whose event loop would otherwise go on delivering
        // ticks and could open a second message.
        Timer1.stop();
        Timer2.stop();
        ShowMessage(this, text, icon);
        // The frames recorded so far stay in the document.
        accept();
    }

    TForm1& main;
    const QPoint origin; // of the screen on the desktop
    // Its size is also the size of the screen in pixels, to which SetArea keeps the rectangle.
    const TBitmap tmpbmp;
    TRecordPanel* const panel = new TRecordPanel(this);
    QRect area;                  // what is recorded, in pixels of the screen; empty until it is chosen
    std::optional<QPoint> press; // while the mouse is down
    QRect moved;                 // the area at a press that moves it
    bool blink = false;

    TForm2* document = nullptr; // from the start of the recording on
    QElapsedTimer clock;
    qint64 startTM = 0, LastCapTime = 0; // milliseconds by the clock
    int countdown = 0;
    bool FirstFrameIsUpdate = false;
    QTimer Timer1, Timer2;
};

// Tool bar > Record the screen
void ToolButton26Click(TForm1& main)
{
    if (!CanCaptureScreen())
        return ShowError(&main, "录制屏幕需要 X11 会话，请在登录时选择 Xorg。");
    const Qt::WindowStates before = main.windowState(); // the system may forget it
    main.showMinimized();
    QEventLoop leaving; // the window takes a moment to leave the screen
    QTimer::singleShot(1000, &leaving, &QEventLoop::quit);
    // User input is held back during this second, so no command can start while the window is
    // leaving.
    leaving.exec(QEventLoop::ExcludeUserInputEvents);
    const TRect screen = PrimaryScreenRect();
    TBitmap frozen = CaptureScreen(screen);
    const bool captured = !frozen.Empty();
    if (captured) {
        TScrCapFrm recorder(main, screen, std::move(frozen));
        // The result is not needed: the document was opened by Start, and the main window comes
        // back in the same way after a recording or a cancel.
        ShowDialog(recorder);
    }
    main.setWindowState(before);
    ComeToFront(main);
    // The strip, the panel and the status bar must catch up with the frames that were added during
    // the recording.
    main.ShowDocument();
    if (!captured)
        ShowError(&main, "意外错误，请重试。");
}

const TCommands commands{{"ToolButton26Click", ToolButton26Click}};
}
}
