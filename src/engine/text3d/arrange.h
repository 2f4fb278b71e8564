#pragma once
// The eight ways to arrange the letters of a text layer on a sheet.

#include "text3d/letters.h"
#include "text3d/paper.h"

// All letters, underlines and strike-outs of one colour.
struct TInk
{
    TColor color;
    TShapes shapes;
};

struct TArranged
{
    std::vector<TInk> inks;
    QRectF room; // of all letters, blanks and the space above and below them included
};

TArranged Arranged(const TkvFont& font, const TqzGraphic& graphic);

// One line or column for each paragraph, before lines break at the text's width.
std::vector<TLine> UnbrokenLines(const TkvFont& font);
