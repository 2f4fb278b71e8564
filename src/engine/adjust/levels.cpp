/*
 * Changes the tones of a layer or its selection and counts how often levels occur. Curves, levels
 * and colour balance turn their parameters into tables first, which OnLayer, OnSelection or On
 * then apply to the pixels, so layer and selection entry points share the same arithmetic. Colour
 * balance can add a second pass through HSL that brings back the old lightness. Counting only
 * reads pixels: its bands fill histograms of their own and add them up under a lock.
 */
#include "adjust/adjust.h"
#include "adjust/frame.h"
#include "raster/hsl_run.h"

#include <mutex>

namespace
{
// ---- Curves

bool Whole(TCurve curve)
{
    // MapOf indexes the curve by channel value, so 256 entries must be there. Callers test this
    // first, and && keeps MapOf away from a shorter curve.
    return curve.size() >= 256;
}

TChannelMap MapOf(TCurve curve)
{
    return Tabulated([&](int c) { return curve[c]; });
}

// ---- Levels

struct TLevels
{
    int black, middle, white, outblack, outwhite;

    // Clamping follows the interpolation, so output ends beyond 0 to 255 keep their slope and only
    // the results are cut off.
    double operator()(int v) const { return std::clamp(At(v), 0.0, 255.0); }

    // Two straight pieces meet halfway between the output ends. With black 0, middle 128, white
    // 255 and outputs 0 and 255, half is 127.5, so 64 gives 63.75 and 128 gives 127.5. An outblack
    // above outwhite makes half negative and inverts the levels.
    double At(int v) const
    {
        const double half = (outwhite - outblack) / 2.0;
        if (v <= black)
            return outblack;
        // Here v is above black, so v <= middle implies middle > black and the divisor is not
        // zero. The next piece is guarded likewise by middle < v < white.
        if (v <= middle)
            return outblack + half * (double(v - black) / (middle - black));
        if (v < white)
            return outwhite - half * (1 - double(v - middle) / (white - middle));
        return outwhite;
    }
};

// Answers whole values, TPixel, for a layer and exact ones, TExactPixel, for a selection.
template <class T>
auto Levels(const TLevels& red, const TLevels& green, const TLevels& blue, bool R, bool G, bool B)
{
    std::array<T, 256> maps;
    for (int v = 0; v < 256; ++v) {
        const TExactPixel value{blue(v), green(v), red(v)};
        if constexpr (std::is_same_v<T, TPixel>)
            maps[v] = Rounded(value);
        else
            maps[v] = value;
    }
    return [=](const TSpot& spot) {
        const auto [from, old] = std::pair(spot.from, spot.old);
        // A channel that is switched off keeps the old value of the layer, not that of the source.
        return T{B ? maps[from.b].b : old.b, G ? maps[from.g].g : old.g, R ? maps[from.r].r : old.r};
    };
}

// ---- Colour balance

// The share of the amount by which a level changes. Low grows with the level, Middle is largest at 127.
double Low(int v)
{
    return 1.075 - 1 / (v / 16.0 + 1);
}

double Middle(int v)
{
    const double away = (v - 127) / 127.0;
    return 0.667 * (1 - away * away);
}

enum TTones
{
    Shadows,
    Midtones,
    Highlights
};

TChannelMap BalanceMap(int style, int amount)
{
    return Tabulated([=](int v) {
        // Darkening shadows acts most on dark levels, brightening highlights most on bright ones.
        // For Shadows with -40, level 50 takes Low(205), about 1.003, and becomes 10. With +40 it
        // takes Middle(50), about 0.42, and becomes 67.
        const double transfer = style == Shadows && amount <= 0     ? Low(255 - v)
                                : style == Highlights && amount > 0 ? Low(v)
                                                                    : Middle(v);
        return Clamp255(v + Round(amount * transfer));
    });
}

// Gives a run the lightness of other pixels. The saturation becomes at least 1/255.
KV_FAST void KeepLightness(THslRun& run, const TPixel* other, int count)
{
    // Zeroed because a short last piece leaves lanes unfilled, yet the loop below computes all of
    // them.
    TFourInt light[THslRun::Fours]{};
    for (int i = 0; i < count; ++i) {
        const auto [b, g, r] = other[i];
        // Half the sum of the largest and smallest channel, times 100 so that the division by 255
        // below gives percent. Channels 200, 150 and 101 give 301 / 2 = 150, then 15000 / 255,
        // about 58.8.
        light[i / 4][i % 4] = (std::max(std::max(r, g), b) + std::min(std::min(r, g), b)) / 2 * 100;
    }
    for (int i = 0; i < THslRun::Fours; ++i) {
        const TFour level = run.s[i] / 100 * 255;
        run.s[i] = (level < 1 ? 1.0 : level) / 255 * 100;
        run.l[i] = __builtin_convertvector(light[i], TFour) / 255;
    }
}

bool Balance(TqzImageVcl& img, int index, int style, int rv, int gv, int bv, bool keepl, TReach reach)
{
    const auto balanced = Mapped(BalanceMap(style, rv), BalanceMap(style, gv), BalanceMap(style, bv));
    return style <= Highlights && On(reach, img, index, PixelsOf(img, index), [&](const TRun& pixels) {
               std::transform(pixels.old, pixels.old + pixels.count, pixels.made, balanced);
               THslRun run;
               for (int start = 0; keepl && start < pixels.count; start += THslRun::Length) {
                   const int length = std::min(THslRun::Length, pixels.count - start);
                   ToHSL(pixels.made + start, length, run);
                   KeepLightness(run, pixels.old + start, length);
                   ToRGB(run, length, pixels.made + start);
               }
           });
}
}

bool LayerCurveLight(TqzImageVcl& img, int index, const TBitmap& srcbmp, TCurve Value)
{
    return Whole(Value) && OnLayer(img, index, srcbmp, Mapped(MapOf(Value)));
}

bool LayerCurveLightWithSelRgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, TCurve Value)
{
    return Whole(Value) && OnSelection(img, index, srcbmp, Mapped(MapOf(Value)));
}

bool LayerCurveRGB(TqzImageVcl& img, int index, const TBitmap& srcbmp, TCurve Rv, TCurve Gv, TCurve Bv)
{
    return Whole(Rv) && Whole(Gv) && Whole(Bv) &&
           OnLayer(img, index, srcbmp, Mapped(MapOf(Rv), MapOf(Gv), MapOf(Bv)));
}

bool LayerCurveRGBWithSelrgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, TCurve Rv, TCurve Gv,
                             TCurve Bv)
{
    return Whole(Rv) && Whole(Gv) && Whole(Bv) &&
           OnSelection(img, index, srcbmp, Mapped(MapOf(Rv), MapOf(Gv), MapOf(Bv)));
}

bool SetLayerZFT(TqzImageVcl& img, int index, int Bv, int Hv, int Wv, int fBv, int fWv, bool R, bool G,
                 bool B, const TBitmap& srcbmp)
{
    const TLevels all{Bv, Hv, Wv, fBv, fWv};
    return OnLayer(img, index, srcbmp, Levels<TPixel>(all, all, all, R, G, B));
}

bool SetLayerZFTWithSelrgn(TqzImageVcl& img, int index, int Bv, int Hv, int Wv, int fBv, int fWv, bool R,
                           bool G, bool B, const TBitmap& srcbmp)
{
    const TLevels all{Bv, Hv, Wv, fBv, fWv};
    return OnSelection(img, index, srcbmp, Levels<TExactPixel>(all, all, all, R, G, B));
}

bool SetLayerZFT1(TqzImageVcl& img, int index, int rBv, int rHv, int rWv, int rfBv, int rfWv, int gBv,
                  int gHv, int gWv, int gfBv, int gfWv, int bBv, int bHv, int bWv, int bfBv, int bfWv, bool R,
                  bool G, bool B, const TBitmap& srcbmp)
{
    return OnLayer(img, index, srcbmp,
                   Levels<TPixel>({rBv, rHv, rWv, rfBv, rfWv}, {gBv, gHv, gWv, gfBv, gfWv},
                                  {bBv, bHv, bWv, bfBv, bfWv}, R, G, B));
}

bool SetLayerZFTWithSelrgn1(TqzImageVcl& img, int index, int rBv, int rHv, int rWv, int rfBv, int rfWv,
                            int gBv, int gHv, int gWv, int gfBv, int gfWv, int bBv, int bHv, int bWv,
                            int bfBv, int bfWv, bool R, bool G, bool B, const TBitmap& srcbmp)
{
    return OnSelection(img, index, srcbmp,
                       Levels<TExactPixel>({rBv, rHv, rWv, rfBv, rfWv}, {gBv, gHv, gWv, gfBv, gfWv},
                                           {bBv, bHv, bWv, bfBv, bfWv}, R, G, B));
}

void CountSeen(const TqzImageVcl& img, int index, const TBitmap& bmp, uint8_t id, bool selected,
               TZFTRcd& zftrcd)
{
    const TSelRgn& sel = img.SelRgn;
    const TqzLayer& layer = img.Layers[Clamp(index, 0, MaxLayers - 1)];
    // The alpha plane shares x and y with the bitmap, so it can only filter pixels when both have
    // the same size.
    const bool clears = !layer.IsAdjustment() && layer.mark8.SameSize(bmp);
    // Adding dx and dy leads from a place in the bitmap to one in the selection mask. With
    // layer.lx 30 and sel.Lx 50, dx is -20 and bitmap column 20 is mask column 0.
    const int dx = layer.lx - sel.Lx, dy = layer.ly - sel.Ly;
    // Cutting the area to the moved selection box keeps x + dx and y + dy inside the mask.
    const TRect area = selected ? Intersection(bmp.Box(), sel.nRgn.Box().Moved(-dx, -dy)) : bmp.Box();
    zftrcd.AllCnt = 0;
    std::fill_n(zftrcd.Cnt.begin(), 256, 0);
    std::mutex adding;
    RunBands(area.Height(), img.Threads(), [&](int first, int last) {
        std::array<int32_t, 256> counts{};
        for (int y = area.top + first; y < area.top + last; ++y) {
            const TPixel* const row = bmp.Pixels(y);
            const uint8_t* const mask = selected ? sel.nRgn.Row(y + dy) : nullptr;
            const uint8_t* const alpha = clears ? layer.mark8.Row(y) : nullptr;
            for (int x = area.left; x < area.right; ++x)
                if (const TPixel p = row[x]; (!mask || mask[x + dx] != 0) && (!alpha || alpha[x] != 0))
                    ++counts[id == 0 ? LumaOf(p) : id == 1 ? p.r : id == 2 ? p.g : p.b];
        }
        // Bands run side by side and share zftrcd, so each takes the lock once, after its rows are
        // counted.
        const std::lock_guard lock(adding);
        for (int level = 0; level < 256; ++level) {
            zftrcd.AllCnt += counts[level];
            // An id above 3 still adds to AllCnt but leaves Cnt at zero.
            zftrcd.Cnt[level] += id <= 3 ? counts[level] : 0;
        }
    });
}

bool GetBmpSelrgnZft(const TqzImageVcl& img, const TBitmap& bmp, uint8_t id, TZFTRcd& zftrcd)
{
    // CountSeen reads rows as 24-bit pixels. Other depths go to GetBmpZft, which is given neither
    // selection nor layer.
    if (bmp.Bits() != 24)
        return GetBmpZft(bmp, id, zftrcd);
    CountSeen(img, img.CurrID, bmp, id, img.SelRgn.nSeled, zftrcd);
    return true;
}

bool LayerSetColorBalance(TqzImageVcl& img, int index, uint8_t nStyle, int rv, int gv, int bv, bool keepl)
{
    return Balance(img, index, nStyle, rv, gv, bv, keepl, WholeLayer);
}

bool LayerSetColorBalanceWithSelrgn(TqzImageVcl& img, int index, uint8_t nStyle, int rv, int gv, int bv,
                                    bool keepl)
{
    return Balance(img, index, nStyle, rv, gv, bv, keepl, Selection);
}
