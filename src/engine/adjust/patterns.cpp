/*
 * Lays repeated or generated patterns over a layer: textures, seamless and plain tiles, dots and
 * lines. Textures, dots and lines are functions of one colour pixel, while the two kinds of tile
 * work on colours and alpha together as 32-bit pixels. A seamless tile first draws and blurs its
 * weight masks, then mixes pixels by them. The entry points reject sizes that would make a
 * pattern's period zero, since places are found by remainders.
 */
#include "adjust/adjust.h"
#include "adjust/frame.h"
#include "platform/canvas.h"
#include "raster/blur.h"
#include "raster/resample.h"

namespace
{
// ---- Texture: a repeated picture whose middle grey changes nothing

auto Textured(const TBitmap& texture)
{
    // The texture is held by reference and must outlive the returned function; in AddTexture it
    // lives until On has returned. Texture level 148 on pixel 100 gives 120.
    return [&texture](const TSpot& spot) {
        const TPixel t = texture.Pixel(spot.x % texture.Width(), spot.y % texture.Height()), p = spot.from;
        return TPixel{Clamp255(t.b + p.b - 128), Clamp255(t.g + p.g - 128), Clamp255(t.r + p.r - 128)};
    };
}

bool AddTexture(TqzImageVcl& img, int index, const TBitmap& picture, TReach reach)
{
    // An empty picture has to be refused here, as Textured divides by its width and height.
    return !picture.Empty() && Attempt([&] {
        TBitmap texture = picture;
        texture.SetBits(24);
        return On(reach, img, index, PixelsOf(img, index), Textured(texture));
    });
}

// ---- Seamless tile: a part of the picture fades into another one by the weights of a soft mask

enum TSeams
{
    Horizontal,
    Vertical,
    Both,
    Rhombus
};

struct TFade
{
    TSize part; // at the top left
    TPixel32 (*into)(const TSpot32&);
    TBitmap weights;
};

TPixel32 OppositeQuarter(const TSpot32& spot)
{
    // With width 100, columns 0 to 49 of the upper left quarter read columns 49 to 98.
    return spot.source.Pixels32(spot.source.Height() / 2 + spot.y)[spot.source.Width() / 2 + spot.x - 1];
}

// The fades in the order in which they apply. Their weights are white around a blurred black shape.
std::vector<TFade> Fades(int seams, int width, int height, int edge, int threads)
{
    constexpr int WidestBlur = 200;
    // The blur radius is half the edge up to a limit: an edge of 100 gives 50, one of 600 gives
    // 200.
    const int radius = std::min(edge / 2, WidestBlur);
    std::vector<TFade> fades;
    const auto add = [&](TSize part, TPixel32 (*into)(const TSpot32&)) {
        // The canvas draws into a bitmap inside the vector, which may move when another fade is
        // added. Each canvas is used up within its own statement, so none is left by then.
        TCanvas canvas(fades.emplace_back(TFade{part, into, TBitmap(width, height, 8)}).weights);
        canvas.Brush.Color = clBlack;
        return canvas;
    };
    if (seams == Vertical || seams == Both)
        add({width, 2 * edge}, AcrossColumn).FillRect({0, edge, width, height - edge});
    // Comes after the vertical fade, so with Both it starts from pixels that are already mixed
    // there. An edge of 20 leaves columns 0 to 19 white before the blur and lets the fade reach
    // column 39.
    if (seams == Horizontal || seams == Both)
        add({2 * edge, height}, AcrossRow).FillRect({edge, 0, width - edge, height});
    // The rhombus joins the middles of the sides, but only the upper left quarter is changed.
    if (seams == Rhombus)
        add({width / 2, height / 2}, OppositeQuarter)
            .Polygon(std::array{TPoint{width / 2, 0}, TPoint{width, height / 2}, TPoint{width / 2, height},
                                TPoint{0, height / 2}});
    for (TFade& fade : fades) {
        if (radius == 0) // without a blur nothing has any weight
            fade.weights.Fill(0);
        GaussBlurMask8(fade.weights, radius, threads);
    }
    return fades;
}

TPixel32 Faded(TPixel32 from, TPixel32 to, float weight)
{
    // The result stays within a byte for weights from 0 to 1. With 100, 200 and weight 0.25 it is
    // 125.
    const auto mixed = [w = double(weight)](int a, int b) { return uint8_t(Round(a * (1 - w) + b * w)); };
    return {mixed(from.b, to.b), mixed(from.g, to.g), mixed(from.r, to.r), mixed(from.a, to.a)};
}

// A horizontal fade alone starts from the source, the others from what the layer holds.
auto Seamless(int seams, std::vector<TFade> fades, float opacity)
{
    return [=, fades = std::move(fades)](const TSpot32& spot) {
        TPixel32 pixel = spot.old;
        // Without fades, as for an unknown kind of seam, the old pixel comes back unchanged.
        for (const TFade& fade : fades)
            if (spot.x < fade.part.width && spot.y < fade.part.height)
                pixel = Faded(seams == Horizontal ? spot.source.Pixels32(spot.y)[spot.x] : pixel,
                              fade.into(spot), fade.weights.Row(spot.y)[spot.x] / 255.0 * opacity);
        return pixel;
    };
}

// ---- Dots and lines of one colour

// covered(x, y) tells where they are.
template <class F> auto Pattern(TColor color, int percent, F covered)
{
    return [=, opacity = Clamp255(Round(percent * 255 / 100.0))](const TSpot& spot) {
        if (!covered(spot.x, spot.y))
            return spot.old;
        // The pattern mixes by the mask itself. At 20 percent opacity is 51, and a mask of 128
        // leaves a weight of about 0.1, so colour 255 over 0 gives 26.
        const float mask = spot.mask / 255.0, weight = opacity / 255.0 * mask;
        const auto mixed = [=](int c, int old) {
            return uint8_t(Round(c * double(weight) + old * (1 - double(weight))));
        };
        return TPixel{mixed(BlueOf(color), spot.old.b), mixed(GreenOf(color), spot.old.g),
                      mixed(RedOf(color), spot.old.r)};
    };
}

auto Dots(int side, int margin, TColor color, int percent)
{
    // The margin lies on both sides of a dot. Side 4 and margin 3 make a cell of 10 with places 3
    // to 6 covered.
    const int cell = side + 2 * margin;
    return Pattern(color, percent, [=](int x, int y) {
        const auto inside = [=](int place) { return place >= margin && place < cell - margin; };
        return inside(x % cell) && inside(y % cell);
    });
}

auto Lines(int thickness, int gap, TColor color, int percent, bool vertical)
{
    // Thickness 2 and gap 3 repeat every 5 places and cover the first two. Vertical lines count
    // along x.
    return Pattern(color, percent,
                   [=](int x, int y) { return (vertical ? x : y) % (thickness + gap) < thickness; });
}
}

bool TextureToLayer(TqzImageVcl& img, int index, const TBitmap& Srcbmp)
{
    return AddTexture(img, index, Srcbmp, WholeLayer);
}

bool TextureToLayerWithSelrgn(TqzImageVcl& img, int index, const TBitmap& Srcbmp)
{
    return AddTexture(img, index, Srcbmp, Selection);
}

bool LayerWFTile(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcbmp1, int opn,
                 int nvalue, int ntm)
{
    const int width = srcbmp.Width(), height = srcbmp.Height(), edge = std::max(nvalue, 0);
    // Edges wider than half the picture would turn the black rectangle in Fades inside out. The
    // rhombus uses the edge only for its blur and needs no such limit.
    if (((opn == Horizontal || opn == Both) && edge > width / 2) ||
        ((opn == Vertical || opn == Both) && edge > height / 2))
        return false;
    return Attempt([&] {
        return OnPlanes(img, index, srcbmp, srcbmp1,
                        Seamless(opn, Fades(opn, width, height, edge, img.Threads()), ntm / 100.0));
    });
}

bool LayerTile(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcbmp1, int value)
{
    // A value of 0 or less gives size 0, which is refused below. Width 100 and value 3 make tiles
    // of 33, so column 99 starts a fourth copy.
    const int width = value > 0 ? srcbmp.Width() / value : 0,
              height = value > 0 ? srcbmp.Height() / value : 0;
    TBitmap colors, alpha;
    // The order matters: the index and sizes are checked before scaling, and the layer is written
    // only after both planes have been scaled.
    if (!Fits(img, index, srcbmp, srcbmp1) || width == 0 || height == 0 ||
        !qzZoomBmpBest(srcbmp, colors, width, height, img.Work()) ||
        !qzZoomBmpBest8(srcbmp1, alpha, width, height, img.Work()))
        return false;
    return Attempt([&] {
        TqzLayer& layer = img.Layers[index];
        Rewrite(Joined(colors, alpha, 1), layer.Data, layer.mark8, img.Threads(),
                [=](const TSpot32& spot) { return spot.source.Pixels32(spot.y % height)[spot.x % width]; });
        return true;
    });
}

bool LayerAddDianZhen(TqzImageVcl& img, int index, int nwidth, int nheight, TColor nColor, int nAlpha)
{
    // The sum is the cell size of Dots, which divides by it.
    return nwidth + 2 * nheight > 0 && OnLayer(img, index, Dots(nwidth, nheight, nColor, nAlpha));
}

bool LayerAddDianZhenWithSelrgn(TqzImageVcl& img, int index, int nwidth, int nheight, TColor nColor,
                                int nAlpha)
{
    return nwidth + 2 * nheight > 0 && UnderMask(img, index, Dots(nwidth, nheight, nColor, nAlpha));
}

bool LayerAddChouXian(TqzImageVcl& img, int index, int nwidth, int nheight, TColor nColor, int nAlpha,
                      int nStyle)
{
    return nwidth + nheight > 0 && OnLayer(img, index, Lines(nwidth, nheight, nColor, nAlpha, nStyle != 0));
}

bool LayerAddChouXianWithSelrgn(TqzImageVcl& img, int index, int nwidth, int nheight, TColor nColor,
                                int nAlpha, int nStyle)
{
    // As for a whole layer, the period of Lines must be above zero before it is used as a divisor.
    return nwidth + nheight > 0 && UnderMask(img, index, Lines(nwidth, nheight, nColor, nAlpha, nStyle != 0));
}
