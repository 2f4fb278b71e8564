/*
 * Converts one colour at a time between whole RGB channels and HSL in doubles; both functions hand
 * back their results only through reference parameters.
 */
#include "raster/hsl.h"

#include "platform/numbers.h"

#include <algorithm>
#include <array>
#include <cmath>

void HSLToRGB(double H, double S, double L, int& R, int& G, int& B)
{
    R = G = B = 0;
    // The negated form also rejects NaN, which fails every comparison.
    if (!(H >= 0 && H < 360 && S >= 0 && S <= 100 && L >= 0 && L <= 100))
        return;
    constexpr double step = 4.25;
    if (H <= 60) {
        R = 255;
        G = Round(H * step);
    } else if (H <= 120) {
        R = Round(255 - (H - 60) * step);
        G = 255;
    } else if (H <= 180) {
        G = 255;
        B = Round((H - 120) * step);
    } else if (H <= 240) {
        G = Round(255 - (H - 180) * step);
        B = 255;
    } else if (H <= 300) {
        R = Round((H - 240) * step);
        B = 255;
    } else {
        R = 255;
        B = Round(255 - (H - 300) * step);
    }
    const double grey = std::fabs((S - 100) / 100), light = (L - 50) / 50;
    for (int* const channel : {&R, &G, &B}) {
        // Saturation 0 gives 128 in each channel and 100 keeps the pure hue; lightness 100 then
        // lifts c to 255 and 0 lowers it to 0.
        int c = Round(*channel - (*channel - 128) * grey);
        if (light > 0)
            c = Round(c + (255 - c) * light);
        else if (light < 0)
            c = Round(c + c * light);
        *channel = c;
    }
}

void RGBToHSL(int R, int G, int B, double& H, double& S, double& L)
{
    static const auto share = [] {
        std::array<double, 256> table;
        for (int i = 0; i < 256; ++i)
            table[i] = i / 255.0;
        return table;
    }();
    // The channels index the table unchecked, so they must lie in 0 to 255.
    const double r = share[R], g = share[G], b = share[B];
    const double mx = std::max({r, g, b}), mn = std::min({r, g, b});
    H = S = 0;
    L = (mx + mn) / 2;
    if (mx != mn) {
        const double d = mx - mn;
        S = L < 0.5 ? d / (mx + mn) : d / (2 - (mx + mn));
        H = r == mx ? (g - b) / d : g == mx ? (b - r) / d + 2 : (r - g) / d + 4;
        H /= 6;
        // Hues between magenta and red come out negative: 255, 0, 51 gives -0.2 / 6, which one
        // full turn brings to 348 degrees.
        if (H < 0)
            H += 1;
    }
    H *= 360;
    S = std::min(S * 100, 100.0);
    L *= 100;
}
