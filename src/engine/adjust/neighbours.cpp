/*
 * Computes new pixels from their neighbours to emboss, sharpen, soften or blur a layer or its
 * selection. The effects are small functions that take a TSpot, read places around it through
 * Nearest and return one pixel. The entry points only choose an effect and the runner that carries
 * it over the pixels. The choice of runner matters: with InOrder the results feed into later
 * pixels.
 */
#include "adjust/adjust.h"
#include "adjust/frame.h"

namespace
{
// channel(a, b) for each channel of two pixels
template <class F> TPixel Each(TPixel a, TPixel b, F channel)
{
    return {channel(a.b, b.b), channel(a.g, b.g), channel(a.r, b.r)};
}

// ---- Emboss: what lies away from the light is taken from the pixel

template <class F> auto AgainstNeighbour(uint8_t direction, F channel)
{
    return [=](const TSpot& spot) {
        // An unknown direction leaves the pixel as the layer holds it.
        if (direction >= std::size(Directions))
            return spot.old;
        const TPoint way = Directions[direction];
        return Each(spot.from, Nearest(spot.source, spot.x + way.x, spot.y + way.y), channel);
    };
}

auto Emboss(uint8_t grey, uint8_t direction)
{
    // Equal pixels give plain grey, and a negative result is mirrored rather than cut to 0. With p
    // 20, n 200 and grey 128 the sum is -52 and the result 52.
    return AgainstNeighbour(direction, [=](int p, int n) { return Clamp255(std::abs(p - n + grey)); });
}

auto ColorEmboss(uint8_t weight, uint8_t direction)
{
    // The factors differ by one, so even areas keep their colour. Weight 3 with p 100 and n 90
    // gives 300 - 180 = 120; weight 1 changes nothing and weight 0 gives the neighbour itself.
    return AgainstNeighbour(direction,
                            [=](int p, int n) { return Clamp255(std::abs(weight * p - (weight - 1) * n)); });
}

// Neighbours on the lit side, for light from the top to the bottom left; the other directions are their
// opposites.
constexpr TPoint Lit[4][3] = {
    {{-1, -1}, {0, -1}, {1, -1}}, {{-1, -1}, {-1, 0}}, {{-1, -1}, {-1, 0}, {-1, 1}}, {{-1, 0}, {-1, 1}}};

auto StrongEmboss(uint8_t grey, uint8_t direction)
{
    return [=](const TSpot& spot) {
        if (direction >= std::size(Directions))
            return spot.old;
        // Kept as int because three differences can take the sum far outside a byte; clamping
        // waits until all are added. Grey 128 with three lit neighbours of 140 and three dark ones
        // of 120 gives 188.
        int b = grey, g = grey, r = grey;
        for (const TPoint lit : Lit[direction % 4]) {
            const int dx = direction < 4 ? lit.x : -lit.x, dy = direction < 4 ? lit.y : -lit.y;
            // Rows of Lit with two points are filled up with {0, 0}. For that point light and dark
            // are the same pixel, so it adds nothing.
            const TPixel light = Nearest(spot.source, spot.x + dx, spot.y + dy),
                         dark = Nearest(spot.source, spot.x - dx, spot.y - dy);
            b += light.b - dark.b;
            g += light.g - dark.g;
            r += light.r - dark.r;
        }
        return TPixel{Clamp255(b), Clamp255(g), Clamp255(r)};
    };
}

// ---- Sharpen: away from the upper left neighbour

auto Sharpened(double strength)
{
    return [=](const TSpot& spot) {
        // Strength scales the difference to the neighbour: 0.5 with p 100 and n 80 gives 110, and
        // even areas stay as they are.
        return Each(spot.from, Nearest(spot.source, spot.x - 1, spot.y - 1),
                    [=](int p, int n) { return Clamp255(Round(p + strength * (p - n))); });
    };
}

// ---- Soften and blur: means of neighbours. InOrder, each pixel sees what has become of those above it and
// to its left, which smears them to the lower right.

template <const auto& Neighbours>
constexpr auto MeanOf = [](const TSpot& spot) {
    int b = 0, g = 0, r = 0;
    for (const TPoint to : Neighbours) {
        const TPixel p = Nearest(spot.source, spot.x + to.x, spot.y + to.y);
        b += p.b;
        g += p.g;
        r += p.r;
    }
    constexpr int count = std::size(Neighbours);
    // Integer division drops the fraction, so a sum of 101 over four neighbours gives 25. A mean
    // of bytes fits a byte again.
    return TPixel{uint8_t(b / count), uint8_t(g / count), uint8_t(r / count)};
};

constexpr TPoint Block[] = {{-1, -1}, {0, -1}, {1, -1}, {-1, 0}, {0, 0}, {1, 0}, {-1, 1}, {0, 1}, {1, 1}};
// Unlike Block, this leaves out the pixel itself, so its own value has no part in the mean.
constexpr TPoint Cross[] = {{0, -1}, {-1, 0}, {1, 0}, {0, 1}};
}

bool LayerFudiao(TqzImageVcl& img, int index, const TBitmap& SrcBmp, uint8_t value, uint8_t opn)
{
    return OnLayer(img, index, SrcBmp, Emboss(value, opn));
}

bool LayerfudiaoWithSelRgn(TqzImageVcl& img, int index, const TBitmap& SrcBmp, uint8_t value, uint8_t opn)
{
    return OnAlignedSelection(img, index, SrcBmp, Emboss(value, opn));
}

bool LayerFudiao2(TqzImageVcl& img, int index, const TBitmap& SrcBmp, uint8_t value, uint8_t opn)
{
    return OnLayer(img, index, SrcBmp, StrongEmboss(value, opn));
}

bool LayerFudiaoWithSelrgn2(TqzImageVcl& img, int index, const TBitmap& SrcBmp, uint8_t value, uint8_t opn)
{
    return OnAlignedSelection(img, index, SrcBmp, StrongEmboss(value, opn));
}

bool LayerCaiSeFuDiao(TqzImageVcl& img, int index, const TBitmap& SrcBmp, uint8_t Value, uint8_t opn)
{
    return OnLayer(img, index, SrcBmp, ColorEmboss(Value, opn));
}

bool LayerCaiSeFuDiaoWithSelRgn(TqzImageVcl& img, int index, const TBitmap& SrcBmp, uint8_t Value,
                                uint8_t opn)
{
    return OnAlignedSelection(img, index, SrcBmp, ColorEmboss(Value, opn));
}

bool LayerRuiHua(TqzImageVcl& img, int index, const TBitmap& SrcBmp, uint8_t Value)
{
    return OnLayer(img, index, SrcBmp, Sharpened(Value / 10.0));
}

// A selection is sharpened more strongly than a whole layer.
bool LayerRuiHuaWithSelRgn(TqzImageVcl& img, int index, const TBitmap& SrcBmp, uint8_t Value)
{
    // The added 1 sharpens even at Value 0. Value 5 gives strength 1.5, where the whole layer gets
    // 0.5.
    return OnSelection(img, index, SrcBmp, Sharpened(Value / 10.0 + 1));
}

bool LayerRouhua(TqzImageVcl& img, int index)
{
    return OnLayer(img, index, MeanOf<Block>);
}

bool LayerRouhuaWithSelrgn(TqzImageVcl& img, int index)
{
    return OnFullSelection(img, index, MeanOf<Block>);
}

bool LayerRouhua1(TqzImageVcl& img, int index)
{
    return InOrder(WholeLayer, img, index, PixelsOf(img, index), MeanOf<Block>);
}

bool LayerRouhuaWithSelrgn1(TqzImageVcl& img, int index)
{
    return InOrder(Selection, img, index, PixelsOf(img, index), MeanOf<Block>);
}

bool LayerBlur(TqzImageVcl& img, int index)
{
    // Take a lone 200 on black, away from the edges. The pixels above and to the left become 50
    // first, so its own place becomes (50 + 50) / 4 = 25, where unchanged neighbours would give 0.
    return InOrder(WholeLayer, img, index, PixelsOf(img, index), MeanOf<Cross>);
}

bool LayerBlurWithSelRgn(TqzImageVcl& img, int index)
{
    return InOrder(Selection, img, index, PixelsOf(img, index), MeanOf<Cross>);
}
