/*
 * Drives the commands of the main window as a user would: a test opens an animation, triggers a
 * menu item by the name of its handler, and answers the dialogs in the order in which they come.
 * It then looks at the frames, the composed pictures, the messages and the undo history. The
 * answers are functions queued before the click, so they must carry the values they need. Copied
 * frames go through the clipboard and can pass from one document to the next. Where playback
 * matters, the animation is written to a file and played.
 */
#include "animation/gif_files.h"
#include "animation/pictures.h"
#include "animator/animator_test.h"
#include "animator/gif_player.h"
#include "codecs/bmp.h"
#include "codecs/png.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "support/golden.h"

#include <QClipboard>

#include <csignal>
#include <sys/resource.h>

using namespace kvatmake;
using testing::ElementsAre;

namespace
{
class Commands : public AnimatorTest
{
protected:
    // Sets boxes, lists and texts, checks the other controls, and presses OK.
    static TUser With(const std::vector<std::pair<QString, QVariant>>& values)
    {
        // Captures the values by copy, as the dialog opens only later. The type of the control
        // decides what is set: a number, the index of a list, a text, or else the check mark.
        return Ok([values](QDialog& dialog) {
            for (const auto& [name, value] : values) {
                QWidget* const control = &Control<QWidget>(dialog, name);
                if (auto* spin = qobject_cast<TSpinEdit*>(control))
                    spin->SetValue(value.toInt());
                else
                    control->setProperty(control->inherits("QComboBox")   ? "currentIndex"
                                         : control->inherits("QLineEdit") ? "text"
                                                                          : "checked",
                                         value);
            }
        });
    }

    QString Picture(int width, int height)
    {
        const QString path = Path(QString("%1 by %2.bmp").arg(width).arg(height));
        ReplaceFile(path, WriteBmp(Filled(width, height, 9)));
        return path;
    }

    // Two frames; the second is transparent and lies at (3, 4).
    QString Gif()
    {
        // The frame of 8 by 6 is moved partly off its canvas, so the file holds only its box from
        // (3, 4) to (8, 6). Its only colour is also its key, which makes it wholly clear.
        TAnimation amn = Numbered(2, 1, {8, 6});
        amn.Selected().MoveTo({3, 4});
        amn.Selected().nTransparent = true;
        amn.Selected().nStop = 77;
        WriteAnimation(amn, Path("two.gif"));
        return Path("two.gif");
    }

    // The user of the dialog that makes an animation from pictures.
    TUser Listing(const QStringList& files, const TUser& then)
    {
        return [=](QDialog& dialog) {
            for (const QString& file : files) {
                // The button opens a file dialog inside this one. It is answered here and not from
                // the queue of Click, whose handler comes back when the scope ends.
                const QScopedValueRollback choosing(DialogAnswer, Choose(file));
                Control<QPushButton>(dialog, "Button1").click();
            }
            return then(dialog);
        };
    }

    // A transparent frame of 9 x 7 pixels with one visible pixel.
    static TAnimation GreenFigure()
    {
        // The key is the colour at (0, 0), so the green turns clear and only (6, 5) stays visible.
        TBitmap figure = Filled(9, 7, 0x00FF00);
        figure.Pixels(5)[6] = PixelOf(0x0000FF);
        TAnimation amn = AnimationOf(ReduceColors(figure, OptimizedPalette(figure), false));
        amn.Selected().nTransparent = true;
        return amn;
    }

    std::vector<TRect> Boxes()
    {
        std::vector<TRect> boxes;
        for (const TAmnrcd& frame : Amn().Frames)
            boxes.push_back(frame.Box());
        return boxes;
    }
};
}

TEST_F(Commands, ChangeTheFramesAndAreUndone)
{
    // What one command must leave of three frames with the delays 10, 20 and 30, the second
    // selected. The defaults describe that frame unchanged, in its colour 2; 9 marks a pasted or
    // loaded picture.
    struct TCase
    {
        const char* handler;
        std::vector<int> delays;
        int selected;
        TRect box = {0, 0, 40, 30};
        TColor corner = 2;
        QList<TUser> dialogs = {};
    };
    const TRect canvas{0, 0, 40, 30}, pasted{0, 0, 4, 3};
    // A width of 20 brings the height to 15. On a canvas of 50 by 31 the frame moves by (50 - 40)
    // / 2 = 5 and (31 - 30) / 2 = 0. A picture of 60 by 30 is shrunk to 40 by 20 and centred at y
    // = 5, or keeps its size at the bottom right, at x = 40 - 60 = -20. The picture of 40 by 9
    // fits the canvas and brings no second dialog.
    const TCase cases[] = {
        {"N7Click", {10, 20, 30}, 1, canvas, 9},
        {"B1Click", {10, 30, 20, 30}, 1, pasted, 9},
        {"C4Click", {10, 20, 30, 30}, 2, pasted, 9},
        {"N32Click", {10, 20, 30}, 1, canvas, 9},
        {"N33Click", {10, 30, 20, 30}, 1, canvas, 9},
        {"N34Click", {10, 20, 30, 30}, 2, canvas, 9},
        {"N6Click", {10, 20, 30}, 1, canvas, clWhite},
        {"N11Click", {10, 20, 20, 30}, 2, canvas, clWhite},
        {"N84Click", {20, 10, 30}, 0},
        {"N85Click", {10, 30, 20}, 2},
        {"D1Click", {10, 30}, 1, canvas, 3},
        {"N51Click", {10, 20, 30}, 1},
        {"N79Click", {20, 30}, 0, canvas, 2, {Ok()}},
        {"S2Click", {10, 20, 30}, 1, {0, 0, 20, 15}, 2, {With({{"SpinEdit1", 20}})}},
        {"N50Click",
         {10, 20, 30},
         1,
         {5, 0, 45, 30},
         2,
         {With({{"SpinEdit1", 50}, {"SpinEdit2", 31}, {"ComboBox1", 0}})}},
        {"F4Click", {10, 20, 20, 30}, 2, {0, 0, 40, 9}, 9, {Choose(Picture(40, 9))}},
        {"F4Click", {10, 20, 20, 30}, 2, {0, 5, 40, 25}, 9, {Choose(Picture(60, 30)), Ok()}},
        {"F4Click",
         {10, 20, 20, 30},
         2,
         canvas,
         9,
         {Choose(Picture(10, 40)), With({{"RadioButton2", true}})}},
        {"F4Click",
         {10, 20, 20, 30},
         2,
         {-20, 0, 40, 30},
         9,
         {Choose(Picture(60, 30)), With({{"RadioButton3", true}, {"ComboBox1", 5}})}},
        {"F4Click", {10, 20, 10, 77, 30}, 3, {3, 4, 8, 6}, 2, {Choose(Gif())}},
    };
    for (const TCase& c : cases) {
        SCOPED_TRACE(c.handler);
        // copy() makes an image with its own pixels; the bitmap is gone at the end of this
        // statement, while the clipboard lives on.
        QGuiApplication::clipboard()->setImage(Filled(4, 3, 9).View().copy());
        TAnimation amn = Numbered(3, 1);
        amn.Frames[2].nTransparent = true; // so that N51Click has something to do
        TForm2& document = Open(amn);
        Click(c.handler, c.dialogs);
        EXPECT_EQ(DelaysOf(Amn()), c.delays);
        EXPECT_EQ(Amn().Selid, c.selected);
        EXPECT_EQ(Amn().Selected().Box(), c.box);
        EXPECT_EQ(Amn().Selected().nBmp->Color(0, 0), c.corner);
        EXPECT_TRUE(document.docchanged);
        EXPECT_EQ(document.History.Files().size(), 1);
        Click("ToolButton8Click");
        EXPECT_THAT(DelaysOf(Amn()), ElementsAre(10, 20, 30));
        // Only the second frame has colour 2, so this shows that the selection has come back as
        // well.
        EXPECT_EQ(Fingerprint(GetDHBitmap(Amn(), Amn().Selid)), Fingerprint(Filled(40, 30, 2)));
    }
}

TEST_F(Commands, ThatAreRefusedLeaveNoTrace)
{
    TForm2& document = Open(Numbered(1));
    for (const char* handler : {"N84Click", "N85Click", "C3Click", "D1Click", "ToolButton8Click"})
        Click(handler);
    Click("N79Click", {With({{"SpinEdit2", 1}})});
    Click("F4Click", {Choose(Picture(41, 1)), Cancel});
    // The content decides and not the name: the file that starts like a GIF fails as an animation,
    // the other one as a picture.
    for (const auto& [name, content] : {std::pair("bad.png", "GIF"), std::pair("bad.gif", "PNG")}) {
        ReplaceFile(Path(name), content);
        Click("F4Click", {Choose(Path(name))});
    }
    EXPECT_THAT(messages,
                ElementsAre("确实要删除当前帧吗？", "动画只有一帧，不能删除唯一的一帧。",
                            "不能删除所有的帧。", "载入动画失败！\n" + Path("bad.png"), "载入图片出错！"));
    EXPECT_FALSE(document.docchanged || document.UnDoHistory());
}

TEST_F(Commands, SayOnceThatAFullDiskLeavesNothingToUndo)
{
    Open(Numbered(3));
    Click("N11Click");
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // A limit of 1000 bytes per file stands for the full disk. By default the signal would end the
    // process; ignored, it lets the write fail with an error. The usual limit must be put back, as
    // it holds for the whole process.
    const rlimit full{1000, usual.rlim_max};
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    Click("N11Click");
    Click("N11Click");
    setrlimit(RLIMIT_FSIZE, &usual);
    QTest::qWait(10);
    EXPECT_THAT(messages, ElementsAre("无法保存操作记录，请检查磁盘空间。"));
    // The step from before the failure is gone too: going back to it would jump over the changes
    // that could not be recorded.
    EXPECT_TRUE(GetFileList(SnapshotPath() + "*").isEmpty());
    Click("N11Click");
    Click("ToolButton8Click");
    Click("ToolButton8Click");
    EXPECT_EQ(Amn().FrameCnt(), 6);
}

TEST_F(Commands, CutAndPasteKeepAnIndexedFrameAsItWas)
{
    TBitmap indexed = PictureOf("P(9,7)").colors;
    Open(AnimationOf(ReduceColors(indexed, OptimizedPalette(indexed), false)));
    Click("N6Click");
    EXPECT_EQ(Amn().Selected().KeyColor(), clWhite);
    Click("N7Click");
    EXPECT_EQ(Fingerprint(GetDHBitmap(Amn(), 0)), Fingerprint(indexed));
    Click("N8Click");
    EXPECT_EQ(Fingerprint(*Amn().Selected().nBmp), Fingerprint(indexed));
}

TEST_F(Commands, APastedPictureIsVisibleAndLeavesTheRestClear)
{
    // The second colour is the frame's own key, so pasting without a new key would make the
    // picture invisible. The sizes cover a part of the frame, all of it, and more than it.
    for (const TColor pasted : {TColor(0xAB5512), GreenFigure().Selected().KeyColor()})
        for (const TSize size : {TSize{4, 3}, TSize{9, 7}, TSize{12, 9}}) {
            Open(GreenFigure());
            QGuiApplication::clipboard()->setImage(Filled(size.width, size.height, pasted).View().copy());
            Click("N7Click");
            const TAmnrcd& frame = Amn().Selected();
            EXPECT_EQ(frame.nBmp->Color(3, 2), pasted);
            EXPECT_EQ(frame.nTransparent, size.width < 9);
            if (frame.nTransparent) {
                EXPECT_NE(frame.KeyColor(), pasted);
                EXPECT_EQ(frame.nBmp->Color(8, 6), frame.KeyColor());
                EXPECT_EQ(frame.nBmp->Color(6, 5), 0x0000FFu); // the frame's own
            }
        }
}

TEST_F(Commands, ACutFrameKeepsItsClearPixelsAndItsPlace)
{
    const TRect own{20, 10, 29, 17};
    for (const auto& [paste, box] :
         {std::pair("N7Click", own), std::pair("B1Click", own), std::pair("C4Click", own),
          std::pair("N8Click", TRect{0, 0, 9, 7}), std::pair("N32Click", TRect{0, 0, 40, 30}),
          std::pair("N34Click", TRect{0, 0, 40, 30})}) {
        SCOPED_TRACE(paste);
        TAnimation amn = GreenFigure();
        amn.AWidth = 40, amn.AHeight = 30;
        amn.Selected().MoveTo({own.left, own.top});
        Open(amn);
        Click("N6Click");
        Click(paste);
        const TAmnrcd& frame = Amn().Selected();
        EXPECT_EQ(frame.Box(), box);
        EXPECT_TRUE(frame.nTransparent);
        EXPECT_EQ(frame.nBmp->Color(0, 0), frame.KeyColor());
        // Finds the visible pixel by its middle, (6.5, 5.5) of 9 by 7, at either scale: 13/18 of
        // the width and 11/14 of the height give (6, 5) in the own size and (28, 23) at 40 by 30.
        EXPECT_EQ(frame.nBmp->Color(13 * box.Width() / 18, 11 * box.Height() / 14), 0x0000FFu);
    }
}

TEST_F(Commands, ACopiedFrameKeepsItsPlaceOnACroppedCanvas)
{
    Open(Numbered(1));
    Click("N50Click", {With({{"SpinEdit1", 20}, {"SpinEdit2", 10}, {"ComboBox1", 0}})});
    // Centred cropping gives (20 - 40) / 2 = -10 and (10 - 30) / 2 = -10. C4Click keeps this
    // place, while N34Click fits the picture to the small canvas.
    ASSERT_EQ(Amn().Selected().Box(), (TRect{-10, -10, 30, 20}));
    Click("C3Click");
    for (const auto& [paste, box] :
         {std::pair("C4Click", TRect{-10, -10, 30, 20}), std::pair("N34Click", TRect{0, 0, 20, 10})}) {
        Click(paste);
        EXPECT_EQ(Amn().Selected().Box(), box) << paste;
    }
}

TEST_F(Commands, AFrameThatBuildsOnOthersIsCopiedAsItPlays)
{
    TAnimation amn = Numbered(1);
    amn.Frames[0].nDisposal = dmNone;
    amn.Frames.push_back(GreenFigure().Selected());
    amn.Frames[1].MoveTo({20, 10});
    amn.Selid = 1;
    const TBitmap played = GetDHBitmap(amn, 1);
    Open(amn);
    Click("C3Click");
    Click("C4Click");
    EXPECT_EQ(Fingerprint(*Amn().Selected().nBmp), Fingerprint(played));
    // Pasting has selected the new frame, but the saved picture is to come from the one that
    // builds on the first.
    Amn().Selid = 1;
    Click("F2Click", {Choose(Path("frame.bmp"))});
    EXPECT_EQ(Fingerprint(LoadPictureFile(Path("frame.bmp")).value()), Fingerprint(played));
}

TEST_F(Commands, AnImportedAnimationLeavesTheNextPictureAsItWas)
{
    TAnimation changes = Numbered(2);
    for (TAmnrcd& frame : changes.Frames)
        frame.nDisposal = dmNone;
    changes.Frames[1].nBmp = Filled(5, 5, 7);
    WriteAnimation(changes, Path("changes.gif"));
    TAnimation amn = Numbered(2);
    amn.Frames[1].nBmp = Filled(10, 30, 9); // narrower than the canvas
    amn.Frames[1].MoveTo({15, 0});
    Open(amn);
    Click("F4Click", {Choose(Path("changes.gif"))});
    ASSERT_EQ(Amn().FrameCnt(), 4);
    EXPECT_EQ(Amn().Frames[3], amn.Frames[1]);
    EXPECT_EQ(Fingerprint(GetDHBitmap(Amn(), 2)), Fingerprint(GetDHBitmap(changes, 1)));
}

TEST_F(Commands, AnAnimationWhoseFirstFrameVanishesShowsNothingOfTheOneItIsImportedInto)
{
    TAnimation changes = Numbered(2);
    // After its first frame this animation goes back to what was there before. Alone that is an
    // empty canvas; behind the frame of the other animation, which stays, it would be that frame's
    // picture.
    changes.Frames[0].nDisposal = dmPrevious;
    changes.Frames[1].nBmp = Filled(5, 5, 7);
    WriteAnimation(changes, Path("changes.gif"));
    TAnimation amn = Numbered(1);
    amn.Frames[0].nDisposal = dmNone;
    Open(amn);
    Click("F4Click", {Choose(Path("changes.gif"))});
    EXPECT_EQ(Fingerprint(GetDHBitmap(Amn(), 2)), Fingerprint(GetDHBitmap(changes, 1)));
}

TEST_F(Commands, DeleteOneFrameAfterEveryTwo)
{
    Open(Numbered(7));
    Click("N79Click", {With({{"SpinEdit3", 2}})});
    // Two stay and the third goes, over and over: 30 and 60 are removed, and 70 begins a run that
    // is not finished.
    EXPECT_THAT(DelaysOf(Amn()), ElementsAre(10, 20, 40, 50, 70));
}

TEST_F(Commands, PropertiesOfManyFramesTakeASnapshotButTheLoopCountNone)
{
    TForm2& document = Open(Numbered(3));
    // Acts on the frames 2 and 3: 0.125 seconds are cut to 12 hundredths, and Ck2 has no effect
    // without CheckBox2. The second call acts on the first frame alone; its text is no number, so
    // the delay stays 10, but the transparency is applied.
    Click("N49Click", {With({{"SpinEdit2", 2}, {"CheckBox1", true}, {"Edit1", "0.125"}, {"Ck2", true}})});
    Click(
        "N49Click",
        {With({{"SpinEdit3", 1}, {"CheckBox1", true}, {"Edit1", ".."}, {"CheckBox2", true}, {"Ck2", true}})});
    Click("A4Click", {With({{"SpinEdit1", 3}})});
    Click("A4Click", {Ok()});
    EXPECT_EQ(Amn().FrameLoopCnt, 3);
    Amn().FrameLoopCnt = -1; // the file had none
    Click("A4Click", {Ok()});
    EXPECT_THAT(DelaysOf(Amn()), ElementsAre(10, 12, 12));
    EXPECT_TRUE(Amn().Frames[0].nTransparent && !Amn().Frames[1].nTransparent);
    EXPECT_EQ(Amn().FrameLoopCnt, 1);
    EXPECT_TRUE(document.docchanged);
    // The two steps are those of N49Click; setting the loop count adds none.
    EXPECT_EQ(document.History.Files().size(), 2);
}

// Each frame shows one figure on a white ground, and hides the one before.
TEST_F(Commands, AGroundThatTurnsClearUncoversNoOtherFrame)
{
    const int figures[] = {0x0000FF, 0x00FF00, 0xFF0000};
    const auto animation = [&] {
        TAnimation amn{3, 2};
        for (int i = 0; i < 3; ++i) {
            TBitmap picture(3, 2);
            picture.Pixels(1)[i] = PixelOf(figures[i]);
            amn.AddBmp(std::move(picture), 10).nDisposal = dmNone;
        }
        return amn;
    };
    // Looks at the second row, which begins at pixel 3 and holds the figures. A negative value is
    // a clear pixel, so frame i must show its own figure at x = i and none that an earlier frame
    // has left on the canvas.
    const auto expectalone = [&] {
        const TPlayedGif played = PlayedGif(Path("a.gif"));
        for (int i = 0; i < 3; ++i)
            for (int x = 0; x < 3; ++x)
                EXPECT_EQ(played.Screens[i].Pixels[3 + x] >= 0, x == i) << i << ' ' << x;
    };
    Open(animation());
    Click("N49Click", {With({{"CheckBox2", true}, {"Ck2", true}})});
    WriteAnimation(Amn(), Path("a.gif"));
    expectalone();

    TForm2& document = Open(animation());
    QWidget& panel = Control<QWidget>(main, "FramePanel");
    for (int i = 0; i < 3; ++i) {
        document.Select(i);
        Amn().Selected().nBackColor = {i, 1}; // the figure would turn clear
        Control<QCheckBox>(panel, "Ck2").click();
        // The key starts on the figure, and the pick moves it to the white ground at (0, 0).
        document.ArmColorPick();
        QTest::mousePress(&Control<QWidget>(document, "Image2"), Qt::LeftButton, {}, {0, 0});
    }
    EXPECT_EQ(document.History.Files().size(), 5);
    WriteAnimation(Amn(), Path("a.gif"));
    expectalone();
}

TEST_F(Commands, ACutOutThatReplacesAFrameUncoversNoOther)
{
    Open(GreenFigure());
    Click("C3Click");
    TAnimation amn = Numbered(2, 1);
    amn.Frames[0].nDisposal = dmNone;
    Open(amn);
    Click("N32Click");
    WriteAnimation(Amn(), Path("a.gif"));
    // The corner of the pasted picture is clear. It must show the empty canvas and not the first
    // frame, although that one was set to stay.
    EXPECT_LT(PlayedGif(Path("a.gif")).Screens[1].Pixels[0], 0);
}

TEST_F(Commands, ThatChangeNothingRecordNoStep)
{
    // The last two frames are equal and indexed, as from a file.
    TAnimation amn = Numbered(4, 2);
    amn.Frames[2].nBmp = amn.Frames[3].nBmp =
        ReduceColors(*amn.Frames[3].nBmp, TBitmap::SystemPalette(), false);
    amn.Frames[2].nStop = 40;
    TForm2& document = Open(amn);
    // In 24 bits the picture differs from the indexed frame in its format but not in its colours,
    // and pasting it must count as no change.
    QGuiApplication::clipboard()->setImage(In24Bits(*Amn().Selected().nBmp).View().copy());
    for (const auto& [handler, dialogs] :
         std::initializer_list<std::pair<const char*, QList<TUser>>>{{"N51Click", {}},
                                                                     {"N32Click", {}},
                                                                     {"S2Click", {Ok()}},
                                                                     {"N50Click", {Ok()}},
                                                                     {"N50Click", {Cancel}},
                                                                     {"N85Click", {}}}) {
        SCOPED_TRACE(handler);
        Click(handler, dialogs);
        EXPECT_FALSE(document.docchanged || document.UnDoHistory());
    }
    EXPECT_EQ(Amn().Selid, 3); // the frame has moved all the same
}

TEST_F(Commands, SlimmingThatCropsNothingSaysSoAndRecordsOnlyRemovals)
{
    // The last frame needs the canvas that the second erases.
    TAnimation amn = Numbered(3);
    amn.Frames[2].nTransparent = true;
    TForm2& document = Open(amn);
    Click("N45Click");
    EXPECT_FALSE(document.docchanged || document.UnDoHistory());
    // Done directly and not by a command, so the history has no step for it. The two equal frames
    // that are left are joined, 10 + 20 = 30.
    Amn().Frames.resize(1);
    Amn().AddBmp(*Amn().Selected().nBmp, 20);
    Click("N45Click");
    EXPECT_THAT(DelaysOf(Amn()), ElementsAre(30));
    EXPECT_TRUE(document.docchanged && document.UnDoHistory());
    EXPECT_EQ(messages.size(), 2);
}

TEST_F(Commands, ExportedSheetIsImportedAsTheSamePictures)
{
    Open(Numbered(8, 0, {5, 3}));
    // The name holds the size of a frame and the mean delay: 10 to 80 hundredths give 45, which is
    // 450 milliseconds. Eight frames of 5 by 3 fill four columns and two rows, 20 by 6.
    const QString sheet = Path("opened_5x3_450.bmp");
    Click("N74Click", {Ok(), [](QDialog&) { return QDialog::Accepted; }});
    EXPECT_EQ(SizeOf(LoadPictureFile(sheet).value()), TSize(20, 6));
    Click("N76Click", {Choose(sheet), With({{"Edit1", ""}})});
    EXPECT_EQ(messages.size(), 1);
    EXPECT_EQ(main.Documents().size(), 1u);
    Click("N76Click", {Choose(sheet), Ok()});
    ASSERT_EQ(DelaysOf(Amn()), std::vector(8, 45));
    for (int i = 0; i < 8; ++i)
        EXPECT_EQ(Fingerprint(*Amn().Frames[i].nBmp), Fingerprint(Filled(5, 3, i + 1)));

    // This name has no such values, so the proposed ones apply: four rows of 60 / 4 = 15 and a
    // delay of 10.
    Click("N76Click", {Choose(Picture(81, 60)), Ok()});
    EXPECT_EQ(Amn().Size(), TSize(81, 15));
    EXPECT_EQ(DelaysOf(Amn()), std::vector(4, 10));
}

TEST_F(Commands, PicturesAreFittedAndAligned)
{
    Click("PicturesToAnimationClick", {Listing({Picture(40, 40), Picture(1600, 1200), Picture(20, 10), Gif()},
                                               With({{"Edit1", "0.25"}}))});
    EXPECT_EQ(Amn().Size(), TSize(800, 600));
    // The largest picture, 1600 by 1200, is halved and fills the canvas. The square one is scaled
    // to the full height and centred, (800 - 600) / 2 = 100; the one of 20 by 10 keeps its size,
    // and the frames of the GIF keep their places.
    EXPECT_THAT(Boxes(), ElementsAre(TRect(100, 0, 700, 600), TRect(0, 0, 800, 600),
                                     TRect(390, 295, 410, 305), TRect(0, 0, 8, 6), TRect(3, 4, 8, 6)));
    EXPECT_THAT(DelaysOf(Amn()), ElementsAre(25, 25, 25, 10, 77));

    // Deletes a listed file just before OK, so that it can no longer be read; the others must
    // still come in.
    const TUser lose = [&](QDialog& dialog) {
        QFile::remove(Picture(3, 3));
        return With({{"SpinEdit1", 10}, {"CheckBox1", false}, {"ComboBox1", 5}, {"Ck1", true}})(dialog);
    };
    Click("PicturesToAnimationClick", {Listing({Picture(3, 3), Gif(), Picture(20, 10)}, lose)});
    EXPECT_EQ(Amn().Size(), TSize(8, 6));
    // At the bottom right of 8 by 6, unscaled: 8 - 20 = -12 and 6 - 10 = -4.
    EXPECT_EQ(Boxes().back(), TRect(-12, -4, 8, 6));
    EXPECT_TRUE(Amn().Frames.back().nTransparent && main.ActiveDocument()->docchanged);
    EXPECT_EQ(main.ActiveDocument()->Caption(), "未命名动画 2");
}

TEST_F(Commands, ClearPartsOfAPictureStayClear)
{
    TBitmap sticker(9, 7, 32);
    sticker.Fill(255); // white, as the ground that the program shows
    // The only clear pixel. The key must come from it, since all the others are visible and white;
    // a key taken from the corner (0, 0) would make them vanish.
    sticker.Pixels32(0)[8] = {};
    for (const char* name : {"sticker.png", "sticker.gif"}) { // many saved stickers have a wrong name
        ReplaceFile(Path(name), WritePng(sticker));
        QGuiApplication::clipboard()->setImage(QImage(Path(name)));
        const TUser file = Choose(Path(name));
        const std::pair<const char*, QList<TUser>> cases[] = {
            {"O1Click", {file}},
            {"F4Click", {file}},
            {"N76Click", {file, Ok()}},
            {"N8Click", {}},
            {"PicturesToAnimationClick", {Listing({Path(name)}, With({{"Ck1", true}}))}}};
        for (const auto& [handler, users] : cases) {
            SCOPED_TRACE(handler);
            Click(handler, users);
            const TAmnrcd& frame = Amn().Selected();
            EXPECT_TRUE(frame.nTransparent);
            EXPECT_EQ(frame.nBackColor, TPoint(8, 0));
            EXPECT_EQ(frame.nBmp->Color(0, 0), clWhite);
            EXPECT_NE(frame.KeyColor(), clWhite);
        }
    }
}

TEST_F(Commands, PictureListStaysOpenAfterAnError)
{
    // The result stays Rejected as long as the dialog refuses OK. First the text is no number, and
    // no document is made. Then the GIF, broken after it was listed, stops the import: the picture
    // before it has become a frame of 1 second, and the one after it is left out.
    const TUser fail = [&](QDialog& dialog) {
        EXPECT_EQ(With({{"Edit1", "1.."}})(dialog), QDialog::Rejected);
        EXPECT_FALSE(main.ActiveDocument());
        ReplaceFile(Gif(), "GIF");
        EXPECT_EQ(With({{"Edit1", "1"}})(dialog), QDialog::Rejected);
        return QDialog::Rejected;
    };
    Click("PicturesToAnimationClick", {Listing({Picture(3, 3), Gif(), Picture(4, 4)}, fail)});
    EXPECT_THAT(DelaysOf(Amn()), ElementsAre(100));
    Click("PicturesToAnimationClick", {Ok()});
    EXPECT_EQ(messages.size(), 3);
}

TEST_F(Commands, AboutShowsOnlyTheAddressesThatAreSet)
{
    RegWriteStr("Web", "Mail", "help@example.org");
    // The checks run before OK, while the dialog still exists. Only the mail address is set here,
    // so Label7 must not have been made.
    Click("A6Click", {Ok([](QDialog& about) {
              EXPECT_TRUE(about.findChild<QLabel*>("Label5") && !about.findChild<QLabel*>("Label7"));
          })});
    RegDelValue("Web", "Mail");
}
