#pragma once

#include <cstdint>

// 0x00BBGGRR, red in the lowest byte.
using TColor = int32_t;

constexpr TColor ColorOf(int red, int green, int blue)
{
    return red | green << 8 | blue << 16;
}

constexpr uint8_t RedOf(TColor color)
{
    return color & 255;
}
constexpr uint8_t GreenOf(TColor color)
{
    return color >> 8 & 255;
}
constexpr uint8_t BlueOf(TColor color)
{
    return color >> 16 & 255;
}

constexpr TColor clBlack = 0;
constexpr TColor clWhite = 0xFFFFFF;

// One pixel of a 24-bit row.
struct TPixel
{
    uint8_t b = 0, g = 0, r = 0;
    friend bool operator==(const TPixel&, const TPixel&) = default;
};

// One pixel of a 32-bit row; the fourth byte is plain data, never premultiplied.
struct TPixel32
{
    uint8_t b = 0, g = 0, r = 0, a = 0;
    friend bool operator==(const TPixel32&, const TPixel32&) = default;
};

constexpr TPixel PixelOf(TColor color)
{
    return {BlueOf(color), GreenOf(color), RedOf(color)};
}
constexpr TColor ColorOf(TPixel pixel)
{
    return ColorOf(pixel.r, pixel.g, pixel.b);
}

constexpr TPixel WithoutAlpha(TPixel32 pixel)
{
    return {pixel.b, pixel.g, pixel.r};
}
constexpr TPixel32 WithAlpha(TPixel pixel, uint8_t alpha)
{
    return {pixel.b, pixel.g, pixel.r, alpha};
}
// How light a colour looks.
constexpr uint8_t LumaOf(TPixel pixel)
{
    return uint8_t((299 * pixel.r + 587 * pixel.g + 114 * pixel.b) / 1000);
}

// One stop of a gradient: a colour and its share of the extent up to the next stop.
struct TColorListRcd
{
    TColor Color = 0;
    int32_t reserved = 0;
    double Length = 0;
};
