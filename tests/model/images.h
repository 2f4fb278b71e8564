#pragma once
// Small documents for the tests of the model.

#include "support/golden.h"

#include <gtest/gtest.h>

inline std::unique_ptr<TqzImageVcl> NewImage(int width, int height, bool opaque = true)
{
    auto img = std::make_unique<TqzImageVcl>();
    EXPECT_TRUE(img->CreatePicLayers(opaque, clWhite, 24, width, height));
    return img;
}

// A layer from a description, at a place, in a blend mode.
inline TqzLayer& Add(TqzImageVcl& img, const QString& picture, int x = 0, int y = 0, uint8_t mode = 0,
                     double opacity = 1)
{
    TqzLayer& layer = img.Layers[img.LayerCount++];
    TPlanes planes = PictureOf(picture);
    layer.Data = std::move(planes.colors);
    layer.mark8 = std::move(planes.alpha);
    layer.lx = x;
    layer.ly = y;
    layer.AC = mode;
    layer.Transparency = opacity;
    return layer;
}
