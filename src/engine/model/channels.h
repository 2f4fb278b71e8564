#pragma once
// Small calculations on channels and pixels that the operations of a document share.

#include "platform/colors.h"
#include "platform/numbers.h"

#include <array>

// Linear interpolation, rounded once.
inline uint8_t Toward(uint8_t from, uint8_t to, double share)
{
    return Clamp255(Round(from * (1 - share) + to * share));
}

inline TPixel Toward(TPixel from, TPixel to, double share)
{
    return {Toward(from.b, to.b, share), Toward(from.g, to.g, share), Toward(from.r, to.r, share)};
}

// A lookup table for one channel.
using TChannelMap = std::array<uint8_t, 256>;

template <class F> TChannelMap Tabulated(F value)
{
    TChannelMap map;
    for (int v = 0; v < 256; ++v)
        map[v] = uint8_t(value(v));
    return map;
}
