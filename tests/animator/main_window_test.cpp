/*
 * Works the main window as a user would, with clicks, keys and scripted dialogs, then checks
 * documents, files and controls. The handlers given to Click serve the dialogs that the command
 * opens, in their order; message boxes are collected in messages and get their reply from answer
 * or MessageAnswer. Numbered supplies animations whose delays run 10, 20, 30 hundredths, so a
 * delay tells which frame is meant.
 */
#include "animation/gif_files.h"
#include "animator/animator_test.h"
#include "animator/file_commands.h"
#include "codecs/pictures.h"
#include "platform/files.h"
#include "support/grey_items.h"
#include "ui/color_swatch.h"

#include <QClipboard>
#include <QMdiArea>
#include <QMenu>
#include <QScrollArea>
#include <QScrollBar>

using namespace kvatmake;
using testing::ElementsAre;
using MainWindow = AnimatorTest;

TEST_F(MainWindow, EnablesItemsByDocumentAndClipboard)
{
    const auto enabled = [&] {
        // The menu is not opened here, so the signal is sent by hand to bring the items up to date
        // before they are read.
        emit main.PopupMenu("E1")->aboutToShow();
        QStringList names;
        for (const char* name : {"N1", "S1", "N6", "N7", "N8", "N11", "N84", "ToolButton34"})
            if (main.Item(name)->isEnabled())
                names << name;
        return names.join(' ').toStdString();
    };
    QGuiApplication::clipboard()->clear();
    EXPECT_EQ(enabled(), "N1 N84");
    // With an empty clipboard this must not open a document: the next list still lacks the items
    // that need one.
    Click("N84Click");
    QGuiApplication::clipboard()->setImage(Filled(2, 2, 0).View().copy());
    EXPECT_EQ(enabled(), "N1 N8 N84");
    Open(Numbered(1));
    EXPECT_EQ(enabled(), "N1 S1 N6 N7 N8 N11 N84 ToolButton34");
    Click("C1Click");
    EXPECT_EQ(enabled(), "N1 N8 N84");
}

TEST_F(MainWindow, HasNothingThatStaysGreyOrStandsTwice)
{
    TGreyItems grey(main, ":/animator/menus.tsv");
    QGuiApplication::clipboard()->setImage(Filled(2, 2, 0).View().copy());
    Open(Numbered(3, 1));
    grey.Look();
    // The two empty lists below would also result from looking at nothing, so a least number of
    // items is required.
    EXPECT_GT(grey.Seen(), 90);
    EXPECT_EQ(grey.Names().join('\n').toStdString(), "");
    EXPECT_EQ(grey.Twins().join('\n').toStdString(), "");
}

TEST_F(MainWindow, NewAnimationsAreNumberedAndOfferTheLastSize)
{
    Click("N1Click", {Ok([](QDialog& dialog) { Control<TSpinEdit>(dialog, "SpinEdit1").SetValue(33); })});
    // This dialog is accepted untouched, so a width of 33 can only come from the one before.
    Click("N1Click", {Ok()});
    EXPECT_EQ(main.ActiveDocument()->Caption(), "未命名动画 2");
    EXPECT_EQ(Amn().AWidth, 33);
    EXPECT_TRUE(main.ActiveDocument()->docchanged && Amn().Selected().nTransparent);
}

TEST_F(MainWindow, OpensByContentAndRefusesWhatItCannotRead)
{
    WriteAnimation(Numbered(3), Path("gif.bmp"));
    // The cut spoils the third frame. The two before it must still open, with their delays of 10
    // and 20.
    QFile::resize(Path("gif.bmp"), FileSizeOf(Path("gif.bmp")) - 8);
    Click("O1Click", {Choose(Path("gif.bmp"))});
    EXPECT_THAT(DelaysOf(Amn()), ElementsAre(10, 20));
    EXPECT_EQ(main.ActiveDocument()->Caption(), Path("gif.bmp"));

    // A PNG under a GIF name: the content decides how it is read, and its 32-bit picture becomes a
    // 24-bit frame.
    ReplaceFile(Path("clear.gif"), WritePng(TBitmap(5, 4, 32)));
    Click("O1Click", {Choose(Path("clear.gif"))});
    EXPECT_EQ(Amn().Size(), TSize(5, 4));
    EXPECT_EQ(Amn().Selected().nBmp->Bits(), 24);

    // One is a bare GIF signature with nothing behind it, the other no picture at all. Each must
    // bring one message and no document.
    for (const char* content : {"GIF89a", "text"}) {
        ReplaceFile(Path("bad.gif"), content);
        Click("O1Click", {Choose(Path("bad.gif"))});
    }
    OpenCommandLine(main, Path("clear.gif"));
    EXPECT_EQ(messages.size(), 2);
    EXPECT_EQ(main.Documents().size(), 2u);
    OpenCommandLine(main, '"' + Path("gif.bmp") + '"');
    EXPECT_EQ(main.Documents().size(), 3u);
}

TEST_F(MainWindow, ClosesOnlyWhenTheChangesAreSavedOrGivenUp)
{
    TForm2& document = main.NewDocument(Numbered(2));
    document.AddHistory();
    // The name is kept because the file must be gone once the document is closed.
    const QString snapshot = document.History.Files()[0];
    // Three ways to stay open: the save dialog is cancelled, the chosen folder does not exist, or
    // the question itself is cancelled. The document must survive them all with its changes still
    // marked.
    Click("C1Click", {Cancel});
    Click("C2Click", {Choose(Path("missing/a.gif"))});
    answer = QMessageBox::Cancel;
    Click("C2Click");
    ASSERT_EQ(main.ActiveDocument(), &document);
    EXPECT_TRUE(main.isVisible() && document.docchanged);
    EXPECT_EQ(messages[0], "是否保存对 未命名动画 1 的修改？");

    answer = QMessageBox::Yes;
    Click("C2Click", {Choose(Path("a"))});
    // Qt puts off deleting a closed window until its event loop runs. No loop runs here, so the
    // deletion is carried out by hand before the snapshot is looked for.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(main.isVisible() || QFile::exists(snapshot));
    EXPECT_EQ(GifOrError(Path("a.gif")).Frames.size(), 2u);
}

TEST_F(MainWindow, TheAnimationInQuestionIsInFront)
{
    QStringList asked, shown;
    MessageAnswer = [&](const QString& text) {
        asked << text;
        // Built from the document that is active while the question is up. The lists match only if
        // each question names the window in front.
        shown << "是否保存对 " + main.ActiveDocument()->Caption() + " 的修改？";
        // Answering No lets the closing go on, so all three documents get their question.
        return int(QMessageBox::No);
    };
    for (int i = 0; i < 3; ++i)
        main.NewDocument(Numbered(1));
    main.close();
    EXPECT_EQ(asked.size(), 3);
    EXPECT_EQ(asked, shown);
}

TEST_F(MainWindow, FailedSaveKeepsFileAndChanges)
{
    TForm2& document = Open(Numbered(1));
    Click("S1Click");
    Control<TSpinEdit>(Control<QWidget>(main, "FramePanel"), "SpinEdit1").SetValue(40);
    Click("S1Click");
    // Only one of the two saves may complain. After it the earlier file still reads with its one
    // frame, and the document still counts as changed.
    EXPECT_EQ(messages.size(), 1);
    EXPECT_TRUE(document.docchanged);
    EXPECT_EQ(GifOrError(document.Caption()).Frames.size(), 1u);

    Click("F2Click", {Choose(Path("frame"))});
    // The name was given without an ending, so the file is looked for with .bmp added.
    EXPECT_EQ(LoadPicture(Path("frame.bmp")).value().Color(39, 29), 1);
}

TEST_F(MainWindow, FailedCommandChangesNothing)
{
    TForm2& document = Open(Numbered(2));
    EXPECT_FALSE(ChangeAnimation(document, [](TAnimation& amn) {
        // A frame is removed before the exception, so the command fails with its work half done.
        // Both frames must still be there, with no undo step, no change mark and no wait cursor
        // left over.
        amn.DelBmp(0);
        throw std::bad_alloc();
    }));
    EXPECT_EQ(Amn().FrameCnt(), 2);
    EXPECT_EQ(messages.size(), 1);
    EXPECT_FALSE(document.docchanged || document.UnDoHistory() || QGuiApplication::overrideCursor());
}

TEST_F(MainWindow, PanelShowsAndEditsTheSelectedFrameOfTheActiveDocument)
{
    TForm2& first = Open(Numbered(3));
    first.Amn.Frames[2].nDisposal = dmPrevious;
    auto& Edit1 = Control<QLineEdit>(main, "Edit1");
    auto& Cb1 = Control<QComboBox>(main, "Cb1");
    // The point x = 3 * 76 + 2 = 230 hits the third frame, whose 30 hundredths show as 0.3.
    QTest::mouseClick(&Control<QWidget>(main, "Pb"), Qt::LeftButton, {}, {3 * 76 + 2, 9});
    EXPECT_EQ(Edit1.text(), "0.3");
    EXPECT_EQ(Cb1.currentText(), "自定义");
    // Picking entry 2 here must not count as a change, whereas entry 0 sets the disposal.
    emit Cb1.activated(2);
    EXPECT_FALSE(first.docchanged);
    emit Cb1.activated(0);
    EXPECT_EQ(first.Amn.Frames[2].nDisposal, dmNone);

    Edit1.selectAll();
    // A lone 0 is not taken over, so the delay stays 30 while the user is still typing. The x is
    // then refused, and the text grows to 0.05, which is 5 hundredths.
    QTest::keyClicks(&Edit1, "0");
    EXPECT_EQ(first.Amn.Frames[2].nStop, 30);
    QTest::keyClicks(&Edit1, "x.05");
    EXPECT_EQ(first.Amn.Frames[2].nStop, 5);

    TForm2& second = Open(Numbered(1));
    main.Area->setActiveSubWindow(&first);
    EXPECT_EQ(Edit1.text(), "0.05");
    // Cleared so that closing raises no question. The panel then fills from the second document,
    // which must not mark that one as changed.
    first.docchanged = false;
    first.close();
    EXPECT_EQ(main.ActiveDocument(), &second);
    EXPECT_EQ(Edit1.text(), "0.1");
    EXPECT_FALSE(second.docchanged);

    // A GIF keeps the delay in 16 bits, so 65535 hundredths, or 655.35 seconds, is the limit that
    // 700 is brought down to.
    Edit1.selectAll();
    QTest::keyClicks(&Edit1, "700\r"); // longer than a file can hold
    EXPECT_EQ(Edit1.text(), "655.35");
}

TEST_F(MainWindow, StripFollowsKeysAndWheelAndShowsTheNextFrame)
{
    Open(Numbered(40, 20));
    auto& Pb = Control<QWidget>(main, "Pb");
    QWidget* const viewport = Pb.parentWidget();
    for (const auto& [key, id] : {std::pair(Qt::Key_End, 39),
                                  {Qt::Key_Right, 39},
                                  {Qt::Key_Home, 0},
                                  {Qt::Key_Left, 0},
                                  {Qt::Key_Right, 1}}) {
        // The keys go to the scroll area around the viewport, not to the strip. At either end a
        // further step must leave the selection where it is.
        QTest::keyClick(viewport->parentWidget(), key);
        EXPECT_EQ(Amn().Selid, id);
    }
    // One notch of an ordinary wheel, turned down, must move the strip sideways.
    QWheelEvent down({}, {}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(viewport, &down);
    EXPECT_LT(Pb.x(), 0);
    main.ActiveDocument()->Select(30);
    // Selecting frame 30 must scroll until the strip's x = 32 * 76 = 2432 lies within the
    // viewport.
    EXPECT_LE(Pb.x() + 32 * 76, viewport->width());
}

TEST_F(MainWindow, ATallAnimationGetsOnlyOneScrollBar)
{
    TForm2& document = Open(Numbered(1, 0, {400, 2000}));
    // The scroll bars get their ranges during layout, which needs the pending events. The vertical
    // bar takes some width, and that must not call up a horizontal one.
    QCoreApplication::processEvents();
    EXPECT_EQ(document.findChild<QScrollArea*>()->horizontalScrollBar()->maximum(), 0);
}

TEST_F(MainWindow, PicksTheKeyColorWithOneClick)
{
    TForm2& document = Open(Numbered(1));
    QTest::mouseClick(&Control<TPBColor>(main, "PBColor1"), Qt::LeftButton);
    // Only the first click may pick. The second falls on an ordinary picture again, so the key
    // point stays at 7, 8.
    for (const QPoint at : {QPoint(7, 8), QPoint(1, 1)})
        QTest::mouseClick(&Control<QWidget>(document, "Image2"), Qt::LeftButton, {}, at);
    EXPECT_EQ(Amn().Selected().nBackColor, TPoint(7, 8));
    EXPECT_TRUE(Amn().Selected().nTransparent);
    EXPECT_TRUE(document.docchanged);
}

TEST_F(MainWindow, HandedInFramesGoToTheirOwnDocument)
{
    TForm2& recording = NewDocFromBmp(main, TBitmap(4, 4, 32));
    // This puts another document in front, so the calls below must follow the document they are
    // given and not the active one.
    Open(Numbered(1));
    recording.Amn.Frames[0].nStop = 7;
    AddNewFrame(recording, Filled(4, 4, 1));
    recording.Select(0);
    // Frame 0 is selected, yet -2 must reach frame 1, the one just added. That frame also took
    // over the delay of 7.
    updateFrameBmp(recording, -2, Filled(4, 4, 2));
    EXPECT_THAT(DelaysOf(recording.Amn), ElementsAre(7, 7));
    EXPECT_EQ(recording.Amn.Frames[1].KeyColor(), 2);
    EXPECT_EQ(recording.Amn.Frames[0].nBmp->Bits(), 24);
    EXPECT_EQ(Amn().FrameCnt(), 1);
}
