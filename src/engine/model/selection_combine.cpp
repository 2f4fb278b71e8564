/*
 * Joins a new shape or a ready bitmap with the selection by a rule for each pixel of two 8-bit
 * masks, inverts the selection, or writes its selected part to a BMP file. The shape operations
 * hand Combine a frame and a rule; it makes the new mask apart, brings both masks to that frame,
 * mixes them and replaces SelRgn. The bitmap operations mix straight into the mask of SelRgn.
 */
#include "model/selection.h"

#include "codecs/bmp.h"
#include "platform/files.h"
#include "raster/masks.h"

namespace
{
// What a pixel becomes, from its old and its new value.
constexpr auto Sum = [](int o, int n) { return uint8_t(std::min(255, o + n)); };
constexpr auto OldWithoutNew = [](int o, int n) { return uint8_t(std::max(0, o - n)); };
constexpr auto NewWithoutOld = [](int o, int n) { return uint8_t(std::max(0, n - o)); };
constexpr auto Overlap = [](int o, int n) { return uint8_t(std::min(o, n)); };

// The mask gives the new values and takes the result, and its size sets the loops, so `old` must
// have at least as many rows and columns.
template <class F> void Mix(TBitmap& mask, const TBitmap& old, F mix)
{
    for (int y = 0; y < mask.Height(); ++y) {
        uint8_t* const to = mask.Row(y);
        const uint8_t* const from = old.Row(y);
        for (int x = 0; x < mask.Width(); ++x)
            to[x] = mix(from[x], to[x]);
    }
}

// Mixes a new shape with the selection. frame(old, new) is the canvas area that the result covers.
template <class Frame, class F>
bool Combine(TqzImageVcl& img, int index, int x, int y, uint8_t RC, bool clsst, Frame frame, F mix)
{
    // With nothing selected the new shape becomes the selection whatever the rule is, even for
    // subtraction and overlap.
    if (!img.SelRgn.nSeled)
        return img.CreateRgnBmp(index, x, y, RC, clsst);
    return Attempt([&] {
        TSelRgn made = MakeSelection(img, index, ShapeOf(img.SelRgn), x, y, RC, clsst);
        const TRect area = frame(MaskFrame(img.SelRgn), MaskFrame(made));
        if (area != MaskFrame(made))
            made.nRgn = MaskIn(made, area);
        Mix(made.nRgn, MaskIn(img.SelRgn, area), mix);
        made.Lx = area.left;
        made.Ly = area.top;
        // The mixed mask no longer follows from the points of a shape. As skMask it is stretched
        // on a resize, not drawn anew.
        made.nType = skMask;
        Replace(img.SelRgn, std::move(made));
        return true;
    });
}

// The selection holds the new shape, the bitmap the old selection in the same frame.
template <class F> bool CombineBitmap(TSelRgn& sel, const TBitmap& old, F mix)
{
    return Attempt([&] {
        if (old.Bits() == 8 && old.SameSize(sel.nRgn))
            Mix(sel.nRgn, old, mix);
        else
            Mix(sel.nRgn, PartOfMask(old, sel.nRgn.Box()), mix);
        return true;
    });
}
}

bool TqzImageVcl::AddRgnBmp(int index, int x, int y, uint8_t RC, bool clsst)
{
    const auto frame = [&](const TRect& old, const TRect& made) {
        // Moved from mask to canvas coordinates, to compare it with the new frame. A new frame of
        // 80 x 200 is narrower than an old one of 100 x 100, so the canvas is taken.
        const TRect selected = SelectedBox(SelRgn.nRgn).Moved(SelRgn.Lx, SelRgn.Ly);
        const bool fits = made.Width() >= old.Width() && made.Height() >= old.Height() &&
                          (selected.Empty() || Intersection(selected, made) == selected);
        return fits ? made : CanvasFrame(*this);
    };
    return Combine(*this, index, x, y, RC, clsst, frame, Sum);
}

bool TqzImageVcl::DelRgnBmp(int index, int x, int y, uint8_t RC, bool clsst)
{
    // Subtraction selects nothing outside the old mask, so the old frame is enough.
    const auto frame = [](const TRect& old, const TRect&) { return old; };
    return Combine(*this, index, x, y, RC, clsst, frame, OldWithoutNew);
}

bool TqzImageVcl::OverLopRgnBmp(int index, int x, int y, uint8_t RC, bool clsst)
{
    const auto frame = [&](const TRect&, const TRect&) { return CanvasFrame(*this); };
    return Combine(*this, index, x, y, RC, clsst, frame, Overlap);
}

bool TqzImageVcl::DelOverLopRgnBmp(int index, int x, int y, uint8_t RC, bool clsst)
{
    const auto frame = [](const TRect&, const TRect& made) { return made; };
    return Combine(*this, index, x, y, RC, clsst, frame, NewWithoutOld);
}

bool TqzImageVcl::AddBitmapToSel(const TBitmap& srcbmp)
{
    return CombineBitmap(SelRgn, srcbmp, Sum);
}

bool TqzImageVcl::DelBitmapToSel(const TBitmap& Srcbmp)
{
    // The bitmap counts as old, so the bitmap minus the selection remains: 255 there and 100 in
    // the mask give 155.
    return CombineBitmap(SelRgn, Srcbmp, OldWithoutNew);
}

bool TqzImageVcl::OverLopToSel(const TBitmap& Srcbmp)
{
    return CombineBitmap(SelRgn, Srcbmp, Overlap);
}

bool TqzImageVcl::DelOldBitmapToSel(const TBitmap& Srcbmp)
{
    // The other way round: the selection minus the bitmap.
    return CombineBitmap(SelRgn, Srcbmp, NewWithoutOld);
}

bool TqzImageVcl::NotSelRgnBmp(int index)
{
    if (!SelRgn.nSeled)
        return false;
    return Attempt([&] {
        const TRect frame = MaskFrame(SelRgn), canvas = CanvasFrame(*this);
        TSelRgn made;
        // A frame that juts out of the canvas fails this test, and SelectionOn supplies the mask
        // to invert.
        if (Intersection(frame, canvas) == frame) {
            made = ShapeOf(SelRgn);
            made.nRgn = MaskIn(SelRgn, canvas);
        } else {
            made = SelectionOn(*this, index);
        }
        InvertBmp8(made.nRgn);
        made.nType = skMask;
        Replace(SelRgn, std::move(made));
        return true;
    });
}

bool TqzImageVcl::SaveSelBitmapToFile(const QString& filename)
{
    const TRect box = SelectedBox(SelRgn.nRgn);
    return SelRgn.nSeled && !box.Empty() &&
           Attempt([&] { return ReplaceFile(filename, WriteBmp(PartOfMask(SelRgn.nRgn, box))); });
}
