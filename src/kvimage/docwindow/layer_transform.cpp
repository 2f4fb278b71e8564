// Resizes and turns layers by handles, always from the pixels that they had before the first drag.

#include "docwindow/rubber_band.h"
#include "docwindow/state.h"
#include "docwindow/transform.h"
#include "layerstyle/layer_style.h"
#include "model/selection.h"
#include "model/size.h"
#include "platform/numbers.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "transform/rotation.h"

#include <QPolygon>

#include <cmath>
#include <numbers>

namespace kvimage
{
namespace
{
// A layer before the transform.
struct TFirst
{
    // Index into img.Layers, not a pointer, so each use looks the layer up anew.
    int layer;
    TLayerState state; // its place moves with the layer
    TRect left;        // where the last drag has left the layer

    int Width() const { return state.Data.Width(); }
    int Height() const { return state.Data.Height(); }
};

// Changes the first pixels of a layer. When that fails the layer stays as it is.
template <class F> void ChangeFirst(TqzImageVcl& img, const TFirst& first, F change)
{
    // A copy of the saved pixels is swapped into the layer, and `state` then holds what the layer
    // had before. The same swap puts that back when `change` reports failure. `first` itself is
    // not touched, so the next drag can start from it again.
    TLayerState state = first.state;
    state.Exchange(img.Layers[first.layer]);
    if (!change()) {
        state.Exchange(img.Layers[first.layer]);
        throw std::bad_alloc();
    }
}

// Press takes or keeps the copies in `firsts`, Move gathers the angle, Preview draws only lines,
// and Drop makes the new pixels. Several drags of one kind all start from the same copies: a layer
// made small and then large again is scaled once from its first pixels, not twice.
class TLayerHandles : public THandles
{
public:
    TLayerHandles() { box = true; }

    void Press(TForm2& document, const TToolEvent& event) override
    {
        THandles::Press(document, event);
        if (!Busy())
            return;
        // The base class must have handled the press before this, since Turns() looks at the
        // handle that is dragged.
        Prepare(document, Turns());
        pointer = event.Exact;
        // Turn works on the first pixels, so the angle has to include the earlier drags. After a
        // turn of 30 degrees, a further drag by 15 turns the first pixels by 45.
        angle = applied;
        if (Turns())
            outline = OutlineOf(firsts[0].state.mark8);
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        THandles::Move(document, event);
        if (!Turns())
            return;
        const int dx = event.Exact.x - pointer.x, dy = event.Exact.y - pointer.y;
        // The larger movement counts, one degree for each pixel of the view; down and left
        // increase the angle. A step of dx = 3, dy = 8 adds 8, one of dx = 5, dy = 2 subtracts 5.
        // The steps are summed up, so the angle may go beyond a full turn.
        angle += std::abs(dx) < std::abs(dy) ? dy : -dx;
        pointer = event.Exact;
    }

protected:
    void Follow(const TForm2& document) override
    {
        const TqzImageVcl& img = *document.qzImg;
        handles.clear();
        // Without handles there is nothing to drag. Prepare drops adjustment layers from its list,
        // and Drop and the previews read firsts[0], so the current layer must not be one of them.
        if (img.CurrentLayer().IsAdjustment())
            return;
        const TRect frame = LayerFrame(img, img.CurrID);
        handles = TFrame{{frame.left, frame.top}, {frame.right, frame.bottom}}.Handles();
        // The turning handle comes after those of the frame, which leaves their indexes as
        // Dragged() and HandleSides need them. It is known by its flag, not by its index.
        handles.push_back({.place = {frame.right, frame.bottom}, .turns = true});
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
        const TWorking working(document.Main, Turns()              ? "正在处理图像..."
                                              : firsts.size() == 1 ? "正在缩放当前图层..."
                                                                   : "就在缩放图层...");
        if (Turns())
            Turn(document);
        else
            Resize(document);
        // Prepare compares these frames with the layers at the next press. They must be taken
        // after the change, or the result of this drag would look like a change from elsewhere and
        // the copies would be made anew.
        for (TFirst& first : firsts) {
            first.left = LayerFrame(*document.qzImg, first.layer);
            RefLayerStyle(*document.qzImg, first.layer);
        }
        document.LayersMoved(Layers());
    }

private:
    bool Turns() const { return dragged >= 0 && handles[dragged].turns; }
    // Handles 0 and 4 are opposite corners and so give the whole frame; the dragged handle is then
    // moved to `target`.
    TFrame Dragged() const { return TFrame{handles[0].place, handles[4].place}.With(dragged, target); }

    std::vector<int> Layers() const
    {
        std::vector<int> layers;
        for (const TFirst& first : firsts)
            layers.push_back(first.layer);
        return layers;
    }

    // Copies the layers, unless the last drag has changed the same layers in the same way. So a turned layer
    // is resized as it is after the turn, and a resized one turned. Only the current layer turns.
    void Prepare(TForm2& document, bool turn)
    {
        const TqzImageVcl& img = *document.qzImg;
        std::vector<int> layers = turn ? std::vector{img.CurrID} : document.GetLayerIDS();
        std::erase_if(layers, [&](int layer) { return img.Layers[layer].IsAdjustment(); });
        // Only the size is compared. A layer that was merely moved keeps its copy, because the
        // last loop carries the movement over.
        const auto unchanged = [&](const TFirst& first) {
            const TqzLayer& layer = img.Layers[first.layer];
            return layer.Width() == first.left.Width() && layer.Height() == first.left.Height();
        };
        if (turned != turn || layers != Layers() || !std::ranges::all_of(firsts, unchanged)) {
            firsts.clear();
            turned = turn;
            applied = 0;
            for (const int layer : layers)
                firsts.push_back({layer, StateOf(img.Layers[layer]), LayerFrame(img, layer)});
        }
        // A layer left at 40 by the last drag and found at 55 now moves its saved place by 15. For
        // fresh copies the difference is zero.
        for (TFirst& first : firsts) {
            const TRect frame = LayerFrame(img, first.layer);
            first.state.lx += frame.left - first.left.left;
            first.state.ly += frame.top - first.left.top;
            first.left = frame;
        }
    }

    // Sides that the handle moves are at least 10 pixels long.
    void Resize(TForm2& document)
    {
        constexpr int Least = 10;
        TqzImageVcl& img = *document.qzImg;
        const TqzLayer& current = img.CurrentLayer();
        const auto [column, row] = HandleSides[dragged];
        const auto [from, to] = Dragged();
        // Column 1 or row 1 marks a handle in the middle of a side, which leaves that length as it
        // is now. Otherwise both ends count: from 20 to 119 is 100 pixels. A handle dragged past
        // the opposite side gives a negative length, which becomes 10.
        const TSize size{column == 1 ? current.Width() : std::max(Least, to.x - from.x + 1),
                         row == 1 ? current.Height() : std::max(Least, to.y - from.y + 1)};
        // The undo step is recorded while the layers still have their old pixels, hence before the
        // first ChangeFirst.
        if (firsts.size() == 1)
            document.AddLayerChangeHistory("变换大小", img.CurrID, lpColors | lpAlpha | lpMask);
        else
            document.AddLayerGroupDataChangeHistory("变换图层大小", Layers());
        const TFirst& own = firsts[0];
        // The factors relate to the first size, not to the present one. A layer that began 200
        // wide, is 150 now and shall be 300 gets 1.5, since its first pixels are what is scaled.
        const float sx = float(double(size.width) / own.Width()),
                    sy = float(double(size.height) / own.Height());
        const TScaling scaling{{own.state.lx, own.state.ly}, from, sx, sy};
        // The current layer takes `size` directly, so it gets exactly the lengths worked out
        // above. The others are scaled by its factors: at 1.5 a layer of 80 pixels becomes 120.
        for (const TFirst& first : firsts) {
            // These products are rounded to single precision first.
            const TSize wanted =
                &first == &own ? size
                               : TSize{Round(double(first.Width() * sx)), Round(double(first.Height() * sy))};
            const TPoint place = scaling.Place({first.state.lx, first.state.ly});
            ChangeFirst(img, first, [&] { return ReSetLayerSize(img, first.layer, place, wanted); });
        }
    }

    // Turns the layer about its centre.
    void Turn(TForm2& document)
    {
        TqzImageVcl& img = *document.qzImg;
        const TFirst& first = firsts[0];
        TqzLayer& layer = img.Layers[first.layer];
        document.AddLayerChangeHistory("旋转", first.layer, lpColors | lpAlpha | lpMask);
        ChangeFirst(img, first, [&] { return RevolveLayer(img, first.layer, angle, 0, 0, false); });
        // Half the growth goes to each side, which keeps the centre in place. A layer 100 wide
        // that is 140 wide after the turn starts (100 - 140) / 2 = -20 from its first place.
        // `layer` is a reference and already has the new size here.
        layer.lx = (first.Width() - layer.Width()) / 2 + first.state.lx;
        layer.ly = (first.Height() - layer.Height()) / 2 + first.state.ly;
        // Reached only when the turn has succeeded; after an exception the next drag starts from
        // the earlier angle.
        applied = angle;
    }

    void PreviewSize(const TqzImageVcl& img, QPainter& painter) const
    {
        // The rectangle is that of the current layer alone and follows the handle itself; the
        // minimum length is applied in Resize.
        const auto [from, to] = Dragged();
        painter.drawRect(InView(img, from, to));
    }

    void PreviewTurned(const TqzImageVcl& img, QPainter& painter) const
    {
        const TFirst& first = firsts[0];
        const int w = first.Width(), h = first.Height();
        // The copy is not turned yet, so the full angle is used. As y grows downwards, a positive
        // angle turns clockwise: at 90 degrees a point 10 pixels right of the centre comes to lie
        // 10 below it.
        const double radians = angle * std::numbers::pi / 180, c = std::cos(radians), s = std::sin(radians);
        const auto turn = [&](TPoint point) {
            const int x = point.x - w / 2, y = point.y - h / 2;
            return InView(img, TPoint{Round(first.state.lx + w / 2 + x * c - y * s),
                                      Round(first.state.ly + h / 2 + x * s + y * c)});
        };
        const QPolygon corners({turn({0, 0}), turn({w, 0}), turn({w, h}), turn({0, h})});
        DrawDotted(painter, [&] { painter.drawPolygon(corners); });
        // Neighbouring points alternate between white and black, so the outline shows on light and
        // dark pictures. They are sorted first, so the pen changes only twice.
        QPolygon dots[2];
        for (std::size_t i = 0; i < outline.size(); ++i)
            dots[i % 2].append(turn(outline[i]));
        for (int i = 0; i < 2; ++i) {
            painter.setPen(i == 0 ? Qt::white : Qt::black);
            painter.drawPoints(dots[i]);
        }
    }

    // The outline of the opaque pixels. A long one is thinned out, since it is drawn at every movement.
    static std::vector<TPoint> OutlineOf(const TkvBitmapEx& alpha)
    {
        constexpr std::size_t Most = 30000;
        // A picture of its own serves for the tracing, because RefRgnPts works on a picture's
        // selection and the one in the document must stay.
        const auto tracer = std::make_unique<TqzImageVcl>();
        tracer->SelRgn.nRgn = alpha;
        tracer->SelRgn.nSeled = true;
        tracer->RefRgnPts();
        const std::vector<TPoint>& all = tracer->SelRgn.nPts;
        // Up to 29999 points are all kept. 75000 points give a step of 75000 / 30000 + 1 = 3 and
        // leave 25000, so the result does not exceed the limit.
        const std::size_t step = all.size() / Most + 1;
        std::vector<TPoint> points;
        for (std::size_t i = 0; i < all.size(); i += step)
            points.push_back(all[i]);
        return points;
    }

    std::vector<TFirst> firsts; // the current layer first
    bool turned = false;        // the copies are for turning, not for resizing
    int applied = 0, angle = 0; // degrees, after the earlier drags and with the current one
    TPoint pointer;             // view coordinates
    std::vector<TPoint> outline;
};
}

std::unique_ptr<THandles> LayerHandles()
{
    return std::make_unique<TLayerHandles>();
}
}
