#pragma once
// What all effects share: which pixels they reach and how a partly selected pixel is mixed. An effect itself
// says what one pixel becomes,
//     TPixel effect(TPixel source)       from that pixel of the source alone, or
//     TPixel effect(const TSpot& spot)   from everything around it, or
//     void effect(const TRun& run)       many together, where that is faster.
// The first two may answer a TExactPixel: a whole layer rounds it, a selection mixes it first. Except in
// InOrder, effects run on several threads and see the layer as it was before the call.
//
// The source is a 24-bit bitmap that covers the layer, without one the layer's own pixels. Every function
// answers false, with nothing changed, when the index or the source does not fit or nothing is selected.

#include "model/channels.h"
#include "model/document.h"
#include "platform/numbers.h"
#include "platform/threads.h"
#include "raster/planes.h"

struct TExactPixel
{
    double b, g, r;
};

struct TSpot
{
    const TBitmap& source;
    int x, y;
    TPixel from; // the source at this place
    TPixel old;  // the layer at this place
    int mask;    // 0 not selected to 255 fully selected; 255 on a whole layer
};

// Neighbours in a row, at most PixelRun.
struct TRun
{
    const TBitmap& source;
    int x, y, count;
    const TPixel* old; // the layer at these places
    TPixel* made;      // takes what they become

    const TPixel* From() const { return source.Pixels(y) + x; }
};

// ---- The mix of a partly selected pixel

constexpr uint8_t Mixed(uint8_t old, uint8_t value, int mask)
{
    return static_cast<uint8_t>(uint16_t(old * (255 - mask) + value * mask + 127) / 255);
}

// With an exact value from 0 to 255.
inline uint8_t Mixed(uint8_t old, double value, int mask)
{
    const double share = mask / 255.0;
    return static_cast<uint8_t>(RoundInRange(old * (1 - share) + value * share));
}

template <class T> TPixel Mixed(TPixel old, const T& value, int mask)
{
    return {Mixed(old.b, value.b, mask), Mixed(old.g, value.g, mask), Mixed(old.r, value.r, mask)};
}

inline TPixel Rounded(TPixel value)
{
    return value;
}
inline TPixel Rounded(const TExactPixel& value)
{
    return Mixed({}, value, 255);
}

// The selection's value at a place on the canvas.
inline int MaskAt(const TSelRgn& sel, int x, int y)
{
    x -= sel.Lx;
    y -= sel.Ly;
    return sel.nRgn.Box().Contains(x, y) ? sel.nRgn.Row(y)[x] : 0;
}

// ---- What many effects are made of

// Each channel through a table of its own, or all through one.
inline auto Mapped(const TChannelMap& r, const TChannelMap& g, const TChannelMap& b)
{
    return [=](TPixel p) { return TPixel{b[p.b], g[p.g], r[p.r]}; };
}

inline auto Mapped(const TChannelMap& map)
{
    return [=](TPixel p) { return TPixel{map[p.b], map[p.g], map[p.r]}; };
}

constexpr TPixel Same(uint8_t value)
{
    return {value, value, value};
}

// A place outside the bitmap is the nearest one on its edge.
inline TPixel Nearest(const TBitmap& bitmap, int x, int y)
{
    return bitmap.Pixels(Clamp(y, 0, bitmap.Height() - 1))[Clamp(x, 0, bitmap.Width() - 1)];
}

// A part of a row in the same way.
inline void CopyNearest(const TBitmap& bitmap, int x, int y, int count, TPixel* to)
{
    const TPixel* const row = bitmap.Pixels(Clamp(y, 0, bitmap.Height() - 1));
    const int first = Clamp(-x, 0, count), last = Clamp(bitmap.Width() - x, first, count);
    std::fill_n(to, first, row[0]);
    std::copy(row + x + first, row + x + last, to + first);
    std::fill(to + last, to + count, row[bitmap.Width() - 1]);
}

// The eight directions of the dialogs: the way that light or wind goes when it comes from the top, the top
// left and so on.
constexpr TPoint Directions[] = {{0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}, {-1, -1}, {-1, 0}, {-1, 1}};

// ---- Internals

enum TReach
{
    WholeLayer,
    Selection,
    AlignedSelection // moved onto the layer first, for good: what lies outside the layer is cut off
};

// The layer exists and the source covers it.
bool Fits(const TqzImageVcl& img, int index, const TBitmap& source);
// Whether an effect can begin: the source fits, and a selection exists if one is needed. Aligns the selection
// when `reach` asks for it.
bool Begin(TqzImageVcl& img, int index, const TBitmap& source, TReach reach);
// The planes of a layer; an invalid index is allowed.
const TBitmap& PixelsOf(const TqzImageVcl& img, int index);
const TBitmap& AlphaOf(const TqzImageVcl& img, int index);
// Puts a piece into a plane; one that covers it takes its place.
void Place(TBitmap& plane, const TRect& area, TBitmap piece);

template <class F> auto Answer(const F& effect, const TSpot& spot)
{
    if constexpr (std::is_invocable_v<const F&, TPixel>)
        return effect(spot.from);
    else
        return effect(spot);
}

// Pixels are processed in runs that fit the L1 cache.
constexpr int PixelRun = 512;
// Mixes a run of new values with the old pixels, each by its byte of the mask.
void MixRun(const TPixel* old, const TPixel* values, const uint8_t* mask, int count, TPixel* made);
void MixRun(const TPixel* old, const TExactPixel* values, const uint8_t* mask, int count, TPixel* made);

enum TRepaint
{
    EveryPixel,
    MaskedPixels, // those under the selection's mask
    MixedPixels   // the selected ones, mixed with what the layer holds
};

// Recomputes the layer's pixels.
template <TRepaint How, class F>
bool Repaint(TqzImageVcl& img, int index, const TBitmap& source, const F& effect)
{
    constexpr bool Masked = How != EveryPixel;
    TqzLayer& layer = img.Layers[index];
    const TBitmap& mask = img.SelRgn.nRgn;
    const int dx = layer.lx - img.SelRgn.Lx, dy = layer.ly - img.SelRgn.Ly;
    const TRect box = layer.Data.Box(), area = Masked ? Intersection(box, mask.Box().Moved(-dx, -dy)) : box;
    const auto run = [&](int x, int y, int count, TPixel* __restrict made) {
        const TPixel *const from = source.Pixels(y) + x, *const old = layer.Data.Pixels(y) + x;
        const uint8_t* const selected = Masked ? mask.Row(y + dy) + x + dx : nullptr;
        if constexpr (std::is_invocable_v<const F&, const TRun&>) {
            static_assert(How != MaskedPixels);
            TPixel values[PixelRun];
            effect(TRun{source, x, y, count, old, Masked ? values : made});
            if (Masked)
                MixRun(old, values, selected, count, made);
        } else {
            const auto answer = [&](int i) {
                return Answer(effect, {source, x + i, y, from[i], old[i], Masked ? selected[i] : 255});
            };
            using TValue = decltype(answer(0));
            TValue values[How == MixedPixels ? PixelRun : 1];
            for (int i = 0; i < count; ++i)
                if constexpr (How == MixedPixels)
                    values[i] = selected[i] ? answer(i) : TValue{};
                else
                    made[i] = Rounded(answer(i));
            if constexpr (How == MixedPixels)
                MixRun(old, values, selected, count, made);
        }
    };
    return Attempt([&] {
        TBitmap made = TBitmap::Raw(area.Width(), area.Height());
        RunBands(area.Height(), img.Threads(), [&](int first, int last) {
            for (int y = first; y < last; ++y)
                for (int x = 0; x < area.Width(); x += PixelRun)
                    run(area.left + x, area.top + y, std::min(PixelRun, area.Width() - x),
                        made.Pixels(y) + x);
        });
        Place(layer.Data, area, std::move(made));
        return true;
    });
}

// ---- The frames

template <class F> bool OnLayer(TqzImageVcl& img, int index, const TBitmap& source, const F& effect)
{
    return Fits(img, index, source) && Repaint<EveryPixel>(img, index, source, effect);
}

template <class F> bool OnSelection(TqzImageVcl& img, int index, const TBitmap& source, const F& effect)
{
    return Begin(img, index, source, Selection) && Repaint<MixedPixels>(img, index, source, effect);
}

template <class F>
bool OnAlignedSelection(TqzImageVcl& img, int index, const TBitmap& source, const F& effect)
{
    return Begin(img, index, source, AlignedSelection) && Repaint<MixedPixels>(img, index, source, effect);
}

// The same for fully selected pixels only.
template <class F> bool OnFullSelection(TqzImageVcl& img, int index, const TBitmap& source, const F& effect)
{
    return OnAlignedSelection(img, index, source, [&](const TSpot& spot) {
        return spot.mask == 255 ? Rounded(Answer(effect, spot)) : spot.old;
    });
}

// For effects that mix in their own way: pixel(spot) is what the layer gets wherever the mask has a pixel,
// also where nothing is selected.
template <class F> bool UnderMask(TqzImageVcl& img, int index, const TBitmap& source, const F& pixel)
{
    return Begin(img, index, source, Selection) && Repaint<MaskedPixels>(img, index, source, pixel);
}

// For an operation and its twin that share their preparations.
template <class F> bool On(TReach reach, TqzImageVcl& img, int index, const TBitmap& source, const F& effect)
{
    if (reach == WholeLayer)
        return OnLayer(img, index, source, effect);
    return reach == Selection ? OnSelection(img, index, source, effect)
                              : OnAlignedSelection(img, index, source, effect);
}

// For effects that draw random numbers or feed on their own results: row by row on one thread, straight into
// the layer. The effect is not asked where nothing is selected.
template <class F>
bool InOrder(TReach reach, TqzImageVcl& img, int index, const TBitmap& source, const F& effect)
{
    if (!Begin(img, index, source, reach))
        return false;
    TqzLayer& layer = img.Layers[index];
    const int width = layer.Data.Width();
    for (int y = 0; y < layer.Data.Height(); ++y) {
        const TPixel* const from = source.Pixels(y);
        TPixel* const row = layer.Data.Pixels(y);
        for (int x = 0; x < width; ++x) {
            const int mask = reach == WholeLayer ? 255 : MaskAt(img.SelRgn, layer.lx + x, layer.ly + y);
            if (mask == 0)
                continue;
            const auto value = effect(TSpot{source, x, y, from[x], row[x], mask});
            row[x] = mask == 255 ? Rounded(value) : Mixed(row[x], value, mask);
        }
    }
    return true;
}

template <class F> bool OnLayer(TqzImageVcl& img, int index, const F& effect)
{
    return OnLayer(img, index, PixelsOf(img, index), effect);
}

template <class F> bool OnSelection(TqzImageVcl& img, int index, const F& effect)
{
    return OnSelection(img, index, PixelsOf(img, index), effect);
}

template <class F> bool OnAlignedSelection(TqzImageVcl& img, int index, const F& effect)
{
    return OnAlignedSelection(img, index, PixelsOf(img, index), effect);
}

template <class F> bool OnFullSelection(TqzImageVcl& img, int index, const F& effect)
{
    return OnFullSelection(img, index, PixelsOf(img, index), effect);
}

template <class F> bool UnderMask(TqzImageVcl& img, int index, const F& pixel)
{
    return UnderMask(img, index, PixelsOf(img, index), pixel);
}

// ---- Effects that make whole planes, 24-bit pixels or 8-bit alpha

// Mixes a new plane with the old one by the selection; both lie at `place` on the canvas. `old` is the
// layer's plane or its source. What is not selected becomes the old plane.
void MixSelected(const TqzImageVcl& img, TPoint place, const TBitmap& old, TBitmap& made);

// Runs an operation on the whole layer, then mixes the result with the old pixels by the selection. The
// selection is first cut to the layer, permanently.
bool ThroughSelection(TqzImageVcl& img, int index, const std::function<bool()>& operation);

// Rewrites the pixels and the alpha plane of a picture.
using TPlanesEffect = std::function<bool(TBitmap& colors, TBitmap& alpha)>;

// Runs an effect on copies of the selected box of both planes and mixes them back; false, with nothing
// changed, when the effect answers false or the box is empty.
bool OnSelectedBox(TqzImageVcl& img, int index, const TPlanesEffect& effect);
// The same for any box in a layer that exists.
bool OnBox(TqzImageVcl& img, int index, const TRect& box, const TPlanesEffect& effect);

// Restores the layer from its sources after a failure. Always returns false.
bool Restore(TqzImageVcl& img, int index, const TBitmap& colors, const TBitmap* alpha = nullptr);

// ---- Effects that move pixels take the alpha plane along. They see both as one 32-bit picture and are
//     TPixel32 effect(const TSpot32& spot)    or, where many pixels together are faster,
//     void effect(const TTile& tile)          which rewrites tile.pixels.

struct TSpot32
{
    const TBitmap& source;
    int x, y;
    TPixel32 old; // the layer at this place
};

// The opposite place in the same row or column.
inline TPixel32 AcrossRow(const TSpot32& spot)
{
    return spot.source.Pixels32(spot.y)[spot.source.Width() - 1 - spot.x];
}
inline TPixel32 AcrossColumn(const TSpot32& spot)
{
    return spot.source.Pixels32(spot.source.Height() - 1 - spot.y)[spot.x];
}

struct TTile
{
    static constexpr int Side = 64;
    const TBitmap& source;
    int x, y, width, height;
    TPixel32 (*pixels)[Side]; // the layer at these places, row by row
};

// The layer exists, its planes and both sources have one size.
bool Fits(const TqzImageVcl& img, int index, const TBitmap& colors, const TBitmap& alpha);

// Rewrites both planes in tiles, so that the source of one stays in the cache.
template <class F>
void Rewrite(const TBitmap& source, TBitmap& colors, TBitmap& alpha, int threads, const F& effect)
{
    RunBands(colors.Height(), threads, [&](int top, int bottom) {
        TPixel32 pixels[TTile::Side][TTile::Side];
        for (int y = top; y < bottom; y += TTile::Side) {
            for (int x = 0; x < colors.Width(); x += TTile::Side) {
                const int width = std::min(TTile::Side, colors.Width() - x),
                          height = std::min(TTile::Side, bottom - y);
                const TTile tile{source, x, y, width, height, pixels};
                for (int i = 0; i < height; ++i)
                    JoinRow(colors.Pixels(y + i) + x, alpha.Row(y + i) + x, pixels[i], width);
                if constexpr (std::is_invocable_v<const F&, const TTile&>)
                    effect(tile);
                else
                    for (int i = 0; i < height; ++i)
                        for (int j = 0; j < width; ++j)
                            pixels[i][j] = effect(TSpot32{source, x + j, y + i, pixels[i][j]});
                for (int i = 0; i < height; ++i)
                    SplitRow(pixels[i], colors.Pixels(y + i) + x, alpha.Row(y + i) + x, tile.width);
            }
        }
    });
}

template <class F>
bool OnPlanes(TqzImageVcl& img, int index, const TBitmap& colors, const TBitmap& alpha, const F& effect)
{
    return Fits(img, index, colors, alpha) && Attempt([&] {
               TqzLayer& layer = img.Layers[index];
               Rewrite(Joined(colors, alpha, img.Threads()), layer.Data, layer.mark8, img.Threads(), effect);
               return true;
           });
}

template <class F> bool OnPlanes(TqzImageVcl& img, int index, const F& effect)
{
    return OnPlanes(img, index, PixelsOf(img, index), AlphaOf(img, index), effect);
}

template <class F> bool OnPlanesOfSelectedBox(TqzImageVcl& img, int index, const F& effect)
{
    return OnSelectedBox(img, index, [&](TBitmap& colors, TBitmap& alpha) {
        Rewrite(Joined(colors, alpha, img.Threads()), colors, alpha, img.Threads(), effect);
        return true;
    });
}
