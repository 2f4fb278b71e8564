/*
 * Drives the dialog behind N15Click, which puts blended frames between the selected frame and a
 * target, and checks what reaches the animation. A test opens an animation, hands Click the
 * answers for the dialogs in the order in which they open, and then reads the result through
 * Amn(). Refused input, the running preview and frames of unequal size and place are covered too.
 */
#include "../animator/animator_test.h"
#include "animation/playing.h"
#include "animgen/generator.h"
#include "codecs/pictures.h"
#include "platform/canvas.h"
#include "platform/files.h"

using namespace kvatmake;
using testing::ElementsAre;

namespace
{
using TransitionDialog = AnimatorTest;

void Type(QDialog& dialog, const QString& seconds)
{
    QLineEdit& edit = Control<QLineEdit>(dialog, "Edit1");
    edit.clear();
    QTest::keyClicks(&edit, seconds);
}
}

TEST_F(TransitionDialog, InsertsItsFramesAsOneStep)
{
    TAnimation amn = Numbered(3, 1);
    amn.Selected().MoveTo({3, 4});
    amn.Frames[2].nBmp = Filled(9, 9, 3);
    TForm2& document = Open(amn);
    Click("N15Click", {Ok([](QDialog& dialog) {
              Control<QListWidget>(dialog, "ListBox1").setCurrentRow(20); // a wipe from the left
              Control<QComboBox>(dialog, "Cb1").setCurrentText("2 帧");
              Type(dialog, "0.125");
          })});
    // The typed 0.125 s is 12.5 hundredths and is stored as 13. Both new frames follow the
    // selected frame 1, and the last of them, 3, becomes the selected one.
    EXPECT_THAT(DelaysOf(Amn()), ElementsAre(10, 20, 13, 13, 30));
    EXPECT_EQ(Amn().Selid, 3);
    const TAmnrcd& half = Amn().Frames[2];
    // The target is only 9 x 9, yet the new frames take the place and the 40 x 30 size of the
    // selected one. Half of the wipe covers columns 0 to 19, so column 19 shows the target's 3 and
    // column 20 still the source's 2.
    EXPECT_EQ(half.Box(), (TRect{3, 4, 43, 34}));
    EXPECT_EQ(half.nBmp->Color(19, 29), 3);
    EXPECT_EQ(half.nBmp->Color(20, 29), 2);
    EXPECT_TRUE(document.docchanged);
    ASSERT_TRUE(document.UnDoHistory());
    EXPECT_THAT(DelaysOf(Amn()), ElementsAre(10, 20, 30));
}

TEST_F(TransitionDialog, RefusesABadDelayAndAMissingTargetAndGoesOn)
{
    TForm2& document = Open(Numbered(1));
    ASSERT_TRUE(ReplaceFile(Path("target.png"), WritePng(Filled(5, 5, 77))));
    const TUser user = Ok([&](QDialog& dialog) {
        Type(dialog, "0..1");
        dialog.accept();
        Type(dialog, "0.001");
        dialog.accept();
        // Only 0..1 is refused as a delay; 0.001 passes that check and meets the missing target
        // instead. Neither attempt may leave an undo file or stop the preview timer.
        EXPECT_THAT(messages, ElementsAre(testing::_, "请首先设置目标图像！"));
        EXPECT_TRUE(document.History.Files().isEmpty());
        EXPECT_TRUE(Control<QTimer>(dialog, "kvTimer1").isActive());
        Control<QPushButton>(dialog, "Button1").click();
    });
    Click("N15Click", {user, Choose(Path("target.png"))});
    ASSERT_EQ(Amn().FrameCnt(), 11);
    // A delay of 0.001 s would be a tenth of the unit, so it is held at 1.
    EXPECT_EQ(Amn().Selected().nStop, 1);
    EXPECT_EQ(Amn().Selected().nBmp->Color(39, 29), 77);
}

TEST_F(TransitionDialog, PreviewLoopsOnSmallPicturesAtTheTypedDelay)
{
    TAnimation amn = Numbered(2, 0, {2000, 1});
    amn.Frames[0].nBmp = Filled(2000, 1, 0);
    amn.Frames[1].nBmp = Filled(2000, 1, 100);
    Open(amn);
    const TUser user = [](QDialog& dialog) {
        QTimer& timer = Control<QTimer>(dialog, "kvTimer1");
        Type(dialog, "0.05");
        EXPECT_EQ(Control<QLineEdit>(dialog, "Edit1").text(), "0.05");
        EXPECT_EQ(timer.interval(), 50);
        Control<QComboBox>(dialog, "Cb1").setCurrentText("2 帧");
        const TBitmap& shown = Control<TAnimationPreview>(dialog, "PB").Picture();
        std::vector<TColor> faded;
        for (int step = 0; step < 6; ++step) {
            QMetaObject::invokeMethod(&timer, "timeout");
            faded.push_back(shown.Color(0, 0));
        }
        // Two frames make steps of 50. The preview goes on from 10 to 60, and as the next step
        // would pass 100 it starts again at 0.
        EXPECT_THAT(faded, ElementsAre(10, 60, 0, 50, 100, 0));
        EXPECT_EQ(shown.Box(), (TRect{0, 0, 337, 1}));
        return QDialog::Rejected;
    };
    Click("N15Click", {user});
    EXPECT_EQ(Amn().FrameCnt(), 2);
}

TEST_F(TransitionDialog, ACutOutTurnsIntoTheNextOneWhereThatLies)
{
    const auto cutout = [](int width, int height, TColor color) {
        TBitmap picture = Filled(width, height, 1); // the clear colour
        // The margins differ between opposite sides, 2 and 3 across, 1 and 3 down, so a shifted
        // picture is noticed.
        TCanvas(picture).Draw(2, 1, Filled(width - 5, height - 4, color));
        return picture;
    };
    TAnimation amn{40, 30};
    amn.AddBmp(cutout(40, 30, 99), 10, true);
    amn.AddBmp(cutout(12, 8, 77), 10, true).MoveTo({20, 10});
    ASSERT_TRUE(ReplaceFile(Path("target.png"), WritePng(Filled(5, 5, 77))));
    const auto choose = [](QDialog& dialog) { Control<QPushButton>(dialog, "Button1").click(); };
    for (int i = 0; i < 2; ++i) {
        amn.Selid = 0;
        Open(amn);
        Click("N15Click", {Ok()});
        const int last = Amn().Selid;
        ASSERT_EQ(last, 10);
        // The last new frame must already look like the frame after it, which lies elsewhere and
        // has another size.
        EXPECT_TRUE(LooksLike(TPlayer().Play(Amn(), last), TPlayer().Play(Amn(), last + 1))) << i;
        // A picture from a file goes where the selected frame lies.
        Open(amn);
        Click("N15Click", {Ok(choose), Choose(Path("target.png"))});
        EXPECT_EQ(Amn().Selected().Box(), amn.Frames[0].Box());
        // The second round goes from the small frame to the large one.
        std::swap(amn.Frames[0], amn.Frames[1]);
    }
}
