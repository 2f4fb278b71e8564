/*
 * Prepares what the layer effects are drawn with: 8-bit masks of the layer's shape, gradient
 * bitmaps and pattern tiles. Setters change a copy of the stored settings, build from it and only
 * then write to the layer, so a failed build leaves the old effect in place. The Ref functions
 * build again from stored settings after the shape has changed. A mask is wider than its layer by
 * a margin and its stored place is the mask's corner, so sizes and places must change together.
 * The stroke's gradient is sized by the stroke mask and must follow it.
 */
#include "layerstyle/layer_style.h"

#include "model/compose.h"
#include "model/places.h"
#include "platform/draw_budget.h"
#include "platform/numbers.h"
#include "platform/threads.h"
#include "raster/blur.h"
#include "raster/gradients.h"
#include "raster/resample.h"

namespace
{
// Taken from the record's own array, so that the limit follows the stored layout.
constexpr int MaxStops = std::size(TColorListRcdEx{}.Corlst);

// The layer's shape, as its mask shows it, in a wider plane with `margin` on each side.
TBitmap Widened(const TqzLayer& layer, int margin)
{
    const TBitmap& alpha = layer.mark8;
    // The size is worked out in double, because the product of two wide sides could overflow an
    // int. The charge comes before the memory is taken.
    TDrawBudget::Charge((alpha.Width() + 2.0 * margin) * (alpha.Height() + 2.0 * margin) / 4);
    TBitmap mask = TBitmap::Raw(alpha.Width() + 2 * margin, alpha.Height() + 2 * margin, 8);
    // The loop below writes only the middle of the plane, so the margin needs its zeros from here.
    mask.Fill(0);
    for (int y = 0; y < alpha.Height(); ++y) {
        uint8_t* const row = mask.Row(y + margin) + margin;
        std::copy_n(alpha.Row(y), alpha.Width(), row);
        MaskAlpha(layer, 0, y, alpha.Width(), row);
    }
    return mask;
}

// Changes nothing for 0 pixels or fewer.
void Blur(TBitmap& mask, int pixels, int threads)
{
    // Usually half the pixels, so 5 gives 2.5, but a single pixel gives 0.6 instead of 0.5.
    GaussBlurMask8(mask, pixels == 1 ? 0.6 : pixels / 2.0, threads);
}

template <class F> void EachValue(TBitmap& mask, int threads, F result)
{
    // The function is called just 256 times, whatever the size of the mask, and the threads then
    // only read the table. Its results must lie within 0 to 255, since the cast would wrap others.
    std::array<uint8_t, 256> table;
    for (int v = 0; v < 256; ++v)
        table[v] = static_cast<uint8_t>(result(v));
    RunBands(mask.Height(), threads, [&](int first, int last) {
        for (int y = first; y < last; ++y)
            for (uint8_t& value : std::span(mask.Row(y), mask.Width()))
                value = table[value];
    });
}

template <class T> int64_t Margin(const T& settings)
{
    // SoftMask blurs by the spread and then by what the size has beyond it, so the larger of the
    // two sets the reach. Spread 3 and size 10 give 20 on each side. The 64-bit type keeps the
    // doubling from overflowing.
    return 2 * int64_t(std::max(settings.nExtend, settings.nSize));
}

int64_t Margin(const TDrawFrameRcdEx2& settings)
{
    // A stroke is blurred by its size and again by its spread, so here the two add up: 3 and 10
    // give 26.
    return 2 * (int64_t(settings.nExtend) + settings.nSize);
}

template <class T> bool CanBuild(const TBitmap& alpha, const T& settings)
{
    constexpr double LargestMask = 1u << 31;
    // The margin lies on both sides, so a layer 1000 wide with a margin of 20 is tested as 1040.
    // Doubles let even absurd sizes be compared without overflow, and negative settings are
    // refused.
    const double added = 2 * Margin(settings);
    return settings.nExtend >= 0 && settings.nSize >= 0 &&
           (alpha.Width() + added) * (alpha.Height() + added) <= LargestMask;
}

// The layer's shape grown by the spread, with a soft edge. For an inner effect it is shrunk and inverted.
template <bool inner, class T> TBitmap SoftMask(const TqzLayer& layer, const T& settings, int threads)
{
    // Build calls CanBuild first, which bounds the margin well within the int that Widened takes.
    TBitmap mask = Widened(layer, Margin(settings));
    if (settings.nExtend > 0) {
        Blur(mask, settings.nExtend, threads);
        // After the blur an outer mask turns every value above 0 into 255, which grows the shape.
        // An inner one clears all below 253, which shrinks it.
        EachValue(mask, threads, [](int v) { return inner ? (v <= 252 ? 0 : v) : (v == 0 ? 0 : 255); });
    }
    // With spread 3 and size 10 this blurs by the remaining 7. If the spread is as large as the
    // size, nothing is blurred and the edge stays hard.
    Blur(mask, settings.nSize - settings.nExtend, threads);
    if (inner)
        EachValue(mask, threads, [](int v) { return 255 - v; });
    return mask;
}

// The layer's shape grown by the size, then softened. The wider the stroke, the harder its edge.
TBitmap StrokeMask(const TqzLayer& layer, const TDrawFrameRcdEx2& settings, int threads)
{
    TBitmap mask = Widened(layer, Margin(settings));
    const int size = settings.nSize;
    if (size > 0) {
        Blur(mask, size, threads);
        // Values above the threshold become 255 and lower ones are stretched up to it: at size 1
        // the threshold is 15, so 3 becomes 51. From size 8 on the threshold is 0, every value
        // above 0 becomes 255, and the test below avoids dividing by it.
        const int threshold = size == 1 ? 15 : size <= 5 ? 8 : size <= 7 ? 6 : 0;
        EachValue(mask, threads, [=](int v) {
            return v > threshold ? 255 : threshold > 0 ? Round(double(v) / threshold * 255) : v;
        });
    }
    Blur(mask, settings.nExtend, threads);
    return mask;
}

// An effect that is drawn through a mask of the layer's shape.
template <class T> struct TMaskEffect
{
    // Pointers to members let Build, Rebuild and Set serve every such effect. A new one needs only
    // its own constant below and a place in All to be checked with the rest.
    bool TLayerStyleSet::*on;
    T TLayerStyleSet::*settings;
    TBitmap TLayerStyleSet::*mask;
    TBitmap (*build)(const TqzLayer& layer, const T& settings, int threads);
};

using TSet = TLayerStyleSet;
constexpr TMaskEffect<TProjectionRcdEx2> Projection{&TSet::nProjection, &TSet::nProjectionset,
                                                    &TSet::nProjectionBmp, SoftMask<false>};
constexpr TMaskEffect<TProjectionRcdEx2> InnerProjection{&TSet::nInnerProjection, &TSet::nInnerProjectionSet,
                                                         &TSet::nInnerProjectionBmp, SoftMask<true>};
constexpr TMaskEffect<TLightRcdEx2> OutLight{&TSet::nOutLight, &TSet::nOutLightSet, &TSet::nOutLightBmp,
                                             SoftMask<false>};
constexpr TMaskEffect<TLightRcdEx2> InnerLight{&TSet::nInnerLight, &TSet::nInnerLightSet,
                                               &TSet::nInnerLightBmp, SoftMask<true>};
// Inner and outer bevels share this inverted mask; the drawing turns it back for the outer one.
constexpr TMaskEffect<TBevelAndEmbossRcdEx2> Bevel{&TSet::nInnerBevel, &TSet::nInnerBevelSet,
                                                   &TSet::nInnerBevelBmp, SoftMask<true>};
constexpr TMaskEffect<TDrawFrameRcdEx2> Stroke{&TSet::nDrawFrame, &TSet::nDrawFrameSet, &TSet::nDrawFrameBmp,
                                               StrokeMask};

// Builds the mask for these settings and puts both into the layer.
template <class T> bool Build(TqzImageVcl& img, int index, const TMaskEffect<T>& effect, const T& settings)
{
    TqzLayer& layer = img.Layers[index];
    if (!CanBuild(layer.mark8, settings))
        return false;
    return Attempt([&] {
        // The mask comes first because building it is the step that can fail. Settings and switch
        // follow only when it is in place, so the three always belong together.
        layer.*effect.mask = effect.build(layer, settings, img.Threads());
        layer.*effect.settings = settings;
        layer.*effect.on = true;
        return true;
    });
}

template <class T> bool Rebuild(TqzImageVcl& img, int index, const TMaskEffect<T>& effect)
{
    const TqzLayer& layer = img.Layers[index];
    T settings = layer.*effect.settings;
    constexpr bool centred = std::is_same_v<T, TLightRcdEx2> || std::is_same_v<T, TDrawFrameRcdEx2>;
    // Lights and strokes have no offset of their own, so their place is set afresh to minus the
    // margin, -20 for a margin of 20. Shadows and bevels keep their stored place, which already
    // includes the offset.
    if (centred)
        settings.nLx = settings.nLy = -Margin(settings);
    // An effect that is off returns false without building anything.
    return layer.*effect.on && Build(img, index, effect, settings);
}

template <class T> void SetContour(T& settings, const TContour& contour)
{
    settings.nUseCurve = contour.UseCurve;
    // Points beyond the record's array are dropped. A curve with fewer than 256 values leaves the
    // rest of the stored table as it was.
    settings.nPtsCnt = int(std::min(contour.CurvePts.size(), std::size(settings.nPts)));
    std::copy_n(contour.CurvePts.begin(), settings.nPtsCnt, settings.nPts);
    std::copy_n(contour.NewRGBV.begin(), std::min<std::size_t>(contour.NewRGBV.size(), 256), settings.nRGBV);
}

// What all effects of one colour store.
template <class T>
bool Set(TqzImageVcl& img, int index, const TMaskEffect<T>& effect, uint8_t mode, uint8_t opacity,
         TPoint offset, int extend, int size, TColor color, const TContour& contour)
{
    // Starting from the stored record preserves the fields that are not among the parameters.
    T settings = img.Layers[index].*effect.settings;
    settings.nMode = mode;
    settings.nColor = color;
    settings.nTransparency = opacity;
    settings.nExtend = extend;
    settings.nSize = size;
    // Margin reads the new spread and size, so this must come after both are set. Offset 5 with
    // spread 3 and size 10 is stored as 5 - 20 = -15.
    settings.nLx = offset.x - Margin(settings);
    settings.nLy = offset.y - Margin(settings);
    SetContour(settings, contour);
    return Build(img, index, effect, settings);
}

// 0 to 90 and 180 to 270 degrees run from the right, the others from the left.
void DrawAngle(TStops stops, TCanvas& canvas, int angle, int width, int height)
{
    // The fraction rises from 0 to 1 over the first 90 degrees and falls back over the next 90,
    // then repeats, so it does not jump where the routines change: 45 and 135 both give 0.5.
    if (angle <= 90)
        DrawGradientAngleMirror(stops, canvas, angle / 90.0, width, height);
    else if (angle <= 180)
        DrawGradientAngle(stops, canvas, 1 - (angle - 90) / 90.0, width, height);
    else if (angle <= 270)
        DrawGradientAngleMirror(stops, canvas, (angle - 180) / 90.0, width, height);
    else
        DrawGradientAngle(stops, canvas, 1 - (angle - 270) / 90.0, width, height);
}

// Reverses the stops. The stored length of the last transition is not used: it takes what the others leave.
// So its real length is computed before it becomes the first.
void Mirror(std::vector<TColorListRcd>& stops)
{
    double rest = 1;
    for (std::size_t k = 0; k + 2 < stops.size(); ++k)
        rest -= stops[k].Length;
    // Take four stops with lengths 0.2, 0.3 and an unused third. The third becomes 0.5, since the
    // others leave that much. A sum above 1 gives 0 instead of a negative length.
    if (stops.size() > 1)
        stops[stops.size() - 2].Length = std::max(rest, 0.0);
    std::reverse(stops.begin(), stops.end());
    // A length belongs to the stop where its transition begins, so after the reversal each moves
    // one stop forward. The example then reads 0.5, 0.3, 0.2.
    for (std::size_t k = 0; k + 1 < stops.size(); ++k)
        stops[k].Length = stops[k + 1].Length;
}

TBitmap StyleGradient(const TShadeAddRcdEx1& settings, int width, int height)
{
    TBitmap bitmap(width, height);
    const TColorListRcdEx& colors = settings.nColors;
    // A copy, so that mirroring does not alter the stored order. The count must already lie within
    // the record's array.
    std::vector<TColorListRcd> stops(colors.Corlst, colors.Corlst + colors.nCount);
    if (stops.empty())
        return bitmap;
    if (colors.nRe)
        Mirror(stops);
    TCanvas canvas(bitmap);
    // The rectangle and ellipse styles get the last stop's colour as background before they are
    // drawn. This follows the mirroring, so it is the last stop of the order in use.
    if (settings.nStyle == 2 || settings.nStyle == 3)
        bitmap.FillColor(stops.back().Color);
    switch (settings.nStyle) {
    case 0:
        DrawGradientH(stops, canvas, 0, 0, width, height);
        break;
    case 1:
        DrawGradientV(stops, canvas, 0, 0, width, height);
        break;
    case 2:
        DrawGradientRect(stops, canvas, 0, 0, width, height);
        break;
    case 3:
        DrawGradientEllipse(stops, canvas, 0, 0, width, height);
        break;
    case 4:
        DrawAngle(stops, canvas, colors.nAngle, width, height);
        break;
    }
    return bitmap;
}

// A record holds 51 stops. Of more it keeps the first ones and the last.
void StoreStops(TColorListRcdEx& colors, TStops stops, bool reversed, int angle)
{
    colors.nCount = int(std::min<std::size_t>(stops.size(), MaxStops));
    colors.nRe = reversed;
    colors.nAngle = angle;
    std::copy_n(stops.begin(), colors.nCount, colors.Corlst);
    if (stops.size() > MaxStops) {
        // Of 60 stops, those at 50 to 58 are dropped. Their lengths go to the stop at 49, so its
        // transition reaches the final stop, the one at 59, where it did before.
        for (const TColorListRcd& dropped : stops.subspan(MaxStops - 1, stops.size() - MaxStops))
            colors.Corlst[MaxStops - 2].Length += dropped.Length;
        colors.Corlst[MaxStops - 1] = stops.back();
    }
}
}

bool SetLayerProjection1(TqzImageVcl& img, int index, uint8_t nMode, uint8_t Tm, int x1, int y1, int nExtend,
                         int nsize, TColor PjCor, const TContour& contour)
{
    return Set(img, index, Projection, nMode, Tm, {x1, y1}, nExtend, nsize, PjCor, contour);
}

bool SetLayerInnerProjection(TqzImageVcl& img, int index, uint8_t nMode, uint8_t Tm, int nlx, int nly,
                             int nExtend, int nsize, TColor PjCor, const TContour& contour)
{
    return Set(img, index, InnerProjection, nMode, Tm, {nlx, nly}, nExtend, nsize, PjCor, contour);
}

// A light has no direction. The empty offset centres its mask on the layer.
bool SetLayerOutLight(TqzImageVcl& img, int index, uint8_t nMode, uint8_t Tm, int nExtend, int nsize,
                      TColor PjCor, const TContour& contour)
{
    return Set(img, index, OutLight, nMode, Tm, {}, nExtend, nsize, PjCor, contour);
}

bool SetLayerInnerLight(TqzImageVcl& img, int index, uint8_t nMode, uint8_t Tm, int nExtend, int nsize,
                        TColor PjCor, const TContour& contour)
{
    return Set(img, index, InnerLight, nMode, Tm, {}, nExtend, nsize, PjCor, contour);
}

bool SetLayerDrawFrame(TqzImageVcl& img, int index, uint8_t nMode, uint8_t Tm, int nExtend, int nsize,
                       TColor PjCor, const TContour& contour)
{
    return Set(img, index, Stroke, nMode, Tm, {}, nExtend, nsize, PjCor, contour);
}

// The bevel has two colours, modes and opacities, so it cannot go through Set, but the rules are
// the same: spread and size before the places, and Build last.
bool SetLayerInnerBevel(TqzImageVcl& img, int index, uint8_t nHighMode, uint8_t nDarkMode, uint8_t HighTm,
                        uint8_t DarkTm, int nlx, int nly, int nExtend, int nsize, TColor nHighCor,
                        TColor nDarkCor, const TContour& contour)
{
    TBevelAndEmbossRcdEx2 settings = img.Layers[index].nInnerBevelSet;
    settings.nHighMode = nHighMode;
    settings.nDarkMode = nDarkMode;
    settings.nHighTransparentcy = HighTm;
    settings.nDarkTransparentcy = DarkTm;
    settings.nHighColor = nHighCor;
    settings.nDarkColor = nDarkCor;
    settings.nExtend = nExtend;
    settings.nSize = nsize;
    settings.nLx = nlx - Margin(settings);
    settings.nLy = nly - Margin(settings);
    // The second place mirrors the offset, not the margin. With nlx 3 and a margin of 20 the two
    // are -17 and -23, on either side of the centred -20.
    settings.nLx1 = -nlx - Margin(settings);
    settings.nLy1 = -nly - Margin(settings);
    SetContour(settings, contour);
    return Build(img, index, Bevel, settings);
}

bool RefLayerProjection(TqzImageVcl& img, int index)
{
    return Rebuild(img, index, Projection);
}

bool RefLayerInnerProjection(TqzImageVcl& img, int index)
{
    return Rebuild(img, index, InnerProjection);
}

bool RefLayerOutLight(TqzImageVcl& img, int index)
{
    return Rebuild(img, index, OutLight);
}

bool RefLayerInnerLight(TqzImageVcl& img, int index)
{
    return Rebuild(img, index, InnerLight);
}

bool RefLayerInnerBevel(TqzImageVcl& img, int index)
{
    return Rebuild(img, index, Bevel);
}

bool RefLayerDrawFrame(TqzImageVcl& img, int index)
{
    return Rebuild(img, index, Stroke);
}

bool SetLayerShadeFrameBmp(TqzImageVcl& img, int index, uint8_t nStyle, TStops ncors, bool nRecor, int nAngle)
{
    TqzLayer& layer = img.Layers[index];
    // The gradient needs the stroke's mask for its size, so this fails while the stroke is off.
    // Its blend mode and opacity are not set here, as the stroke's own are used for drawing.
    return layer.nDrawFrame && Attempt([&] {
               TShadeAddRcdEx1 settings = layer.nShadeFrameSet;
               settings.nStyle = nStyle;
               StoreStops(settings.nColors, ncors, nRecor, nAngle);
               // The bitmap is made from the changed copy before the settings are stored, so both
               // stay as they were if memory runs out.
               layer.nShadeFrameBmp =
                   StyleGradient(settings, layer.nDrawFrameBmp.Width(), layer.nDrawFrameBmp.Height());
               layer.nShadeFrameSet = settings;
               return layer.nShadeFrameAdd = true;
           });
}

bool RefLayerShadeFramebmp(TqzImageVcl& img, int index)
{
    TqzLayer& layer = img.Layers[index];
    // Call this after the stroke mask is rebuilt, or the gradient keeps the old mask's size.
    return layer.nDrawFrame && layer.nShadeFrameAdd && Attempt([&] {
               const TBitmap& stroke = layer.nDrawFrameBmp;
               layer.nShadeFrameBmp = StyleGradient(layer.nShadeFrameSet, stroke.Width(), stroke.Height());
               return true;
           });
}

bool SetLayerShade(TqzImageVcl& img, int index, uint8_t nMode, uint8_t Tm, uint8_t nStyle, TStops ncors,
                   bool nRecor, int nAngle)
{
    return Attempt([&] {
        TqzLayer& layer = img.Layers[index];
        TShadeAddRcdEx1 settings = layer.nShadeAddSet;
        settings.nMode = nMode;
        settings.nTransparency = Tm;
        settings.nStyle = nStyle;
        StoreStops(settings.nColors, ncors, nRecor, nAngle);
        // This gradient lies inside the layer, so it has the size of the layer's mask with no
        // margin.
        layer.nShadeAddBmp = StyleGradient(settings, layer.mark8.Width(), layer.mark8.Height());
        layer.nShadeAddSet = settings;
        return layer.nShadeAdd = true;
    });
}

bool RefLayerShade(TqzImageVcl& img, int index)
{
    TqzLayer& layer = img.Layers[index];
    return layer.nShadeAdd && Attempt([&] {
               layer.nShadeAddBmp =
                   StyleGradient(layer.nShadeAddSet, layer.mark8.Width(), layer.mark8.Height());
               return true;
           });
}

bool SetLayerDesign(TqzImageVcl& img, int index, uint8_t nMode, uint8_t Tm, const TBitmap& srcbmp)
{
    return !srcbmp.Empty() && Attempt([&] {
        // Copying and converting come first, as they may fail, and the layer is touched only
        // afterwards. The painter reads patterns as either 32-bit or 24-bit pixels, so other
        // depths become 24-bit.
        TBitmap pattern = srcbmp;
        if (pattern.Bits() != 32)
            pattern.SetBits(24);
        TqzLayer& layer = img.Layers[index];
        layer.nDesignBmp = std::move(pattern);
        layer.nDesignAddSet.nMode = nMode;
        layer.nDesignAddSet.nTransparency = Tm;
        return layer.nDesignAdd = true;
    });
}

bool RefLayerStyle(TqzImageVcl& img, int index)
{
    const TqzLayer& layer = img.Layers[index];
    // The stroke stands before its gradient, which takes its size from the new stroke mask. Colour
    // and pattern effects are absent because nothing they store depends on the layer's shape.
    const std::pair<bool, bool (*)(TqzImageVcl&, int)> effects[] = {
        {layer.nProjection, RefLayerProjection},
        {layer.nInnerProjection, RefLayerInnerProjection},
        {layer.nInnerLight, RefLayerInnerLight},
        {layer.nOutLight, RefLayerOutLight},
        {layer.nInnerBevel, RefLayerInnerBevel},
        {layer.nDrawFrame, RefLayerDrawFrame},
        {layer.nShadeAdd, RefLayerShade},
        {layer.nShadeFrameAdd && layer.nDrawFrame, RefLayerShadeFramebmp},
    };
    bool done = true;
    // The rebuild stands left of `done`, so the remaining effects are still rebuilt after one has
    // failed. Effects that are off count as done.
    for (const auto& [on, rebuild] : effects)
        done = (!on || rebuild(img, index)) && done;
    return done;
}

bool HasEffects(const TLayerStyleSet& style)
{
    // The stroke's gradient is not asked for, because it shows only while the stroke itself is on.
    return style.nProjection || style.nInnerProjection || style.nOutLight || style.nInnerLight ||
           style.nInnerBevel || style.nOutBevel || style.nDrawFrame || style.nShadeAdd || style.nDesignAdd ||
           style.nColorAdd;
}

// Whether a condition holds for each effect with a mask that is on.
template <class F> static bool All(const TqzLayer& layer, const F& holds)
{
    // An effect that is off passes untested, so a layer without effects passes as a whole. The
    // first that fails ends the search.
    const auto all = [&](const auto&... effect) { return ((!(layer.*effect.on) || holds(effect)) && ...); };
    return all(Projection, InnerProjection, OutLight, InnerLight, Bevel, Stroke);
}

bool CanRebuildStyle(const TqzLayer& layer)
{
    // Checks only the sizes and signs that Build would check, without building anything, so
    // running out of memory can still make a rebuild fail.
    return All(layer, [&](const auto& effect) { return CanBuild(layer.mark8, layer.*effect.settings); });
}

bool HasFittingStyle(const TqzLayer& layer)
{
    return All(layer, [&](const auto& effect) {
        const TBitmap& mask = layer.*effect.mask;
        // The margin lies on both sides. A layer 100 wide with a margin of 20 needs a mask 140
        // wide; any other width means that mask and settings do not belong together.
        const int64_t added = 2 * Margin(layer.*effect.settings);
        return mask.Width() == layer.Width() + added && mask.Height() == layer.Height() + added;
    });
}

// What shows does not vanish. A place is stored as the corner of the mask.
template <class T> static void Scale(T& settings, double factor)
{
    // The old margin has to be taken before the sizes change, because it is needed to get the
    // plain offset back from the stored corner.
    const int64_t margin = Margin(settings);
    const auto sized = [=](auto&... values) {
        ((values = Clamp(Round(values * factor), values > 0, LargestStoredEffect)), ...);
    };
    const auto placed = [&](auto&... values) {
        ((values = HeldPlace(Round((values + margin) * factor) - Margin(settings))), ...);
    };
    // Sizes go before places, which subtract the new margin. With spread 3, size 10, place -15 and
    // factor 2, the offset 5 becomes 10, the margin 40 and the place -30, if no limit cuts in.
    sized(settings.nExtend, settings.nSize);
    placed(settings.nLx, settings.nLy);
    if constexpr (requires { settings.nLx1; })
        placed(settings.nLx1, settings.nLy1);
}

// Two by two tiles are resampled, and each edge of the result comes from the middle, where it has its
// neighbour. What would be too large stays as it is.
static void ScaleTile(TBitmap& tile, double factor, int threads)
{
    const int width = std::max(1, Round(tile.Width() * factor)),
              height = std::max(1, Round(tile.Height() * factor));
    // Four tiles are resampled at once, so the limit is on four times the area. The double factor
    // keeps the product from overflowing an int.
    if (tile.Empty() || SizeOf(tile) == TSize{width, height} || 4.0 * width * height > MostTilePixels)
        return;
    Attempt([&] {
        TBitmap four = TBitmap::Raw(2 * tile.Width(), 2 * tile.Height(), tile.Bits());
        // Each row is written twice side by side and the rows repeat below, so a tile's edges meet
        // their true neighbours in the middle.
        for (int y = 0; y < four.Height(); ++y)
            for (const std::size_t start : {std::size_t(0), tile.RowBytes()})
                std::copy_n(tile.Row(y % tile.Height()), tile.RowBytes(), four.Row(y) + start);
        const auto resample = tile.Bits() == 32 ? ReduceBmpBest32Bit : ReduceBmpBest;
        TBitmap scaled = TBitmap::Raw(width, height, tile.Bits());
        // The result replaces the contents of `four`. If resampling fails, the tile is left as it
        // was.
        if (!resample(four, four, 2 * width, 2 * height, {threads, {}, {}}))
            return false;
        // For a width of 5 at 3 bytes a pixel, with 15 bytes a row, half is 6. Columns 5 and 6 of
        // the doubled picture become 0 and 1, and columns 2 to 4 keep their places, so the outer
        // edges of the doubled picture are never used.
        const std::size_t bytes = scaled.RowBytes(), half = bytes / width * (width / 2);
        for (int y = 0; y < height; ++y) {
            // The rows follow the same rule: for a height of 5, rows 0 and 1 come from rows 5 and
            // 6.
            const uint8_t* const row = four.Row(y < height / 2 ? y + height : y);
            std::copy_n(row + bytes, half, scaled.Row(y));
            std::copy_n(row + half, bytes - half, scaled.Row(y) + half);
        }
        tile = std::move(scaled);
        return true;
    });
}

// Changes only settings and pattern tiles. Masks and gradients keep their old size until they are
// rebuilt, as RefAllLayerStyles does.
void ScaleAllLayerStyles(TqzImageVcl& img, double factor)
{
    const auto scale = [=](auto&... settings) { (Scale(settings, factor), ...); };
    for (TqzLayer& layer : std::span(img.Layers, img.LayerCount)) {
        scale(layer.nProjectionset, layer.nInnerProjectionSet, layer.nOutLightSet, layer.nInnerLightSet,
              layer.nInnerBevelSet, layer.nDrawFrameSet);
        ScaleTile(layer.nDesignBmp, factor, img.Threads());
    }
}

// Forces stored settings into the ranges that drawing and building count on, such as counts that
// fit their arrays and blend modes that exist. It only corrects values and rebuilds no mask.
void HoldStyle(TLayerStyleSet& style)
{
    constexpr int far = 1 << 28; // so far away nothing is visible, and sums with sizes still fit an int
    const auto mode = [](uint8_t& value) { value = value < BlendModeCount ? value : 0; };
    const auto percent = [](uint8_t& value) { value = std::min<uint8_t>(value, 100); };
    const auto place = [](auto&... values) { ((values = Clamp(values, -far, far)), ...); };
    const auto contour = [&](auto&... settings) {
        (place(settings.nLx, settings.nLy), ...);
        ((settings.nPtsCnt = Clamp(settings.nPtsCnt, 0, std::size(settings.nPts))), ...);
        MakeBool(settings.nUseCurve...);
    };
    const auto shown = [&](auto&... settings) {
        (mode(settings.nMode), ...);
        (percent(settings.nTransparency), ...);
    };
    shown(style.nProjectionset, style.nInnerProjectionSet, style.nOutLightSet, style.nInnerLightSet,
          style.nDrawFrameSet, style.nColorAddSet, style.nShadeAddSet, style.nDesignAddSet,
          style.nShadeFrameSet);
    contour(style.nProjectionset, style.nInnerProjectionSet, style.nOutLightSet, style.nInnerLightSet,
            style.nDrawFrameSet, style.nInnerBevelSet, style.nGuangZeSet);
    const auto sized = [](auto&... settings) {
        ((settings.nSize = std::min<int>(settings.nSize, LargestStoredEffect)), ...);
        ((settings.nExtend = std::min<int>(settings.nExtend, LargestStoredEffect)), ...);
    };
    sized(style.nProjectionset, style.nInnerProjectionSet, style.nOutLightSet, style.nInnerLightSet,
          style.nDrawFrameSet, style.nInnerBevelSet);
    TBevelAndEmbossRcdEx2& bevel = style.nInnerBevelSet;
    // Only the bevel has a second place and separate modes and opacities for light and dark, so
    // the shared helpers above do not reach them.
    place(bevel.nLx1, bevel.nLy1);
    mode(bevel.nHighMode);
    mode(bevel.nDarkMode);
    percent(bevel.nHighTransparentcy);
    percent(bevel.nDarkTransparentcy);
    for (TColorListRcdEx* const colors : {&style.nShadeAddSet.nColors, &style.nShadeFrameSet.nColors}) {
        // StyleGradient uses this count as the end of the stops it copies, so a larger one would
        // read past the array.
        colors->nCount = Clamp(colors->nCount, 0, MaxStops);
        MakeBool(colors->nRe);
    }
    MakeBool(style.nProjectionset.nFullLight, style.nInnerProjectionSet.nFullLight, bevel.nFullLight,
             style.nBlareSet.nReColor, style.nGuangZeSet.nFullLight);
}

void RefAllLayerStyles(TqzImageVcl& img)
{
    // A layer whose rebuild fails does not stop the others, and no failure is reported to the
    // caller.
    for (int i = 0; i < img.LayerCount; ++i)
        RefLayerStyle(img, i);
}
