/*
 * Checks how a short animated picture is laid over a range of frames, first through LayOverlay and
 * OverlayBox directly, then through the dialog. Dots builds overlays whose frames differ by one
 * pixel and DotsOn reads those pixels back, so a result tells which overlay frame landed on which
 * base frame. Where the overlay changes in the middle of a base frame, that frame is split and its
 * delay shared out among the parts. The dialog tests add the question about extending the
 * animation, undo, and files that must be refused before anything is changed.
 */
#include "animgen/overlay.h"

#include "../animator/animator_test.h"
#include "animation/playing.h"
#include "animgen/generator.h"
#include "platform/files.h"
#include "support/golden.h"

using namespace kvatmake;
using testing::ElementsAre;

namespace
{
constexpr TColor Ink = 100;

// Frame r shows one pixel of the colour Ink + r at (r, 0) and is transparent elsewhere.
TGIFImage Dots(const std::vector<int>& delays, int disposal = dmBackground)
{
    TGIFImage gif;
    gif.Width = 40;
    gif.Height = 30;
    for (int r = 0; r < int(delays.size()); ++r) {
        TBitmap dot(1, 1, 8);
        // Entry 0 is the transparent one, named by the last field of the frame below; Fill(1) uses
        // entry 1 alone, so the dot itself is opaque.
        dot.SetPalette({0xFF00FF, Ink + r});
        dot.Fill(1);
        gif.Frames.push_back({dot, r, 0, delays[r], disposal, 0});
    }
    return gif;
}

std::vector<int> DotsOn(const TAmnrcd& frame)
{
    std::vector<int> dots;
    // Columns 0 to 8 are read, so a tenth overlay frame would go unnoticed.
    for (int r = 0; r < 9; ++r)
        if (frame.nBmp->Color(r, 0) == Ink + r)
            dots.push_back(r);
    return dots;
}

std::vector<int> Numbers(const QString& list)
{
    std::vector<int> numbers;
    for (const QString& number : list.split(','))
        numbers.push_back(number.toInt());
    return numbers;
}

void TimeLine(TScene& s)
{
    const std::vector<int> delays = Numbers(s.Text(0));
    TAnimation amn = Numbered(int(delays.size()));
    for (int i = 0; i < amn.FrameCnt(); ++i)
        amn.Frames[i].nStop = delays[i];
    LayOverlay(amn, Dots(Numbers(s.Text(1))), {s.Int(2), s.Int(3), {}, s.Bool(4)});
    QStringList frames;
    // One frame reads base,dot,delay: "0,1,15" is base frame 0 under dot 1 for 15 hundredths of a
    // second, and "-" stands for no dot. Numbered fills frame i with colour i + 1, hence the - 1,
    // and (9, 9) lies clear of the row of dots.
    for (const TAmnrcd& frame : amn.Frames)
        frames << QString("%1,%2,%3")
                      .arg(frame.nBmp->Color(9, 9) - 1)
                      .arg(DotsOn(frame).empty() ? "-" : QString::number(DotsOn(frame)[0]))
                      .arg(frame.nStop);
    s.Answer("frames", frames.join(';'));
}

void Box(TScene& s)
{
    // The first column holds either the word fit or the number of an alignment.
    const TOverlayPlace place = s.Text(0) == "fit" ? TOverlayPlace{TOverlayPlace::Fitted}
                                                   : TOverlayPlace{TOverlayPlace::Aligned, s.Int(0)};
    const TRect box = OverlayBox(place, {s.Int(3), s.Int(4)}, {s.Int(1), s.Int(2)});
    s.Answer("place", QString("%1,%2,%3,%4").arg(box.left).arg(box.top).arg(box.Width()).arg(box.Height()));
}

using OverlayDialog = AnimatorTest;
}

TEST(Overlay, GivesTheKnownResults)
{
    CheckTable("transitions.tsv", {{"OverlayTimeLine", TimeLine}, {"OverlayBox", Box}});
}

TEST(Overlay, KeepsItsOwnTiming)
{
    const struct
    {
        // Numbered gives frame i a delay of 10 * (i + 1). In the second case the base changes at
        // 10 and ends at 30 while the overlay changes at 25, which leaves 10, 15 and 5. In the
        // last case a delay of 0 counts as 1, so the overlay loops through the 10 hundredths in
        // ten parts.
        int frames;
        std::vector<int> overlay, delays;
    } cases[] = {{1, {20, 20, 5}, {20, 20, 5}}, // an only frame is extended unasked
                 {2, {25, 25}, {10, 15, 5}},    // cut off
                 {2, {3}, {10, 20}},            // a still overlay splits nothing
                 {1, {0, 0}, std::vector<int>(10, 1)}};
    for (const auto& [frames, overlay, delays] : cases) {
        TAnimation amn = Numbered(frames);
        LayOverlay(amn, Dots(overlay), {0, frames - 1});
        EXPECT_EQ(DelaysOf(amn), delays);
    }
}

TEST(Overlay, RefusesToSplitAnEndlessDelay)
{
    TAnimation amn = Numbered(1);
    // Split at each hundredth, this delay would need two thousand million frames, so an exception
    // has to come before they are made.
    amn.Selected().nStop = 2'000'000'000;
    EXPECT_THROW(LayOverlay(amn, Dots({1, 1}), {0, 0}), TAnimationError);
}

TEST(Overlay, IsLaidOnAsItPlaysAndLeavesNoTrail)
{
    // Black outlines beside a transparent entry that is black too; the second frame adds to the first.
    TGIFImage sticker = Dots({10, 10}, dmNoDisposal);
    for (TGIFFrame& frame : sticker.Frames)
        frame.Image.SetPalette({clBlack, clBlack});
    TAnimation amn{40, 30};
    for (int i = 0; i < 2; ++i) {
        TAmnrcd& frame = amn.AddBmp(Filled(10, 10, 1 + i), 10, i == 0);
        frame.MoveTo({20 * i, 0});
    }
    amn.Frames[0].nDisposal = dmNone;
    // KeepPlaying compares with the animation as it was, so the copy must be taken before the
    // overlay is laid on.
    const TAnimation before = amn;
    LayOverlay(amn, sticker, {0, 1});
    KeepPlaying(before, amn);
    ASSERT_EQ(amn.FrameCnt(), 2);
    for (int i = 0; i < 2; ++i) {
        const TShown shown = TPlayer().Play(amn, i);
        for (int x = 0; x < 40; ++x) {
            // The overlay's first dot stays under its second, so frame 0 is black at x = 0 and
            // frame 1 at x = 0 and 1. The base adds only its second patch, at 20 to 29, because
            // the first is filled with its own key colour.
            const bool black = x <= i, patch = i == 1 && x >= 20 && x < 30;
            EXPECT_EQ(shown.Clear.Row(0)[x], !black && !patch) << i << ' ' << x;
            EXPECT_TRUE(!black || shown.Colors.Color(x, 0) == clBlack);
        }
    }
}

TEST_F(OverlayDialog, SnowKeepsTheTimeOfBothFramesAndUndoes)
{
    TForm2& document = Open(Numbered(2, 1, {200, 150}));
    const TUser snow = Ok([](QDialog& dialog) {
        QListWidget& list = Control<QListWidget>(dialog, "ListBox1");
        EXPECT_GE(list.count(), 7);
        list.setCurrentItem(list.findItems("飘雪.gif", Qt::MatchExactly).value(0));
    });
    answer = QMessageBox::No;
    Click("ComposeAnimationClick", {snow});
    // The snow changes at 8, 16 and 24 and the base at 10, which cuts the 30 hundredths into 8, 2,
    // 6, 8 and 6. The selected frame 1 began at 10, so the selection moves to part 2.
    EXPECT_THAT(DelaysOf(Amn()), ElementsAre(8, 2, 6, 8, 6));
    EXPECT_EQ(Amn().Selid, 2);
    ASSERT_TRUE(document.UnDoHistory());
    EXPECT_THAT(DelaysOf(Amn()), ElementsAre(10, 20));

    answer = QMessageBox::Yes;
    Click("ComposeAnimationClick", {snow});
    // With Yes the animation grows from 30 to 192 hundredths. The two messages are one question
    // for each of the two runs.
    EXPECT_EQ(GetOldGifTime(Amn()), 192);
    EXPECT_EQ(messages.size(), 2);
}

TEST_F(OverlayDialog, RefusesADamagedFileBeforeTheSnapshot)
{
    TGIFImage farout = Dots({1});
    farout.Width = farout.Height = 0; // a reader takes the size from the frame
    farout.Frames[0].Left = farout.Frames[0].Top = 65000;
    TForm2& document = Open(Numbered(2));
    // The first file has a header and an end mark but no frame; its length is given because the
    // text contains zero bytes. The second would need a canvas of 65001 by 65001. Both must fail
    // before the document writes an undo file.
    for (const QByteArray& file : {QByteArray("GIF89a\1\0\1\0\0\0\0;", 14), WriteGif(farout)}) {
        ASSERT_TRUE(ReplaceFile(Path("bad.gif"), file));
        Click("ComposeAnimationClick",
              {Ok([](QDialog& dialog) { Control<QPushButton>(dialog, "Button1").click(); }),
               Choose(Path("bad.gif"))});
    }
    EXPECT_THAT(messages, ElementsAre("载入动画失败！", "载入动画失败！"));
    EXPECT_TRUE(document.History.Files().isEmpty());
}

TEST_F(OverlayDialog, PreviewPlaysAndLoops)
{
    TAnimationPreview preview(nullptr, "Image1", {50, 50});
    preview.Play(Dots({1, 1}));
    // Dot 1 is awaited first: dot 0 is also the starting picture, so finding it proves a loop only
    // after dot 1 has been seen.
    for (const int dot : {1, 0})
        EXPECT_TRUE(QTest::qWaitFor([&] { return DotsOn({.nBmp = preview.Picture()}) == std::vector{dot}; }));
}
