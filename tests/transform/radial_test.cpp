/*
 * Checks the radial warps in three ways: against the rows of a table, against a formula computed
 * pixel by pixel, and on small scenes whose outcome is known. The adapters at the top read a
 * scene's numbered arguments and hand its pictures to the warp, so that warps with different
 * signatures fit one table. The later tests call the warps directly and compare fingerprints,
 * single pixels or the layer's data.
 */
#include "support/golden.h"
#include "transform/radial.h"

#include <gtest/gtest.h>

namespace
{
using TKernel = bool (*)(const TBitmap&, TBitmap&, int, int);

// The bit depth only selects which source plane goes in. The last argument is fixed at 2 for the
// rows of the table.
TOperation Kernel(int bits, TKernel kernel)
{
    return [=](TScene& s) { return kernel(bits == 8 ? s.src8 : s.src, s.dst, s.Int(0), 2); };
}

template <class F> TOperation Pinch(F pinch)
{
    return [=](TScene& s) { return pinch(s.img, s.index, s.src, s.src8, s.Int(0), s.Bool(1)); };
}

template <class F> TOperation Polar(F polar)
{
    return [=](TScene& s) { return polar(s.img, s.index, s.src, s.src8, s.Color(0), s.Int(1), s.Bool(2)); };
}
}

TEST(Radial, MatchesTheTable)
{
    CheckTable("transform.tsv", {{"jiyaorg", Kernel(24, jiyaorg)},
                                 {"jiyaorg8bit", Kernel(8, jiyaorg8bit)},
                                 {"jiya", Kernel(24, jiya)},
                                 {"jiya8bit", Kernel(8, jiya8bit)},
                                 {"jiyaBest", Kernel(24, jiyaBest)},
                                 {"jiyaBest8bit", Kernel(8, jiyaBest8bit)},
                                 {"LayerJiYa", Pinch(LayerJiYa)},
                                 {"LayerJiYaWithSelrgn", Pinch(LayerJiYaWithSelrgn)},
                                 {"LayerJZB", Polar(LayerJZB)},
                                 {"LayerJZBWithSelrgn", Polar(LayerJZBWithSelrgn)}});
}

TEST(Radial, FollowsTheDefinitionOnLargerPictures)
{
    // The picture is larger than the circle: radius 80 around 105,80 leaves columns at both sides
    // that must stay as they are.
    const TBitmap source = PictureOf("N(211,160,3)").colors;
    const int cx = 105, cy = 80, radius = 80;
    for (const int value : {-100, -7, 40}) {
        TBitmap expected = source, result = source;
        // K makes both curves map the rim onto itself. For -100, k is 0.1 and K is 80 / ln 9,
        // about 36.4, so r = 80 gives 80 again and the picture has no seam at the circle.
        const double k = std::abs(value) * 0.001, K = radius / std::log(k * radius + 1);
        for (int y = 0; y < 160; ++y) {
            for (int x = 0; x < 211; ++x) {
                // The angle is narrowed to float before its cosine and sine are taken, which can
                // decide how a source position close to a half rounds.
                const double r = std::hypot(x - cx, y - cy), angle = float(std::atan2(y - cy, x - cx));
                const double from = value < 0 ? K * std::log(k * r + 1) : (std::exp(r / K) - 1) / k;
                const int sx = cx + std::nearbyint(from * std::cos(angle)),
                          sy = cy + std::nearbyint(from * std::sin(angle));
                if (r < radius && source.Box().Contains(sx, sy))
                    expected.Pixels(y)[x] = source.Pixel(sx, sy);
            }
        }
        // The target differs from the source in its centre pixel, so the fingerprints match only
        // if the kernel writes the centre too.
        TBitmap apart = source;
        apart.Pixels(cy)[cx] = {};
        EXPECT_TRUE(jiyaorg(source, apart, value));
        EXPECT_EQ(Fingerprint(apart), Fingerprint(expected)) << value;
        // Source and target are one bitmap here, so the result must not depend on pixels that the
        // call has already overwritten.
        EXPECT_TRUE(jiyaorg(result, result, value, 3));
        EXPECT_EQ(Fingerprint(result), Fingerprint(expected)) << value;
    }
}

TEST(Radial, FillsRepeatsOrKeepsTheExtraArea)
{
    const struct
    {
        int opn;
        bool nobk;
        TColor corner;
        int alpha;
    } cases[] = {
        {0, false, ColorOf(1, 2, 3), 255}, {0, true, ColorOf(1, 2, 3), 0},   {1, true, ColorOf(9, 9, 9), 0},
        {1, false, ColorOf(9, 9, 9), 70},  {2, false, ColorOf(9, 9, 9), 70}, {7, true, ColorOf(9, 9, 9), 0},
    };
    for (const auto& c : cases) {
        // The picture has one colour and one alpha, so a corner that is repeated or kept reads
        // #090909 and 70 either way.
        TScene s("", "F(40,40,#090909,70)", {});
        ASSERT_TRUE(LayerJZB(s.img, 0, s.src, s.src8, ColorOf(1, 2, 3), c.opn, c.nobk));
        EXPECT_EQ(s.img.Layers[0].Data.Color(0, 0), c.corner) << c.opn;
        EXPECT_EQ(s.img.Layers[0].mark8.Row(0)[0], c.alpha) << c.opn << c.nobk;
        EXPECT_EQ(s.img.Layers[0].mark8.Row(20)[20], 70) << c.opn;
    }
}

TEST(Radial, RefusesWhatHasNoEffect)
{
    TScene s("", "P(20,16) at(5,5)", {});
    const QString before = s.Value("data");
    EXPECT_FALSE(jiya(s.src, s.src, 0));
    EXPECT_FALSE(LayerJiYaWithSelrgn(s.img, 0, s.src, s.src8, 50, false));
    s.img.SelRgn.nSeled = true;
    s.img.SelRgn.nRgn = TBitmap(4, 4, 8);
    EXPECT_FALSE(LayerJiYaWithSelrgn(s.img, 0, s.src, s.src8, 50, false));
    EXPECT_FALSE(LayerJZB(s.img, 3, s.src, s.src8, clWhite, 0, false));
    for (const int value : {0, 50})
        EXPECT_FALSE(LayerJiYa(s.img, 0, TBitmap(21, 16), TBitmap(21, 16, 8), value, false));
    EXPECT_EQ(s.Value("data"), before);
    // Blackening the layer first shows that a value of 0 puts the source back, although the call
    // returns false.
    s.img.Layers[0].Data.FillColor(clBlack);
    EXPECT_FALSE(LayerJiYa(s.img, 0, s.src, s.src8, 0, true));
    EXPECT_EQ(s.Value("data"), before);
}
