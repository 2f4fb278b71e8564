#pragma once
// RGBToHSL and HSLToRGB for four colours at once, to the same bit and without a branch: four times as fast in
// a KV_FAST loop. Channels come in from 0 to 1 and go out as whole numbers from 0 to 255.

#include <initializer_list>

// Four numbers side by side: `a < b ? c : d` chooses for each of them.
typedef double TFour __attribute__((vector_size(32)));
typedef int TFourInt __attribute__((vector_size(16)));

[[gnu::always_inline]] inline void Limit(TFour& percent)
{
    percent = percent < 0 ? 0.0 : percent;
    percent = percent > 100 ? 100.0 : percent;
}

[[gnu::always_inline]] inline void RoundHalfEven(TFour& value)
{
    value = value + 0x1.8p52 - 0x1.8p52;
}

[[gnu::always_inline]] inline void FourToHSL(const TFour& r, const TFour& g, const TFour& b, TFour& h,
                                             TFour& s, TFour& l)
{
    const TFour zero{}, one = zero + 1;
    const TFour rg = r > g ? r : g, high = rg > b ? rg : b, gr = r < g ? r : g, low = gr < b ? gr : b;
    const TFour d = high - low, sum = high + low;
    const auto grey = d == 0;
    const TFour from = r == high ? g - b : g == high ? b - r : r - g;
    const TFour sector = r == high ? zero : g == high ? one + 1 : one + 3;
    h = (from / (grey ? one : d) + sector) / 6;
    h = (h < 0 ? h + 1 : h) * 360;
    s = d / (grey ? one : sum / 2 < 0.5 ? sum : 2 - sum) * 100;
    l = sum / 2 * 100;
    Limit(s);
}

[[gnu::always_inline]] inline void HSLToFour(const TFour& h, const TFour& s, const TFour& l, TFour& r,
                                             TFour& g, TFour& b)
{
    // The pure hue: one channel full, one empty, one rising or falling.
    const TFour zero{}, sixty = zero + 60, full = zero + 255;
    const auto s1 = h > 60, s2 = h > 120, s3 = h > 180, s4 = h > 240, s5 = h > 300;
    const TFour start = (s1 ? sixty : zero) + (s2 ? sixty : zero) + (s3 ? sixty : zero) +
                        (s4 ? sixty : zero) + (s5 ? sixty : zero);
    const TFour part = (h - start) * 4.25;
    TFour moving = s5 | (s3 & ~s4) | (s1 & ~s2) ? 255 - part : part;
    RoundHalfEven(moving);
    r = s5 ? full : s4 ? moving : s2 ? zero : s1 ? moving : full;
    g = s4 ? zero : s3 ? moving : s1 ? full : moving;
    b = s5 ? moving : s3 ? full : s2 ? moving : zero;

    const TFour pale = (100 - s) / 100, light = (l - 50) / 50;
    const auto valid = (h >= 0) & (h < 360);
    for (TFour* const channel : {&r, &g, &b}) {
        TFour c = *channel - (*channel - 128) * pale;
        RoundHalfEven(c);
        c += (light > 0 ? 255 - c : c) * light;
        RoundHalfEven(c);
        *channel = valid ? c : zero;
    }
}
