#include "animation/slimming.h"

#include "animation/pictures.h"
#include "animation/playing.h"

#include <cstring>

namespace kvatmake
{
namespace
{
bool IsClear(const TShown& shown, int x, int y)
{
    return !shown.Clear.Empty() && shown.Clear.Row(y)[x];
}

bool Unchanged(const TShown& before, const TShown& now, int x, int y)
{
    const bool clear = IsClear(now, x, y);
    return IsClear(before, x, y) == clear && (clear || before.Colors.Pixel(x, y) == now.Colors.Pixel(x, y));
}

// The bounds of the pixels that have changed.
TRect GetDiffRect(const TShown& before, const TShown& now)
{
    TRect bounds;
    const bool opaque = before.Clear.Empty() && now.Clear.Empty();
    for (int y = 0; y < now.Colors.Height(); ++y) {
        if (opaque && !std::memcmp(before.Colors.Row(y), now.Colors.Row(y), now.Colors.RowBytes()))
            continue;
        int left = 0, right = now.Colors.Width();
        while (left < right && Unchanged(before, now, left, y))
            ++left;
        while (left < right && Unchanged(before, now, right - 1, y))
            --right;
        bounds = United(bounds, {left, y, right, y + 1});
    }
    return bounds;
}

// Whether a visible pixel becomes clear, which no frame drawn on top can do.
bool Clears(const TShown& before, const TShown& now)
{
    for (int y = 0; y < now.Clear.Height(); ++y)
        for (int x = 0; x < now.Clear.Width(); ++x)
            if (now.Clear.Row(y)[x] && !IsClear(before, x, y))
                return true;
    return false;
}

// Stores the box of `now` in a frame, with unchanged pixels in a key colour.
void StoreChanges(TAmnrcd& frame, const TShown& before, const TShown& now, const TRect& box)
{
    TBitmap changes = Cropped(now.Colors, box);
    auto key = UnusedKeyColor(changes);
    if (!key && !now.Clear.Empty())
        key = UnusedColor(changes, clBlack);
    for (int y = box.bottom - 1; key && y >= box.top; --y)
        for (int x = box.right - 1; x >= box.left; --x)
            if (Unchanged(before, now, x, y)) {
                frame.nTransparent = true;
                frame.nBackColor = {x - box.left, y - box.top};
                changes.Pixels(frame.nBackColor.y)[frame.nBackColor.x] = PixelOf(*key);
            }
    frame.nBmp = std::move(changes);
    frame.MoveTo({box.left, box.top});
}

bool Keeps(const TAmnrcd& frame)
{
    return frame.nDisposal <= dmNoDisposal;
}

// Which frames can be drawn over the one before them, while all others play as before.
std::vector<bool> SlimmableFrames(const TAnimation& amn, std::vector<TRect>& changed)
{
    const int count = amn.FrameCnt();
    std::vector<bool> slimmable(count);
    changed.resize(count);
    TPlayer player;
    TShown before = player.Play(amn, 0);
    for (int i = 1; i < count; ++i) {
        TShown now = player.Play(amn, i);
        const TAmnrcd &frame = amn.Frames[i], &previous = amn.Frames[i - 1];
        changed[i] = GetDiffRect(before, now);
        // Transparent frames stay as they are. Only the first frame may get another disposal even so.
        slimmable[i] = !frame.nTransparent && (Keeps(previous) || !previous.nTransparent || i == 1) &&
                       !Clears(before, now);
        before = std::move(now);
    }
    // A frame that is not slimmed needs the canvas that the frame before it leaves now.
    for (int i = count - 2; i > 0; --i) {
        const TAmnrcd& frame = amn.Frames[i];
        if (!slimmable[i + 1] && !Keeps(frame))
            slimmable[i] = slimmable[i] &&
                           (frame.nDisposal == dmPrevious ? Keeps(amn.Frames[i - 1])
                                                          : United(frame.Box(), changed[i]) == frame.Box());
    }
    return slimmable;
}
}

bool SlimFrames(TAnimation& amn, const TWork& work)
{
    const TAnimation old = amn;
    const int count = old.FrameCnt();
    std::vector<TRect> changed;
    const std::vector<bool> slimmable = SlimmableFrames(old, changed);
    bool cropped = false;
    TPlayer player;
    for (int i = 1, place = 1; i < count; ++i) {
        if (work.OnProgress)
            work.OnProgress(count - 1, i);
        if (!slimmable[i]) {
            ++place;
            continue;
        }
        TAmnrcd &previous = amn.Frames[place - 1], &frame = amn.Frames[place];
        const bool last = i + 1 == count || slimmable[i + 1]; // no later frame needs the canvas it leaves
        const bool erases = !last && frame.nDisposal == dmBackground;
        const bool joins = changed[i].Empty() && !erases && int64_t(previous.nStop) + frame.nStop <= MostStop;
        if ((!joins || !last) && (place == 1 || !Keeps(previous)))
            previous.nDisposal = dmNone;
        if (joins) {
            previous.nStop += frame.nStop;
            amn.DelBmp(place);
            continue;
        }
        if (!erases) {
            const TShown before = player.Play(old, i - 1); // first: the player only goes on
            StoreChanges(frame, before, player.Play(old, i),
                         changed[i].Empty() ? TRect{0, 0, 1, 1} : changed[i]);
            frame.nDisposal = last || frame.nDisposal != dmPrevious ? dmNone : dmPrevious;
            cropped = true;
        }
        ++place;
    }
    if (!cropped && amn.FrameCnt() == count)
        amn = old; // another disposal alone makes the file no smaller
    return cropped;
}

void RedrawFrames(TAnimation& amn, const TWork& work)
{
    RequireRoom(amn.FrameCnt(), amn.Size());
    const TAnimation old = amn;
    TPlayer player;
    for (int i = 0; i < amn.FrameCnt(); ++i) {
        TAmnrcd& frame = amn.Frames[i];
        frame.nBmp = player.Play(old, i).Colors;
        frame.MoveTo({0, 0});
        frame.nTransparent = false;
        if (work.OnProgress)
            work.OnProgress(amn.FrameCnt(), i + 1);
    }
}
}
