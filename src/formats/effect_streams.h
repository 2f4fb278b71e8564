/*
 * Ties each stored effect to its switch, its bitmap, its length field and the function that
 * rebuilds it, so that code can loop over the effects. The rows follow the file, so changing their
 * order changes which bytes belong to which effect.
 */
#pragma once
// The effect bitmaps that a layered document stores, in the order of the file.

#include "formats/layer_record.h"
#include "layerstyle/layer_style.h"

struct TEffectStream
{
    bool TqzLayer::*on;
    TBitmap TqzLayer::*bitmap;
    uint32_t TStored::*length;
    // Null where the bitmap cannot be made again from the layer; test it before calling.
    bool (*rebuild)(TqzImageVcl& img, int index);
};

inline constexpr TEffectStream EffectStreams[] = {
    {&TqzLayer::nProjection, &TqzLayer::nProjectionBmp, &TStored::nProjection, RefLayerProjection},
    {&TqzLayer::nInnerProjection, &TqzLayer::nInnerProjectionBmp, &TStored::nInnerProjection,
     RefLayerInnerProjection},
    {&TqzLayer::nInnerLight, &TqzLayer::nInnerLightBmp, &TStored::nInnerLight, RefLayerInnerLight},
    {&TqzLayer::nOutLight, &TqzLayer::nOutLightBmp, &TStored::nOutLight, RefLayerOutLight},
    {&TqzLayer::nInnerBevel, &TqzLayer::nInnerBevelBmp, &TStored::nInnerBevel, RefLayerInnerBevel},
    {&TqzLayer::nDrawFrame, &TqzLayer::nDrawFrameBmp, &TStored::nDrawFrame, RefLayerDrawFrame},
    {&TqzLayer::nDesignAdd, &TqzLayer::nDesignBmp, &TStored::nDesign, nullptr}, // a picture of its own
};
