#pragma once
// Many pictures on one page.

#include "model/document.h"
#include "platform/canvas.h"

namespace kvimage
{
struct TCollage
{
    enum TKind
    {
        Grid,      // square tiles without gaps
        OneLayer,  // thumbnails and captions on a transparent layer
        OwnLayers, // each of them on a layer of its own, over white
    } Kind;
    int Side, Columns, Rows; // of a cell; of one page
    int Gap, CaptionGap;     // between the cells; between a cell and its caption
    bool Captions, Extensions;
    TFont Font;
    TWork Work;
};

// Makes an empty document a page with at most Columns × Rows files. `placed` is told of each file whether it
// is on the page. False when the page has no area or is too large.
bool FillCollagePage(TqzImageVcl& img, const TCollage& collage, const QStringList& files,
                     const std::function<void(const QString& file, bool done)>& placed);
}
