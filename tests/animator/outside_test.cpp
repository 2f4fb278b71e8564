/*
 * Drives the animator's main window through its click handlers, along with functions of the screen
 * recorder. It covers the HTML preview page, the merging of captures and the place of the stop
 * button. The preview is read back from the file that the program opens on the desktop.
 */
#include "animator/animator_test.h"
#include "animator/file_commands.h"
#include "animator/screen_recorder.h"
#include "platform/texts.h"
#include "support/desktop.h"

using namespace kvatmake;
using testing::HasSubstr;

TEST_F(AnimatorTest, ThePreviewPageNamesAnyFileSafely)
{
    TDesktop desktop;
    const auto page = [&] {
        Click("V3Click");
        QFile file(QUrl(desktop.Opened.last()).toLocalFile());
        return file.open(QIODevice::ReadOnly) ? FromAnsi(file.readAll()).toStdString() : "";
    };
    TForm2& document = Open(Numbered(2));
    EXPECT_THAT(page(), HasSubstr("/tmp.gif\" width=\"40\""));
    QDir().mkpath(Path("动画 #1 100%"));
    ASSERT_TRUE(SaveGIF1(document, Path("动画 #1 100%/<動>.gif")));
    EXPECT_THAT(page(), testing::AllOf(HasSubstr("/%E5%8A%A8%E7%94%BB%20%231%20100%25/%3C"),
                                       HasSubstr("<title>&lt;&#21205;&gt;.gif</title>"),
                                       HasSubstr("动画帧数：2"), testing::Not(HasSubstr("iframe"))));
    // With unsaved changes the page shows a temporary copy, and making that copy must not count as
    // saving.
    document.docchanged = true;
    EXPECT_THAT(page(), HasSubstr("/tmp.gif"));
    EXPECT_TRUE(document.docchanged);
}

TEST_F(AnimatorTest, AStillScreenOnlyLengthensItsFrame)
{
    TForm2& document = Open(Numbered(1));
    for (const TColor color : {1, 1, 2, 2, 1})
        AddCapture(document, Filled(40, 30, color), 206);
    document.Amn.Frames.back().nStop = 65'520; // a file holds no more than 65535
    AddCapture(document, Filled(40, 30, 1), 206);
    // The first frame starts with 10, and 206 counts as 21. The time before a change belongs to
    // the old picture: 10 + 3 * 21 = 73, then 2 * 21 = 42. The last capture would make 65520 + 21
    // = 65541, so it gets a frame of its own.
    EXPECT_THAT(DelaysOf(document.Amn), testing::ElementsAre(73, 42, 65'520, 21));
    Click("ToolButton26Click");
    EXPECT_THAT(messages.join(' ').toStdString(), HasSubstr("X11"));
}

TEST(ScreenRecorder, TheStopButtonStaysOutOfTheRecordingWhileThereIsRoom)
{
    const QRect screen(0, 0, 1366, 768);
    for (const QRect outline : {QRect(0, 0, 40, 40), QRect(900, 500, 466, 268), QRect(0, 0, 600, 768),
                                QRect(30, 25, 1284, 724), QRect(40, 0, 1326, 768), screen}) {
        const QRect button = StopButtonOf(outline, screen);
        EXPECT_TRUE(screen.contains(button)) << outline.width();
        EXPECT_EQ(button.intersects(outline), outline == screen) << outline.width();
    }
}
