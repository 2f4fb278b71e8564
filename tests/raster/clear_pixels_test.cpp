/*
 * Checks Filled against a brute-force search on 500 small random pictures. Where it gives a
 * result, each pixel must hold the colour of a visible pixel at the least distance in horizontal
 * plus vertical steps. Where no pixel is visible or no 2 x 2 block is fully clear, the result must
 * be empty.
 */
#include "raster/clear_pixels.h"

#include <gtest/gtest.h>

#include <random>

// Each pixel's colour tells where it comes from.
TEST(ClearPixels, TakeTheColourOfTheNearestVisibleOne)
{
    std::mt19937 dice(5);
    const auto below = [&](int n) { return int(dice() % unsigned(n)); };
    int filled = 0, kept = 0;
    for (int run = 0; run < 500; ++run) {
        const int width = 1 + below(12), height = 1 + below(12), clear = 1 + below(20);
        TBitmap colors(width, height), alpha(width, height, 8);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                colors.Pixels(y)[x] = {uint8_t(x), uint8_t(y), 0};
                // About one pixel in clear becomes visible: clear = 1 makes the whole picture
                // visible, clear = 20 leaves it mostly clear.
                alpha.Row(y)[x] = below(clear) == 0;
            }
        const auto visible = [&](int x, int y) { return alpha.Row(y)[x] > 0; };
        bool any = false, block = false;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                any |= visible(x, y);
                block |= x > 0 && y > 0 && !visible(x, y) && !visible(x - 1, y) && !visible(x, y - 1) &&
                         !visible(x - 1, y - 1);
            }
        const TBitmap result = Filled(colors, alpha);
        ASSERT_EQ(result.Empty(), !any || !block);
        if (result.Empty()) {
            ++kept;
            continue;
        }
        ++filled;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                const auto steps = [&](int i, int j) { return std::abs(i - x) + std::abs(j - y); };
                int nearest = width + height;
                for (int j = 0; j < height; ++j)
                    for (int i = 0; i < width; ++i)
                        if (visible(i, j))
                            nearest = std::min(nearest, steps(i, j));
                const TPixel from = result.Pixel(x, y);
                // Blue holds the source column and green its row. Comparing distances instead of
                // places accepts either of two equally near pixels.
                EXPECT_TRUE(visible(from.b, from.g));
                EXPECT_EQ(steps(from.b, from.g), nearest);
            }
    }
    // Both outcomes must turn up often enough for the random runs to prove something.
    EXPECT_GT(filled, 100);
    EXPECT_GT(kept, 20);
}
