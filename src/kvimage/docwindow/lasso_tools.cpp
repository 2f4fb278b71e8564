// Selections by an outline that is drawn freely, from corner to corner or along edges.

#include "docwindow/document_window.h"
#include "docwindow/measure.h"
#include "docwindow/rubber_band.h"
#include "docwindow/selecting.h"
#include "platform/clock.h"

namespace kvimage
{
namespace
{
class TOutlineTool : public TSelectTool
{
protected:
    void Start(TForm2& document, const TToolEvent& event)
    {
        points = {RealPoint(document, event)};
        Begin(document, event, QStringLiteral("选择"), ModeByAltCtrl(event));
    }

    void Close(TForm2& document, const TToolEvent& event)
    {
        TSelRgn shape;
        shape.nType = skPolygon;
        shape.nRgnPts = std::move(points);
        points.clear();
        Join(document, ModeByAltCtrl(event), std::move(shape), event.Options.SelSmooth);
    }

    void DropLast(TForm2& document)
    {
        points.pop_back();
        if (points.empty())
            Finish(document);
    }

    std::vector<TPoint> points; // picture coordinates
};

// Follows the pointer: while the button is held, or from one click to the next.
class TLasso : public TOutlineTool
{
public:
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
    void Add(TPoint point)
    {
        if (points.back() != point)
            points.push_back(point);
    }

    void End(TForm2& document, const TToolEvent& event)
    {
        // A click removes the selection; a whole outline may end exactly where it began.
        if (points.size() < 3 && RealPoint(document, event) == points.front()) {
            Deselect(document);
            return;
        }
        Add(RealPoint(document, event));
        Close(document, event);
    }
};

const TToolRow lasso{tcLasso, [] { return std::make_unique<TLasso>(); }};

// Each release sets a corner; one on the first corner or a double click closes the outline.
class TPolygonLasso : public TOutlineTool
{
public:
    void Press(TForm2& document, const TToolEvent& event) override
    {
        if (Busy() || doubleclick)
            return;
        Start(document, event);
        const TqzImageVcl& img = *document.qzImg;
        TPoint& corner = points[0];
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
        // Shift must not keep the outline from closing.
        const bool aligned = point.x == points[0].x || point.y == points[0].y;
        Add(document, event, aligned ? point : Next(point, event));
    }

    void DoubleClick(TForm2& document, const TToolEvent& event) override
    {
        doubleclick = true; // its second press must not begin a new outline
        if (Busy())
            Add(document, event, points[0]);
    }

    void RemovePoint(TForm2& document) override { DropLast(document); }

    void Paint(TForm2& document, QPainter& painter) override
    {
        if (!Busy())
            return;
        QPolygon line = InView(*document.qzImg, points);
        line.append(InView(*document.qzImg, pointer));
        DrawDotted(painter, [&] { painter.drawPolyline(line); });
    }

private:
    // With Shift the line becomes horizontal, vertical or diagonal.
    TPoint Next(TPoint point, const TToolEvent& event) const
    {
        return event.Shift & Qt::ShiftModifier ? Straightened(points.back(), point) : point;
    }

    void Add(TForm2& document, const TToolEvent& event, TPoint corner)
    {
        if (corner != points[0])
            points.push_back(corner);
        else if (points.size() > 1)
            Close(document, event);
    }

    TPoint pointer; // picture coordinates
    bool doubleclick = false;
};

const TToolRow polygon{tcPolygonLasso, [] { return std::make_unique<TPolygonLasso>(); }};

// The sum by which a pixel is brighter than its eight neighbours, in the channel where it is largest.
int EdgeValue(const TBitmap& pixels, TPoint at)
{
    const TPixel own = pixels.Pixel(at.x, at.y);
    int r = 0, g = 0, b = 0;
    for (int y = at.y - 1; y <= at.y + 1; ++y)
        for (int x = at.x - 1; x <= at.x + 1; ++x) {
            const TPixel other =
                pixels.Pixel(std::clamp(x, 0, pixels.Width() - 1), std::clamp(y, 0, pixels.Height() - 1));
            r += own.r - other.r;
            g += own.g - other.g;
            b += own.b - other.b;
        }
    return std::max({0, r, g, b});
}

// Takes the strongest edge near the pointer as its next corner, and closes when it comes back to its start.
class TSmartLasso : public TOutlineTool
{
public:
    void Press(TForm2& document, const TToolEvent& event) override
    {
        constexpr int Pause = 100; // milliseconds: the second press of a double click begins no new outline
        const int radius = event.Options.SearchRadius;
        pointer = RealPoint(document, event);
        if (Busy()) {
            points.push_back(pointer);
            if (IsNear(document, points[0], radius) && Exceeds(2 * radius))
                End(document, event);
        } else if (TickCount() - oldtm >= Pause) {
            Start(document, event);
            anchor = pointer;
        }
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        Follow(document, ModeByAltCtrl(event));
        if (!Busy())
            return;
        const int radius = event.Options.SearchRadius;
        pointer = RealPoint(document, event);
        const bool searches = !IsNear(document, anchor, 2 * radius);
        const bool home = searches ? std::abs(pointer.x - points[0].x) <= radius &&
                                         std::abs(pointer.y - points[0].y) <= radius
                                   : IsNear(document, points[0], radius);
        if (home && Exceeds(6 * radius))
            End(document, event);
        else if (searches)
            Search(*document.qzImg, radius, event.Options.SearchDifference);
    }

    void Release(TForm2& document, const TToolEvent& event) override
    {
        if (Busy() && InView(*document.qzImg, points[0]) == QPoint(event.X, event.Y))
            End(document, event);
    }

    void DoubleClick(TForm2& document, const TToolEvent& event) override
    {
        if (Busy())
            End(document, event);
        else // its first click has closed the outline
            oldtm = TickCount();
    }

    void RemovePoint(TForm2& document) override { DropLast(document); }

    void Paint(TForm2& document, QPainter& painter) override
    {
        if (!Busy())
            return;
        const QPolygon line = InView(*document.qzImg, points) << InView(*document.qzImg, pointer);
        DrawDotted(painter, [&] { painter.drawPolyline(line); });
    }

private:
    bool Exceeds(int count) const { return std::ssize(points) > count; }

    // Whether a point is near the pointer; the distance is in pixels of the screen.
    bool IsNear(const TForm2& document, TPoint point, int distance) const
    {
        const QPoint way = InView(*document.qzImg, pointer) - InView(*document.qzImg, point);
        return std::abs(way.x()) < distance && std::abs(way.y()) < distance;
    }

    void Search(const TqzImageVcl& img, int radius, int least)
    {
        anchor = pointer;
        const TqzLayer& layer = img.CurrentLayer();
        if (layer.IsAdjustment() || layer.Data.Empty())
            return;
        int most = 0;
        TPoint edge;
        for (int y = pointer.y - radius; y <= pointer.y + radius; ++y)
            for (int x = pointer.x - radius; x <= pointer.x + radius; ++x) {
                const TPoint at{std::clamp(x - layer.lx, 0, layer.Data.Width() - 1),
                                std::clamp(y - layer.ly, 0, layer.Data.Height() - 1)};
                if (const int value = EdgeValue(layer.Data, at); value > most) {
                    most = value;
                    edge = {at.x + layer.lx, at.y + layer.ly};
                }
            }
        if (most > 0 && most >= least && edge != points.back())
            points.push_back(edge);
    }

    void End(TForm2& document, const TToolEvent& event)
    {
        if (!Exceeds(1))
            return;
        points.push_back(points[0]);
        Close(document, event);
        oldtm = TickCount();
    }

    TPoint pointer, anchor; // picture coordinates; the anchor is where the last search was
    int64_t oldtm = 0;      // when the last outline was closed
};

const TToolRow smart{tcSmartSelection, [] { return std::make_unique<TSmartLasso>(); }};
}
}
