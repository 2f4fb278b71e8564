/*
 * Sends frames of an animation to the image editor and takes them back, mostly with a TFakeEditor
 * inside the test process. J1Click hands over the selected frame, with an exchange file between
 * the programs. Activating the main window, closing, a command that needs the animation, or a
 * direct call of Recall brings the frame home. Tests set answer before a message box can appear
 * and read messages afterwards. The last test runs the real editor instead.
 */
#include "animation/gif_files.h"
#include "animator/animator_test.h"
#include "animator/fake_editor.h"
#include "animator/gif_player.h"
#include "animator/round_trip.h"
#include "animator/start.h"
#include "platform/memory.h"
#include "platform/settings.h"
#include "ui/web.h"

using namespace kvatmake;

class RoundTrip : public AnimatorTest
{
protected:
    // Waiting runs the event loop, which lets the fake editor in this process receive the frame. A
    // failed ASSERT leaves just this helper, so a caller that must stop wraps the call in
    // ASSERT_NO_FATAL_FAILURE.
    void SendTo(const TFakeEditor& editor)
    {
        Click("J1Click");
        ASSERT_TRUE(QTest::qWaitFor([&] { return editor.Holds; }));
    }
};

// Each frame lies on a grey one, or on nothing, and goes to the editor for each of the edits.
TEST_F(RoundTrip, AnEditedFrameShowsWhatTheEditorShowed)
{
    const auto key = [](TBitmap picture, TColor color) {
        TAnimation amn = AnimationOf(std::move(picture));
        amn.Selected().nTransparent = true;
        amn.Selected().KeepKey(color);
        return amn.Selected();
    };
    TBitmap sticker = Filled(6, 4, clBlack), photo(6, 4), indexed(6, 4, 8);
    for (int y = 0; y < 4; ++y)
        for (int x = 0; x < 6; ++x) {
            photo.Pixels(y)[x] = y == 0 ? PixelOf(clWhite) : PixelOf(ColorOf(40 * x, 60 * y, 7));
            // What stays black is clear, as black is the sticker's key. Beside the white column,
            // row 0 holds ColorOf(1, 0, 0), one step from the key, so an inexact comparison would
            // lose it.
            if (x > 1 && x + y < 6)
                sticker.Pixels(y)[x] = PixelOf(x == 2 ? clWhite : ColorOf(1, 0, 40 * y));
            indexed.Row(y)[x] = uint8_t(x + 6 * y);
        }
    const struct
    {
        const char* Name;
        TAmnrcd Frame;
        int Ground; // what shows where the frame is clear
    } frames[] = {{"blank", key(TBitmap(6, 4), clWhite), -1},
                  {"sticker", key(sticker, clBlack), 0x5A5A5A},
                  {"photo", AnimationOf(photo).Selected(), -1},
                  {"indexed", key(indexed, indexed.Color(2, 1)), 0x5A5A5A}};
    const std::pair<const char*, TFakeEditor::TEdit> edits[] = {
        {"nothing", [](TBitmap&) {}},
        {"white", Paint(clWhite)},
        {"black", Paint(clBlack, 3)},
        {"grey", Paint(ColorOf(90, 90, 90), 5)},
        {"erased", [](TBitmap& picture) { picture.Fill(0); }},
        {"partly erased",
         [](TBitmap& picture) {
             ForPixels(picture, [](TPixel32& p, int x, int y) { p.a = x > y ? p.a : 0; });
         }},
        {"soft",
         [](TBitmap& picture) {
             // Alpha runs from 0 in column 0 to 250 in column 5, while a GIF pixel is either clear
             // or opaque.
             ForPixels(picture, [](TPixel32& p, int x, int) { p.a = uint8_t(50 * x); });
         }},
        {"inverted",
         [](TBitmap& picture) {
             ForPixels(picture, [](TPixel32& p, int, int) {
                 p = {uint8_t(~p.b), uint8_t(~p.g), uint8_t(~p.r), p.a};
             });
         }},
        {"turned", [](TBitmap& picture) { picture = picture.Turned(1); }},
        {"mirrored", [](TBitmap& picture) {
             for (int y = 0; y < picture.Height(); ++y)
                 std::reverse(picture.Pixels32(y), picture.Pixels32(y) + picture.Width());
         }}};
    std::vector<int> left;
    TFakeEditor editor;
    for (const auto& [frame, start, ground] : frames)
        for (const auto& [edit, change] : edits) {
            SCOPED_TRACE(std::string(frame) + ", " + edit);
            TAnimation amn = AnimationOf(Filled(6, 6, ColorOf(90, 90, 90)));
            // With ground -1 the grey frame is removed before the second is drawn, so clear pixels
            // show nothing. Otherwise it stays, and they show its grey, 0x5A = 90.
            amn.Frames[0].nDisposal = ground < 0 ? dmBackground : dmNone;
            amn.Frames.push_back(start);
            amn.Selid = 1;
            TForm2& document = Open(amn);
            editor.Edit = [&](TBitmap& picture) {
                change(picture);
                left = Seen(picture);
            };
            ASSERT_NO_FATAL_FAILURE(SendTo(editor));
            ASSERT_TRUE(main.RoundTrip->Recall());
            const int width = document.Amn.Selected().nBmp->Width();
            WriteAnimation(document.Amn, Path("a.gif"));
            const std::vector<int> shown = PlayedGif(Path("a.gif")).Screens[1].Pixels;
            // The screen is 6 wide, the frame perhaps not: a quarter turn makes it 4 x 6. Then i =
            // 5 is row 1, column 1, which is pixel 7 of the screen.
            for (int i = 0; i < int(left.size()); ++i)
                ASSERT_EQ(shown[i / width * 6 + i % width], left[i] < 0 ? ground : left[i]) << i;
            // Otherwise closing would ask about the change, and the check for no messages at the
            // end would fail.
            document.docchanged = false;
            document.close();
        }
    EXPECT_EQ(messages.join(' '), "");
}

// Each way in which the user comes back, and what becomes of the frame.
TEST_F(RoundTrip, AFrameReturnsFromTheEditorThatTookIt)
{
    TForm2& document = Open(Numbered(3, 1));
    const auto color = [&] { return document.Amn.Frames[1].nBmp->Color(0, 0); };
    QWidget other;
    other.show();
    const auto leave = [&] {
        other.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&other));
    };
    const auto back = [&] { main.activateWindow(); };
    std::optional<TFakeEditor> editor(Paint(10));
    SendTo(*editor);
    leave();
    // This editor starts while the first one has the frame. The return must ask the one that took
    // it, so 10 is expected and not 11.
    TFakeEditor later(Paint(11), "2");
    back();
    ASSERT_TRUE(QTest::qWaitFor([&] { return color() == 10; }));
    EXPECT_FALSE(QFile::exists(Exchange()));

    // The editor ends while another one runs; the user had saved the frame.
    editor.emplace(Paint(12));
    SendTo(*editor);
    // Once this editor has ended, the saved picture is all that is left of its work; the one that
    // still runs never had this frame.
    editor->Save();
    leave();
    editor.reset();
    back();
    ASSERT_TRUE(QTest::qWaitFor([&] { return color() == 12; }));

    // It is asked again until it is free. Nothing can close meanwhile.
    later.Edit = [&](TBitmap& picture) {
        Paint(13)(picture);
        // The edit is applied while the frame is on its way back, so both calls arrive in the
        // middle of the return, when closing would take away the frame's place.
        EXPECT_FALSE(document.close());
        EXPECT_FALSE(main.close());
    };
    SendTo(later);
    later.Busy = true;
    leave();
    back();
    QTest::qWait(500);
    EXPECT_TRUE(later.Holds);
    later.Busy = false;
    // The window is not activated again after back(), so 13 can arrive only because the program
    // repeats its request by itself.
    ASSERT_TRUE(QTest::qWaitFor([&] { return color() == 13; }));
    EXPECT_TRUE(document.isVisible());
    EXPECT_EQ(messages.join(' '), "");
}

TEST_F(RoundTrip, AnEditedFrameIsNotLostForLackOfMemory)
{
    TForm2& document = Open(Numbered(2));
    TFakeEditor editor(Paint(10));
    SendTo(editor);
    editor.Save();
    {
        // Under a limit of 0 the returned picture cannot be taken in. The limit ends with this
        // block, since the checks after it need memory again.
        const QScopedValueRollback none(MostBitmapBytes(), std::size_t(0));
        // From here on the editor paints nothing, so the 10 found at the end comes from the
        // picture saved before the failure.
        editor.Edit = nullptr;
        EXPECT_FALSE(main.RoundTrip->Recall());
    }
    EXPECT_EQ(messages.join(' '), "内存不足，操作没有完成。");
    EXPECT_TRUE(document.docchanged);
    // After the failure the frame goes to the editor a second time and waits there until a Recall
    // succeeds.
    EXPECT_TRUE(QTest::qWaitFor([&] { return editor.Holds && editor.Opened == 2; }));
    EXPECT_TRUE(main.RoundTrip->Recall());
    EXPECT_EQ(document.Amn.Frames[0].nBmp->Color(0, 0), TColor(10));
}

// Or the picture that the user saves there has nowhere to go.
TEST_F(RoundTrip, AFrameThatTheEditorKeepsIsUnsavedWork)
{
    TForm2& document = Open(Numbered(2));
    TFakeEditor editor(nullptr);
    EXPECT_FALSE(HasUnsavedWork(main));
    SendTo(editor);
    editor.Busy = true;
    EXPECT_TRUE(HasUnsavedWork(main)) << "the editor asks about the frame";
    editor.Busy = false;
    EXPECT_FALSE(HasUnsavedWork(main)) << "it came back as it was";
    editor.Edit = Paint(10);
    SendTo(editor);
    // The question itself takes the frame back: the next line finds 10 in the document although
    // nothing called Recall.
    EXPECT_TRUE(HasUnsavedWork(main));
    EXPECT_EQ(document.Amn.Frames[0].nBmp->Color(0, 0), TColor(10));
    document.docchanged = false;
}

TEST_F(RoundTrip, AnAnimationStaysOpenUntilItsFrameIsBackOrGivenUp)
{
    TFakeEditor editor(Paint(10));
    for (const bool givenup : {false, true}) {
        TForm2& document = Open(Numbered(2));
        SendTo(editor);
        editor.Busy = true; // under a dialog, or on a full disk
        EXPECT_FALSE(document.close());
        EXPECT_FALSE(main.close());
        editor.Busy = false;
        // In the second round the editor no longer has the frame, and closing must not go on
        // waiting for it.
        editor.Holds = !givenup;
        EXPECT_TRUE(document.close());
        EXPECT_EQ(messages.size(), 1) << "the changed frame is to be saved";
    }
}

TEST_F(RoundTrip, AnEditorThatHangsFreezesNothing)
{
    TForm2& document = Open(Numbered(2));
    TFakeEditor editor;
    SendTo(editor);
    const QString socket = GetTempDir() + "link/1";
    // The path must be free before listen can take it. The new server lets a client connect but
    // never answers, which looks like an editor that hangs.
    QFile::remove(socket);
    QLocalServer silent;
    ASSERT_TRUE(silent.listen(socket));
    Click("J1Click");
    answer = QMessageBox::No;
    EXPECT_FALSE(document.close());
    answer = QMessageBox::Yes;
    EXPECT_TRUE(document.close());
    EXPECT_EQ(messages[0], "《Korvane图像处理系统》没有响应。");
    EXPECT_EQ(messages[2],
              "《Korvane图像处理系统》没有响应，无法取回正在编辑的帧。是否放弃该帧的修改并继续关闭？");
    // One message for the click and one question for each try to close: No keeps the document
    // open, Yes gives the frame up.
    EXPECT_EQ(messages.size(), 3);
}

TEST_F(RoundTrip, AnotherCopyTakesItsFrameBackFirst)
{
    Open(Numbered(2)).showMaximized();
    ASSERT_TRUE(ReplaceFile(Exchange(), "1"));
    // Hides the answer that other tests set for message boxes. This one is the other copy's reply:
    // 0 while it has not taken its frame back, MessageDone once it has.
    int answer = 0;
    const QString caption = main.windowTitle().section(" - ", 0, 0);
    ASSERT_NE(caption, main.windowTitle());
    const TStandIn copy("3", caption, [&](int, int) { return answer; });
    TFakeEditor editor;
    Click("J1Click");
    EXPECT_EQ(editor.Opened, 0) << "the other copy's frame is still in the editor";
    answer = MessageDone;
    SendTo(editor);
}

TEST_F(RoundTrip, AnEditorIsStartedOnceAndGetsTheFrameWhenItIsReady)
{
    int starts = 0;
    // Reports each start as successful though no program appears. The second click thus comes
    // while the first start is still pending, and must not cause another.
    ProgramAnswer = [&](const QString&) { return ++starts > 0; };
    const auto usual = qScopeGuard([] { ProgramAnswer = nullptr; });
    Open(Numbered(2));
    Click("J1Click");
    Click("J1Click");
    QTest::qWait(300);
    EXPECT_EQ(starts, 1);
    std::optional<TFakeEditor> editor;
    editor.emplace();
    ASSERT_TRUE(QTest::qWaitFor([&] { return editor->Opened == 1; }));
    EXPECT_TRUE(main.RoundTrip->Recall());
    editor.reset();

    ProgramAnswer = nullptr;
    // This program starts but ends without taking the frame, so the wait has to finish with a
    // message and the exchange file has to go.
    RegWriteStr("Path", "AppEXE", "/bin/true");
    Click("J1Click");
    EXPECT_TRUE(QTest::qWaitFor([&] { return !messages.isEmpty(); }, 70'000)) << "that editor ends at once";
    RegDelValue("Path", "AppEXE");
    EXPECT_EQ(messages.join(' '), "未找到《Korvane图像处理系统》。");
    EXPECT_FALSE(QFile::exists(Exchange()));
}

TEST_F(RoundTrip, AFrameGoesToTheRealEditorAndReturnsToItsOwnPlace)
{
    TAnimation amn = Numbered(3, 1);
    TBitmap indexed(7, 5, 8);
    indexed.Fill(90);
    amn.Selected().nBmp = indexed;
    TForm2& document = Open(amn);
    const auto editor = [] { return FindLinkedWindow("TForm1", EditorCaptionPart); };
    // Ends the editor even when an ASSERT leaves the test early.
    const auto stop = qScopeGuard([&] {
        if (editor())
            ExecuteMacro(*editor(), "Exit");
    });
    QWidget other;
    other.show();
    const auto send = [&] {
        Click("J1Click");
        other.activateWindow();
        // It starts now, or has the frame already.
        ASSERT_TRUE(
            QTest::qWaitFor([&] { return editor() && SendCustomMessage(*editor(), 100, 300) == 0; }, 60000));
        QTest::qWait(300);
    };
    // The user paints the frame, saves it and closes it there.
    const auto save = [&](TColor color) {
        // The editor first closes its picture, which leaves 32 bits in the exchange file. Then a
        // picture of the same size replaces it, as if the user had painted the frame.
        ASSERT_TRUE(ExecuteMacro(*editor(), "CloseGIF"));
        EXPECT_EQ(ReadPicture(Exchange())->Bitmap.Bits(), 32);
        ASSERT_TRUE(ReplaceFile(Exchange(), WriteBmp(Filled(7, 5, color))));
    };
    send();
    EXPECT_EQ(ReadPicture(Exchange())->Bitmap.Color(6, 4), ColorOf(90, 90, 90));
    save(10);
    // Deleting frame 0 moves the absent frame from index 1 to 0, and the selection goes to its
    // neighbour. The picture must follow its frame, not the old index or the selection.
    document.Amn.DelBmp(0);
    document.Select(1);
    main.activateWindow();
    ASSERT_TRUE(QTest::qWaitFor([&] { return document.docchanged; }, 20000));
    EXPECT_EQ(document.Amn.Frames[0].nBmp->Color(6, 4), TColor(10));
    EXPECT_EQ(document.Amn.Frames[1].nBmp->Color(0, 0), TColor(3));
    EXPECT_FALSE(QFile::exists(Exchange()));
    EXPECT_TRUE(document.UnDoHistory());
    EXPECT_EQ(document.Amn.Frames[0].nBmp->Bits(), 8);

    send();
    // Cleared so that the true value expected below comes from the returned frame.
    document.docchanged = false;
    save(11);
    main.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&main));
    Click("C3Click");
    EXPECT_TRUE(document.docchanged) << "saved and closed there, and wanted by a command at once";

    send();
    EXPECT_TRUE(Open(Numbered(1)).close());
    EXPECT_TRUE(QFile::exists(Exchange())) << "another animation does not wait for it";
    save(12);
    document.docchanged = false;
    // Closing fetches the frame, which changes the document. That brings one question about
    // saving, and Cancel stops the closing.
    answer = QMessageBox::Cancel;
    EXPECT_FALSE(main.close()) << "closed from a task bar, without a return";
    EXPECT_EQ(messages.size(), 1);

    main.activateWindow();
    send();
    save(13);
    ASSERT_TRUE(ExecuteMacro(*editor(), "Exit"));
    ASSERT_TRUE(QTest::qWaitFor([&] { return !editor(); }, 20000));
    main.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&main));
    // Changed after the frame was sent and outside the undo history, so undoing the returned
    // picture must leave 77 alone.
    document.Amn.Frames[0].nStop = 77;
    document.docchanged = false;
    Click("C3Click");
    EXPECT_TRUE(document.docchanged) << "saved in an editor that has ended";
    EXPECT_TRUE(document.UnDoHistory());
    EXPECT_EQ(document.Amn.Frames[0].nStop, 77) << "only the edited frame is taken back";
}
