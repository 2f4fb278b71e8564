// Shrink and bulge, red eye, white balance and patch.

#include "adjust/adjust.h"
#include "docwindow/document_window.h"
#include "docwindow/rubber_band.h"
#include "docwindow/selecting.h"
#include "model/compose.h"
#include "paint/painting.h"
#include "platform/memory.h"
#include "raster/blur.h"
#include "raster/clear_pixels.h"
#include "raster/masks.h"
#include "transform/radial.h"
#include "ui/cursors.h"
#include "ui/message.h"
#include "ui/picture_view.h"

namespace kvimage
{
namespace
{
// A part of an 8- or 24-bit plane. Beyond the plane's edge its nearest pixels are repeated.
TBitmap PartWithBorder(const TBitmap& plane, const TRect& box)
{
    TBitmap part = TBitmap::Raw(box.Width(), box.Height(), plane.Bits());
    WithPixelType(plane, [&]<class T>(T) {
        for (int y = 0; y < box.Height(); ++y) {
            // Clamping repeats the edge: with box.left = -3 the first four columns all read column
            // 0. The plane must not be empty.
            const T* const row = plane.RowAs<T>(Clamp(box.top + y, 0, plane.Height() - 1));
            for (int x = 0; x < box.Width(); ++x)
                part.RowAs<T>(y)[x] = row[Clamp(box.left + x, 0, plane.Width() - 1)];
        }
    });
    return part;
}

// Keeps the old pixels of a plane, in tiles, wherever a drag changes it.
class TBefore
{
public:
    // Has to be called before the plane is changed. A tile that is already kept is left alone, so
    // it holds the pixels from before the first change however often the drag passes over it.
    void Keep(const TBitmap& plane, const TRect& box)
    {
        const TRect part = Intersection(box, plane.Box());
        // Tiles start at multiples of Side: a part from row 300 on begins with the tile at 256. At
        // the right and bottom edge of the plane they are cut short.
        for (int y = part.top / Side * Side; y < part.bottom; y += Side)
            for (int x = part.left / Side * Side; x < part.right; x += Side)
                if (!tiles.contains({x, y}))
                    tiles.emplace(std::pair(x, y),
                                  PartOf(plane, Intersection({x, y, x + Side, y + Side}, plane.Box())));
    }
    // Exchanges the old pixels with those that the plane has now.
    void Swap(TBitmap& plane)
    {
        // A second call undoes the first. The plane must still have the size and depth that it had
        // in Keep.
        for (auto& [at, tile] : tiles)
            for (int y = 0; y < tile.Height(); ++y)
                std::swap_ranges(tile.Row(y), tile.Row(y) + tile.RowBytes(),
                                 plane.Row(at.second + y) + at.first * (plane.Bits() / 8));
    }

private:
    static constexpr int Side = 128;
    std::map<std::pair<int, int>, TBitmap> tiles;
};

// Warps the layer at every move. The undo step is recorded at the end, when its area is known.
class TPinchTool : public TTool
{
public:
    // The sign turns the strength of the option bar around: -1 shrinks, 1 bulges.
    explicit TPinchTool(int sign) : sign(sign) {}

    void Press(TForm2& document, const TToolEvent& event) override
    {
        if (!CanPaint(document))
            return;
        onmask = PaintsOnMask(document);
        // The dabs write to the mask directly, long before PaintLayer would complete it, so it has
        // to have its full size from the start.
        if (onmask)
            CompleteMask(document);
        layer = document.qzImg->CurrID;
        area = {};
        dn = true;
        Dab(document, event);
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        document.View().viewport()->setCursor(NamedCursor(crLight));
        if (dn)
            Dab(document, event);
    }

    void Release(TForm2& document, const TToolEvent&) override { Finish(document); }

    bool Busy() const override { return dn; }
    void Finish(TForm2& document) override
    {
        // Clearing the flag first makes a second call do nothing.
        if (!std::exchange(dn, false))
            return;
        TqzLayer& changed = document.qzImg->Layers[layer];
        // Taking the tiles out leaves both members empty for the next drag. On a mask the alpha
        // part has no tiles, so its swap changes nothing.
        TBefore pixels = std::exchange(oldpixels, {}), alpha = std::exchange(oldalpha, {});
        const auto swap = [&] {
            pixels.Swap(onmask ? changed.Mark : changed.Data);
            alpha.Swap(changed.mark8);
        };
        // Puts the old pixels back, so that the history records the state before the drag. The
        // callback then swaps once more and brings the warped pixels in again as the recorded
        // change.
        swap();
        (onmask ? PaintLayer : PaintPixels)(document, "挤压", QtRect(area),
                                            [&](const TPaintPlanes&) { swap(); });
    }

private:
    void Dab(TForm2& document, const TToolEvent& event)
    {
        TqzImageVcl& img = *document.qzImg;
        const TToolOptions& options = event.Options;
        const TPoint at = RealPoint(document, event), place = LayerPlace(document);
        const int side = options.PinchSize;
        // Centred on the pointer, in layer coordinates: a pointer at x = 100 over a layer at 20
        // with size 50 gives 55 to 105.
        const TRect square =
            TRect{0, 0, side, side}.Moved(at.x - place.x - side / 2, at.y - place.y - side / 2);
        area = United(area, square);
        TqzLayer& changed = img.Layers[layer];
        // A dab wholly off the plane has nothing to warp, and PartWithBorder would only repeat
        // edge pixels.
        if (Intersection(square, (onmask ? changed.Mark : changed.Data).Box()).Empty())
            return;
        const bool nearest = !options.PinchBest && !onmask, sharp = options.PinchSharpEdge;
        const auto warped = [&](auto kernel) {
            // The part is taken by value, so the kernel can use this copy as both source and
            // target.
            return [&, kernel](TBitmap part) {
                kernel(part, part, sign * options.PinchValue, img.Threads());
                return part;
            };
        };
        const auto warp = warped(nearest ? jiyaorg : sharp ? jiyaBest : jiya);
        // Chosen by the same rule as the colour kernel, so that alpha and colours are warped
        // alike.
        const auto warp8 = warped(nearest ? jiyaorg8bit : sharp ? jiyaBest8bit : jiya8bit);
        const auto put = [&](const TBitmap& part, TBitmap& plane, TBefore& before) {
            // Keeping comes first; after the drawing the old pixels would be lost.
            before.Keep(plane, square);
            TCanvas(plane).Draw(square.left, square.top, part);
        };
        if (onmask) {
            put(warp(PartWithBorder(changed.Mark, square)), changed.Mark, oldpixels);
        } else {
            // The alpha is warped first, because mixing the colours needs both the old and the new
            // one.
            const TBitmap alpha = PartWithBorder(changed.mark8, square), newalpha = warp8(alpha);
            put(MixedColors(PartWithBorder(changed.Data, square), alpha, newalpha, 1, warp), changed.Data,
                oldpixels);
            put(newalpha, changed.mark8, oldalpha);
        }
        const TRect shown = Intersection(square.Moved(place.x, place.y), CanvasFrame(img));
        // The composite is brought up to date before the view shows the part.
        UpdateShowBmpRows(img, shown.top, shown.bottom);
        ShowPart(document, shown);
    }

    const int sign;
    bool dn = false, onmask = false;
    int layer = 0;
    TRect area; // of the layer
    // The first holds colours or the mask, whichever the drag changes.
    TBefore oldpixels, oldalpha;
};

const TToolRow shrink{tcShrink, [] { return std::make_unique<TPinchTool>(-1); }};
const TToolRow bulge{tcExpand, [] { return std::make_unique<TPinchTool>(1); }};

// A soft black ellipse of this size in the middle of a white margin.
TBitmap EyeMask(int width, int height, int threads)
{
    // Enlarging the whole mask at once would take 16 times its memory.
    constexpr int Strip = 128; // rows that are drawn enlarged at a time
    int radius = 3;
    // The radius grows from 3 to at most 10, by one for each size that the shorter side exceeds:
    // 300 x 220 passes 50, 160 and 200 and gets 6, which makes the mask 360 x 280.
    for (const int size : {50, 160, 200, 250, 360, 400, 500})
        radius += std::min(width, height) > size;
    TBitmap mask(width + 10 * radius, height + 10 * radius, 8);
    // The margin is 5 * radius on each side, thus 20 * radius in the enlarged drawing.
    const TRect ellipse = TRect{0, 0, 4 * width, 4 * height}.Moved(20 * radius, 20 * radius);
    for (int top = 0; top < mask.Height(); top += Strip) {
        TBitmap large(4 * mask.Width(), 4 * std::min(Strip, mask.Height() - top), 8);
        TCanvas canvas(large);
        canvas.Brush.Color = clBlack;
        // Every strip draws the whole ellipse, shifted up by the rows already done, so the pieces
        // join.
        canvas.Ellipse(ellipse.Moved(0, -4 * top));
        BoxReduce8x4(large);
        TCanvas(mask).Draw(0, top, large);
    }
    // Blurred after the strips are put together, so that no seam shows between them.
    GaussBlur8Wide(mask, radius, threads);
    return mask;
}

// How much of a pixel belongs to a red pupil. Red stands out more there than in any skin.
double Redness(TPixel pixel)
{
    // The result is 0 up to 1.8 times the stronger of the other channels and reaches 1 at 2.2
    // times: red 120, green 60, blue 50 gives (120 - 108) / 24 = 0.5. Counting at least 1 in the
    // divisor avoids dividing by zero when green and blue are 0.
    const int other = std::max(pixel.g, pixel.b);
    return std::clamp((pixel.r - 1.8 * other) / (0.4 * std::max(other, 1)), 0.0, 1.0);
}

// Where the dragged ellipse is red, that channel is lowered to the mean of the other two.
class TRedEyeTool : public TTool
{
public:
    void Press(TForm2& document, const TToolEvent& event) override
    {
        dn = CanPaintPixels(document);
        from = to = RealPoint(document, event);
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        document.View().viewport()->setCursor(Qt::CrossCursor);
        // Serves the dotted outline; Release takes the end point from its own event.
        to = RealPoint(document, event);
    }

    void Release(TForm2& document, const TToolEvent& event) override
    {
        if (!std::exchange(dn, false))
            return;
        const TPoint place = LayerPlace(document);
        const TRect eye = BoxAround(std::array{from, RealPoint(document, event)}).Moved(-place.x, -place.y);
        const TBitmap mask = EyeMask(eye.Width(), eye.Height(), document.qzImg->Threads());
        // Recovers the margin that EyeMask added, so that the ellipse in the mask lies on the
        // dragged box.
        const int margin = (mask.Width() - eye.Width()) / 2;
        const TRect area = mask.Box().Moved(eye.left - margin, eye.top - margin);
        PaintPixels(document, "消除红眼", QtRect(area), [&](TPaintPlanes planes) {
            // The ellipse alone decides where the tool works. The planes come by value, so this
            // affects nothing outside the callback.
            planes.Sel = nullptr;
            EachPixel(planes, area, [&](int x, int y, int) {
                TPixel& pixel = planes.Pixels.Pixels(y)[x];
                // From 253 up the mask counts as wholly outside, so the faintest rim of the blur
                // leaves pixels as they are.
                const double outside = std::min(1.0f, mask.Row(y - area.top)[x - area.left] / 253.0f),
                             kept = 1 - (1 - outside) * Redness(pixel);
                // In the middle of the ellipse, where the mask is 0, red 200, green 60, blue 50
                // has full redness, so kept is 0 and red becomes 55.
                pixel.r = uint8_t(Round(pixel.r * kept + (pixel.g + pixel.b) / 2 * (1 - kept)));
            });
        });
    }

    bool Busy() const override { return dn; }
    // Drops the drag without a change; the correction itself is made in Release.
    void Finish(TForm2&) override { dn = false; }
    void Paint(TForm2& document, QPainter& painter) override
    {
        if (dn)
            DrawDotted(painter, [&] { painter.drawEllipse(InView(*document.qzImg, from, to)); });
    }

private:
    bool dn = false;
    TPoint from, to; // picture coordinates
};

const TToolRow redeye{tcRedEye, [] { return std::make_unique<TRedEyeTool>(); }};

// Shifts all colours of the layer so that the clicked one becomes grey, or the colour of the option bar.
class TWhiteBalance : public TTool
{
public:
    void Press(TForm2& document, const TToolEvent& event) override
    {
        TqzImageVcl& img = *document.qzImg;
        const TPoint at = RealPoint(document, event);
        // CanPaintPixels is asked last, because it may show the user a message, which a click
        // outside the picture should not cause.
        if (event.X < 0 || event.Y < 0 || !img.ShowBmp.Box().Contains(at.x, at.y) ||
            !CanPaintPixels(document))
            return;
        // The colour comes from the composite that the user sees, not from the layer alone.
        const TColor seen = img.ShowBmp.Color(at.x, at.y);
        const int grey = (RedOf(seen) + GreenOf(seen) + BlueOf(seen)) / 3;
        // In the order of BalanceKind, which must be 0 to 2. A clicked 200, 180, 130 has the mean
        // 170, so the first target is 170 in all channels.
        const TColor targets[] = {ColorOf(grey, grey, grey), event.Options.ForeColor,
                                  event.Options.BalanceColor};
        PaintPixels(document, "白平衡", {}, [&](const TPaintPlanes& planes) {
            // These functions work on the image and its current layer directly; the planes serve
            // here to tell whether there is a selection.
            const auto shift = planes.Sel ? ReplaceLayerColorWithSelRgn : ReplaceLayerColor;
            RequireMemory(shift(img, img.CurrID, seen, targets[event.Options.BalanceKind], 255, 255, 255));
        });
    }
    void Move(TForm2& document, const TToolEvent&) override
    {
        document.View().viewport()->setCursor(NamedCursor(crGetColor));
    }
    void Release(TForm2&, const TToolEvent&) override {}
};

const TToolRow balance{tcWhiteBalance, [] { return std::make_unique<TWhiteBalance>(); }};

// Fills the selected area with the pixels that it would cover if its centre were at the pointer.
class TPatchTool : public TTool
{
public:
    void Press(TForm2& document, const TToolEvent&) override
    {
        const TqzImageVcl& img = *document.qzImg;
        if (!img.SelRgn.nSeled) {
            ShowMessage(&document,
                        "请首先使用任意一种选取工具选中要修补的区域，再使用该修补工具点击并拖动鼠标对选中的区"
                        "域进行修补。"
                        "\n\n提示：很多情况下，对选区进行适当羽化后再修补会起到更好的效果。",
                        QMessageBox::Warning);
            return;
        }
        // The mask of the selection has its own origin, so the box is moved by Lx and Ly into the
        // picture.
        box = SelectedBox(img.SelRgn.nRgn).Moved(img.SelRgn.Lx, img.SelRgn.Ly);
        if (box.Empty() || !CanPaintPixels(document))
            return;
        composite = PartOf(img.ShowBmp, box);
        dn = true;
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        document.View().viewport()->setCursor(NamedCursor(crPatch));
        if (!dn)
            return;
        TqzImageVcl& img = *document.qzImg;
        // Takes the last preview away first. Otherwise the patch would copy pixels that an earlier
        // move had already changed.
        TCanvas(img.ShowBmp).Draw(box.left, box.top, composite);
        // The preview paints on the composite, which has no alpha and lies at the picture's
        // origin.
        Patch({img.ShowBmp, nullptr, &img.SelRgn, {}, img.Threads()}, Offset(document, event));
        ShowPart(document, box);
    }

    void Release(TForm2& document, const TToolEvent& event) override
    {
        if (!dn)
            return;
        const TPoint offset = Offset(document, event), place = LayerPlace(document);
        // Restores the composite and ends the drag before the layer is changed; `box` keeps its
        // value for the next step.
        Finish(document);
        PaintPixels(document, "移动", QtRect(box.Moved(-place.x, -place.y)),
                    [&](const TPaintPlanes& planes) { Patch(planes, offset); });
    }

    bool Busy() const override { return dn; }
    void Finish(TForm2& document) override
    {
        if (!std::exchange(dn, false))
            return;
        // Without a Release this cancels the patch, as just the preview had been drawn.
        TCanvas(document.qzImg->ShowBmp).Draw(box.left, box.top, std::exchange(composite, {}));
        ShowPart(document, box);
    }

private:
    // The source snaps as the selection would if it were moved there.
    TPoint Offset(TForm2& document, const TToolEvent& event) const
    {
        const TSelRgn& sel = document.qzImg->SelRgn;
        const TPoint pointer = RealPoint(document, event);
        // The snapping works on the corner of the selection, so Lx and Ly are added here and taken
        // off again below. Without snapping, a box at 100 that is 41 wide and a pointer at 150
        // give an offset of 150 - 100 - 20 = 30.
        TPoint origin{sel.Lx + pointer.x - box.left - (box.Width() - 1) / 2,
                      sel.Ly + pointer.y - box.top - (box.Height() - 1) / 2};
        document.ApplyCKLineSel(origin.x, origin.y, event.Shift);
        return {origin.x - sel.Lx, origin.y - sel.Ly};
    }

    // Pixels whose source lies outside the planes stay.
    void Patch(const TPaintPlanes& planes, TPoint offset) const
    {
        // Keeps the target pixels whose source is also inside the frame: in a frame 100 wide, a
        // box from 60 to 90 with offset 30 is cut to 60 to 70, which reads 90 to 100.
        const TRect frame = planes.Pixels.Box(),
                    area = Intersection(Intersection(box.Moved(-planes.Place.x, -planes.Place.y), frame),
                                        frame.Moved(-offset.x, -offset.y)),
                    from = area.Moved(offset.x, offset.y);
        // Copied before anything is written, as source and target may overlap.
        const TBitmap pixels = PartOf(planes.Pixels, from),
                      alpha = planes.Alpha ? PartOf(*planes.Alpha, from) : TBitmap();
        EachPixel(planes, area, [&](int x, int y, int selected) {
            const double share = selected / 255.0f;
            const TPixel source = pixels.Pixel(x - area.left, y - area.top);
            TPixel& pixel = planes.Pixels.Pixels(y)[x];
            if (planes.Alpha)
                MixCopy(pixel, planes.Alpha->Row(y)[x], source, alpha.Row(y - area.top)[x - area.left],
                        share);
            else
                pixel = Mixed(pixel, source, share);
        });
    }

    bool dn = false;
    TRect box;         // around what is selected, in the picture
    TBitmap composite; // that part of the composite, as it was at the press
};

const TToolRow patch{tcPatch, [] { return std::make_unique<TPatchTool>(); }};
}
}
