// Resizes and turns layers by handles, always from the pixels that they had before the first drag.

#include "docwindow/rubber_band.h"
#include "docwindow/state.h"
#include "docwindow/transform.h"
#include "model/selection.h"
#include "platform/numbers.h"
#include "transform/rotation.h"
#include "ui/cursors.h"

#include <QPolygon>

#include <cmath>
#include <numbers>

namespace kvimage
{
namespace
{
// What a resize or a turn rewrites in a layer, held together so that pixels, masks and font are
// swapped as one set.
struct TPlanes
{
    TkvBitmapEx Data, mark8, Mark;
    TkvFont nFont;
};

// Swapping undoes itself: a second call with the same arguments restores both sides.
void Exchange(TPlanes& planes, TqzLayer& layer)
{
    std::swap(planes.Data, layer.Data);
    std::swap(planes.mark8, layer.mark8);
    std::swap(planes.Mark, layer.Mark);
    std::swap(planes.nFont, layer.nFont);
}

// A layer before the transform.
struct TFirst
{
    // Index in Layers.
    int layer;
    TPlanes planes;
    TPoint place;  // of the first pixels; moves with the layer
    TPoint placed; // of the layer after the last drag
};

// Changes the first pixels of a layer. When that fails the layer stays as it is.
template <class F> void ChangeFirst(TqzImageVcl& img, const TFirst& first, F change)
{
    // Works on a copy, so that the first pixels remain for the next drag. After the swap the layer
    // holds these first pixels for change() to work on, and the copy holds what the layer showed
    // until now; swapping again on failure brings that back.
    TPlanes planes = first.planes;
    Exchange(planes, img.Layers[first.layer]);
    if (!change()) {
        Exchange(planes, img.Layers[first.layer]);
        throw std::bad_alloc();
    }
}

// Press collects the first pixels through Prepare, Move adds up the angle, Preview draws the
// expected result and Drop applies it. The copies stay in firsts after Drop, so a series of drags
// resamples the first pixels once per result instead of resampling the previous result.
class TLayerHandles : public THandles
{
public:
    TLayerHandles() { box = true; }

    void Press(TForm2& document, const TToolEvent& event) override
    {
        THandles::Press(document, event);
        if (!Busy())
            return;
        // Turns() reads the dragged handle, so the base class has to handle the press before this.
        Prepare(document, Turns());
        pointer = event.Exact;
        if (Turns())
            outline = OutlineOf(firsts[0].planes.mark8);
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        THandles::Move(document, event);
        if (!Turns())
            return;
        const int dx = event.Exact.x - pointer.x, dy = event.Exact.y - pointer.y;
        // The axis with the larger movement sets the change, one degree per unit: from (100, 100)
        // to (103, 110) adds 10, and 5 to the right alone subtracts 5. On a tie the horizontal one
        // counts.
        angle += std::abs(dx) < std::abs(dy) ? dy : -dx;
        pointer = event.Exact;
    }

protected:
    // Rebuilds the handles from the frame of the current layer; an adjustment layer gets none.
    // Resize and PreviewSize take handles 0 and 4 as opposite corners, so the frame handles must
    // come first and the turning handle last.
    void Follow(const TForm2& document) override
    {
        const TqzImageVcl& img = *document.qzImg;
        handles.clear();
        if (img.Layers[img.CurrID].IsAdjustment())
            return;
        const TRect frame = LayerFrame(img, img.CurrID);
        handles = TFrame{{frame.left, frame.top}, {frame.right, frame.bottom}}.Handles();
        handles.push_back({{frame.right, frame.bottom}, Qt::PointingHandCursor, true});
    }

    void Preview(TForm2& document, QPainter& painter) override
    {
        if (Turns())
            PreviewTurned(*document.qzImg, painter);
        else
            PreviewSize(*document.qzImg, painter);
    }

    void Drop(TForm2& document) override
    {
        if (Turns())
            Turn(document);
        else
            Resize(document);
        std::vector<int> layers;
        for (TFirst& first : firsts) {
            const TqzLayer& layer = document.qzImg->Layers[first.layer];
            // Remembers where the drag left the layer, so that Prepare can tell by how much it was
            // moved afterwards.
            first.placed = {layer.lx, layer.ly};
            layers.push_back(first.layer);
            RefLayerEffects(*document.qzImg, first.layer);
        }
        document.LayersMoved(layers);
    }

private:
    // A negative index means that no handle is dragged.
    bool Turns() const { return dragged >= 0 && handles[dragged].turns; }

    // A turned layer is resized as it is then, and a resized one turned.
    void Prepare(TForm2& document, bool turn)
    {
        const TqzImageVcl& img = *document.qzImg;
        const std::vector<int> layers = document.GetLayerIDS();
        // The copies are used again only for the same kind of transform on the same layers in the
        // same order. The four-iterator form of std::equal also compares the lengths. The angle
        // then goes on: drags of 20 and 15 degrees turn the first pixels by 35.
        const bool same =
            turned == turn && std::equal(firsts.begin(), firsts.end(), layers.begin(), layers.end(),
                                         [](const TFirst& first, int layer) { return first.layer == layer; });
        if (same) {
            for (TFirst& first : firsts) {
                const TqzLayer& layer = img.Layers[first.layer];
                // Carries a move made between two drags over to the first place: with place.x 10,
                // placed.x 14 and the layer now at 34, place.x becomes 30.
                first.place.x += layer.lx - first.placed.x;
                first.place.y += layer.ly - first.placed.y;
                first.placed = {layer.lx, layer.ly};
            }
            return;
        }
        // Other layers or the other kind of transform start afresh from the present pixels, with
        // no angle carried over.
        firsts.clear();
        turned = turn;
        angle = 0;
        for (const int id : layers) {
            const TqzLayer& layer = img.Layers[id];
            const TPoint place{layer.lx, layer.ly};
            firsts.push_back({id, {layer.Data, layer.mark8, layer.Mark, layer.nFont}, place, place});
        }
    }

    // Sides that the handle moves are at least 10 pixels long.
    void Resize(TForm2& document)
    {
        constexpr int Least = 10;
        TqzImageVcl& img = *document.qzImg;
        const TqzLayer& current = img.Layers[img.CurrID];
        const auto [column, row] = HandleSides[dragged];
        const TFrame frame = TFrame{handles[0].place, handles[4].place}.With(dragged, target);
        // A middle column or row leaves that dimension alone. Otherwise both ends count: from 10
        // to 109 is 100 pixels, and from 10 to 12 would be 3 but becomes 10.
        const TSize size{column == 1 ? current.Width() : std::max(Least, frame.to.x - frame.from.x + 1),
                         row == 1 ? current.Height() : std::max(Least, frame.to.y - frame.from.y + 1)};
        if (firsts.size() == 1) {
            document.AddLayerChangeHistory("变换大小", img.CurrID, {}, false, true, true, current.UseMark);
        } else {
            document.AddLayerGroupDataChangeHistory("变换图层大小", document.GetLayerIDS());
        }
        // GetLayerIDS puts the current layer first, so this is the one whose frame is dragged. The
        // scale is relative to its first pixels, not to its present size: 200 pixels dragged to
        // 100 give 0.5, and a linked layer 60 wide becomes 30.
        const TFirst& own = firsts[0];
        const float sx = float(double(size.width) / own.planes.Data.Width()),
                    sy = float(double(size.height) / own.planes.Data.Height());
        for (const TFirst& first : firsts) {
            TqzLayer& layer = img.Layers[first.layer];
            const TSize wanted = &first == &own ? size
                                                : TSize{Round(double(first.planes.Data.Width() * sx)),
                                                        Round(double(first.planes.Data.Height() * sy))};
            // Adjustment layers are not resampled; they just take their scaled place below.
            if (!layer.IsAdjustment())
                ChangeFirst(img, first,
                            [&] { return img.ZoomLayer(first.layer, wanted.width, wanted.height, 2); });
            // Distances to the current layer scale too: a layer that began 40 pixels to its right
            // ends up 20 to its right at a scale of 0.5.
            layer.lx = Round(frame.from.x + (first.place.x - own.place.x) * double(sx));
            layer.ly = Round(frame.from.y + (first.place.y - own.place.y) * double(sy));
        }
    }

    // Only the current layer, about its centre.
    void Turn(TForm2& document)
    {
        TqzImageVcl& img = *document.qzImg;
        const TFirst& first = firsts[0];
        TqzLayer& layer = img.Layers[first.layer];
        document.AddLayerChangeHistory("旋转", first.layer, {}, false, true, true, layer.UseMark);
        // Applies the whole angle since the first pixels were taken, not that of the last drag
        // alone.
        ChangeFirst(img, first, [&] { return RevolveLayer(img, first.layer, angle, 0, 0, false); });
        // Keeps the centre and needs the new size, so it must follow the turn: 100 pixels at x =
        // 20 that become 140 go to (100 - 140) / 2 + 20 = 0, with the centre at 70 both times.
        layer.lx = (first.planes.Data.Width() - layer.Width()) / 2 + first.place.x;
        layer.ly = (first.planes.Data.Height() - layer.Height()) / 2 + first.place.y;
    }

    void PreviewSize(const TqzImageVcl& img, QPainter& painter) const
    {
        const auto [from, to] = TFrame{handles[0].place, handles[4].place}.With(dragged, target);
        painter.drawRect(QRect(QPoint(img.GetZoomX(from.x), img.GetZoomY(from.y)),
                               QPoint(img.GetZoomX(to.x), img.GetZoomY(to.y)))
                             .normalized());
    }

    void PreviewTurned(const TqzImageVcl& img, QPainter& painter) const
    {
        const TFirst& first = firsts[0];
        const int w = first.planes.Data.Width(), h = first.planes.Data.Height();
        const double radians = angle * std::numbers::pi / 180, c = std::cos(radians), s = std::sin(radians);
        // Turns a point of the first bitmap about its centre and maps it to the view. As y grows
        // downwards, positive angles run clockwise: at 90 degrees the corner (0, 0) of a 100 by
        // 100 layer at the origin lands on (100, 0).
        const auto turn = [&](TPoint point) {
            const int x = point.x - w / 2, y = point.y - h / 2;
            return QPoint(img.GetZoomX(Round(first.place.x + w / 2 + x * c - y * s)),
                          img.GetZoomY(Round(first.place.y + h / 2 + x * s + y * c)));
        };
        const QPolygon corners({turn({0, 0}), turn({w, 0}), turn({w, h}), turn({0, h})});
        DrawDotted(painter, [&] { painter.drawPolygon(corners); });
        QPolygon dots[2];
        // Alternate points go into a white and a black set, so the edge shows on light and dark
        // ground, and the pen changes just twice.
        for (std::size_t i = 0; i < outline.size(); ++i)
            dots[i % 2].append(turn(outline[i]));
        for (int i = 0; i < 2; ++i) {
            painter.setPen(i == 0 ? Qt::white : Qt::black);
            painter.drawPoints(dots[i]);
        }
    }

    // The edge of what is opaque; of a long one as many points as can be drawn at each step.
    static std::vector<TPoint> OutlineOf(const TkvBitmapEx& alpha)
    {
        constexpr std::size_t Most = 30000;
        // A scratch picture takes the alpha plane as its selection, so that RefRgnPts traces the
        // edge without touching the selection of the document.
        const auto tracer = std::make_unique<TqzImageVcl>();
        tracer->SelRgn.nRgn = alpha;
        tracer->SelRgn.nSeled = true;
        tracer->RefRgnPts();
        const std::vector<TPoint>& all = tracer->SelRgn.nPts;
        // Keeps the count within the limit: 75000 points give a step of 3 and 25000 points, while
        // fewer than 30000 are all kept.
        const std::size_t step = all.size() / Most + 1;
        std::vector<TPoint> points;
        for (std::size_t i = 0; i < all.size(); i += step)
            points.push_back(all[i]);
        return points;
    }

    std::vector<TFirst> firsts; // the current layer first
    bool turned = false;        // what they are for
    int angle = 0;              // degrees, of all drags together
    TPoint pointer;             // view coordinates
    std::vector<TPoint> outline;
};
}

std::unique_ptr<THandles> LayerHandles()
{
    return std::make_unique<TLayerHandles>();
}
}
