#pragma once
// Hue, saturation and lightness of short runs of pixels, to the same bit as RGBToHSL and HSLToRGB.

#include "platform/colors.h"
#include "raster/hsl_four.h"

struct THslRun
{
    static constexpr int Length = 64, Fours = Length / 4;
    TFour h[Fours], s[Fours], l[Fours];
};

// Up to Length pixels.
void ToHSL(const TPixel* pixels, int count, THslRun& run);
void ToRGB(const THslRun& run, int count, TPixel* pixels);

// Adds to each pixel its share of the amounts h, s and l. A hue out of range is moved by 360 degrees once;
// one that is still out of range gives black.
void ShiftHSL(THslRun& run, const TFour* shares, double h, double s, double l);
