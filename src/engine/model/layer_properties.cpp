/*
 * Changes a layer's position, opacity, blend mode and mask. Both coordinates go through MoveSide,
 * which can take the layer's group along, and the mask setters feed into SetMarkBmp, which fits
 * the mask to the layer.
 */
#include "codecs/pictures.h"
#include "model/places.h"
#include "model/selection.h"
#include "raster/resample.h"

static void MoveSide(TqzImageVcl& img, int index, int TqzLayer::*side, int value, bool others)
{
    TqzLayer& layer = img.Layers[index];
    if (layer.IsAdjustment())
        return;
    // Measured from the held place, so the group follows the distance really moved: from 10 to 25
    // gives 15, and a member at 40 goes to 55. 64 bits keep the difference from overflowing.
    const int64_t way = int64_t(HeldPlace(value)) - layer.*side;
    layer.*side = HeldPlace(value);
    if (!others || layer.nLayerGroup <= 0)
        return;
    for (int i = 0; i < img.LayerCount; ++i)
        if (i != index && img.Layers[i].nLayerGroup == layer.nLayerGroup)
            img.Layers[i].*side = HeldPlace(img.Layers[i].*side + way);
}

void TqzImageVcl::SetLayerLeft(int index, int Value, bool MoveOther)
{
    MoveSide(*this, index, &TqzLayer::lx, Value, MoveOther);
}

void TqzImageVcl::SetLayerTop(int index, int Value, bool MoveOther)
{
    MoveSide(*this, index, &TqzLayer::ly, Value, MoveOther);
}

void TqzImageVcl::MoveLayer(int index, int MoveToX, int MoveToY, bool UseLink)
{
    // The lock is tested here, not in MoveSide.
    if (Layers[index].nState == lsLocked)
        return;
    SetLayerLeft(index, MoveToX, UseLink);
    SetLayerTop(index, MoveToY, UseLink);
}

void TqzImageVcl::SetLayerTransparency(int index, double Value)
{
    Layers[index].Transparency = Value;
}

void TqzImageVcl::SetLayerAc(int index, uint8_t Value)
{
    if (!Layers[index].IsAdjustment())
        Layers[index].AC = Value;
}

bool TqzImageVcl::SetMarkBmp(int index, const TBitmap& bmp)
{
    return Attempt([&] {
        TBitmap colors = bmp, mask;
        colors.SetBits(24);
        const TRect frame = LayerFrame(*this, index);
        if (!qzZoomBmp(colors, mask, frame.Width(), frame.Height(), Work()))
            return false;
        // Replaced only once scaling has succeeded, so a failure before this keeps the old mask.
        Layers[index].Mark = std::move(mask);
        return Layers[index].UseMark = true;
    });
}

bool TqzImageVcl::SetMarkPic(int index, const TBitmap& pic)
{
    // This Attempt also covers OnWhite, which runs before the one in SetMarkBmp.
    return Attempt([&] { return SetMarkBmp(index, OnWhite(pic)); });
}

bool TqzImageVcl::SetMarkFile(int index, const QString& filename)
{
    const auto picture = ::LoadPicture(filename);
    return picture && SetMarkPic(index, *picture);
}
