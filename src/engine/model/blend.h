#pragma once
// The arithmetic of the 33 blend modes: an upper pixel (the source) comes onto a lower one (the target). The
// kernels round in their own ways on purpose. A mode above 32 changes nothing.

#include "platform/colors.h"

#include <algorithm>
#include <cstdint>

// clang-format off
enum TBlendMode : uint8_t
{
    bmNormal, bmAdd, bmSubtract, bmXor, bmOr, bmAnd, bmDifference, bmDarken, bmLighten, bmMultiply, bmInverseAdd,
    bmLinearLight, bmLinearFilter, bmLinearOverlay, bmDissolve, bmInverseSoftLight, bmScreen, bmOverlay, bmHue,
    bmSaturation, bmLuminosity, bmColor, bmColorBurn, bmColorDodge, bmInverseBurn, bmSoftLight, bmHardLight,
    bmVividLight, bmPinLight, bmHardMix, bmLinearBurn, bmLinearDodge, bmExclusion, bmCount
};
// clang-format on

// a x b / 255, rounded: the weight product used throughout.
constexpr int Mul(int a, int b)
{
    const int product = a * b + 128;
    return (product + (product >> 8)) >> 8;
}

// `value` over `old` with a weight of 0 to 255.
constexpr uint8_t Mix(int value, int old, int weight)
{
    return static_cast<uint8_t>(Mul(value, weight) + Mul(old, 255 - weight));
}

// One pixel; nTm is the opacity from 0 to 1.
void AcPixel(TPixel nSrc, TPixel& nDst, float nTm, uint8_t nMode);
// The same for a run of pixels, each with its own opacity.
void AcPixels(const TPixel* nSrc, TPixel* nDst, const float* nTm, int count, uint8_t nMode);

// A run of pixels with an alpha byte for each, under one opacity byte.
void LoopAcPixel(const uint8_t* alpha, TPixel* ndst, const TPixel* nsrc, int loopcnt, uint8_t nTm,
                 uint8_t nMode);

// The same through a layer mask, whose channels weight the channels of the colour.
void LoopAcPixelWithMask(const uint8_t* alpha, TPixel* ndst, const TPixel* nsrc, const TPixel* nMsk,
                         int loopcnt, uint8_t nTm, uint8_t nMode);

// One pixel through a mask pixel. srcTM is the alpha that the target already has, -1 when it is opaque.
void AcPixelWithMask(TPixel nSrc, TPixel& nDst, uint8_t nTms, uint8_t nMode, TPixel nMsk, int srcTM);
void AcPixelWithMask(TPixel nSrc, TPixel& nDst, float nTms, uint8_t nMode, TPixel nMsk, int srcTM);

// Where a picture lets its ground through, there is nothing to blend with. This is the share of the upper
// colour that goes there as it is: `opacity` (0 to 1) comes onto an alpha of `below`.
inline double PlainShare(double opacity, int below)
{
    const double part = opacity * (1 - below / 255.0);
    return part == 0 ? 0 : part / (part + below / 255.0);
}

// Raises the share of the paint where the old pixel lacks alpha. A transparent pixel takes the whole colour.
inline double ShareOver(double share, int coverage, int alpha)
{
    return share + (1 - share) * (1 - alpha / 255.0) * coverage / (coverage + alpha);
}

// Linear overlay is normal mode with this factor for the strength: dark colours cover little.
inline double OverlayStrength(TPixel color)
{
    return std::min(1.0, (color.r + color.g + color.b) / 3.0 / 128);
}

// How much a colour covers that comes with this mode and strength onto an alpha of `below`. Where the ground
// is let through, linear overlay becomes normal mode.
inline double Covering(TPixel color, int below, uint8_t& mode, double& strength)
{
    if (mode != bmLinearOverlay)
        return strength;
    const double covering = strength * OverlayStrength(color);
    if (below < 255) {
        mode = bmNormal;
        strength = covering;
    }
    return covering;
}

// Dissolve's noise depends only on the position, so it never flickers. Call this with the start of each run.
void SeedDissolve(int layer, int x, int y);
