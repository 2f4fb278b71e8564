#pragma once

namespace kvimage
{
class TForm1;

// The pages of the layer-style dialog, in the order of their labels.
enum TStylePage
{
    spStyles,
    spBlending,
    spShadow,
    spInnerShadow,
    spOuterGlow,
    spInnerGlow,
    spBevel,
    spColor,
    spGradient,
    spPattern,
    spStroke
};

// Opens the dialog on the current layer of the active document; an effect's page switches that effect on.
// Returns whether the style has changed, which is then one undo step. Do not call it inside RunCommand.
bool EditLayerStyle(TForm1& main, TStylePage page = spStyles);
}
