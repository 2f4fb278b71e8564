#include "layerstyle/effects.h"
#include "layerstyle/layer_style.h"
#include "model/blend.h"
#include "model/channels.h"
#include "model/compose.h"
#include "model/selection.h"
#include "platform/threads.h"
#include "raster/planes.h"

#include <QScopedValueRollback>

#include <span>

namespace
{
// Weights `value` with a pixel of the mask. Multiplying before dividing matters: it decides exact halves.
double Shown(double value, TPixel mask)
{
    return value * (mask.r + mask.g + mask.b) / 765;
}

// A colour with alpha on an opaque one.
TPixel Laid(TPixel32 color, TPixel back)
{
    return color.a == 255 ? WithoutAlpha(color) : Toward(back, WithoutAlpha(color), float(color.a / 255.0));
}

// What a pixel without a mask does to the one below it.
struct TCover
{
    float share;   // of its colour
    float plain;   // of its colour as it is
    uint8_t alpha; // the result's
};

// Where nothing lies below, the colour is taken whole and only the alpha carries its coverage. A ground that
// has a colour is there to blend with, but the alpha does not count it. Real is the precision of the shares.
template <class Real> TCover CoverOf(int a, int below, double opacity, uint8_t mode, bool colored)
{
    const int under = colored ? 255 : below;
    const double t = a / 255.0 * opacity;
    const double own = a * opacity;
    Real lack = 1 - under / 255.0;
    lack = own + under == 0 ? 0 : double(lack) * own / (own + under);
    const double plain = mode == bmNormal ? 0 : PlainShare(t, under);
    return {float(plain > 0 ? t : Real(t + (1 - t) * lack)), float(plain), Toward(below, 255, t)};
}

// For every pair of alphas, entry 256 x upper + lower.
template <class Real> std::vector<TCover> Covers(double opacity, uint8_t mode, bool colored)
{
    std::vector<TCover> covers(256 * 256);
    for (int i = 0; i < 256 * 256; ++i)
        covers[i] = CoverOf<Real>(i >> 8, i & 255, opacity, mode, colored);
    return covers;
}

KV_FAST void TakeColors(TPixel* __restrict colors, const TPixel32* pixels, int count)
{
    for (int x = 0; x < count; ++x)
        colors[x] = WithoutAlpha(pixels[x]);
}

KV_FAST void PutColors(TPixel32* __restrict pixels, const TPixel* colors, const uint8_t* alpha, int count)
{
    for (int x = 0; x < count; ++x)
        pixels[x] = WithAlpha(colors[x], alpha[x]);
}

template <class Real>
void CoverRow(TPixel32* target, const TPixel* source, const uint8_t* alpha, int width, const TCover* covers,
              const TqzLayer& layer, bool colored)
{
    constexpr int RunLength = 512;
    TPixel colors[RunLength];
    float shares[RunLength], plain[RunLength];
    uint8_t raised[RunLength];
    for (int start = 0; start < width; start += RunLength) {
        const int count = std::min(width - start, RunLength);
        for (int x = 0; x < count; ++x) {
            const uint8_t a = alpha[start + x], below = target[start + x].a;
            TCover cover = covers[256 * a + below];
            if (layer.AC == bmLinearOverlay && below < 255) { // covers as normal mode does, but less
                const double opacity = layer.Transparency * OverlayStrength(source[start + x]);
                const TCover normal = CoverOf<Real>(a, below, opacity, bmNormal, colored);
                cover = {colored ? cover.share : 0, colored ? 0 : normal.share, normal.alpha};
            }
            shares[x] = cover.share;
            plain[x] = cover.plain;
            raised[x] = cover.alpha;
        }
        TakeColors(colors, target + start, count);
        AcPixels(source + start, colors, shares, count, layer.AC);
        if (layer.AC != bmNormal && !colored)
            AcPixels(source + start, colors, plain, count, bmNormal);
        PutColors(target + start, colors, raised, count);
    }
}

template <class Real>
void CoverMaskedRow(TPixel32* target, const TPixel* source, const uint8_t* alpha, const TPixel* mask,
                    int width, const TqzLayer& layer, bool colored)
{
    for (int x = 0; x < width; ++x) {
        if (alpha[x] == 0 && layer.AC != bmDissolve) // dissolve needs a random number for every pixel
            continue;
        TPixel color = WithoutAlpha(target[x]);
        const uint8_t below = colored ? 255 : target[x].a;
        uint8_t mode = layer.AC;
        double t = alpha[x] / 255.0 * layer.Transparency;
        const double covering = Covering(source[x], below, mode, t);
        const double plain = mode == bmNormal ? 0 : PlainShare(Shown(t, mask[x]), below);
        AcPixelWithMask(source[x], color, float(t), mode, mask[x], plain > 0 ? 255 : below);
        color = Toward(color, source[x], plain);
        target[x] = WithAlpha(color, Toward(target[x].a, 255, Real(Shown(covering, mask[x]))));
    }
}

// Puts the pixels of a layer onto a picture with alpha.
template <class Real> void DrawOver(const TqzImageVcl& img, int index, TBitmap& bmp, const TRect& clip)
{
    const TqzLayer& layer = img.Layers[index];
    const TRect area = Intersection(clip, layer.Data.Box().Moved(layer.lx, layer.ly));
    if (area.Empty())
        return;
    const int left = area.left - layer.lx, width = area.Width();
    const bool colored = img.BackType != 0;
    const auto covers =
        layer.UseMark ? std::vector<TCover>() : Covers<Real>(layer.Transparency, layer.AC, colored);
    std::vector<TPixel> masked;
    for (int y = area.top; y < area.bottom; ++y) {
        const int sy = y - layer.ly;
        const TPixel* const source = layer.Data.Pixels(sy) + left;
        const uint8_t* const alpha = layer.mark8.Row(sy) + left;
        TPixel32* const target = bmp.Pixels32(y) + area.left;
        SeedDissolve(index, area.left, y);
        if (layer.UseMark)
            CoverMaskedRow<Real>(target, source, alpha, MaskRow(layer, left, sy, width, masked), width, layer,
                                 colored);
        else
            CoverRow<Real>(target, source, alpha, width, covers.data(), layer, colored);
    }
}

// The box of a layer with all that its effects draw beside it.
TRect EffectBox(const TqzLayer& layer)
{
    TRect box = layer.Data.Box().Moved(layer.lx, layer.ly);
    const auto add = [&](bool on, const TBitmap& bitmap, int x, int y) {
        if (on)
            box = United(box, bitmap.Box().Moved(layer.lx + x, layer.ly + y));
    };
    add(layer.nProjection, layer.nProjectionBmp, layer.nProjectionset.nLx, layer.nProjectionset.nLy);
    add(layer.nInnerProjection, layer.nInnerProjectionBmp, layer.nInnerProjectionSet.nLx,
        layer.nInnerProjectionSet.nLy);
    add(layer.nInnerLight, layer.nInnerLightBmp, layer.nInnerLightSet.nLx, layer.nInnerLightSet.nLy);
    add(layer.nOutLight, layer.nOutLightBmp, layer.nOutLightSet.nLx, layer.nOutLightSet.nLy);
    add(layer.nInnerBevel, layer.nInnerBevelBmp, layer.nInnerBevelSet.nLx, layer.nInnerBevelSet.nLy);
    add(layer.nInnerBevel, layer.nInnerBevelBmp, layer.nInnerBevelSet.nLx1, layer.nInnerBevelSet.nLy1);
    add(layer.nDrawFrame, layer.nDrawFrameBmp, layer.nDrawFrameSet.nLx, layer.nDrawFrameSet.nLy);
    return box;
}

// Moves a layer for as long as it lives.
class TMoved
{
public:
    TMoved(TqzLayer& layer, int dx, int dy) : layer(layer), lx(layer.lx), ly(layer.ly)
    {
        layer.lx += dx;
        layer.ly += dy;
    }
    ~TMoved()
    {
        layer.lx = lx;
        layer.ly = ly;
    }
    TMoved(const TMoved&) = delete;

private:
    TqzLayer& layer;
    int lx, ly;
};

// A picture was drawn on a ground of this colour. This takes the ground away: laid on it again, the pixels
// look as they did. The alpha rises where its share of a colour is too small for that. A layer is laid on it
// with Mix, whose rounding must be undone too, or it would add up when many layers are merged.
void TakeFromGround(TBitmap& bmp, TColor ground, int top, int bottom, bool layer)
{
    const TPixel back = PixelOf(ground);
    for (int y = top; y < bottom; ++y)
        for (TPixel32& pixel : std::span(bmp.Pixels32(y), bmp.Width())) {
            if (pixel.a == 255 || (pixel.a == 0 && WithoutAlpha(pixel) == back))
                continue;
            int alpha = pixel.a;
            // From the ground to the pixel's own colour, times alpha.
            const auto way = [&](int shown, int from) {
                return layer ? 255 * (shown - Mul(from, 255 - alpha)) - from * alpha : 255 * (shown - from);
            };
            const auto need = [&](int shown, int from) {
                const int far = way(shown, from), room = far > 0 ? 255 - from : from;
                if (alpha * room < std::abs(far))
                    alpha = std::min((std::abs(far) + room - 1) / room, 255);
            };
            need(pixel.b, back.b);
            need(pixel.g, back.g);
            need(pixel.r, back.r);
            const auto color = [&](int shown, int from) {
                return Clamp255(from + Round(double(way(shown, from)) / alpha));
            };
            pixel = {color(pixel.b, back.b), color(pixel.g, back.g), color(pixel.r, back.r), uint8_t(alpha)};
        }
}

void Adjust(const TqzLayer& layer, TBitmap& bmp, const TRect& clip, TPoint place)
{
    AdjustBitmap(layer, layer.nType - lkInvert, layer.Transparency, bmp, clip,
                 layer.UseMark ? &layer.Mark : nullptr, place);
}

// Whether an adjustment layer shows on a ground of this colour.
bool Changes(const TqzLayer& adjustment, TColor ground)
{
    TBitmap pixel(1, 1);
    pixel.FillColor(ground);
    AdjustBitmap(adjustment, adjustment.nType - lkInvert, adjustment.Transparency, pixel, pixel.Box());
    return pixel.Pixel(0, 0) != PixelOf(ground);
}

// Merges two layers inside `box`.
TBitmap Merged(TqzImageVcl& img, int lower, int upper, const TRect& box)
{
    const bool colored = img.BackType != 0;
    TBitmap merged(box.Width(), box.Height(), 32);
    if (colored)
        merged.FillColor(img.backColor);
    const TMoved first(img.Layers[lower], -box.left, -box.top),
        second(img.Layers[upper], -box.left, -box.top);
    RunBands(merged.Height(), img.Threads(), [&](int top, int bottom) {
        const TRect clip{0, top, merged.Width(), bottom};
        for (const int i : {lower, upper}) {
            const TqzLayer& layer = img.Layers[i];
            if (!layer.nShow)
                continue;
            if (layer.IsAdjustment()) {
                if (colored || i == upper) // below the lower layer a clear ground has nothing to adjust
                    Adjust(layer, merged, clip, {box.left, box.top});
                continue;
            }
            DrawEffectsBelow(img, i, merged, clip);
            DrawOver<double>(img, i, merged, clip);
            DrawEffectsAbove(img, i, merged, clip);
        }
        if (colored)
            TakeFromGround(merged, img.backColor, top, bottom, true);
    });
    return merged;
}

void DropEffects(TqzLayer& layer)
{
    for (bool* const on : {&layer.nProjection, &layer.nInnerProjection, &layer.nOutLight, &layer.nInnerLight,
                           &layer.nInnerBevel, &layer.nDrawFrame, &layer.nColorAdd, &layer.nShadeAdd,
                           &layer.nDesignAdd, &layer.nShadeFrameAdd})
        *on = false;
    for (TBitmap* const bitmap : {&layer.nProjectionBmp, &layer.nInnerProjectionBmp, &layer.nOutLightBmp,
                                  &layer.nInnerLightBmp, &layer.nInnerBevelBmp, &layer.nDrawFrameBmp,
                                  &layer.nShadeAddBmp, &layer.nDesignBmp, &layer.nShadeFrameBmp})
        *bitmap = {};
}
}

bool TqzImageVcl::OutBitmap(TBitmap& Bmp, bool to24bit)
{
    return Attempt([&] {
        TBitmap flat = TBitmap::Raw(PicWidth, PicHeight, 32);
        const TPixel32 back = WithAlpha(PixelOf(backColor), to24bit ? 255 : 0);
        RunBands(PicHeight, Threads(), [&](int first, int last) {
            for (int y = first; y < last; ++y)
                std::fill_n(flat.Pixels32(y), PicWidth, back);
            DrawLayers(*this, flat, {0, first, PicWidth, last},
                       [&](int i, const TRect& clip) { DrawOver<float>(*this, i, flat, clip); });
            if (BackType != 0 && !to24bit)
                TakeFromGround(flat, backColor, first, last, false);
        });
        Bmp = std::move(flat);
        return true;
    });
}

bool BmpTo24bitEx(TBitmap& src, TColor bkcor)
{
    if (src.Bits() == 24)
        return false;
    return Attempt([&] {
        if (src.Bits() != 32) {
            src.SetBits(24);
            return true;
        }
        TBitmap opaque = TBitmap::Raw(src.Width(), src.Height());
        for (int y = 0; y < src.Height(); ++y)
            for (int x = 0; x < src.Width(); ++x)
                opaque.Pixels(y)[x] = Laid(src.Pixels32(y)[x], PixelOf(bkcor));
        src = std::move(opaque);
        return true;
    });
}

bool TqzImageVcl::OutLayerBitmapWithMask(int index, TColor, TBitmap& bmp)
{
    return Attempt([&] {
        const TqzLayer& layer = Layers[index];
        TBitmap alpha = layer.mark8;
        for (int y = 0; y < alpha.Height(); ++y)
            MaskAlpha(layer, 0, y, alpha.Width(), alpha.Row(y));
        bmp = Joined(layer.Data, alpha, Threads());
        return true;
    });
}

bool TqzImageVcl::ACLayers(int index1, int index2)
{
    if (index1 == index2 || std::min(index1, index2) < 0 || std::max(index1, index2) >= LayerCount)
        return false;
    return Attempt([&] {
        TqzLayer &lower = Layers[index1], &upper = Layers[index2];
        const bool adjusts = upper.IsAdjustment(), beside = adjusts && Changes(upper, backColor);
        if (adjusts && !upper.nShow) {
            CurrID = index1;
            return true;
        }
        // Layers blend with a ground that has a colour. With nothing between, they are merged as they look
        // there. An adjustment may change the ground beside the lower layer too.
        const bool colored = BackType != 0 && (lower.nShow || !adjusts || beside) &&
                             std::none_of(Layers, Layers + index1, [](const TqzLayer& l) { return l.nShow; });
        const QScopedValueRollback ground(BackType, colored ? BackType : uint8_t(0));
        // The adjustment applies to the effects of the lower layer too, so these must become pixels first. In
        // linear overlay the colours are the strength as well, so it must become alpha.
        const bool styled = lower.nShow && (HasEffects(lower) || lower.AC == bmLinearOverlay);
        if (adjusts && !styled && !colored) {
            RunBands(lower.Height(), Threads(), [&](int top, int bottom) {
                Adjust(upper, lower.Data, {0, top, lower.Width(), bottom}, {lower.lx, lower.ly});
            });
            CurrID = index1;
            return true;
        }
        const auto frame = [&](const TqzLayer& layer) {
            return colored && layer.IsAdjustment() ? CanvasFrame(*this) : EffectBox(layer);
        };
        const TRect box = adjusts && !(colored && beside) ? frame(lower) : United(frame(upper), frame(lower));
        TBitmap merged = Merged(*this, index1, index2, box);
        if (!SetLayerImage(index1, merged))
            return false;
        DropEffects(lower);
        lower.lx = box.left;
        lower.ly = box.top;
        lower.UseMark = false;
        lower.Mark = {};
        lower.nShow = true;
        lower.nType = lkRaster;
        lower.Transparency = 1;
        if (colored || lower.AC == bmLinearOverlay) // its strength has become alpha
            lower.AC = bmNormal;
        CurrID = index1;
        return true;
    });
}

bool TqzImageVcl::FillLayerWithBitmap(int index, const TBitmap& srcbmp)
{
    if (srcbmp.Empty() || srcbmp.Bits() < 24)
        return false;
    TBitmap& data = Layers[index].Data;
    for (int y = 0; y < data.Height(); ++y) {
        for (int x = 0; x < data.Width(); ++x) {
            const int sx = x % srcbmp.Width(), sy = y % srcbmp.Height();
            TPixel& pixel = data.Pixels(y)[x];
            pixel = srcbmp.Bits() == 32 ? Laid(srcbmp.Pixels32(sy)[sx], pixel) : srcbmp.Pixel(sx, sy);
        }
    }
    return true;
}
