/*
 * Lays a GIF, repeated as needed, over a range of an animation's frames. LayOverlay leads:
 * AlignTimes may lengthen the last frame, OverlayTimeLine cuts the range into pieces with one
 * overlay frame each, and Painted draws each distinct pairing once. LayOverlay then joins
 * neighbouring parts that look alike and puts the result between the untouched frames. AlignTimes
 * must run before the time line, which reads the delay it changes.
 */
#include "animgen/overlay.h"

#include "animation/gif_files.h"
#include "animation/pictures.h"
#include "animation/playing.h"
#include "platform/canvas.h"
#include "platform/canvas_region.h"
#include "raster/fitted.h"

#include <cstring>
#include <map>

namespace kvatmake
{
namespace
{
// A stretch of time in which one frame of the animation shows with one frame of the overlay.
struct TPiece
{
    int Frame, Overlay, Delay;
};

// Splits the frames where the overlay changes. An overlay frame that is due at a frame's first tick shows
// from that frame's start, but the frame is still split after its second tick. Both parts then look alike,
// and LayOverlay joins them.
std::vector<TPiece> OverlayTimeLine(const TAnimation& amn, const TGIFImage& overlay, int first, int last)
{
    const int count = int(overlay.Frames.size());
    std::vector<TPiece> pieces{{first, 0, amn.Frames[first].nStop}};
    int64_t tick = 0, piecestart = 0, overlaystart = 0;
    int shown = 0;
    bool overlaychanged = false;
    for (int frame = first; frame <= last;) {
        // Counts the frames outside the part done so far plus the pieces, on each turn, because a
        // long frame under a fast overlay can split into very many.
        RequireRoom(amn.FrameCnt() - (frame + 1 - first) + double(pieces.size()));
        const int64_t pieceend = piecestart + pieces.back().Delay;
        // An overlay of one frame is never due to change. A delay of 0 counts as one tick, so the
        // overlay's time moves on.
        const int64_t due = count > 1 ? overlaystart + std::max(overlay.Frames[shown].Delay, 1) : INT64_MAX;
        // Jumps to the next event, but goes tick by tick while a change waits for its split. With
        // two frames of 10 under overlay frames of 10, the change at tick 10 falls on the end of
        // the first frame; the second starts at once with the new picture and is split at tick 12
        // into 2 and 8.
        tick = overlaychanged ? tick + 1 : std::max(tick + 1, std::min(pieceend + 1, due));
        if (tick >= due) {
            // Set to `due` and not to `tick`, so the overlay's times do not drift.
            overlaystart = due;
            shown = (shown + 1) % count;
            overlaychanged = true;
        }
        if (tick > pieceend) {
            piecestart = pieceend;
            if (++frame <= last)
                pieces.push_back({frame, shown, amn.Frames[frame].nStop});
        } else if (overlaychanged && tick < pieceend) {
            // The tick lies before the end of the piece, so the second part lasts at least one
            // tick.
            pieces.back().Delay = int(tick - piecestart);
            pieces.push_back({frame, shown, int(pieceend - tick)});
            piecestart = tick;
            overlaychanged = false;
        }
    }
    return pieces;
}

// Draws the visible pixels of the overlay into the box. `smooth` only matters when it has no clear ones.
void DrawOverlay(TShown& picture, const TShown& overlay, const TRect& box, bool smooth)
{
    TBitmap colors = TBitmap::Raw(box.Width(), box.Height()),
            clear = TBitmap::Raw(box.Width(), box.Height(), 8);
    // Zero means visible, so an overlay without a mask is drawn whole. A mask is stretched by the
    // same method as the colours, which keeps the two in line.
    clear.Fill(0);
    if (!overlay.Clear.Empty())
        StretchPlain(clear, clear.Box(), overlay.Clear, overlay.Clear.Box());
    (smooth && overlay.Clear.Empty() ? StretchHalfTone : StretchPlain)(colors, colors.Box(), overlay.Colors,
                                                                       overlay.Colors.Box());
    // The box may reach beyond the canvas. With its left edge at -5, column 0 of the picture takes
    // column 5 of the stretched overlay.
    const TRect visible = Intersection(box, picture.Colors.Box());
    for (int y = visible.top; y < visible.bottom; ++y)
        for (int x = visible.left; x < visible.right; ++x) {
            if (clear.Row(y - box.top)[x - box.left])
                continue;
            picture.Colors.Pixels(y)[x] = colors.Pixels(y - box.top)[x - box.left];
            if (!picture.Clear.Empty())
                picture.Clear.Row(y)[x] = 0;
        }
}

// Whether two frames look the same. Both must be made by Whole.
bool CheckSame(const TAmnrcd& a, const TAmnrcd& b)
{
    if (a.nDisposal != b.nDisposal || a.nPal != b.nPal || a.nTransparent != b.nTransparent ||
        (a.nTransparent && a.KeyColor() != b.KeyColor()))
        return false;
    // Height and row length come from `a` alone, so both pictures must have the same size and
    // depth.
    for (int y = 0; y < a.nBmp->Height(); ++y)
        if (std::memcmp(a.nBmp->Row(y), b.nBmp->Row(y), a.nBmp->RowBytes()))
            return false;
    return true;
}

void AlignTimes(TAnimation& amn, const TGIFImage& overlay, bool extend)
{
    int& delay = amn.Frames.back().nStop;
    const bool only = amn.FrameCnt() == 1;
    // A single frame is lengthened to one full round of the overlay in any case, several only with
    // `extend`, and then only the last: frames of 10 and 10 under an overlay of 30 become 10 and
    // 20. Nothing is shortened.
    const int64_t missing = GetGifTimeCount(overlay) - (only ? delay : GetOldGifTime(amn));
    if (missing > 0 && (only || extend))
        delay = int(std::min<int64_t>(delay + missing, INT_MAX));
}

// One frame for each piece. Pieces that look alike, as when the overlay loops, share their picture.
std::vector<TAmnrcd> Painted(const TAnimation& amn, const std::vector<TPiece>& pieces,
                             const TGIFImage& overlay, const TRect& box, const TWork& work)
{
    const TAnimation over = AnimationOf(overlay);
    TPlayer player, overplayer;
    std::map<std::pair<int, int>, int> numbers;
    std::vector<TShown> pictures;
    std::vector<TAmnrcd> looks;
    for (const TPiece& piece : pieces) {
        // The number stored for a pair is its place in both `looks` and `pictures`, which must
        // grow together.
        if (!numbers.try_emplace({piece.Frame, piece.Overlay}, int(looks.size())).second)
            continue;
        const TAmnrcd& frame = looks.emplace_back(amn.Frames[piece.Frame]);
        pictures.push_back(player.Play(amn, piece.Frame));
        DrawOverlay(pictures.back(), overplayer.Play(over, piece.Overlay), box, !frame.nTransparent);
    }
    ForEachFrame(int(looks.size()), work, [&](int i) { looks[i] = Whole(looks[i], std::move(pictures[i])); });
    std::vector<TAmnrcd> frames;
    for (const TPiece& piece : pieces) {
        frames.push_back(looks[numbers[{piece.Frame, piece.Overlay}]]);
        // The copy still carries the delay of the whole frame, so each piece sets its own.
        frames.back().nStop = piece.Delay;
    }
    return frames;
}
}

int64_t GetGifTimeCount(const TGIFImage& gif)
{
    int64_t time = 0;
    // Counts a delay below 1 as one tick, as OverlayTimeLine does, so both agree on the length of
    // a round.
    for (const TGIFFrame& frame : gif.Frames)
        time += std::max(frame.Delay, 1);
    return time;
}

int64_t GetOldGifTime(const TAnimation& amn)
{
    int64_t time = 0;
    for (const TAmnrcd& frame : amn.Frames)
        time += std::max(frame.nStop, 1);
    return time;
}

TRect OverlayBox(const TOverlayPlace& place, TSize overlay, TSize canvas)
{
    const TSize size = place.Kind == TOverlayPlace::Stretched ? canvas
                       : place.Kind == TOverlayPlace::Fitted  ? Fitted(overlay, canvas)
                                                              : overlay;
    const TPoint at = place.Kind == TOverlayPlace::AtPoint
                          ? Near(place.Point)
                          : Placed(place.Kind == TOverlayPlace::Aligned ? place.Alignment : 0, size, canvas);
    return {at.x, at.y, at.x + size.width, at.y + size.height};
}

void LayOverlay(TAnimation& amn, const TGIFImage& overlay, const TOverlaying& how, const TWork& work)
{
    AlignTimes(amn, overlay, how.Extend);
    // how.First and how.Last must be indexes of existing frames.
    const std::vector<TPiece> pieces = OverlayTimeLine(amn, overlay, how.First, how.Last);
    const TRect box = OverlayBox(how.Place, {overlay.Width, overlay.Height}, amn.Size());
    std::vector<TAmnrcd> painted = Painted(amn, pieces, overlay, box, work);

    std::vector<TAmnrcd> frames(amn.Frames.begin(), amn.Frames.begin() + how.First);
    int selected = amn.Selid;
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        TAmnrcd& frame = painted[i];
        // The later parts of a split frame are new frames.
        if (i > 0 && pieces[i].Frame == pieces[i - 1].Frame) {
            frame.nDisposal = TAmnrcd().nDisposal;
            frame.nPal = TAmnrcd().nPal;
            // Compares with the part kept last. The parts of 2 and 8 from an unneeded split become
            // one frame of 10 again, provided that the first has the disposal and palette setting
            // of a new frame.
            if (CheckSame(frames.back(), frame)) {
                frames.back().nStop += frame.nStop;
                continue;
            }
            frame.nKSFS = GetKSFS(*frame.nBmp);
            // Each added part of an earlier frame moves the selection on by one: if frame 0
            // becomes three frames, selection 2 becomes 4. Joined parts never get here.
            selected += pieces[i].Frame < amn.Selid;
        }
        frames.push_back(std::move(frame));
    }
    frames.insert(frames.end(), amn.Frames.begin() + pieces.back().Frame + 1, amn.Frames.end());
    amn.Frames = std::move(frames);
    amn.Selid = selected;
}
}
