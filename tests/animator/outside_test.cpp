#include "animator/animator_test.h"
#include "animator/file_commands.h"
#include "animator/screen_recorder.h"
#include "codecs/pictures.h"
#include "link/exchange.h"
#include "link/link.h"
#include "platform/texts.h"
#include "support/desktop.h"

using namespace kvatmake;
using testing::HasSubstr;

TEST_F(AnimatorTest, AFrameGoesToTheRealEditorAndReturnsToItsOwnPlace)
{
    TAnimation amn = Numbered(3, 1);
    TBitmap indexed(7, 5, 8);
    indexed.Fill(90);
    amn.Selected().nBmp = indexed;
    TForm2& document = Open(amn);
    const auto editor = [] { return FindLinkedWindow("TForm1", EditorCaptionPart); };
    const auto stop = qScopeGuard([&] {
        if (editor())
            ExecuteMacro(*editor(), "Exit");
    });
    Click("J1Click");
    QWidget other;
    other.show();
    other.activateWindow();
    ASSERT_TRUE(QTest::qWaitFor([&] { return editor().has_value(); }, 20000));
    QTest::qWait(1500);

    document.Amn.DelBmp(0);
    document.Select(1);
    main.activateWindow();
    ASSERT_TRUE(QTest::qWaitFor([&] { return document.docchanged; }, 20000));
    EXPECT_EQ(document.Amn.Frames[0].nBmp->Bits(), 24);
    EXPECT_EQ(document.Amn.Frames[0].nBmp->Color(6, 4), ColorOf(90, 90, 90));
    EXPECT_EQ(document.Amn.Frames[1].nBmp->Color(0, 0), TColor(3));
    EXPECT_FALSE(QFile::exists(GetTempDir() + "IMG_EDIT.bmpt"));
    EXPECT_TRUE(document.UnDoHistory());
    EXPECT_EQ(document.Amn.Frames[0].nBmp->Bits(), 8);

    Click("J1Click");
    other.activateWindow();
    QTest::qWait(1500);
    document.docchanged = false;
    ASSERT_TRUE(ExecuteMacro(*editor(), "CloseGIF"));
    main.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&main));
    Click("C3Click");
    EXPECT_TRUE(document.docchanged) << "saved and closed there, and wanted by a command at once";

    TAmnrcd& clear = document.Amn.Selected();
    clear.nBmp = Filled(40, 30, clBlack);
    clear.nTransparent = true;
    Click("J1Click");
    EXPECT_NE(ReadPicture(GetTempDir() + "IMG_EDIT.bmpt")->Bitmap.Color(0, 0), clBlack)
        << "what is drawn in black must stay visible";
    other.activateWindow();
    QTest::qWait(1500);
    EXPECT_TRUE(Open(Numbered(1)).close());
    EXPECT_TRUE(QFile::exists(GetTempDir() + "IMG_EDIT.bmpt")) << "another animation does not wait for it";
    document.docchanged = false;
    messages.clear();
    answer = QMessageBox::Cancel;
    EXPECT_FALSE(main.close()) << "closed from a task bar, without a return";
    EXPECT_EQ(messages.size(), 1);

    {
        // Another copy of the program, which cannot take its frame back now. Process 1 stands for it.
        const TLink copy({"TForm1", main.windowTitle(), {}}, {});
        const QString frame = GetTempDir() + "IMG_EDIT.bmpt", links = GetTempDir() + "link/",
                      own = links + QString::number(QCoreApplication::applicationPid());
        ASSERT_TRUE(ReplaceFile(frame, "1") && QFile::link(own, links + "1") &&
                    QFile::copy(own + ".window", links + "1.window"));
        Click("J1Click");
        EXPECT_EQ(FileSizeOf(frame), 1) << "the other copy's frame is still in the editor";
        QFile::remove(links + "1.window");
        QFile::remove(frame);
    }

    main.activateWindow();
    Click("J1Click");
    other.activateWindow();
    QTest::qWait(1500);
    ASSERT_TRUE(ExecuteMacro(*editor(), "CloseGIF"));
    ASSERT_TRUE(ExecuteMacro(*editor(), "Exit"));
    ASSERT_TRUE(QTest::qWaitFor([&] { return !editor(); }, 20000));
    main.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&main));
    document.Amn.Frames[0].nStop = 77;
    document.docchanged = false;
    Click("C3Click");
    EXPECT_TRUE(document.docchanged) << "saved in an editor that has ended";
    EXPECT_TRUE(document.UnDoHistory());
    EXPECT_EQ(document.Amn.Frames[0].nStop, 77) << "only the edited frame is taken back";
}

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
    document.docchanged = true;
    EXPECT_THAT(page(), HasSubstr("/tmp.gif"));
    EXPECT_TRUE(document.docchanged);
}

TEST_F(AnimatorTest, AStillScreenOnlyLengthensItsFrame)
{
    TForm2& document = Open(Numbered(1));
    for (const TColor color : {1, 1, 2, 2, 1})
        AddCapture(document, Filled(40, 30, color), 206);
    EXPECT_THAT(DelaysOf(document.Amn), testing::ElementsAre(73, 42, 0));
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
