// Tools that draw a gradient in a dragged box or along a dragged line.

#include "docwindow/document_window.h"
#include "docwindow/measure.h"
#include "docwindow/rubber_band.h"
#include "docwindow/selecting.h"
#include "paint/gradients.h"
#include "paint/painting.h"
#include "ui/picture_view.h"

namespace kvimage
{
namespace
{
constexpr const char* StepName = "渐变";

// Drags from one corner of a box to the other and paints at the release. The line tool keeps this
// course and replaces only End, DrawBand and Draw.
class TGradientTool : public TTool
{
public:
    void Press(TForm2& document, const TToolEvent& event) override
    {
        if (!CanPaint(document))
            return;
        // Not reached when the layer can't be painted, so the moves and the release that follow
        // paint nothing.
        dn = true;
        from = to = RealPoint(document, event);
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        document.View().viewport()->setCursor(Qt::CrossCursor);
        // Only for the shape of the band; the gradient itself goes by the tool code in the
        // options.
        round = event.Options.ToolCode == tcEllipseGradient;
        to = End(document, event);
    }

    void Release(TForm2& document, const TToolEvent& event) override
    {
        // Clears dn before drawing, so the tool is no longer busy meanwhile, and a release without
        // a press does nothing.
        if (std::exchange(dn, false))
            Draw(document, event);
    }

    void Paint(TForm2& document, QPainter& painter) override
    {
        if (!dn)
            return;
        const TqzImageVcl& img = *document.qzImg;
        // The corners are kept in the picture and converted at each painting, so the band follows
        // a change of zoom.
        UseInvertingPen(painter);
        DrawBand(painter, {img.GetZoomX(from.x), img.GetZoomY(from.y)},
                 {img.GetZoomX(to.x), img.GetZoomY(to.y)});
    }

    bool Busy() const override { return dn; }
    // Gives up the drag without painting.
    void Finish(TForm2&) override { dn = false; }

protected:
    // The corner opposite `from`; with Shift the box is a square.
    virtual TPoint End(const TForm2& document, const TToolEvent& event) const
    {
        const TPoint point = RealPoint(document, event);
        // The horizontal distance sets both sides: from (10,20) to (40,90) the corner is (40,50).
        // A drag to the left therefore also goes up.
        return event.Shift & Qt::ShiftModifier ? TPoint{point.x, from.y + point.x - from.x} : point;
    }
    virtual void DrawBand(QPainter& painter, QPoint first, QPoint last) const
    {
        // The drag may run left or up, which would give a negative size.
        const QRectF box = QRectF(first, last).normalized();
        if (round)
            painter.drawEllipse(box);
        else
            painter.drawRect(box);
    }
    virtual void Draw(TForm2& document, const TToolEvent& event)
    {
        const TPoint point = RealPoint(document, event);
        // Tests the pointer itself and not the squared corner, so a level drag paints nothing even
        // with Shift.
        if (point.x == from.x || point.y == from.y)
            return;
        // Taken anew, so Shift counts as it is at the release.
        to = End(document, event);
        PaintLayer(document, StepName, {}, [&](const TPaintPlanes& planes) {
            DrawBoxGradient(planes, planes.FromPicture(from), planes.FromPicture(to), event.Options);
        });
    }

    bool dn = false, round = false;
    TPoint from, to; // in the picture
};

// One class serves four codes; DrawBoxGradient tells them apart.
const TToolRow boxes{{tcHorizontalGradient, tcVerticalGradient, tcRectGradient, tcEllipseGradient},
                     [] { return std::make_unique<TGradientTool>(); }};

// Drags a line whose direction sets the slope of the gradient.
class TLineGradient : public TGradientTool
{
protected:
    TPoint End(const TForm2& document, const TToolEvent& event) const override
    {
        const TPoint point = RealPoint(document, event);
        return event.Shift & Qt::ShiftModifier ? Straightened(from, point) : point;
    }
    void DrawBand(QPainter& painter, QPoint first, QPoint last) const override
    {
        painter.drawLine(first, last);
    }
    void Draw(TForm2& document, const TToolEvent& event) override
    {
        const TqzImageVcl& img = *document.qzImg;
        // Not straightened as the band is: Shift travels in way, and DrawLineGradient rounds the
        // slope instead.
        const TPoint end = RealPoint(document, event);
        // The direction is measured in the view, while the ends passed along are in the picture.
        const TLineWay way{event.X - img.GetZoomX(from.x), event.Y - img.GetZoomY(from.y),
                           bool(event.Shift & Qt::ShiftModifier)};
        // Has no test for an empty drag, so a mere click paints too, with a steepness of 0.
        PaintLayer(document, StepName, {}, [&](const TPaintPlanes& planes) {
            DrawLineGradient(planes, planes.FromPicture(from), planes.FromPicture(end), way, event.Options);
        });
    }
};

const TToolRow line{tcDiagonalGradient, [] { return std::make_unique<TLineGradient>(); }};
}
}
