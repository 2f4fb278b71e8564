#pragma once
// A GIF laid over the frames of an animation. It keeps its own timing: a frame is split where the overlay
// changes. Times are hundredths of a second.

#include "animation/animation.h"
#include "codecs/gif.h"

namespace kvatmake
{
// How long an animation plays once. A frame with a delay of 0 counts as 1.
int64_t GetGifTimeCount(const TGIFImage& gif);
int64_t GetOldGifTime(const TAnimation& amn);

struct TOverlayPlace
{
    enum
    {
        Stretched,
        Fitted,
        Aligned,
        AtPoint
    } Kind = Stretched;
    int Alignment = 0; // as for Placed
    TPoint Point = {};
};
TRect OverlayBox(const TOverlayPlace& place, TSize overlay, TSize canvas);

struct TOverlaying
{
    int First = 0, Last = 0; // the frames that get the overlay
    TOverlayPlace Place = {};
    bool Extend = false; // the last frame waits for the end of the overlay, as a single frame always does
};
// The overlay has at least one frame. The selected frame stays selected.
void LayOverlay(TAnimation& amn, const TGIFImage& overlay, const TOverlaying& how, const TWork& work = {});
}
