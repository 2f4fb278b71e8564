#pragma once
// The tone dialogs on an adjustment layer. Each starts with the settings of the document's current layer and
// previews every change. OK stores the settings and marks the document changed, without an undo step. Cancel
// brings the old settings back and returns false.
//
// A new layer needs only its kind and its first settings; what is left 0 there starts with the dialog's
// default.

namespace kvimage
{
class TForm2;

// The dialog of the layer's kind. False for a kind that has none.
bool EditAdjustmentLayer(TForm2& document);
bool HasAdjustmentDialog(int kind);

bool ResetLDBHDLayer(TForm2& document); // lkBrightContrast
bool ResetBHDLayer(TForm2& document);   // lkSaturation
bool ResetRGBLayer(TForm2& document);   // lkRGB
bool ResetZFTLayer(TForm2& document);   // lkLevels
bool ResetCurveLayer(TForm2& document); // lkCurve
bool ResetHSLLayer(TForm2& document);   // lkHSL
}
