#pragma once
// The planes that a tool paints on, and loops over their selected pixels.

#include "model/blend.h"
#include "model/selection.h"
#include "platform/numbers.h"

namespace kvimage
{
struct TPaintPlanes
{
    TBitmap& Pixels;              // 24 bits
    TBitmap* Alpha = nullptr;     // grows under the paint; a mask and the composite have none
    const TSelRgn* Sel = nullptr; // weights the paint; null without a selection
    TPoint Place = {};            // of the planes in the picture
    int Threads = 1;

    TPoint FromPicture(TPoint point) const { return {point.x - Place.x, point.y - Place.y}; }
};

// Calls row(y, left, right, selected) for the part of an area that takes paint. `selected` points to the
// selection at `left`; it is null without a selection.
template <class F> void EachRow(const TPaintPlanes& planes, TRect area, F row)
{
    area = Intersection(area, planes.Pixels.Box());
    const TSelRgn* const sel = planes.Sel;
    const TPoint place = planes.Place;
    if (sel)
        area = Intersection(area, MaskFrame(*sel).Moved(-place.x, -place.y));
    RunBands(area.Height(), planes.Threads, [&](int first, int last) {
        for (int y = area.top + first; y < area.top + last; ++y)
            row(y, area.left, area.right,
                sel ? sel->nRgn.Row(y + place.y - sel->Ly) + (area.left + place.x - sel->Lx) : nullptr);
    });
}

// Calls pixel(x, y, selected) for each pixel of the area that takes paint; `selected` is 1 to 255.
template <class F> void EachPixel(const TPaintPlanes& planes, const TRect& area, F pixel)
{
    EachRow(planes, area, [&](int y, int left, int right, const uint8_t* selected) {
        for (int x = left; x < right; ++x)
            if (const int value = selected ? selected[x - left] : 255)
                pixel(x, y, value);
    });
}

inline TPixel Mixed(TPixel old, TPixel paint, double share)
{
    const auto channel = [=](int a, int b) { return uint8_t(Round(a * (1 - share) + b * share)); };
    return {channel(old.b, paint.b), channel(old.g, paint.g), channel(old.r, paint.r)};
}

// Copies a pixel onto another, with its alpha. Of both colours only what is seen counts.
inline void MixCopy(TPixel& pixel, uint8_t& alpha, TPixel source, uint8_t visible, double share)
{
    const double paint = visible * share;
    if (paint != 0) // equal alphas leave the share as it is, to the last bit
        pixel = Mixed(pixel, source, visible == alpha ? share : paint / (alpha * (1 - share) + paint));
    alpha = uint8_t(Round(alpha * (1 - share) + visible * share));
}

// Lets draw(pixels, alpha) change the planes. Under a selection it gets copies, which are mixed back:
// share(selected, alpha) is the weight of the new colour, the selection alone that of the new alpha.
template <class FDraw, class FShare> void DrawThrough(const TPaintPlanes& planes, FDraw draw, FShare share)
{
    if (!planes.Sel) {
        draw(planes.Pixels, planes.Alpha);
        return;
    }
    TBitmap pixels = planes.Pixels, alpha = planes.Alpha ? *planes.Alpha : TBitmap();
    draw(pixels, planes.Alpha ? &alpha : nullptr);
    EachPixel(planes, pixels.Box(), [&](int x, int y, int selected) {
        TPixel& pixel = planes.Pixels.Pixels(y)[x];
        uint8_t* const old = planes.Alpha ? planes.Alpha->Row(y) + x : nullptr;
        pixel = Mixed(pixel, pixels.Pixel(x, y), share(selected, old ? *old : 255));
        if (old)
            *old = uint8_t(Round(*old * (1 - selected / 255.0) + alpha.Row(y)[x] * selected / 255.0));
    });
}
}
