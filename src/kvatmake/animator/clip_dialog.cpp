/*
 * Lets the user play a video, mark a start and an end, and turn the stretch between them into a
 * new animation document. One clip source feeds everything: timer ticks and slider moves call
 * MoveTo on it, the video box paints its current bitmap, and accept has it cut the clip. Positions
 * are milliseconds in the slider and seconds in the text fields. Playback follows an elapsed-time
 * clock, so a jump has to restart that clock through StartClock. The slider's maximum holds the
 * video length and serves as the limit for both marks.
 */
#include "animator/file_commands.h"
#include "platform/canvas.h"
#include "platform/numbers.h"
#include "platform/settings.h"
#include "platform/texts.h"
#include "raster/fitted.h"
#include "ui/dialog.h"
#include "ui/file_dialog.h"
#include "ui/long_work.h"
#include "ui/web.h"
#include "video/clip.h"

#include <QElapsedTimer>
#include <QProgressBar>

namespace kvatmake
{
namespace
{
QString SecondsText(int time)
{
    return NumberText(time / 1000.0, 1);
}

// Gives milliseconds, so "2.5" becomes 2500. The product is capped at INT_MAX before rounding,
// which keeps a huge number within an int. Text that is no number gives an empty result, and the
// callers decide what that means.
std::optional<int> TimeOf(const QString& seconds)
try {
    return Round(std::min<double>(StrictReal(seconds) * 1000, INT_MAX));
} catch (const TConvertError&) {
    return {};
}

// Shows a frame as large as it fits, on black.
class TVideoBox : public QWidget
{
public:
    // The box keeps a reference and reads the bitmap when it paints, so after the source has moved
    // a call of update() is enough.
    TVideoBox(QWidget* parent, const TClipSource& source) : QWidget(parent), source(source)
    {
        setMinimumSize(576, 324);
    }

private:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), Qt::black);
        if (source.VideoBmp.Empty())
            return;
        // The rectangle follows Shape(), so drawImage also stretches a bitmap whose own
        // proportions differ from it. A 4:3 video in a box of 576 x 324 gets 432 x 324 and starts
        // at x = 72.
        const TSize size = Fitted(source.Shape(), {width(), height()});
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawImage(
            QRect((width() - size.width) / 2, (height() - size.height) / 2, size.width, size.height),
            source.VideoBmp.View());
    }

    const TClipSource& source;
};

// Plays a video and cuts the stretch between two marks into a new animation.
class TForm81 : public TDialog
{
public:
    explicit TForm81(TForm1& main) : TDialog(&main, "截取视频片段"), main(main)
    {
        setObjectName("TForm81");
        Edit1->setReadOnly(true);
        Ok->setObjectName("Button6");
        Ok->setText("截取指定片段");
        Ok->setStyleSheet("font-weight: bold");
        // The slider counts milliseconds: a single step is 0.1 second and a page is one second.
        TB->setSingleStep(100);
        TB->setPageStep(1000);
        PB1->hide();
        // Reserves room for a long time, so that the slider beside the label does not change its
        // width while the clock runs.
        StaticText1->setMinimumWidth(fontMetrics().horizontalAdvance("000:00.000"));
        LayOut();

        Named(Pb->addAction("保存截图...", this, &TForm81::N4Click), "N4");
        // With this policy Qt builds the context menu from the widget's own actions, here the one
        // added above.
        Pb->setContextMenuPolicy(Qt::ActionsContextMenu);
        // About 30 ticks a second. A tick computes its position from the clock, so late ticks skip
        // pictures instead of slowing the video down.
        Timer1.setInterval(33);
        connect(&Timer1, &QTimer::timeout, this, &TForm81::Timer1Timer);
        connect(TB, &QSlider::valueChanged, this, &TForm81::Scrub);
        connect(SpinEdit4, &TSpinEdit::Changed, this, [this] { KeepAspect(true); });
        connect(SpinEdit5, &TSpinEdit::Changed, this, [this] { KeepAspect(false); });
    }

    // Each failed check shows its error and returns without closing, so the user can correct the
    // marks or the size and try again.
    void accept() override
    {
        const TClip clip{PointOf(*SpinEdit1),
                         PointOf(*SpinEdit2),
                         SpinEdit3->Value(),
                         {SpinEdit4->Value(), SpinEdit5->Value()}};
        // Estimates the uncompressed size at three bytes per pixel, in floating point so that
        // large settings cannot overflow an int. At 5 frames a second, 10 seconds of 320 x 180
        // make 50 frames or about 8.2 MB, far below the limit of 960 MB.
        const double frames = double(clip.Fps) * (clip.End - clip.Start) / 1000;
        // The file is looked up again because it may have been moved or deleted since it was
        // opened.
        if (!source.IsOpened() || !QFile::exists(Edit1->text()))
            return ShowError(this, "请首先选择要截取片段的视频文件。");
        if (clip.End <= clip.Start)
            return ShowError(this, "结束点不能小于开始点！");
        if (clip.End > TB->maximum())
            return ShowError(this, "开始点和结束点都不能大于原始视频长度！");
        if (frames * clip.Size.width * clip.Size.height * 3 / 1024 / 1024 > 960)
            return ShowError(this, "GIF动画只适用于简短的小动画，您的设置截取的视频片段过大过长，不适用于GIF"
                                   "，请降低视频片段长度");
        // Playback stops first, because Timer1Timer moves the same source that Cut is about to
        // read.
        Timer1.stop();
        PB1->show();
        // Lays out the dialog at once, so the progress bar has its place before the long work
        // keeps the event loop from doing it.
        layout()->activate();
        TWork work;
        work.OnProgress = [this](int max, int value) {
            PB1->setMaximum(max);
            PB1->setValue(value);
            // update() merely schedules the painting; the call after it gives the windows the
            // chance to carry it out during the cut.
            Pb->update();
            LetWindowsPaint();
        };
        // The dialog closes only when the new document was made. After an error Perform gives
        // false, and the dialog stays open with the bar hidden again.
        if (Perform(main, "正在截取视频片段...", [&] { main.NewDocument(source.Cut(clip, work)); }))
            TDialog::accept();
        PB1->reset();
        PB1->hide();
    }

private:
    TForm1& main;
    TClipSource source;
    QTimer Timer1;       // runs while the video plays
    QElapsedTimer since; // the moment when the video was at `from`
    // A video position in milliseconds; while the video plays, the current one is from +
    // since.elapsed().
    int from = 0;

    QLineEdit* const Edit1 = Edit(this, "Edit1");
    QWidget* const Pb = Named(new TVideoBox(this, source), "Pb");
    // The range is empty until a video is opened. Its maximum then doubles as the video length in
    // accept, JumpTo and PointOf.
    TTrackBar* const TB = Track(this, "TB", 0, 0, 0);
    QLabel* const StaticText1 = Text(this, "StaticText1", GetPostionString(0));
    QLineEdit* const SpinEdit1 = NumberEdit(this, "SpinEdit1", "0");
    QLineEdit* const SpinEdit2 = NumberEdit(this, "SpinEdit2", "0");
    TSpinEdit* const SpinEdit3 = Spin(this, "SpinEdit3", 1, 15, 5);
    TSpinEdit* const SpinEdit4 = Spin(this, "SpinEdit4", 1, 1920, 320);
    TSpinEdit* const SpinEdit5 = Spin(this, "SpinEdit5", 1, 1920, 180);
    QProgressBar* const PB1 = Named(new QProgressBar(this), "PB1");

    void LayOut()
    {
        const auto button = [this](const char* name, const char* caption, std::function<void()> click) {
            QPushButton* const made = Button(this, name, caption);
            connect(made, &QPushButton::clicked, this, click);
            return made;
        };
        const auto row = [this](std::initializer_list<QWidget*> left, std::initializer_list<QWidget*> right) {
            QHBoxLayout* const both = InRow(left);
            both->addStretch();
            both->addLayout(InRow(right));
            Body->addLayout(both);
        };
        const auto label = [this](const char* caption) { return new QLabel(caption, this); };
        QPushButton* const choose = button("Button1", "选择视频文件(&B)...", [this] { Button1Click(); });
        Body->addLayout(InRow({label("视频文件:"), Edit1, choose}));
        Body->addWidget(Pb, 1);
        Body->addLayout(InRow({TB, StaticText1}));
        row({button("Button2", "播放", [this] { Play(); }),
             button("Button3", "暂停", [this] { Timer1.stop(); })},
            {button("Button4", "设为开始", [this] { SpinEdit1->setText(SecondsText(TB->value())); }),
             button("Button5", "设为结束", [this] { SpinEdit2->setText(SecondsText(TB->value())); })});
        row({button("SpeedButton1", "开始点:", [this] { JumpTo(*SpinEdit1); }), SpinEdit1, label("秒")},
            {button("SpeedButton2", "结束点:", [this] { JumpTo(*SpinEdit2); }), SpinEdit2, label("秒")});
        row({label("每秒:"), SpinEdit3, label("帧")},
            {label("画面宽度:"), SpinEdit4, label("高度:"), SpinEdit5, label("像素")});
        // The large stretch factor lets the progress bar take the free width beside the buttons.
        Buttons->insertWidget(0, PB1, 100);
        SpinEdit1->setFixedWidth(80);
        SpinEdit2->setFixedWidth(80);
        choose->setFocus();
    }

    void Button1Click()
    {
        const QString path = ChooseFile(this, "打开",
                                        {{"所有支持的格式",
                                          {"avi", "mpg", "mpeg", "mp4", "mov", "wmv", "3gp", "flv", "f4v",
                                           "mkv", "rm", "rmvb", "m2t", "vob", "m2ts", "mts"}}});
        if (path.isEmpty())
            return;
        // Stops the ticks before the source they read is replaced.
        Timer1.stop();
        Edit1->setText(path);
        const bool opened = source.Open(path);
        // The slider goes to 0 before its maximum changes. Otherwise a shorter video would make Qt
        // clamp the old value and emit valueChanged, which would run Scrub in the middle of the
        // opening.
        ShowPosition(0);
        TB->setMaximum(opened ? source.Video().TimeLength : 0);
        Pb->update();
        if (!opened)
            return ShowError(this, "不支持的视频文件，无法截取片段！");
        // With the focus on the slider, KeepAspect ignores the two SetValue calls below; they set
        // both sides themselves.
        TB->setFocus();
        SpinEdit2->setText("10");
        // The side that was stored as the width gets 320 pixels.
        const bool turned = std::abs(source.Video().Rotate) == 90;
        (turned ? SpinEdit5 : SpinEdit4)->SetValue(320);
        (turned ? SpinEdit4 : SpinEdit5)->SetValue(OtherSide(320, !turned));
    }

    // iswidth tells which side is given. For a shape of 1920 x 1080, a width of 320 gives a height
    // of 180; for 1080 x 1920, a height of 320 gives a width of 180.
    int OtherSide(int side, bool iswidth) const
    {
        const auto [width, height] = source.Shape();
        return Round(iswidth ? double(side) * height / width : double(side) * width / height);
    }

    // Only the box with the focus drives the other one. Without that test, setting the second box
    // would call this again for the opposite side, and the rounding could alter the number being
    // typed. An empty box is skipped, so clearing it to type a new number leaves the other side
    // alone.
    void KeepAspect(bool bywidth)
    {
        const TSpinEdit* const typed = bywidth ? SpinEdit4 : SpinEdit5;
        if (source.IsOpened() && focusWidget() == typed && !typed->Empty())
            (bywidth ? SpinEdit5 : SpinEdit4)->SetValue(OtherSide(typed->Value(), bywidth));
    }

    void ShowPosition(int time)
    {
        // Blocks valueChanged, which would otherwise call Scrub and restart the clock on each
        // tick. The label reads the value back from the slider, so it shows the position after
        // clamping to the range.
        const QSignalBlocker quiet(TB);
        TB->setValue(time);
        StaticText1->setText(GetPostionString(TB->value()));
    }

    void StartClock(int time)
    {
        from = time;
        since.start();
    }

    // Continues from the slider, so playing after a pause resumes at the same place.
    void Play()
    {
        StartClock(TB->value() > 1 ? TB->value() : 0);
        Timer1.start();
    }

    void Timer1Timer()
    {
        // With from at 9000 and 500 ms elapsed, the position is 9500.
        const int time = from + int(since.elapsed());
        if (!source.MoveTo(time))
            return;
        Pb->update();
        // While the user drags the handle it is left where the mouse holds it.
        if (!TB->isSliderDown())
            ShowPosition(time);
        // Past the end the clock restarts at 0, so the video plays in a loop until it is paused.
        if (time >= TB->maximum())
            StartClock(0);
    }

    void Scrub(int time)
    {
        ShowPosition(time);
        StartClock(time);
        // During playback the next tick fetches the picture from the restarted clock; when paused,
        // nobody else would, so it is done here.
        if (!Timer1.isActive() && source.MoveTo(time))
            Pb->update();
    }

    void JumpTo(QLineEdit& point)
    {
        const auto time = TimeOf(point.text());
        if (!time || !source.IsOpened())
            return;
        // A time past the end is replaced in the field too, so that the text agrees with the place
        // shown. With a length of 8000 ms, an entry of 10 seconds jumps to 8000.
        if (*time > TB->maximum())
            point.setText(SecondsText(TB->maximum()));
        Scrub(std::min(*time, TB->maximum()));
    }

    // A mark at the very end may have been rounded up; it still means the end.
    int PointOf(const QLineEdit& point) const
    {
        // Text that is no number counts as 0. If a length of 12370 ms was written as 12.4 seconds,
        // it reads back as 12400, and the minimum below returns it to 12370 so that accept does
        // not refuse it.
        const int time = TimeOf(point.text()).value_or(0);
        return point.text() == SecondsText(TB->maximum()) ? std::min(time, TB->maximum()) : time;
    }

    void N4Click()
    {
        if (!source.IsOpened())
            return;
        const QFileInfo file(Edit1->text());
        const TSize shape = source.Shape();
        TBitmap picture =
            TBitmap::Raw(shape.width, shape.height); // the video plays on behind the file dialog
        // Scales the stored bitmap to the displayed shape, so the saved picture has the
        // proportions seen in the box.
        StretchHalfTone(picture, picture.Box(), source.VideoBmp, source.VideoBmp.Box());
        // Proposes a name in the video's own folder, made of its base name and the current second,
        // so shots from different places get different names.
        SaveBitmapAs(main, picture,
                     file.dir().filePath(file.completeBaseName()) + "第" + SecondsText(TB->value()) +
                         "秒截图.bmp");
    }
};

// Tool bar > Cut an animation from a video
void ToolButton30Click(TForm1& main)
{
    // Either condition is enough: the video module is present, or the file named in the setting
    // exists. Otherwise the user is offered the download page.
    if (HasVideoModule() ||
        QFile::exists(ReadSetting(TRoot::User, "Software\\Korvane电子相册制作", "Path").value_or(""))) {
        TForm81 dialog(main);
        ShowDialog(dialog);
    } else if (Confirms(&main,
                        "该功能需要安装《Korvane电子相册制作》才可以使用，未找到《Korvane电子相册制作》，"
                        "现在是否要下载安装《Korvane电子相册制作》？")) {
        OpenWebPage(&main, "/kvalbum/");
    }
}

// Registered without OnDocument, because cutting a video makes a new document and needs none to be
// open.
const TCommands commands{{"ToolButton30Click", ToolButton30Click}};
}
}
