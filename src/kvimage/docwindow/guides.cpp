// Guides and what snaps to them, to the edges of the picture and to those of its layers.

#include "docwindow/guide_options.h"
#include "docwindow/rubber_band.h"
#include "docwindow/state.h"
#include "ui/color_swatch.h"

#include <QMouseEvent>
#include <QPainter>

namespace kvimage
{
namespace
{
// One axis of a position that snaps. It is either a pointer in view coordinates, or the origin of a moved
// object in picture coordinates; the edges of such an object are given as distances from its origin.
struct TAxis
{
    const TqzImageVcl& img;
    const bool y; // else x
    const bool pointer;
    int value;
    // Targets within one step are measured from here and not from value, so a match does not shift
    // the measurement of the next target.
    int given = value; // the value at the start of the current step
    int line = -1;     // the smart guide, in view coordinates
    int layer = -1;    // that the smart guide belongs to

    int Size() const { return y ? img.PicHeight : img.PicWidth; }
    int ViewSize() const { return y ? img.View.height : img.View.width; }

    // Compares on the screen, so the reach does not depend on the zoom, and a target exactly
    // Distance away still catches. An object at 47 whose edge lies 100 further on has that edge at
    // 147. At double size this is 294, which is 6 from a place at 150 (300), so with a Distance of
    // 8 the origin becomes 150 - 100 = 50. A later match overwrites an earlier one, even a nearer
    // one.
    bool Meet(int edge, int place)
    {
        const int target = img.GetZoomX(place);
        if (std::abs(int64_t(pointer ? given : img.GetZoomX(given + edge)) - target) >
            GuideOptions().Distance)
            return false;
        value = pointer ? target : place - edge;
        return true;
    }

    void MeetPicture(int edge, int place)
    {
        // The far edge may map to one past the view, e.g. 800 in a view 800 wide, so the line is
        // held at 799 to stay visible.
        if (Meet(edge, place))
            line = std::min(img.GetZoomX(place), ViewSize() - 1);
    }

    void MeetLayer(int index, const std::vector<int>& edges)
    {
        const TqzLayer& target = img.Layers[index];
        const int start = y ? target.ly : target.lx, size = y ? target.Height() : target.Width();
        const auto meet = [&](int edge, int place) {
            if (Meet(edge, place)) {
                line = img.GetZoomX(place);
                layer = index;
            }
        };
        for (const int edge : edges) {
            // Once a layer has caught this axis, further edges and layers are skipped, so the
            // order of the search decides between layers in reach. Hidden layers and adjustment
            // layers attract nothing.
            if (layer >= 0 || !target.nShow || target.IsAdjustment())
                return;
            meet(edge, start);
            meet(edge, start + size);
            if (GuideOptions().AlignCenter)
                meet(edge, start + size / 2 - 1);
        }
    }

    // Tries the current layer if wanted, then those below it, then those above it.
    void MeetLayers(bool current, const std::vector<int>& edges)
    {
        // Subtracting the negated flag skips the current layer: with CurrID 3 the search starts at
        // 3 if it is wanted, else at 2.
        for (int i = img.CurrID - !current; i >= 0; --i)
            MeetLayer(i, edges);
        for (int i = img.CurrID + 1; i < img.LayerCount; ++i)
            MeetLayer(i, edges);
    }

    // Calls Meet directly and sets no smart guide. Callers run this last, so a guide in reach
    // overrides what the edges and layers gave.
    void MeetGuides(const std::vector<int>& edges)
    {
        if (!GuideOptions().AlignCL || img.HideCKLines)
            return;
        for (const TGuide& guide : img.CKLines)
            for (const int edge : edges)
                if ((guide.Kind == 0) == y)
                    Meet(edge, guide.Pos);
    }

    // Lets the next kind of target start from the snapped place, so shifts can add up: 5 pixels to
    // the picture's edge and then 6 to a layer make 11, though Distance is 8.
    void NextStep() { given = value; }
};
}

using TLine = TForm2::TState::TLine;

// The smart guide of an axis; `across` is where the other axis is, in view coordinates.
static void AddLine(std::vector<TLine>& lines, const TAxis& axis, int across)
{
    if (axis.line < 0)
        return;
    int from = 0, to = (axis.y ? axis.img.View.width : axis.img.View.height) - 1;
    // A line for the picture crosses the whole view. One for a layer only joins the layer to the
    // position: if the layer spans 100 to 300 and the other axis is at 450, it runs from 100 to
    // 450.
    if (axis.layer >= 0) {
        const TqzLayer& layer = axis.img.Layers[axis.layer];
        const int start = axis.y ? layer.lx : layer.ly, size = axis.y ? layer.Width() : layer.Height();
        from = std::min(axis.img.GetZoomX(start), across);
        to = std::max(axis.img.GetZoomX(start + size), across);
    }
    lines.push_back(axis.y ? TLine{{from, axis.line}, {to, axis.line}}
                           : TLine{{axis.line, from}, {axis.line, to}});
}

// A pointer has no extent, so its one edge is 0. In a picture 800 wide it meets columns 0 and 799,
// and 399 as the centre.
static void MeetEdges(TAxis& axis)
{
    if (GuideOptions().AlignDoc) {
        axis.MeetPicture(0, 0);
        axis.MeetPicture(0, axis.Size() - 1);
        if (GuideOptions().AlignCenter)
            axis.MeetPicture(0, axis.Size() / 2 - 1);
        axis.NextStep();
    }
    if (GuideOptions().AlignLayer) {
        axis.MeetLayers(true, {0});
        axis.NextStep();
    }
}

// Asked only by ApplyCKLine. DragGuide calls SnapPointer itself, so a guide can snap whatever tool
// is chosen.
static bool PointerSnaps(int toolcode)
{
    constexpr int Free[] = {tcMove, tcTransform, tcWand, tcFill, tcPicker, tcZoom};
    return std::find(std::begin(Free), std::end(Free), toolcode) == std::end(Free);
}

void TForm2::SnapPointer(int& x, int& y, bool edges, bool guides) const
{
    // Each axis is copied out of the list because the elements of an initializer list are const
    // and snapping changes them.
    for (TAxis axis : {TAxis{*qzImg, false, true, x}, TAxis{*qzImg, true, true, y}}) {
        if (edges)
            MeetEdges(axis);
        if (guides)
            axis.MeetGuides({0});
        (axis.y ? y : x) = axis.value;
    }
}

void TForm2::ApplyCKLine(int& x, int& y, Qt::KeyboardModifiers Shift)
{
    if (PointerSnaps(ToolCode()))
        SnapPointer(x, y, Shift & Qt::ControlModifier, true);
}

// The edges of a moved selection or layer that can snap along one axis, for each kind of target.
struct TMovedEdges
{
    struct TStop
    {
        // The edge is a distance from the object's origin, the place a picture coordinate. An edge
        // is tried only against its own place, so a left edge does not snap to the right border.
        int edge, place;
    };
    std::vector<TStop> picture, center;
    // These have no fixed partner: each may meet any edge of a layer or any guide of its
    // direction.
    std::vector<int> layers, guides;
};

// Snaps the origin of a moved object along both axes and leaves the smart guides in the state,
// where DrawCKLines finds them. The callback supplies the edges for one axis, given the size of
// the picture along it. The flag `current` says whether the current layer is a target too.
static void SnapMoved(TForm2& document, int& x, int& y, bool edgesnap, bool current,
                      const std::function<TMovedEdges(bool y, int size)>& edgesof)
{
    const TqzImageVcl& img = *document.qzImg;
    TAxis axes[] = {{img, false, false, x}, {img, true, false, y}};
    for (TAxis& axis : axes) {
        const TMovedEdges edges = edgesof(axis.y, axis.Size());
        if (GuideOptions().AlignDoc && edgesnap) {
            for (const auto& stop : edges.picture)
                axis.MeetPicture(stop.edge, stop.place);
            if (GuideOptions().AlignCenter)
                for (const auto& stop : edges.center)
                    axis.MeetPicture(stop.edge, stop.place);
        }
        if (GuideOptions().AlignLayer && edgesnap) {
            axis.NextStep();
            axis.MeetLayers(current, edges.layers);
        }
        axis.MeetGuides(edges.guides);
    }
    // Both axes must be done before the lines are made, since each line reaches to where the other
    // axis ended up.
    x = axes[0].value;
    y = axes[1].value;
    std::vector<TLine>& lines = document.state->smartlines;
    lines.clear();
    AddLine(lines, axes[0], img.GetZoomX(y));
    AddLine(lines, axes[1], img.GetZoomX(x));
}

void TForm2::ApplyCKLineSel(int& x, int& y, Qt::KeyboardModifiers Shift)
{
    TPoint max, min;
    qzImg->FindSelrgnMaxandMinPoint(max, min);
    SnapMoved(*this, x, y, !(Shift & Qt::ControlModifier), true, [&](bool vertical, int size) {
        // Both bounds are pixels inside the selection, so the last one meets the picture's last
        // pixel, size - 1. Layers end one past their last pixel, hence last + 1: a selection from
        // 10 to 59 offers 10 and 60 to layers, and 35 as its centre.
        const int first = vertical ? min.y : min.x, last = vertical ? max.y : max.x, middle = size / 2 - 1;
        TMovedEdges edges{{{first, 0}, {last, size - 1}},
                          {{first, middle}, {last, middle}, {first + (last - first) / 2, middle}},
                          {first, last + 1},
                          {first, last}};
        if (GuideOptions().AlignCenter)
            edges.layers.push_back(first + (last - first + 1) / 2);
        return edges;
    });
}

void TForm2::ApplyCKLineLayer(int& x, int& y, Qt::KeyboardModifiers Shift)
{
    const TqzLayer& layer = qzImg->CurrentLayer();
    // Passes false for the current layer, which would otherwise snap to itself. Here the far edge
    // is the length, one past the last pixel, and so meets size: a layer 200 wide in a picture 800
    // wide snaps at 600, and by its middle at 300.
    SnapMoved(*this, x, y, !(Shift & Qt::ControlModifier), false, [&](bool vertical, int size) {
        const int length = vertical ? layer.Height() : layer.Width();
        TMovedEdges edges{{{0, 0}, {length, size}},
                          {{0, size / 2 - 1}, {length, size / 2}, {length / 2, size / 2}},
                          {0, length},
                          {0, length}};
        if (GuideOptions().AlignCenter)
            edges.layers.insert(edges.layers.begin(), length / 2);
        return edges;
    });
}

void TForm2::ApplyMV(int& x, int& y) const
{
    if (!GuideOptions().AlignCL || qzImg->HideCKLines)
        return;
    for (const TGuide& guide : qzImg->CKLines) {
        // A reference, so a second guide in reach is measured from where the first one put the
        // coordinate.
        int& value = guide.Kind == 0 ? y : x;
        if (std::abs(int64_t(value) - qzImg->GetZoomX(guide.Pos)) < GuideOptions().Distance)
            value = qzImg->GetZoomX(guide.Pos);
    }
}

int TForm2::GuideAt(TPoint point) const
{
    // Measured in the picture, so the reach on the screen grows with the zoom: up to 3 pixels
    // away, which is 12 at 400 %.
    constexpr int Reach = 4; // pixels of the picture
    int found = -1;
    if (!qzImg->HideCKLines && !qzImg->LockCKLines)
        for (std::size_t i = 0; i < qzImg->CKLines.size(); ++i) {
            const TGuide& guide = qzImg->CKLines[i];
            const int place = guide.Kind == 0 ? qzImg->GetRealY(point.y) : qzImg->GetRealX(point.x);
            // The search goes on after a hit, so of several guides in reach the last in the list
            // is taken.
            if (std::abs(int64_t(place) - guide.Pos) < Reach)
                found = int(i);
        }
    return found;
}

// Moves a guide to the pointer. With Ctrl it snaps to edges and layers, but never to other guides.
void TForm2::DragGuide(int index, TPoint point, Qt::KeyboardModifiers shift)
{
    SnapPointer(point.x, point.y, shift & Qt::ControlModifier, false);
    TGuide& guide = qzImg->CKLines[index];
    guide.Pos = guide.Kind == 0 ? qzImg->GetRealY(point.y) : qzImg->GetRealX(point.x);
    docchanged = true;
    state->view->Update();
}

// A drag out of a ruler, by more than the ruler's thickness, makes a new guide.
bool TForm2::RulerEvent(TkvRuler& ruler, QEvent* event)
{
    // Relies on Qt numbering press, release, double click and move in a row; other events are left
    // to the ruler.
    if (event->type() < QEvent::MouseButtonPress || event->type() > QEvent::MouseMove)
        return false;
    TState& now = *state;
    const auto& mouse = static_cast<QMouseEvent&>(*event);
    const bool horizontal = ruler.Style == kvHorizontal;
    // The event comes from the ruler, so its position is taken through the screen into the
    // viewport.
    const QPoint position = now.view->PixelAt(now.view->viewport()->mapFromGlobal(mouse.globalPosition()));
    if (Busy()) { // an open outline goes on over the ruler
        MouseEvent(mouse, position);
        return true;
    }
    const TPoint point = now.view->ViewPoint(position);
    now.ruler1->SetPosition(point.x);
    now.ruler2->SetPosition(point.y);
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        now.rulerpress = position;
        // No guide belongs to this drag yet; one is made only when the pointer has moved far
        // enough.
        now.guide = -1;
        break;
    case QEvent::MouseMove:
        if (!(mouse.buttons() & Qt::LeftButton))
            break;
        if (now.guide < 0 && qzImg->CKLines.size() < MaxGuides &&
            (horizontal ? position.y() - now.rulerpress.y() > now.view->Scaled(ruler.height())
                        : position.x() - now.rulerpress.x() > now.view->Scaled(ruler.width()))) {
            // The index is taken before the push, so with three guides the new one is number 3.
            // Its position of 0 does not last, because DragGuide sets it right below.
            now.guide = int(qzImg->CKLines.size());
            qzImg->CKLines.push_back({horizontal ? 0 : 1, 0});
        }
        if (now.guide >= 0)
            DragGuide(now.guide, point, mouse.modifiers());
        break;
    default:
        now.guide = -1;
    }
    return true;
}

void TForm2::DrawCKLines(QPainter& painter) const
{
    const TView& view = qzImg->View;
    if (Busy() && !state->overhandle && GuideOptions().ShowAICL && ToolCode() != tcPencil) {
        // A copy, so lines added for this repaint do not pile up in the state. Move and transform
        // draw what SnapMoved left there; for other tools the lines are worked out from the
        // pointer, which itself stays where it is.
        std::vector<TLine> lines = state->smartlines;
        if (ToolCode() != tcMove && ToolCode() != tcTransform) {
            TAxis axes[] = {{*qzImg, false, true, state->pointer.x}, {*qzImg, true, true, state->pointer.y}};
            for (TAxis& axis : axes)
                MeetEdges(axis);
            AddLine(lines, axes[0], axes[1].value);
            AddLine(lines, axes[1], axes[0].value);
        }
        painter.setPen(ThinPen(QColorOf(GuideOptions().AIColor), GuideOptions().AIStyle));
        for (const TLine& line : lines)
            painter.drawLine(line.from.x, line.from.y, line.to.x, line.to.y);
    }
    // Comes after the smart guides, which are therefore drawn even while the document's own guides
    // are hidden.
    if (qzImg->HideCKLines)
        return;
    painter.setPen(ThinPen(QColorOf(GuideOptions().Color), GuideOptions().Style));
    // Only over the visible part, in steps that keep the dots in place while it scrolls.
    const int left = view.origin.x / PenPeriod * PenPeriod, top = view.origin.y / PenPeriod * PenPeriod;
    for (const TGuide& guide : qzImg->CKLines) {
        const int at = qzImg->GetZoomX(guide.Pos);
        if (guide.Kind == 0)
            painter.drawLine(left, at, view.origin.x + view.bitmap.Width(), at);
        else
            painter.drawLine(at, top, at, view.origin.y + view.bitmap.Height());
    }
}
}
