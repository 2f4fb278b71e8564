// Captures of the screen and its windows, which become documents.

#include "filecmd/documents.h"
#include "platform/settings.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/requests.h"
#include "ui/application.h"
#include "ui/dialog.h"
#include "ui/screen_capture.h"

#include <QTimer>

namespace kvimage
{
namespace
{
// Opens the picture as soon as the editor is free. It may be busy with the very dialog that was captured.
void OpenWhenFree(TForm1& main, const std::shared_ptr<TBitmap>& picture)
{
    if (IsEditorBusy())
        QTimer::singleShot(200, &main, [&main, picture] { OpenWhenFree(main, picture); });
    else
        qzLoadBitmap(main, *picture);
}

// When and how often to capture. After OK it waits unseen for the key or the delay.
class TForm30 : public TDialog
{
public:
    TForm30(TForm1& main, bool window)
        : TDialog(&main, window ? "捕获窗口" : "屏幕捕获"), main(main), window(window)
    {
        setObjectName("TForm30");
        setAttribute(Qt::WA_DeleteOnClose);
        setWindowFlag(Qt::WindowStaysOnTopHint);
        QStringList keys;
        for (int i = 1; i <= 12; ++i)
            keys << QString("F%1").arg(i);
        Rb1 = Radio(this, "Rb1", "按下按键:", true);
        Cb1 = List(this, "Cb1", keys, 10);
        QRadioButton* const delay = Radio(this, "Rb2", "延迟:");
        SpinEdit1 = Spin(this, "SpinEdit1", 1, 6000, 5);
        SpinEdit2 = Spin(this, "SpinEdit2", 1, 50, 1);
        Ck1 = Check(this, "Ck1", "捕获光标");
        Ck2 = Check(this, "Ck2",
                    window ? "进入窗口捕获状态后隐藏《Korvane图像处理系统》窗口"
                           : "进入屏幕捕获状态后隐藏《Korvane图像处理系统》窗口",
                    Setting("Application", "GetScreenHideForm", 0) != 0);

        auto* grid = new QGridLayout;
        const auto AddRow = [&](int row, QWidget* before, QWidget* control, QLabel* after) {
            grid->addWidget(before, row, 0);
            grid->addWidget(control, row, 1);
            grid->addWidget(after, row, 2);
        };
        AddRow(0, Rb1, Cb1, Text(this, "Label1", window ? "后捕获鼠标指针处的窗口" : "后捕获屏幕"));
        AddRow(1, delay, SpinEdit1,
               Text(this, "Label2", window ? "秒后捕获鼠标指针处的窗口" : "秒后捕获屏幕"));
        AddRow(2, Text(this, "Label3", "连续捕获"), SpinEdit2,
               Text(this, "Label4", window ? "幅图像后退出窗口捕获状态" : "幅图像后退出屏幕捕获状态"));
        grid->setColumnStretch(2, 1);
        Body->addLayout(grid);
        Body->addWidget(Ck1);
        Body->addWidget(Ck2);
        Body->addSpacing(6);
        Body->addWidget(Text(this, "Label5", "如果您要捕获正在播放中的影片图像，请首先选中菜单命令:"));
        Body->addWidget(Text(this, "Label6",
                             window ? "文件——屏幕及影片捕获——捕获窗口时允许捕获影片"
                                    : "文件——屏幕及影片捕获——捕获屏幕时允许捕获影片"));

        connect(Ck2, &QCheckBox::toggled,
                [](bool on) { SetSetting("Application", "GetScreenHideForm", on); });
        connect(&timer, &QTimer::timeout, this, &TForm30::Tick);
    }

    void accept() override
    {
        constexpr int PollMs = 10; // a short tap must not fall between two polls
        hide();
        before = main.windowState();
        if (Ck2->isChecked())
            main.showMinimized();
        timer.setTimerType(Qt::PreciseTimer);
        timer.start(Rb1->isChecked() ? PollMs : SpinEdit1->Value() * 1000);
    }

private:
    void Tick()
    {
        if (Rb1->isChecked()) {
            const bool before = std::exchange(dn, IsKeyDown(Qt::Key(Qt::Key_F1 + Cb1->currentIndex())));
            if (before || !dn)
                return;
        }
        const TRect area = window ? WindowUnderPointer() : PrimaryScreenRect();
        const auto picture = std::make_shared<TBitmap>(CaptureScreen(area));
        if (Ck1->isChecked())
            DrawMouseCursor(*picture, area.left, area.top);
        if (picture->Empty() || ++CurCnt >= SpinEdit2->Value()) {
            timer.stop();
            if (Ck2->isChecked()) {
                main.setWindowState(before);
                ComeToFront(main);
            }
            deleteLater();
        }
        if (picture->Empty())
            ShowError(&main, "屏幕捕获失败！");
        else
            OpenWhenFree(main, picture);
    }

    TForm1& main;
    Qt::WindowStates before; // of the main window; the system may forget it
    const bool window;       // the one under the pointer, else the whole screen
    QRadioButton* Rb1;
    QComboBox* Cb1;
    TSpinEdit *SpinEdit1, *SpinEdit2;
    QCheckBox *Ck1, *Ck2;
    QTimer timer;
    bool dn = false; // the key is held
    int CurCnt = 0;
};

// File > Capture > Whole screen, Window
template <bool Window> void Capture(TForm1& main)
{
    if (!MayCaptureScreen(&main))
        return;
    delete main.findChild<QDialog*>("TForm30"); // one that still waits would capture too
    (new TForm30(main, Window))->show();
}

// File > Capture > Allow movies. Only a message: video players use no overlay here, so that every capture
// contains their picture.
void N319Click(TForm1& main)
{
    if (CommandSender()->isChecked())
        ShowMessage(
            &main,
            "恭喜！您现在再使用“捕获全屏幕”或“捕获窗口”的功能时就可以连同正在播放的影片图像一起捕获了。");
}

const TCommands commands{
    {"N140Click", Capture<false>}, {"N141Click", Capture<true>}, {"N319Click", N319Click}};
}
}
