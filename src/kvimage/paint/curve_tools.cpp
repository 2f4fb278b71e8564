// Curves through nodes that are set, dragged, inserted and deleted until the curve is drawn or selected.

#include "docwindow/document_window.h"
#include "docwindow/nodes.h"
#include "docwindow/rubber_band.h"
#include "docwindow/selecting.h"
#include "paint/marks.h"
#include "paint/painting.h"
#include "platform/clock.h"
#include "raster/spline.h"
#include "shell/main_window.h"
#include "shell/option_bar.h"
#include "ui/color_swatch.h"
#include "ui/picture_view.h"

#include <set>

namespace kvimage
{
namespace
{
// Counts places, not nodes: running back to a node adds a second one at the same spot. For (1,1),
// (5,5), (1,1) the result is 2.
std::size_t Distinct(const std::vector<TPoint>& nodes)
{
    std::set<std::pair<int, int>> places;
    for (const TPoint node : nodes)
        places.emplace(node.x, node.y);
    return places.size();
}

// Makes the painter draw as a canvas does with this pen.
void UsePen(QPainter& painter, const TPen& pen)
{
    using P = QPainter;
    // Indexed by the pen's Mode, so the order of these sixteen entries must match the order of the
    // pen modes.
    constexpr P::CompositionMode Modes[] = {
        P::RasterOp_ClearDestination,       P::RasterOp_SetDestination,
        P::CompositionMode_Destination,     P::RasterOp_NotDestination,
        P::CompositionMode_SourceOver,      P::RasterOp_NotSource,
        P::RasterOp_SourceOrNotDestination, P::RasterOp_SourceAndNotDestination,
        P::RasterOp_NotSourceOrDestination, P::RasterOp_NotSourceAndDestination,
        P::RasterOp_SourceOrDestination,    P::RasterOp_NotSourceAndNotDestination,
        P::RasterOp_SourceAndDestination,   P::RasterOp_NotSourceOrNotDestination,
        P::RasterOp_SourceXorDestination,   P::RasterOp_NotSourceXorDestination};
    const QColor color = QColorOf(pen.Color);
    painter.setCompositionMode(Modes[pen.Mode]);
    // The pen's style counts only up to a width of 1; wider pens are solid with round ends and
    // joins.
    painter.setPen(pen.Width > 1 ? QPen(color, pen.Width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin)
                                 : ThinPen(color, pen.Style));
}

// Collects the nodes of one curve; a curve is in progress as long as CvePts is not empty. Press
// sets, grabs, inserts or removes nodes, or completes the curve through End, which hands the nodes
// to Complete. Derived classes decide whether a curve may begin, how its preview looks and what
// becomes of it.
template <class TBase> class TCurveTool : public TBase
{
public:
    void Press(TForm2& document, const TToolEvent& event) override
    {
        // Measured from the last press that set or grabbed a node. A press 250 ms later ends the
        // curve on a node, but sets a further node elsewhere.
        constexpr int QuickOnNode = 300, Quick = 200; // milliseconds
        const int node = NodeAt(document, event.Exact);
        const int64_t since = TickCount() - CVETM;
        // DoubleClick compares with this, so a press that grabs nothing must leave -1.
        grabbed = -1;
        if (node >= 0 && event.Shift & Qt::AltModifier) {
            Remove(document, node);
        } else if (node >= 0 && since < QuickOnNode) {
            // If the node is the one just set, nothing is added and the curve simply ends there.
            End(document, event, node);
        } else if (node >= 0) {
            CVETM = TickCount();
            grabbed = node;
            dn = true;
            // Keeps the node from jumping to the pointer. With the node at 100 and the press at
            // 102 the offset is -2, so a move to 110 puts it at 108.
            grab = InView(*document.qzImg, CvePts[node]) - QPoint(event.Exact.x, event.Exact.y);
        } else if (Busy() && event.Shift & Qt::ControlModifier) {
            if (CvePts.size() < MostNodes)
                InsertNode(CvePts, RealPoint(document, event), false);
        } else if (since < Quick) {
            // Sets no node here. Without a curve End does nothing, so a press soon after a
            // completed double click is swallowed.
            End(document, event, -1);
        } else if (Busy() || Open(document, event)) {
            // Open is asked only while there are no nodes; when it refuses, no curve starts.
            CVETM = TickCount();
            Append(RealPoint(document, event));
        }
        // The preview must not run on to a place from before this press; the next move sets it
        // anew.
        pointer.reset();
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        const TqzImageVcl& img = *document.qzImg;
        pointer.reset();
        Hover(document, event);
        if (dn)
            CvePts[grabbed] = {img.GetRealX(event.Exact.x + grab.x()),
                               img.GetRealY(event.Exact.y + grab.y())};
        // Comes after Hover, whose cursor it replaces over a node. Alt shows an arrow because a
        // press would then remove the node. The preview runs on to the pointer only when no node
        // is dragged or under it.
        if (dn || NodeAt(document, event.Exact) >= 0)
            document.View().viewport()->setCursor(event.Shift & Qt::AltModifier ? Qt::ArrowCursor
                                                                                : Qt::SizeAllCursor);
        else if (Follows(event.Options))
            pointer = RealPoint(document, event);
    }

    // The grabbed index stays, since DoubleClick still needs it after the button is up.
    void Release(TForm2&, const TToolEvent&) override { dn = false; }

    void DoubleClick(TForm2& document, const TToolEvent& event) override
    {
        // Runs back only to a node that the first press grabbed. If that press set the node,
        // grabbed is -1 while NodeAt finds the new node, so the curve ends without running back.
        End(document, event, NodeAt(document, event.Exact) == grabbed ? grabbed : -1);
        CVETM = TickCount(); // its second press must not begin a new curve
    }

    // Runs the curve back to a node without completing it, by adding a second node at its place.
    // Returns false with no node there, or when the curve already ends at that place.
    bool RightClick(TForm2& document, TPoint point) override
    {
        const int node = NodeAt(document, point);
        if (node < 0 || CvePts[node] == CvePts.back())
            return false;
        Append(CvePts[node]);
        return true;
    }

    bool Busy() const override { return !CvePts.empty(); }
    bool Engaged(bool pressed) const override { return Busy() && pressed; } // not between the clicks
    void Finish(TForm2& document) override
    {
        // No mouse event leads here, so the options are fetched and the event carries nothing
        // else. Without a curve End returns at once.
        const TToolOptions options = OptionsNow(document);
        End(document, {0, 0, {}, {}, Qt::NoButton, options}, -1);
    }
    // Removes the last node. The first one, which would be left alone, is removed together with the second.
    void RemovePoint(TForm2& document) override
    {
        if (CvePts.size() == 2)
            CvePts.pop_back();
        // Three nodes become two. Of two, one is popped above and the other goes here, which
        // leaves none and makes Remove call the base's Finish.
        Remove(document, int(CvePts.size()) - 1);
    }

    void Paint(TForm2& document, QPainter& painter) override
    {
        if (!Busy())
            return;
        const TqzImageVcl& img = *document.qzImg;
        // A copy, because it is converted to view coordinates while CvePts must stay in those of
        // the picture. The nodes keep their indices, with the pointer behind them.
        std::vector<TPoint> shown = CvePts;
        if (pointer)
            shown.push_back(*pointer);
        for (TPoint& point : shown)
            point = {img.GetZoomX(point.x), img.GetZoomY(point.y)};
        QPolygon line;
        for (const TPoint point : SplineToPoints(shown))
            line.append({point.x, point.y});
        // Keeps the pen and drawing mode of Preview away from the node marks below.
        painter.save();
        Preview(document, painter, line);
        painter.restore();
        const int half = document.View().Scaled(2);
        // Runs over CvePts and not over shown, so the pointer's end of the preview gets no mark.
        // The first node has its colours swapped.
        for (std::size_t i = 0; i < CvePts.size(); ++i) {
            painter.setPen(i == 0 ? Qt::white : Qt::black);
            painter.setBrush(i == 0 ? Qt::black : Qt::white);
            painter.drawRect(shown[i].x - half, shown[i].y - half, 2 * half, 2 * half);
        }
    }

protected:
    // False refuses the curve, and no node is set.
    virtual bool Open(TForm2& document, const TToolEvent& event) = 0; // before the first node
    // Runs on every move, with or without a curve.
    virtual void Hover(TForm2& document, const TToolEvent& event) = 0;
    virtual bool Follows(const TToolOptions& options) const = 0;
    // For calls that bring no event, such as Finish and Preview.
    virtual TToolOptions OptionsNow(TForm2& document) const = 0;
    // The line is in view coordinates, and the painter's state is restored afterwards.
    virtual void Preview(TForm2& document, QPainter& painter, const QPolygon& line) const = 0;
    // There may be too few nodes for a curve.
    virtual void Complete(TForm2& document, const TToolEvent& event, std::vector<TPoint> nodes) = 0;

private:
    // Kept by Append and by the insertion with Ctrl; nodes beyond it are dropped silently.
    static constexpr std::size_t MostNodes = 10001;

    // The last node that lies at this point; -1 without one.
    int NodeAt(const TForm2& document, TPoint point) const
    {
        // A little more than the half size of the marks, so a near miss still hits.
        const int reach = document.View().Scaled(3);
        // Backwards, because later marks are painted over earlier ones. Where two nodes share a
        // place, the later one is found.
        for (int i = int(CvePts.size()) - 1; i >= 0; --i) {
            const QPoint at = InView(*document.qzImg, CvePts[i]);
            if (std::abs(at.x() - point.x) <= reach && std::abs(at.y() - point.y) <= reach)
                return i;
        }
        return -1;
    }

    void Append(TPoint node)
    {
        if (CvePts.size() < MostNodes)
            CvePts.push_back(node);
    }

    void Remove(TForm2& document, int node)
    {
        // Erasing shifts the later indices, so a drag must not go on with the old one.
        dn = false;
        grabbed = -1;
        CvePts.erase(CvePts.begin() + node);
        // The base's own Finish, as there is nothing left to complete.
        if (CvePts.empty())
            TBase::Finish(document);
    }

    // Completes the curve. After a click on a node it runs back to that node.
    void End(TForm2& document, const TToolEvent& event, int node)
    {
        if (!Busy())
            return;
        // Compares places, not indices, so a curve that already ends there gets no doubled node.
        if (node >= 0 && CvePts[node] != CvePts.back())
            Append(CvePts[node]);
        dn = false;
        grabbed = -1;
        // Empties CvePts before Complete runs, so Busy is already false there and a nested Finish
        // finds no curve.
        Complete(document, event, std::exchange(CvePts, {}));
    }

    std::vector<TPoint> CvePts;    // picture coordinates
    std::optional<TPoint> pointer; // where the preview runs on to
    int64_t CVETM = 0;             // time of the last click that set or grabbed a node
    int grabbed = -1;              // the node of the last press
    QPoint grab;                   // from the pointer to the grabbed node
    // A node is being dragged, and grabbed is its index.
    bool dn = false;
};

// Paints the completed curve on the current layer with the pen of the options.
class TCurvePen : public TCurveTool<TTool>
{
    bool Open(TForm2& document, const TToolEvent&) override { return CanPaint(document); }
    void Hover(TForm2& document, const TToolEvent&) override
    {
        document.View().viewport()->setCursor(Qt::CrossCursor);
    }
    bool Follows(const TToolOptions& options) const override { return options.CurveFollows; }
    TToolOptions OptionsNow(TForm2& document) const override { return document.Main.ToolOptions(); }
    void Preview(TForm2& document, QPainter& painter, const QPolygon& line) const override
    {
        // Takes the options at each painting, so a change of pen shows while the curve is still
        // open.
        UsePen(painter, PenOf(OptionsNow(document)));
        painter.drawPolyline(line);
    }
    void Complete(TForm2& document, const TToolEvent& event, std::vector<TPoint> nodes) override
    {
        // Nodes that all lie at one place draw nothing, and the curve is dropped.
        if (Distinct(nodes) >= 2 && CanPaint(document)) // another layer may be the current one by now
            DrawOnLayer(document, "曲线", {TMark::Curve, std::move(nodes)}, event.Options);
    }
};

const TToolRow pen{tcCurve, [] { return std::make_unique<TCurvePen>(); }};

// Turns the completed curve into a selection. Begin runs before the first node, so Complete has to
// end with either Join or the base's Finish.
class TCurveSelection : public TCurveTool<TSelectTool>
{
    bool Open(TForm2& document, const TToolEvent& event) override
    {
        Begin(document, event, QStringLiteral("选择"), ModeByAltCtrl(event));
        return true;
    }
    void Hover(TForm2& document, const TToolEvent& event) override { Follow(document, ModeByAltCtrl(event)); }
    bool Follows(const TToolOptions& options) const override { return options.SelCurveFollows; }
    TToolOptions OptionsNow(TForm2& document) const override
    {
        // Asks for this tool's options by its code, where TCurvePen takes the main window's.
        return document.Main.OptionBar().Options(tcCurveSelection);
    }
    void Preview(TForm2&, QPainter& painter, const QPolygon& line) const override
    {
        DrawDotted(painter, [&] { painter.drawPolyline(line); });
    }
    void Complete(TForm2& document, const TToolEvent& event, std::vector<TPoint> nodes) override
    {
        // Two places enclose no area, so what Begin started is ended without a new shape.
        if (Distinct(nodes) < 3) {
            TSelectTool::Finish(document);
            return;
        }
        TSelRgn shape;
        shape.nType = skCurve;
        shape.nRgnPts = std::move(nodes);
        // The mode comes from the event that completes the curve, not from the one that began it.
        Join(document, ModeByAltCtrl(event), std::move(shape), event.Options.SelSmooth);
    }
};

const TToolRow selection{tcCurveSelection, [] { return std::make_unique<TCurveSelection>(); }};
}
}
