/*
 * Checks that editing commands keep what a viewer sees, not merely what the frames store.
 * Animations are written to a file and played back as full screens, and those screens are compared
 * before and after a command; a pixel of -1 is clear, the others have red in the high byte, unlike
 * TColor. Patchwork supplies repeatable animations in which frames build on one another through
 * disposal, offsets and clear pixels. Commands run by their handler names, with the answers to
 * their dialogs prepared as TUser functions. The later tests turn to new frames, which must show
 * nothing of their neighbours and keep key colours out of their pictures.
 */
#include "../animator/animator_test.h"
#include "../animator/gif_player.h"
#include "animation/gif_files.h"
#include "animation/pictures.h"
#include "animation/playing.h"
#include "animation/slimming.h"
#include "animgen/effect_frames.h"
#include "codecs/bmp.h"
#include "platform/files.h"
#include "support/golden.h"
#include "ui/color_box.h"

#include <QClipboard>
#include <QPlainTextEdit>

#include <random>

using namespace kvatmake;

namespace
{
// Five small frames of a few colours with all kinds of disposals, places and clear pixels.
TAnimation Patchwork(uint32_t seed)
{
    // The same seed gives the same animation, so the seed in a failure message is enough to repeat
    // it.
    std::minstd_rand random(seed * 7919 + 1);
    const auto any = [&](int from, int to) { return from + int(random() >> 8) % (to - from + 1); };
    TAnimation amn{12, 9};
    for (int i = 0; i < 5; ++i) {
        const bool whole = any(0, 3) == 0;
        TBitmap bmp(whole ? 12 : any(2, 12), whole ? 9 : any(2, 9));
        // A third of the pixels share one colour across all frames and the rest take two shades
        // that belong to frame i. A key colour picked from the picture therefore clears many
        // pixels, and a pixel shown from the wrong frame is noticed.
        for (int y = 0; y < bmp.Height(); ++y)
            for (int x = 0; x < bmp.Width(); ++x)
                bmp.Pixels(y)[x] = PixelOf(any(0, 2) == 0 ? 0x00FFFF : 0x301010 * (i + 1) + any(0, 1));
        TAmnrcd& frame = amn.AddBmp(std::move(bmp), 10 * (i + 1), any(0, 2) > 0);
        frame.nDisposal = TDisposalMethod(any(0, 3));
        // The point that picks the key colour has to lie inside the bitmap, which may be as small
        // as 2 by 2.
        frame.nBackColor = {any(0, frame.nBmp->Width() - 1), any(0, frame.nBmp->Height() - 1)};
        if (!whole)
            frame.MoveTo({any(-2, 8), any(-2, 6)});
    }
    // Commands act on frame 1, and the expected lists below depend on that.
    amn.Selid = 1;
    return amn;
}

class Playing : public AnimatorTest
{
protected:
    // Goes through a real file, so the writer's own handling of disposals and key colours is part
    // of what is compared. Each call overwrites the file of the last one, which is why the result
    // holds the played screens and not a path.
    TPlayedGif Saved(const TAnimation& amn)
    {
        WriteAnimation(amn, Path("saved.gif"));
        return PlayedGif(Path("saved.gif"));
    }

    static TUser With(std::vector<std::pair<QString, int>> numbers)
    {
        // The values are set in the given order, and the kind of control found under a name
        // decides their meaning: a number, an index in a list, or checked or not. Dialogs with a
        // text field also get a solid block, which leaves plenty of ink.
        return Ok([numbers](QDialog& dialog) {
            for (const auto& [name, value] : numbers) {
                if (auto* spin = dialog.findChild<TSpinEdit*>(name))
                    spin->SetValue(value);
                else if (auto* list = dialog.findChild<QComboBox*>(name))
                    list->setCurrentIndex(value);
                else
                    Control<QAbstractButton>(dialog, name).setChecked(value);
            }
            if (auto* text = dialog.findChild<QPlainTextEdit*>("Memo1"))
                text->setPlainText("■");
        });
    }
};
}

TEST_F(Playing, FramesThatACommandWasNotAimedAtPlayAsBefore)
{
    ReplaceFile(Path("picture.bmp"), WriteBmp(Filled(7, 5, 9)));
    WriteAnimation(Numbered(2, 0, {6, 5}), Path("two.gif"));
    WriteAnimation(Numbered(1, 0, {6, 5}), Path("overlay.gif"));
    const TUser overlay = [&](QDialog& dialog) {
        // The file dialog opens from within this dialog, so its answer is put in place just for
        // the click and taken back at the end of the function.
        const QScopedValueRollback choosing(DialogAnswer, Choose(Path("overlay.gif")));
        Control<QPushButton>(dialog, "Button1").click();
        return With({{"RadioButton1", 1}, {"SpinEdit1", 2}, {"SpinEdit2", 3}, {"Rb3", 1}})(dialog);
    };
    constexpr int New = -1, Overlaid = -2;
    struct TCase
    {
        const char* handler;
        // Position i holds the old number of the frame now at i. With frame 1 selected, {0, 1,
        // New, 2, 3, 4} means one frame was inserted after it, and {0, 2, 3, 4} that it was
        // deleted. Dialogs count from 1, so SpinEdit1 = 2 and SpinEdit2 = 3 aim at frames 1 and 2.
        std::vector<int> frames; // which each was; New is not compared, Overlaid is itself with the overlay
        QList<TUser> users = {};
    };
    const TCase cases[] = {
        {"D1Click", {0, 2, 3, 4}},
        {"N79Click", {2, 3, 4}, {With({{"SpinEdit1", 1}, {"SpinEdit2", 2}})}},
        {"N79Click", {0, 2, 4}, {With({{"RadioButton2", 1}})}},
        {"N84Click", {1, 0, 2, 3, 4}},
        {"N85Click", {0, 2, 1, 3, 4}},
        {"N11Click", {0, 1, New, 2, 3, 4}},
        {"B1Click", {0, New, 1, 2, 3, 4}},
        {"C4Click", {0, 1, New, 2, 3, 4}},
        {"N34Click", {0, 1, New, 2, 3, 4}},
        {"F4Click", {0, 1, New, 2, 3, 4}, {Choose(Path("picture.bmp"))}},
        {"F4Click", {0, 1, New, New, 2, 3, 4}, {Choose(Path("two.gif"))}},
        {"N15Click", {0, 1, New, New, 2, 3, 4}, {With({{"Cb1", 0}})}},
        {"T2Click", {0, 1, New, New, 2, 3, 4}, {With({{"SpinEdit1", 2}})}},
        {"N56Click", {0, 1, New, New, 2, 3, 4}, {With({{"SpinEdit3", 2}})}},
        {"N47Click", {0, New, New, 3, 4}, {With({{"SpinEdit1", 2}, {"SpinEdit2", 3}})}},
        {"N47Click",
         {New, 1, New, 3, New},
         {With({{"RadioButton2", 1}, {"CheckBox1", 1}, {"SpinEdit5", 1}})}},
        {"ComposeAnimationClick", {0, Overlaid, Overlaid, 3, 4}, {overlay}},
    };
    for (uint32_t seed = 0; seed < 12; ++seed) {
        const TAnimation before = Patchwork(seed);
        const TPlayedGif old = Saved(before);
        for (const TCase& c : cases) {
            SCOPED_TRACE(QString("%1, animation %2").arg(c.handler).arg(seed).toStdString());
            // Some of the commands paste, so the clipboard is filled anew for each case; copy()
            // gives it an image with memory of its own.
            QGuiApplication::clipboard()->setImage(Filled(4, 3, 9).View().copy());
            TForm2& document = Open(before);
            Click(c.handler, c.users);
            const TPlayedGif now = Saved(Amn());
            // The changed document is to be dropped, so it is marked as unchanged before it is
            // closed.
            document.docchanged = false;
            document.close();
            // Must stop the test on a mismatch, since the loop below indexes the screens by the
            // expected list.
            ASSERT_EQ(now.Screens.size(), c.frames.size());
            EXPECT_EQ(now.Loops, old.Loops);
            for (std::size_t i = 0; i < c.frames.size(); ++i) {
                if (c.frames[i] == New)
                    continue;
                // An overlaid frame keeps its place, so it is compared with old screen i. The 6 by
                // 5 overlay covers the top left corner: the first 6 pixels in rows 0 to 4 of a
                // canvas 12 wide. Its colour is TColor 1, a red of 1, which a screen stores as
                // 0x010000.
                TScreen expected = old.Screens[c.frames[i] == Overlaid ? i : c.frames[i]];
                for (int y = 0; y < 5 && c.frames[i] == Overlaid; ++y)
                    std::fill_n(expected.Pixels.begin() + 12 * y, 6, 0x010000);
                EXPECT_EQ(now.Screens[i].Pixels, expected.Pixels) << i;
                EXPECT_EQ(now.Screens[i].Delay, expected.Delay) << i;
            }
            if (HasFailure())
                return;
        }
    }
}

TEST_F(Playing, NewFramesShowNothingOfTheFramesBefore)
{
    // Both frames fill the canvas and stay on screen after their time. A new frame that does not
    // have them cleared away would show them in its clear parts and raise the count of visible
    // pixels.
    TAnimation kept = Numbered(2, 1, {12, 9});
    for (TAmnrcd& frame : kept.Frames)
        frame.nDisposal = dmNone;
    WriteAnimation(kept, Path("kept.gif"));
    ReplaceFile(Path("picture.bmp"), WriteBmp(Filled(7, 5, 9)));
    TAnimation sticker = AnimationOf(Filled(6, 5, 9));
    sticker.Frames[0].nBmp = PictureOf("P(6,5)").colors;
    sticker.Frames[0].nTransparent = true;
    WriteAnimation(sticker, Path("sticker.gif"));
    const TUser joined = [&](QDialog& dialog) {
        for (const char* file : {"kept.gif", "sticker.gif", "picture.bmp"}) {
            const QScopedValueRollback choosing(DialogAnswer, Choose(Path(file)));
            Control<QPushButton>(dialog, "Button1").click();
        }
        return Ok()(dialog);
    };
    struct TCase
    {
        const char* handler;
        // The clipboard picture has 4 * 3 = 12 pixels and the bitmap file 7 * 5 = 35. The sticker
        // has 6 * 5 = 30, less the one pixel that has its key colour.
        std::vector<int> visible; // pixels of the new frames
        QList<TUser> users = {};
    };
    for (const TCase& c : {TCase{"N11Click", {0}},
                           {"C4Click", {12}},
                           {"B1Click", {12}},
                           {"F4Click", {35}, {Choose(Path("picture.bmp"))}},
                           {"F4Click", {29}, {Choose(Path("sticker.gif"))}},
                           {"PicturesToAnimationClick", {29, 35}, {joined}}}) {
        SCOPED_TRACE(c.handler);
        QGuiApplication::clipboard()->setImage(Filled(4, 3, 9).View().copy());
        Open(kept);
        Click(c.handler, c.users);
        // B1Click inserts before the selected frame 1 and the other inserting commands after it.
        // In the joined animation the first two frames come from kept.gif, so the new ones start
        // at 2 there as well.
        const int first = c.handler == std::string("B1Click") ? 1 : 2;
        const TPlayedGif now = Saved(Amn());
        for (std::size_t i = 0; i < c.visible.size(); ++i) {
            const std::vector<int>& pixels = now.Screens.at(first + i).Pixels;
            EXPECT_EQ(pixels.size() - std::ranges::count(pixels, -1), c.visible[i]) << i;
        }
    }
}

// What shows in each hundredth of a second.
static std::vector<std::vector<int>> TimeLine(const TPlayedGif& gif)
{
    std::vector<std::vector<int>> line;
    // Repeating each screen for its delay makes the comparison blind to frame borders: two equal
    // frames of 10 and 20 give the same line as a single one of 30, so slimming is free to merge
    // them.
    for (const TScreen& screen : gif.Screens)
        line.insert(line.end(), screen.Delay, screen.Pixels);
    return line;
}

TEST_F(Playing, SlimmingChangesNothingAndRedrawingOnlyFillsClearPixels)
{
    for (uint32_t seed = 0; seed < 300; ++seed) {
        SCOPED_TRACE(seed);
        TAnimation amn = Patchwork(seed);
        // Odd seeds make all frames opaque, so both kinds of animation are covered.
        for (TAmnrcd& frame : amn.Frames)
            frame.nTransparent &= seed % 2 == 0;
        const TPlayedGif old = Saved(amn);
        // Slimming works on a copy because redrawing has to start from the same unslimmed frames.
        TAnimation slim = amn;
        SlimFrames(slim);
        ASSERT_EQ(TimeLine(Saved(slim)), TimeLine(old));

        RedrawFrames(amn);
        const TPlayedGif redrawn = Saved(amn);
        // Redrawing keeps the number of frames, so screens are compared one to one: a visible
        // pixel keeps its colour, and a clear one must have been given some colour.
        for (std::size_t i = 0; i < old.Screens.size(); ++i)
            for (std::size_t at = 0; at < old.Screens[i].Pixels.size(); ++at)
                if (const int pixel = old.Screens[i].Pixels[at]; pixel != -1)
                    ASSERT_EQ(redrawn.Screens[i].Pixels[at], pixel);
                else
                    ASSERT_NE(redrawn.Screens[i].Pixels[at], -1);
    }
}

TEST_F(Playing, ResizingMixesNoKeyColorIntoTheFigure)
{
    // Dark red on cyan, which is clear; the second frame only adds a red stripe to the first.
    TBitmap figure = Filled(40, 30, 0xFFFF00);
    for (int y = 5; y < 24; ++y)
        std::fill_n(figure.Pixels(y) + 7, 16, PixelOf(0x0000B4));
    TAnimation amn{40, 30};
    amn.AddBmp(figure, 10, true).nDisposal = dmNone;
    amn.AddBmp(Filled(9, 3, 0x0000B4), 20).MoveTo({27, 11});
    for (const TSize size : {TSize{20, 15}, TSize{33, 41}}) {
        TAnimation resized = amn;
        resized.ReSetAmnSize(size.width, size.height, true);
        const TPlayedGif played = Saved(resized);
        for (int i = 0; i < 2; ++i) {
            std::map<int, int> counts;
            for (const int pixel : played.Screens[i].Pixels)
                ++counts[pixel];
            // Clear and dark red are the only values allowed. A pixel blended with the cyan key
            // would be neither and appear as a third.
            EXPECT_EQ(counts.size(), 2u);
            // The figure has 19 rows of 16, 304 of 1200 pixels, and the stripe beside it adds 9 *
            // 3 = 27 to make 331. At 20 by 15 the first frame should thus have about 76 red
            // pixels; the 40 allows for rounding at the edges.
            EXPECT_NEAR(counts[0xB40000], size.width * size.height * (i ? 331 : 304) / 1200.0, 40);
        }
    }
}

TEST_F(Playing, AnOpaquePictureWithAlphaHasNoClearParts)
{
    const TShown photo{PictureOf("P(20,10)").colors};
    EXPECT_TRUE(LooksLike(ShownOf(WithAlpha(photo)), photo));
}

TEST_F(Playing, GeneratorsStartFromWhatTheUserSees)
{
    // A small photo in the middle, and a patch that builds on it.
    TAnimation amn{40, 30};
    amn.AddBmp(PictureOf("P(20,10)").colors, 10).MoveTo({10, 8});
    amn.Selected().nDisposal = dmNone;
    amn.AddBmp(Filled(4, 4, 5), 10).MoveTo({12, 9});
    const TShown played = TPlayer().Play(amn, 1);
    struct TCase
    {
        const char* handler;
        TUser user;
    };
    // These settings make N56Click add one frame without altering the picture, so the new frame
    // must equal what it started from. T2Click writes text, so its result must differ.
    const TUser target = With({{"Cb1", 0}}),
                still = With({{"SpinEdit1", 0}, {"SpinEdit2", 0}, {"SpinEdit3", 1}});
    for (const auto& [handler, user] : {TCase{"N56Click", still}, {"T2Click", With({{"SpinEdit1", 1}})}})
        for (amn.Selid = 0; amn.Selid < 2; ++amn.Selid) {
            SCOPED_TRACE(handler);
            Open(amn);
            Click(handler, {user});
            const TAmnrcd& added = Amn().Selected();
            // Frame 0 is complete in itself and the new frame takes over its box. Frame 1 is only
            // a 4 by 4 patch, so the start has to be the whole canvas as played, photo included.
            EXPECT_EQ(added.Box(), amn.Selid == 0 ? TRect(10, 8, 30, 18) : TRect(0, 0, 40, 30));
            EXPECT_EQ(added.nTransparent, amn.Selid == 1); // the canvas is clear around the photo
            const bool unchanged = handler == std::string("N56Click");
            EXPECT_EQ(LooksLike(OwnPicture(added), amn.Selid == 0 ? OwnPicture(amn.Frames[0]) : played),
                      unchanged);
        }
    // The target is cut to the source's box.
    amn.Selid = 0;
    Open(amn);
    Click("N15Click", {target});
    EXPECT_EQ(Amn().Selected().Box(), TRect(10, 8, 30, 18));
    EXPECT_EQ(Fingerprint(*Amn().Selected().nBmp), Fingerprint(Cropped(played.Colors, {10, 8, 30, 18})));
}

TEST_F(Playing, WhatIsMadeOfAStickerKeepsItsClearGround)
{
    // White on green, then a wider red one on black; green and black are clear.
    TAnimation amn{40, 30};
    for (const auto& [color, ground, width] :
         {std::tuple(clWhite, 0x00FF00, 10), std::tuple(0x0000FF, int(clBlack), 16)}) {
        TBitmap sticker = Filled(40, 30, ground);
        for (int y = 9; y < 21; ++y)
            std::fill_n(sticker.Pixels(y) + 12, width, PixelOf(color));
        amn.AddBmp(std::move(sticker), 10, true);
    }
    amn.Selid = 0;
    const TPlayedGif old = Saved(amn);
    const auto made = [&](const char* handler, const TUser& user) {
        TForm2& document = Open(amn);
        Click(handler, {user});
        TPlayedGif now = Saved(Amn());
        document.docchanged = false;
        document.close();
        EXPECT_EQ(now.Screens.size(), 4u);
        // Two frames are inserted after frame 0, so the old second frame ends up last and must
        // play as before.
        EXPECT_EQ(now.Screens.back().Pixels, old.Screens[1].Pixels);
        for (const TScreen& screen : {now.Screens.at(1), now.Screens.at(2)}) {
            EXPECT_GT(std::ranges::count(screen.Pixels, -1), 300);
            // White has as much green as red, and red has none. A white edge mixed with the green
            // ground, such as (128, 255, 128), has more and is caught; 2 is left for rounding.
            for (const int pixel : screen.Pixels) // white and red have no more green than red
                EXPECT_TRUE(pixel == -1 || (pixel >> 8 & 255) <= (pixel >> 16) + 2) << pixel;
        }
        return now;
    };
    for (const TEffectItem& item : EffectItems)
        if (item.Run.Effect != TEffect::Hue) {
            SCOPED_TRACE(item.Handler);
            made(item.Handler, Ok([](QDialog& dialog) {
                     Control<TSpinEdit>(dialog, "SpinEdit3").SetValue(2);
                     if (auto* colored = dialog.findChild<QCheckBox*>("CheckBox1"))
                         colored->setChecked(false);
                 }));
        }
    for (const int entry : {1, 20, 21, 63, 131, 133, 168, 184, 206, 225}) {
        SCOPED_TRACE(entry);
        const TPlayedGif now = made("N15Click", Ok([entry](QDialog& dialog) {
                                        Control<QListWidget>(dialog, "ListBox1").setCurrentRow(entry - 1);
                                        Control<QComboBox>(dialog, "Cb1").setCurrentIndex(0);
                                    }));
        // The second new frame is the end of the transition and has to equal the target exactly.
        EXPECT_EQ(now.Screens[2].Pixels, old.Screens[1].Pixels);
    }
    const TPlayedGif written = made("T2Click", Ok([](QDialog& dialog) {
                                        Control<QPlainTextEdit>(dialog, "Memo1").setPlainText("■");
                                        Control<TColorBox>(dialog, "CorBox").SetSelected(clWhite);
                                        Control<TSpinEdit>(dialog, "SpinEdit1").SetValue(2);
                                    }));
    EXPECT_GT(std::ranges::count(written.Screens[2].Pixels, 0xFFFFFF), 200); // the figure has 120
}
