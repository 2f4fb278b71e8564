/*
 * Moves selection masks and shapes between the coordinates of the canvas, a layer and the mask
 * itself. A mask lies on the canvas at Lx and Ly, and the points of a drawn shape count from that
 * same corner, so a change of frame must shift both. SelectionOn joins these steps and returns a
 * new selection, while Replace and KeepBeside change an existing one. AddCoverage and AddMask are
 * the base on which smooth shapes are drawn.
 */
#include "model/selection.h"

#include "model/size.h"
#include "raster/masks.h"

#include <cstring>

TRect CanvasFrame(const TqzImageVcl& img)
{
    return {0, 0, img.PicWidth, img.PicHeight};
}

TRect LayerFrame(const TqzImageVcl& img, int index)
{
    const TqzLayer& layer = img.Layers[index];
    return layer.IsAdjustment() ? CanvasFrame(img) : layer.Data.Box().Moved(layer.lx, layer.ly);
}

TRect MaskFrame(const TSelRgn& sel)
{
    return sel.nRgn.Box().Moved(sel.Lx, sel.Ly);
}

TRect SelectedBox(const TBitmap& mask)
{
    const auto empty = [](const uint8_t* from, const uint8_t* to) {
        // If the first byte is 0 and each byte equals the next, all are 0. The test for an empty
        // range must come first, or the length would wrap around.
        return from == to || (*from == 0 && std::memcmp(from, from + 1, std::size_t(to - from - 1)) == 0);
    };
    const auto selected = [](uint8_t value) { return value != 0; };
    // Starts inside out, with left at the width and right at 0, so the first row with a selection
    // is searched in full. If it selects columns 3 to 5, the box becomes 3 to 6, and later rows
    // are checked just outside that.
    TRect box{mask.Width(), 0, 0, 0};
    for (int y = 0; y < mask.Height(); ++y) {
        const uint8_t* const row = mask.Row(y);
        const uint8_t* const end = row + mask.Width();
        if (empty(row, end))
            continue;
        if (box.bottom == 0)
            box.top = y;
        box.bottom = y + 1;
        // Only columns outside the box can still enlarge it.
        if (!empty(row, row + box.left))
            box.left = int(std::find_if(row, row + box.left, selected) - row);
        // Searches backwards from the end of the row; base() lies one past the last selected
        // pixel, which is the exclusive right edge.
        if (!empty(row + box.right, end))
            box.right =
                int(std::find_if(std::reverse_iterator(end), std::reverse_iterator(row + box.right), selected)
                        .base() -
                    row);
    }
    // A mask without a selection leaves the box inside out, so a plain empty one is returned.
    return box.Empty() ? TRect{} : box;
}

TRect SelectedPart(const TqzImageVcl& img, int index)
{
    const TqzLayer& layer = img.Layers[index];
    const TSelRgn& sel = img.SelRgn;
    // With the mask at 10 and the layer at 4, mask column 0 is layer column 6.
    return Intersection(SelectedBox(sel.nRgn).Moved(sel.Lx - layer.lx, sel.Ly - layer.ly), layer.Data.Box());
}

TRect BoxAround(std::span<const TPoint> points)
{
    if (points.empty())
        return {};
    const auto [left, right] = std::ranges::minmax(points, {}, &TPoint::x);
    const auto [top, bottom] = std::ranges::minmax(points, {}, &TPoint::y);
    // A single point or a straight horizontal or vertical line gives a box without area, which
    // Empty() rejects.
    return {left.x, top.y, right.x, bottom.y};
}

TkvBitmapEx PartOfMask(const TBitmap& mask, const TRect& part)
{
    return PartOf(mask, part, clBlack);
}

TkvBitmapEx MaskIn(const TSelRgn& sel, const TRect& frame)
{
    return PartOfMask(sel.nRgn, frame.Moved(-sel.Lx, -sel.Ly));
}

TkvBitmapEx EmptyMask(const TRect& frame)
{
    TkvBitmapEx mask = TBitmap::Raw(frame.Width(), frame.Height(), 8);
    mask.Fill(0);
    return mask;
}

// nSeled, nIID and nPts stay at their defaults here; Replace later carries them over from the
// selection it overwrites.
TSelRgn ShapeOf(const TSelRgn& sel)
{
    TSelRgn shape;
    shape.nType = sel.nType;
    shape.nRgnPts = sel.nRgnPts;
    shape.nX1 = sel.nX1;
    shape.nY1 = sel.nY1;
    shape.nOptimize = sel.nOptimize;
    return shape;
}

TSelRgn EmptySelection(const TqzImageVcl& img, int index)
{
    const TRect frame = LayerFrame(img, index);
    TSelRgn made = ShapeOf(img.SelRgn);
    made.nType = skMask;
    made.nRgn = EmptyMask(frame);
    made.Lx = frame.left;
    made.Ly = frame.top;
    return made;
}

void MovePoints(TSelRgn& shape, int dx, int dy)
{
    for (TPoint& point : shape.nRgnPts)
        point = {point.x + dx, point.y + dy};
}

TSelRgn ShapeOn(const TqzImageVcl& img, int index)
{
    const TRect frame = LayerFrame(img, index);
    TSelRgn shape = ShapeOf(img.SelRgn);
    // From the selection's corner to the layer's: a point at 5 with Lx 20 and a layer at 12
    // becomes 13.
    MovePoints(shape, img.SelRgn.Lx - frame.left, img.SelRgn.Ly - frame.top);
    return shape;
}

TSelRgn SelectionOn(const TqzImageVcl& img, int index)
{
    const TSelRgn& sel = img.SelRgn;
    const TRect frame = LayerFrame(img, index);
    TSelRgn made;
    // Rectangles and masks are copied as they are. Other shapes in another frame are drawn again,
    // so parts that the old frame cut off can reappear.
    if (sel.nType == skRect || sel.nType == skMask || MaskFrame(sel) == frame)
        made = sel;
    else
        made = MakeSelection(img, index, ShapeOn(img, index), 0, 0, 0, sel.nOptimize);
    // MakeSelection answers with the canvas frame when a shape does not fit the layer. After the
    // cut the points no longer describe the mask, hence skMask.
    if (MaskFrame(made) != frame) {
        made.nRgn = MaskIn(made, frame);
        made.Lx = frame.left;
        made.Ly = frame.top;
        made.nType = skMask;
    }
    return made;
}

bool KeepBeside(TqzImageVcl& img, const TSelRgn& old)
{
    return Attempt([&] {
        TSelRgn& sel = img.SelRgn;
        const TRect frame = MaskFrame(sel), selected = SelectedBox(old.nRgn).Moved(old.Lx, old.Ly),
                    area = United(frame, Intersection(selected, CanvasFrame(img)));
        if (area == frame)
            return true;
        // The old mask goes in first and the present one over it, so inside its own frame the
        // present selection wins, including where it selects nothing.
        TkvBitmapEx mask = MaskIn(old, area);
        TCanvas(mask).Draw(frame.left - area.left, frame.top - area.top, sel.nRgn);
        sel.nRgn = std::move(mask);
        sel.Lx = area.left;
        sel.Ly = area.top;
        return true;
    });
}

void Replace(TSelRgn& sel, TSelRgn made)
{
    // These must be taken over before the last line overwrites `sel`.
    made.nSeled = sel.nSeled;
    made.nIID = sel.nIID;
    made.nPts = std::move(sel.nPts);
    sel = std::move(made);
}

void AddMask(TBitmap& mask, const TBitmap& more, TPoint place)
{
    for (int y = 0; y < more.Height(); ++y) {
        // Nothing is clipped here, so `more` must lie wholly inside `mask` at `place`. Sums stop
        // at 255: 200 and 100 give 255, not 44.
        uint8_t* const to = mask.Row(place.y + y) + place.x;
        const uint8_t* const from = more.Row(y);
        for (int x = 0; x < more.Width(); ++x)
            to[x] = uint8_t(std::min(255, to[x] + from[x]));
    }
}

void AddCoverage(TBitmap& mask, int factor, const TRect& box, const TDrawLarge& draw)
{
    // Enlarging just the visible part of the box bounds the memory, which grows with the square of
    // the factor.
    const TRect part = Intersection(box, mask.Box());
    if (part.Empty())
        return;
    TBitmap large = TBitmap::Raw(part.Width() * factor, part.Height() * factor, 8);
    large.Fill(0);
    // A part that begins at column 3 with factor 4 has its origin at 12; `draw` must subtract that
    // from its enlarged coordinates.
    draw(large, {part.left * factor, part.top * factor});
    (factor == 2 ? BoxReduce8x2 : factor == 3 ? BoxReduce8x3 : BoxReduce8x4)(large);
    AddMask(mask, large, {part.left, part.top});
}
