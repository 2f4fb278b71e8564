#pragma once

#include "raster/planes.h"
#include "support/golden.h"
#include "support/window_test.h"

class LayeredTest : public WindowTest
{
protected:
    using WindowTest::WindowTest;

    // A layer from a description, at a place. It becomes the current one.
    TqzLayer& Add(const QString& picture, int x, int y)
    {
        const TPlanes planes = PictureOf(picture);
        img->AddLayerFromBitmap(Joined(planes.colors, planes.alpha, 1));
        main.UpdateLayerList();
        Choose(img->LayerCount - 1);
        img->MoveLayer(img->CurrID, x, y, false);
        return img->Layers[img->CurrID];
    }
};
