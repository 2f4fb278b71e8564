/*
 * Checks text that is drawn, animated and written into frames, from single drawing functions up to
 * the dialogs that use them. Pictures are compared by fingerprint where they must be equal, and by
 * the box of their ink where only the place matters, since glyph shapes depend on the font.
 * DrawTextScene hands its frames to a callback one by one, and FramesOf gathers them for the
 * tests. The dialog tests run commands by handler name and then look at delays, selection, boxes
 * and key colours of the open animation. The last part does the same for animations made from
 * timed lyrics.
 */
#include "animation/pictures.h"
#include "animator/animator_test.h"
#include "animgen/generator.h"
#include "animgen/lyrics_animation.h"
#include "animgen/text_controls.h"
#include "animgen/text_motion.h"
#include "platform/files.h"
#include "platform/numbers.h"
#include "support/golden.h"
#include "support/test_data.h"
#include "ui/content_list.h"

using namespace kvatmake;
using testing::ElementsAre;

namespace
{
// The box of all pixels that differ from the ground.
TRect InkOf(const TBitmap& bmp, TColor ground = clWhite)
{
    // Starts empty and stays so if nothing differs, which the tests use as the sign of a picture
    // without text. The right and bottom edges are exclusive: one pixel at (3, 4) gives {3, 4, 4,
    // 5}.
    TRect box;
    for (int y = 0; y < bmp.Height(); ++y)
        for (int x = 0; x < bmp.Width(); ++x)
            if (bmp.Color(x, y) != ground)
                box = United(box, {x, y, x + 1, y + 1});
    return box;
}

std::vector<TBitmap> FramesOf(const TTextScene& scene, const QString& txt, const TTextLook& look)
{
    std::vector<TBitmap> frames;
    // The position {20, 20} must match the one at which the tests draw their resting text, or the
    // fingerprints could not agree.
    DrawTextScene(scene, TBitmap(200, 100), txt, look, {20, 20},
                  [&](TBitmap frame, int) { frames.push_back(frame); });
    return frames;
}

QString SomeStyle()
{
    return ListContent("LayerStyle", {"*.style"}).at(0).Path;
}

void Type(QDialog& dialog, const QString& text)
{
    Control<QPlainTextEdit>(dialog, "Memo1").setPlainText(text);
}

void TextMotionRow(TScene& s)
{
    const TTextScene scene{TMotionKind(s.Int(0)), s.Bool(1), s.Int(2)};
    const auto point = [](TPoint p) { return QString("%1,%2").arg(p.x).arg(p.y); };
    QStringList frames;
    for (const TTextStep& step :
         TextMotion(scene, {{s.Int(3), s.Int(4)}, {s.Int(5), s.Int(6)}, {s.Int(7), s.Int(8)}, s.Int(9)}))
        frames << QString("%1:").arg(step.k) +
                      (scene.Kind < mkFade    ? point(step.At)
                       : scene.Kind == mkFade ? QString::number(Round(step.Opacity * 1000))
                       : scene.Kind < mkGrow  ? point(step.At) + "," + point(step.SecondHalf)
                                              : QString::number(step.FontSize));
    s.Answer("frames", frames.join(';'));
}

void LyricsDelaysRow(TScene& s)
{
    TLRCList lyrics;
    for (const QString& time : s.Text(0).split(','))
        lyrics.LRCs.push_back({time.toUInt(), {}});
    lyrics.nOffset = s.Int(1);
    QStringList delays;
    for (const int delay : LyricsDelays(lyrics, s.Int(2)))
        delays << QString::number(delay);
    s.Answer("delays", delays.join(','));
}
}

TEST(TextAnimation, GivesTheKnownResults)
{
    CheckTable("transitions.tsv", {{"TextMotion", TextMotionRow},
                                   {"LyricsDelays", LyricsDelaysRow},
                                   {"CutBitmap", [](TScene& s) { CutBitmap(s.dst = s.src); }},
                                   {"ReDrawBmp", [](TScene& s) { ReDrawBmp(s.dst = s.src, s.Color(0)); }}});
}

TEST(TextAnimation, EveryEntranceEndsAtRestAndEveryExitWithoutText)
{
    for (const QString& style : {QString(), SomeStyle()}) {
        const TTextLook look{{.Size = 20}, true, style};
        TBitmap rest(200, 100);
        DrawGoodTextToCanvas(20, 20, "A&b 中\n文", look, 1, rest);
        // Without this, a text that failed to draw at all would make the comparisons below pass on
        // blank pictures.
        ASSERT_FALSE(InkOf(rest).Empty());
        for (int kind = mkLeft; kind <= mkShrink; ++kind) {
            SCOPED_TRACE(kind);
            const auto in = FramesOf({TMotionKind(kind), false, 3}, "A&b 中\n文", look);
            // With three frames the entrance must still be under way in the second and at rest in
            // the third. An exit is tested by its last frame alone, which must have no ink left.
            EXPECT_NE(Fingerprint(in[1]), Fingerprint(rest));
            EXPECT_EQ(Fingerprint(in[2]), Fingerprint(rest));
            EXPECT_TRUE(InkOf(FramesOf({TMotionKind(kind), true, 3}, "A&b 中\n文", look).back()).Empty());
        }
    }
}

TEST(TextAnimation, EffectsFollowATextThatIsTypedOn)
{
    for (const TContentFile& style : ListContent("LayerStyle", {"*.style"})) {
        const TTextLook look{{.Size = 20}, true, style.Path};
        TStyledText typed(TBitmap(120, 40)), whole(TBitmap(120, 40));
        // The text is set twice on the same object, so anything an effect kept from "H" would show
        // up as a difference from the text set in one go.
        typed.SetText("H", look);
        typed.SetText("HELLO", look);
        whole.SetText("HELLO", look);
        EXPECT_EQ(Fingerprint(typed.Flattened()), Fingerprint(whole.Flattened())) << style.Path.toStdString();
    }
}

TEST(TextAnimation, ShrinksTinyAndEmptyTexts)
{
    EXPECT_TRUE(InkOf(FramesOf({mkShrink, false, 2}, "", {}).front()).Empty());
    TBitmap last;
    // Each frame replaces the one before, so the last frame remains after the call. A single dot
    // is about the smallest text that still has ink to lose when it is scaled.
    DrawTextScene({mkShrink, false, 3}, TBitmap(1280, 720), ".", {{.Size = 28}}, {600, 300},
                  [&](TBitmap frame, int) { last = std::move(frame); });
    EXPECT_FALSE(InkOf(last).Empty());
}

TEST(TextAnimation, SplitsLikeACheckerboard)
{
    auto [A, B] = MergeHalves("ab中\nc😀", {.Size = 28});
    const QRegularExpression blanks(" +");
    // Characters alternate along a line and the next line starts the other way round: a and 中 go
    // to A, b to B, then c to B and the emoji to A. The emoji takes two QChars but counts as one
    // character. Left-out characters become spaces whose number may vary with their width, so each
    // run is reduced to one mark.
    EXPECT_EQ(A.replace(blanks, "_"), "a_中\n_😀");
    EXPECT_EQ(B.replace(blanks, "_"), "_b_\nc_");
}

TEST(TextAnimation, BlendsAndClipsPlainText)
{
    const TTextLook hard{{.Size = 30, .Color = ColorOf(255, 0, 0)}, false};
    TBitmap half(100, 60);
    DrawGoodTextToCanvas(0, 0, "国&", hard, 0.5, half);
    std::set<TColor> colors;
    for (int y = 0; y < half.Height(); ++y)
        for (int x = 0; x < half.Width(); ++x)
            colors.insert(half.Color(x, y));
    // Half of pure red over white gives 255 * 0.5, rounded to 128, in green and blue. Exactly two
    // colours also proves that the edges are not smoothed. The set is sorted by TColor value,
    // where red is the low byte, so the pink comes before white.
    EXPECT_THAT(colors, ElementsAre(ColorOf(255, 128, 128), clWhite));

    TBitmap whole(100, 60), part(20, 20);
    DrawGoodTextToCanvas(0, 0, "国&", {hard.Font}, 1, whole);
    // Drawing 13 to the left and 17 up on a small bitmap must give the same pixels as cutting that
    // part out of the large one, so clipping may not move or reshape the glyphs.
    DrawGoodTextToCanvas(-13, -17, "国&", {hard.Font}, 1, part);
    EXPECT_EQ(Fingerprint(part), Fingerprint(Cropped(whole, {13, 17, 33, 37})));
}

TEST(TextAnimation, KeepsTheLastLetterWhole)
{
    for (const int style : {0, int(fsBold), int(fsItalic), fsBold | fsItalic}) {
        const TTextLook look{{.Name = "幼圆", .Size = 60, .Style = uint8_t(style)}};
        TBitmap last(200, 120), followed(200, 120);
        DrawGoodTextToCanvas(20, 5, "Wf", look, 1, last);
        // The spaces add room but no ink. If the f, which leans over its own width in italics,
        // were cut off at the end of the text, the two pictures would differ.
        DrawGoodTextToCanvas(20, 5, "Wf  ", look, 1, followed);
        EXPECT_EQ(Fingerprint(last), Fingerprint(followed)) << style;
    }
}

using TextDialogs = AnimatorTest;

TEST_F(TextDialogs, InsertsAnEntranceAndAnExit)
{
    TForm2& document = Open(Numbered(3, 1, {120, 60}));
    Click("T2Click", {[&](QDialog& dialog) {
              Control<QPushButton>(dialog, "Button1").click();
              Type(dialog, "你好");
              // Up to the check of the history, each accept meets one setting that must not pass:
              // no motion chosen, a lone point as a number, a letter in Cb2, or far too many
              // frames. The setting is then corrected, so that the next attempt fails for its own
              // reason only.
              Control<QCheckBox>(dialog, "Ck1").setChecked(false);
              dialog.accept();
              Control<QCheckBox>(dialog, "Ck1").setChecked(true);
              Control<QListWidget>(dialog, "ListBox2").setCurrentRow(mkTop);
              Control<TSpinEdit>(dialog, "SpinEdit1").SetValue(2);
              Control<TSpinEdit>(dialog, "SpinEdit2").SetValue(2); // also chooses the exit
              Control<QLineEdit>(dialog, "Edit1").setText("0.125");
              Control<QLineEdit>(dialog, "Edit2").setText(".");
              dialog.accept();
              Control<QLineEdit>(dialog, "Edit2").setText("2");
              Control<QComboBox>(dialog, "Cb2").setEditText("x");
              dialog.accept();
              Control<QComboBox>(dialog, "Cb2").setEditText("20");
              Control<TSpinEdit>(dialog, "SpinEdit1").SetValue(999'999'999);
              dialog.accept();
              Control<TSpinEdit>(dialog, "SpinEdit1").SetValue(2);
              EXPECT_TRUE(document.History.Files().isEmpty());

              Control<QPushButton>(dialog, "BitBtn3").click();
              std::vector<int> delays;
              for (const TGIFFrame& frame : Control<TAnimationPreview>(dialog, "Image1").Gif().Frames)
                  delays.push_back(frame.Delay);
              // The text "0.125" in seconds becomes 12 hundredths and "2" becomes 200.
              EXPECT_THAT(delays, ElementsAre(12, 12, 200, 12, 12, 200));
              return Ok()(dialog);
          }});
    EXPECT_EQ(messages.size(), 5);
    // The old delays 10, 20 and 30 are still there, with five new frames after the selected frame
    // 1. They take places 2 to 6, and the last of them ends up selected.
    EXPECT_THAT(DelaysOf(Amn()), ElementsAre(10, 20, 12, 200, 200, 12, 12, 30));
    EXPECT_EQ(Amn().Selid, 6);
    // The new frames continue the picture of frame 1, which Numbered filled with colour 2, so that
    // is the ground here. Left and right edge add up to the width of 120 when the text is centred.
    const TRect ink = InkOf(*Amn().Frames[3].nBmp, 2);
    EXPECT_NEAR(ink.left + ink.right, 120, 6);
    EXPECT_TRUE(document.docchanged && document.UnDoHistory() && Amn().FrameCnt() == 3);
}

TEST_F(TextDialogs, KeepsTheChosenStyleUntilItIsCleared)
{
    Open(AnimationOf(TBitmap(120, 60)));
    // Picks a row in the list of styles that Button1 opens; row 0 stands for no style.
    const auto row = [](int row) {
        return Ok([row](QDialog& list) { Control<QListWidget>(list, "LB").setCurrentRow(row); });
    };
    const auto user = [](int lists) {
        return Ok([lists](QDialog& dialog) {
            Type(dialog, "字");
            for (int i = 0; i < lists; ++i)
                Control<QPushButton>(dialog, "Button1").click();
        });
    };
    const auto rest = [&](const QList<TUser>& users) {
        // Every run adds frames, so the selection goes back to the untouched first frame to give
        // all runs the same start.
        Amn().Selid = 0;
        Click("T2Click", users);
        return Fingerprint(*Amn().Selected().nBmp);
    };
    const QString plain = rest({user(0)}), styled = rest({user(1), row(1)});
    EXPECT_NE(plain, styled);
    // Opening the list a second time and accepting it without a choice must keep the style; only
    // choosing row 0 takes it away.
    EXPECT_EQ(rest({user(2), row(1), Ok()}), styled);
    EXPECT_EQ(rest({user(2), row(1), row(0)}), plain);
}

TEST_F(TextDialogs, BurnsDraggedTextIntoEveryOtherFrame)
{
    // The later frames are small patches over the first, whose white is transparent.
    TAnimation amn{200, 100};
    amn.AddBmp(TBitmap(200, 100), 10, true);
    for (int i = 1; i < 5; ++i) {
        TAmnrcd& patch = amn.AddBmp(Filled(2, 2, i), 10, true);
        patch.nDisposal = dmNone;
        patch.MoveTo({190, 90});
    }
    amn.Frames[0].nDisposal = dmNone;
    amn.Selid = 0;
    Open(amn);
    Click("N47Click", {Ok([](QDialog& dialog) {
              Type(dialog, "字");
              Control<QComboBox>(dialog, "Cb3").setCurrentText("左上角");
              // Setting 1 alone might change nothing and so choose nothing; passing through 2
              // makes sure that the value changes.
              for (const int gap : {2, 1}) // also chooses its option
                  Control<TSpinEdit>(dialog, "SpinEdit5").SetValue(gap);
              // The view needs its real size and place before mouse events at given points make
              // sense.
              dialog.show();
              QWidget* const view = Control<TPictureView>(dialog, "qzImg").viewport();
              QTest::mousePress(view, Qt::LeftButton, {}, {50, 50});
              QTest::mouseMove(view, {80, 62});
              QTest::mouseRelease(view, Qt::LeftButton, {}, {80, 62});
              // The drag from (50, 50) to (80, 62) moves the text from the corner by 30 and 12,
              // and the number fields must follow it.
              EXPECT_EQ(Control<TSpinEdit>(dialog, "SpinEdit3").Value(), 30);
              EXPECT_EQ(Control<TSpinEdit>(dialog, "SpinEdit4").Value(), 12);
          })});
    const TRect ink = InkOf(*Amn().Frames[0].nBmp);
    // The text starts at 30 and the glyph has a small margin of its own, hence 32 give or take 3.
    EXPECT_NEAR(ink.left, 32, 3);
    // Frame 1 is skipped, so it stays the 2 by 2 patch it was. Frames 2 and 4 have to grow to the
    // whole canvas to hold the text and yet keep white as their key colour.
    EXPECT_EQ(Amn().Frames[1].nBmp->Width(), 2);
    for (const int i : {2, 4}) {
        const TAmnrcd& frame = Amn().Frames[i];
        EXPECT_EQ(frame.Box(), (TRect{0, 0, 200, 100}));
        EXPECT_EQ(Fingerprint(Cropped(*frame.nBmp, ink)), Fingerprint(Cropped(*Amn().Frames[0].nBmp, ink)));
        EXPECT_TRUE(frame.nTransparent && frame.KeyColor() == clWhite);
    }
}

TEST_F(TextDialogs, MixesNoKeyColorIntoStaticText)
{
    for (const TColor key : {0x00FF00, 0x000001}) {
        Open(AnimationOf(Filled(60, 50, key)));
        Amn().Selected().nTransparent = true;
        Click("N47Click", {Ok([](QDialog& dialog) {
                  Type(dialog, "字");
                  auto& preview = static_cast<TTextView&>(Control<TPictureView>(dialog, "qzImg"));
                  EXPECT_EQ(preview.Text.Flattened().Color(0, 0), clWhite);
              })});
        const TBitmap& picture = *Amn().Selected().nBmp;
        std::set<TColor> colors;
        for (int y = 0; y < picture.Height(); ++y)
            for (int x = 0; x < picture.Width(); ++x)
                colors.insert(picture.Color(x, y));
        // The key colour must still be there, and it is removed before the test for greys because
        // neither key is a grey.
        EXPECT_EQ(colors.erase(Amn().Selected().KeyColor()), 1u);
        EXPECT_GT(colors.size(), 5u);
        // Black text smoothed against white gives greys, whose three bytes are equal: 0x80 times
        // 0x010101 is 0x808080. An edge mixed with the green key would have unequal bytes.
        for (const TColor color : colors)
            EXPECT_EQ(color, color % 256 * 0x010101);
    }
}

TEST_F(TextDialogs, KeepsStaticTextInSightOnALargePicture)
{
    Open(AnimationOf(TBitmap(2000, 1500)));
    Click("N47Click", {Ok([](QDialog& dialog) {
              dialog.show();
              const auto& view = Control<TPictureView>(dialog, "qzImg");
              // Corner is where the picture's origin lies in the view, and it turns negative when
              // scrolled, so adding it takes a picture point to view coordinates.
              const auto shows = [&](int x, int y) {
                  return QRect({}, view.ClientSize()).contains(view.Corner().x + x, view.Corner().y + y);
              };
              EXPECT_TRUE(shows(1000, 750));
              Control<QComboBox>(dialog, "Cb3").setCurrentText("右下角");
              EXPECT_TRUE(shows(1990, 1490));
              Control<TSpinEdit>(dialog, "SpinEdit4").SetValue(40);
              EXPECT_TRUE(shows(10, 50));
          })});
}

TEST(Lyrics, FitOnTheirCanvas)
{
    const QString latin(64, 'M');
    TLRCList lyrics;
    lyrics.nTi = latin.left(28);
    lyrics.LRCs = {{1, "一二三四五六七八九十一二三四五六七"}, {2, latin}};
    TTextLook look{TFont{}};
    look.Font.Size = 18;
    const TAnimation amn = LyricsAnimation(lyrics, 0, look, {});
    std::vector<int> widths;
    for (const TAmnrcd& frame : amn.Frames) {
        EXPECT_EQ(Intersection(frame.Box(), {0, 0, amn.AWidth, amn.AHeight}), frame.Box());
        widths.push_back(frame.nBmp->Width());
    }
    // Frame 0 is the title of 28 letters and frame 2 the line of 64. Dividing by 30 instead of 28
    // leaves room for margins, so the test fails only if the long line was squeezed or cut.
    EXPECT_GT(widths[2], 64 * widths[0] / 30);
    // The widest line sets the canvas width, with 5 pixels to spare on each side.
    EXPECT_EQ(amn.AWidth, widths[2] + 10);
    look.Font.Size = 200;
    EXPECT_GT(LyricsAnimation(lyrics, 0, look, {}).AHeight, 140);
}

TEST(Lyrics, AreVisibleInTheColorOfTheirGround)
{
    TLRCList lyrics;
    lyrics.LRCs = {{1, "国"}, {2, "国国"}};
    const TTextLook look{{.Size = 18, .Color = clWhite}};
    // White text needs another key colour than white, or the letters themselves would be clear.
    for (const TAmnrcd& frame : LyricsAnimation(lyrics, 0, look, {}).Frames)
        EXPECT_TRUE(frame.nTransparent && frame.KeyColor() != clWhite && FindCor(*frame.nBmp, clWhite).x > 0);
    const TAnimation solid = LyricsAnimation(lyrics, 0, look, {clBlack, false});
    for (const TAmnrcd& frame : solid.Frames) {
        EXPECT_EQ(frame.Box(), (TRect{0, 0, solid.AWidth, solid.AHeight}));
        EXPECT_EQ(frame.nBmp->Color(0, 0), clBlack);
        EXPECT_FALSE(frame.nTransparent);
    }
}

TEST_F(TextDialogs, MakesLyricsInStepWithTheSong)
{
    const auto files = [&](const QByteArray& lyrics, const QString& song) {
        // The returned function runs after this one has ended, so it holds copies of both
        // arguments and not references.
        return Ok([=, this](QDialog& dialog) {
            ReplaceFile(Path("song.lrc"), lyrics);
            Control<QLineEdit>(dialog, "Edit1").setText(Path("song.lrc"));
            Control<QLineEdit>(dialog, "Edit2").setText(song);
        });
    };
    Click("LyricsAnimationClick", {Ok()});
    Click("LyricsAnimationClick", {files("", "")}); // the user wants to name a song
    Click("LyricsAnimationClick", {files("no lines", TestData("video/song.wav")), Ok()});
    EXPECT_TRUE(main.Documents().empty());
    // This is the third message, the one for a file without any lines; the two runs before it gave
    // one each.
    EXPECT_EQ(messages.value(2), "未在指定的LRC文件中找到任何歌词内容！");

    Click("LyricsAnimationClick",
          {files("[ti:歌][offset:100]\n[00:00.50]一闪一闪亮晶晶\n[00:01.23]\n[00:02.00]\u200B",
                 TestData("video/song.wav")),
           Ok()});
    ASSERT_EQ(main.Documents().size(), 1);
    // The offset of 100 ms moves the first line from 0.50 s to 0.60 s, so the title stays for 60
    // hundredths. The next two delays are the gaps 1.23 - 0.50 and 2.00 - 1.23, which the offset
    // does not change, and the last one brings the sum to 300.
    EXPECT_THAT(DelaysOf(Amn()), ElementsAre(60, 73, 77, 90));
    const auto& frames = Amn().Frames;
    EXPECT_EQ(frames[1].Box(), (TRect{5, 0, Amn().AWidth - 5, Amn().AHeight}));
    // A line without words still gets a frame, so that the line before it disappears on time; its
    // small box lies towards the middle. The zero-width space draws nothing either and comes down
    // to a picture of a single pixel.
    EXPECT_GT(frames[2].nLeft, 50);
    EXPECT_EQ(frames[3].nBmp->Box(), (TRect{0, 0, 1, 1}));
    for (const TAmnrcd& frame : frames)
        EXPECT_TRUE(frame.nTransparent && frame.KeyColor() == clWhite);
}
