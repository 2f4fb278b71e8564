/*
 * Grows, shrinks, turns, scales and shears the selection, and reports its bounds. Resize draws a
 * shape anew from moved points, while a plain mask is resampled. The mask transforms build a new
 * mask and then put it in place of the old one, and those that start from the selection keep the
 * mask's size, so what passes its edge is lost. They do not touch nPts; RefRgnPts traces the
 * outline again.
 */
#include "model/selection.h"

#include "platform/canvas.h"
#include "platform/numbers.h"
#include "raster/masks.h"
#include "raster/resample.h"
#include "raster/rotate.h"

namespace
{
// Moves a coordinate away from the centre, or towards it when the value is negative.
int Spread(int place, int centre, int value)
{
    // With centre 10 and value 3, place 4 becomes 1 and 16 becomes 19; a place on the centre
    // stays.
    if (place < centre)
        place -= value;
    if (place > centre)
        place += value;
    return place;
}

void SpreadPoints(std::vector<TPoint>& points, int value)
{
    // The centre is fixed before the first point moves. Points shift by a set distance on each
    // axis and are not scaled.
    const TRect box = BoxAround(points);
    const TPoint centre{box.left + box.Width() / 2, box.top + box.Height() / 2};
    for (TPoint& point : points)
        point = {Spread(point.x, centre.x, value), Spread(point.y, centre.y, value)};
}

// The part of a mask that is transformed: the selected box without its last row and column.
TRect TakenBox(const TBitmap& mask)
{
    // The result is at least one pixel wide and high, even for an empty box, so callers must test
    // for an empty selection first.
    const TRect box = SelectedBox(mask);
    return {box.left, box.top, std::max(box.right - 1, box.left + 1), std::max(box.bottom - 1, box.top + 1)};
}

void StretchMask(TSelRgn& sel, int value)
{
    const TRect box = TakenBox(sel.nRgn);
    const TRect to{box.left - value, box.top - value, box.right + value, box.bottom + value};
    TkvBitmapEx mask = EmptyMask(sel.nRgn.Box());
    // Shrinking by 5 leaves nothing of a box 10 pixels wide, and the mask then stays empty.
    if (!to.Empty())
        StretchHalfTone(mask, to, sel.nRgn, box);
    sel.nRgn = std::move(mask);
}

// Grows the selection, or shrinks it when the value is negative. The points of a shape are moved, then it is
// drawn anew on the current layer; a mask is stretched.
template <class F> bool Resize(TqzImageVcl& img, int value, F movecorners)
{
    TSelRgn& sel = img.SelRgn;
    if (!sel.nSeled)
        return false;
    return Attempt([&] {
        if (sel.nType == skMask) {
            if (SelectedBox(sel.nRgn).Empty())
                return false;
            StretchMask(sel, value);
            return true;
        }
        TSelRgn shape = ShapeOn(img, img.CurrID);
        auto& points = shape.nRgnPts;
        // These kinds can have many points, which all move about their centre; other shapes are
        // set by two corners.
        if (shape.nType == skPolygon || shape.nType == skCurve)
            SpreadPoints(points, value);
        else if (points.size() >= 2)
            movecorners(points[0], points[1]);
        Replace(sel, MakeSelection(img, img.CurrID, std::move(shape), 0, 0, 0, sel.nOptimize));
        return true;
    });
}
}

bool TqzImageVcl::KuozhanSelrgn(int value)
{
    return Resize(*this, value, [&](TPoint& a, TPoint& b) {
        a = {a.x - value, a.y - value};
        b = {b.x + value, b.y + value};
    });
}

bool TqzImageVcl::ShouSuoSelRgn(int value)
{
    return Resize(*this, -value, [&](TPoint& a, TPoint& b) {
        // The second corner is worked out from the new first one, so the two can meet but not
        // cross: 10 and 30 shrunk by 5 give 15 and 25, by 15 they give 15 and 15.
        a = {std::min(b.x - value, a.x + value), std::min(b.y - value, a.y + value)};
        b = {std::max(a.x, b.x - value), std::max(a.y, b.y - value)};
    });
}

bool TqzImageVcl::RevolveSelrgn(int value)
{
    if (!SelRgn.nSeled || SelectedBox(SelRgn.nRgn).Empty())
        return false;
    return Attempt([&] {
        const TRect box = TakenBox(SelRgn.nRgn);
        TBitmap turned;
        if (!Revolvebmp8bit(PartOfMask(SelRgn.nRgn, box), turned, value, clBlack, Work()))
            return false;
        const auto centred = [](int start, int before, int now) {
            // Keeps the middle in place: a start of 40 with a width that grows from 20 to 30
            // becomes 35. A part that begins at the mask's edge stays there.
            return start > 0 ? std::max(0, start - (now - before) / 2) : start;
        };
        TkvBitmapEx mask = EmptyMask(SelRgn.nRgn.Box());
        TCanvas(mask).Draw(centred(box.left, box.Width(), turned.Width()),
                           centred(box.top, box.Height(), turned.Height()), turned);
        SelRgn.nRgn = std::move(mask);
        SelRgn.nType = skMask;
        return true;
    });
}

bool TqzImageVcl::ZoomSelRgn(float value)
{
    return Attempt([&] {
        const int width = SelRgn.nRgn.Width(), height = SelRgn.nRgn.Height();
        const int Nw = Round(width * double(value)), Nh = Round(height * double(value));
        TBitmap zoomed;
        if (!qzZoomBmpBest8(SelRgn.nRgn, zoomed, Nw, Nh, Work()))
            return false;
        TkvBitmapEx mask = EmptyMask(SelRgn.nRgn.Box());
        // The whole mask is scaled about its middle. At a width of 100, half size is drawn from 25
        // on, and double size from -50, which cuts off both sides.
        TCanvas(mask).Draw((width - Nw) / 2, (height - Nh) / 2, zoomed);
        SelRgn.nRgn = std::move(mask);
        SelRgn.nType = skMask;
        return true;
    });
}

void TqzImageVcl::FindSelrgnMaxandMinPoint(TPoint& MaxV, TPoint& MinV) const
{
    if (!SelRgn.nSeled)
        return;
    const TRect box = SelectedBox(SelRgn.nRgn);
    // In mask pixels, with the last selected pixel included in MaxV. For an empty mask the minimum
    // is the mask's size and the maximum is zero.
    MinV = box.Empty() ? TPoint{SelRgn.nRgn.Width(), SelRgn.nRgn.Height()} : TPoint{box.left, box.top};
    MaxV = box.Empty() ? TPoint{} : TPoint{box.right - 1, box.bottom - 1};
}

bool TqzImageVcl::SelRgnToPingXingSiBianXingEx(const TBitmap& SrcBmp, TColor bkCor, int HValue, int VValue)
{
    if (!SelRgn.nSeled)
        return false;
    return Attempt([&] {
        TBitmap sheared;
        if (!ShearBitmap8(SrcBmp, sheared, bkCor, HValue, VValue))
            return false;
        // The new mask comes from SrcBmp alone; the old one is not read, and it stays if the
        // shearing fails.
        SelRgn.nRgn = std::move(sheared);
        return true;
    });
}
