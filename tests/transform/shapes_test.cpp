#include "support/golden.h"
#include "transform/shapes.h"

#include <gtest/gtest.h>

namespace
{
using TWarp = bool (*)(TqzImageVcl&, int, const TBitmap&, const TBitmap&, bool, bool, TColor);
using TWarpEdge = bool (*)(TqzImageVcl&, int, const TBitmap&, const TBitmap&, bool, bool, TColor, bool);
using TWarpLayout = bool (*)(TqzImageVcl&, int, const TBitmap&, const TBitmap&, bool, bool, TColor, uint8_t);
using TTrapezoid = bool (*)(TqzImageVcl&, int, const TBitmap&, const TBitmap&, bool, bool, TColor, uint8_t,
                            int);
using TBothWays = bool (*)(TqzImageVcl&, int, const TBitmap&, const TBitmap&, TColor, bool, bool, bool);

TOperation Warp(TWarp warp)
{
    return [=](TScene& s) { return warp(s.img, s.index, s.src, s.src8, s.Bool(0), s.Bool(1), s.Color(2)); };
}

TOperation Warp(TWarpEdge warp)
{
    return [=](TScene& s) {
        return warp(s.img, s.index, s.src, s.src8, s.Bool(0), s.Bool(1), s.Color(2), s.Bool(3));
    };
}

TOperation Warp(TWarpLayout warp)
{
    return [=](TScene& s) {
        return warp(s.img, s.index, s.src, s.src8, s.Bool(0), s.Bool(1), s.Color(2), s.Int(3));
    };
}

TOperation Warp(TTrapezoid warp)
{
    return [=](TScene& s) {
        return warp(s.img, s.index, s.src, s.src8, s.Bool(0), s.Bool(1), s.Color(2), s.Int(3), s.Int(4));
    };
}

TOperation Warp(TBothWays warp)
{
    return [=](TScene& s) {
        return warp(s.img, s.index, s.src, s.src8, s.Color(0), s.Bool(1), s.Bool(2), s.Bool(3));
    };
}
}

TEST(Shapes, MatchTheTable)
{
    CheckTable("transform.tsv",
               {{"LayerToLingXingH", Warp(LayerToLingXingH)},
                {"LayerToLingXingV", Warp(LayerToLingXingV)},
                {"LayerToEllipseH", Warp(LayerToEllipseH)},
                {"LayerToEllipseV", Warp(LayerToEllipseV)},
                {"LayerToSanjiaoXingV", Warp(LayerToSanjiaoXingV)},
                {"LayerToPingXingSiBanXingH", Warp(LayerToPingXingSiBanXingH)},
                {"LayerToPingXingSiBanXingV", Warp(LayerToPingXingSiBanXingV)},
                {"LayerToTiXingH", Warp(LayerToTiXingH)},
                {"LayerToTiXingV", Warp(LayerToTiXingV)},
                {"LayerToTiXingHV", Warp(LayerToTiXingHV)},
                {"LayerToEllipseEx", Warp(LayerToEllipseEx)},
                {"LayerToLingXingEx", Warp(LayerToLingXingEx)},
                {"layerToPingXingSiBianXingEx",
                 [](TScene& s) {
                     return layerToPingXingSiBianXingEx(s.img, s.index, s.src, s.src8, s.Bool(0), s.Bool(1),
                                                        s.Color(2), s.Int(3), s.Int(4));
                 }}},
               13);
}
