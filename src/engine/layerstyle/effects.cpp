/*
 * Composites layer effects by describing each as one or two TPass values: a colour or picture,
 * perhaps a mask, a side of the layer's shape, a blend mode and an opacity. DrawEffect makes the
 * passes from the layer's settings, and TPainter clips each one and walks it row by row in short
 * runs. For a run, TRun first gets the alpha and mask, then the strengths, then any picture
 * colours, whose alpha scales those strengths, and draws last. The masks and pictures are only
 * read here, so they must have been built beforehand.
 */
#include "layerstyle/effects.h"

#include "model/blend.h"
#include "model/channels.h"
#include "model/compose.h"
#include "platform/numbers.h"

#include <cstring>
#include <span>

namespace
{
enum TSide
{
    sdInside,  // over the layer's pixels
    sdAround,  // beside them, and below them where they let it through
    sdShining, // around as well, strong where the mask is dark
};

// Lays one colour over the picture.
struct TPass
{
    TSide side;
    uint8_t mode, percent;
    TColor color = clBlack;
    const TBitmap* mask = nullptr; // without one the layer's alpha decides alone
    TPoint at = {};                // of mask and picture, from the layer's corner
    const uint8_t* curve = nullptr;
    const TBitmap* picture = nullptr; // gives the colours instead
    bool tiled = false;
};

template <class T> const uint8_t* CurveOf(const T& settings)
{
    return settings.nUseCurve ? settings.nRGBV : nullptr;
}

// The pass points at the mask and at the curve inside the settings instead of copying them, so it
// must not outlive the layer's data.
template <class T> TPass Through(const TBitmap& mask, const T& settings, TSide side)
{
    return {side,
            settings.nMode,
            settings.nTransparency,
            settings.nColor,
            &mask,
            {settings.nLx, settings.nLy},
            CurveOf(settings)};
}

TPass Stroke(const TqzLayer& layer, TSide side, bool gradient)
{
    TPass pass = Through(layer.nDrawFrameBmp, layer.nDrawFrameSet, side);
    // For an inside pass SetStrength applies the curve to the layer's alpha, so keeping it would
    // reshape the layer's own edge.
    if (side == sdInside)
        pass.curve = nullptr;
    // The gradient shares the stroke mask's place, since one `at` serves both mask and picture.
    if (gradient)
        pass.picture = &layer.nShadeFrameBmp;
    return pass;
}

// The place is a parameter because one bevel mask serves both highlight and shadow, at two
// different offsets.
TPass Highlight(const TqzLayer& layer, TSide side, int x, int y)
{
    const TBevelAndEmbossRcdEx2& s = layer.nInnerBevelSet;
    return {side, s.nHighMode, s.nHighTransparentcy, s.nHighColor, &layer.nInnerBevelBmp, {x, y}, CurveOf(s)};
}

TPass Shadow(const TqzLayer& layer, TSide side, int x, int y)
{
    const TBevelAndEmbossRcdEx2& s = layer.nInnerBevelSet;
    return {side, s.nDarkMode, s.nDarkTransparentcy, s.nDarkColor, &layer.nInnerBevelBmp, {x, y}, CurveOf(s)};
}

// With no mask the cover stays 255, so the effect fills the layer's shape as far as its alpha
// allows.
template <class T>
TPass Over(const T& settings, TColor color, const TBitmap* picture = nullptr, bool tiled = false)
{
    TPass pass{sdInside, settings.nMode, settings.nTransparency, color};
    pass.picture = picture;
    pass.tiled = tiled;
    return pass;
}

constexpr int Run = 512; // pixels that are worked on at a time

// Copies `count` bytes of a plane from (x, y) on. They are 0 outside the plane.
void Fetch(const TBitmap& plane, int x, int y, int count, uint8_t* bytes)
{
    std::fill_n(bytes, count, 0);
    // For x = -3, a count of 10 and a plane 5 wide, first is 3 and last is 8, so the 5 plane bytes
    // land in bytes 3 to 7. If the run misses the plane, last equals first and nothing is copied.
    const int first = Clamp(-x, 0, count), last = Clamp(plane.Width() - x, first, count);
    if (y >= 0 && y < plane.Height())
        std::copy_n(plane.Row(y) + x + first, last - first, bytes + first);
}

// `count` pixels of a row with all that a pass does to them.
struct TRun
{
    int count;
    uint8_t alpha[Run], cover[Run];
    double strength[Run];
    TPixel colors[Run];

    // Whether the pass changes none of these pixels. Most pixels of a shape hide what is drawn around it and
    // are too far from the edge for what is drawn along it.
    bool Idle(const TPass& pass) const
    {
        // Comparing the bytes with themselves shifted by one shows that all equal the first. A
        // single pixel compares zero bytes, which counts as equal. The count must be at least 1.
        const auto all = [&](const uint8_t* bytes, uint8_t value) {
            return bytes[0] == value && std::memcmp(bytes, bytes + 1, count - 1) == 0;
        };
        // This can be tested before the curve is applied: the curve changes the other factor of
        // the product, and a zero cover inside or a full alpha outside makes the strength 0
        // regardless.
        return pass.side == sdInside ? all(cover, 0) : all(alpha, 255);
    }

    void SetStrength(const TPass& pass, double opacity)
    {
        // The buffers are changed in place, and the 32-bit Draw later reads the changed cover. The
        // next run is not affected, because passes with a curve have a mask and both buffers are
        // fetched again.
        if (pass.curve)
            for (uint8_t& value : std::span(pass.side == sdInside ? alpha : cover, count))
                value = pass.curve[value];
        // With alpha 51, cover 255 and opacity 0.5, an inside pass gets 0.2 * 0.5 = 0.1 and one
        // around the layer gets 0.8 * 0.5 = 0.4. A shining pass gets 0 there, because it uses the
        // inverse of the cover.
        switch (pass.side) {
        case sdInside:
            for (int i = 0; i < count; ++i)
                strength[i] = cover[i] / 255.0 * opacity * alpha[i] / 255;
            break;
        case sdAround:
            for (int i = 0; i < count; ++i)
                strength[i] = (1 - alpha[i] / 255.0) * opacity * cover[i] / 255;
            break;
        case sdShining:
            for (int i = 0; i < count; ++i)
                strength[i] = (1 - alpha[i] / 255.0) * opacity * (1 - cover[i] / 255.0);
            break;
        }
    }

    void TakeColors(const TPass& pass, int x, int y)
    {
        const TBitmap& picture = *pass.picture;
        // The remainder matters only for tiles. For other pictures the painter has already cut the
        // area to the picture's box, and that also keeps an empty picture from causing a division
        // by zero.
        const int row = y % picture.Height();
        for (int i = 0; i < count; ++i) {
            const int column = (x + i) % picture.Width();
            if (picture.Bits() == 32) {
                const TPixel32 color = picture.Pixels32(row)[column];
                colors[i] = {color.b, color.g, color.r};
                // This multiplies what SetStrength has stored, so it has to run after it.
                strength[i] *= color.a / 255.0;
            } else {
                colors[i] = picture.Pixels(row)[column];
            }
        }
    }

    void Draw(const TPass& pass, TPixel* target)
    {
        if (pass.mode == bmNormal) {
            uint8_t weights[Run];
            // Normal mode goes through the routine for whole rows, which takes byte weights: a
            // strength of 0.4 becomes 102.
            for (int i = 0; i < count; ++i)
                weights[i] = static_cast<uint8_t>(Round(float(strength[i]) * 255.0));
            LoopAcPixel(weights, target, colors, count, 255, bmNormal);
        } else {
            for (int i = 0; i < count; ++i)
                AcPixel(colors[i], target[i], float(strength[i]), pass.mode);
        }
    }

    // Where nothing lies below, a colour is kept whole; only the alpha is low. A ground that has a colour is
    // there to blend with, but the alpha does not count it.
    void Draw(const TPass& pass, TPixel32* target, bool colored)
    {
        for (int i = 0; i < count; ++i) {
            TPixel color{target[i].b, target[i].g, target[i].r};
            const int below = colored ? 255 : target[i].a;
            uint8_t mode = pass.mode;
            double t = strength[i];
            const double covering = Covering(colors[i], below, mode, t);
            double share = t, plain = PlainShare(t, below);
            // Over a ground that is partly transparent, the mask's colour takes a larger share
            // than its strength. With below 51, own 51 and t 0.5, lack is 0.8 * 0.5 = 0.4 and
            // share is 0.5 + 0.5 * 0.4 = 0.7. Over an opaque ground lack is 0 and share stays t;
            // over an empty one it becomes 1.
            if (pass.side == sdAround && pass.mode == bmNormal) {
                const bool hidden = alpha[i] == 255 || (pass.curve && t == 0);
                const int own = hidden ? 0 : cover[i];
                // The test for 0 avoids 0 / 0 where the ground is empty as well.
                const float lack = own == 0 ? 0 : (1 - below / 255.0) * own / (below + own);
                share += (1 - t) * lack;
                plain = 0;
            }
            AcPixel(colors[i], color, float(share), mode);
            color = Toward(color, colors[i], plain);
            target[i] = {color.b, color.g, color.r, Toward(target[i].a, 255, covering)};
        }
    }
};

class TPainter
{
public:
    TPainter(const TqzImageVcl& img, int index, TBitmap& bmp, const TRect& clip)
        : layer(img.Layers[index]), index(index), colored(img.BackType != 0), bmp(bmp),
          clip(Intersection(clip, bmp.Box()))
    {
    }

    void operator()(const TPass& pass) const
    {
        // Areas are in layer coordinates. A pass inside ends at the layer, but one around it may
        // reach as far as its mask, which is wider than the layer.
        TRect area = pass.side == sdInside ? layer.Data.Box() : pass.mask->Box().Moved(pass.at.x, pass.at.y);
        if (pass.picture && (!pass.tiled || pass.picture->Empty()))
            area = Intersection(area, pass.picture->Box().Moved(pass.at.x, pass.at.y));
        // The clip was already cut to the bitmap, so the pixel pointers below stay inside it once
        // the layer's place is added back.
        area = Intersection(area, clip.Moved(-layer.lx, -layer.ly));
        // An effect at 50 percent on a layer with Transparency 0.5 gets 0.25, or 0.5 if
        // nNotStyleTm is set.
        const double opacity = pass.percent / 100.0 * (layer.nNotStyleTm ? 1 : layer.Transparency);
        TRun run;
        // Colours and cover are filled once for the whole pass. Only a picture or a mask
        // overwrites them, and then it does so for each run that needs them.
        std::fill_n(run.colors, Run, PixelOf(pass.color));
        std::fill_n(run.cover, Run, 255);
        for (int y = area.top; y < area.bottom; ++y) {
            for (int x = area.left; x < area.right; x += Run) {
                run.count = std::min(Run, area.right - x);
                Fetch(layer.mark8, x, y, run.count, run.alpha);
                MaskAlpha(layer, x, y, run.count, run.alpha);
                if (pass.mask)
                    Fetch(*pass.mask, x - pass.at.x, y - pass.at.y, run.count, run.cover);
                if (run.Idle(pass))
                    continue;
                run.SetStrength(pass, opacity);
                if (pass.picture)
                    run.TakeColors(pass, x - pass.at.x, y - pass.at.y);
                // Seeding per run from the layer and the position in the picture keeps skipped
                // idle runs from shifting the pattern of later ones.
                SeedDissolve(index, x + layer.lx, y + layer.ly);
                if (bmp.Bits() == 32)
                    run.Draw(pass, bmp.Pixels32(y + layer.ly) + x + layer.lx, colored);
                else
                    run.Draw(pass, bmp.Pixels(y + layer.ly) + x + layer.lx);
            }
        }
    }

private:
    const TqzLayer& layer;
    int index;
    bool colored; // the ground
    TBitmap& bmp;
    TRect clip;
};
}

void DrawEffect(TEffect effect, const TqzImageVcl& img, TBitmap& dstBmp, int Index, const TRect& rct)
{
    const TqzLayer& l = img.Layers[Index];
    const TBevelAndEmbossRcdEx2& bevel = l.nInnerBevelSet;
    const TPainter draw(img, Index, dstBmp, rct);
    switch (effect) {
    case efProjection:
        if (l.nProjection)
            draw(Through(l.nProjectionBmp, l.nProjectionset, sdAround));
        break;
    case efOutLight:
        if (l.nOutLight)
            draw(Through(l.nOutLightBmp, l.nOutLightSet, sdAround));
        break;
    case efDrawFrame:
        if (l.nDrawFrame)
            draw(Stroke(l, sdAround, false));
        break;
    case efShadeFrame:
        if (l.nDrawFrame)
            draw(Stroke(l, sdAround, true));
        break;
    case efOutBevel:
        if (l.nInnerBevel) {
            // The bevel mask is inverted, bright outside the shape, so the shining side turns it
            // back. Outside, the shadow takes the first offset and the highlight the second;
            // efInnerBevel swaps them.
            draw(Shadow(l, sdShining, bevel.nLx, bevel.nLy));
            draw(Highlight(l, sdShining, bevel.nLx1, bevel.nLy1));
        }
        break;
    case efColor:
        if (l.nColorAdd)
            draw(Over(l.nColorAddSet, l.nColorAddSet.nColor));
        break;
    case efShade:
        if (l.nShadeAdd)
            draw(Over(l.nShadeAddSet, clBlack, &l.nShadeAddBmp));
        break;
    case efDesign:
        if (l.nDesignAdd)
            draw(Over(l.nDesignAddSet, clBlack, &l.nDesignBmp, true));
        break;
    case efInnerProjection:
        if (l.nInnerProjection)
            draw(Through(l.nInnerProjectionBmp, l.nInnerProjectionSet, sdInside));
        break;
    case efInnerLight:
        if (l.nInnerLight)
            draw(Through(l.nInnerLightBmp, l.nInnerLightSet, sdInside));
        break;
    case efInnerFrame:
        if (l.nDrawFrame)
            draw(Stroke(l, sdInside, false));
        break;
    case efShadeInnerFrame:
        if (l.nDrawFrame)
            draw(Stroke(l, sdInside, true));
        break;
    case efInnerBevel:
        if (l.nInnerBevel) {
            draw(Highlight(l, sdInside, bevel.nLx, bevel.nLy));
            draw(Shadow(l, sdInside, bevel.nLx1, bevel.nLy1));
        }
        break;
    }
}

// Later effects cover earlier ones, so the order of calls is part of the look. Fill style 0 puts
// the stroke outside, 1 inside and 2 on both sides, which is why 2 is tested here and in
// DrawEffectsAbove. Either the gradient or the plain stroke is drawn, not both.
void DrawEffectsBelow(const TqzImageVcl& img, int index, TBitmap& bmp, const TRect& clip)
{
    const TqzLayer& layer = img.Layers[index];
    DrawEffect(efProjection, img, bmp, index, clip);
    DrawEffect(efOutLight, img, bmp, index, clip);
    if (layer.nDrawFrameSet.nFillStyle == 0 || layer.nDrawFrameSet.nFillStyle == 2)
        DrawEffect(layer.nShadeFrameAdd ? efShadeFrame : efDrawFrame, img, bmp, index, clip);
    if (layer.nInnerBevelSet.nStyle == 1)
        DrawEffect(efOutBevel, img, bmp, index, clip);
}

void DrawEffectsAbove(const TqzImageVcl& img, int index, TBitmap& bmp, const TRect& clip)
{
    const TqzLayer& layer = img.Layers[index];
    // The list is the stacking order, with the fills under the inner shadow and light. The inner
    // stroke and bevel follow on top.
    for (const TEffect effect : {efColor, efShade, efDesign, efInnerProjection, efInnerLight})
        DrawEffect(effect, img, bmp, index, clip);
    if (layer.nDrawFrameSet.nFillStyle == 1 || layer.nDrawFrameSet.nFillStyle == 2)
        DrawEffect(layer.nShadeFrameAdd ? efShadeInnerFrame : efInnerFrame, img, bmp, index, clip);
    if (layer.nInnerBevelSet.nStyle == 0)
        DrawEffect(efInnerBevel, img, bmp, index, clip);
}
