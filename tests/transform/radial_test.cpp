#include "support/golden.h"
#include "transform/radial.h"

#include <gtest/gtest.h>

namespace
{
using TKernel = bool (*)(const TBitmap&, TBitmap&, int, int);

TOperation Kernel(int bits, TKernel kernel)
{
    return [=](TScene& s) { return kernel(bits == 8 ? s.src8 : s.src, s.dst, s.Int(0), 2); };
}

template <class F> TOperation Pinch(F pinch)
{
    return [=](TScene& s) { return pinch(s.img, s.index, s.src, s.src8, s.Int(0), s.Bool(1)); };
}

template <class F> TOperation Polar(F polar)
{
    return [=](TScene& s) { return polar(s.img, s.index, s.src, s.src8, s.Color(0), s.Int(1), s.Bool(2)); };
}
}

TEST(Radial, MatchesTheTable)
{
    CheckTable("transform.tsv",
               {{"jiyaorg", Kernel(24, jiyaorg)},
                {"jiyaorg8bit", Kernel(8, jiyaorg8bit)},
                {"jiya", Kernel(24, jiya)},
                {"jiya8bit", Kernel(8, jiya8bit)},
                {"jiyaBest", Kernel(24, jiyaBest)},
                {"jiyaBest8bit", Kernel(8, jiyaBest8bit)},
                {"LayerJiYa", Pinch(LayerJiYa)},
                {"LayerJiYaWithSelrgn", Pinch(LayerJiYaWithSelrgn)},
                {"LayerJZB", Polar(LayerJZB)},
                {"LayerJZBWithSelrgn", Polar(LayerJZBWithSelrgn)}},
               10);
}
