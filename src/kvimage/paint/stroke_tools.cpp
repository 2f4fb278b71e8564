// Brush and eraser: stamps along the way of the pointer. During the drag they lie on the composite alone; the
// release sets them down again on the layer.

#include "docwindow/document_window.h"
#include "docwindow/selecting.h"
#include "model/blend.h"
#include "paint/brush_style.h"
#include "paint/painting.h"
#include "paint/stroke.h"
#include "shell/main_window.h"
#include "ui/cursors.h"
#include "ui/message.h"
#include "ui/picture_view.h"

#include <QFile>

namespace kvimage
{
namespace
{
// The area that the stamps of a stroke may touch, in tiles. A diagonal stroke needs little of its rectangle.
class TReach
{
public:
    // Rounds the stamp outwards to whole tiles of 64 pixels. A stamp from 70 to 130 gives 70 & ~63
    // = 64 and 130 | 63 = 191, the first and last pixel of two tiles. QRect takes its second
    // corner as included, so no 1 is added.
    void Add(const TRect& stamp)
    {
        constexpr int Last = 63; // pixel of a tile
        box |= QtRect(stamp);
        tiles += QRect(QPoint(stamp.left & ~Last, stamp.top & ~Last),
                       QPoint(stamp.right | Last, stamp.bottom | Last));
    }
    // The box cuts off what the tiles overhang at the outer edge of the stroke. Inside it the area
    // stays as coarse as the tiles.
    QRegion Area() const { return tiles & box; }

private:
    QRect box;
    QRegion tiles;
};

// Runs one stroke: Start makes the tip, Follow adds stamps while the pointer moves, Release paints
// the layer. The tip is made once from the options at the press, but spacing, opacity and mode are
// read anew from each event.
class TStrokeTool : public TTool
{
public:
    // With Shift a straight stroke from the last press.
    void Press(TForm2& document, const TToolEvent& event) override
    {
        if (!CanPaint(document))
            return;
        const std::optional<TPoint> anchor = PaintMemory(document).anchor;
        const TPoint press = RealPoint(document, event);
        const bool straight = event.Shift & Qt::ShiftModifier && anchor;
        // A straight stroke is complete within the press. Its Release clears dn, so the later
        // release of the button does nothing.
        if (Start(document, straight ? *anchor : press, event.Options) && straight) {
            Follow(document, press, event.Options);
            Release(document, event);
        }
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        document.View().viewport()->setCursor(NamedCursor(Cursor));
        if (dn)
            Follow(document, RealPoint(document, event), event.Options);
    }

    void Release(TForm2& document, const TToolEvent& event) override
    {
        // Without a started stroke there is nothing to set down, and the tip may be empty.
        if (!std::exchange(dn, false))
            return;
        // The preview has moved the tip on to later cells and angles, so the layer begins again at
        // the first.
        stamper.Restart();
        const bool onmask = PaintsOnMask(document);
        // The stamps may lie elsewhere than during the drag: a full list of points ends in a straight line.
        std::vector<TPoint> stamps;
        // The first point is compared with itself and so gets its own stamp. This must run before
        // Area() is asked, because stamps that fill a gap after a full list are not yet in reach.
        Along(points.All(), stamper.Spacing(event.Options.BrushSpacing), [&](TPoint at) {
            stamps.push_back(at);
            reach.Add(stamper.Reach(at));
        });
        PaintLayer(document, StepName(document, onmask), reach.Area(), [&](const TPaintPlanes& planes) {
            for (const TPoint at : stamps)
                Stamp(planes, at, event.Options, onmask);
        });
        // Drops the tip's bitmaps and weights; the next Start makes new ones.
        stamper = {};
    }

    bool Busy() const override { return dn; }
    // Gives up a stroke without painting the layer. The preview has changed the composite alone,
    // so a refresh is enough to remove it.
    void Finish(TForm2& document) override
    {
        if (std::exchange(dn, false))
            document.RefreshAll();
    }

protected:
    explicit TStrokeTool(TCursorId cursor) : Cursor(cursor) {}

    // Called once for each stroke. It may throw TStyleError, which Start shows to the user.
    virtual TStamper Tip(TForm2& document, const TToolOptions& options) const = 0;
    virtual QString StepName(const TForm2& document, bool onmask) const = 0;
    // Sets one stamp on the layer or its mask, with `at` in layer coordinates. Not const, because
    // drawing may move the stamper to its next cell or angle.
    virtual void Stamp(const TPaintPlanes& planes, TPoint at, const TToolOptions& options, bool onmask) = 0;

    TStamper stamper;

private:
    // `press` is in picture coordinates; the points of the stroke are stored in those of the layer.
    bool Start(TForm2& document, TPoint press, const TToolOptions& options)
    {
        if (!QFile::exists(options.BrushFile))
            return false;
        try {
            // When this throws, dn is still false, so later moves and the release are ignored.
            stamper = Tip(document, options);
        } catch (const TStyleError& error) {
            ShowError(&document, error.what());
            return false;
        }
        dn = true;
        // Read once, so that all points of the stroke share one origin. A press at (120, 80) on a
        // layer placed at (100, 50) is stored as (20, 30).
        place = LayerPlace(document);
        reach = {};
        stamper.Press = press;
        points.Start({press.x - place.x, press.y - place.y});
        Preview(document, {points.Last()}, options);
        return true;
    }

    void Follow(TForm2& document, TPoint pointer, const TToolOptions& options)
    {
        // `from` is the last stamp, not the last pointer position, so short moves add up. With a
        // spacing of 10, a pointer at 6 sets nothing and at 12 sets a stamp at 10, from which the
        // next distance counts.
        const TPoint spacing = stamper.Spacing(options.BrushSpacing), from = points.Last(),
                     to{pointer.x - place.x, pointer.y - place.y};
        std::vector<TPoint> added;
        Dragged(from, to, spacing, [&](TPoint at) {
            points.Add(at);
            added.push_back(at);
        });
        if (!added.empty())
            Preview(document, added, options);
    }

    void Preview(TForm2& document, const std::vector<TPoint>& added, const TToolOptions& options)
    {
        TRect changed;
        for (const TPoint point : added) {
            // The composite has picture coordinates, so the layer's place is added back. Thus
            // reach grows in layer coordinates and changed in those of the picture.
            const TPoint at{point.x + place.x, point.y + place.y};
            stamper.DrawBmpToBmp({document.qzImg->ShowBmp}, at, options.BrushOpacity, options.BrushMode);
            reach.Add(stamper.Reach(point));
            changed = United(changed, stamper.Reach(at));
        }
        ShowPart(document, changed);
    }

    const TCursorId Cursor;
    bool dn = false;
    TStrokePoints points;
    TPoint place; // of the layer
    TReach reach;
};

class TBrushTool : public TStrokeTool
{
public:
    TBrushTool() : TStrokeTool(crDraw) {}

protected:
    TStamper Tip(TForm2&, const TToolOptions& options) const override { return BrushStamper(options); }
    QString StepName(const TForm2&, bool) const override { return "画笔"; }
    void Stamp(const TPaintPlanes& planes, TPoint at, const TToolOptions& options, bool) override
    {
        stamper.DrawBmpToBmp(planes, at, options.BrushOpacity, uint8_t(options.BrushMode));
    }
};

const TToolRow brush{tcBrush, [] { return std::make_unique<TBrushTool>(); }};

// Erases from the layer's alpha; a mask is painted black.
class TEraser : public TStrokeTool
{
public:
    TEraser() : TStrokeTool(crEraser) {}

protected:
    TStamper Tip(TForm2& document, const TToolOptions& options) const override
    {
        // Off the mask the colour serves the preview alone, since erasing takes only the tip's
        // coverage.
        return EraserStamper(options, PaintsOnMask(document) ? clBlack : options.BackColor);
    }
    QString StepName(const TForm2& document, bool onmask) const override
    {
        return onmask && document.qzImg->SelRgn.nSeled ? "画笔" : "橡皮";
    }
    void Stamp(const TPaintPlanes& planes, TPoint at, const TToolOptions& options, bool onmask) override
    {
        if (onmask)
            stamper.DrawBmpToBmp(planes, at, options.BrushOpacity, bmNormal);
        else
            stamper.ErasureToBmp(planes, at, options.BrushOpacity);
    }
};

const TToolRow eraser{tcEraser, [] { return std::make_unique<TEraser>(); }};
}
}
