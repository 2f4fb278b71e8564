/*
 * Plays an animation by keeping the canvas that lies under the next frame and drawing frames on it
 * as their disposals demand. TPlayer holds that canvas between calls, so going forward through
 * unchanged frames draws just what is new. StorePicture goes the other way and puts a picture with
 * its clear mask into a frame that has a single key colour. After an edit, KeepPlaying numbers the
 * pictures before and after it and hands a frame whose number differs to Mend. KeepHiding has to
 * run before KeepPlaying, which reads the Alone marks and then resets them.
 */
#include "animation/playing.h"

#include "animation/pictures.h"
#include "codecs/pictures.h"
#include "platform/canvas.h"
#include "raster/clear_pixels.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <span>

namespace kvatmake
{
namespace
{
// The frame may reach past the canvas: one of 120x90 at (-10, 0) still covers a canvas of 100x90.
bool Covers(const TAmnrcd& frame, TSize canvas)
{
    const TRect whole{0, 0, canvas.width, canvas.height};
    return Intersection(frame.Box(), whole) == whole;
}

// A transparent frame does not count as hiding, even if none of its pixels has the key colour, so
// no pixels need to be looked at.
bool Hides(const TAmnrcd& frame, TSize canvas)
{
    return !frame.nTransparent && Covers(frame, canvas);
}

bool Has(const TBitmap& mask, uint8_t value)
{
    for (int y = 0; y < mask.Height(); ++y)
        if (std::memchr(mask.Row(y), value, mask.Width()))
            return true;
    return false;
}

void Draw(TShown& on, const TAmnrcd& frame, TSize canvas)
{
    // Nothing fills the new bitmap first, because the frame overwrites all of it. The old canvas,
    // its mask and its key are dropped.
    if (Hides(frame, canvas)) {
        on = {TBitmap::Raw(canvas.width, canvas.height), {}, frame.KeyColor()};
        return TCanvas(on.Colors).Draw(frame.nLeft, frame.nTop, *frame.nBmp);
    }
    // On an empty canvas all pixels start clear, in the key colour of this frame. Later frames
    // leave Key alone unless they hide the canvas.
    if (on.Colors.Empty()) {
        on = {TBitmap::Raw(canvas.width, canvas.height), TBitmap::Raw(canvas.width, canvas.height, 8),
              frame.KeyColor()};
        on.Colors.FillColor(on.Key);
        on.Clear.Fill(1);
    }
    const TRect box = Intersection(frame.Box(), on.Colors.Box());
    // The box is moved into the bitmap's own coordinates: with nLeft = -10, a bitmap 50 wide and a
    // canvas 100 wide, canvas columns 0 to 39 come from bitmap columns 10 to 49.
    const TBitmap part = Cropped(*frame.nBmp, box.Moved(-frame.nLeft, -frame.nTop));
    const TPixel key = PixelOf(frame.KeyColor());
    for (int y = 0; y < part.Height(); ++y) {
        const TPixel* const from = part.Pixels(y);
        TPixel* const to = on.Colors.Pixels(box.top + y) + box.left;
        uint8_t* const clear = on.Clear.Empty() ? nullptr : on.Clear.Row(box.top + y) + box.left;
        for (int x = 0; x < part.Width(); ++x) {
            if (frame.nTransparent && from[x] == key)
                continue;
            to[x] = from[x];
            if (clear)
                clear[x] = 0;
        }
    }
    // A mask without a 1 is dropped, since an empty Clear is the sign for all visible and
    // LooksLike compares that first.
    if (!Has(on.Clear, 1))
        on.Clear = {};
}

// Needs a canvas with pixels and a box inside it, as rows are indexed without a check. Advance
// cuts the box to the canvas and calls this only when kept frames reach beyond the box.
void Erase(TShown& on, const TRect& box)
{
    if (on.Clear.Empty()) {
        on.Clear = TBitmap::Raw(on.Colors.Width(), on.Colors.Height(), 8);
        on.Clear.Fill(0);
    }
    for (int y = box.top; y < box.bottom; ++y) {
        std::fill(on.Colors.Pixels(y) + box.left, on.Colors.Pixels(y) + box.right, PixelOf(on.Key));
        std::fill(on.Clear.Row(y) + box.left, on.Clear.Row(y) + box.right, 1);
    }
}

// The serial number of the bitmap stands for its pixels, so looks are compared without reading
// pictures. Delay and disposal are left out, as they do not change what the frame itself draws.
TLook LookOf(const TAmnrcd& frame)
{
    return {int64_t(frame.nBmp.Serial()), frame.nLeft,        frame.nTop,
            frame.nTransparent,           frame.nBackColor.x, frame.nBackColor.y};
}

// Numbers what a canvas shows, so that most equal pictures are known without drawing them. 0 is an empty one.
class TCanvasNames
{
public:
    explicit TCanvasNames(TSize canvas) : canvas(canvas) {}

    int With(int ground, const TAmnrcd& frame)
    {
        // A frame that hides the canvas counts as drawn on 0, so it gets the same number whatever
        // lies below it.
        return Name(Hides(frame, canvas) ? 0 : ground, LookOf(frame));
    }
    // `shown` is the frame on its ground.
    int After(int ground, int shown, const TAmnrcd& frame)
    {
        if (frame.nDisposal <= dmNoDisposal)
            return shown;
        if (frame.nDisposal == dmPrevious || ground == 0)
            return ground;
        // Clearing a part of the canvas is a step with a number of its own, told apart by its box.
        // Clearing all of it leads back to 0.
        const TRect box = frame.Box();
        return Covers(frame, canvas) ? 0 : Name(shown, {0, box.left, box.top, box.right, box.bottom, 0});
    }

private:
    // Numbers start at 1, and a known pair of ground and step gets its old one again. Two routes
    // to the same pixels may get two numbers; Mend then finds by comparison that nothing is to be
    // done.
    int Name(int ground, const TLook& step)
    {
        return names.try_emplace({ground, step}, int(names.size()) + 1).first->second;
    }

    const TSize canvas;
    std::map<std::pair<int, TLook>, int> names;
};

// For each frame, which frame of `before` it was; -1 for a new one.
std::vector<int> OriginsOf(const TAnimation& before, const TAnimation& amn)
{
    std::vector<int> origins(amn.Frames.size(), -1);
    if (before.Size() != amn.Size())
        return origins;
    std::map<TLook, int> places;
    for (int i = 0; i < before.FrameCnt(); ++i)
        places.try_emplace(LookOf(before.Frames[i]), i);
    int next = 0; // copies of one frame stay in their order
    for (int i = 0; i < amn.FrameCnt(); ++i) {
        const TLook look = LookOf(amn.Frames[i]);
        // The frame after the last match is tried before the search, which knows only the first of
        // equal frames. When A A B becomes B A A, the origins are 2, 0, 1; the search alone would
        // give 2, 0, 0.
        if (next < before.FrameCnt() && LookOf(before.Frames[next]) == look)
            origins[i] = next++;
        else if (const auto place = places.find(look); place != places.end())
            next = (origins[i] = place->second) + 1;
    }
    return origins;
}

bool OnlyReplacesPictures(const TAnimation& before, const TAnimation& amn, const std::vector<int>& origins)
{
    if (before.Frames.size() != amn.Frames.size())
        return false;
    for (int i = 0; i < amn.FrameCnt(); ++i)
        if (amn.Frames[i].Alone || (origins[i] >= 0 && origins[i] != i))
            return false;
    return true;
}

// Makes frame `index` play like the picture. The frames before it play as they did.
void Mend(TAnimation& amn, int index, const TShown& picture, TPlayer& player)
{
    TAmnrcd& frame = amn.Frames[index];
    TAmnrcd* const previous = index > 0 ? &amn.Frames[index - 1] : nullptr;
    // Both frames may still change, so the player stops before them and only copies of it go on.
    TShown shown = previous ? player.Play(amn, index - 1) : TShown();
    const auto plays = [&] { return LooksLike(TPlayer(player).Play(amn, index), picture); };
    if (plays())
        return;
    if (previous && previous->Alone) { // so its disposal may be chosen freely
        const TDisposalMethod own = previous->nDisposal;
        // Tried before any picture is replaced; the first disposal that gives the wanted picture
        // stays.
        for (const TDisposalMethod disposal : {dmNone, dmBackground, dmPrevious}) {
            previous->nDisposal = disposal;
            if (plays())
                return;
        }
        // A whole frame needs nothing of the canvas, so playing can start with it.
        previous->nDisposal = Covers(*previous, amn.Size()) ? dmBackground : own;
    }
    // The frame is kept as it was for a last try below. One marked Alone is not made whole: its
    // wanted picture is what it draws on a clear canvas, so the canvas has to change instead.
    const TAmnrcd own = frame;
    if (!frame.Alone)
        frame = Whole(frame, picture);
    if (!previous || plays())
        return;
    // Even a whole frame lets the canvas show through its clear pixels, so the frame before must
    // clear it. If its box is too small for that, it is made whole from the picture it played, and
    // dmBackground then clears the entire canvas.
    previous->nDisposal = dmBackground;
    if (!plays())
        *previous = Whole(*previous, std::move(shown));
    // The canvas before the frame is clear now, so its own picture may do.
    TAmnrcd whole = std::exchange(frame, own);
    if (!plays())
        frame = std::move(whole);
}
}

// The key colour does not survive: clear pixels become white with alpha 0.
TBitmap WithAlpha(const TShown& picture)
{
    constexpr TPixel32 Clear{255, 255, 255, 0};
    TBitmap result = picture.Colors;
    result.SetBits(32);
    for (int y = 0; y < result.Height(); ++y)
        for (int x = 0; x < result.Width(); ++x)
            if (TPixel32& pixel = result.Pixels32(y)[x]; picture.Clear.Empty() || !picture.Clear.Row(y)[x])
                pixel.a = 255;
            else
                pixel = Clear;
    return result;
}

// Clear pixels keep the colour that OnWhite gave them; `key` is only noted until PaintClear or
// StorePicture paints it. Alpha 127 becomes clear, 128 stays visible.
TShown ShownOf(const TBitmap& picture, TColor key)
{
    TShown shown{OnWhite(picture), {}, key};
    if (picture.Bits() != 32)
        return shown;
    shown.Clear = TBitmap::Raw(picture.Width(), picture.Height(), 8);
    for (int y = 0; y < picture.Height(); ++y)
        std::transform(picture.Pixels32(y), picture.Pixels32(y) + picture.Width(), shown.Clear.Row(y),
                       [](TPixel32 pixel) { return pixel.a < 128; });
    if (!Has(shown.Clear, 1))
        shown.Clear = {};
    return shown;
}

// Both pictures must have the same size, as the rows of `b` are counted by the height of `a`. A
// mask without a 1 still differs from an empty one, which is why Draw and ShownOf drop such masks.
bool LooksLike(const TShown& a, const TShown& b)
{
    if (a.Clear.Empty() != b.Clear.Empty())
        return false;
    for (int y = 0; y < a.Colors.Height(); ++y) {
        const uint8_t* const clear = a.Clear.Empty() ? nullptr : a.Clear.Row(y);
        if (clear && std::memcmp(clear, b.Clear.Row(y), a.Clear.Width()))
            return false;
        const TPixel *const left = a.Colors.Pixels(y), *const right = b.Colors.Pixels(y);
        if (!std::memcmp(left, right, a.Colors.RowBytes()))
            continue;
        // The rows differ somewhere, but a difference under a clear pixel does not count.
        for (int x = 0; x < a.Colors.Width(); ++x)
            if (left[x] != right[x] && !(clear && clear[x]))
                return false;
    }
    return true;
}

void PaintClear(TShown& picture, TColor key)
{
    picture.Key = key;
    for (int y = 0; y < picture.Clear.Height(); ++y)
        for (int x = 0; x < picture.Clear.Width(); ++x)
            if (picture.Clear.Row(y)[x])
                picture.Colors.Pixels(y)[x] = PixelOf(key);
}

TBitmap MaskOf(const TShown& picture)
{
    TShown mask{TBitmap(picture.Colors.Width(), picture.Colors.Height()), picture.Clear};
    PaintClear(mask, clBlack);
    return std::move(mask.Colors);
}

TBitmap ClearPartsOf(const TBitmap& mask, int least)
{
    TBitmap clear = TBitmap::Raw(mask.Width(), mask.Height(), 8);
    for (int y = 0; y < clear.Height(); ++y)
        for (int x = 0; x < clear.Width(); ++x)
            clear.Row(y)[x] = GreenOf(mask.Color(x, y)) < least;
    return clear;
}

// Outside the picture the mask gets 0, so the white added there is visible.
TShown Cropped(const TShown& picture, const TRect& box)
{
    return {Cropped(picture.Colors, box), picture.Clear.Empty() ? TBitmap() : PartOf(picture.Clear, box, 0),
            picture.Key};
}

TShown Resampled(const TShown& picture, TSize size, int threads)
{
    if (picture.Clear.Empty())
        return {Resampled(picture.Colors, size, threads)};
    // Colours and mask are scaled apart, and the key is painted only afterwards. The scaled mask
    // holds grey levels: where 60% of a pixel was clear it is about 102, which is below 128, so
    // the pixel turns clear.
    const TBitmap own = WithAlpha(picture), filled = Filled(own, true);
    TShown smooth{Resampled(filled.Empty() ? own : filled, size, threads),
                  ClearPartsOf(Resampled(MaskOf(picture), size, threads))};
    PaintClear(smooth, picture.Key);
    return smooth;
}

void TPlayer::Clear()
{
    ground = {};
    kept = {};
}

// Brings `ground` to what lies under frame `index`, playing from `first`. If the frames drawn so
// far are the beginning of the wanted ones, just the rest is added: with 0 to 2 drawn, a call for
// frame 5 adds 3 and 4. Going back, or a change in a drawn frame, starts anew.
void TPlayer::Advance(const TAnimation& amn, int first, int index)
{
    const auto frames = std::span(amn.Frames).subspan(first, index - first);
    // Disposals up to dmNoDisposal all keep the frame, so they count as one and a switch between
    // them costs no redrawing.
    const auto step = [](const TAmnrcd& frame) {
        return std::pair(LookOf(frame), std::max(frame.nDisposal, dmNoDisposal));
    };
    auto known = std::exchange(drawn, {}); // stays empty when something fails
    if (known.empty() || canvas != amn.Size() || known.size() > frames.size() ||
        !std::ranges::equal(known, frames.first(known.size()), {}, {}, step)) {
        known.clear();
        Clear();
        canvas = amn.Size();
    }
    for (const TAmnrcd& frame : frames.subspan(known.size())) {
        const TRect box = Intersection(frame.Box(), {0, 0, canvas.width, canvas.height});
        if (frame.nDisposal <= dmNoDisposal) {
            Draw(ground, frame, canvas);
            kept = United(kept, box);
        } else if (frame.nDisposal == dmBackground) {
            // The frame itself is not drawn, as its box is cleared anyway. If the box holds all
            // that was kept, the canvas becomes empty, and the next kept frame brings its own key.
            // With dmPrevious neither branch runs, since such a frame leaves no trace.
            if (United(kept, box) == box)
                Clear();
            else
                Erase(ground, box);
        }
        known.push_back(step(frame));
    }
    drawn = std::move(known);
}

TShown TPlayer::Play(const TAnimation& amn, int index)
{
    // Tells whether nothing before frame `i` matters. A frame that hides the canvas is such a
    // start, unless dmPrevious brings the hidden canvas back for the frames after it; for `index`
    // itself that comes too late to matter.
    const auto startsafresh = [&](int i) {
        const TAmnrcd &frame = amn.Frames[i], &previous = amn.Frames[i - 1];
        return (Hides(frame, amn.Size()) && (i == index || frame.nDisposal != dmPrevious)) ||
               (previous.nDisposal == dmBackground && Covers(previous, amn.Size()));
    };
    int first = index;
    while (first > 0 && !startsafresh(first))
        --first;
    Advance(amn, first, index);
    // Drawn on a copy, because the disposal of this frame takes effect only when a later one is
    // asked for.
    TShown shown = ground;
    Draw(shown, amn.Frames[index], canvas);
    return shown;
}

TBitmap GetDHBitmap(const TAnimation& amn, int index)
{
    // The player lives as long as its thread, so calls for one frame after another reuse the
    // ground. Without the mask, clear pixels just show the key colour.
    thread_local TPlayer player;
    return player.Play(amn, index).Colors;
}

static TShown DrawnAlone(const TAmnrcd& frame, TSize canvas)
{
    TShown picture;
    Draw(picture, frame, canvas);
    return picture;
}

// The canvas takes the size of the bitmap, so parts that lie outside the animation's canvas are
// included.
TShown OwnPicture(TAmnrcd frame)
{
    frame.MoveTo({});
    return DrawnAlone(frame, SizeOf(*frame.nBmp));
}

bool TPlayer::BuildsOnOthers(const TAnimation& amn, int index)
{
    return !Hides(amn.Frames[index], amn.Size()) &&
           !LooksLike(Play(amn, index), DrawnAlone(amn.Frames[index], amn.Size()));
}

void StorePicture(TAmnrcd& frame, TShown picture)
{
    const auto [left, top] = frame.nBackColor;
    frame.nTransparent = false;
    if (!picture.Clear.Empty()) {
        const TPixel old = PixelOf(picture.Key);
        bool taken = false;
        // The old key can stay unless a visible pixel has the same colour, which would turn clear
        // with it.
        for (int y = 0; y < picture.Colors.Height() && !taken; ++y)
            for (int x = 0; x < picture.Colors.Width() && !taken; ++x)
                taken = picture.Colors.Pixels(y)[x] == old && picture.Clear.Row(y)[x] == 0;
        const TPixel key = taken ? PixelOf(UnusedColor(picture.Colors, picture.Key)) : old;
        // Runs backwards, so the last write leaves nBackColor at the first clear pixel from the
        // top. If the mask has no 1, as after cropping to a visible part, the frame stays opaque.
        for (int y = picture.Colors.Height() - 1; y >= 0; --y)
            for (int x = picture.Colors.Width() - 1; x >= 0; --x)
                if (picture.Clear.Row(y)[x]) {
                    picture.Colors.Pixels(y)[x] = key;
                    frame.nTransparent = true;
                    frame.nBackColor = {x, y};
                }
        // The point chosen earlier is kept if it is still clear. The box is checked first, as the
        // new picture may be smaller than the old one.
        if (picture.Clear.Box().Contains(left, top) && picture.Clear.Row(top)[left])
            frame.nBackColor = {left, top};
    }
    frame.nBmp = std::move(picture.Colors);
}

TAmnrcd& AddBehindSelected(TAnimation& amn, TShown picture, int delay)
{
    TAmnrcd& frame = amn.AddBehindSelected({}, delay);
    // Has to come before StorePicture, which takes the colours away.
    frame.nKSFS = GetKSFS(picture.Colors);
    StorePicture(frame, std::move(picture));
    return frame;
}

TAnimation AnimationOf(TShown picture)
{
    TAnimation amn{picture.Colors.Width(), picture.Colors.Height()};
    AddBehindSelected(amn, std::move(picture), TAmnrcd().nStop);
    return amn;
}

// Delay and disposal stay those of the frame; with dmBackground it now clears the whole canvas,
// not just its former box.
TAmnrcd Whole(TAmnrcd frame, TShown picture)
{
    StorePicture(frame, std::move(picture));
    frame.MoveTo({});
    frame.Alone = true;
    return frame;
}

TAmnrcd Complete(const TAnimation& amn, int index)
{
    TPlayer player;
    const TAmnrcd& frame = amn.Frames[index];
    return player.BuildsOnOthers(amn, index) ? Whole(frame, player.Play(amn, index)) : frame;
}

static TSeen SeenAt(TPoint place, TShown picture)
{
    if (!picture.Clear.Empty()) {
        // Painting white first removes the old key and makes white a used colour, so UnusedColor
        // has to give a neighbour of it.
        PaintClear(picture, clWhite);
        PaintClear(picture, UnusedColor(picture.Colors, clWhite));
    }
    return {std::move(picture), place};
}

TSeen AsSeen(const TAnimation& amn, int index)
{
    const TAmnrcd frame = Complete(amn, index);
    return SeenAt({frame.nLeft, frame.nTop}, OwnPicture(frame));
}

TSeen AsSeen(const TAnimation& amn, int index, const TRect& box)
{
    return SeenAt({box.left, box.top}, Cropped(TPlayer().Play(amn, index), box));
}

TAmnrcd& AddMade(TAnimation& amn, const TSeen& source, TShown picture, int delay)
{
    TAmnrcd& frame = AddBehindSelected(amn, std::move(picture), delay);
    frame.MoveTo(source.Place);
    // Read after AddBehindSelected, where StorePicture sets nTransparent. An opaque frame lets
    // nothing through and needs no mark.
    frame.Alone = frame.nTransparent;
    return frame;
}

void KeepHiding(const TAnimation& before, TAnimation& amn)
{
    // Frames are compared by index, so `amn` must still have the order of `before`. Frame 0 has
    // nothing under it and is skipped.
    TPlayer oldplayer, player;
    for (int i = 1; i < amn.FrameCnt(); ++i)
        if (!oldplayer.BuildsOnOthers(before, i) && player.BuildsOnOthers(amn, i))
            amn.Frames[i].Alone = true;
}

void KeepPlaying(const TAnimation& before, TAnimation& amn, const TWork& work)
{
    const std::vector<int> origins = OriginsOf(before, amn);
    if (OnlyReplacesPictures(before, amn, origins))
        return;
    TCanvasNames names(amn.Size());
    std::vector<int> played;
    // If A fills the canvas and stays, and a small B follows, they get 1 and 2. After A is
    // deleted, B on the empty canvas gets 3 instead of its old 2, so it is mended.
    for (int ground = 0; const TAmnrcd& frame : before.Frames) {
        played.push_back(names.With(ground, frame));
        ground = names.After(ground, played.back(), frame);
    }
    TPlayer oldplayer, player;
    int ground = 0, shown = 0; // of the frame before
    for (int i = 0; i < amn.FrameCnt(); ++i) {
        // Asked again after Mend, which may have changed the disposal or the box of the frame
        // before.
        const auto under = [&] { return i == 0 ? 0 : names.After(ground, shown, amn.Frames[i - 1]); };
        const TAmnrcd& frame = amn.Frames[i];
        const int now = names.With(under(), frame);
        // An Alone frame wants a clear canvas, an old one its former picture, and a new one takes
        // whatever it gets.
        const int wanted = frame.Alone ? names.With(0, frame) : origins[i] >= 0 ? played[origins[i]] : now;
        if (now != wanted) {
            Mend(amn, i, frame.Alone ? DrawnAlone(frame, amn.Size()) : oldplayer.Play(before, origins[i]),
                 player);
            if (work.OnProgress)
                work.OnProgress(amn.FrameCnt(), i + 1);
        }
        ground = under();
        shown = wanted;
    }
    // The marks hold for one call; left set, they would make the next call mend these frames
    // again.
    for (TAmnrcd& frame : amn.Frames)
        frame.Alone = false;
}
}
