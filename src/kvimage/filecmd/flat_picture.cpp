/*
 * Turns a layered document into one flat bitmap in a chosen colour depth, or in the depth
 * remembered from its file. Most depths start from the picture blended with the background colour;
 * 32 bits keep the alpha channel instead. Reductions to a palette are tried and then compared
 * pixel by pixel, so an exact palette is preferred to an approximate one. RememberDepth() stores
 * what InRememberedDepth() reads at the next save. Lack of memory is reported through
 * RequireMemory(), not through an empty result.
 */
#include "filecmd/flat_picture.h"

#include "codecs/gif.h"
#include "formats/export_bitmaps.h"
#include "layerstyle/layer_style.h"
#include "link/exchange.h"
#include "model/blend.h"
#include "platform/memory.h"
#include "raster/quantize.h"

#include <new>

namespace kvimage
{
TBitmap OnBackground(TqzImageVcl& img, bool selection)
{
    TBitmap flat;
    // The conversion runs only if the picture could be made; a failure of either step ends in the
    // same exception.
    RequireMemory((selection ? outSelBitmap(img, flat, true) : img.OutBitmap(flat, true)) &&
                  BmpTo24bitEx(flat, img.backColor));
    return flat;
}

// True when the one layer is exactly the picture. Then even the colours of transparent pixels can be saved.
static bool IsPlain(const TqzImageVcl& img)
{
    // Read before the layer count is checked, so the document must have at least one layer.
    const TqzLayer& layer = img.Layers[0];
    return img.LayerCount == 1 && !HasEffects(layer) && !layer.UseMark && !layer.IsAdjustment() &&
           layer.nShow && layer.AC == bmNormal && layer.Transparency == 1 && layer.lx == 0 && layer.ly == 0 &&
           layer.Width() == img.PicWidth && layer.Height() == img.PicHeight;
}

TBitmap WithAlpha(TqzImageVcl& img)
{
    TBitmap flat;
    RequireMemory(img.OutBitmap(flat, false));
    return flat;
}

static bool LookAlike(const TBitmap& a, const TBitmap& b)
{
    // Compares colours, not stored values, so the two may differ in bit depth and palette. Both
    // must have the same size.
    for (int y = 0; y < a.Height(); ++y)
        for (int x = 0; x < a.Width(); ++x)
            if (a.Color(x, y) != b.Color(x, y))
                return false;
    return true;
}

// Nothing when a picture has more than 256 colours.
static std::optional<TBitmap> InOwnColors(const TBitmap& flat)
{
    TBitmap picture = ReduceColors(flat, OptimizedPalette(flat), false);
    // The comparison does the counting: if a palette of 256 entries could not hold every colour,
    // some pixel has changed.
    return LookAlike(picture, flat) ? std::optional(std::move(picture)) : std::nullopt;
}

// Reduces a picture to 1 or 4 bits. It gets a palette of its own colours when only that keeps every pixel,
// otherwise the standard one.
static TBitmap WithFewColors(const TBitmap& flat, int bits)
{
    TBitmap few = flat;
    few.SetBits(bits);
    const TPalette own = OptimizedPalette(flat, 1 << bits);
    const TBitmap entries = ReduceColors(flat, own, false, 1 << bits);
    // Keeps the standard palette if it is already exact, and also if the picture's own 2 or 16
    // colours would lose something too.
    if (LookAlike(few, flat) || !LookAlike(entries, flat))
        return few;
    few.SetPalette(own);
    // The pixels are joined with |= below, so the bytes have to start at zero.
    few.Fill(0);
    for (int y = 0; y < few.Height(); ++y)
        for (int x = 0; x < few.Width(); ++x)
            few.Row(y)[x * bits / 8] |= uint8_t(entries.Row(y)[x] << (8 - bits - x * bits % 8));
    return few;
}

TBitmap InDepth(TqzImageVcl& img, TDepth depth)
{
    TBitmap picture;
    if (depth == Grey8) {
        RequireMemory(OutHD8bitBitmap(img, picture));
        return picture;
    }
    if (depth == Bits32) {
        // Blending would lose the colours under clear pixels, so a document that is just one plain
        // layer gives its own pixels.
        if (!IsPlain(img))
            return WithAlpha(img);
        RequireMemory(img.OutLayerBitmapWithMask(0, img.backColor, picture));
        return picture;
    }
    picture = OnBackground(img);
    if (depth == Bits8) {
        // Up to 256 colours are kept exactly; only a richer picture gets the approximating
        // palette.
        auto exact = InOwnColors(picture);
        return exact ? std::move(*exact) : ReduceColors(picture, CreateYh256Pal(picture, false), false);
    }
    if (depth <= Bits4)
        return WithFewColors(picture, depth == Bits1 ? 1 : 4);
    picture.SetBits(depth == Bits16 ? 16 : 24);
    return picture;
}

void RememberDepth(TqzImageVcl& img, TDepth depth)
{
    constexpr int bits[] = {1, 4, 8, 8, 16, 24, 32};
    // Indexed by TDepth. Both 8 bit depths give 8, so the next line keeps them apart.
    img.BmpPixelF = bits[depth];
    img.bmphd8bit = depth == Grey8;
    // A palette left from the opened file would take precedence over the new depth in
    // InRememberedDepth().
    img.bmppal.reset();
}

static bool HasRealTransparency(const TBitmap& picture)
{
    int partial = 0, clear = 0, solid = 0;
    for (int y = 0; y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x) {
            const int alpha = picture.Pixels32(y)[x].a;
            ++(alpha == 0 ? clear : alpha == 255 ? solid : partial);
            // A few stray pixels do not count: it takes 201 partly clear ones, or 31 clear and 31
            // solid ones. A picture that is clear throughout gives false.
            if (partial > 200 || (clear > 30 && solid > 30))
                return true;
        }
    return false;
}

// A file that was opened keeps its palette while that has all colours of the picture. New colours get as many
// bits as they need.
static TBitmap WithOpenedPalette(const TBitmap& flat, int bits, const TPalette& palette)
{
    // Only 8 bits use the palette of the file; fewer bits choose between the standard palette and
    // the picture's own colours. If a 16 colour picture now has 40 colours it is saved with 8
    // bits, and beyond 256 it stays as it is.
    TBitmap picture = bits == 8 ? ReduceColors(flat, palette, false) : WithFewColors(flat, bits);
    return LookAlike(picture, flat) ? picture : InOwnColors(flat).value_or(flat);
}

TBitmap InRememberedDepth(TqzImageVcl& img, const QString& path)
{
    if (IsExchangeFile(path)) // the frame comes back as the user sees it
        return img.BackType == 0 ? WithAlpha(img) : OnBackground(img);
    // Comes before the switch, because an opened palette matters more than the bit count alone.
    if (img.bmppal)
        return WithOpenedPalette(OnBackground(img), img.BmpPixelF, *img.bmppal);
    switch (img.BmpPixelF) {
    case 1:
        return InDepth(img, Bits1);
    case 4:
        return InDepth(img, Bits4);
    case 8:
        return InDepth(img, img.bmphd8bit ? Grey8 : Bits8);
    // TDepth has no value for 15 bits, so this depth is made here.
    case 15: {
        TBitmap picture = OnBackground(img);
        picture.SetBits(15);
        return picture;
    }
    case 16:
        return InDepth(img, Bits16);
    case 32:
        return InDepth(img, Bits32);
    default:
        // A ground that is neither clear nor white is meant to be seen, so the picture is then
        // blended with it even under an exchange name.
        const bool colored = img.BackType != 0 && img.backColor != clWhite;
        if (HasExchangeName(path) && !colored)
            if (TBitmap picture = WithAlpha(img); HasRealTransparency(picture))
                return picture;
        return OnBackground(img);
    }
}
}
