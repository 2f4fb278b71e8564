#pragma once
// The parts of a layer that an undo step can keep.

#include "model/document.h"

#include <QScopeGuard>

enum TLayerPart : unsigned
{
    lpColors = 1,
    lpAlpha = 2,
    lpMask = 4,
    lpPlace = 8,
    lpContent = 16, // kind, text, shape, calendar
    lpStyle = 32,   // effects
    lpMixing = 64,  // blend mode, opacity
    lpName = 128,
    lpAll = ~0u
};

// The bitmaps of these parts, always in the same order.
std::vector<TBitmap*> PlanesOf(TqzLayer& layer, unsigned parts);
void ExchangeParts(TqzLayer& a, TqzLayer& b, unsigned parts);

// Runs `copy` while these bitmaps are moved out, so that records are copied without their pixels.
template <class F> auto WithoutPlanes(const std::vector<TBitmap*>& planes, F&& copy)
{
    std::vector<TBitmap> aside(planes.size());
    const auto exchange = [&] {
        for (std::size_t i = 0; i < planes.size(); ++i)
            std::swap(*planes[i], aside[i]);
    };
    exchange();
    const auto back = qScopeGuard(exchange);
    return copy();
}
