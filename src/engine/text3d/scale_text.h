#pragma once
// Makes a text larger or smaller through its settings.

#include "text3d/text_settings.h"

// The factors by which a text grows. Letters keep their proportions, so they have a single factor.
struct TTextScale
{
    float letters;
    double across, down; // distances in the picture
};

// Lines still break at the same letters, if there is a line width for which they do.
void ScaleText(TkvFont& font, TqzGraphic& graphic, const TTextScale& scale);
