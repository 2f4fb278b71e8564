// Pencil, lines and shapes. The view shows them during the drag; the release draws them on the layer.

#include "docwindow/document_window.h"
#include "docwindow/measure.h"
#include "docwindow/selecting.h"
#include "paint/marks.h"
#include "paint/painting.h"
#include "paint/stroke.h"
#include "ui/cursors.h"
#include "ui/picture_view.h"

namespace kvimage
{
namespace
{
// Draws marks on the view only, not on the layer.
class TSketch
{
public:
    // Zooms the mark from picture to view coordinates and draws it straight into the view's
    // bitmap. The area grows by union, so one Remove clears everything added since the last one,
    // such as the many short segments of a pencil stroke.
    void Add(TForm2& document, const TMark& mark, const TToolOptions& options)
    {
        TqzImageVcl& img = *document.qzImg;
        TMark shown = mark;
        for (TPoint& point : shown.Points)
            point = {img.GetZoomX(point.x), img.GetZoomY(point.y)};
        area = United(area, shown.Area(options.LineWidth));
        TCanvas canvas(img.View.bitmap);
        canvas.Pen = PenOf(options);
        canvas.Brush = BrushOf(mark, options);
        // The area above stays relative to the whole zoomed picture; only the drawing is shifted,
        // because the bitmap begins at the view's origin.
        shown.Moved(-img.View.origin.x, -img.View.origin.y).Draw(canvas);
    }
    // Takes the area and empties it in one step, so the next sketch does not refresh the old place
    // again.
    void Remove(TForm2& document) { document.View().Refresh(std::exchange(area, {})); }
    void Replace(TForm2& document, const TMark& mark, const TToolOptions& options)
    {
        Remove(document);
        Add(document, mark, options);
    }

private:
    TRect area; // in view coordinates
};

// Draws on a mask during the drag, on a layer at the release.
class TPencil : public TTool
{
public:
    // Whether the stroke goes to a mask is settled here and kept in onmask for the whole drag. The
    // mask changes from the first Add onwards, so RecordPainting has to come before it; a layer is
    // left alone until the release.
    void Press(TForm2& document, const TToolEvent& event) override
    {
        if (!CanPaint(document))
            return;
        dn = true;
        points.Start(RealPoint(document, event));
        onmask = PaintsOnMask(document);
        if (onmask)
            RecordPainting(document, Name, {});
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        document.View().viewport()->setCursor(NamedCursor(crPencil));
        if (dn)
            Add(document, RealPoint(document, event), event.Options);
    }

    void Release(TForm2& document, const TToolEvent& event) override
    {
        if (!dn)
            return;
        const TPoint last = points.Last();
        // Counts the points equal to the last one. If the stroke holds nothing but (10, 5), a
        // segment to (11, 6) is added, because a line without length might leave no mark.
        if (std::ranges::count(points.All(), last) == std::ssize(points.All())) // a click draws a dot
            Add(document, {last.x + 1, last.y + 1}, event.Options);
        // The mask already holds the segments that Add drew, so finishing only has to show them.
        // For a layer the collected points are drawn in one go as a single mark.
        if (onmask)
            return Finish(document);
        dn = false;
        DrawOnLayer(document, Name, {TMark::Freehand, points.All()}, event.Options);
    }

    bool Busy() const override { return dn; }
    void Finish(TForm2& document) override
    {
        // Clearing dn in the test makes a second call do nothing. A stroke on a mask keeps what
        // was drawn so far, while one on a layer loses its sketch and paints nothing.
        if (!std::exchange(dn, false))
            return;
        if (onmask)
            ShowPainted(document, {});
        else
            sketch.Remove(document);
    }

private:
    void Add(TForm2& document, TPoint point, const TToolOptions& options)
    {
        // The segment is built before the new point is stored; afterwards Last() would return the
        // new point and the segment would have no length.
        const TMark way{TMark::Freehand, {points.Last(), point}};
        points.Add(point);
        sketch.Add(document, way, options);
        if (!onmask)
            return;
        // Stroke points are in the picture, but the mask has the layer's coordinates. With the
        // layer at (30, 20), the point (50, 50) lands on (20, 30) of the mask.
        const TPoint place = LayerPlace(document);
        TCanvas canvas(document.qzImg->CurrentLayer().Mark);
        canvas.Pen = PenOf(options);
        canvas.Brush.Style = bsClear;
        way.Moved(-place.x, -place.y).Draw(canvas);
    }

    static constexpr const char* Name = "铅笔";
    bool dn = false, onmask = false;
    TStrokePoints points; // in the picture
    TSketch sketch;
};

const TToolRow pencil{tcPencil, [] { return std::make_unique<TPencil>(); }};

// Three drags: from the start to the end, then the control point of the end, then that of the start.
class TBezierPen : public TTool
{
public:
    // Only the first of the three presses starts a curve. The later ones find dn set and merely
    // bring the current point to the pointer. All four points begin at the press, so Curve() has
    // valid input from the first sketch on.
    void Press(TForm2& document, const TToolEvent& event) override
    {
        if (!dn && CanPaint(document)) {
            dn = true;
            moving = 3;
            penpts.fill(RealPoint(document, event));
        }
        Move(document, event);
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        document.View().viewport()->setCursor(Qt::CrossCursor);
        if (!dn)
            return;
        penpts[moving] = RealPoint(document, event);
        sketch.Replace(document, Curve(), event.Options);
    }

    void Release(TForm2& document, const TToolEvent& event) override
    {
        // The point takes the place of the release before moving counts down. The count runs 3, 2,
        // 1, and the third release brings it to 0 and completes the curve; penpts[0] stays where
        // the first press put it. With dn false the count is not touched.
        Move(document, event);
        if (!dn || --moving > 0)
            return;
        // Finish clears dn and the sketch but leaves penpts alone, so Curve() still gives the
        // finished curve below.
        Finish(document);
        TToolOptions plain = event.Options;
        plain.Smooth = false;
        if (CanPaint(document)) // another layer may be the current one by now
            DrawOnLayer(document, "曲线", Curve(), plain);
    }

    bool Busy() const override { return dn; }
    void Finish(TForm2& document) override
    {
        if (std::exchange(dn, false))
            sketch.Remove(document);
    }

private:
    // Evaluates the cubic Bezier polynomial at even steps of t and returns the points as a
    // freehand line. It starts exactly at penpts[0] and ends exactly at penpts[3]; the two between
    // them only pull the curve.
    TMark Curve() const
    {
        const TRect box = BoxAround(penpts);
        // Larger curves get more steps: a box 200 wide and 100 high gives 300 / 4 = 75 steps, or
        // 76 points. The lower limit of 1 keeps the division by steps valid when all four points
        // coincide.
        const int steps = Clamp((box.Width() + box.Height()) / 4, 1, 1000);
        TMark mark{TMark::Freehand, {}};
        for (int i = 0; i <= steps; ++i) {
            const double t = double(i) / steps, u = 1 - t;
            const auto at = [&](int32_t TPoint::*axis) {
                return Round(u * u * u * penpts[0].*axis + 3 * u * u * t * penpts[1].*axis +
                             3 * u * t * t * penpts[2].*axis + t * t * t * penpts[3].*axis);
            };
            mark.Points.push_back({at(&TPoint::x), at(&TPoint::y)});
        }
        return mark;
    }

    bool dn = false;
    int moving = 3;               // the point that follows the pointer
    std::array<TPoint, 4> penpts; // in the picture
    TSketch sketch;
};

const TToolRow bezier{tcBezier, [] { return std::make_unique<TBezierPen>(); }};

// Two points make the shape.
class TShapeTool : public TTool
{
public:
    TShapeTool(const char* name, TMark::TKind kind) : Name(name), Kind(kind) {}

    void Press(TForm2& document, const TToolEvent& event) override
    {
        if (!CanPaint(document))
            return;
        dn = true;
        from = RealPoint(document, event);
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        document.View().viewport()->setCursor(Qt::CrossCursor);
        if (dn)
            sketch.Replace(document, Shape(document, event), event.Options);
    }

    void Release(TForm2& document, const TToolEvent& event) override
    {
        // The shape is built again from the release event, so the position and the Shift key at
        // that moment count, not those of the last Move.
        if (std::exchange(dn, false))
            Draw(document, Shape(document, event), event.Options);
    }

    bool Busy() const override { return dn; }
    void Finish(TForm2& document) override
    {
        if (std::exchange(dn, false))
            sketch.Remove(document);
    }

protected:
    // Derived tools replace this to change what the release paints; the sketch during the drag
    // still shows the plain mark. The mark comes in picture coordinates.
    virtual void Draw(TForm2& document, const TMark& mark, const TToolOptions& options)
    {
        DrawOnLayer(document, Name, mark, options);
    }

private:
    TMark Shape(const TForm2& document, const TToolEvent& event) const
    {
        TPoint to = RealPoint(document, event);
        // With Shift a line is straightened, and other kinds get a height equal to their width.
        // The horizontal movement decides: from (10, 10) to (40, 25) the end becomes (40, 40), and
        // to (5, 30) it becomes (5, 5).
        if (event.Shift & Qt::ShiftModifier)
            to = Kind == TMark::Line ? Straightened(from, to) : TPoint{to.x, from.y + to.x - from.x};
        return {Kind, {from, to}, event.Options.CornerWidth, event.Options.CornerHeight};
    }

    const QString Name;
    const TMark::TKind Kind;
    bool dn = false;
    TPoint from; // in the picture
    TSketch sketch;
};

template <TMark::TKind Kind> std::unique_ptr<TTool> Shape(const char* name)
{
    return std::make_unique<TShapeTool>(name, Kind);
}

const TToolRow line{tcLine, [] { return Shape<TMark::Line>("直线"); }};
const TToolRow ellipse{tcEllipse, [] { return Shape<TMark::Ellipse>("椭圆"); }};
const TToolRow roundrect{tcRoundRect, [] { return Shape<TMark::RoundRect>("圆角矩形"); }};
const TToolRow rectangle{tcRectangle, [] { return Shape<TMark::Rectangle>("矩形"); }};

// A line with a ring around its end; a mask gets the line alone.
class TRingLine : public TShapeTool
{
public:
    TRingLine() : TShapeTool("直线", TMark::Line) {}

protected:
    void Draw(TForm2& document, const TMark& mark, const TToolOptions& options) override
    {
        TMark arrow = mark;
        // The ring is set only at the release, so the drag shows the line without it. The name
        // passed on follows the same choice.
        arrow.Ring = !PaintsOnMask(document);
        DrawOnLayer(document, arrow.Ring ? "箭头" : "直线", arrow, options);
    }
};

const TToolRow ringline{tcRingLine, [] { return std::make_unique<TRingLine>(); }};

class TArrowLine : public TShapeTool
{
public:
    TArrowLine() : TShapeTool("直线", TMark::Line) {}

protected:
    void Draw(TForm2& document, const TMark& mark, const TToolOptions& options) override
    {
        // PaintLayer gets the area and the drawing in layer coordinates, hence the shift by the
        // layer's place. Area and drawing must use the same ends and options, or the arrow could
        // reach outside the area announced for it. The callback refers to locals and is valid only
        // until Draw returns.
        const TPoint place = LayerPlace(document);
        const TMark line = mark.Moved(-place.x, -place.y);
        PaintLayer(
            document, "直线", QtRect(ArrowArea(line.Points[0], line.Points[1], options)),
            [&](const TPaintPlanes& planes) { DrawArrow(planes, line.Points[0], line.Points[1], options); });
    }
};

const TToolRow arrowline{tcArrowLine, [] { return std::make_unique<TArrowLine>(); }};

// Each release sets a corner; one on the first corner or a double click completes the shape.
class TPolygonTool : public TTool
{
public:
    void Press(TForm2& document, const TToolEvent& event) override
    {
        // A press during a polygon does nothing, as its corner is set by the release. Only the
        // first press stores a point, and a stored point is what makes the tool busy.
        if (Busy() || doubleclick || !CanPaint(document))
            return;
        const TPoint press = RealPoint(document, event);
        const TqzImageVcl& img = *document.qzImg;
        // At any zoom but 1 the first corner is brought inside the picture: at a width of 800, x =
        // 803 becomes 799.
        points = {img.ZoomValue == 1 ? press
                                     : TPoint{std::clamp(press.x, 0, img.PicWidth - 1),
                                              std::clamp(press.y, 0, img.PicHeight - 1)}};
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        document.View().viewport()->setCursor(Qt::CrossCursor);
        // The double-click flag is cleared by a move without a shape in progress, so presses are
        // ignored until the pointer moves again.
        if (Busy())
            Show(document, Next(document, event), event.Options);
        else
            doubleclick = false;
    }

    void Release(TForm2& document, const TToolEvent& event) override
    {
        if (Busy())
            Add(document, Next(document, event), event.Options);
    }

    void DoubleClick(TForm2& document, const TToolEvent& event) override
    {
        doubleclick = true; // its second press must not begin a new shape
        // Adding the first corner once more meets the closing test in Add and so completes the
        // polygon.
        if (Busy())
            Add(document, points[0], event.Options);
    }

    bool Busy() const override { return !points.empty(); }
    void Finish(TForm2& document) override
    {
        points.clear();
        sketch.Remove(document);
    }

private:
    // Shift straightens the edge from the last corner, so points must not be empty here; callers
    // check Busy() first.
    TPoint Next(const TForm2& document, const TToolEvent& event) const
    {
        const TPoint point = RealPoint(document, event);
        return event.Shift & Qt::ShiftModifier ? Straightened(points.back(), point) : point;
    }

    void Show(TForm2& document, TPoint pointer, const TToolOptions& options)
    {
        TMark line{TMark::Freehand, points};
        line.Points.push_back(pointer);
        sketch.Replace(document, line, options);
    }

    // The corner is passed by value because DoubleClick hands over an element of points, which
    // push_back may move.
    void Add(TForm2& document, TPoint corner, const TToolOptions& options)
    {
        // Reaching the limit completes the polygon with the corners set so far, even if the last
        // is not the first one.
        const std::size_t most = PaintsOnMask(document) ? 100 : 10000;
        points.push_back(corner);
        // The exchange empties points before the drawing starts, so the tool is no longer busy by
        // then.
        if (corner == points[0] || points.size() >= most)
            DrawOnLayer(document, "多边形", {TMark::Polygon, std::exchange(points, {})}, options);
        else
            Show(document, corner, options);
    }

    std::vector<TPoint> points; // in the picture
    bool doubleclick = false;
    TSketch sketch;
};

const TToolRow polygon{tcPolygon, [] { return std::make_unique<TPolygonTool>(); }};
}
}
