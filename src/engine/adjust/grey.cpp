/*
 * Turns a layer grey by giving the three channels of a pixel one level, computed from that pixel
 * alone. Grey selects the rule once per call and hands it to the frame for the whole layer or the
 * selection.
 */
#include "adjust/grey.h"

#include "adjust/frame.h"

static bool Grey(TReach reach, TqzImageVcl& img, int index, TGreyRule rule)
{
    const auto by = [&](auto level) {
        return On(reach, img, index, PixelsOf(img, index), [=](TPixel p) { return Same(level(p)); });
    };
    switch (rule) {
    case grWeighted:
        return by([](TPixel p) { return LumaOf(p); });
    case grLargest:
        return by([](TPixel p) { return std::max({p.r, p.g, p.b}); });
    case grMedian:
        // Red held between the other two is the middle value: 200, 50 and 120 give 120.
        return by([](TPixel p) { return Clamp(p.r, std::min(p.g, p.b), std::max(p.g, p.b)); });
    case grSmallest:
        return by([](TPixel p) { return std::min({p.r, p.g, p.b}); });
    case grMean:
        return by([](TPixel p) { return (p.r + p.g + p.b) / 3; });
    // Any value other than grRed and grGreen that gets here takes blue.
    default:
        return by([=](TPixel p) { return rule == grRed ? p.r : rule == grGreen ? p.g : p.b; });
    }
}

bool DoHuiDuhua(TqzImageVcl& img, int index, TGreyRule rule)
{
    return Grey(WholeLayer, img, index, rule);
}

bool DoHuiDuHuaSel(TqzImageVcl& img, int index, TGreyRule rule)
{
    return Grey(Selection, img, index, rule);
}
