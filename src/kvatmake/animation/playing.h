#pragma once
// How an animation plays, which is how a browser shows its saved file: the disposal of the frame before
// counts, and a pixel that no frame covers is clear. What fails throws std::bad_alloc.

#include "animation/animation.h"

namespace kvatmake
{
// A picture of which some pixels may be clear.
struct TShown
{
    TBitmap Colors = {};  // 24 bits
    TBitmap Clear = {};   // 8 bits: 1 for a clear pixel, else 0; empty when all are visible
    TColor Key = clBlack; // the colour of the clear pixels: that of the earliest frame that still shows
};
// To a picture of 32 bits and back. There, a pixel that is less than half visible becomes clear, and others
// are laid on white.
TBitmap WithAlpha(const TShown& picture);
TShown ShownOf(const TBitmap& picture, TColor key = clWhite);
// Whether two pictures have the same visible pixels.
bool LooksLike(const TShown& a, const TShown& b);
// Gives the clear pixels a key colour.
void PaintClear(TShown& picture, TColor key);
// The mask of a picture has 24 bits: white where it is visible, black where it is clear. What becomes of a
// mask under an effect or a transition is clear where it is darker than `least`, usually half.
TBitmap MaskOf(const TShown& picture);
TBitmap ClearPartsOf(const TBitmap& mask, int least = 128);
// A box of the picture. What lies outside the picture is white.
TShown Cropped(const TShown& picture, const TRect& box);
// Bicubic. A pixel turns clear when over half of it was. Other colours never mix with the key.
TShown Resampled(const TShown& picture, TSize size, int threads = 1);

// What a frame draws, by numbers that can be compared.
using TLook = std::array<int64_t, 6>;

// Draws frames as they play. Asked for in order, each is drawn only once, even when some are replaced.
class TPlayer
{
public:
    // The frame as it plays, in the size of the canvas.
    TShown Play(const TAnimation& amn, int index);
    // Whether pixels of earlier frames show in this one.
    bool BuildsOnOthers(const TAnimation& amn, int index);

private:
    void Clear();
    void Advance(const TAnimation& amn, int first, int index);

    TSize canvas = {};
    std::vector<std::pair<TLook, TDisposalMethod>> drawn; // what `ground` consists of
    TShown ground;   // lies under the next frame; without pixels when no frame is kept
    TRect kept = {}; // the bounds of the frames in it
};

// The frame's own picture without the frames before it.
TShown OwnPicture(TAmnrcd frame);

// Gives the clear pixels a key colour that no visible pixel has, their own or one that looks like it. Without
// clear pixels the frame turns opaque.
void StorePicture(TAmnrcd& frame, TShown picture);
// A new frame with this picture behind the selected one.
TAmnrcd& AddBehindSelected(TAnimation& amn, TShown picture, int delay);
// One frame with the delay 50 on a canvas of its size.
TAnimation AnimationOf(TShown picture);
// The frame with this picture of the whole canvas. KeepPlaying sees to it that no other frame shows in it.
TAmnrcd Whole(TAmnrcd frame, TShown picture);
// The frame as it plays when it builds on others, else as it is stored.
TAmnrcd Complete(const TAnimation& amn, int index);

// What new frames can start from: the picture of the complete frame and its place. Its clear pixels have a
// colour next to white, so that white on them is visible.
struct TSeen
{
    TShown Picture;
    TPoint Place;
};
TSeen AsSeen(const TAnimation& amn, int index);
// The same with a box of the canvas in place of the frame's own.
TSeen AsSeen(const TAnimation& amn, int index, const TRect& box);
// A new frame behind the selected one with a picture that was made from `source`. Only its own pixels show.
TAmnrcd& AddMade(TAnimation& amn, const TSeen& source, TShown picture, int delay);

// Call it after frames of `before` were inserted, deleted, moved or made whole: the others then play as they
// did. A frame that would not is made whole; if another frame would show in its clear pixels, that one gets
// dmBackground. After pictures were only replaced, it does nothing: later frames show the new ones.
void KeepPlaying(const TAnimation& before, TAnimation& amn, const TWork& work = {});
// Call it before that when frames got clear parts or pictures of another size. A frame that hid those before
// it is marked Alone when they would show now.
void KeepHiding(const TAnimation& before, TAnimation& amn);
}
