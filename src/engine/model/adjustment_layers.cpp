/*
 * Applies an adjustment layer to the pixels of a bitmap. TransformOf reads the layer's settings
 * once and returns a function that maps a run of old colours to new ones, mostly through tables of
 * 256 entries. AdjustBitmap calls it row by row and blends the result over the old colours with
 * the layer's opacity and, if there is one, a mask. The two methods of the image pass their
 * arguments on to it.
 */
#include "model/adjustments.h"
#include "model/blend.h"
#include "model/channels.h"
#include "model/compose.h"
#include "platform/threads.h"
#include "raster/hsl.h"
#include "raster/hsl_run.h"

namespace
{
// Makes new colours of a run of old ones.
using TTransform = std::function<void(const TPixel* from, TPixel* to, int count)>;

// The functor is captured by value, so the tables inside it live as long as the returned transform
// does.
template <class F> TTransform EachPixel(F pixel)
{
    return [=](const TPixel* from, TPixel* to, int count) {
        for (int i = 0; i < count; ++i)
            to[i] = pixel(from[i]);
    };
}

TTransform Curves(const TChannelMap& red, const TChannelMap& green, const TChannelMap& blue)
{
    return EachPixel([=](TPixel p) { return TPixel{blue[p.b], green[p.g], red[p.r]}; });
}

TTransform Curves(const TChannelMap& all)
{
    return EachPixel([=](TPixel p) { return TPixel{all[p.b], all[p.g], all[p.r]}; });
}

uint8_t Limited(int64_t value)
{
    return static_cast<uint8_t>(std::clamp<int64_t>(value, 0, 255));
}

// Contrast comes first, then brightness. For v = 200 and contrast 50 the move is 72 * 50 / 128 =
// 28, which gives 228; contrast -50 gives 172.
uint8_t BrightContrast(int64_t v, int contrast, int bright)
{
    // A positive contrast moves values away from 128, a negative one towards it but never past it.
    const int64_t move = std::abs(v - 128) * contrast / 128;
    if (v > 128)
        v = contrast < 0 ? std::max<int64_t>(128, v + move) : std::min<int64_t>(255, v + move);
    else
        v = contrast < 0 ? std::min<int64_t>(128, v - move) : std::max<int64_t>(0, v - move);
    return Limited(v + bright);
}

// Keeps a share of (value + 255) / 256 of each channel and makes up the rest from the grey of the
// pixel's mean. At -255 the shares are 0 and only the grey is left. At 0 a channel of 100 in a
// pixel of mean 150 gets 1 + 99 = 100.
TTransform Saturation(int value)
{
    std::array<uint16_t, 256> part;
    for (int i = 0; i < 256; ++i)
        part[i] = (int64_t(value) + 255) * i >> 8;
    return EachPixel([=](TPixel p) {
        const int mean = (p.r + p.g + p.b) / 3, grey = mean - part[mean];
        return TPixel{Clamp255(grey + part[p.b]), Clamp255(grey + part[p.g]), Clamp255(grey + part[p.r])};
    });
}

TChannelMap AmountCurve(int amount, bool percent)
{
    // An amount of 150 turns 100 into 150 if it is a percentage. Otherwise it is added and gives
    // 250.
    const double factor = float(amount / 100.0);
    return Tabulated(
        [=](int v) { return percent ? Clamp255(Round(v * factor)) : Limited(int64_t(v) + amount); });
}

// Real is the precision in which the position between two levels is computed.
template <class Real> TChannelMap LevelsCurve(const TLevels& levels)
{
    const auto [a, m, w, low, high] = levels;
    const double half = (double(high) - low) / 2;
    // The middle level m lands halfway between low and high, with a straight line on either side.
    // The order of the tests also rules out division by zero: past the first, v <= m implies m >
    // a, and past the second, v < w implies w > m. With levels 0, 128, 255, 0, 255 the value 64
    // becomes 127.5 * 0.5 = 63.75 before rounding.
    return Tabulated([=](int v) -> uint8_t {
        if (v <= a)
            return low;
        if (v <= m)
            return Round(low + half * Real((double(v) - a) / (double(m) - a)));
        if (v < w)
            return Round(high - half * Real(1 - (double(v) - m) / (double(w) - m)));
        return high;
    });
}

// A range of hues around a centre: full strength in its core, fading out over a band on each side. Where the
// bands overlap, the distance that does not cross 0 degrees counts, or the shorter if both do.
class THueRange
{
public:
    // low and high may lie beyond 0 and 360, while an outer end is wrapped only if the core itself
    // crosses. Centre 10, range 30 and band 30 give low -5, high 25, outerlow 325 and outerhigh
    // 55. With centre 40 outerlow stays at -5 and GetDistance wraps it.
    THueRange(double center, double range, double band)
        : center(center), half(range / 2), band(band), low(center - half), high(center + half),
          outerlow(low - band + (low < 0 ? 360 : 0)), outerhigh(high + band - (high > 360 ? 360 : 0))
    {
    }

    // Writes strengths from 1 to 0, or Outside for hues that are not in the range.
    [[gnu::always_inline]] void GetStrength(const TFour& H, TFour& strength) const
    {
        // The comparisons work on four hues at once, hence | and & in place of || and &&. A core
        // from -5 to 25 takes the hues up to 25 and those from 355 on.
        const auto core = low < 0      ? (H <= high) | (H >= low + 360)
                          : high > 360 ? (H >= low) | (H <= high - 360)
                                       : (H >= low) & (H <= high);
        TFour distance;
        GetDistance(H, distance);
        // With half = 15 and band = 30 a distance of 30 gives 0.5.
        const TFour fading = 1 - (distance - half) / band;
        strength = core ? 1.0 : distance == Outside ? Outside : fading;
    }

    // No distance or strength can have this value, so a comparison for equality is enough to
    // recognise it.
    static constexpr double Outside = -1000;

private:
    double center, half, band, low, high, outerlow, outerhigh;

    // The distance from the centre to a hue in one of the bands, or Outside.
    [[gnu::always_inline]] void GetDistance(const TFour& H, TFour& distance) const
    {
        const bool below = outerlow < 0;
        const bool above = outerhigh > 360;
        const TFour way = H - center, direct = way < 0 ? -way : way, around = 360 - direct;
        const double from = below ? outerlow + 360 : outerlow, to = above ? outerhigh - 360 : outerhigh;
        // The last two branches are for a range that crosses 0 degrees on one side, where hues
        // beyond the crossing need a full turn added or taken off. For centre 340, range 30 and
        // band 30 the range ends at 25, and hue 10 gets -330 + 360 = 30.
        if (below && above)
            distance = direct < around ? direct : around;
        else if (low >= 0 && high <= 360 && !below && !above)
            distance = (H < from) | (H > to) ? Outside : direct;
        else if (low >= 0 && !below)
            distance = H >= from ? direct : H > to ? Outside : way + 360;
        else
            distance = H <= to ? direct : H < from ? Outside : 360 - way;
    }
};

KV_FAST void GetStrengths(const THueRange& range, const TFour* hues, TFour* strengths)
{
    for (int i = 0; i < THslRun::Fours; ++i)
        range.GetStrength(hues[i], strengths[i]);
}

TTransform HSL(const THueSet& shift)
{
    double center, saturation, light;
    // Of the centre colour only the hue is used.
    RGBToHSL(RedOf(shift.Center), GreenOf(shift.Center), BlueOf(shift.Center), center, saturation, light);
    const THueRange range(center, shift.Width, shift.Transition);
    const bool all = shift.Range == THueSet::AllColors;
    return [=](const TPixel* from, TPixel* to, int count) {
        THslRun run;
        TFour strengths[THslRun::Fours];
        // For all colours the strengths stay at 1 in every run; otherwise GetStrengths overwrites
        // them each time.
        std::fill_n(&strengths[0][0], THslRun::Length, 1.0);
        for (int start = 0; start < count; start += THslRun::Length) {
            const int length = std::min(THslRun::Length, count - start);
            ToHSL(from + start, length, run);
            if (!all)
                GetStrengths(range, run.h, strengths);
            ShiftHSL(run, strengths, shift.Hue, shift.Saturation, shift.Lightness);
            ToRGB(run, length, to + start);
            // Hues outside the range get their old bytes back, whatever the shift made of them.
            // The old colours are read after the new ones are written, so from and to must not
            // overlap.
            for (int i = 0; !all && i < length; ++i)
                if (strengths[i / 4][i % 4] == THueRange::Outside)
                    to[start + i] = from[start + i];
        }
    };
}

// Returns an empty function for a kind that does not change colours by itself, which AdjustBitmap
// reports as false.
TTransform TransformOf(const TqzLayer& layer, int kind)
{
    switch (kind) {
    case lkInvert:
        return Curves(Tabulated([](int v) { return 255 - v; }));
    case lkGray:
        return EachPixel([](TPixel p) {
            const uint8_t grey = LumaOf(p);
            return TPixel{grey, grey, grey};
        });
    case lkBrightContrast: {
        const TBrightContrastSet set = BrightContrastSetOf(layer);
        return Curves(Tabulated([=](int v) { return BrightContrast(v, set.Contrast, set.Brightness); }));
    }
    case lkSaturation:
        return Saturation(SaturationSetOf(layer).Saturation);
    case lkRGB: {
        const TRGBSet set = RGBSetOf(layer);
        return Curves(AmountCurve(set.Red, set.Percent), AmountCurve(set.Green, set.Percent),
                      AmountCurve(set.Blue, set.Percent));
    }
    case lkLevels: {
        const TLevelsSet set = LevelsSetOf(layer);
        const auto& [red, green, blue] = set.Each;
        return set.Channel == 0
                   ? Curves(LevelsCurve<float>(set.All))
                   : Curves(LevelsCurve<double>(red), LevelsCurve<double>(green), LevelsCurve<double>(blue));
    }
    case lkCurve: {
        const TCurvesSet set = CurvesSetOf(layer);
        const auto& [all, red, green, blue] = set.Tables;
        return set.Channel == 0 ? Curves(all) : Curves(red, green, blue);
    }
    case lkHSL:
        return HSL(HueSetOf(layer));
    default:
        return {};
    }
}
}

bool AdjustBitmap(const TqzLayer& layer, int nSetType, double nTM, TBitmap& bmp, const TRect& clip,
                  const TBitmap* mask, TPoint place)
{
    // nSetType counts the kinds from lkInvert on.
    const TTransform transform = TransformOf(layer, nSetType + lkInvert);
    if (!transform)
        return false;
    TRect area = Intersection(clip, bmp.Box());
    // A pixel (x, y) of the bitmap belongs to (x + place.x, y + place.y) of the mask. With place.x
    // = 10 a mask 100 wide covers the columns up to 89.
    if (mask)
        area = Intersection(area, mask->Box().Moved(-place.x, -place.y));
    const uint8_t opacity = Clamp255(Round(nTM * 255));
    const int count = area.Width();
    // The alpha of the run is full throughout, so opacity and mask alone decide the weight.
    const std::vector<uint8_t> opaque(count, 255);
    std::vector<TPixel> changed(count), copy(bmp.Bits() == 32 ? count : 0);
    for (int y = area.top; y < area.bottom; ++y) {
        TPixel32* const wide = bmp.Pixels32(y) + area.left;
        TPixel* row = bmp.Pixels(y) + area.left;
        // The blending works on 24-bit pixels. A 32-bit row therefore goes through a copy of its
        // colours, while a 24-bit one is changed in place and leaves copy empty.
        if (!copy.empty()) {
            for (int x = 0; x < count; ++x)
                copy[x] = WithoutAlpha(wide[x]);
            row = copy.data();
        }
        transform(row, changed.data(), count);
        if (mask)
            LoopAcPixelWithMask(opaque.data(), row, changed.data(),
                                mask->Pixels(y + place.y) + area.left + place.x, count, opacity, bmNormal);
        else
            LoopAcPixel(opaque.data(), row, changed.data(), count, opacity, bmNormal);
        // Puts the blended colours back beside the untouched alpha. For a row changed in place the
        // loop does not run.
        for (std::size_t x = 0; x < copy.size(); ++x)
            wide[x] = WithAlpha(copy[x], wide[x].a);
    }
    return true;
}

bool TqzImageVcl::DoSetLayerToBmp(int LayerID, int nSetType, double nTM, TBitmap& dstbmp)
{
    return Attempt([&] { return AdjustBitmap(Layers[LayerID], nSetType, nTM, dstbmp, dstbmp.Box()); });
}

bool TqzImageVcl::DoSetLayerToBmpWithMask(int LayerID, int nSetType, double nTM, TBitmap& dstbmp,
                                          const TBitmap& Maskbmp, int nlx, int nly)
{
    return Attempt([&] {
        return AdjustBitmap(Layers[LayerID], nSetType, nTM, dstbmp, dstbmp.Box(), &Maskbmp, {nlx, nly});
    });
}
