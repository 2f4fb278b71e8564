// Both real programs on a virtual X display of their own, worked with the keys as a user would. No window
// manager runs there, so the test hands the focus from window to window.

#include "codecs/gif.h"
#include "codecs/pictures.h"
#include "link/exchange.h"
#include "link/link.h"
#include "platform/settings.h"

#include <gmock/gmock.h>

#include <QDeadlineTimer>
#include <QDirIterator>
#include <QProcess>
#include <QThread>

#include <csignal>

#include <sys/prctl.h>
#include <sys/wait.h>

namespace
{
constexpr int Patience = 90'000; // milliseconds; only a failure takes that long

// Parts of the windows' captions.
const QString Editor = EditorCaptionPart, Maker = "Korvane动画制作", Invert = "^反色";

bool Soon(const std::function<bool()>& condition, int milliseconds = Patience)
{
    for (const QDeadlineTimer deadline(milliseconds); !condition(); QThread::msleep(20))
        if (deadline.hasExpired())
            return false;
    return true;
}

// A program that does not outlive the test, however that ends.
class TProgram : public QProcess
{
public:
    explicit TProgram(const QString& program, const QStringList& arguments = {})
    {
        setProcessChannelMode(ForwardedErrorChannel);
        setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGTERM); });
        start(program, arguments);
        EXPECT_TRUE(waitForStarted(Patience)) << program.toStdString() << " does not start";
    }
    ~TProgram() override
    {
        terminate();
        waitForFinished(Patience);
    }

    bool EndsCleanly() { return waitForFinished(Patience) && exitStatus() == NormalExit && exitCode() == 0; }
};

// A virtual screen for the programs. Nothing of the user's own desktop takes part.
class TScreen
{
public:
    explicit TScreen(const char* desktop = "")
    {
        const bool ready = Soon([&] { // it prints its number
            server.waitForReadyRead(20);
            return server.canReadLine();
        });
        EXPECT_TRUE(ready) << "no virtual screen";
        qputenv("DISPLAY", ':' + server.readLine().trimmed());
        qputenv("QT_QPA_PLATFORM", "xcb");
        qputenv("LC_ALL", "C.UTF-8");
        qputenv("DBUS_SESSION_BUS_ADDRESS", "disabled:");
        for (const char* name : {"QT_IM_MODULE", "QT_QPA_PLATFORMTHEME", "SESSION_MANAGER"})
            qunsetenv(name);
        qputenv("XDG_CURRENT_DESKTOP", desktop);
    }

private:
    TProgram server{"Xvfb", {"-displayfd", "1", "-noreset", "-screen", "0", "1366x768x24"}};
};

QString Xdotool(const QStringList& arguments)
{
    TProgram xdotool("xdotool", arguments);
    xdotool.waitForFinished(Patience);
    return QString::fromUtf8(xdotool.readAllStandardOutput()).trimmed();
}

// Empty when no visible window has this in its caption.
QString WindowNamed(const QString& caption)
{
    return Xdotool({"search", "--onlyvisible", "--limit", "1", "--name", caption});
}

bool IsInFront(const QString& caption)
{
    const QString window = WindowNamed(caption);
    return !window.isEmpty() && window == Xdotool({"getwindowfocus", "-f"});
}

// Waits for the window, brings it to the front and presses the key.
bool GoTo(const QString& caption, const QString& key = {})
{
    const bool there = Soon([&] {
        if (const QString window = WindowNamed(caption); !window.isEmpty())
            Xdotool({"windowfocus", window});
        return IsInFront(caption);
    });
    if (there && !key.isEmpty())
        Xdotool({"key", key});
    return there;
}

// Keys typed ahead can miss a menu, so each waits for the one before.
bool ChooseInMaker(const QString& menu, const QString& item)
{
    const auto open = [] { // a menu is a second window
        return Xdotool({"search", "--onlyvisible", "--classname", "kvatmake"}).contains('\n');
    };
    if (!GoTo(Maker, "alt+" + menu) || !Soon(open))
        return false;
    Xdotool({"key", item});
    return Soon([&] { return !open(); });
}

// Clicks at this distance from the left and the lower edge.
void ClickAt(const QString& window, int left, int bottom)
{
    const QString size = Xdotool({"getwindowgeometry", "--shell", window});
    const int height = size.section("HEIGHT=", 1).section('\n', 0, 0).toInt();
    Xdotool({"windowraise", window, "mousemove", "--window", window, QString::number(left),
             QString::number(height - bottom), "click", "1"});
}

// In the strip at the bottom.
void SelectSecondFrame()
{
    ClickAt(WindowNamed(Maker), 113, 100);
}

// A program answers once it has started and is idle.
std::optional<TLinkedWindow> Ready(const QString& caption)
{
    std::optional<TLinkedWindow> window;
    const bool ready = Soon([&] {
        window = FindLinkedWindow("TForm1", caption);
        return window && SendCustomMessage(*window, 101, 1) == MessageDone;
    });
    return ready ? window : std::nullopt;
}

// Two frames of 16 x 12 pixels, each pixel in a colour of its own.
TGIFImage Animation()
{
    TGIFImage gif{.Width = 16, .Height = 12, .Frames = {}};
    for (const int blue : {10, 200}) {
        TBitmap picture(gif.Width, gif.Height);
        for (int y = 0; y < gif.Height; ++y)
            for (int x = 0; x < gif.Width; ++x)
                picture.Pixels(y)[x] = PixelOf(ColorOf(15 * x, 20 * y, blue));
        gif.Frames.push_back(
            {.Image = ReduceColors(picture, OptimizedPalette(picture), false), .Delay = blue});
    }
    return gif;
}

std::vector<TColor> ColorsOf(const TGIFFrame& frame, TColor flipped = 0)
{
    std::vector<TColor> colors;
    for (int y = 0; y < frame.Image.Height(); ++y)
        for (int x = 0; x < frame.Image.Width(); ++x)
            colors.push_back(frame.Image.Color(x, y) ^ flipped);
    return colors;
}

// Inverts the first frame and clears the second.
void EditBothFrames(const QString& path)
{
    const QString exchange = GetTempDir() + "IMG_EDIT.bmpt";
    TProgram kvimage(ProgramPath() + "kvimage"), kvatmake(ProgramPath() + "kvatmake");
    const auto editor = Ready(Editor);
    ASSERT_TRUE(editor);
    const auto maker = Ready(Maker);
    ASSERT_TRUE(maker && WriteMailbox(*maker, path) && SendCustomMessage(*maker, 101, 2) == MessageDone);

    ASSERT_TRUE(ChooseInMaker("e", "e")); // Edit > Edit the frame in the image editor
    ASSERT_TRUE(Soon([&] { return IsInFront(Editor); }));
    ASSERT_TRUE(QFile::exists(exchange));
    ASSERT_TRUE(GoTo(Editor, "ctrl+i"));
    ASSERT_TRUE(Soon([] { return !WindowNamed(Invert).isEmpty(); }));
    // The editor takes no other frame while it is at work on this one.
    ASSERT_TRUE(GoTo(Maker));
    SelectSecondFrame();
    ASSERT_TRUE(ChooseInMaker("e", "e"));
    ASSERT_TRUE(GoTo(Invert, "Return"));
    ASSERT_TRUE(Soon([&] { return WindowNamed(Invert).isEmpty(); }));

    const auto returned = [&] { return !QFile::exists(exchange); };
    ASSERT_TRUE(GoTo(Editor) && GoTo(Maker) && Soon(returned));

    SelectSecondFrame();
    ASSERT_TRUE(ChooseInMaker("e", "e"));
    ASSERT_TRUE(Soon([&] { return IsInFront(Editor); }));
    ASSERT_TRUE(GoTo(Editor, "ctrl+a"));
    Xdotool({"key", "Delete"});
    const auto cleared = [&] { // in the copy that the editor makes for a phone
        const bool copied = SendCustomMessage(*editor, 101, 4) == MessageDone;
        const auto copy = copied ? ReadPicture(ReadMailbox(*editor)) : std::nullopt;
        return copy && copy->Bitmap.Bits() == 32 && copy->Bitmap.Pixels32(5)[5].a == 0;
    };
    ASSERT_TRUE(Soon(cleared));
    ASSERT_TRUE(GoTo(Maker) && Soon(returned));

    ASSERT_TRUE(ChooseInMaker("f", "s")); // File > Save
    ASSERT_TRUE(ChooseInMaker("f", "e")); // File > Exit
    EXPECT_TRUE(kvatmake.EndsCleanly());
    ASSERT_TRUE(GoTo(Editor, "ctrl+q")); // it would ask if it still held the frame
    EXPECT_TRUE(kvimage.EndsCleanly());
}
}

TEST(BothPrograms, FramesGoToTheEditorAndComeBackChanged)
{
    const QString path = QDir::home().filePath("动画.gif");
    const TGIFImage before = Animation();
    ASSERT_TRUE(ReplaceFile(path, WriteGif(before)));
    SetSetting("Application", "ShowQickHelp", 0);
    prctl(PR_SET_CHILD_SUBREAPER, 1); // whatever the programs leave running becomes a child of this process
    {
        const TScreen screen;
        ASSERT_NO_FATAL_FAILURE(EditBothFrames(path));
    }
    EXPECT_TRUE(Soon([] { return waitpid(-1, nullptr, WNOHANG) == -1; })) << "a process is left";
    QStringList left;
    for (QDirIterator files(GetTempDir(), QDir::Files | QDir::System, QDirIterator::Subdirectories);
         files.hasNext();)
        left << files.next();
    EXPECT_EQ(left.join(' ').toStdString(), "");

    const auto after = ReadGifFile(path);
    ASSERT_TRUE(after && after->Frames.size() == 2);
    EXPECT_EQ(ColorsOf(after->Frames[0]), ColorsOf(before.Frames[0], clWhite));
    const TGIFFrame& second = after->Frames[1];
    for (int y = 0; y < second.Image.Height(); ++y)
        for (int x = 0; x < second.Image.Width(); ++x)
            ASSERT_EQ(second.Image.Row(y)[x], second.TransparentIndex);
    EXPECT_EQ(after->Frames[0].Delay, before.Frames[0].Delay);
}

TEST(Editor, TakesEnterForOkAfterAClickOnACheckBox)
{
    const QString levels = "^色阶", picture = QDir::home().filePath("照片.png");
    ASSERT_TRUE(QImage(40, 30, QImage::Format_RGB32).save(picture));
    for (const char* desktop : {"GNOME", "XFCE", "KDE"}) {
        SCOPED_TRACE(desktop);
        const TScreen screen(desktop);
        TProgram kvimage(ProgramPath() + "kvimage", {picture});
        ASSERT_TRUE(Ready(Editor) && GoTo(Editor, "ctrl+l") && GoTo(levels));
        ClickAt(WindowNamed(levels), 20, 20); // "预览"
        Xdotool({"key", "Return"});
        EXPECT_TRUE(Soon([&] { return WindowNamed(levels).isEmpty(); }, 10'000));
    }
}

TEST(BothPrograms, SayThatTheyNeedADesktop)
{
    QProcessEnvironment bare = QProcessEnvironment::systemEnvironment();
    for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"})
        bare.remove(name);
    const auto run = [&](const QString& program, const QStringList& arguments) {
        QProcess process;
        process.setProcessEnvironment(bare);
        process.start(ProgramPath() + program, arguments);
        EXPECT_TRUE(process.waitForFinished(Patience) && process.exitStatus() == QProcess::NormalExit);
        return std::pair(process.exitCode(), process.readAllStandardError().toStdString());
    };
    const std::pair refused(1, std::string("需要在图形桌面中运行。\n"));
    EXPECT_EQ(run("kvimage", {}), refused);
    EXPECT_EQ(run("kvatmake", {}), refused);
    EXPECT_EQ(run("kvimage", {"regext"}).first, 0);
}
