#include "model/blend.h"

#include "support/golden.h"

#include <gtest/gtest.h>

static TPixel Color(int red, int green, int blue)
{
    return PixelOf(ColorOf(red, green, blue));
}

TEST(Blend, ModesWithTheirOwnTables)
{
    const struct
    {
        uint8_t mode, upper, lower, result;
    } cases[] = {
        {bmHardLight, 100, 100, 78},  {bmHardLight, 200, 100, 188}, {bmVividLight, 100, 200, 184},
        {bmVividLight, 0, 255, 0},    {bmVividLight, 200, 50, 115}, {bmPinLight, 200, 50, 145},
        {bmPinLight, 20, 50, 40},     {bmHardMix, 127, 128, 255},   {bmHardMix, 128, 127, 0},
        {bmLinearBurn, 200, 100, 45}, {bmLinearDodge, 2, 3, 0},     {bmLinearDodge, 255, 255, 251},
        {bmExclusion, 100, 200, 143}, {bmColorBurn, 0, 255, 0},     {bmColorDodge, 255, 0, 255},
        {bmInverseBurn, 0, 77, 77},   {bmSoftLight, 64, 255, 254},  {bmSoftLight, 191, 255, 254},
    };
    for (const auto& c : cases) {
        const uint8_t alpha = 255;
        const TPixel upper{c.upper, c.upper, c.upper};
        TPixel table{c.lower, c.lower, c.lower}, weighted = table;
        LoopAcPixel(&alpha, &table, &upper, 1, 255, c.mode);
        AcPixel(upper, weighted, 1, c.mode);
        EXPECT_EQ(table.g, c.result) << int(c.mode);
        EXPECT_EQ(weighted, table) << int(c.mode);
    }
}

TEST(Blend, KernelsDifferOnPurpose)
{
    const auto all = [](uint8_t mode, uint8_t upper, uint8_t lower, uint8_t weight) {
        const uint8_t alpha = 255;
        const TPixel source{upper, upper, upper};
        TPixel table{lower, lower, lower}, weighted = table, masked = table;
        LoopAcPixel(&alpha, &table, &source, 1, weight, mode);
        AcPixel(source, weighted, float(weight / 255.0), mode);
        AcPixelWithMask(source, masked, weight, mode, {255, 255, 255}, -1);
        return std::array{table.b, weighted.b, masked.b};
    };
    EXPECT_EQ(all(bmOverlay, 128, 128, 255), (std::array<uint8_t, 3>{128, 129, 129}));
    EXPECT_EQ(all(bmInverseAdd, 200, 100, 128), (std::array<uint8_t, 3>{178, 228, 228}));
    EXPECT_EQ(all(bmCount, 200, 100, 255), (std::array<uint8_t, 3>{100, 100, 100}));
}

TEST(Blend, ModesThatLookAtTheWholePixel)
{
    const struct
    {
        uint8_t mode;
        TPixel upper, lower, result;
    } cases[] = {
        {bmLinearFilter, Color(64, 64, 64), Color(100, 200, 0), Color(82, 132, 32)},
        {bmLinearOverlay, Color(90, 60, 30), Color(200, 200, 200), Color(148, 134, 120)},
        {bmHue, Color(255, 0, 0), Color(128, 128, 128), Color(128, 128, 128)},
        {bmHue, Color(255, 0, 0), Color(0, 128, 0), Color(128, 0, 0)},
        {bmDissolve, Color(1, 2, 3), Color(9, 9, 9), Color(1, 2, 3)},
    };
    for (const auto& c : cases) {
        const uint8_t alpha = 255;
        TPixel table = c.lower, weighted = c.lower;
        LoopAcPixel(&alpha, &table, &c.upper, 1, 255, c.mode);
        AcPixel(c.upper, weighted, 1, c.mode);
        EXPECT_EQ(table, c.result) << int(c.mode);
        EXPECT_EQ(weighted, c.result) << int(c.mode);
    }
}

TEST(Blend, ATransparentTargetTakesTheColorWhole)
{
    const struct
    {
        int alpha;
        TPixel result;
    } cases[] = {{0, Color(30, 20, 10)}, {255, Color(149, 146, 143)}, {128, Color(127, 123, 118)}};
    for (const auto& c : cases) {
        TPixel target = Color(200, 200, 200);
        AcPixelWithMask(Color(30, 20, 10), target, 0.3f, bmNormal, {255, 255, 255}, c.alpha);
        EXPECT_EQ(target, c.result) << c.alpha;
    }
}

TEST(Blend, ARunWithItsOwnOpacitiesEqualsItsSinglePixels)
{
    constexpr int Count = 20000;
    const TPlanes upper = PictureOf("N(20000,1,1)");
    std::vector<float> opacities;
    for (int x = 0; x < Count; ++x)
        opacities.push_back(upper.alpha.Row(0)[x] / 255.0);
    for (uint8_t mode = 0; mode <= bmCount; ++mode) {
        TBitmap single = PictureOf("N(20000,1,7)").colors, run = single;
        SeedDissolve(0, 0, 0);
        for (int x = 0; x < Count; ++x)
            AcPixel(upper.colors.Pixel(x, 0), single.Pixels(0)[x], opacities[x], mode);
        SeedDissolve(0, 0, 0);
        AcPixels(upper.colors.Pixels(0), run.Pixels(0), opacities.data(), Count, mode);
        EXPECT_EQ(Fingerprint(run), Fingerprint(single)) << int(mode);
    }
}
