/*
 * Shifts colours in hue, saturation and lightness, replaces one colour by another, and builds
 * selections from colours. TBand and TNear decide which pixels take part, the first by hue and the
 * second by channel distance, and both serve for changing pixels as well as for selecting them. A
 * shift passes through ShiftRow, for layers and free bitmaps alike, which converts a stretch to
 * HSL, weighs it by the band and converts it back.
 */
#include "adjust/adjust.h"
#include "adjust/frame.h"
#include "model/selection.h"
#include "raster/hsl.h"
#include "raster/hsl_run.h"

namespace
{
// A part of the hue circle around the hue of a colour: its core and a transition on both sides.
struct TBand
{
    double centre = 0, half = 360, transition = 0; // all hues

    TBand() = default;
    // `core` is the whole width of the core, while `transition` is added on each side. With 60 and
    // 30, hues up to 30 degrees away have share 1, at 45 degrees 0.5, at 60 degrees 0, and beyond
    // that -1.
    TBand(TColor color, double core, double transition)
        : half(core / 2), transition(std::max(transition, 0.0))
    {
        double S, L;
        RGBToHSL(RedOf(color), GreenOf(color), BlueOf(color), centre, S, L);
    }

    // 1 in the core, falling to 0 across the transition, -1 outside.
    template <class T> void GetShare(const T& hue, T& share) const
    {
        // The distance is the shorter way round the circle: from 350 to a centre of 10 it is 20,
        // not 340. T is a double or a TFour, for which the conditions choose lane by lane.
        const T way = hue > centre ? hue - centre : centre - hue,
                distance = way < 360 - way ? way : 360 - way;
        // This is computed for hues outside the transition too, so the divisor must not be 0 even
        // when there is no transition.
        const T falling = 1 - (distance - half) / (transition > 0 ? transition : 1);
        share = distance <= half ? 1.0 : distance <= half + transition ? falling : -1.0;
    }
};

struct TShift
{
    int H, S, L;
    // The default band has a half width of 360, which no distance on the circle exceeds, so a
    // shift without a band moves every hue fully.
    TBand band = {};
};

// ---- Colours moved by their share of a shift

KV_FAST void GetShares(const TBand& band, const TFour* hues, TFour* shares)
{
    for (int i = 0; i < THslRun::Fours; ++i)
        band.GetShare(hues[i], shares[i]);
}

// Pixels outside the band keep what the target holds.
void ShiftRow(const TShift& shift, const TPixel* from, TPixel* to, int count)
{
    THslRun run;
    TFour shares[THslRun::Fours];
    TPixel made[THslRun::Length];
    for (int start = 0; start < count; start += THslRun::Length) {
        const int length = std::min(THslRun::Length, count - start);
        ToHSL(from + start, length, run);
        GetShares(shift.band, run.h, shares);
        ShiftHSL(run, shares, shift.H, shift.S, shift.L);
        ToRGB(run, length, made);
        // A share of -1 marks a pixel outside the band, whose converted value is dropped. Shares
        // lie four to a group, so pixel 6 is lane 2 of group 1.
        for (int i = 0; i < length; ++i)
            if (shares[i / 4][i % 4] >= 0)
                to[start + i] = made[i];
    }
}

bool Shift(TqzImageVcl& img, int index, const TBitmap& source, const TShift& shift, TReach reach)
{
    return On(reach, img, index, source, [&](const TRun& run) {
        // ShiftRow leaves gaps where a pixel is outside the band, so the run must first be filled
        // with the layer's old pixels. Under a selection those are then mixed with themselves and
        // stay.
        std::copy_n(run.old, run.count, run.made);
        ShiftRow(shift, run.From(), run.made, run.count);
    });
}

// From one bitmap into another that belongs to no layer.
bool Shift(const TBitmap& from, TBitmap& to, const TShift& shift)
{
    // The target may be larger than the source; its extra rows and columns are not touched.
    if (from.Bits() != 24 || to.Bits() != 24 || to.Width() < from.Width() || to.Height() < from.Height())
        return false;
    for (int y = 0; y < from.Height(); ++y)
        ShiftRow(shift, from.Pixels(y), to.Pixels(y), from.Width());
    return true;
}

// A pixel takes part when each channel is near that of the colour.
struct TNear
{
    TPixel color;
    // The greatest difference allowed in each channel, inclusive; 0 demands an exact match.
    int r, g, b;

    bool operator()(TPixel p) const
    {
        return std::abs(p.r - color.r) <= r && std::abs(p.g - color.g) <= g && std::abs(p.b - color.b) <= b;
    }
};

auto Replaced(const TNear& near, TPixel color)
{
    return [=](TPixel p) {
        if (!near(p))
            return p;
        // The pixel keeps its offset from the colour sought, so shading survives. If red 100 is
        // replaced by 200, a pixel with 110 becomes 210; replaced by 250 it would be 260 and is
        // clamped to 255.
        return TPixel{Clamp255(p.b - near.color.b + color.b), Clamp255(p.g - near.color.g + color.g),
                      Clamp255(p.r - near.color.r + color.r)};
    };
}

// Replaces the selection. value(pixel) tells how far a pixel of the layer is selected.
template <class F> bool Select(TqzImageVcl& img, int index, F value)
{
    if (!Fits(img, index, PixelsOf(img, index)))
        return false;
    return Attempt([&] {
        const TqzLayer& layer = img.Layers[index];
        // The mask is completed in a local first, so a failure while it is built leaves the former
        // selection in place.
        TkvBitmapEx mask = TBitmap::Raw(layer.Width(), layer.Height(), 8);
        RunBands(mask.Height(), img.Threads(), [&](int first, int last) {
            for (int y = first; y < last; ++y)
                for (int x = 0; x < mask.Width(); ++x)
                    mask.Row(y)[x] = value(layer.Data.Pixel(x, y));
        });
        TSelRgn& sel = img.SelRgn;
        sel.nType = skMask;
        sel.nRgn = std::move(mask);
        sel.Lx = layer.lx;
        sel.Ly = layer.ly;
        sel.nSeled = true;
        sel.nPts.clear();
        // Comes after the new mask and its position are set and the old points are cleared.
        img.RefRgnPts();
        return true;
    });
}
}

bool SetLayerHSL(TqzImageVcl& img, int index, int Hv, int Sv, int Lv, const TBitmap& srcbmp)
{
    return Shift(img, index, srcbmp, {Hv, Sv, Lv}, WholeLayer);
}

bool SetLayerHSLWithSelrgn(TqzImageVcl& img, int index, int Hv, int Sv, int Lv, const TBitmap& srcbmp)
{
    return Shift(img, index, srcbmp, {Hv, Sv, Lv}, Selection);
}

bool SetImageHSL(int Hv, int Sv, int Lv, const TBitmap& Srcbmp, TBitmap& DstBmp)
{
    return Shift(Srcbmp, DstBmp, {Hv, Sv, Lv});
}

bool SetLayerHSLEx(TqzImageVcl& img, int index, int Hv, int Sv, int Lv, const TBitmap& srcbmp, TColor SelCorV,
                   double fw, double gd)
{
    return Shift(img, index, srcbmp, {Hv, Sv, Lv, {SelCorV, fw, gd}}, WholeLayer);
}

// Unlike SetLayerHSLWithSelrgn, this cuts the selection to the layer for good.
bool SetLayerHSLExWithSelRgn(TqzImageVcl& img, int index, int Hv, int Sv, int Lv, const TBitmap& srcbmp,
                             TColor SelCorV, double fw, double gd)
{
    return Shift(img, index, srcbmp, {Hv, Sv, Lv, {SelCorV, fw, gd}}, AlignedSelection);
}

// Pixels outside the band are not copied from srcbmp; dstbmp keeps its own there, so it should
// already hold the picture.
bool SetImageHSLEx(int Hv, int Sv, int Lv, const TBitmap& srcbmp, TBitmap& dstbmp, TColor SelCorV, double fw,
                   double gd)
{
    return Shift(srcbmp, dstbmp, {Hv, Sv, Lv, {SelCorV, fw, gd}});
}

bool FindColorUseHSL(TqzImageVcl& img, int index, TColor SelCorV, double fw, double gd)
{
    return Select(img, index, [band = TBand(SelCorV, fw, gd)](TPixel p) {
        double h, s, l, share;
        RGBToHSL(p.r, p.g, p.b, h, s, l);
        band.GetShare(h, share);
        // The -1 outside the band is raised to 0 before scaling, and a share of 0.2 in the
        // transition gives a mask value of 51.
        return uint8_t(Round(std::max(share, 0.0) * 255));
    });
}

bool ReplaceLayerColor(TqzImageVcl& img, int index, TColor SrcCor, TColor DstCor, uint8_t RValue,
                       uint8_t GValue, uint8_t BValue)
{
    return OnLayer(img, index, Replaced({PixelOf(SrcCor), RValue, GValue, BValue}, PixelOf(DstCor)));
}

bool ReplaceLayerColorWithSelRgn(TqzImageVcl& img, int index, TColor SrcCor, TColor DstCor, uint8_t RValue,
                                 uint8_t GValue, uint8_t BValue)
{
    return OnSelection(img, index, Replaced({PixelOf(SrcCor), RValue, GValue, BValue}, PixelOf(DstCor)));
}

bool FindLayerColor(TqzImageVcl& img, int index, TColor Cor, uint8_t RValue, uint8_t GValue, uint8_t BValue)
{
    return Select(img, index, [near = TNear{PixelOf(Cor), RValue, GValue, BValue}](TPixel p) {
        // Selects fully or not at all; there is no soft edge as with a hue band.
        return uint8_t(near(p) ? 255 : 0);
    });
}
