// Selections by an outline that is drawn freely or from corner to corner.

#include "docwindow/document_window.h"
#include "docwindow/measure.h"
#include "docwindow/rubber_band.h"
#include "docwindow/selecting.h"

namespace kvimage
{
namespace
{
// Collects an outline between Start and Close. Start replaces whatever an earlier outline left in
// points, so the list holds at least one point while a derived class appends to it; their calls of
// front(), back() and points[0] depend on that.
class TOutlineTool : public TSelectTool
{
protected:
    void Start(TForm2& document, const TToolEvent& event)
    {
        points = {RealPoint(document, event)};
        Begin(document, QStringLiteral("选择"), ModeByAltCtrl(event));
    }

    void Close(TForm2& document, const TToolEvent& event)
    {
        TSelRgn shape;
        shape.nType = skPolygon;
        shape.nRgnPts = std::move(points);
        // A vector that was moved from is valid but its content is unspecified, hence the explicit
        // clear.
        points.clear();
        Join(document, ModeByAltCtrl(event), std::move(shape), event.Options.SelSmooth);
    }

    std::vector<TPoint> points; // picture coordinates
};

// Follows the pointer: while the button is held, or from one click to the next.
class TLasso : public TOutlineTool
{
public:
    // With LassoByDrag off the release is ignored, so the first press starts the outline and the
    // second one ends it here.
    void Press(TForm2& document, const TToolEvent& event) override
    {
        if (Busy())
            End(document, event);
        else
            Start(document, event);
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        Follow(document, ModeByAltCtrl(event));
        if (Busy())
            Add(RealPoint(document, event));
    }

    void Release(TForm2& document, const TToolEvent& event) override
    {
        if (Busy() && event.Options.LassoByDrag)
            End(document, event);
    }

    void Paint(TForm2& document, QPainter& painter) override
    {
        if (!Busy())
            return;
        UseInvertingPen(painter);
        painter.drawPolyline(InView(*document.qzImg, points));
    }

private:
    // Drops a point equal to the last one, as several pointer moves can fall on the same picture
    // pixel, above all when zoomed in.
    void Add(TPoint point)
    {
        if (points.back() != point)
            points.push_back(point);
    }

    void End(TForm2& document, const TToolEvent& event)
    {
        // Ending on the starting pixel counts as a plain click: press and release at (40, 30)
        // deselects instead of closing an outline of one point.
        if (RealPoint(document, event) == points.front()) {
            Deselect(document);
            return;
        }
        Add(RealPoint(document, event));
        Close(document, event);
    }
};

const TToolRow lasso{5, [] { return std::make_unique<TLasso>(); }};

// Each release sets a corner; one on the first corner or a double click closes the outline.
class TPolygonLasso : public TOutlineTool
{
public:
    // Starts the outline and nothing more; further corners come from Release. The release that
    // belongs to this press meets points[0] again in Add, which ignores it while there is one
    // corner.
    void Press(TForm2& document, const TToolEvent& event) override
    {
        if (Busy() || doubleclick)
            return;
        Start(document, event);
        const TqzImageVcl& img = *document.qzImg;
        TPoint& corner = points[0];
        // Brings a first corner outside the picture to its edge: with a width of 200, x = 230
        // becomes 199.
        if (img.ZoomValue != 1)
            corner = {std::clamp(corner.x, 0, img.PicWidth - 1), std::clamp(corner.y, 0, img.PicHeight - 1)};
        pointer = corner;
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        Follow(document, ModeByAltCtrl(event));
        if (Busy())
            pointer = Next(RealPoint(document, event), event);
        else
            doubleclick = false;
    }

    void Release(TForm2& document, const TToolEvent& event) override
    {
        if (!Busy())
            return;
        const TPoint point = RealPoint(document, event);
        // With Shift held, straightening could shift the point off the first corner and the
        // outline would not close. With the first corner at (10, 10), a release at (10, 10) is
        // therefore passed on as it is.
        const bool aligned = point.x == points[0].x || point.y == points[0].y; // the first corner can be met
        Add(document, event, aligned ? point : Next(point, event));
    }

    void DoubleClick(TForm2& document, const TToolEvent& event) override
    {
        doubleclick = true; // its second press begins nothing
        // Passing the first corner makes Add close the outline wherever the pointer is; with a
        // single corner nothing happens.
        if (Busy())
            Add(document, event, points[0]);
    }

    // Needs at least one corner, since pop_back on an empty vector is undefined.
    void RemovePoint(TForm2& document) override
    {
        points.pop_back();
        if (points.empty())
            Finish(document);
    }

    void Paint(TForm2& document, QPainter& painter) override
    {
        if (!Busy())
            return;
        QPolygon line = InView(*document.qzImg, points);
        line.append(InView(*document.qzImg, pointer));
        DrawDotted(painter, [&] { painter.drawPolyline(line); });
    }

private:
    // With Shift level, upright or slanting.
    TPoint Next(TPoint point, const TToolEvent& event) const
    {
        return event.Shift & Qt::ShiftModifier ? Straightened(points.back(), point) : point;
    }

    // The first corner is the signal to close and is not stored a second time, so the polygon
    // reaches Close without a repeated end point.
    void Add(TForm2& document, const TToolEvent& event, TPoint corner)
    {
        if (corner != points[0])
            points.push_back(corner);
        else if (points.size() > 1)
            Close(document, event);
    }

    // The loose end of the line that Paint draws from the last corner.
    TPoint pointer; // picture coordinates
    bool doubleclick = false;
};

const TToolRow polygon{tcPolygonLasso, [] { return std::make_unique<TPolygonLasso>(); }};
}
}
