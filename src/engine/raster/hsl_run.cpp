/*
 * Converts runs of pixels to HSL and back by spreading them over vectors of four and calling the
 * vector routines on each; ShiftHSL can change the run in between.
 */
#include "raster/hsl_run.h"

#include "platform/threads.h"

using TChannel = TFourInt[THslRun::Fours];

KV_FAST void ToHSL(const TPixel* pixels, int count, THslRun& run)
{
    // Zeroed because all the fours are converted, also those that a count below 64 leaves partly
    // or wholly unfilled.
    TChannel r{}, g{}, b{};
    for (int i = 0; i < count; ++i) {
        r[i / 4][i % 4] = pixels[i].r;
        g[i / 4][i % 4] = pixels[i].g;
        b[i / 4][i % 4] = pixels[i].b;
    }
    for (int i = 0; i < THslRun::Fours; ++i)
        FourToHSL(__builtin_convertvector(r[i], TFour) / 255, __builtin_convertvector(g[i], TFour) / 255,
                  __builtin_convertvector(b[i], TFour) / 255, run.h[i], run.s[i], run.l[i]);
}

KV_FAST void ToRGB(const THslRun& run, int count, TPixel* pixels)
{
    TChannel red, green, blue;
    for (int i = 0; i < THslRun::Fours; ++i) {
        TFour r, g, b;
        HSLToFour(run.h[i], run.s[i], run.l[i], r, g, b);
        red[i] = __builtin_convertvector(r, TFourInt);
        green[i] = __builtin_convertvector(g, TFourInt);
        blue[i] = __builtin_convertvector(b, TFourInt);
    }
    // Only count pixels are written; the braces list blue first, the order of the fields in
    // TPixel.
    for (int i = 0; i < count; ++i)
        pixels[i] = {uint8_t(blue[i / 4][i % 4]), uint8_t(green[i / 4][i % 4]), uint8_t(red[i / 4][i % 4])};
}

KV_FAST void ShiftHSL(THslRun& run, const TFour* shares, double h, double s, double l)
{
    for (int i = 0; i < THslRun::Fours; ++i) {
        TFour hue = run.h[i] + h * shares[i];
        hue = hue < 0 ? hue + 360 : hue;
        hue = hue > 360 ? hue - 360 : hue;
        // HSLToFour takes only hues below 360 and turns 360 itself black, so it becomes 0.
        run.h[i] = hue == 360 ? 0.0 : hue;
        run.s[i] += s * shares[i];
        run.l[i] += l * shares[i];
        Limit(run.s[i]);
        Limit(run.l[i]);
    }
}
