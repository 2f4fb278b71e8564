/*
 * Composes the incoming document while the open one is still untouched, then swaps layers, bitmaps
 * and fields, and redraws. The former content ends up in the other document.
 */
#include "formats/exchange.h"

bool TakePlace(TqzImageVcl& img, TqzImageVcl& other)
{
    other.BackBmp = TBitmap(other.PicWidth, other.PicHeight, 8);
    other.ShowBmp = TBitmap(other.PicWidth, other.PicHeight, 24);
    if (other.BackType == 0 && !other.RedrawBackBmp())
        return false;
    if (!other.UpdateShowBmp())
        return false;

    // Runs to the larger count, so with 2 and 5 layers five slots change places and none is left
    // behind.
    std::swap_ranges(img.Layers, img.Layers + std::max(img.LayerCount, other.LayerCount), other.Layers);
    std::swap(img.LayerCount, other.LayerCount);
    std::swap(img.BackBmp, other.BackBmp);
    std::swap(img.ShowBmp, other.ShowBmp);
    // These tuples hold references, so swapping them swaps the documents' own fields.
    auto fields = DocumentFields(img), otherfields = DocumentFields(other);
    fields.swap(otherfields);

    if (img.AutoSize) {
        img.ZoomValue = 1;
        img.View.width = img.PicWidth;
        img.View.height = img.PicHeight;
    }
    img.CanDraw = true;
    img.RefDraw();
    if (img.SelRgn.nSeled) {
        img.RefRgnPts();
        img.RefDraw();
        img.ReDrawSelRgn();
    }
    return true;
}
