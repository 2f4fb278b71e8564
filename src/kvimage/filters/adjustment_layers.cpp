/*
 * Runs the tone dialog that one table assigns to the current layer's kind.
 */
#include "filters/adjustment_layers.h"

#include "docwindow/document_window.h"

#include <map>

namespace kvimage
{
static const std::map<int, bool (*)(TForm2&)> Dialogs{
    {lkBrightContrast, ResetLDBHDLayer}, {lkSaturation, ResetBHDLayer}, {lkRGB, ResetRGBLayer},
    {lkLevels, ResetZFTLayer},           {lkCurve, ResetCurveLayer},    {lkHSL, ResetHSLLayer}};

bool HasAdjustmentDialog(int kind)
{
    return Dialogs.contains(kind);
}

bool EditAdjustmentLayer(TForm2& document)
{
    const int kind = document.qzImg->CurrentLayer().nType;
    // The test comes first, since at() throws std::out_of_range for a kind without an entry.
    return HasAdjustmentDialog(kind) && Dialogs.at(kind)(document);
}
}
