#pragma once
// Documents of one layer, and selections on them.

#include "model/document.h"

using TDocument = std::unique_ptr<TqzImageVcl>;

// One layer with this picture at (lx, ly).
inline TDocument With(const TBitmap& picture, int lx = 0, int ly = 0)
{
    auto img = std::make_unique<TqzImageVcl>();
    img->CreatePicLayers(true, clWhite, 24, picture.Width(), picture.Height());
    img->Layers[0].Data = picture;
    img->Layers[0].lx = lx;
    img->Layers[0].ly = ly;
    return img;
}

inline void Select(TqzImageVcl& img, TPoint place, const TBitmap& mask)
{
    img.SelRgn.nRgn = mask;
    img.SelRgn.Lx = place.x;
    img.SelRgn.Ly = place.y;
    img.SelRgn.nType = skMask;
    img.SelRgn.nSeled = true;
}
