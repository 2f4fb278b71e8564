/*
 * Changes contrast, brightness, saturation and channel strength of a layer. The helpers at the top
 * turn the settings into lookup tables before the pixels are visited, and the public functions
 * wrap these tables into a function from pixel to pixel. They hand it to OnLayer, or to
 * OnSelection in the variants for a selection. Contrast joined with light differs: the layer
 * variant folds both into one table, while the selection variant blends each step itself through
 * UnderMask.
 */
#include "adjust/adjust.h"
#include "adjust/frame.h"

namespace
{
// Moves levels away from 128, or towards it but never past it.
TChannelMap ContrastMap(int value)
{
    return Tabulated([=](int c) {
        // The shift grows with the distance from 128. With value 64, level 200 is 72 away and
        // moves by 36 to 236, while 28 moves by 50 to -22, which the clamp turns into 0.
        const int change = std::abs(128 - c) * value / 128, moved = c <= 128 ? c - change : c + change;
        if (value > 0)
            return Clamp255(moved);
        // A value below -128 would carry a level across the middle: with -256, 28 would land on
        // 228. It stops at 128 instead, so the result lies between c and 128 and needs no clamp.
        return uint8_t(c <= 128 ? std::min(moved, 128) : std::max(moved, 128));
    });
}

TChannelMap BrightnessMap(int value)
{
    return Tabulated([=](int c) { return Clamp255(c + value); });
}

TChannelMap GainMap(double value)
{
    return Tabulated([=](int c) { return Clamp255(Round(c * value)); });
}

auto Offsets(int r, int g, int b)
{
    return Mapped(BrightnessMap(r), BrightnessMap(g), BrightnessMap(b));
}

auto Gains(double r, double g, double b)
{
    return Mapped(GainMap(r), GainMap(g), GainMap(b));
}

// Moves the channels away from the pixel's grey, or towards it.
auto Saturation(int value)
{
    const auto gain = [=](int c) { return uint16_t(uint32_t(c * (value + 255)) >> 8); };
    std::array<TChannelMap, 256> maps;
    // There is one table for each grey. With value 129 the gain is 384 / 256 = 1.5, so for grey
    // 100 a channel of 120 becomes 100 - 150 + 180 = 130.
    for (int grey = 0; grey < 256; ++grey)
        maps[grey] = Tabulated([=](int c) { return Clamp255(grey - gain(grey) + gain(c)); });
    // The tables are captured by copy because the returned function outlives this local array.
    return [=](TPixel p) {
        const TChannelMap& map = maps[(p.r + p.g + p.b) / 3];
        return TPixel{map[p.b], map[p.g], map[p.r]};
    };
}
}

bool SetLayerDBD1(TqzImageVcl& img, int index, const TBitmap& srcbmp, int value)
{
    return OnLayer(img, index, srcbmp, Mapped(ContrastMap(value)));
}

bool SetLayerDBDWidthSelrgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, int Value)
{
    return OnSelection(img, index, srcbmp, Mapped(ContrastMap(Value)));
}

bool SetLayerBHD1(TqzImageVcl& img, int index, const TBitmap& srcbmp, int Value)
{
    return OnLayer(img, index, srcbmp, Saturation(Value));
}

bool SetLayerBHDWithSelRgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, int Value)
{
    return OnSelection(img, index, srcbmp, Saturation(Value));
}

bool SetLayerLight(TqzImageVcl& img, int index, const TBitmap& srcbmp, int value)
{
    return OnLayer(img, index, srcbmp, Mapped(BrightnessMap(value)));
}

bool SetLayerLightWithSelRgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, int value)
{
    return OnSelection(img, index, srcbmp, Mapped(BrightnessMap(value)));
}

bool SetLayerRgb(TqzImageVcl& img, int index, const TBitmap& srcbmp, int RValue, int GValue, int BValue)
{
    return OnLayer(img, index, srcbmp, Offsets(RValue, GValue, BValue));
}

bool SetLayerRgbWithSelRgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, int RValue, int GValue,
                           int BValue)
{
    return OnSelection(img, index, srcbmp, Offsets(RValue, GValue, BValue));
}

bool SetLayerRGBReal(TqzImageVcl& img, int index, const TBitmap& SrcBmp, double RValue, double GValue,
                     double BValue)
{
    return OnLayer(img, index, SrcBmp, Gains(RValue, GValue, BValue));
}

bool SetLayerRGBRealWithSelRgn(TqzImageVcl& img, int index, const TBitmap& SrcBmp, double RValue,
                               double GValue, double BValue)
{
    return OnSelection(img, index, SrcBmp, Gains(RValue, GValue, BValue));
}

bool SetLayerDBDAndLight(TqzImageVcl& img, int index, const TBitmap& srcbmp, int value, int value1)
{
    // The contrast result is clamped before light is added. With 128 and -50, level 200 becomes
    // 255 and then 205, not 222.
    const TChannelMap contrast = ContrastMap(value), light = BrightnessMap(value1);
    return OnLayer(img, index, srcbmp, Mapped(Tabulated([&](int c) { return light[contrast[c]]; })));
}

// Both steps are mixed, each with what it started from.
bool SetLayerDBDAndLightWithSelrgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, int value, int value1)
{
    const auto contrast = Mapped(ContrastMap(value)), light = Mapped(BrightnessMap(value1));
    return UnderMask(img, index, srcbmp, [&](const TSpot& spot) {
        const TPixel first = Mixed(spot.from, contrast(spot.from), spot.mask);
        // The second blend starts from the first one's result, so a half mask weakens both steps.
        // Where the mask is 0, the old pixel is kept, not the source.
        return spot.mask ? Mixed(first, light(first), spot.mask) : spot.old;
    });
}
