/*
 * Checks that bilinear and bicubic row mixing agree on positions next to a pixel border.
 */
#include "raster/remap.h"

#include <gtest/gtest.h>

// Single precision alone would round these places the other way.
TEST(Remap, RoundsValuesNearAHalfAsDoublePrecisionDoes)
{
    TBitmap ramp(4, 1, 8);
    for (int x = 0; x < 4; ++x)
        ramp.Row(0)[x] = 100 + x;
    const TGrid grid(nullptr, &ramp, false, 1);
    // As a float, 1.5 - 1e-9 would become 1.5 and give 102 instead of 101. NoPlace yields 255.
    const double X[] = {1.5 - 1e-9, 1.5, 1.5 + 1e-9, NoPlace}, Y[] = {0, 0, 0, NoPlace};
    for (const auto mix : {MixRow<Bilinear>, MixRow<Bicubic>}) {
        TBitmap mixed(4, 1, 8);
        mix(grid, X, Y, 4, {nullptr, &mixed}, 0, 0);
        EXPECT_EQ(std::vector<int>(mixed.Row(0), mixed.Row(0) + 4), (std::vector{101, 102, 102, 255}));
    }
}
