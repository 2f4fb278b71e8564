/*
 * Shifts hue, saturation and lightness, exchanges one colour for another, and selects pixels by
 * colour. Shifted(), ShiftedInBand() and Replaced() copy their settings into a lambda, which
 * OnLayer(), OnSelection(), OnAlignedSelection() or OnBitmap() then applies to pixels. For
 * searches, Select() asks a function for a value from 0 to 255 per pixel of the layer and makes a
 * mask selection of them. TBand tells how strongly a hue takes part and TNear whether an RGB
 * colour does; changing and finding share them.
 */
#include "adjust/adjust.h"
#include "adjust/frame.h"
#include "model/selection.h"
#include "raster/hsl.h"

namespace
{
struct TShift
{
    double H, S, L;

    // The colour moved by a share of the shift. A hue that is out of range after one turn becomes black.
    TPixel operator()(double h, double s, double l, double share) const
    {
        h += H * share;
        // One correction is enough for shifts within one turn: 350 + 30 gives 380 and then 20, 10
        // - 30 gives -20 and then 340.
        if (h < 0)
            h += 360;
        if (h > 360)
            h -= 360;
        // 360 is the same hue as 0. It comes from a sum of exactly 360, or from a tiny negative
        // hue that rounds to 360 in the addition above.
        if (h == 360)
            h = 0;
        int R, G, B;
        HSLToRGB(h, std::clamp(s + S * share, 0.0, 100.0), std::clamp(l + L * share, 0.0, 100.0), R, G, B);
        return {uint8_t(B), uint8_t(G), uint8_t(R)};
    }
};

auto Shifted(int H, int S, int L)
{
    return [shift = TShift(H, S, L)](TPixel p) {
        double h, s, l;
        RGBToHSL(p.r, p.g, p.b, h, s, l);
        return shift(h, s, l, 1);
    };
}

// A part of the hue circle around the hue of a colour: its core and a transition on both sides.
struct TBand
{
    double centre, half, transition;

    TBand(TColor color, double core, double transition) : half(core / 2), transition(transition)
    {
        double S, L;
        RGBToHSL(RedOf(color), GreenOf(color), BlueOf(color), centre, S, L);
    }

    // 1 in the core, falling to 0 across the transition, negative outside.
    double Share(double hue) const
    {
        // The shorter way round the circle: from centre 350 to hue 10, way is 340 but distance is
        // 20.
        const double way = std::fabs(hue - centre), distance = std::min(way, 360 - way);
        if (distance <= half)
            return 1;
        // With core 30 and transition 20, a hue 25 away lies 10 into the transition and gets 1 -
        // 10 / 20 = 0.5. A transition of 0 is tested first, so it is never divided by.
        return transition > 0 && distance <= half + transition ? 1 - (distance - half) / transition : -1;
    }
};

auto ShiftedInBand(int H, int S, int L, const TBand& band)
{
    return [shift = TShift(H, S, L), band](const TSpot& spot) {
        double h, s, l;
        RGBToHSL(spot.from.r, spot.from.g, spot.from.b, h, s, l);
        const double share = band.Share(h);
        // Outside the band the result is spot.old, not spot.from. A share of exactly 0 still takes
        // the colour through HSL and back.
        return share < 0 ? spot.old : shift(h, s, l, share);
    };
}

// An effect from one bitmap into another that belongs to no layer.
template <class F> bool OnBitmap(const TBitmap& from, TBitmap& to, const F& effect)
{
    // The target may be larger than the source; its surplus rows and columns are not written.
    if (from.Bits() != 24 || to.Bits() != 24 || to.Width() < from.Width() || to.Height() < from.Height())
        return false;
    for (int y = 0; y < from.Height(); ++y)
        for (int x = 0; x < from.Width(); ++x)
            to.Pixels(y)[x] = Answer(effect, TSpot{from, x, y, from.Pixel(x, y), to.Pixel(x, y), 255});
    return true;
}

// A pixel takes part when each channel is near that of the colour.
struct TNear
{
    TPixel color;
    int r, g, b;

    bool operator()(TPixel p) const
    {
        // A limit of 0 demands the exact value; with color.r 100 and r 10, red from 90 to 110
        // counts.
        return std::abs(p.r - color.r) <= r && std::abs(p.g - color.g) <= g && std::abs(p.b - color.b) <= b;
    }
};

auto Replaced(const TNear& near, TPixel color)
{
    return [=](TPixel p) {
        if (!near(p))
            return p;
        // The difference from the searched colour is carried over, which keeps the shading: red
        // 105 near 100 becomes 205 when the new red is 200, and 258, clamped to 255, when it is
        // 253.
        return TPixel{Clamp255(p.b - near.color.b + color.b), Clamp255(p.g - near.color.g + color.g),
                      Clamp255(p.r - near.color.r + color.r)};
    };
}

// The layer's pixels become a new selection in place of the old one.
template <class F> bool Select(TqzImageVcl& img, int index, F value)
{
    if (!Fits(img, index, PixelsOf(img, index)))
        return false;
    return Attempt([&] {
        const TqzLayer& layer = img.Layers[index];
        TkvBitmapEx mask = TBitmap::Raw(layer.Width(), layer.Height(), 8);
        RunBands(mask.Height(), img.Threads(), [&](int first, int last) {
            for (int y = first; y < last; ++y)
                for (int x = 0; x < mask.Width(); ++x)
                    mask.Row(y)[x] = value(layer.Data.Pixel(x, y));
        });
        // The selection is touched only now that the mask is complete, so a failure while building
        // it leaves the old one in place.
        TSelRgn& sel = img.SelRgn;
        sel.nType = skMask;
        sel.nRgn = std::move(mask);
        // The mask has the size of the layer, so it takes over the layer's position too.
        sel.Lx = layer.lx;
        sel.Ly = layer.ly;
        sel.nSeled = true;
        sel.nPts.clear();
        img.RefRgnPts();
        return true;
    });
}
}

bool SetLayerHSL(TqzImageVcl& img, int index, int Hv, int Sv, int Lv, const TBitmap& srcbmp)
{
    return OnLayer(img, index, srcbmp, Shifted(Hv, Sv, Lv));
}

bool SetLayerHSLWithSelrgn(TqzImageVcl& img, int index, int Hv, int Sv, int Lv, const TBitmap& srcbmp)
{
    return OnSelection(img, index, srcbmp, Shifted(Hv, Sv, Lv));
}

bool SetImageHSL(int Hv, int Sv, int Lv, const TBitmap& Srcbmp, TBitmap& DstBmp)
{
    return OnBitmap(Srcbmp, DstBmp, Shifted(Hv, Sv, Lv));
}

bool SetLayerHSLEx(TqzImageVcl& img, int index, int Hv, int Sv, int Lv, const TBitmap& srcbmp, TColor SelCorV,
                   double fw, double gd)
{
    return OnLayer(img, index, srcbmp, ShiftedInBand(Hv, Sv, Lv, {SelCorV, fw, gd}));
}

bool SetLayerHSLExWithSelRgn(TqzImageVcl& img, int index, int Hv, int Sv, int Lv, const TBitmap& srcbmp,
                             TColor SelCorV, double fw, double gd)
{
    return OnAlignedSelection(img, index, srcbmp, ShiftedInBand(Hv, Sv, Lv, {SelCorV, fw, gd}));
}

bool SetImageHSLEx(int Hv, int Sv, int Lv, const TBitmap& srcbmp, TBitmap& dstbmp, TColor SelCorV, double fw,
                   double gd)
{
    return OnBitmap(srcbmp, dstbmp, ShiftedInBand(Hv, Sv, Lv, {SelCorV, fw, gd}));
}

bool FindColorUseHSL(TqzImageVcl& img, int index, TColor SelCorV, double fw, double gd)
{
    return Select(img, index, [band = TBand(SelCorV, fw, gd)](TPixel p) {
        double h, s, l;
        RGBToHSL(p.r, p.g, p.b, h, s, l);
        // The -1 for hues outside the band must become 0 before it is stored in a uint8_t. A share
        // of 0.2 gives 51.
        return uint8_t(Round(std::max(band.Share(h), 0.0) * 255));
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
        return uint8_t(near(p) ? 255 : 0);
    });
}
