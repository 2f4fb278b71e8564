/*
 * Checks the scaling routines for 8, 24 and 32 bits. The Sized helpers turn a routine into a table
 * operation that scales a scene's source to the size in arguments 0 and 1, and CheckTable compares
 * the outcome with stored results. The other tests cover refused input, equal bytes for different
 * thread counts, and the order of progress reports.
 */
#include "raster/resample.h"
#include "support/golden.h"

#include <gtest/gtest.h>

namespace
{
using TResample = bool (*)(const TBitmap&, TBitmap&, int, int);
using TResampleWork = bool (*)(const TBitmap&, TBitmap&, int, int, const TWork&);

const TBitmap& SourceOf(const TScene& s, int bits)
{
    // Only a request for 8 bits picks the plane; 24 and 32 both read src, whose real depth comes
    // from the scene.
    return bits == 8 ? s.src8 : s.src;
}

// The type of the function pointer selects the overload: this one serves routines without a TWork
// parameter, the next hands them the work settings of the scene.
TOperation Sized(int bits, TResample resample)
{
    return [=](TScene& s) { return resample(SourceOf(s, bits), s.dst, s.Int(0), s.Int(1)); };
}

TOperation Sized(int bits, TResampleWork resample)
{
    return [=](TScene& s) { return resample(SourceOf(s, bits), s.dst, s.Int(0), s.Int(1), s.img.Work()); };
}
}

TEST(Resample, MatchesTheTables)
{
    // Names with and without Thread share one routine here, so threaded and unthreaded table rows
    // must be met by the same code.
    CheckTable("transform.tsv", {{"qzZoomBmp", Sized(24, qzZoomBmp)},
                                 {"qzZoomBmp8", Sized(8, qzZoomBmp8)},
                                 {"qzReduceBmp", Sized(24, qzReduceBmp)},
                                 {"qzReduceBmp8", Sized(8, qzReduceBmp8)},
                                 {"qzZoomBmpBest", Sized(24, qzZoomBmpBest)},
                                 {"qzZoomBmpBestThread", Sized(24, qzZoomBmpBest)},
                                 {"qzZoomBmpBest8", Sized(8, qzZoomBmpBest8)},
                                 {"qzZoomBmpBest8Thread", Sized(8, qzZoomBmpBest8)},
                                 {"qzReduceBmpBest", Sized(24, qzReduceBmpBest)},
                                 {"qzReduceBmpBestThread", Sized(24, qzReduceBmpBest)},
                                 {"qzReduceBmpBest8", Sized(8, qzReduceBmpBest8)},
                                 {"qzReduceBmpBest8Thread", Sized(8, qzReduceBmpBest8)}});
    CheckTable("select.tsv", {{"ResampleBicubic24", Sized(24, ResampleBicubic24)},
                              {"ResampleBilinear24", Sized(24, ResampleBilinear24)},
                              {"ResampleBilinear8", Sized(8, ResampleBilinear8)},
                              {"Resample32", Sized(32, Resample32)}});
}

TEST(Resample, StretchesSingleLinesAndRefusesOtherDepths)
{
    const TPlanes planes = PictureOf("P(9,7)");
    TBitmap result;
    EXPECT_TRUE(qzZoomBmpBest(planes.colors, result, 1, 14));
    EXPECT_EQ(result.Height(), 14);
    // A single column is taken from the middle of the nine, column 4, and the last of 14 rows
    // shows the last source row.
    EXPECT_EQ(result.Color(0, 13), planes.colors.Color(4, 6));
    EXPECT_TRUE(qzZoomBmp8(planes.alpha, result, 9, 7));
    EXPECT_EQ(Fingerprint(result), Fingerprint(planes.alpha));
    // A width of zero counts as success and leaves an empty result.
    EXPECT_TRUE(qzReduceBmp(planes.colors, result, 0, 7));
    EXPECT_TRUE(result.Empty());
    EXPECT_TRUE(WinZoomBmp8Bit(planes.alpha, result, 9, 7));
    EXPECT_EQ(Fingerprint(result), Fingerprint(planes.alpha));
    EXPECT_TRUE(WinZoomBmp8Bit(PictureOf("F(3,3,#010204)").colors, result, 9, 7));
    // The colour source is turned to grey, and red 1, green 2, blue 4 come out as 2.
    EXPECT_EQ(result.Row(6)[8], 2);
    EXPECT_FALSE(qzZoomBmp(planes.alpha, result, 20, 20));
    EXPECT_FALSE(qzZoomBmpBest({}, result, 20, 20));
    // Both refused calls leave the earlier result of width 9 in place.
    EXPECT_EQ(result.Width(), 9);
}

TEST(Resample, GivesTheSameBytesOnManyThreads)
{
    const TPlanes planes = PictureOf("N(97,61,7)");
    // From 97 x 61 these sizes enlarge both ways, reduce both ways and mix the two in either
    // order; the last has fewer rows than there are threads.
    for (const TSize size : {TSize{150, 90}, TSize{64, 40}, TSize{150, 40}, TSize{64, 90}, TSize{7, 3}}) {
        TBitmap one, many;
        qzZoomBmpBest(planes.colors, one, size.width, size.height);
        qzZoomBmpBest(planes.colors, many, size.width, size.height, {16, {}, {}});
        EXPECT_EQ(Fingerprint(one), Fingerprint(many)) << size.width;
        qzZoomBmpBest8(planes.alpha, one, size.width, size.height);
        qzZoomBmpBest8(planes.alpha, many, size.width, size.height, {5, {}, {}});
        EXPECT_EQ(Fingerprint(one), Fingerprint(many)) << size.width;
    }
}

TEST(Resample, WhiteStaysWhiteAtAnyScale)
{
    TBitmap result;
    // A new plane is white. Each target pixel gathers some 600 x 600 source pixels, so small
    // rounding losses in the weights would add up and darken it.
    ASSERT_TRUE(qzZoomBmpBest8(TBitmap(1200, 1200, 8), result, 2, 2));
    EXPECT_EQ(result.Row(1)[1], 255);
}

TEST(Resample, TellsHowFarItIs)
{
    const TBitmap source(700, 900);
    std::vector<int> box, rows;
    TWork work{1, [&](int, int value) { box.push_back(value); },
               [&](int, int value) { rows.push_back(value); }};
    TBitmap result;
    qzReduceBmpBest(source, result, 30, 20, work);
    // The first callback brackets the work with 1 at the start and 0 at the end. The second
    // reports finished rows, here 1 to 20.
    EXPECT_EQ(box, (std::vector{1, 0}));
    EXPECT_EQ(rows.size(), 20u);
    EXPECT_EQ(rows.back(), 20);

    // Threads tell nothing, but the fast method never uses any.
    work.Threads = 4;
    rows.clear();
    qzReduceBmpBest(source, result, 30, 20, work);
    qzZoomBmp8(TBitmap(9, 9, 8), result, 2000, 1000, work);
    // The rows were cleared before both calls, so a count of exactly 1000 shows that the threaded
    // reduction added none. The fast method reports row indices, hence 999 at the end.
    ASSERT_EQ(rows.size(), 1000u);
    EXPECT_EQ(rows.back(), 999);
}

TEST(ReduceBmpBest, GivesTheKnownResultsOnAnyNumberOfThreads)
{
    for (const int threads : {1, 3}) {
        // The thread count is set here and not taken from the scene, so the same table is checked
        // once with one thread and once with three.
        const auto with = [=](decltype(ReduceBmpBest) reduce) {
            return [=](TScene& s) { return reduce(s.src, s.dst, s.Int(0), s.Int(1), {threads, {}, {}}); };
        };
        CheckTable("animator.tsv", {{"ReduceBmpBest", with(ReduceBmpBest)},
                                    {"ReduceBmpBest32Bit", with(ReduceBmpBest32Bit)}});
    }
}
