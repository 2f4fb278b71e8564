#include "model/document.h"

static void MoveSide(TqzImageVcl& img, int index, int TqzLayer::*side, int value, bool others)
{
    TqzLayer& layer = img.Layers[index];
    if (layer.IsAdjustment())
        return;
    const int way = value - layer.*side;
    layer.*side = value;
    if (!others || layer.nLayerGroup <= 0)
        return;
    for (int i = 0; i < img.LayerCount; ++i)
        if (i != index && img.Layers[i].nLayerGroup == layer.nLayerGroup)
            img.Layers[i].*side += way;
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
    if (Layers[index].nState == 1)
        return;
    SetLayerLeft(index, MoveToX, UseLink);
    SetLayerTop(index, MoveToY, UseLink);
}
