/*
 * Cuts bitmaps out of a document: a layer, the grey composite, or the selected part of either.
 * Each result grows in a local bitmap and reaches the caller's only as the last step. The
 * selection exports crop to the box of the selected pixels and scale the alpha by the selection.
 */
#include "formats/export_bitmaps.h"

#include "model/channels.h"
#include "model/selection.h"
#include "raster/planes.h"

namespace
{
// Scales one 0 to 255 value by another, rounded to the nearest: 128 and 127 give (16256 + 127) /
// 255 = 64, where plain division gives 63.
uint8_t Weighted(int alpha, int selected)
{
    return uint8_t((alpha * selected + 127) / 255);
}
}

bool OutLayerBitmap(const TqzImageVcl& img, int index, TColor, TBitmap& bmp)
{
    return Attempt([&] {
        const TqzLayer& layer = img.Layers[index];
        bmp = Joined(layer.Data, layer.mark8, img.Threads());
        return true;
    });
}

bool OutHD8bitBitmap(TqzImageVcl& img, TBitmap& bmp)
{
    return Attempt([&] {
        TBitmap flat;
        if (!img.OutBitmap(flat, true))
            return false;
        BmpTo24bitEx(flat, img.backColor);
        TBitmap out = TBitmap::Raw(flat.Width(), flat.Height(), 8);
        for (int y = 0; y < out.Height(); ++y)
            std::transform(flat.Pixels(y), flat.Pixels(y) + flat.Width(), out.Row(y), LumaOf);
        bmp = std::move(out);
        return true;
    });
}

bool outLayerSelBitmap(const TqzImageVcl& img, int index, TBitmap& Bmp)
{
    const TSelRgn& sel = img.SelRgn;
    if (!sel.nSeled)
        return false;
    return Attempt([&] {
        const TqzLayer& layer = img.Layers[index];
        // Offset from the selection mask to the layer's own coordinates. With the mask at canvas x
        // 50 and the layer at 20, dx is 30, and layer column 35 reads mask column 5.
        const int dx = sel.Lx - layer.lx, dy = sel.Ly - layer.ly;
        const TRect box = Intersection(SelectedBox(sel.nRgn).Moved(dx, dy), layer.Data.Box());
        if (box.Empty())
            return false;
        TBitmap out = TBitmap::Raw(box.Width(), box.Height(), 32);
        for (int y = box.top; y < box.bottom; ++y)
            for (int x = box.left; x < box.right; ++x)
                out.Pixels32(y - box.top)[x - box.left] = WithAlpha(
                    layer.Data.Pixel(x, y), Weighted(layer.mark8.Row(y)[x], sel.nRgn.Row(y - dy)[x - dx]));
        Bmp = std::move(out);
        return true;
    });
}

bool outSelBitmap(TqzImageVcl& img, TBitmap& Bmp, bool to24bit)
{
    const TSelRgn& sel = img.SelRgn;
    if (!sel.nSeled)
        return false;
    return Attempt([&] {
        TBitmap flat;
        if (!img.OutBitmap(flat, to24bit))
            return false;
        // The mask is indexed with the same x and y as the flat picture, so its box can crop both.
        const TkvBitmapEx mask = MaskIn(sel, flat.Box());
        const TRect box = SelectedBox(mask);
        if (box.Empty())
            return false;
        const TPixel back = PixelOf(img.backColor);
        TBitmap out = TBitmap::Raw(box.Width(), box.Height(), 32);
        for (int y = box.top; y < box.bottom; ++y)
            for (int x = box.left; x < box.right; ++x) {
                const int selected = mask.Row(y)[x];
                const TPixel32 p = flat.Pixels32(y)[x];
                // The box also encloses unselected pixels. They get the background colour at alpha
                // 0, so the picture's own colours there do not leave with the export.
                out.Pixels32(y - box.top)[x - box.left] =
                    selected ? WithAlpha(WithoutAlpha(p), Weighted(p.a, selected)) : WithAlpha(back, 0);
            }
        Bmp = std::move(out);
        return true;
    });
}
