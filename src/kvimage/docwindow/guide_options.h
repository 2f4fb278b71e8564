#pragma once

#include "platform/colors.h"

namespace kvimage
{
// How guides look and what snaps; the same for all documents. Read from the settings at the first use.
struct TGuideOptions
{
    int AlignCL;     // snap to guides,
    int AlignDoc;    // to the edges of the picture,
    int AlignLayer;  // to those of layers,
    int AlignCenter; // and to the centres of both
    int ShowAICL;    // show smart guides: what a position has snapped to
    int Distance;    // at which it snaps, in pixels of the screen
    TColor Color, AIColor;
    int Style, AIStyle; // 0 solid, 1 dashes, 2 dots

    void Save() const;
};

TGuideOptions& GuideOptions();
}
