// Changes the selection by handles: the sides of a box, the points of an outline, or its mask stretched, with
// the selected pixels when they are part of the transform.

#include "docwindow/document_window.h"
#include "docwindow/nodes.h"
#include "docwindow/rubber_band.h"
#include "docwindow/selecting.h"
#include "docwindow/state.h"
#include "docwindow/transform.h"
#include "formats/export_bitmaps.h"
#include "model/selection.h"
#include "platform/canvas.h"
#include "platform/settings.h"
#include "raster/clear_pixels.h"
#include "raster/resample.h"
#include "raster/spline.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/option_bar.h"

#include <QPolygon>

namespace kvimage
{
namespace
{
// The shape in picture coordinates.
TSelRgn ShapeInPicture(const TSelRgn& sel)
{
    // Points are stored relative to Lx, Ly, the place of the selection's mask: with Lx 10, a point
    // at x 5 lies at 15 in the picture.
    TSelRgn shape = ShapeOf(sel);
    MovePoints(shape, sel.Lx, sel.Ly);
    return shape;
}

void Rebuild(TForm2& document, TSelRgn shape)
{
    // The undo step comes before Select, which replaces the selection that the step has to keep.
    document.AddSelRgnChangeHistory("调整选区");
    // The shape is the whole new selection, hence smNew. Smoothing follows the panel of the
    // rectangle tool, whatever kind of shape is edited.
    Select(document, smNew, std::move(shape),
           document.Main.OptionBar().Options(tcRectangleSelection).SelSmooth);
}

// A rounded rectangle or an ellipse.
class TShapeHandles : public THandles
{
public:
    // Needs a shape with at least two points, since Frame reads the first two; SelectionHandles
    // checks this. Setting `box` lets Shift keep the proportions in THandles::Move.
    explicit TShapeHandles(const TSelRgn& sel) : shape(ShapeInPicture(sel))
    {
        box = true;
        handles = Frame().Handles();
    }

protected:
    void Preview(TForm2& document, QPainter& painter) override
    {
        const TqzImageVcl& img = *document.qzImg;
        const auto [from, to] = Frame().With(dragged, target);
        DrawShape(painter, TSelKind(shape.nType), InView(img, from, to),
                  InView(img, TPoint{shape.nX1, shape.nY1}));
    }

    void Drop(TForm2& document) override
    {
        // The frame is not sorted: a left side dragged past the right one stays the first point,
        // so every handle keeps its index and its side for the next drag. Rebuild gets a copy, and
        // the shape here stays in picture coordinates.
        const TFrame frame = Frame().With(dragged, target);
        shape.nRgnPts = {frame.from, frame.to};
        Rebuild(document, shape);
        handles = frame.Handles();
    }

private:
    TFrame Frame() const { return {shape.nRgnPts[0], shape.nRgnPts[1]}; }

    TSelRgn shape; // picture coordinates
};

// One handle for each point of a polygon or a curve.
class TPointHandles : public THandles
{
public:
    explicit TPointHandles(const TSelRgn& sel) : shape(ShapeInPicture(sel)) { Place(); }

    void Press(TForm2& document, const TToolEvent& event) override
    {
        // Alt makes the press a removal and skips THandles::Press, so no drag begins. Beside the
        // handles At gives -1, which Remove ignores.
        if (event.Shift & Qt::AltModifier)
            Remove(document, At(document, event.Exact));
        else
            THandles::Press(document, event);
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        // The base class comes first because it sets the cursor of the handle under the pointer,
        // which the arrow then replaces.
        THandles::Move(document, event);
        if (!Busy() && event.Shift & Qt::AltModifier) // a click removes the point
            document.View().viewport()->setCursor(Qt::ArrowCursor);
    }

    void Insert(TForm2& document, TPoint point)
    {
        // Change also places the handles anew, as the new node shifts the index of those behind
        // it.
        InsertNode(shape.nRgnPts, point, true);
        Change(document, shape);
    }

protected:
    void Preview(TForm2& document, QPainter& painter) override
    {
        constexpr int MostPoints = 100, MostSamples = 50000;
        const TqzImageVcl& img = *document.qzImg;
        // Above 100 points nothing is drawn during the drag, but Drop still applies the change.
        std::vector<TPoint> points = Dragged().nRgnPts;
        if (points.size() > MostPoints)
            return;
        for (TPoint& point : points)
            point = {img.GetZoomX(point.x), img.GetZoomY(point.y)};
        // The points are already in view coordinates here, so the curve is sampled at the scale in
        // which it is drawn.
        if (shape.nType == skCurve)
            points = SplineToPoints(points, MostSamples);
        QPolygon line;
        for (const TPoint& point : points)
            line.append({point.x, point.y});
        painter.drawPolygon(line);
    }

    void Drop(TForm2& document) override { Change(document, Dragged()); }

private:
    void Place()
    {
        // Handle i belongs to point i. Dragged and Remove use the index of a handle as that of a
        // point, so the order must stay the same.
        handles.clear();
        for (const TPoint& point : shape.nRgnPts)
            handles.push_back({point});
    }

    void Change(TForm2& document, TSelRgn changed)
    {
        // The shape is stored first, then selected from a copy, and the handles are placed last
        // because the number of points may have changed.
        shape = std::move(changed);
        Rebuild(document, shape);
        Place();
    }

    // Both ends of a closed curve are one point.
    bool Closed() const { return shape.nType == skCurve && shape.nRgnPts.front() == shape.nRgnPts.back(); }

    TSelRgn Dragged() const
    {
        // Works on a copy, so that Preview can ask for it at every repaint while `shape` keeps the
        // outline from before the drag until Drop.
        TSelRgn changed = shape;
        auto& points = changed.nRgnPts;
        const bool end = dragged == 0 || dragged + 1 == int(points.size());
        points[dragged] = target;
        // Closed looks at `shape`, where the ends are still equal; in `changed` one of them has
        // just moved. In a closed curve of five points, dragging point 4 moves point 0 along with
        // it.
        if (end && Closed())
            points.front() = points.back() = target;
        return changed;
    }

    void Remove(TForm2& document, int point)
    {
        auto& points = shape.nRgnPts;
        // At least three different points have to remain. When the first point is repeated at the
        // end, that takes four entries: such an outline with four is left alone, one with five may
        // lose a point.
        const std::size_t least = points.front() == points.back() ? 4 : 3;
        if (point < 0 || points.size() <= least)
            return;
        points.erase(points.begin() + point);
        Change(document, shape);
    }

    TSelRgn shape; // picture coordinates
};

// Calls work(pixel, x, y) for the pixels of a 32-bit picture that lie on a plane.
void EachPixelOn(const TBitmap& plane, TPoint place, TBitmap& picture, const auto& work)
{
    // `place` is where the picture's top left corner lies on the plane and may be negative. A
    // picture 10 wide at x -3 covers columns 0 to 6 of the plane, and column 0 gets its pixel 3.
    // Parts outside the plane are skipped.
    const TRect covered = Intersection(picture.Box().Moved(place.x, place.y), plane.Box());
    for (int y = covered.top; y < covered.bottom; ++y)
        for (int x = covered.left; x < covered.right; ++x)
            work(picture.Pixels32(y - place.y)[x - place.x], x, y);
}

// Stretches any other selection, always from the mask and the pixels that it had before the first drag.
class TMaskHandles : public THandles
{
public:
    TMaskHandles(const TqzImageVcl& img, bool content) : content(content)
    {
        box = true;
        Take(img);
    }

    void Press(TForm2& document, const TToolEvent& event) override
    {
        // The saved mask and pixels belong to one layer. Without a new Take, a drag would write
        // the old layer's pixels although another one is current.
        if (layer != document.qzImg->CurrID) // another layer was chosen
            Take(*document.qzImg);
        THandles::Press(document, event);
    }

protected:
    void Preview(TForm2& document, QPainter& painter) override
    {
        const auto [from, to] = Frame().With(dragged, target);
        painter.drawRect(InView(*document.qzImg, from, to));
    }

    void Drop(TForm2& document) override
    {
        const auto [from, to] = Frame().With(dragged, target);
        document.AddSelRgnChangeHistory("调整选区");
        // `pixels` is empty without content and for an adjustment layer; then only the mask is
        // stretched. Content gets a sorted rectangle clipped to the first mask's frame, while the
        // mask gets the sides as dragged, so that swapped ones can mirror it.
        if (!pixels.Empty())
            StretchContent(document, Intersection(Covered(from, to), MaskFrame(first)));
        else
            StretchMask(document, {from.x, from.y, to.x + 1, to.y + 1});
        document.SelectionChanged();
        // The handles go around what is selected now, which may be less than the dragged frame
        // after clipping. If nothing is selected, none are left to drag.
        const TSelRgn& sel = document.qzImg->SelRgn;
        Place(SelectedBox(sel.nRgn).Moved(sel.Lx, sel.Ly));
    }

private:
    void Take(const TqzImageVcl& img)
    {
        layer = img.CurrID;
        // With content, the mask is laid out in the pixels of the layer, so that its coordinates
        // also index the layer's planes below.
        first = content ? SelectionOn(img, layer) : img.SelRgn;
        const TRect selected = SelectedBox(first.nRgn);
        mask = PartOfMask(first.nRgn, selected);
        Place(selected.Moved(first.Lx, first.Ly));
        // Emptied first, because a later Take may find an adjustment layer or no pixels, and Drop
        // would then stretch those of the layer before.
        pixels = {};
        if (content && !img.Layers[layer].IsAdjustment() && outLayerSelBitmap(img, layer, pixels)) {
            Data = img.Layers[layer].Data;
            mark8 = img.Layers[layer].mark8;
            // The colours come from the filled copy of the layer, while each pixel keeps its own
            // alpha.
            if (const TBitmap filled = Filled(Data, mark8, img.Threads()); !filled.Empty())
                EachPixelOn(
                    filled, {selected.left, selected.top}, pixels,
                    [&](TPixel32& pixel, int x, int y) { pixel = WithAlpha(filled.Pixel(x, y), pixel.a); });
        }
    }

    static TRect Covered(TPoint from, TPoint to)
    {
        // Sorts the corners and makes right and bottom exclusive: 20 and 5 become left 5 and right
        // 21, which is 16 columns.
        return {std::min(from.x, to.x), std::min(from.y, to.y), std::max(from.x, to.x) + 1,
                std::max(from.y, to.y) + 1};
    }

    // Its corners are the outermost selected pixels, not the edge behind them.
    TFrame Frame() const { return {handles[0].place, handles[4].place}; }
    void Place(const TRect& selected)
    {
        // The reverse of Covered: right 21 puts the last handle on column 20. An empty rectangle
        // leaves no handles, and Frame must not be called then.
        handles.clear();
        if (!selected.Empty())
            handles =
                TFrame{{selected.left, selected.top}, {selected.right - 1, selected.bottom - 1}}.Handles();
    }

    // Swapped sides mirror the mask. If it leaves its first frame, the new frame is the whole canvas.
    void StretchMask(TForm2& document, const TRect& to)
    {
        TqzImageVcl& img = *document.qzImg;
        const TRect frame = MaskFrame(first);
        // The sides may be swapped, so the smaller and the larger of each pair are tested, and 1
        // is taken off the larger because it is exclusive.
        const bool fits = frame.Contains(std::min(to.left, to.right), std::min(to.top, to.bottom)) &&
                          frame.Contains(std::max(to.left, to.right) - 1, std::max(to.top, to.bottom) - 1);
        const TRect area = fits ? frame : CanvasFrame(img);
        TkvBitmapEx stretched = EmptyMask(area);
        // Pixel 0,0 of the new mask lies at the corner of `area`, so the target is made relative
        // to it: left 25 in an area that starts at 10 becomes 15.
        StretchHalfTone(stretched, to.Moved(-area.left, -area.top), mask, mask.Box());
        SetMask(document, area, std::move(stretched));
    }

    // The layer is not enlarged: the pixels are squeezed at its edge, and none gets lost.
    void StretchContent(TForm2& document, const TRect& to)
    {
        const TWorking working(document.Main, "正在处理图像...");
        TqzImageVcl& img = *document.qzImg;
        TqzLayer& changed = img.Layers[layer];
        TBitmap stretched, picture;
        // Both are resampled to the same size, so that mask and pixels still match, and before the
        // layer is touched: when this throws, its pixels are as they were.
        if (!ResampleBilinear8(mask, stretched, to.Width(), to.Height()) ||
            !Resample32(pixels, picture, to.Width(), to.Height()))
            throw std::bad_alloc();
        const TRect frame = MaskFrame(first);
        TkvBitmapEx selected = EmptyMask(frame);
        TCanvas(selected).Draw(to.left - frame.left, to.top - frame.top, stretched);
        document.AddLayerChangeHistory("变换大小", layer, lpColors | lpAlpha);
        // Every drag starts from the saved planes. Otherwise the pixels dropped by the drag before
        // would stay in the layer beside the new ones.
        changed.Data = Data;
        changed.mark8 = mark8;
        // ClearSelectRgn works on the current selection, so the first one is put back to empty the
        // place the pixels came from. The new mask is set only after the drawing.
        SetMask(document, frame, first.nRgn);
        img.ClearSelectRgn(layer, document.Main.ToolOptions().BackColor);
        // From picture to layer coordinates: left 30 on a layer that starts at 10 is column 20.
        const TPoint place{to.left - changed.lx, to.top - changed.ly};
        EachPixelOn(mark8, place, picture, [&](const TPixel32& pixel, int x, int y) {
            if (pixel.a > 0 && mark8.Row(y)[x] == 0) // the colour that it hides is not to be mixed in
                changed.Data.Pixels(y)[x] = WithoutAlpha(pixel);
        });
        img.DrawBitmapToLayer(layer, picture, place.x, place.y);
        SetMask(document, frame, std::move(selected));
        document.UpdateLayerChange(layer);
    }

    static void SetMask(TForm2& document, const TRect& frame, TkvBitmapEx mask)
    {
        // The mask must have the size of `frame`, as only its corner is stored. From here on the
        // selection counts as a mask, whatever shape it had.
        TSelRgn& sel = document.qzImg->SelRgn;
        sel.nRgn = std::move(mask);
        sel.Lx = frame.left;
        sel.Ly = frame.top;
        sel.nType = skMask;
        sel.nSeled = true;
    }

    // Chosen once for the life of the handles; Take reads it again for each new layer.
    const bool content; // the pixels of the layer are stretched too
    // As it was at the last Take. Drags never change it, so repeated stretching does not add up
    // losses.
    TSelRgn first;
    TkvBitmapEx mask; // the selected part of `first`
    // The one that everything saved here belongs to.
    int layer = 0;
    // The planes of that layer at the last Take, filled only when its pixels are taken.
    TkvBitmapEx Data, mark8;
    TBitmap pixels; // that are selected; empty without content
};
}

std::unique_ptr<THandles> SelectionHandles(TForm2& document, bool content)
{
    TSelRgn& sel = document.qzImg->SelRgn;
    const int most = Setting("Option", "MaxSelPoint", 100);
    const bool many = int(sel.nRgnPts.size()) > most;
    // This changes the document's selection itself. With the default of 100, a polygon of 101
    // points becomes a mask and gets box handles, while a curve of 101 points gets none.
    if (sel.nType == skPolygon && many)
        sel.nType = skMask;
    if (sel.nType == skRect || (sel.nType == skCurve && many))
        return nullptr;
    if (sel.nType == skMask)
        return std::make_unique<TMaskHandles>(*document.qzImg, content);
    if (sel.nRgnPts.size() < 2)
        return nullptr;
    // Relies on the order of the kinds: those below skPolygon are spanned by two corners, and
    // skRect has already returned.
    if (sel.nType < skPolygon)
        return std::make_unique<TShapeHandles>(sel);
    return std::make_unique<TPointHandles>(sel);
}

bool HasSelPoints(const TForm2& document)
{
    // Without handles the cast gets null and gives null, so the answer is false.
    return dynamic_cast<const TPointHandles*>(document.state->handles.get());
}

bool AndSelPoint(TForm2& document, TPoint point)
{
    // The point is in picture coordinates, like the outline. The result tells whether there was an
    // outline to take it.
    auto* const outline = dynamic_cast<TPointHandles*>(document.state->handles.get());
    if (outline)
        outline->Insert(document, point);
    return outline;
}
}
