#pragma once
// The effect bitmaps that a layered document stores, in the order of the file.

#include "formats/layer_record.h"

struct TEffectStream
{
    bool TLayerStyleSet::*on;
    TBitmap TLayerStyleSet::*bitmap;
    uint32_t TStored::*length;
    bool grey = true; // an 8-bit plane computed from the layer, not a picture of its own
};

inline constexpr TEffectStream EffectStreams[] = {
    {&TqzLayer::nProjection, &TqzLayer::nProjectionBmp, &TStored::nProjection},
    {&TqzLayer::nInnerProjection, &TqzLayer::nInnerProjectionBmp, &TStored::nInnerProjection},
    {&TqzLayer::nInnerLight, &TqzLayer::nInnerLightBmp, &TStored::nInnerLight},
    {&TqzLayer::nOutLight, &TqzLayer::nOutLightBmp, &TStored::nOutLight},
    {&TqzLayer::nInnerBevel, &TqzLayer::nInnerBevelBmp, &TStored::nInnerBevel},
    {&TqzLayer::nDrawFrame, &TqzLayer::nDrawFrameBmp, &TStored::nDrawFrame},
    {&TqzLayer::nDesignAdd, &TqzLayer::nDesignBmp, &TStored::nDesign, false},
};

// Whether the planes of two layers' effects are equally large.
inline bool SameSizes(const TLayerStyleSet& a, const TLayerStyleSet& b)
{
    return std::ranges::all_of(EffectStreams, [&](const TEffectStream& effect) {
        return !effect.grey || (a.*effect.bitmap).SameSize(b.*effect.bitmap);
    });
}
