/*
 * Draws layers and masks as small pictures at their place on the canvas. CellOf scales the whole
 * canvas into a cell, LayerBox maps a layer through that scale, and the two thumbnail functions
 * stretch the pixels into the box before Framed clips them to the canvas and adds the outline.
 */
#include "shell/thumbnails.h"

#include "platform/canvas.h"
#include "platform/numbers.h"

#include <QPainter>

namespace kvimage
{
// The larger ratio wins, so the whole canvas fits and is centred. For 800 x 300, across is 25 and
// down 12.5, so the scale is 25, top is 12 - 6 = 6 and the frame runs from (0, 6) to (32, 18).
TCell CellOf(const TqzImageVcl& img)
{
    const double across = double(img.PicWidth) / CellWidth, down = double(img.PicHeight) / CellHeight;
    const double s = std::max(across, down);
    if (across > down) {
        const int top = Round(CellHeight / 2 - img.PicHeight / s / 2);
        return {s, {0, top, CellWidth, Round(top + img.PicHeight / s)}};
    }
    const int left = Round(CellWidth / 2 - img.PicWidth / s / 2);
    return {s, {left, 0, Round(left + img.PicWidth / s), CellHeight}};
}

TRect LayerBox(const TqzImageVcl& img, int index, const TCell& cell)
{
    const TqzLayer& layer = img.Layers[index];
    // An adjustment layer takes the canvas size instead of its own.
    const int width = layer.IsAdjustment() ? img.PicWidth : layer.Width();
    const int height = layer.IsAdjustment() ? img.PicHeight : layer.Height();
    const int left = Round(layer.lx / cell.Scale) + cell.Frame.left;
    const int top = Round(layer.ly / cell.Scale) + cell.Frame.top;
    return {left, top, left + Round(width / cell.Scale), top + Round(height / cell.Scale)};
}

static TRect Inner(const TRect& box)
{
    return {box.left + 1, box.top + 1, box.right - 1, box.bottom - 1};
}

// The picture where the coverage lets it show, with a black outline, all inside the canvas frame.
static QImage Framed(const TBitmap& picture, const TBitmap& coverage, const TRect& box, const TCell& cell)
{
    QImage result(CellWidth, CellHeight, QImage::Format_ARGB32);
    result.fill(Qt::transparent);
    // A layer may reach beyond the canvas; the intersection also keeps x and y inside the cell.
    const TRect visible = Intersection(box, cell.Frame);
    for (int y = visible.top; y < visible.bottom; y++)
        for (int x = visible.left; x < visible.right; x++) {
            const TPixel pixel = picture.Pixel(x, y);
            result.setPixel(x, y, qRgba(pixel.r, pixel.g, pixel.b, coverage.Row(y)[x]));
        }
    if (!visible.Empty()) {
        QPainter painter(&result);
        // With a one-pixel pen, drawRect covers one pixel more than the given width and height.
        painter.drawRect(visible.left, visible.top, visible.Width() - 1, visible.Height() - 1);
    }
    return result;
}

QImage LayerThumbnail(const TqzImageVcl& img, int index)
{
    const TqzLayer& layer = img.Layers[index];
    const TCell cell = CellOf(img);
    const TRect box = LayerBox(img, index, cell);
    TBitmap picture(CellWidth, CellHeight), coverage(CellWidth, CellHeight, 8);
    // A box up to two pixels wide or high has no inside left, so only its outline is drawn.
    if (!Inner(box).Empty() && !layer.Data.Empty()) {
        StretchHalfTone(picture, Inner(box), layer.Data, layer.Data.Box());
        StretchHalfTone(coverage, Inner(box), layer.mark8, layer.mark8.Box());
    }
    return Framed(picture, coverage, box, cell);
}

QImage MaskThumbnail(const TqzImageVcl& img, int index)
{
    const TqzLayer& layer = img.Layers[index];
    if (!layer.UseMark || layer.Mark.Empty())
        return {};
    const TCell cell = CellOf(img);
    const TRect box = LayerBox(img, index, cell);
    TBitmap picture(CellWidth, CellHeight);
    if (!Inner(box).Empty())
        StretchPlain(picture, Inner(box), layer.Mark, layer.Mark.Box());
    return Framed(picture, TBitmap(CellWidth, CellHeight, 8), box, cell);
}
}
