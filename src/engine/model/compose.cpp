/*
 * Builds the flat 24-bit picture of a document. The updating and drawing methods all end in
 * Composite, which clips the wanted area and cuts it into strips for the threads. A strip gets its
 * background first and then the layers from the bottom up, since blending and adjustments work on
 * what is already drawn. The checkerboard must fit the canvas before the strips start, because
 * they only read it.
 */
#include "model/compose.h"

#include "layerstyle/effects.h"
#include "model/blend.h"
#include "platform/numbers.h"
#include "platform/threads.h"

void DrawLayers(const TqzImageVcl& img, TBitmap& bmp, const TRect& clip, const TDrawPixels& pixels)
{
    for (int i = 0; i < img.LayerCount; ++i) {
        const TqzLayer& layer = img.Layers[i];
        // At opacity 0 a layer still counts if its effects keep their own opacities; only its
        // pixels are left out then.
        if (!layer.nShow || (layer.Transparency == 0 && !layer.nNotStyleTm))
            continue;
        // This changes the pixels drawn so far, so it must come after all lower layers. The kind
        // is passed on counted from lkInvert: lkCurve, 107, becomes 6.
        if (layer.IsAdjustment()) {
            AdjustBitmap(layer, layer.nType - lkInvert, layer.Transparency, bmp, clip,
                         layer.UseMark ? &layer.Mark : nullptr);
            continue;
        }
        DrawEffectsBelow(img, i, bmp, clip);
        if (layer.Transparency != 0)
            pixels(i, clip);
        DrawEffectsAbove(img, i, bmp, clip);
    }
}

// The result points into the mask or into `row`, so it holds only until either changes. x and y
// must not be negative, as only the far edges are checked. For a mask 100 wide, x = 90 and count =
// 30, 10 pixels come from the mask and 20 are white.
const TPixel* MaskRow(const TqzLayer& layer, int x, int y, int count, std::vector<TPixel>& row)
{
    const TBitmap& mask = layer.Mark;
    const int covered = y < mask.Height() ? Clamp(mask.Width() - x, 0, count) : 0;
    if (covered == count)
        return mask.Pixels(y) + x;
    row.assign(count, PixelOf(clWhite));
    if (covered > 0)
        std::copy_n(mask.Pixels(y) + x, covered, row.begin());
    return row.data();
}

// The mean of the three channels is the weight: alpha 200 under a grey of 128 gives 200 x 384 /
// 765, rounded to 100. The two rows must not overlap.
static KV_FAST void Weigh(uint8_t* __restrict alpha, const TPixel* mask, int count)
{
    for (int i = 0; i < count; ++i)
        alpha[i] =
            uint8_t(RoundInRange(alpha[i] * double(float((mask[i].r + mask[i].g + mask[i].b) / 765.0))));
}

void MaskAlpha(const TqzLayer& layer, int x, int y, int count, uint8_t* alpha)
{
    const TBitmap& mask = layer.Mark;
    // Here x may be negative: x = -5, count = 20 and a mask 10 wide give 5 to 15, the mask's
    // pixels 0 to 9. The others keep their alpha, as under white.
    const int first = std::max(0, -x), last = std::min(count, mask.Width() - x);
    if (layer.UseMark && y >= 0 && y < mask.Height() && first < last)
        Weigh(alpha + first, mask.Pixels(y) + x + first, last - first);
}

namespace
{
// The rows that are composited at once stay in the processor's cache while all layers pass over them.
constexpr int StripBytes = 1 << 18;

bool FitsCanvas(const TqzImageVcl& img, const TBitmap& bmp)
{
    return bmp.Width() == img.PicWidth && bmp.Height() == img.PicHeight;
}

void DrawBackground(const TqzImageVcl& img, TBitmap& bmp, const TRect& clip)
{
    const TPixel color = PixelOf(img.backColor);
    // With a background colour, only the first row is filled; the others are copied from it, so
    // the top row has to come first.
    for (int y = clip.top; y < clip.bottom; ++y) {
        TPixel* const row = bmp.Pixels(y);
        const uint8_t* const back = img.BackBmp.Row(y);
        if (img.BackType == 0)
            for (int x = clip.left; x < clip.right; ++x)
                row[x] = {back[x], back[x], back[x]};
        else if (y == clip.top)
            std::fill(row + clip.left, row + clip.right, color);
        else
            std::copy_n(bmp.Pixels(clip.top) + clip.left, clip.Width(), row + clip.left);
    }
}

void DrawLayerPixels(const TqzLayer& layer, int index, TBitmap& bmp, const TRect& clip, uint8_t opacity)
{
    // The cut with the layer's box keeps x and sy from going below 0, as MaskRow needs.
    const TRect area = Intersection(clip, layer.Data.Box().Moved(layer.lx, layer.ly));
    const int x = area.left - layer.lx;
    std::vector<TPixel> masked;
    for (int y = area.top; y < area.bottom; ++y) {
        const int sy = y - layer.ly;
        const uint8_t* const alpha = layer.mark8.Row(sy) + x;
        TPixel* const target = bmp.Pixels(y) + area.left;
        const TPixel* const source = layer.Data.Pixels(sy) + x;
        // Seeded for each row with its place on the canvas, so the noise doesn't depend on which
        // strip or thread draws it.
        SeedDissolve(index, area.left, y);
        if (layer.UseMark)
            LoopAcPixelWithMask(alpha, target, source, MaskRow(layer, x, sy, area.Width(), masked),
                                area.Width(), opacity, layer.AC);
        else
            LoopAcPixel(alpha, target, source, area.Width(), opacity, layer.AC);
    }
}

// Draws the document inside `area`. `opacity` turns the opacity of a layer into a byte.
bool Composite(TqzImageVcl& img, TBitmap& bmp, const TRect& area, uint8_t (*opacity)(double))
{
    if (bmp.Bits() != 24 || (!FitsCanvas(img, img.BackBmp) && !img.RedrawBackBmp()))
        return false;
    const TRect canvas = Intersection({0, 0, img.PicWidth, img.PicHeight}, Intersection(area, bmp.Box()));
    // Nothing to draw counts as success, and the width is no longer 0 in the division below.
    if (canvas.Empty())
        return true;
    // A canvas 1920 wide takes 5760 bytes a row, which makes strips of 45 rows. A very wide one
    // still gets one row.
    const int height = std::max(1, StripBytes / (3 * canvas.Width()));
    RunStrips(canvas.Height(), height, img.Threads(), [&](int first, int last) {
        const TRect strip{canvas.left, canvas.top + first, canvas.right, canvas.top + last};
        DrawBackground(img, bmp, strip);
        DrawLayers(img, bmp, strip, [&](int i, const TRect& clip) {
            DrawLayerPixels(img.Layers[i], i, bmp, clip, opacity(img.Layers[i].Transparency));
        });
    });
    return true;
}

// These two round differently on purpose: 30 % is 77 in the whole picture and 76 in a part of it.
uint8_t WholeOpacity(double value)
{
    // The float nearest to 0.3 lies a little above it, so the product is just over 76.5 and
    // becomes 77.
    return Clamp255(HalfUp(static_cast<float>(value) * 255.0));
}

uint8_t PartOpacity(double value)
{
    return Clamp255(Round(value * 255));
}

}

bool TqzImageVcl::UpdateShowBmp()
{
    return Attempt([&] {
        // The new bitmap needs no clearing, as the background covers the whole canvas first.
        if (!FitsCanvas(*this, ShowBmp))
            ShowBmp = TBitmap::Raw(PicWidth, PicHeight);
        return DrawImageToBitmap(ShowBmp);
    });
}

bool UpdateShowBmpRows(TqzImageVcl& img, int top, int bottom)
{
    // WholeOpacity, not PartOpacity, makes these rows match the rest of the composite.
    return Attempt([&] { return Composite(img, img.ShowBmp, {0, top, img.PicWidth, bottom}, WholeOpacity); });
}

bool TqzImageVcl::UpdateShowBmpRect(TRect Rct)
{
    return FitsCanvas(*this, ShowBmp) ? DrawImageToBitmapRect(ShowBmp, Rct) : UpdateShowBmp();
}

bool TqzImageVcl::DrawImageToBitmap(TBitmap& bmp)
{
    return DrawImageToBitmapThread(bmp);
}

bool TqzImageVcl::DrawImageToBitmapThread(TBitmap& bmp)
{
    // Stores the clamped number: a ThreadCount of 40 becomes 16.
    if (CanUseThread)
        ThreadCount = Threads();
    return Attempt([&] { return Composite(*this, bmp, bmp.Box(), WholeOpacity); });
}

bool TqzImageVcl::DrawImageToBitmapRect(TBitmap& bmp, TRect Rct)
{
    // Rct is in canvas coordinates, and so is bmp, whose pixel (0, 0) is the canvas corner.
    return Attempt([&] { return Composite(*this, bmp, Rct, PartOpacity); });
}
