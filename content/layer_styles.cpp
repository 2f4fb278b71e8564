/*
 * Makes the ready-made layer styles and writes each to its own file. A preset is a name and a
 * function; the function gets a new TDress and calls its methods, which set effects on layer 0 of
 * the picture that TDress owns. Save then writes the style of that layer, so the effects must be
 * set before it. A save that fails throws, so the presets after it are not written.
 */
#include "content.h"

#include "layerstyle/layer_style.h"
#include "layerstyle/style_file.h"
#include "model/blend.h"

#include <numeric>
#include <stdexcept>

namespace
{
// Takes a colour as 0xRRGGBB: 0x3A4658 is split into 0x3A, 0x46 and 0x58. Red is not masked, so
// the value must not exceed 0xFFFFFF.
constexpr TColor Rgb(int value)
{
    return ColorOf(value >> 16, value >> 8 & 255, value & 255);
}

// A straight contour. It is switched off, but ready for users who want to bend it.
TContour Straight()
{
    static constexpr TPoint points[] = {{0, 255}, {255, 0}};
    // Entry i holds i, the identity. Both tables are static, so they live until the program ends,
    // whether the contour copies them or points to them.
    static const auto values = [] {
        std::array<uint8_t, 256> table;
        std::iota(table.begin(), table.end(), uint8_t(0));
        return table;
    }();
    return {false, points, values};
}

// A layer that puts on effects. Opacities are in per cent.
class TDress
{
public:
    // The effects and Save address this layer as number 0, so it has to exist before they are
    // called.
    TDress() { img.CreatePicLayers(true, clWhite, 24, 8, 8); }

    void Shadow(int opacity, int dx, int dy, int size, int color = 0, uint8_t mode = bmMultiply)
    {
        SetLayerProjection1(img, 0, mode, opacity, dx, dy, 0, size, Rgb(color), Straight());
    }
    // A shadow of the layer together with a stroke of this width.
    void WideShadow(int opacity, int stroke)
    {
        // Stroke 5 gives the pair 5 and 10, so the size stays 5 above the stroke width. This sets
        // the same effect as Shadow; a preset uses one or the other.
        SetLayerProjection1(img, 0, bmMultiply, opacity, 1, 3, stroke, stroke + 5, clBlack, Straight());
    }
    void InnerShadow(int opacity, int dx, int dy, int size, int color = 0)
    {
        SetLayerInnerProjection(img, 0, bmMultiply, opacity, dx, dy, 0, size, Rgb(color), Straight());
    }
    void Glow(int opacity, int spread, int size, int color)
    {
        SetLayerOutLight(img, 0, bmNormal, opacity, spread, size, Rgb(color), Straight());
    }
    void InnerGlow(int opacity, int size, int color, uint8_t mode = bmScreen)
    {
        SetLayerInnerLight(img, 0, mode, opacity, 0, size, Rgb(color), Straight());
    }
    void Bevel(int light, int dark, int offset, int size, int darkcolor = 0)
    {
        SetLayerInnerBevel(img, 0, bmScreen, bmMultiply, light, dark, offset, offset, 0, size, clWhite,
                           Rgb(darkcolor), Straight());
    }
    void Stroke(int size, int color)
    {
        SetLayerDrawFrame(img, 0, bmNormal, 100, 0, size, Rgb(color), Straight());
    }
    void Color(int color)
    {
        img.Layers[0].nColorAddSet = {bmNormal, {}, Rgb(color), 100, {}, 0};
        img.Layers[0].nColorAdd = true;
    }
    // Evenly spread colours. Style 0 runs across, style 1 down.
    void Gradient(std::initializer_list<int> colors, int style = 1)
    {
        SetLayerShade(img, 0, bmNormal, 100, style, Stops(colors), false, 0);
    }
    void StrokeGradient(std::initializer_list<int> colors, int style = 1)
    {
        SetLayerShadeFrameBmp(img, 0, style, Stops(colors), false, 0);
    }
    void Pattern(const TBitmap& tile) { SetLayerDesign(img, 0, bmNormal, 100, tile); }

    void Save(const QString& filename) const
    {
        if (!SaveLayerStyle(img, 0, filename))
            throw std::runtime_error("cannot write " + filename.toStdString());
    }

private:
    TqzImageVcl img;

    static std::vector<TColorListRcd> Stops(std::initializer_list<int> colors)
    {
        std::vector<TColorListRcd> stops;
        // Five colours have four gaps between them, so each stop gets 1 / 4 = 0.25. There must be
        // at least two colours: a single one would divide by zero.
        for (const int color : colors)
            stops.push_back({Rgb(color), 0, 1.0 / double(colors.size() - 1)});
        return stops;
    }
};

// Diagonal stripes that meet at the edges of the tile.
TBitmap Stripes(int size, int first, int second)
{
    TBitmap tile(size, size);
    // x + y is the same along a diagonal, and the remainder carries on over the edge: with size
    // 16, x = 15 in row 0 gives 15 and the next tile starts at 0 again. The first colour covers
    // remainders 0 to 7, the second 8 to 15.
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            tile.Pixels(y)[x] = PixelOf(Rgb((x + y) % size < size / 2 ? first : second));
    return tile;
}

struct TPreset
{
    const char* name;
    // A plain function pointer, so the lambda of a preset must not capture anything.
    void (*dress)(TDress& layer);
};

constexpr TPreset Presets[] = {
    {"柔和投影", [](TDress& l) { l.Shadow(55, 4, 5, 8); }},
    {"立体投影",
     [](TDress& l) {
         l.Shadow(100, 4, 4, 0, 0x3A4658, bmNormal);
         l.Stroke(1, 0x3A4658);
     }},
    {"贴纸",
     [](TDress& l) {
         l.Stroke(5, 0xFFFFFF);
         // The second number repeats the width of the stroke above; change both together.
         l.WideShadow(45, 5);
     }},
    {"霓虹灯",
     [](TDress& l) {
         l.Color(0xFFFFFF);
         // Normal mode, because screening onto the white laid on above would leave it white.
         l.InnerGlow(70, 3, 0xFF2E9A, bmNormal);
         l.Stroke(2, 0xFF2E9A);
         l.Glow(70, 2, 18, 0xFF2E9A);
     }},
    {"浮雕",
     [](TDress& l) {
         l.Bevel(85, 55, 2, 4);
         l.Shadow(50, 2, 3, 5);
     }},
    {"黄金",
     [](TDress& l) {
         l.Gradient({0xFFF6C2, 0xF2B632, 0xA8650C, 0xFFE48A, 0xD08A18});
         l.Bevel(80, 60, 1, 3, 0x5A2E00);
         l.Stroke(1, 0x7A4A08);
         l.Shadow(60, 2, 3, 5, 0x2A1600);
     }},
    {"白银",
     [](TDress& l) {
         l.Gradient({0xFFFFFF, 0xC4CCD6, 0x98A2AE, 0xF8FAFC, 0xB4BEC8});
         l.Bevel(80, 55, 1, 3, 0x1C2430);
         l.Stroke(1, 0x4C5662);
         l.Shadow(60, 2, 3, 5);
     }},
    {"彩虹",
     [](TDress& l) {
         l.Gradient({0xF0433A, 0xFF9A1F, 0xFFE03B, 0x3DBB57, 0x2B8CE6, 0x8A4FD3}, 0);
         l.Stroke(3, 0xFFFFFF);
         l.WideShadow(45, 3);
     }},
    {"火焰",
     [](TDress& l) {
         l.Gradient({0xFFF7B0, 0xFFC21A, 0xF2540C, 0xA80F06});
         l.Stroke(1, 0xB82A08);
         l.Glow(60, 1, 14, 0xFF6A00);
         l.InnerShadow(50, 0, -2, 4, 0x7A1000);
     }},
    {"玻璃",
     [](TDress& l) {
         l.Gradient({0xE8F7FF, 0x8CCBF2, 0x4FA3DC, 0xB5E2FA});
         l.InnerGlow(80, 4, 0xFFFFFF);
         l.Bevel(70, 35, 1, 3, 0x0A4A78);
         l.Stroke(1, 0x3E86B8);
         l.Shadow(45, 2, 4, 8, 0x08304C);
     }},
    {"凹陷",
     [](TDress& l) {
         l.Color(0xC9CED6);
         l.InnerShadow(75, 2, 3, 5, 0x20262E);
         // Normal mode, as multiplying by white would change nothing.
         l.Shadow(100, 1, 1, 0, 0xFFFFFF, bmNormal);
     }},
    {"糖果",
     [](TDress& l) {
         l.Pattern(Stripes(16, 0xF4476B, 0xFFF4F6));
         l.InnerShadow(45, 1, 2, 5, 0x6A0A24);
         l.Stroke(2, 0xC41F45);
         l.Shadow(45, 2, 3, 6);
     }},
    {"冰雪",
     [](TDress& l) {
         l.Gradient({0xFFFFFF, 0xDDF1FC, 0x8FC6E8});
         l.InnerGlow(90, 5, 0xFFFFFF, bmNormal);
         l.Stroke(2, 0x4B93C4);
         l.Glow(70, 1, 12, 0xBFE6FF);
     }},
    {"渐变描边",
     [](TDress& l) {
         l.Color(0xFFFFFF);
         l.Stroke(4, 0x2B8CE6);
         l.StrokeGradient({0x2BC0E6, 0x7A4FE0, 0xF0438A}, 0);
         l.WideShadow(30, 4);
     }},
};
}

void MakeLayerStyles(const QString& folder)
{
    for (const TPreset& preset : Presets) {
        // A new layer for each preset, or the effects of the one before would stay on.
        TDress layer;
        preset.dress(layer);
        layer.Save(folder + preset.name + ".style");
    }
}

void MakeNullStyle(const QString& program)
{
    // No effect is set, so the file holds the style of a layer as it was created.
    TDress().Save(program + "null.style");
}
