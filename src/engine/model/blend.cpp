/*
 * Blends an upper pixel (source) into a lower one (target) in the layer modes, for single pixels
 * and for runs. The Ac functions take float weights; the Loop functions take byte alphas and do
 * most modes in integers. Costly formulas are worked out beforehand into tables for all pairs of
 * values, and modes that depend on the whole pixel first yield a full colour that is then mixed as
 * in normal mode. Dissolve draws its noise from a counter for each thread, which SeedDissolve sets
 * before a run.
 */
#include "model/blend.h"

#include "platform/numbers.h"
#include "platform/threads.h"
#include "raster/hsl.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{
// Relies on the hue, saturation and colour modes being numbered in one block, with whatever lies
// between them in the enumeration.
constexpr bool IsHSL(uint8_t mode)
{
    return mode >= bmHue && mode <= bmColor;
}

// Dark values multiply, light ones screen; in 16 bits.
constexpr int HardLight(int s, int d)
{
    const bool light = s >= 128;
    const uint8_t flip = light ? 255 : 0;
    // XOR with 255 is 255 minus the value, which turns a screen into a multiplication. The 254
    // rounds the quotient up before it is flipped back: for s = 200 and d = 100, 2 * 55 * 155 +
    // 254 = 17304 gives 67, then 188. The product is at most 2 * 127 * 255 + 254 = 65024 and fits.
    const uint16_t product = 2 * uint8_t(s ^ flip) * uint8_t(d ^ flip) + (light ? 254 : 0);
    return uint8_t(product / 255) ^ flip;
}

// What the upper value s and the lower value d make at full weight, for the modes with costly formulas.
int FullResult(int mode, int s, int d)
{
    // Results may lie outside 0 to 255, such as s + d - 255 for two dark values; they are limited
    // when the tables are filled.
    const double lower = d / 255.0, upper = s / 255.0;
    switch (mode) {
    case bmOverlay:
        return d <= 128 ? Round(lower * upper * 512) : 255 - Round((1 - lower) * (1 - upper) * 512);
    case bmColorBurn:
        return s == 0 ? 0 : Round(d - (255.0 - d) / s * (255 - s));
    case bmColorDodge:
        return s == 255 ? 255 : Round(d / ((255 - s) / 255.0));
    case bmInverseBurn:
        return s == 0 ? d : Round(d + (255.0 - d) / s * (255 - s));
    case bmSoftLight:
        return s <= 128 ? Round(d * s / 128.0 + lower * lower * (255 - 2 * s))
                        : Round(d * (255 - s) / 128.0 + std::sqrt(lower) * (2 * s - 255));
    case bmHardLight:
        return HardLight(s, d);
    case bmVividLight:
        // The tests for 0 and 255 come before the divisions by 2 * s and 2 * (255 - s). For s = 64
        // and d = 200 the result is 255 * 73 / 128 = 145.
        return s == 0     ? 0
               : s < 128  ? 255 * (2 * s - 255 + d) / (2 * s)
               : s == 255 ? 255
                          : 255 * d / (2 * (255 - s));
    case bmPinLight:
        return s < 128 ? std::min(d, 2 * s) : std::max(d, 2 * s - 255);
    case bmHardMix:
        // At a sum of exactly 255 the darker upper value wins: s = 127 with d = 128 gives 255, s =
        // 128 with d = 127 gives 0.
        return s + d > 255 || (s + d == 255 && s <= 127) ? 255 : 0;
    case bmLinearBurn:
        return s + d - 255;
    case bmLinearDodge:
        return s == 2 && d == 3 ? 0 : std::min(s + d - 4, 251);
    default:
        return (255 * (s + d) - 2 * s * d) / 255;
    }
}

constexpr int FirstTable = bmColorBurn - 1; // the first table belongs to overlay
using TBlendTable = std::array<uint8_t, 65536>;

// FullResult for every pair, entry s * 256 + d.
const auto BlendTables = [] {
    std::array<TBlendTable, bmCount - FirstTable> tables;
    // The high byte of i is the upper value, the low byte the lower one.
    for (int mode = FirstTable; mode < bmCount; ++mode)
        for (int i = 0; i < 65536; ++i)
            tables[mode - FirstTable][i] =
                Clamp255(FullResult(mode == FirstTable ? int(bmOverlay) : mode, i >> 8, i & 255));
    return tables;
}();

const TBlendTable& TableOf(uint8_t mode)
{
    // Overlay is numbered apart from the other table modes and borrows the slot before them. Any
    // other mode must be above FirstTable, or the index would be wrong.
    return BlendTables[mode == bmOverlay ? 0 : mode - FirstTable];
}

// The colour that hue, saturation and lightness of both pixels make.
TPixel HSLResult(uint8_t mode, TPixel s, TPixel d)
{
    double H, S, L, H1, S1, L1;
    RGBToHSL(s.r, s.g, s.b, H1, S1, L1);
    RGBToHSL(d.r, d.g, d.b, H, S, L);
    // What a mode does not take from the upper pixel stays that of the lower one. Colour takes hue
    // and saturation and so keeps the lower lightness.
    if (mode == bmHue || mode == bmColor)
        H = H1;
    if (mode == bmSaturation || mode == bmColor)
        S = S1;
    if (mode == bmLuminosity)
        L = L1;
    int R, G, B;
    HSLToRGB(H, S, L, R, G, B);
    return {Clamp255(B), Clamp255(G), Clamp255(R)};
}

// The noise of dissolve: hashes of a counter that is set by the position, so that a run may start anywhere.
constexpr uint64_t Step = 0x9E3779B97F4A7C15;
// One counter per thread, so that threads drawing different rows do not disturb each other's
// noise.
thread_local uint64_t dissolve = 0;

// The mixing steps of SplitMix64. They spread every input bit over the result, so that
// neighbouring counters give unrelated numbers.
uint64_t Scatter(uint64_t value)
{
    value = (value ^ value >> 30) * 0xBF58476D1CE4E5B9;
    value = (value ^ value >> 27) * 0x94D049BB133111EB;
    return value ^ value >> 31;
}

int Draw(int n)
{
    // The upper 32 bits are a fraction of 2^32, and times n their integer part runs from 0 to n -
    // 1. With n = 100 a fraction of one half gives 50. The counter advances by one Step per draw,
    // which SeedDissolve relies on.
    return int((Scatter(dissolve += Step) >> 32) * n >> 32);
}

using TWeights = std::array<double, 3>; // blue, green, red; 0 to 1

// The channel at full weight, neither rounded nor limited.
[[gnu::always_inline]] inline double Exact(uint8_t mode, int s, int d)
{
    // The cheap modes are computed directly and keep their fractions; the others come from the
    // tables, already rounded.
    switch (mode) {
    case bmNormal:
        return s;
    case bmDarken:
        return std::min(s, d);
    case bmLighten:
        return std::max(s, d);
    case bmMultiply:
        return s * d / 255.0;
    case bmInverseAdd:
        return s - d + 255;
    case bmLinearLight:
        return s + d - 128;
    case bmScreen:
        return s + d - s * d / 255.0;
    default:
        return TableOf(mode)[s * 256 + d];
    }
}

[[gnu::always_inline]] inline uint8_t Weighted(uint8_t mode, int s, int d, double w)
{
    // The modes listed here scale the upper value by the weight and then combine it. The others
    // mix their full result with the lower value. For s = 200, d = 100 and w = 0.5, adding gives
    // 100 + 100 = 200, while multiplying gives 78.4 * 0.5 + 50 = 89.2 before rounding.
    switch (mode) {
    case bmAdd:
        return Clamp255(RoundInRange(d + s * w));
    case bmSubtract:
        return Clamp255(RoundInRange(d - s * w));
    case bmXor:
        return d ^ RoundInRange(s * w);
    case bmOr:
        return d | RoundInRange(s * w);
    case bmAnd:
        return d & RoundInRange(s * w);
    case bmDifference:
        return std::abs(RoundInRange(d - s * w));
    case bmInverseSoftLight:
        return Clamp255(RoundInRange((d - s) * w + d));
    default:
        return Clamp255(RoundInRange(Exact(mode, s, d) * w + d * (1 - w)));
    }
}

// Real is the precision in which scaled weights are kept.
template <class Real> void BlendWeighted(TPixel s, TPixel& d, TWeights w, uint8_t mode)
{
    // An unknown mode leaves the lower pixel alone. The test must come first, as the tables end at
    // bmCount.
    if (mode >= bmCount)
        return;
    // Dark channels count for less, each by its own value: a channel of 64 halves its weight, and
    // from 128 on the weight stays. What remains is a normal blend.
    if (mode == bmLinearFilter) {
        const int channels[] = {s.b, s.g, s.r};
        for (int c = 0; c < 3; ++c)
            if (channels[c] < 128)
                w[c] = Real(channels[c] / 128.0 * w[c]);
        mode = bmNormal;
    } else if (mode == bmLinearOverlay) {
        // The same reduction, but by the mean of the pixel, so that all three channels lose
        // equally.
        const Real mean = (s.r + s.g + s.b) / 3.0;
        if (mean < 128)
            for (double& weight : w)
                weight = Real(mean / 128.0 * weight);
        mode = bmNormal;
    } else if (IsHSL(mode)) {
        // The new colour is made from the whole lower pixel before any channel of it is
        // overwritten.
        s = HSLResult(mode, s, d);
        mode = bmNormal;
    }
    d = {Weighted(mode, s.b, d.b, w[0]), Weighted(mode, s.g, d.g, w[1]), Weighted(mode, s.r, d.r, w[2])};
}

// Calls result(s, d, weight) for each channel of a run.
template <class F>
[[gnu::always_inline]] inline void Each(uint8_t* d, const uint8_t* s, const uint8_t* weights, int count,
                                        F result)
{
    for (int i = 0; i < count; ++i)
        d[i] = static_cast<uint8_t>(result(s[i], d[i], weights[i]));
}

// For modes that make a full result first: full(s, d) is mixed with the lower value by the weight.
template <class F>
[[gnu::always_inline]] inline void EachMixed(uint8_t* d, const uint8_t* s, const uint8_t* weights, int count,
                                             F full)
{
    Each(d, s, weights, count, [=](int s, int d, int a) { return Mix(full(s, d), d, a); });
}

// Blends the channels of a run, each with a weight of 0 to 255.
KV_FAST void BlendChannels(uint8_t* d, const uint8_t* s, const uint8_t* weights, int count, uint8_t mode)
{
    // count is a number of channels, three per pixel. A mode without a case leaves the run
    // unchanged, so callers first turn table, hue and dissolve modes into something listed here.
    switch (mode) {
    case bmNormal:
        return EachMixed(d, s, weights, count, [](int s, int) { return s; });
    case bmAdd:
        return Each(d, s, weights, count, [](int s, int d, int a) { return std::min(d + Mul(s, a), 255); });
    case bmSubtract:
        return Each(d, s, weights, count, [](int s, int d, int a) { return std::max(d - Mul(s, a), 0); });
    case bmXor:
        return Each(d, s, weights, count, [](int s, int d, int a) { return d ^ Mul(s, a); });
    case bmOr:
        return Each(d, s, weights, count, [](int s, int d, int a) { return d | Mul(s, a); });
    case bmAnd:
        return Each(d, s, weights, count, [](int s, int d, int a) { return d & Mul(s, a); });
    case bmDifference:
        return Each(d, s, weights, count, [](int s, int d, int a) { return std::abs(d - Mul(s, a)); });
    case bmDarken:
        return EachMixed(d, s, weights, count, [](int s, int d) { return std::min(s, d); });
    case bmLighten:
        return EachMixed(d, s, weights, count, [](int s, int d) { return std::max(s, d); });
    case bmMultiply:
        return EachMixed(d, s, weights, count, [](int s, int d) { return Mul(d, s); });
    case bmInverseAdd:
        return EachMixed(d, s, weights, count, [](int s, int d) { return std::min(s - d + 255, 255); });
    case bmLinearLight:
        return EachMixed(d, s, weights, count, [](int s, int d) { return Clamp(s + d - 128, 0, 255); });
    case bmLinearFilter:
        return Each(d, s, weights, count, [](int s, int d, int a) -> int {
            // Below 128 the upper value also scales its own weight: 64 at weight 255 counts half.
            if (s >= 128)
                return Mix(s, d, a);
            const double v = float(s / 128.0 * (a / 255.0));
            return Round(d * (1 - v) + s * v);
        });
    case bmInverseSoftLight:
        return Each(d, s, weights, count, [](int s, int d, int a) {
            return Clamp255(Round((d - s) * double(float(a / 255.0)) + d));
        });
    case bmScreen:
        // Screen is a multiplication of the inverted values: for 200 and 100 it takes 55 * 155 /
        // 255 = 33 from 255 and gives 222.
        return EachMixed(d, s, weights, count, [](int s, int d) { return 255 - Mul(255 - s, 255 - d); });
    case bmOverlay:
        return EachMixed(d, s, weights, count, [](int s, int d) {
            // Light lower values are screened by inverting both sides, multiplying and inverting
            // back. The limit of 255 is applied before the flip back, which needs a value of one
            // byte.
            const int flip = d > 128 ? 255 : 0;
            return std::min(2 * Mul(d ^ flip, s ^ flip), 255) ^ flip;
        });
    case bmHardLight:
        return EachMixed(d, s, weights, count, [](int s, int d) { return HardLight(s, d); });
    }
}

// The weight of each channel under one opacity.
KV_FAST void SpreadAlpha(uint8_t* weights, const uint8_t* alpha, int count, uint8_t opacity)
{
    // Writes the weight three times, so that the blending can run over the channels without regard
    // to pixels.
    for (int i = 0; i < count; ++i)
        weights[3 * i] = weights[3 * i + 1] = weights[3 * i + 2] = Mul(alpha[i], opacity);
}

KV_FAST void SpreadMask(uint8_t* weights, const uint8_t* alpha, const TPixel* mask, int count,
                        uint8_t opacity)
{
    SpreadAlpha(weights, alpha, count, opacity);
    // Reads the mask as a flat row of bytes, blue, green, red. A coloured mask thus weighs each
    // channel differently.
    const uint8_t* const shown = &mask->b;
    for (int i = 0; i < 3 * count; ++i)
        weights[i] = Mul(shown[i], weights[i]);
}

// Blends channels as AcPixel does. With the mode as a template parameter the compiler vectorises the loop.
template <uint8_t Mode>
KV_FAST void ShareChannels(uint8_t* __restrict d, const uint8_t* s, const float* shares, int count)
{
    for (int i = 0; i < count; ++i) {
        const uint8_t blended = Weighted(Mode, s[i], d[i], shares[i]);
        // At weight 0 the AND formula would give d & 0 and blacken the channel, so the old value
        // is kept.
        d[i] = Mode == bmAnd && shares[i] == 0 ? d[i] : blended;
    }
}

// Rounds the share to a byte weight first, as AcPixel does in normal mode, so that runs and single
// pixels agree.
KV_FAST void ShareNormal(uint8_t* __restrict d, const uint8_t* s, const float* shares, int count)
{
    for (int i = 0; i < count; ++i)
        d[i] = Mix(s[i], d[i], uint8_t(RoundInRange(shares[i] * 255.0)));
}

KV_FAST void SpreadShares(float* __restrict channels, const float* shares, int count)
{
    for (int i = 0; i < count; ++i)
        channels[3 * i] = channels[3 * i + 1] = channels[3 * i + 2] = shares[i];
}

// For the modes below bmOverlay; null for those that do not work channel by channel.
constexpr std::array<decltype(&ShareNormal), bmOverlay> ShareKernels{ShareNormal,
                                                                     ShareChannels<bmAdd>,
                                                                     ShareChannels<bmSubtract>,
                                                                     ShareChannels<bmXor>,
                                                                     ShareChannels<bmOr>,
                                                                     ShareChannels<bmAnd>,
                                                                     ShareChannels<bmDifference>,
                                                                     ShareChannels<bmDarken>,
                                                                     ShareChannels<bmLighten>,
                                                                     ShareChannels<bmMultiply>,
                                                                     ShareChannels<bmInverseAdd>,
                                                                     ShareChannels<bmLinearLight>,
                                                                     nullptr,
                                                                     nullptr,
                                                                     nullptr,
                                                                     ShareChannels<bmInverseSoftLight>,
                                                                     ShareChannels<bmScreen>};

constexpr int RunLength = 512; // pixels that are worked on at a time

// Computes the blended colours at full weight. The caller mixes them in normal mode.
void FullColors(TPixel* full, const TPixel* s, const TPixel* d, int count, uint8_t mode)
{
    if (IsHSL(mode)) {
        for (int i = 0; i < count; ++i)
            full[i] = HSLResult(mode, s[i], d[i]);
        return;
    }
    // Reached only by modes that have a table; see TableOf for the range.
    const uint8_t* const table = TableOf(mode).data();
    for (int i = 0; i < count; ++i)
        full[i] = {table[s[i].b * 256 + d[i].b], table[s[i].g * 256 + d[i].g], table[s[i].r * 256 + d[i].r]};
}
}

void SeedDissolve(int layer, int x, int y)
{
    // Layer and row choose the start of the noise, and x moves it on by as many steps as there are
    // pixels to the left. Seeding at x = 10 gives the state that ten draws from x = 0 would leave,
    // so a row may be split anywhere. This holds as long as each pixel takes exactly one draw.
    dissolve = Scatter(uint64_t(uint32_t(layer)) << 32 | uint32_t(y)) + uint64_t(x) * Step;
}

void AcPixel(TPixel nSrc, TPixel& nDst, float nTm, uint8_t nMode)
{
    if (nMode == bmDissolve) {
        // Draws 0 to 99: an opacity of 0.25 lets the 25 draws from 0 to 24 through. The draw also
        // takes place at opacity 0, which keeps the counter in step with the position.
        if (nTm * 100.0 > Draw(100))
            nDst = nSrc;
    } else if (nTm == 0) {
        return;
    } else if (nMode == bmNormal) {
        const int weight = Round(nTm * 255.0);
        nDst = {Mix(nSrc.b, nDst.b, weight), Mix(nSrc.g, nDst.g, weight), Mix(nSrc.r, nDst.r, weight)};
    } else {
        BlendWeighted<float>(nSrc, nDst, {nTm, nTm, nTm}, nMode);
    }
}

void AcPixels(const TPixel* nSrc, TPixel* nDst, const float* nTm, int count, uint8_t nMode)
{
    // Dissolve and the two modes that change their own weights have no kernel and go pixel by
    // pixel. The comparison with bmCount also sends unknown modes that way.
    if (nMode >= bmCount || (nMode < bmOverlay && !ShareKernels[nMode])) {
        for (int i = 0; i < count; ++i)
            AcPixel(nSrc[i], nDst[i], nTm[i], nMode);
        return;
    }
    float shares[3 * RunLength];
    TPixel full[RunLength];
    // The buffers on the stack hold one run, so longer rows are taken in pieces of at most
    // RunLength pixels.
    for (int start = 0; start < count; start += RunLength) {
        const int length = std::min(count - start, RunLength);
        SpreadShares(shares, nTm + start, length);
        if (nMode < bmOverlay) {
            ShareKernels[nMode](&nDst[start].b, &nSrc[start].b, shares, 3 * length);
        } else {
            FullColors(full, nSrc + start, nDst + start, length, nMode);
            // ShareChannels and not ShareNormal, since AcPixel mixes these modes with the
            // unrounded weight too.
            ShareChannels<bmNormal>(&nDst[start].b, &full->b, shares, 3 * length);
        }
    }
}

void LoopAcPixel(const uint8_t* alpha, TPixel* ndst, const TPixel* nsrc, int loopcnt, uint8_t nTm,
                 uint8_t nMode)
{
    // At opacity 0 nothing is drawn and, unlike in AcPixel, the dissolve counter stands still.
    if (nTm == 0 || nMode >= bmCount)
        return;
    uint8_t weights[3 * RunLength];
    TPixel full[RunLength];
    for (int start = 0; start < loopcnt; start += RunLength) {
        const int count = std::min(loopcnt - start, RunLength);
        const uint8_t* const a = alpha + start;
        TPixel* const d = ndst + start;
        const TPixel* s = nsrc + start;
        uint8_t mode = nMode;
        if (mode == bmDissolve) {
            for (int i = 0; i < count; ++i)
                if (Draw(255) < Mul(a[i], nTm))
                    d[i] = s[i];
            continue;
        }
        SpreadAlpha(weights, a, count, nTm);
        if (mode == bmLinearOverlay) {
            for (int i = 0; i < count; ++i) {
                const float mean = (s[i].r + s[i].g + s[i].b) / 3.0;
                // A mean of 64 halves the weight, for instance from 200 to 100.
                if (mean < 128)
                    weights[3 * i] = weights[3 * i + 1] = weights[3 * i + 2] =
                        Round(mean / 128.0 * weights[3 * i]);
            }
            mode = bmNormal;
        } else if (mode >= bmHue && mode != bmHardLight) {
            FullColors(full, s, d, count, mode);
            s = full;
            mode = bmNormal;
        }
        BlendChannels(&d->b, &s->b, weights, 3 * count, mode);
    }
}

void LoopAcPixelWithMask(const uint8_t* alpha, TPixel* ndst, const TPixel* nsrc, const TPixel* nMsk,
                         int loopcnt, uint8_t nTm, uint8_t nMode)
{
    uint8_t weights[3 * RunLength];
    TPixel full[RunLength];
    for (int start = 0; start < loopcnt; start += RunLength) {
        const int count = std::min(loopcnt - start, RunLength);
        const uint8_t* const a = alpha + start;
        TPixel* const d = ndst + start;
        const TPixel* s = nsrc + start;
        const TPixel* const m = nMsk + start;
        uint8_t mode = nMode;
        // The modes named here work with byte weights for each channel. Overlay joins them through
        // its table, as a normal blend of the full colours.
        switch (mode) {
        case bmOverlay:
            FullColors(full, s, d, count, mode);
            s = full;
            mode = bmNormal;
            [[fallthrough]];
        case bmNormal:
        case bmAdd:
        case bmDifference:
        case bmMultiply:
        case bmLinearLight:
        case bmScreen:
            SpreadMask(weights, a, m, count, nTm);
            BlendChannels(&d->b, &s->b, weights, 3 * count, mode);
            break;
        // The cast to float chooses the overload that blends by itself. The one for bytes would
        // call this function again, without end.
        default:
            for (int i = 0; i < count; ++i)
                AcPixelWithMask(s[i], d[i], float(Mul(a[i], nTm) / 255.0), mode, m[i], -1);
        }
    }
}

void AcPixelWithMask(TPixel nSrc, TPixel& nDst, uint8_t nTms, uint8_t nMode, TPixel nMsk, int srcTM)
{
    constexpr uint8_t opaque = 255;
    // A srcTM of -1 means that the target's alpha plays no part. The pixel is then a run of one
    // with full alpha, so it comes out the same as in a longer run.
    if (srcTM == -1)
        LoopAcPixelWithMask(&opaque, &nDst, &nSrc, &nMsk, 1, nTms, nMode);
    else
        AcPixelWithMask(nSrc, nDst, float(nTms / 255.0), nMode, nMsk, srcTM);
}

void AcPixelWithMask(TPixel nSrc, TPixel& nDst, float nTms, uint8_t nMode, TPixel nMsk, int srcTM)
{
    // The draw comes before the test for opacity 0, so that the counter moves on for pixels that
    // are not painted.
    const int drawn = nMode == bmDissolve ? Draw(100) : 0;
    if (nTms == 0)
        return;
    const auto share = [&](uint8_t mask) -> double {
        const double weight = nTms * double(mask) / 255;
        if (srcTM == -1)
            return weight;
        // What the target lacks in alpha is made up by the source.
        const float lack = 1 - srcTM / 255.0, own = weight;
        const double part = weight * 255;
        // With srcTM = 255 nothing is lacking and the plain weight stays; with 0 the source takes
        // over completely. For a weight of 0.5 and srcTM = 51, more is 0.8 * 127.5 / 178.5 = 0.571
        // and the share 0.786. The test avoids 0 / 0 where neither side has any alpha.
        const float more = part + srcTM != 0 ? lack * (part / (part + srcTM)) : 0;
        return float(own + (1 - double(own)) * more);
    };
    const TWeights w{share(nMsk.b), share(nMsk.g), share(nMsk.r)};
    if (nMode == bmDissolve) {
        // All three channels are compared with the same draw, so under a grey mask a pixel is
        // replaced as a whole or not at all.
        nDst = {drawn < w[0] * 100 ? nSrc.b : nDst.b, drawn < w[1] * 100 ? nSrc.g : nDst.g,
                drawn < w[2] * 100 ? nSrc.r : nDst.r};
    } else {
        BlendWeighted<double>(nSrc, nDst, w, nMode);
    }
}
