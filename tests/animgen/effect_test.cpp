/*
 * Checks the generator that makes a run of effect frames from one picture, and the dialog that
 * inserts such frames into an animation. Pictures are mostly compared by fingerprint: After
 * applies an effect of the engine directly, and the generator must reach the same result from its
 * own settings. In a Clear plane 1 means that nothing shows and 0 that the pixel is visible.
 */
#include "animgen/effect_frames.h"

#include "../animator/animator_test.h"
#include "adjust/adjust.h"
#include "animgen/generator.h"
#include "platform/memory.h"
#include "support/golden.h"

using namespace kvatmake;
using testing::ElementsAre;

namespace
{
using EffectDialog = AnimatorTest;

TBitmap Photo(int width, int height)
{
    return PictureOf(QString("N(%1,%2,1)").arg(width).arg(height)).colors;
}

QStringList FramesOf(const TBitmap& picture, const TEffectRun& run)
{
    QStringList frames;
    MakeEffectFrames({picture}, run, [&](TShown frame) { frames << Fingerprint(frame.Colors); });
    return frames;
}

// The picture after one effect of the engine.
QString After(const TBitmap& picture,
              const std::function<void(TqzImageVcl& img, const TBitmap& alpha)>& effect)
{
    const auto img = std::make_unique<TqzImageVcl>();
    img->AssignBitmap(picture);
    effect(*img, TBitmap(img->Layers[0].mark8));
    return Fingerprint(img->Layers[0].Data);
}

void Values(TScene& s)
{
    QStringList values;
    // Frames count from 1, so the last one has the number s.Int(2).
    for (int frame = 1; frame <= s.Int(2); ++frame)
        values << QString::number(TSweep{s.Int(0), s.Int(1)}.At(frame, s.Int(2)));
    s.Answer("values", values.join(','));
}
}

TEST(EffectFrames, TakeTheKnownValues)
{
    CheckTable("transitions.tsv", {{"FrameValues", Values}});
}

TEST(EffectFrames, APinchOfZeroIsThePictureItself)
{
    const TBitmap photo = Photo(40, 30);
    // Three frames from -50 to 50 take the values -50, 0 and 50, so the middle one must equal the
    // photo.
    EXPECT_THAT(FramesOf(photo, {TEffect::Pinch, {-50, 50}, 3}),
                ElementsAre(testing::Ne(Fingerprint(photo)), Fingerprint(photo), testing::_));
}

TEST(EffectFrames, ABlurLeavesThinStrokesVisible)
{
    TShown strokes{TBitmap(60, 40), TBitmap(60, 40, 8)};
    strokes.Clear.Fill(1);
    // Strokes 2 wide stand 6 apart and cover a third of the columns. Blurred evenly they stay
    // below half cover, so a limit of one half would make them vanish; instead the gaps between
    // them must fill up.
    for (int y = 8; y < 32; ++y)
        for (int x = 9; x < 51; x += 6)
            std::fill_n(strokes.Clear.Row(y) + x, 2, 0);
    for (const TEffectRun& run :
         {TEffectRun{TEffect::GaussBlur, {6, 6}, 1}, {TEffect::MotionBlur, {0, 0}, 1, {12, 12}}})
        MakeEffectFrames(strokes, run, [](const TShown& frame) {
            EXPECT_EQ(std::count(frame.Clear.Row(20) + 24, frame.Clear.Row(20) + 36, 0), 12);
            EXPECT_EQ(frame.Clear.Row(0)[0], 1);
        });
}

TEST(EffectFrames, ALongBlurLeavesALoneStrokeVisible)
{
    TShown stroke{TBitmap(60, 40), TBitmap(60, 40, 8)};
    stroke.Clear.Fill(1);
    for (int y = 8; y < 32; ++y)
        std::fill_n(stroke.Clear.Row(y) + 29, 2, 0);
    // The blur is 20 long at angle 0, so a stroke 2 wide keeps about a tenth of its cover and must
    // still show. Row 4 stays clear because the blur runs along the rows.
    MakeEffectFrames(stroke, {TEffect::MotionBlur, {0, 0}, 1, {20, 20}}, [](const TShown& frame) {
        EXPECT_EQ(frame.Clear.Row(20)[29], 0);
        EXPECT_EQ(frame.Clear.Row(4)[29], 1);
    });
}

TEST(EffectFrames, AreRightOrFailForLackOfMemory)
{
    for (const TEffectItem& item : EffectItems)
        for (const TBitmap& tiny : {Photo(1, 1), Photo(2, 1), Photo(1, 3)})
            EXPECT_EQ(FramesOf(tiny, item.Run).size(), item.Run.Frames) << item.Caption;
    const TBitmap photo = Photo(200, 100);
    for (const TEffect effect : {TEffect::Contrast, TEffect::Median, TEffect::Pinch, TEffect::MotionBlur}) {
        const TEffectRun run{effect, {5, 5}, 1};
        const QStringList right = FramesOf(photo, run);
        int failures = 0;
        // The limit grows by 20,000 bytes a step, one byte for each pixel of the photo. A run
        // either gives the right frames or throws; the count at the end proves that the limit was
        // both too small and large enough.
        for (std::size_t room = 0; room < 40; ++room) {
            const QScopedValueRollback limit(MostBitmapBytes(), room * 200 * 100);
            try {
                EXPECT_EQ(FramesOf(photo, run), right) << int(effect) << " " << room;
            } catch (const std::bad_alloc&) {
                ++failures;
            }
        }
        EXPECT_TRUE(failures > 7 && failures < 40) << failures;
    }
}

TEST(EffectFrames, ThePreviewScalesDistances)
{
    const TBitmap photo = Photo(80, 60), small = PreviewPicture(photo, {40, 40});
    QStringList frames;
    const auto take = [&](TBitmap frame) { frames << Fingerprint(frame); };
    PreviewEffectFrames(photo, {40, 40}, {TEffect::MotionBlur, {30}, 1, {20}}, take);
    PreviewEffectFrames(photo, {40, 40}, {TEffect::ZoomBlur, {20}, 1, {}, {60, 10}}, take);
    // Fitting 80 x 60 into 40 x 40 halves the picture. The distance 20 becomes 10 while the angle
    // 30 stays. The centre (60, 10) lies (20, -20) from the middle, which becomes (10, -10).
    const auto motion = [&](auto& img, auto& alpha) { LayerDtBlur(img, 0, 30, 10, small, alpha); };
    const auto zoom = [&](auto& img, auto& alpha) { LayerZoomBlur(img, 0, small, alpha, 11, 10, -10, true); };
    EXPECT_THAT(frames, ElementsAre(After(small, motion), After(small, zoom)));
}

TEST_F(EffectDialog, EveryItemPreviewsInsertsAndUndoes)
{
    for (const TSize size : {TSize{48, 36}, TSize{600, 1}}) {
        TAnimation amn = Numbered(2, 0, size);
        amn.Selected().nBmp = Photo(size.width, size.height);
        amn.Selected().MoveTo({2, 2});
        TForm2& document = Open(amn);
        for (const TEffectItem& item : EffectItems) {
            SCOPED_TRACE(item.Handler);
            Click(item.Handler, {Ok([](QDialog& dialog) {
                      Control<TSpinEdit>(dialog, "SpinEdit3").SetValue(2);
                      Control<QLineEdit>(dialog, "Edit1").setText("0.125");
                      Control<QPushButton>(dialog, "BitBtn3").click();
                      EXPECT_EQ(Control<TAnimationPreview>(dialog, "Image1").Gif().Frames.size(), 2u);
                  })});
            // The two new frames follow the selected one, and 0.125 seconds become 12 hundredths.
            ASSERT_THAT(DelaysOf(Amn()), ElementsAre(10, 12, 12, 20));
            EXPECT_EQ(Amn().Selected().Box(), amn.Selected().Box());
            // In a picture one row high an effect may give two equal frames, so there the
            // difference is not required.
            if (size.height > 1) {
                EXPECT_NE(Fingerprint(*Amn().Frames[1].nBmp), Fingerprint(*Amn().Frames[2].nBmp));
            }
            ASSERT_TRUE(document.UnDoHistory());
            ASSERT_EQ(Amn().FrameCnt(), 2);
            // The next item must again start from the photo in frame 0.
            document.Select(0);
        }
    }
}

TEST_F(EffectDialog, TheCentreFollowsTheDraggedPath)
{
    const TBitmap photo = Photo(462, 100); // the thumbnail has half the size and starts in row 62
    Open(AnimationOf(photo));
    Click("N66Click", {Ok([](QDialog& dialog) {
              QFrame& box = Control<QFrame>(dialog, "Pb1");
              const QPoint origin = box.contentsRect().topLeft() + QPoint(0, 62);
              QTest::mousePress(&box, Qt::LeftButton, {}, origin);
              QTest::mouseRelease(&box, Qt::LeftButton, {}, origin + QPoint(200, 40));
              Control<TSpinEdit>(dialog, "SpinEdit1").SetValue(60);
              Control<TSpinEdit>(dialog, "SpinEdit3").SetValue(2);
              Control<QLineEdit>(dialog, "Edit1").clear();
          })});
    ASSERT_THAT(DelaysOf(Amn()), ElementsAre(50, 10, 10));
    // The drag covers (0, 0) to (200, 40) in the thumbnail, (0, 0) to (400, 80) in the photo.
    // Measured from the middle (231, 50), that is (-231, -50) to (169, 30). The emptied delay
    // field gives the 10 checked above.
    for (const auto& [index, x, y] : {std::tuple{1, -231, -50}, {2, 169, 30}})
        EXPECT_EQ(Fingerprint(*Amn().Frames[index].nBmp), After(photo, [&](auto& img, auto& alpha) {
                      LayerRotateBlur(img, 0, photo, alpha, 60, x, y, true);
                  }));
}
