/*
 * Checks the drawing of transitions by fingerprint, against a table of recorded results and
 * against rules that hold for whole groups of them. Shown draws one stage: value is the progress
 * from 0 to 100 and number picks the transition. The pictures are plain where a stray colour or a
 * count matters, and noise where a misplaced pixel must show.
 */
#include "animgen/transition.h"

#include "platform/random.h"
#include "raster/resample.h"
#include "support/golden.h"

#include <gmock/gmock.h>

namespace
{
TBitmap Plain(int width, int height, TColor color)
{
    TBitmap picture(width, height);
    picture.FillColor(color);
    return picture;
}

TBitmap Noise(TSize size, int seed)
{
    return PictureOf(QString("N(%1,%2,%3)").arg(size.width).arg(size.height).arg(seed)).colors;
}

TBitmap Shown(const TBitmap& source, const TBitmap& target, int value, int number)
{
    TBitmap surface(source.Width(), source.Height());
    qzrunxg(source, target, value, surface, number);
    return surface;
}

TBitmap TargetOf(const TScene& scene)
{
    return PictureOf(scene.options["target"]).colors;
}

void Prepare(TScene& s)
{
    TqzPicMovieunit engine;
    engine.bkcor = TScene::ColorFrom(s.options["bkcor"]);
    engine.qzSetPic(s.src, TargetOf(s), s.Int(0), s.Int(1), s.Bool(2), s.Bool(3), s.Bool(4), s.Bool(5),
                    s.Int(6));
    s.Answer("srcbitmap", Fingerprint(engine.srcbitmap));
    s.Answer("dstbitmap", Fingerprint(engine.dstbitmap));
}
}

TEST(Transitions, GiveTheKnownResults)
{
    // The quoted names are those in the table and need not match the function called:
    // ZoomBmpBicubic runs ReduceBmpBest. A lambda fills s.dst, calls s.Answer or returns its
    // result.
    CheckTable(
        "transitions.tsv",
        {{"qzrunxg", [](TScene& s) { s.dst = Shown(s.src, TargetOf(s), s.Int(0), s.Int(1)); }},
         {"qzSetPic", Prepare},
         {"RotateBmpOnto", [](TScene& s) { RotateBmpOnto(s.dst, s.src, s.Int(0), s.Int(1), s.Real(2)); }},
         {"ZoomBmpBilinear", [](TScene& s) { return ZoomBmpBilinear(s.src, s.dst, s.Int(0), s.Int(1)); }},
         {"ZoomBmpBicubic", [](TScene& s) { return ReduceBmpBest(s.src, s.dst, s.Int(0), s.Int(1)); }},
         {"ZoomBmpBicubic32",
          [](TScene& s) { return ReduceBmpBest32Bit(s.src, s.dst, s.Int(0), s.Int(1)); }}});
}

TEST(Transitions, StartAtTheSourceAndEndAtTheTarget)
{
    for (const TSize size : {TSize{35, 7}, TSize{101, 48}}) {
        const TBitmap source = Noise(size, 1), target = Noise(size, 5);
        // Entries count from 1, and TransitionOf turns one into the number that the engine takes.
        // At 100 all of them must show the target, while at 0 only the numbers listed below are
        // held to the source.
        for (int entry = 1; entry <= TransitionEntries; ++entry)
            EXPECT_EQ(Fingerprint(Shown(source, target, 100, TransitionOf(entry))), Fingerprint(target))
                << entry;
        for (const int number : {81, 82, 109, 119, 121, 124, 128, 130, 166, 167, 205, 217})
            EXPECT_EQ(Fingerprint(Shown(source, target, 0, number)), Fingerprint(source)) << number;
    }
}

TEST(Transitions, ShowNothingButTheTwoPicturesAtAnySize)
{
    for (const TSize size : {TSize{1, 1}, TSize{7, 7}, TSize{35, 2}, TSize{3, 35}}) {
        // With the same grey on both sides, a pixel of another colour can come from neither
        // picture, as with a gap in the drawing.
        const TBitmap grey = Plain(size.width, size.height, 0x646464);
        for (int entry = 1; entry <= TransitionEntries; ++entry)
            for (const int value : {0, 1, 37, 50, 90, 99})
                ASSERT_EQ(Fingerprint(Shown(grey, grey, value, TransitionOf(entry))), Fingerprint(grey))
                    << entry << " at " << value;
    }
}

TEST(Transitions, RaggedEdgesVaryByChanceNearTheirPlace)
{
    const struct
    {
        int number;
        bool horizontal;
        int least, most; // of the upper picture in one line
    } cases[] = {{185, true, 121, 179},  {186, false, 114, 186}, {187, true, 121, 179},
                 {188, false, 114, 186}, {189, true, 150, 178},  {190, false, 150, 172}};
    const TBitmap black = Plain(300, 300, clBlack), white = Plain(300, 300, clWhite);
    for (const auto& [number, horizontal, least, most] : cases) {
        // The same seed before both drawings gives the same ragged edge; without it, opening and
        // closing would be compared with two different edges.
        SeedRandom(7);
        const TBitmap opened = Shown(black, white, 50, number);
        std::set<int> lengths;
        for (int line = 0; line < 300; ++line) {
            int length = 0;
            for (int i = 0; i < 300; ++i)
                length += (horizontal ? opened.Color(i, line) : opened.Color(line, i)) == clWhite;
            lengths.insert(length);
        }
        // Over 300 lines more than ten lengths must occur, or the edge would be nearly straight.
        EXPECT_GT(lengths.size(), 10u) << number;
        EXPECT_THAT(lengths, testing::Each(testing::AllOf(testing::Ge(least), testing::Le(most)))) << number;
        SeedRandom(7);
        // Closing has the number of opening plus 11, so 185 pairs with 196, and with the pictures
        // exchanged it gives the same result.
        EXPECT_EQ(Fingerprint(Shown(white, black, 50, number + 11)), Fingerprint(opened))
            << "closing " << number;
    }
}

TEST(Transitions, SomeCallsLeaveTheSurfaceAlone)
{
    const TBitmap black = Plain(79, 60, clBlack);
    const QString untouched = Fingerprint(TBitmap(79, 60));
    for (const auto& [number, value] : {std::pair{0, 50}, {19, 10}, {218, 1}, {219, 2}})
        EXPECT_EQ(Fingerprint(Shown(black, black, value, number)), untouched) << number;
    TBitmap surface(79, 60);
    qzxg11(black, black, 50, 5, surface);
    EXPECT_EQ(Fingerprint(surface), untouched);
    // The surface is still untouched here, so the black can only come from this call, which draws
    // the target at 100.
    qzxg15(TBitmap(79, 60), black, 100, 25, surface);
    EXPECT_EQ(Fingerprint(surface), Fingerprint(black));
}
