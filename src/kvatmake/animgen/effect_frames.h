#pragma once
// Effect animations: one effect on one picture, again and again, while its values run through a range.

#include "animation/playing.h"

#include <functional>

namespace kvatmake
{
enum class TEffect
{
    Contrast = 1,
    Brightness,
    Saturation,
    Hue,
    Mosaic,
    Noise,
    Spray,
    GaussBlur,
    Median,
    Pinch,
    FishEye,
    Twist,
    MotionBlur,
    ZoomBlur,
    SpinBlur
};

// A value that runs from Start to End. Start may be the greater one.
struct TSweep
{
    int Start = 0, End = 0;
    int At(int frame, int frames) const; // frames count from 1
};

struct TEffectRun
{
    TEffect Effect;
    TSweep Value;
    int Frames;
    TSweep Distance = {10, 100}; // of the motion blur
    TPoint From = {}, To = {};   // the path of the centre of a zoom or spin blur
    bool ColoredNoise = true;
};

// A menu item: its command and caption, the limits of the value and the initial settings.
struct TEffectItem
{
    const char *Handler, *Caption;
    int Min, Max;
    TEffectRun Run;
};
inline constexpr TEffectItem EffectItems[] = {
    {"N55Click", "对比度动画", -128, 256, {TEffect::Contrast, {-60, 128}, 6}},
    {"N56Click", "亮度动画", -255, 255, {TEffect::Brightness, {-60, 128}, 6}},
    {"N57Click", "饱和度动画", -255, 500, {TEffect::Saturation, {-100, 500}, 10}},
    {"N59Click", "色相动画", -180, 180, {TEffect::Hue, {-180, 180}, 10}},
    {"N60Click", "马赛克动画", 1, 100, {TEffect::Mosaic, {1, 10}, 10}},
    {"N61Click", "添加杂色动画", 1, 100, {TEffect::Noise, {1, 100}, 10}},
    {"N62Click", "喷溅动画", 1, 300, {TEffect::Spray, {1, 100}, 10}},
    {"N63Click", "高斯模糊动画", 1, 30, {TEffect::GaussBlur, {1, 10}, 10}},
    {"N67Click", "中间值模糊动画", 1, 10, {TEffect::Median, {1, 6}, 6}},
    {"N72Click", "收缩/膨胀动画", -100, 100, {TEffect::Pinch, {-50, 50}, 10}},
    {"N73Click", "鱼眼效果动画", 1, 100, {TEffect::FishEye, {100, 10}, 10}},
    {"N71Click", "旋转扭曲效果动画", -255, 255, {TEffect::Twist, {100, 10}, 10}},
    {"N64Click", "动感模糊效果动画", -90, 90, {TEffect::MotionBlur, {-90, 90}, 10}},
    {"N65Click", "缩放模糊效果动画", 1, 300, {TEffect::ZoomBlur, {1, 90}, 10}},
    {"N66Click", "旋转模糊效果动画", 1, 360, {TEffect::SpinBlur, {1, 60}, 10}},
};

// Makes the frames and hands them to `take`, in order. Clear pixels move and blur with the others.
void MakeEffectFrames(const TShown& picture, const TEffectRun& run, const std::function<void(TShown)>& take);
// The same with a small picture of 24 bits that fits into the box. Values in pixels are scaled with it.
void PreviewEffectFrames(const TBitmap& picture, TSize box, const TEffectRun& run,
                         const std::function<void(TBitmap)>& take);
// The small picture that PreviewEffectFrames works on.
TBitmap PreviewPicture(const TBitmap& picture, TSize box);
}
