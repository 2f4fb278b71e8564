/*
 * Changes brightness by tables that are filled before the pixels are visited. The inversions work
 * on each channel value alone, the shadow and highlight change on the grey of the pixel. The
 * automatic correction first counts the levels, decides from them how often to blend, and then
 * picks a blend table for each pixel. Every effect is built once and passed to a helper for the
 * whole layer or for the selection.
 */
#include "adjust/adjust.h"
#include "adjust/frame.h"
#include "model/blend.h"

#include <numeric>

namespace
{
// The limit itself is not inverted: with 128, a value of 100 becomes 155 and 128 stays. With 0
// nothing changes.
auto InvertedBelow(uint8_t value)
{
    return Mapped(Tabulated([=](int c) { return uint8_t(c < value ? 255 - c : c); }));
}

// The mirror case: with 128, a value of 200 becomes 55, and a limit of 255 changes nothing.
auto InvertedAbove(uint8_t value)
{
    return Mapped(Tabulated([=](int c) { return uint8_t(c > value ? 255 - c : c); }));
}

// Dark pixels move by a share of `shadows`, bright ones by a share of `highlights`. Pixels of exactly this
// grey are not written at all.
constexpr int MiddleGrey = 128;

auto ShadowsAndHighlights(int shadows, int highlights)
{
    // The move grows with the distance from the middle. With shadows = 40, grey 0 moves by 40, 64
    // by 20 and 127 by 0; with highlights = -50, grey 255 moves by -50.
    std::array<int, 256> moves;
    for (int grey = 0; grey < 256; ++grey)
        moves[grey] = grey > MiddleGrey ? Round((grey - MiddleGrey) / 127.0 * highlights)
                                        : Round((1 - grey / 127.0) * shadows);
    // All three channels move by the same amount, so their differences last until one is clamped.
    return [=](TPixel p) {
        const int move = moves[LumaOf(p)];
        return TPixel{Clamp255(p.b + move), Clamp255(p.g + move), Clamp255(p.r + move)};
    };
}

// ---- Automatic correction: pixels are multiplied or screened with themselves

struct TCorrection
{
    TBlendMode mode;
    int first, last; // the levels that count as wrongly exposed

    // Strongest where the exposure is worst.
    int Weight(TPixel p) const { return mode == bmMultiply ? LumaOf(p) : 255 - LumaOf(p); }
};

constexpr TCorrection Darken{bmMultiply, 128, 255}, Lighten{bmScreen, 0, 127};

// What each channel value becomes when it is blended with itself, for every weight.
std::vector<TChannelMap> SelfBlends(TBlendMode mode)
{
    // One table for each weight, so that the blend runs 65536 times in all, however large the
    // layer is. A grey pixel is blended and one channel read back, which then serves all three.
    std::vector<TChannelMap> blends(256);
    for (int weight = 0; weight < 256; ++weight)
        blends[weight] = Tabulated([=](int c) {
            const TPixel mask = Same(weight), from = Same(c);
            TPixel made = from;
            AcPixelWithMask(from, made, 1.0f, mode, mask, -1);
            return made.b;
        });
    return blends;
}

auto Corrected(const TCorrection& correction, const TZFTRcd& levels)
{
    const auto cnt = levels.Cnt.begin();
    const int wrong = std::accumulate(cnt + correction.first, cnt + correction.last + 1, 0);
    // Of 1000 pixels, 950 wrong ones count as most and many, 700 only as many, 500 as neither.
    // `most` implies `many`.
    const bool most = wrong > levels.AllCnt / 10.0 * 9, many = wrong > levels.AllCnt / 3.0 * 2;
    return [=, blends = SelfBlends(correction.mode)](const TSpot& spot) {
        const auto blended = [&](TPixel p, int weight) {
            const TChannelMap& map = blends[weight];
            return TPixel{map[p.b], map[p.g], map[p.r]};
        };
        TPixel p = spot.old;
        // So 950 wrong pixels bring both blends, 700 only this even one, and 500 only the one
        // below, which spares pixels that are less badly exposed.
        if (most || many)
            p = blended(p, spot.mask);
        // The weight is taken from the pixel as the first blend left it. A grey of 200 under a
        // mask of 128 weighs 100 when darkening.
        if (most || !many)
            p = blended(p, Round(correction.Weight(p) * (spot.mask / 255.0)));
        return p;
    };
}

bool Correct(TqzImageVcl& img, int index, const TCorrection& correction)
{
    // The levels must be counted before OnLayer changes the pixels they describe.
    TZFTRcd levels;
    CountSeen(img, index, PixelsOf(img, index), 0, false, levels);
    return OnLayer(img, index, Corrected(correction, levels));
}

// The mask scales the weight within Corrected, so a half selected pixel is blended more weakly.
bool CorrectSelection(TqzImageVcl& img, int index, const TCorrection& correction)
{
    TZFTRcd levels;
    GetBmpSelrgnZft(img, PixelsOf(img, index), 0, levels);
    return UnderMask(img, index, Corrected(correction, levels));
}
}

bool LayerBaoGuang(TqzImageVcl& img, int index, uint8_t Value)
{
    return OnLayer(img, index, InvertedBelow(Value));
}

bool LayerBaoGuangWithSelRgn(TqzImageVcl& img, int index, uint8_t Value)
{
    return OnSelection(img, index, InvertedBelow(Value));
}

bool LayerBaoGuangGuodu(TqzImageVcl& img, int index, uint8_t value)
{
    return OnLayer(img, index, InvertedAbove(value));
}

bool LayerBaoGuangGuoduWithSelRgn(TqzImageVcl& img, int index, uint8_t value)
{
    return OnSelection(img, index, InvertedAbove(value));
}

// The effect reads `Srcbmp`, not the layer, so repeated calls with other values do not add up.
bool LayerSetADGG(TqzImageVcl& img, int index, const TBitmap& Srcbmp, int adv, int ggv)
{
    const auto effect = ShadowsAndHighlights(adv, ggv);
    return OnLayer(img, index, Srcbmp, [&](const TSpot& spot) {
        return LumaOf(spot.from) == MiddleGrey ? spot.old : effect(spot.from);
    });
}

// The result is mixed with the source, not with the layer.
bool LayerSetADGGWithSelRgn(TqzImageVcl& img, int index, const TBitmap& Srcbmp, int adv, int ggv)
{
    const auto effect = ShadowsAndHighlights(adv, ggv);
    return UnderMask(img, index, Srcbmp, [&](const TSpot& spot) {
        return LumaOf(spot.from) == MiddleGrey ? spot.old : Mixed(spot.from, effect(spot.from), spot.mask);
    });
}

bool ReviseHighLightLayer(TqzImageVcl& img, int index)
{
    return Correct(img, index, Darken);
}

bool ReviseHighLightLayerWithSelRgn(TqzImageVcl& img, int index)
{
    return CorrectSelection(img, index, Darken);
}

bool RevisedarkLightLayer(TqzImageVcl& img, int index)
{
    return Correct(img, index, Lighten);
}

bool RevisedarkLightLayerWithSelRgn(TqzImageVcl& img, int index)
{
    return CorrectSelection(img, index, Lighten);
}
