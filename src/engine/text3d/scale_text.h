#pragma once
// Makes a text larger or smaller through its settings.

#include "text3d/text_settings.h"

// How much each of these grows. Letters keep their shape, so theirs may be another factor.
struct TTextScale
{
    float letters;
    double across, down; // distances in the picture
};

// The lines go on breaking where they did, if there is a line width for it.
void ScaleText(TkvFont& font, TqzGraphic& graphic, const TTextScale& scale);
