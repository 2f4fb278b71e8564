#include "animgen/overlay.h"

#include "animation/pictures.h"
#include "animgen/composed.h"
#include "platform/canvas_region.h"
#include "raster/fitted.h"

#include <cstring>
#include <map>

namespace kvatmake
{
namespace
{
std::optional<TColor> TransparentColor(const TGIFFrame& frame)
{
    if (frame.TransparentIndex < 0)
        return {};
    return frame.Image.Palette()[frame.TransparentIndex];
}

// A stretch of time in which one frame of the animation shows with one frame of the overlay.
struct TPiece
{
    int Frame, Overlay, Delay;
};

// An overlay frame that is due at a frame's first tick shows from that frame's start, and the frame is split
// after its second tick. Then both halves look alike, and the caller joins them.
std::vector<TPiece> OverlayTimeLine(const TAnimation& amn, const TGIFImage& overlay, int first, int last)
{
    const int count = int(overlay.Frames.size());
    std::vector<TPiece> pieces{{first, 0, amn.Frames[first].nStop}};
    int64_t tick = 0, piecestart = 0, overlaystart = 0;
    int shown = 0;
    bool overlaychanged = false;
    for (int frame = first; frame <= last;) {
        RequireRoom(amn.FrameCnt() - (frame + 1 - first) + double(pieces.size()));
        const int64_t pieceend = piecestart + pieces.back().Delay;
        const int64_t due = count > 1 ? overlaystart + std::max(overlay.Frames[shown].Delay, 1) : INT64_MAX;
        tick = overlaychanged ? tick + 1 : std::max(tick + 1, std::min(pieceend + 1, due));
        if (tick >= due) {
            overlaystart = due;
            shown = (shown + 1) % count;
            overlaychanged = true;
        }
        if (tick > pieceend) {
            piecestart = pieceend;
            if (++frame <= last)
                pieces.push_back({frame, shown, amn.Frames[frame].nStop});
        } else if (overlaychanged && tick < pieceend) {
            pieces.back().Delay = int(tick - piecestart);
            pieces.push_back({frame, shown, int(pieceend - tick)});
            piecestart = tick;
            overlaychanged = false;
        }
    }
    return pieces;
}

// `smooth` is for opaque frames: smoothing would blur the edges of a key colour.
void DrawOverlay(TBitmap& picture, const TGIFImage& overlay, int index, const TRect& box, bool smooth)
{
    const TBitmap shown = GetGifDHBitmap(overlay, index);
    if (const std::optional<TColor> key = TransparentColor(overlay.Frames[index])) {
        TBitmap stretched = TBitmap::Raw(box.Width(), box.Height());
        StretchPlain(stretched, stretched.Box(), shown, shown.Box());
        CopyBmpExceptColor(stretched, picture, *key, box.left, box.top);
    } else {
        (smooth ? StretchHalfTone : StretchPlain)(picture, box, shown, shown.Box());
    }
}

// Both are repainted frames: 24 bits in the size of the canvas, at (0, 0).
bool CheckSame(const TAmnrcd& a, const TAmnrcd& b)
{
    if (a.nDisposal != b.nDisposal || a.nPal != b.nPal || a.nTransparent != b.nTransparent ||
        (a.nTransparent && a.KeyColor() != b.KeyColor()))
        return false;
    for (int y = 0; y < a.nBmp->Height(); ++y)
        if (std::memcmp(a.nBmp->Row(y), b.nBmp->Row(y), a.nBmp->RowBytes()))
            return false;
    return true;
}

void AlignTimes(TAnimation& amn, const TGIFImage& overlay, bool extend)
{
    int& delay = amn.Frames.back().nStop;
    const bool only = amn.FrameCnt() == 1;
    const int64_t missing = GetGifTimeCount(overlay) - (only ? delay : GetOldGifTime(amn));
    if (missing > 0 && (only || extend))
        delay = int(std::min<int64_t>(delay + missing, INT_MAX));
}

// One frame for each piece. Pieces that look alike, as when the overlay loops, share their picture.
std::vector<TAmnrcd> Painted(const TAnimation& amn, const std::vector<TPiece>& pieces,
                             const TGIFImage& overlay, const TRect& box, const TWork& work)
{
    std::map<std::pair<int, int>, int> numbers;
    std::vector<TPiece> looks;
    std::vector<TBitmap> grounds;
    for (const TPiece& piece : pieces) {
        if (!numbers.try_emplace({piece.Frame, piece.Overlay}, int(looks.size())).second)
            continue;
        looks.push_back(piece);
        grounds.push_back(GetDHBitmap(amn, piece.Frame)); // in order, which is the fast way
    }
    std::vector<TAmnrcd> painted(looks.size());
    ForEachFrame(int(looks.size()), work, [&](int i) {
        DrawOverlay(grounds[i], overlay, looks[i].Overlay, box, !amn.Frames[looks[i].Frame].nTransparent);
        painted[i] = Repainted(amn, looks[i].Frame, std::move(grounds[i]));
    });
    std::vector<TAmnrcd> frames;
    for (const TPiece& piece : pieces) {
        frames.push_back(painted[numbers[{piece.Frame, piece.Overlay}]]);
        frames.back().nStop = piece.Delay;
    }
    return frames;
}
}

TBitmap GetGifDHBitmap(const TGIFImage& Gif, int index)
{
    const auto keeps = [&](int i) { return Gif.Frames[i].Disposal <= dmNoDisposal; };
    int start = index;
    while (start > 0 && keeps(start))
        --start;
    const TGIFFrame& first = Gif.Frames[start];
    TBitmap bmp = TBitmap::Raw(Gif.Width, Gif.Height);
    bmp.FillColor(TransparentColor(first).value_or(start < index ? first.Image.Color(0, 0) : clWhite));
    for (int i = start; i <= index; ++i) {
        const TGIFFrame& frame = Gif.Frames[i];
        if (const std::optional<TColor> key = TransparentColor(frame))
            CopyBmpExceptColor(frame.Image, bmp, *key, frame.Left, frame.Top);
        else
            TCanvas(bmp).Draw(frame.Left, frame.Top, frame.Image);
    }
    return bmp;
}

int64_t GetGifTimeCount(const TGIFImage& gif)
{
    int64_t time = 0;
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
            if (CheckSame(frames.back(), frame)) {
                frames.back().nStop += frame.nStop;
                continue;
            }
            frame.nKSFS = GetKSFS(*frame.nBmp);
            selected += pieces[i].Frame < amn.Selid;
        }
        frames.push_back(std::move(frame));
    }
    frames.insert(frames.end(), amn.Frames.begin() + pieces.back().Frame + 1, amn.Frames.end());
    amn.Frames = std::move(frames);
    amn.Selid = selected;
}
}
