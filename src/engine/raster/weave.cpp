/*
 * Tiles a bitmap with shaded strips taken from one horizontal and one vertical list of greys.
 * DrawWeavePattern blackens the bitmap, derives the tile's period, then writes two horizontal and
 * two vertical strips per tile, clipped to the bitmap. With gaps and sizes of at least 0 the
 * strips meet without overlapping, so the look of passing under comes only from the shade
 * darkening towards both ends of a strip.
 */
#include "raster/weave.h"

#include "platform/numbers.h"

#include <vector>

// The first half of the shade along a strip; the second half mirrors it.
static constexpr uint8_t WeaveShadeRamp[] = {
    0,   31,  39,  44,  50,  54,  59,  63,  67,  70,  74,  77,  80,  83,  86,  88,  91,  94,  96,  98,  101,
    103, 105, 108, 110, 112, 114, 116, 118, 120, 121, 123, 125, 127, 128, 130, 132, 133, 135, 137, 138, 140,
    141, 143, 144, 146, 147, 148, 150, 151, 153, 155, 156, 158, 159, 160, 161, 163, 164, 165, 166, 167, 168,
    170, 171, 172, 173, 174, 175, 176, 177, 178, 179, 180, 181, 182, 183, 184, 185, 186, 187, 188, 189, 190,
    190, 191, 192, 193, 194, 195, 196, 196, 197, 198, 199, 200, 200, 201, 202, 203, 204, 205, 206, 206, 207,
    208, 209, 209, 210, 211, 211, 212, 213, 213, 214, 215, 215, 216, 216, 217, 218, 218, 219, 219, 220, 221,
    221, 222, 222, 223, 223, 224, 225, 225, 226, 226, 227, 227, 228, 228, 229, 229, 230, 230, 231, 231, 231,
    232, 232, 233, 233, 234, 234, 235, 235, 236, 236, 237, 237, 237, 238, 238, 238, 239, 239, 240, 240, 240,
    241, 241, 241, 242, 242, 242, 243, 243, 243, 244, 244, 244, 244, 245, 245, 245, 246, 246, 246, 246, 247,
    247, 247, 247, 248, 248, 248, 248, 248, 249, 249, 249, 249, 250, 250, 250, 250, 250, 251, 251, 251, 251,
    251, 252, 252, 252, 252, 252, 252, 252, 252, 253, 253, 253, 253, 253, 253, 253, 253, 253, 254, 254, 254,
    254, 254, 254, 254, 254, 254, 254, 254, 254, 254, 254, 254, 254, 254, 254, 254, 254, 254, 254};
static_assert(std::size(WeaveShadeRamp) == 250);

// Maps pixel k to a place from 0 to 500 that runs up the ramp and back down. A length of 4 gives
// places 125, 250, 375 and 500, so ramp indexes 124, 249, 125 and 0. Place 0, possible in very
// long strips, has no ramp entry and is black.
static std::vector<TPixel> Shades(int length)
{
    std::vector<TPixel> shades;
    for (int k = 0; k < length; ++k) {
        const int r = Round(500.0 * (k + 1) / length);
        const uint8_t grey = r == 0 ? 0 : WeaveShadeRamp[r <= 250 ? r - 1 : 500 - r];
        shades.push_back({grey, grey, grey});
    }
    return shades;
}

bool DrawWeavePattern(TBitmap& bitmap, int a, int b, int c, int d)
{
    bitmap.Fill(0);
    const int P = 2 * c + 2 * a, R = 2 * d + 2 * b, W = bitmap.Width(), H = bitmap.Height();
    // With a period of 0 the loops below would not advance.
    if (P == 0 || R == 0)
        return false;
    const std::vector<TPixel> across = Shades(c + 2 * a), down = Shades(d + 2 * b);
    const auto row = [&](int left, int top) {
        const TRect part = Intersection(bitmap.Box(), {left, top, left + c + 2 * a, top + d});
        for (int y = part.top; y < part.bottom; ++y)
            std::copy_n(&across[part.left - left], part.Width(), bitmap.Pixels(y) + part.left);
    };
    const auto column = [&](int left, int top) {
        const TRect part = Intersection(bitmap.Box(), {left, top, left + c, top + d + 2 * b});
        for (int y = part.top; y < part.bottom; ++y)
            std::fill_n(bitmap.Pixels(y) + part.left, part.Width(), down[y - top]);
    };
    // The strip that starts at a + c ends at P + a, so the tile left of the bitmap still fills its
    // first a pixels.
    for (int y = 0; y < H; y += R)
        for (int x = -P; x < W; x += P) {
            row(x + a + c, y);
            row(x, y + b + d);
        }
    // The first column starts b above its tile, so tiles up to b below the bitmap still reach into
    // it.
    for (int y = 0; y < H + b; y += R)
        for (int x = 0; x < W; x += P) {
            column(x + a, y - b);
            column(x + 2 * a + c, y + d);
        }
    return true;
}
