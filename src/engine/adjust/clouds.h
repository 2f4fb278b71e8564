#pragma once
// Clouds come from seamless grey pictures that are shipped with the program.

#include "model/document.h"

// 101 to 115 are soft, 116 to 121 have more contrast. The bitmap gets 24 bits.
bool LoadCloudPicture(int id, TBitmap& bitmap);

// The picture begins at the layer's top left corner and is enlarged until it covers the layer; its black
// stands for `fore`, its white for `back`. Plain clouds cover the layer and make it opaque; otherwise the
// layer takes the difference. Both keep to the selection, if there is one.
void PaintClouds(TqzImageVcl& img, int index, const TBitmap& picture, TColor fore, TColor back,
                 bool difference);
