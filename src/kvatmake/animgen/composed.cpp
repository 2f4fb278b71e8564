/*
 * Builds the new frame from a copy of the old one, so that fields not set here, such as nStop,
 * survive, and searches the picture for the key colour before moving it in.
 */
#include "animgen/composed.h"

#include "animation/pictures.h"

namespace kvatmake
{
TAmnrcd Repainted(const TAnimation& amn, int index, TBitmap picture)
{
    const TAmnrcd& start = amn.Frames[StartFrameOf(amn, index)];
    const TPoint key = FindCor(picture, start.KeyColor());
    TAmnrcd frame = amn.Frames[index];
    frame.nBmp = std::move(picture);
    frame.MoveTo({});
    frame.nBackColor = key.x < 0 ? TPoint{} : key;
    frame.nTransparent = frame.nTransparent && start.nTransparent && key.x >= 0;
    if (frame.nTransparent && frame.nDisposal <= dmNoDisposal)
        frame.nDisposal = dmBackground;
    return frame;
}
}
