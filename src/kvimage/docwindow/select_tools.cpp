// Selections by a dragged box and by colour.

#include "docwindow/document_window.h"
#include "docwindow/measure.h"
#include "docwindow/rubber_band.h"
#include "docwindow/selecting.h"
#include "model/selection.h"
#include "platform/numbers.h"
#include "shell/commands.h"
#include "ui/cursors.h"
#include "ui/picture_view.h"

namespace kvimage
{
namespace
{
// Corners in picture coordinates, in the order of the drag; both pixels belong to the box.
struct TDraggedBox
{
    TPoint from, to;
};

// The size panel decides before the pointer, Shift makes a square, Alt draws from the centre.
TDraggedBox BoxOf(TPoint from, TPoint to, const TToolEvent& event, int dpi)
{
    const TToolOptions& options = event.Options;
    // A size counts only if both sides are positive; otherwise the drag stays free.
    const bool given = options.SelWidth > 0 && options.SelHeight > 0;
    // The height follows the width with its sign. At 4 to 3, a drag 40 to the right gives 30 down,
    // and one to the left goes up.
    if (given && options.SelSize == TToolOptions::FixedRatio)
        to.y = from.y + Round((to.x - from.x) * options.SelHeight / options.SelWidth);
    // Less one because both end pixels are inside: 100 pixels from 10 end at 109.
    if (given && options.SelSize == TToolOptions::FixedSize)
        to = {from.x + PixelsOf(options.SelWidth, options.SelUnit, dpi) - 1,
              from.y + PixelsOf(options.SelHeight, options.SelUnit, dpi) - 1};
    if (event.Shift & Qt::ShiftModifier)
        to.y = from.y + (to.x - from.x);
    // The pressed point becomes the centre by mirroring the other corner. A press at 50 and a
    // pointer at 60 give 40 to 60, which is 21 pixels.
    if (event.Shift & Qt::AltModifier)
        from = {2 * from.x - to.x, 2 * from.y - to.y};
    return {from, to};
}

// Drags out a rectangle, rounded rectangle or ellipse. The box is worked out anew from the fixed
// press point at each move, so changes of Shift, Alt or the options take effect at once, and the
// selection itself is joined only at the release.
class TBoxSelection : public TSelectTool
{
public:
    explicit TBoxSelection(TSelKind kind) : kind(kind) {}

    void Press(TForm2& document, const TToolEvent& event) override
    {
        press = RealPoint(document, event);
        box = {press, press};
        Begin(document, event, kind == skRect ? QStringLiteral("矩形选区") : QStringLiteral("选择"),
              ModeByOption(event));
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        // This comes before the test for a drag, because the cursor has to show the mode while no
        // button is down too.
        Follow(document, ModeByOption(event));
        if (!Busy())
            return;
        box = BoxOf(press, RealPoint(document, event), event, document.qzImg->PicDPI);
        corner = {event.Options.SelCornerWidth, event.Options.SelCornerHeight};
    }

    void Release(TForm2& document, const TToolEvent& event) override
    {
        if (!Busy())
            return;
        // The last position may not have come as a move, so the box is brought up to date first.
        Move(document, event);
        // A click without a drag deselects. With a fixed size of several pixels, the box ends away
        // from the press point, so a click is enough to select.
        if (box.to == press) {
            Deselect(document);
            return;
        }
        Join(document, kind == skRect ? ModeByCtrl(event) : ModeByOption(event), Shape(),
             kind != skRect && event.Options.SelSmooth);
    }

    void Paint(TForm2& document, QPainter& painter) override
    {
        if (!Busy())
            return;
        const TqzImageVcl& img = *document.qzImg;
        DrawDotted(painter,
                   [&] { DrawShape(painter, kind, InView(img, box.from, box.to), InView(img, corner)); });
    }

private:
    // A rectangle is stored as a polygon whose corners lie just outside the box.
    TSelRgn Shape() const
    {
        TSelRgn shape;
        // A drag may run in any direction, so the corners are sorted first. For pixels 10 to 19,
        // the polygon below gets 9 and 20.
        const TPoint from{std::min(box.from.x, box.to.x), std::min(box.from.y, box.to.y)};
        const TPoint to{std::max(box.from.x, box.to.x), std::max(box.from.y, box.to.y)};
        if (kind == skRect) {
            shape.nType = skPolygon;
            shape.nRgnPts = {{from.x - 1, from.y - 1},
                             {to.x + 1, from.y - 1},
                             {to.x + 1, to.y + 1},
                             {from.x - 1, to.y + 1}};
            return shape;
        }
        shape.nType = kind;
        // Here the first corner is inside and the second just outside, so pixels 10 to 19 give 10
        // and 20.
        shape.nRgnPts = {from, {to.x + 1, to.y + 1}};
        shape.nX1 = corner.x;
        shape.nY1 = corner.y;
        return shape;
    }

    const TSelKind kind;
    TPoint press; // picture coordinates
    TDraggedBox box;
    TPoint corner;
};

// The three tools share one class and differ only in the kind passed to it.
const TToolRow rectangle{tcRectangleSelection, [] { return std::make_unique<TBoxSelection>(skRect); }};
const TToolRow roundrect{tcRoundRectSelection, [] { return std::make_unique<TBoxSelection>(skRoundRect); }};
const TToolRow ellipse{tcEllipseSelection, [] { return std::make_unique<TBoxSelection>(skEllipse); }};

// Selects the pixels of the current layer that touch the clicked one and look like it.
class TMagicWand : public TTool
{
public:
    void Press(TForm2& document, const TToolEvent& event) override
    {
        const TqzImageVcl& img = *document.qzImg;
        // This test comes before the history, so a refused click leaves no step.
        if (!CanSetLayerEff(document.Main, img.CurrID))
            return;
        const TPoint press = RealPoint(document, event);
        if (event.Shift & Qt::ControlModifier && !LayerFrame(img, img.CurrID).Contains(press.x, press.y))
            return; // nothing to add
        // The step must be recorded before Select changes the selection that undo has to return.
        document.AddSelRgnChangeHistory("选择");
        TSelRgn area;
        area.nType = skMask;
        // The single point is the seed, which Select moves to layer coordinates and passes on with
        // the tolerance.
        area.nRgnPts = {press};
        Select(document, ModeByAltCtrl(event), std::move(area), false, event.Options.SelTolerance);
        // Smoothing works on the finished selection as a whole, so the view is refreshed again
        // after it.
        if (event.Options.SelSmooth) {
            document.qzImg->OptimizeSelBorder();
            document.View().Refresh();
        }
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        const TSelMode mode = ModeByAltCtrl(event);
        document.View().viewport()->setCursor(NamedCursor(mode == smSubtract ? crSelDel2
                                                          : mode == smAdd    ? crSelAnd2
                                                                             : crSel));
    }

    // The selection is complete at the press, so nothing is left to do.
    void Release(TForm2&, const TToolEvent&) override {}
};

const TToolRow wand{tcWand, [] { return std::make_unique<TMagicWand>(); }};
}
}
