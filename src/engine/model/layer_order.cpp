/*
 * Reorders, copies, removes and crops layers in the Layers array, whose first LayerCount entries
 * are in use.
 */
#include "model/selection.h"
#include "model/size.h"

bool TqzImageVcl::ReSetIndex(int index1, int index2)
{
    std::swap(Layers[index1], Layers[index2]);
    return true;
}

bool TqzImageVcl::RemoveLayer(int index)
{
    std::move(Layers + index + 1, Layers + LayerCount, Layers + index);
    Layers[--LayerCount] = {};
    // Removing the last of three layers while CurrID is 2 makes it 1; removing the only layer
    // leaves -1.
    if (CurrID >= LayerCount)
        --CurrID;
    return true;
}

bool TqzImageVcl::CreateLayerCopyed(int index)
{
    if (LayerCount >= MaxLayers)
        return false;
    return Attempt([&] {
        // Copied before the array shifts, so a throw while copying leaves the layers as they were.
        TqzLayer copy = Layers[index];
        copy.nName.prepend(QStringLiteral("复本 "));
        copy.nLayerGroup = 0;
        copy.nRiLiInfo = {};
        CurrID = index + 1;
        std::move_backward(Layers + CurrID, Layers + LayerCount, Layers + LayerCount + 1);
        CurrentLayer() = std::move(copy);
        ++LayerCount;
        return true;
    });
}

void TqzImageVcl::CutLayer(int LayerID)
{
    TqzLayer& layer = Layers[LayerID];
    const TRect box = SelectedBox(layer.mark8);
    if (layer.IsAdjustment() || layer.nType == lkText || box.Empty() || box == layer.Data.Box())
        return;
    Attempt([&] {
        SetFrame(layer, box);
        // The box is relative to the layer, so this keeps the remaining pixels in place on the
        // picture.
        layer.lx += box.left;
        layer.ly += box.top;
        return true;
    });
}
