/*
 * Computes the frames of an effect whose values move from a start to an end. For each frame Render
 * interpolates the values, scales them to the picture at hand, applies the effect to the unchanged
 * source and hands the result to a callback, so frames do not build on each other. Transparent
 * pictures also get a new mask of clear parts, made from the alpha that the effect leaves. Full
 * frames and previews share this path; a preview passes a shrunken picture together with the
 * original size, for which the values are meant.
 */
#include "animgen/effect_frames.h"

#include "adjust/adjust.h"
#include "animation/animation.h"
#include "animation/pictures.h"
#include "platform/canvas.h"
#include "platform/memory.h"
#include "platform/numbers.h"
#include "raster/blur.h"
#include "raster/clear_pixels.h"
#include "raster/fitted.h"
#include "transform/radial.h"

#include <algorithm>
#include <array>
#include <numeric>

namespace kvatmake
{
namespace
{
// The values for one frame.
struct TValues
{
    int Value, Distance;
    TPoint Centre; // from the middle of the picture
};

// The centre moves from From to To and is then measured from the middle: a path from x = 200 to
// 300 over 5 frames is at 250 in frame 3, which is 50 in a picture 400 wide.
TValues ValuesOf(const TEffectRun& run, int frame, TSize picture)
{
    return {run.Value.At(frame, run.Frames),
            run.Distance.At(frame, run.Frames),
            {TSweep{run.From.x, run.To.x}.At(frame, run.Frames) - picture.width / 2,
             TSweep{run.From.y, run.To.y}.At(frame, run.Frames) - picture.height / 2}};
}

// Makes a thumbnail look like the full result. From 800 down to 200 wide, sx is 0.25 and a
// distance of 40 becomes 10. Of the values themselves only those of Spray and ZoomBlur are scaled,
// and Spray stays at least 1. At full size both factors are 1.
TValues Scaled(TValues values, TEffect effect, TSize from, TSize to)
{
    const double sx = double(to.width) / from.width, sy = double(to.height) / from.height;
    if (effect == TEffect::Spray)
        values.Value = std::max(1, HalfUp(sx * values.Value));
    if (effect == TEffect::ZoomBlur)
        values.Value = Round(sx * values.Value);
    return {values.Value,
            Round(sx * values.Distance),
            {Round(sx * values.Centre.x), Round(sy * values.Centre.y)}};
}

bool Apply(TqzImageVcl& img, const TBitmap& source, const TBitmap& alpha, const TEffectRun& run,
           const TValues& values, bool best)
{
    const auto [value, distance, centre] = values;
    switch (run.Effect) {
    case TEffect::Contrast:
        return SetLayerDBD1(img, 0, source, value);
    case TEffect::Brightness:
        return SetLayerLight(img, 0, source, value);
    case TEffect::Saturation:
        return SetLayerBHD1(img, 0, source, value);
    case TEffect::Hue:
        return SetLayerHSL(img, 0, value, 0, 0, source);
    case TEffect::Mosaic:
        return LayerToMosaic(img, 0, source, value);
    case TEffect::Noise:
        return LayerAddColors(img, 0, source, value, !run.ColoredNoise);
    case TEffect::Spray:
        return LayerSpray(img, 0, source, alpha, value);
    case TEffect::GaussBlur:
        // Works in place on the layer, which Render has just filled with the source.
        GaussBlur24(img.Layers[0].Data, value, img.Threads());
        return true;
    case TEffect::Median:
        return LayerZhongJianZhi(img, 0, source, value);
    case TEffect::Pinch:
        return LayerJiYa(img, 0, source, alpha, value, best);
    case TEffect::FishEye:
        return LayerFishEyeEff(img, 0, source, alpha, value / 100.0);
    case TEffect::Twist:
        return LayerTwist(img, 0, source, alpha, value);
    case TEffect::MotionBlur:
        return LayerDtBlur(img, 0, value, distance, source, alpha);
    case TEffect::ZoomBlur:
        return LayerZoomBlur(img, 0, source, alpha, value + 1, centre.x, centre.y, true);
    case TEffect::SpinBlur:
        return LayerRotateBlur(img, 0, source, alpha, value, centre.x, centre.y, true);
    }
    return false;
}

// These spread pixels but leave the alpha plane to others.
bool SpreadsColorsOnly(TEffect effect)
{
    return effect == TEffect::Mosaic || effect == TEffect::GaussBlur || effect == TEffect::Median;
}

// How visible a pixel must be to show. A blur spreads thin parts, such as letters, so far that half of it
// would make them vanish. At least `visible` pixels go on showing.
int LeastVisible(TEffect effect, const TBitmap& mask, int visible)
{
    const bool blurs = effect == TEffect::GaussBlur || effect == TEffect::MotionBlur ||
                       effect == TEffect::ZoomBlur || effect == TEffect::SpinBlur;
    if (!blurs)
        return 128;
    std::array<int, 256> counts{};
    for (int y = 0; y < mask.Height(); ++y)
        for (int x = 0; x < mask.Width(); ++x)
            ++counts[GreenOf(mask.Color(x, y))];
    // Lowers the threshold from 64 until enough pixels pass. If 100 were visible, 80 reach 64, 15
    // have 63 and 10 have 62, it stops at 62 with 105. It does not go below 1, so pixels with
    // alpha 0 stay clear.
    int least = 64, shown = std::accumulate(counts.begin() + least, counts.end(), 0);
    while (shown < visible && least > 1)
        shown += counts[--least];
    return least;
}

// `full` is the size that the values of the run are meant for.
void Render(const TShown& picture, TSize full, const TEffectRun& run, bool best,
            const std::function<void(TShown)>& take)
{
    const bool opaque = picture.Clear.Empty();
    RequireRoom(run.Frames, SizeOf(picture.Colors));
    const auto img = std::make_unique<TqzImageVcl>();
    img->UseMachineThreads();
    RequireMemory(img->AssignBitmap(opaque ? picture.Colors : WithAlpha(picture)));
    TqzLayer& layer = img->Layers[0];
    // Opaque pictures have no clear parts to fill, so filled stays empty and source refers to the
    // picture itself. The alpha is kept apart because effects may change the layer's own.
    const TBitmap alpha = layer.mark8, filled = opaque ? TBitmap() : Filled(picture.Colors, alpha, 1, true);
    const TBitmap& source = filled.Empty() ? picture.Colors : filled;
    int visible = 0;
    for (int y = 0; y < picture.Clear.Height(); ++y)
        visible += std::count(picture.Clear.Row(y), picture.Clear.Row(y) + picture.Clear.Width(), 0);
    for (int frame = 1; frame <= run.Frames; ++frame) {
        const TValues values = Scaled(ValuesOf(run, frame, full), run.Effect, full, SizeOf(source));
        const auto applied = [&](const TBitmap& from) {
            // Both planes are set anew on each call: the last effect may have changed the alpha,
            // and the move below has taken the colours away.
            layer.Data = from;
            layer.mark8 = alpha;
            const bool idle = run.Effect == TEffect::Pinch && values.Value == 0; // also gives false
            RequireMemory(Apply(*img, from, alpha, run, values, best) || idle);
            return std::move(layer.Data);
        };
        TShown made{applied(source)};
        if (!opaque) {
            // For effects that only treat colours, the mask goes through the same effect as if it
            // were a picture, so that its edges spread alike. This second run reuses the layer, so
            // the colours must be taken out before it.
            const TBitmap mask = SpreadsColorsOnly(run.Effect) ? applied(MaskOf(picture)) : layer.mark8;
            made.Clear = ClearPartsOf(mask, LeastVisible(run.Effect, mask, visible));
        }
        take(std::move(made));
    }
}
}

int TSweep::At(int frame, int frames) const
{
    // Comes first so that a run of a single frame gives Start and does not divide by zero. The
    // last frame gives exactly End. Between them, 1 to 10 over 4 frames gives 1, 4, 7 and 10; a
    // falling range works the same way with a negative step.
    if (frame == 1)
        return Start;
    return frame == frames
               ? End
               : Start + Round((static_cast<long double>(End) - Start) / (frames - 1) * (frame - 1));
}

void MakeEffectFrames(const TShown& picture, const TEffectRun& run, const std::function<void(TShown)>& take)
{
    Render(picture, SizeOf(picture.Colors), run, true, take);
}

void PreviewEffectFrames(const TBitmap& picture, TSize box, const TEffectRun& run,
                         const std::function<void(TBitmap)>& take)
{
    // Only colours are passed, so Clear is empty and the preview is rendered as opaque.
    Render({PreviewPicture(picture, box)}, SizeOf(picture), run, false,
           [&](TShown frame) { take(std::move(frame.Colors)); });
}

TBitmap PreviewPicture(const TBitmap& picture, TSize box)
{
    const TSize size = Fitted(SizeOf(picture), box);
    TBitmap fitted = TBitmap::Raw(size.width, size.height);
    StretchHalfTone(fitted, fitted.Box(), picture, picture.Box());
    return fitted;
}
}
