// Clone pen, lighten and darken. The stamps of a stroke add up to a coverage, through which the tool works
// once: on the composite during the drag, on the layer at the release.

#include "docwindow/document_window.h"
#include "docwindow/selecting.h"
#include "paint/brush_style.h"
#include "paint/painting.h"
#include "paint/stroke.h"
#include "ui/cursors.h"
#include "ui/message.h"
#include "ui/picture_view.h"

#include <QFile>

namespace kvimage
{
namespace
{
// An 8-bit plane that gathers the stamps of a stroke. Positions are given in the coordinates of
// the target planes and shifted by the corner of Area: with Area.left at 40, x = 45 is column 5.
struct TCoverage
{
    TRect Area; // the part of the planes that Values covers
    TBitmap Values;

    explicit TCoverage(const TRect& area = {}) : Area(area), Values(EmptyMask(area)) {}
    void Add(const TStamper& tip, TPoint at)
    {
        tip.DrawPenBmpTotmpBmp(Values, {at.x - Area.left, at.y - Area.top});
    }

    // Calls pixel(x, y, covered, selected) where neither is 0.
    template <class F> void Each(const TPaintPlanes& planes, const TRect& part, F pixel) const
    {
        // Cutting the part to Area keeps the row and column below inside Values.
        EachPixel(planes, Intersection(part, Area), [&](int x, int y, int selected) {
            if (const int covered = Values.Row(y - Area.top)[x - Area.left])
                pixel(x, y, covered, selected);
        });
    }
};

// Runs a stroke for the tools below. Press calls Start, each move calls Follow, and both draw a
// preview on the composite only. Release takes the preview away and calls Commit, which builds the
// coverage again from the stored points and changes the layer. Preview and Commit must therefore
// apply the same effect.
class TCoverageTool : public TTool
{
public:
    void Move(TForm2& document, const TToolEvent& event) override
    {
        document.View().viewport()->setCursor(NamedCursor(Cursor));
        // Without a running stroke a move only sets the cursor.
        if (dn)
            Follow(document, RealPoint(document, event), event.Options);
    }

    void Release(TForm2& document, const TToolEvent& event) override
    {
        // The preview has to leave the composite before Commit changes the layer. Stop keeps the
        // points and the stamper, because Commit still needs them.
        if (!Stop(document))
            return;
        Commit(document, event.Options);
        stamper = {};
    }

    bool Busy() const override { return dn; }
    void Finish(TForm2& document) override
    {
        // The stroke is dropped without a Commit. Stop only restores the bitmap, so the view must
        // be refreshed here.
        if (Stop(document))
            document.View().Refresh();
    }

protected:
    explicit TCoverageTool(TCursorId cursor) : Cursor(cursor) {}

    // Changes a part of the composite.
    virtual void Preview(TForm2& document, const TCoverage& coverage, const TRect& part,
                         const TToolOptions& options) = 0;
    virtual void Commit(TForm2& document, const TToolOptions& options) = 0;

    bool Start(TForm2& document, TPoint press, const TToolOptions& options)
    {
        if (!QFile::exists(options.BrushFile))
            return false;
        try {
            // The eraser's stamper has no random variation, so the stamps at the release match
            // those of the preview. Only their alpha matters here, not their colour.
            stamper = EraserStamper(options, options.ForeColor);
        } catch (const TStyleError& error) {
            ShowError(&document, error.what());
            return false;
        }
        // The preview is always computed from this copy, and Stop restores from it.
        composite = document.qzImg->ShowBmp;
        shown = TCoverage(composite.Box());
        touched = {};
        dn = true;
        // Must be set before the points and Show, which both use it. Points are kept relative to
        // the layer: with the layer at (100, 50), a press at (130, 70) is stored as (30, 20).
        place = LayerPlace(document);
        points.Start({press.x - place.x, press.y - place.y});
        Show(document, points.All(), options);
        return true;
    }

    void Follow(TForm2& document, TPoint pointer, const TToolOptions& options)
    {
        std::vector<TPoint> added;
        // Continues from the last stored point, not from the last pointer position, so short moves
        // add up until the spacing is reached. Only the new points are drawn.
        Dragged(points.Last(), {pointer.x - place.x, pointer.y - place.y},
                stamper.Spacing(options.BrushSpacing), [&](TPoint at) {
                    points.Add(at);
                    added.push_back(at);
                });
        Show(document, added, options);
    }

    // The places of all stamps. With `ends` each point of the stroke gets one, even closer than the spacing.
    std::vector<TPoint> Stamps(const TToolOptions& options, bool ends) const
    {
        std::vector<TPoint> stamps;
        // The first round goes from the first point to itself and must yield a stamp, since back()
        // below needs one.
        TPoint last = points.All().front();
        for (const TPoint point : points.All()) {
            // exchange hands over the previous point and makes the current one the start of the
            // next section.
            Between(std::exchange(last, point), point, stamper.Spacing(options.BrushSpacing),
                    [&](TPoint at) { stamps.push_back(at); });
            if (ends && stamps.back() != point)
                stamps.push_back(point);
        }
        return stamps;
    }

    TRect Reach(const std::vector<TPoint>& stamps) const
    {
        TRect reach;
        for (const TPoint at : stamps)
            reach = United(reach, stamper.Reach(at));
        return reach;
    }

    TCoverage Covered(const std::vector<TPoint>& stamps, const TPaintPlanes& planes) const
    {
        // Memory is needed only for the part of the stroke that lies on the planes; stamps beyond
        // their edge are cut off.
        TCoverage coverage(Intersection(Reach(stamps), planes.Pixels.Box()));
        for (const TPoint at : stamps)
            coverage.Add(stamper, at);
        return coverage;
    }

    TStamper stamper;
    TStrokePoints points; // of the layer
    TPoint place;         // of the layer

private:
    void Show(TForm2& document, const std::vector<TPoint>& added, const TToolOptions& options)
    {
        // Stored points belong to the layer, while the shown coverage belongs to the composite, so
        // the place is added again.
        for (const TPoint at : added)
            shown.Add(stamper, {at.x + place.x, at.y + place.y});
        const TRect part = Intersection(Reach(added).Moved(place.x, place.y), composite.Box());
        if (part.Empty())
            return;
        touched = United(touched, part);
        // The coverage holds the whole stroke so far, so the effect must start from the untouched
        // pixels. Otherwise overlapping stamps would apply it again: a pixel of 100 lightened by
        // 20 would go to 120, then 140.
        TCanvas(document.qzImg->ShowBmp).CopyRect(part, composite, part);
        Preview(document, shown, part, options);
        ShowPart(document, part);
    }

    // Removes the preview from the composite. False without a stroke.
    bool Stop(TForm2& document)
    {
        // Clearing the flag here makes a second call return false, so a release after Finish
        // commits nothing.
        if (!std::exchange(dn, false))
            return false;
        // touched is the union of all parts that were previewed, so nothing else needs restoring.
        TCanvas(document.qzImg->ShowBmp).CopyRect(touched, composite, touched);
        composite = {};
        shown = TCoverage();
        return true;
    }

    const TCursorId Cursor;
    bool dn = false;
    TBitmap composite; // as it was at the press
    TCoverage shown;
    TRect touched;
};

// Each stroke begins to copy at the point that Alt and a click have marked.
class TClonePen : public TCoverageTool
{
public:
    TClonePen() : TCoverageTool(crCopyPen) {}

    void Press(TForm2& document, const TToolEvent& event) override
    {
        const TqzImageVcl& img = *document.qzImg;
        const TPoint press = RealPoint(document, event);
        const bool straight = event.Shift & Qt::ShiftModifier;
        // Alt and a click only mark the source, relative to the current layer, and start no
        // stroke. With Shift held as well, the straight line takes precedence.
        if (!straight && event.Shift & Qt::AltModifier) {
            const TPoint layer = LayerPlace(document);
            copypenps = {press.x - layer.x, press.y - layer.y};
            copypenLayerid = img.CurrID;
            return;
        }
        if (!CanPaint(document))
            return;
        // Layers may have been deleted since the mark was set; an index past the end falls back to
        // the current layer.
        if (copypenLayerid >= img.LayerCount)
            copypenLayerid = img.CurrID;
        // Shift draws a straight line from the remembered anchor, or from (0, 0) without one. The
        // whole stroke is started, drawn and committed within this press.
        const TPoint start = straight ? PaintMemory(document).anchor.value_or(TPoint{}) : press;
        if (Start(document, start, event.Options) && straight) {
            Follow(document, press, event.Options);
            Release(document, event);
        }
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        if (event.Shift & Qt::AltModifier)
            document.View().viewport()->setCursor(Qt::CrossCursor);
        else
            TCoverageTool::Move(document, event);
    }

private:
    // The distance from a pixel of the current layer to its source.
    TPoint Offset() const
    {
        // The distance stays fixed during a stroke. With the mark at (30, 40) and the stroke begun
        // at (100, 90) it is (-70, -50), so the pixel (105, 90) reads from (35, 40).
        return {copypenps.x - points.All().front().x, copypenps.y - points.All().front().y};
    }

    // Works on one thread from the top, since the source may be the same plane. Beyond its edge the source
    // counts as white. Without an alpha plane of its own, a target takes less of what is less visible.
    static void Clone(TPaintPlanes planes, const TCoverage& coverage, const TRect& part,
                      const TBitmap& pixels, const TBitmap* alpha, TPoint offset, int opacity)
    {
        planes.Threads = 1;
        coverage.Each(planes, part, [&](int x, int y, int covered, int selected) {
            const int sx = x + offset.x, sy = y + offset.y;
            // Full coverage at an opacity of 50 under a selection of 128 gives a share of about
            // 0.25.
            const double share = covered / 255.0 * opacity / 100 * (selected / 255.0);
            const TPixel source = pixels.Box().Contains(sx, sy) ? pixels.Pixel(sx, sy) : PixelOf(clWhite);
            // The alpha is read without a bounds test. Whoever passes one must limit the part to
            // pixels whose source lies inside the source layer.
            const uint8_t visible = alpha ? alpha->Row(sy)[sx] : 255;
            TPixel& pixel = planes.Pixels.Pixels(y)[x];
            if (planes.Alpha)
                MixCopy(pixel, planes.Alpha->Row(y)[x], source, visible, share);
            else
                pixel = Mixed(pixel, source, share * (visible / 255.0));
        });
    }

    void Preview(TForm2& document, const TCoverage& coverage, const TRect& part,
                 const TToolOptions& options) override
    {
        TqzImageVcl& img = *document.qzImg;
        const TqzLayer& source = img.Layers[copypenLayerid];
        if (source.IsAdjustment())
            return;
        const TRect frame = LayerFrame(img, img.CurrID);
        const bool same = copypenLayerid == img.CurrID;
        // Within one layer both points shift by the same place, so the distance also holds on the
        // composite. For another layer the place comes off: with the layer at (10, 20) and a
        // distance of (5, 0), document pixel (40, 40) reads source pixel (35, 20).
        const TPoint offset = same ? Offset() : TPoint{Offset().x - place.x, Offset().y - place.y};
        const TRect within = same ? Intersection(frame, img.ShowBmp.Box()) : source.Data.Box();
        // Moving the source bounds back by the distance gives the target pixels that have a
        // source.
        Clone({img.ShowBmp}, coverage,
              Intersection(Intersection(part, frame), within.Moved(-offset.x, -offset.y)),
              same ? img.ShowBmp : static_cast<const TBitmap&>(source.Data), same ? nullptr : &source.mark8,
              offset, options.BrushOpacity);
    }

    void Commit(TForm2& document, const TToolOptions& options) override
    {
        const TqzImageVcl& img = *document.qzImg;
        const TqzLayer& source = img.Layers[copypenLayerid];
        // The mask of the source is copied only if the target is a mask too; otherwise its pixels
        // are the source.
        const bool onmask = PaintsOnMask(document), frommask = onmask && source.UseMark;
        const std::vector<TPoint> stamps = Stamps(options, onmask);
        const TPoint offset = Offset();
        const TRect frame = LayerFrame(img, copypenLayerid);
        // The source frame is brought to the origin and then moved back by the distance. A source
        // 200 wide with a distance of 30 serves the target columns from -30 up to 170.
        const TRect part = frame.Moved(-frame.left - offset.x, -frame.top - offset.y);
        PaintLayer(document, "复写笔", QtRect(Reach(stamps)), [&](const TPaintPlanes& planes) {
            // An adjustment layer can serve as a source only through its mask.
            if (source.IsAdjustment() && !frommask)
                return;
            if (!onmask) {
                // All stamps form one coverage and are copied in a single pass, so overlaps do not
                // copy twice.
                Clone(planes, Covered(stamps, planes), part, source.Data, &source.mark8, offset,
                      options.BrushOpacity);
                return;
            }
            for (const TPoint at : stamps) // one stamp over the other, regardless of the selection
                Clone({planes.Pixels}, Covered({at}, planes), part, frommask ? source.Mark : source.Data,
                      frommask ? nullptr : &source.mark8, offset, options.BrushOpacity);
        });
    }

    // Both values outlive the stroke, so one mark serves many strokes. copypenLayerid is an index
    // into Layers.
    TPoint copypenps; // in the source layer
    int copypenLayerid = 0;
};

const TToolRow clone{tcClone, [] { return std::make_unique<TClonePen>(); }};

// Lightens with a sign of 1 and darkens with -1; everything else is shared.
class TLightTool : public TCoverageTool
{
public:
    explicit TLightTool(int sign) : TCoverageTool(crLight), sign(sign) {}

    void Press(TForm2& document, const TToolEvent& event) override
    {
        if (OnMask(document) || CanPaintPixels(document))
            Start(document, RealPoint(document, event), event.Options);
    }

private:
    static bool OnMask(const TForm2& document)
    {
        // A mask counts here only while nothing is selected. Press and Commit both ask this, so
        // the permission checked and the painting function used belong together.
        return PaintsOnMask(document) && !document.qzImg->SelRgn.nSeled;
    }

    void Lighten(const TPaintPlanes& planes, const TCoverage& coverage, const TRect& part,
                 const TToolOptions& options) const
    {
        const bool scales = options.LightByPercent;
        // By percent the channel is scaled, otherwise a fixed amount is added. At full coverage
        // and an opacity of 50, 20 percent turns 200 into 220, or 180 when darkening; a value of
        // 20 turns it into 210 or 190.
        const double value = sign * (scales ? options.LightPercent / 100.0 : options.LightValue);
        coverage.Each(planes, part, [&](int x, int y, int covered, int selected) {
            const double change = covered / 255.0 * (selected / 255.0) * options.BrushOpacity / 100 * value;
            const auto channel = [=](int old) {
                return Clamp255(Round(scales ? old * (1 + change) : old + change));
            };
            TPixel& pixel = planes.Pixels.Pixels(y)[x];
            pixel = {channel(pixel.b), channel(pixel.g), channel(pixel.r)};
        });
    }

    void Preview(TForm2& document, const TCoverage& coverage, const TRect& part,
                 const TToolOptions& options) override
    {
        Lighten({document.qzImg->ShowBmp}, coverage, part, options);
    }

    void Commit(TForm2& document, const TToolOptions& options) override
    {
        // Every point of the stroke gets a stamp, as it did in the preview, even where points lie
        // closer than the spacing.
        const std::vector<TPoint> stamps = Stamps(options, true);
        const auto lighten = [&](const TPaintPlanes& planes) {
            Lighten(planes, Covered(stamps, planes), planes.Pixels.Box(), options);
        };
        (OnMask(document) ? PaintLayer : PaintPixels)(document, "变亮", QtRect(Reach(stamps)), lighten);
    }

    const int sign;
};

// Each row registers a factory, and the sign is all that separates the two tools.
const TToolRow lighten{tcLighten, [] { return std::make_unique<TLightTool>(1); }};
const TToolRow darken{tcDarken, [] { return std::make_unique<TLightTool>(-1); }};
}
}
