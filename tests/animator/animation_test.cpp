/*
 * Tests the animation model apart from its windows: placing and resizing frames, composing what a
 * viewer sees, slimming, and the way through GIF files and back. Helpers write an animation to a
 * temporary file and read it either as raw GIF frames or as the finished screens of a player. Many
 * tests compare fingerprints of such screens, since the stored frames may change while the
 * playback must not. The last tests cover the undo history, whose snapshots are files.
 */
#include "animation/gif_files.h"
#include "animation/pictures.h"
#include "animation/slimming.h"
#include "animator/animator_test.h"
#include "animator/frame_strip.h"
#include "codecs/pictures.h"
#include "platform/canvas.h"
#include "platform/files.h"
#include "support/golden.h"

#include <thread>

using namespace kvatmake;
using testing::ElementsAre;

static TBitmap Marked(TBitmap bmp, TPoint at, TColor color)
{
    TCanvas(bmp).SetPixel(at.x, at.y, color);
    return bmp;
}

static TGIFImage Written(const TAnimation& amn)
{
    const QTemporaryDir folder;
    WriteAnimation(amn, folder.filePath("a.gif"), {3, {}, {}});
    return ReadGifFile(folder.filePath("a.gif")).value();
}

// What a player shows, frame by frame.
static QStringList Played(const TGIFImage& gif)
{
    const QTemporaryDir folder;
    ReplaceFile(folder.filePath("a.gif"), WriteGif(gif));
    QStringList screens;
    ReadPictures(folder.filePath("a.gif"), 100,
                 [&](const TBitmap& screen) { screens << Fingerprint(screen); });
    return screens;
}

TEST(Animation, DithersPicturesOfMoreThan360ColorCodes)
{
    TBitmap bmp(361, 1);
    // The three hexadecimal digits of x go into the upper halves of the three channels, so 361
    // pixels give 361 different codes: x = 360 = 0x168 becomes 0x10, 0x60, 0x80.
    for (int x = 0; x < 361; ++x)
        bmp.Pixels(0)[x] = {uint8_t(x >> 8 << 4), uint8_t(x & 0xF0), uint8_t(x << 4)};
    EXPECT_TRUE(GetKSFS(bmp));
    // 0x0F0F0F has only low halves and shares the code of x = 0, which leaves 360 codes.
    EXPECT_FALSE(GetKSFS(Marked(bmp, {360, 0}, 0x0F0F0F)));
    bmp.SetBits(16);
    EXPECT_FALSE(GetKSFS(bmp));
}

TEST(Animation, PlacesInNineWays)
{
    std::vector<TPoint> places;
    for (int i = 0; i < 9; ++i)
        places.push_back(Placed(i, {15, 4}, {10, 11}));
    // The order is the middle, then from the top left down, along the bottom, up the right side
    // and back to the top middle. Halves are cut towards zero: (10 - 15) / 2 = -2 and (11 - 4) / 2
    // = 3.
    EXPECT_EQ(places, (std::vector<TPoint>{
                          {-2, 3}, {0, 0}, {0, 3}, {0, 7}, {-2, 7}, {-5, 7}, {-5, 3}, {-5, 0}, {-2, 0}}));
}

TEST(Animation, ResizingKeepsTheKeyColorOrMakesTheFrameOpaque)
{
    TAnimation amn{8, 8};
    amn.AddBmp(Marked(Filled(8, 8, 1), {5, 3}, 2), 1, true).nBackColor = {5, 3};
    amn.AddBmp(Marked(Filled(8, 8, 1), {0, 0}, 2), 1, true);
    amn.AddBmp(Filled(1, 1, 1), 1).MoveTo({5, -3});
    amn.FrameLoopCnt = 3;
    // Columns are halved and rows kept. The key at (5, 3) is found again at (2, 3); the lone key
    // pixel of the second frame gets lost, so that frame must become opaque. The frame of one
    // pixel keeps a width of 1.
    amn.ReSetAmnSize(4, 8, false);
    EXPECT_EQ(amn.FrameLoopCnt, 3);
    EXPECT_TRUE(amn.Frames[0].nTransparent);
    EXPECT_EQ(amn.Frames[0].nBackColor, TPoint(2, 3));
    EXPECT_FALSE(amn.Frames[1].nTransparent);
    EXPECT_EQ(amn.Frames[2].Box(), TRect(2, -3, 3, -2));
}

TEST(Animation, HugeValuesNeitherFillTheMemoryNorBringAFarFrameBack)
{
    TAnimation amn = Numbered(1);
    amn.Selected().MoveTo({999'999'999, -999'999'999});
    // At ten times the size the frame's place would be near 10,000,000,000, beyond an int, so it
    // is expected to stay where it is.
    amn.ReSetAmnSize(400, 300, false);
    EXPECT_EQ(amn.Selected().Box(), TRect(0, 0, 400, 300).Moved(999'999'999, -999'999'999));
    amn.Frames.resize(MostFrames, TAmnrcd(amn.Selected()));
    EXPECT_THROW(amn.AddBmp(TBitmap(1, 1), 1), TAnimationError);
    EXPECT_THROW(amn.ReSetAmnSize(10000, 10000, false), std::bad_alloc);
}

TEST(Animation, ComposesAfreshWhenAnEarlierFrameHasChanged)
{
    TAnimation amn = Numbered(1);
    amn.Frames[0].nDisposal = dmNone;
    for (int i = 0; i < 3; ++i)
        amn.AddBmp(Marked(Filled(4, 4, 9), {1, i}, 20 + i), 1, true).nDisposal = dmNone;
    // The changes add up, as they work on one animation. Each must show in the picture of the last
    // frame; {1, 0} moves the key from the ground to the marked pixel.
    const std::function<void()> changes[] = {[&] { amn.Frames[1].nLeft = 7; },
                                             [&] {
                                                 amn.Frames[1].nBackColor = {1, 0};
                                             },
                                             [&] { amn.Frames[2].nTransparent = false; },
                                             [&] { amn.Frames[0].nBmp = Filled(5, 5, 77); },
                                             [&] { amn.AWidth = 50; },
                                             [&] { amn.Frames[1].nDisposal = dmPrevious; }};
    for (const auto& change : changes) {
        const QString before = Fingerprint(GetDHBitmap(amn, 3));
        change();
        QString fresh;
        // A new thread has no thread-local state from earlier calls, so it gives the reference for
        // what this thread, which has composed the frame before, must return.
        std::thread([&] { fresh = Fingerprint(GetDHBitmap(amn, 3)); }).join();
        EXPECT_NE(fresh, before);
        EXPECT_EQ(Fingerprint(GetDHBitmap(amn, 3)), fresh);
    }
}

TEST(Animation, ThumbnailHasTheCanvasAtItsTopLeft)
{
    const TBitmap thumbnail = UpdateZoomBmp(Numbered(1, 0, {400, 100}), 0, 7);
    // 400 by 100 shrinks to 64 by 16, so (63, 15) is the last pixel of the canvas and row 16
    // begins the ground of colour 7.
    EXPECT_EQ(thumbnail.Color(63, 15), 1);
    EXPECT_EQ(thumbnail.Color(0, 16), 7);
}

TEST(Slimming, PlaysAsBeforeAfterEveryDisposal)
{
    for (const TDisposalMethod disposal : {dmNone, dmNoDisposal, dmBackground, dmPrevious}) {
        const TBitmap still = PictureOf("P(12,8)").colors;
        TAnimation amn{12, 8};
        for (int i = 0; i < 5; ++i)
            amn.AddBmp(Marked(still, {2 * i, i}, 0x123456), 1);
        amn.Frames[1].nDisposal = disposal;
        amn.Frames[1].nTransparent = true; // so it is left alone
        amn.Frames[1].nBackColor = {-1, -1};
        const QStringList before = Played(Written(amn));
        EXPECT_TRUE(SlimFrames(amn));
        // Frame 3 has its mark at (6, 3) and frame 4 at (8, 4); the box around both is all that
        // changes between them.
        EXPECT_EQ(amn.Frames[4].Box(), TRect(6, 3, 9, 5));
        EXPECT_EQ(Played(Written(amn)), before) << int(disposal);
        RedrawFrames(amn);
        EXPECT_EQ(Fingerprint(*amn.Frames[4].nBmp), Fingerprint(Marked(still, {8, 4}, 0x123456)));
        EXPECT_EQ(Played(Written(amn)), before) << int(disposal);
    }
}

TEST(Slimming, JoinsNoLongerDelayThanAFileHolds)
{
    TAnimation amn = Numbered(1);
    for (const int stop : {25'000, 40'000, 10'000})
        amn.AddBmp(Filled(40, 30, 1), stop);
    SlimFrames(amn);
    // Equal pictures are joined: 10 + 25000 + 40000 = 65010. Another 10000 would exceed the 65535
    // that the 16 bits of a GIF delay can hold, so it stays a frame of its own.
    EXPECT_THAT(DelaysOf(amn), ElementsAre(65'010, 10'000));
    EXPECT_EQ(Played(Written(amn)), QStringList(2, Played(Written(Numbered(1))).at(0)));
}

TEST(GifFiles, OpenedAndSavedPlaysAsBefore)
{
    TBitmap image(16, 16, 8);
    for (int i = 0; i < 256; ++i)
        image.Row(i / 16)[i % 16] = uint8_t(i);
    TPalette twins = TBitmap::SystemPalette();
    // Index 5 is the clear one in the second frame, yet 6 has the same colour and 7 nearly so.
    // Their pixels must stay visible, which a key found by this colour alone would not achieve.
    twins[5] = twins[6];
    twins[7] = twins[6] ^ 0x010000;
    TGIFImage gif{.Width = 20, .Height = 20, .Frames = {{.Image = image, .Disposal = 1}}};
    image.SetPalette(twins);
    gif.Frames.push_back(
        {.Image = image, .Left = 3, .Top = 2, .Delay = 7, .Disposal = 3, .TransparentIndex = 5});
    image.Fill(0);
    gif.Frames.push_back({.Image = image, .Left = 4, .Disposal = 2, .TransparentIndex = 9});
    gif.Frames.push_back({.Image = image, .Top = 4, .TransparentIndex = 0});
    EXPECT_EQ(Played(Written(AnimationOf(ReadGif(WriteGif(gif)).value()))), Played(gif));
}

TEST(GifFiles, KeepTheirLoopCount)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.gif");
    // A count of -1 means that the file has none. Two frames keep that, whereas a single frame
    // comes back with 0.
    for (const auto& [frames, loops, kept] :
         {std::tuple{2, -1, -1}, {2, 0, 0}, {2, 7, 7}, {1, -1, 0}, {1, 7, 7}}) {
        TGIFImage gif = Written(Numbered(frames));
        gif.LoopCount = loops;
        ReplaceFile(path, WriteGif(gif));
        EXPECT_EQ(Written(OpenAnimation(path)).LoopCount, kept) << frames << " " << loops;
    }
}

TEST(GifFiles, AreNeverSavedSoThatTheyCannotBeOpened)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.gif");
    TAnimation amn = Numbered(1);
    amn.AWidth = 8000;
    amn.AHeight = 8000;
    WriteAnimation(amn, path);
    EXPECT_EQ(OpenAnimation(path).Size(), amn.Size());
    ++amn.AWidth;
    EXPECT_THROW(WriteAnimation(amn, path), TAnimationError);
    EXPECT_EQ(OpenAnimation(path).AWidth, 8000);
}

TEST(GifFiles, FrameWithoutControlBlockIsOpaqueAndTakesTheDelayBefore)
{
    QByteArray file = WriteGif(Written(Numbered(3)));
    // Eight bytes are the whole block: three of introducer and size, four of data, and the end
    // mark. The third frame takes the 20 of the second; the first has none before it and gets 10.
    file.remove(file.lastIndexOf("\x21\xF9\x04"), 8);
    file.remove(file.indexOf("\x21\xF9\x04"), 8);
    const TAnimation amn = AnimationOf(ReadGif(file).value());
    EXPECT_THAT(DelaysOf(amn), ElementsAre(10, 20, 20));
    EXPECT_EQ(amn.Frames[2].nDisposal, dmNone);
    EXPECT_FALSE(amn.Frames[2].nTransparent);
}

TEST(GifFiles, ClipsOnAllSidesAndKeepsTheTimeOfWhatLiesOutside)
{
    // The file keeps 16 bits of the loop count, so 65539 comes back as 3.
    TAnimation amn{10, 10, 65536 + 3};
    amn.AddBmp(Marked(Marked(Filled(20, 20, 1), {0, 0}, 2), {6, 7}, 2), 70000, true).MoveTo({-4, -4});
    amn.AddBmp(Filled(5, 5, 1), 1).MoveTo({10, 0});
    amn.AddBmp(Marked(Filled(5, 5, 1), {0, 0}, 2), 1, true).MoveTo({-1, 8});
    const TGIFImage gif = Written(amn);
    ASSERT_EQ(gif.Frames.size(), 3u);
    EXPECT_EQ(gif.LoopCount, 3);
    EXPECT_EQ(gif.Frames[0].Delay, MostStop);
    EXPECT_EQ(gif.Frames[0].Image.Box(), TRect(0, 0, 10, 10));
    // The key pixel (0, 0) is cut off, but its twin at (6, 7) lies at (2, 3) after the move by -4.
    EXPECT_EQ(gif.Frames[0].TransparentIndex, gif.Frames[0].Image.Row(3)[2]);
    // A frame beside the canvas shrinks to one clear pixel, which carries its delay.
    EXPECT_EQ(gif.Frames[1].Image.Box(), TRect(0, 0, 1, 1));
    EXPECT_EQ(gif.Frames[1].Image.Row(0)[0], gif.Frames[1].TransparentIndex);
    EXPECT_EQ(gif.Frames[1].Delay, 1);
    EXPECT_EQ(gif.Frames[1].Disposal, dmNoDisposal);
    EXPECT_EQ(gif.Frames[2].Image.Box().Moved(gif.Frames[2].Left, gif.Frames[2].Top), TRect(0, 8, 4, 10));
    EXPECT_EQ(gif.Frames[2].TransparentIndex, -1);
}

TEST(GifFiles, OnlyTheKeyColorIsTransparentWithEveryPalette)
{
    for (const TPaletteKind kind : {palSystem, palGrey, palOptimized})
        for (const bool dither : {false, true}) {
            TAnimation amn = AnimationOf(
                Marked(Marked(PictureOf("N(40,40,1)").colors, {0, 0}, 0x808080), {1, 0}, 0x818080));
            amn.Selected().nTransparent = true;
            amn.Selected().nPal = kind;
            amn.Selected().nKSFS = dither;
            const TGIFFrame frame = Written(amn).Frames[0];
            EXPECT_EQ(frame.Image.Row(0)[0], frame.TransparentIndex);
            EXPECT_EQ(std::count(frame.Image.Row(0), frame.Image.Row(0) + 1600, frame.TransparentIndex), 1);
            // In grey, 0x818080 could fall on the key's 0x808080 and turn clear; it has to take
            // the next grey instead.
            EXPECT_TRUE(kind != palGrey || frame.Image.Color(1, 0) == 0x818181);
        }
}

TEST(History, KeepsFiveStepsInFilesThatGoWithIt)
{
    {
        TAnimationHistory history;
        TAnimation amn = Numbered(1);
        for (amn.FrameLoopCnt = 0; amn.FrameLoopCnt < 6; ++amn.FrameLoopCnt)
            EXPECT_TRUE(history.AddHistory(amn));
        std::vector<int> states;
        while (history.UnDoHistory(amn))
            states.push_back(amn.FrameLoopCnt);
        // Six states went in, and the oldest, 0, had to make room.
        EXPECT_THAT(states, ElementsAre(5, 4, 3, 2, 1));
        history.AddHistory(amn);
        EXPECT_EQ(GetFileList(SnapshotPath() + "*").size(), 1);
    }
    EXPECT_TRUE(GetFileList(SnapshotPath() + "*").isEmpty());
}

TEST(History, UndoTakesMemoryOnlyOnceAndOnlyForWhatHasGone)
{
    TAnimationHistory history;
    TAnimation amn = Numbered(2);
    amn.Frames.resize(4, TAmnrcd(amn.Frames[1]));
    const uint64_t kept = amn.Frames[0].nBmp.Serial();
    history.AddHistory(amn);
    amn.Frames.resize(1);
    ASSERT_TRUE(history.UnDoHistory(amn));
    ASSERT_EQ(amn.FrameCnt(), 4);
    EXPECT_EQ(amn.Frames[0].nBmp.Serial(), kept); // a frame that is away in the editor is found by it
    // The copies shared one bitmap before the snapshot and must share one again.
    EXPECT_EQ(amn.Frames[1].nBmp.Serial(), amn.Frames[3].nBmp.Serial());
    EXPECT_EQ(amn.Frames[3].nBmp->Color(0, 0), TColor(2));
}
