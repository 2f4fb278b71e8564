/*
 * Checks the Gaussian blurs in three ways: against stored results in a table, against a slow and
 * plain version written out here, and with input they must leave as it is. The plain version
 * repeats the rounding of the fast ones, because fingerprints are compared and one differing pixel
 * fails the test.
 */
#include "raster/blur.h"
#include "support/golden.h"

#include <gtest/gtest.h>

TEST(Blur, MatchesTheTable)
{
    const auto mask = [](auto blur) {
        return TOperation([=](TScene& s) {
            s.dst = s.src8;
            blur(s.dst, s.Real(0), 1);
        });
    };
    const TOperation colors([](TScene& s) {
        s.dst = s.src;
        GaussBlur24(s.dst, s.Real(0), s.Int(1));
    });
    CheckTable("select.tsv", {{"GaussBlurMask8", mask(GaussBlurMask8)},
                              {"GaussBlur8Wide", mask(GaussBlur8Wide)},
                              {"GaussBlur24", colors},
                              {"GaussBlur24Threaded", colors}});
}

// The same blur with the tables and loops of its definition.
static TBitmap PlainBlur(TBitmap plane, double radius, int maxtaps)
{
    // The pointer stands at the middle, so that indices from -maxtaps to maxtaps are valid.
    std::vector<float> weights(2 * maxtaps + 1);
    float* const weight = weights.data() + maxtaps;
    const auto divide = [&](int size) {
        double sum = 0;
        for (int i = -size; i <= size; ++i)
            sum += weight[i];
        for (int i = -size; i <= size; ++i)
            weight[i] /= sum;
    };
    for (int i = -maxtaps; i <= maxtaps; ++i)
        weight[i] = std::exp(-std::pow(i / radius, 2) / 2);
    divide(maxtaps);
    int size = maxtaps;
    // Drops the tails until at least 1/510, half a level of 255, is gone. For radius 1, weight 4
    // takes away 0.0003, weight 3 another 0.0089, and size ends at 2.
    for (double removed = 0; removed < 1.0 / 510 && size > 1; --size)
        removed += 2 * weight[size];
    divide(size);
    const auto pass = [&](int length, auto at) {
        std::vector<uint8_t> result(length);
        for (int x = 0; x < length; ++x) {
            // Each product loses its fraction before it is added. Summing in floating point would
            // give other pixels.
            uint32_t sum = weight[0] * 256.0 * at(x);
            for (int i = 1; i <= size; ++i)
                sum +=
                    uint32_t(weight[i] * 256.0 * (at(std::max(x - i, 0)) + at(std::min(x + i, length - 1))));
            result[x] = std::min(sum >> 8, 255u);
        }
        for (int x = 0; x < length; ++x)
            at(x) = result[x];
    };
    for (int y = 0; y < plane.Height(); ++y)
        pass(plane.Width(), [&](int x) -> uint8_t& { return plane.Row(y)[x]; });
    // The columns blur what the rows have left, so the order of passes affects the rounding.
    for (int x = 0; x < plane.Width(); ++x)
        pass(plane.Height(), [&](int y) -> uint8_t& { return plane.Row(y)[x]; });
    return plane;
}

TEST(Blur, KeepsItsDefinitionForEveryRadiusAndThreadCount)
{
    const TBitmap noise = PictureOf("N(317,41,5)").alpha;
    for (const double radius : {0.1, 0.6, 1.0, 3.3, 7.3, 20.0, 45.0, 200.0}) {
        TBitmap narrow = noise, wide = noise;
        GaussBlurMask8(narrow, radius, 3);
        GaussBlur8Wide(wide, radius, 16);
        EXPECT_EQ(Fingerprint(narrow), Fingerprint(PlainBlur(noise, radius, 100))) << radius;
        EXPECT_EQ(Fingerprint(wide), Fingerprint(PlainBlur(noise, radius, 200))) << radius;
    }
}

TEST(Blur, LeavesAloneWhatItCannotBlur)
{
    TBitmap colors = PictureOf("P(9,7)").colors, empty;
    const QString before = Fingerprint(colors);
    // One fingerprint at the end covers all the calls on colors; the empty bitmap only has to be
    // survived.
    GaussBlurMask8(colors, 2);
    GaussBlur24(colors, 0);
    GaussBlur24(colors, -1);
    GaussBlur24(empty, 2);
    EXPECT_EQ(Fingerprint(colors), before);
}
