#pragma once

#include "platform/bitmap.h"

// What the screen shows of a document: the widget owns the record, the document paints on it.
struct TView
{
    TBitmap bitmap; // 24-bit, the visible part
    TPoint origin;  // view coordinates of the bitmap's pixel (0, 0)
    TRect clip;     // the part that needs painting, in view coordinates
    int width = 0;  // the whole view at the current zoom
    int height = 0;
};
