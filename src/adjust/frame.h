#pragma once
// What all effects share: which pixels they reach and how a partly selected pixel is mixed. An effect itself
// says what one pixel becomes,
//     TPixel effect(TPixel source)       from that pixel of the source alone, or
//     TPixel effect(const TSpot& spot)   from everything around it.
// It may answer a TExactPixel: a whole layer rounds it, a selection mixes it first. Effects run on several
// threads and always see the layer as it was before the call.
//
// The source is a 24-bit bitmap that covers the layer, without one the layer's own pixels. Every function
// answers false, with nothing changed, when the index or the source does not fit or nothing is selected.

#include "model/document.h"
#include "platform/numbers.h"
#include "platform/threads.h"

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

// ---- The mix of a partly selected pixel

constexpr uint8_t Mixed(uint8_t old, uint8_t value, int mask)
{
    return static_cast<uint8_t>((old * (255 - mask) + value * mask + 127) / 255);
}

// With an exact value from 0 to 255.
inline uint8_t Mixed(uint8_t old, double value, int mask)
{
    const double share = mask / 255.0;
    return static_cast<uint8_t>(Round(old * (1 - share) + value * share));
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

// ---- What many effects are made of

constexpr int GreyOf(TPixel p)
{
    return (299 * p.r + 587 * p.g + 114 * p.b) / 1000;
}

using TMap = std::array<uint8_t, 256>;

template <class F> TMap MakeMap(F value)
{
    TMap map;
    for (int c = 0; c < 256; ++c)
        map[c] = value(c);
    return map;
}

// Each channel through a table of its own, or all through one.
inline auto Mapped(const TMap& r, const TMap& g, const TMap& b)
{
    return [=](TPixel p) { return TPixel{b[p.b], g[p.g], r[p.r]}; };
}

inline auto Mapped(const TMap& map)
{
    return [=](TPixel p) { return TPixel{map[p.b], map[p.g], map[p.r]}; };
}

// ---- Internals

// The layer exists and the source covers it.
bool Fits(const TqzImageVcl& img, int index, const TBitmap& source);
const TBitmap& PixelsOf(const TqzImageVcl& img, int index);
// Puts a piece into a plane; one that covers it takes its place.
void Place(TBitmap& plane, const TRect& area, TBitmap piece);

template <class F> auto Answer(const F& effect, const TSpot& spot)
{
    if constexpr (std::is_invocable_v<const F&, TPixel>)
        return effect(spot.from);
    else
        return effect(spot);
}

// Makes the layer's pixels anew, all or those under the selection's mask.
template <bool Masked, class F>
bool Repaint(TqzImageVcl& img, int index, const TBitmap& source, const F& pixel)
{
    TqzLayer& layer = img.Layers[index];
    const TBitmap& mask = img.SelRgn.nRgn;
    const int dx = layer.lx - img.SelRgn.Lx, dy = layer.ly - img.SelRgn.Ly;
    const TRect box = layer.Data.Box(), area = Masked ? Intersection(box, mask.Box().Moved(-dx, -dy)) : box;
    return Attempt([&] {
        TBitmap made = TBitmap::Raw(area.Width(), area.Height());
        RunBands(area.Height(), img.Threads(), [&](int first, int last) {
            for (int y = area.top + first; y < area.top + last; ++y) {
                const TPixel *const from = source.Pixels(y), *const old = layer.Data.Pixels(y);
                const uint8_t* const selected = Masked ? mask.Row(y + dy) : nullptr;
                TPixel* const row = made.Pixels(y - area.top);
                for (int x = area.left; x < area.right; ++x)
                    row[x - area.left] =
                        pixel(TSpot{source, x, y, from[x], old[x], Masked ? selected[x + dx] : 255});
            }
        });
        Place(layer.Data, area, std::move(made));
        return true;
    });
}

// The plain mix of an effect with what the layer holds.
template <class F> auto MixedIn(const F& effect)
{
    return [&effect](const TSpot& spot) {
        return spot.mask ? Mixed(spot.old, Answer(effect, spot), spot.mask) : spot.old;
    };
}

// ---- The frames

template <class F> bool OnLayer(TqzImageVcl& img, int index, const TBitmap& source, const F& effect)
{
    return Fits(img, index, source) && Repaint<false>(img, index, source, [&](const TSpot& spot) {
               return Rounded(Answer(effect, spot));
           });
}

template <class F> bool OnSelection(TqzImageVcl& img, int index, const TBitmap& source, const F& effect)
{
    return Fits(img, index, source) && img.SelRgn.nSeled &&
           Repaint<true>(img, index, source, MixedIn(effect));
}

// Moves the selection onto the layer first, for good: what lies outside the layer is cut off.
template <class F>
bool OnAlignedSelection(TqzImageVcl& img, int index, const TBitmap& source, const F& effect)
{
    return Fits(img, index, source) && img.SelRgn.nSeled &&
           (img.RefselRgn(index), Repaint<true>(img, index, source, MixedIn(effect)));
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
    return Fits(img, index, source) && img.SelRgn.nSeled && Repaint<true>(img, index, source, pixel);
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

// Runs an effect on copies of the selected box of both planes and mixes them back; false, with nothing
// changed, when the effect answers false or the box is empty.
bool OnSelectedBox(TqzImageVcl& img, int index,
                   const std::function<bool(TBitmap& colors, TBitmap& alpha)>& effect);

// After a failure: the layer becomes what its sources hold. Answers false.
bool Restore(TqzImageVcl& img, int index, const TBitmap& colors, const TBitmap* alpha = nullptr);
