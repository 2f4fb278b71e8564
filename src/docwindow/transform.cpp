/*
 * Decides which layers a move or transform acts on. The current layer comes first, which the layer
 * handles rely on for their scale; linked and selected layers follow as the options allow, without
 * duplicates.
 */
#include "docwindow/document_window.h"
#include "shell/layers_palette.h"
#include "shell/main_window.h"

namespace kvimage
{
void TForm2::clearmvsh() {}
void TForm2::ReSetSelrgn() {}
void TForm2::ReSetLayerSizeV() {}

std::vector<int> TForm2::GetLayerIDS() const
{
    const TToolOptions options = Main.ToolOptions();
    std::vector<int> layers{qzImg->CurrID};
    const auto add = [&](int layer) {
        if (std::find(layers.begin(), layers.end(), layer) == layers.end())
            layers.push_back(layer);
    };
    const int group = qzImg->Layers[qzImg->CurrID].nLayerGroup;
    if (options.MoveLinked && group > 0)
        for (int i = 0; i < qzImg->LayerCount; ++i)
            if (qzImg->Layers[i].nLayerGroup == group)
                add(i);
    const std::vector<int> selected = Main.LayersPalette().SelectedLayers();
    // The palette's selection counts only while this document is the active one.
    if (options.MoveSelected && Main.ActiveDocument() == this && selected.size() > 1)
        for (const int layer : selected)
            if (layer < qzImg->LayerCount)
                add(layer);
    return layers;
}
}
