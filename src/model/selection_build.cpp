#include "model/selection.h"

#include "platform/canvas.h"
#include "platform/numbers.h"
#include "raster/masks.h"
#include "raster/spline.h"

#include <limits>

namespace
{
constexpr int64_t MaxShapePoints = 10000;

TRect BoxOf(const std::vector<TPoint>& corners)
{
    const auto [left, right] = std::minmax(corners[0].x, corners[1].x);
    const auto [top, bottom] = std::minmax(corners[0].y, corners[1].y);
    return {left, top, right, bottom};
}

std::vector<TPoint> Thinned(std::vector<TPoint> points)
{
    const int64_t count = int64_t(points.size());
    if (count <= MaxShapePoints)
        return points;
    for (int64_t i = 0; i < MaxShapePoints; ++i)
        points[i] = points[i * count / MaxShapePoints];
    points.resize(MaxShapePoints);
    return points;
}

std::vector<TPoint> Enlarged(std::vector<TPoint> points, int factor)
{
    for (TPoint& point : points)
        point = {point.x * factor, point.y * factor};
    return points;
}

// A rectangle is cut at the layer; of the other boxes the corners count as they are stored.
bool Fits(const TSelRgn& shape, int width, int height)
{
    const auto& points = shape.nRgnPts;
    if (shape.nType == skRect)
        return true;
    if (shape.nType < skPolygon)
        return points[0].x >= 0 && points[0].y >= 0 && points[1].x <= width && points[1].y <= height;
    return std::all_of(points.begin(), points.end(), [&](TPoint point) {
        return point.x >= 0 && point.y >= 0 && point.x <= width && point.y <= height;
    });
}

// The inside alone: the outline is cleared again.
void DrawPolygon(TBitmap& mask, std::span<const TPoint> points)
{
    TCanvas canvas(mask);
    canvas.Brush.Color = clWhite;
    canvas.Polygon(points);
}

// The polygon of points that are enlarged already.
void AddPolygon(TBitmap& mask, int factor, std::vector<TPoint> points)
{
    if (points.empty())
        return;
    TRect box{points[0].x, points[0].y, points[0].x, points[0].y};
    for (const TPoint& point : points)
        box = {std::min(box.left, point.x), std::min(box.top, point.y), std::max(box.right, point.x),
               std::max(box.bottom, point.y)};
    box = {box.left / factor - 1, box.top / factor - 1, box.right / factor + 2, box.bottom / factor + 2};
    AddCoverage(mask, factor, box, [&](TBitmap& large, TPoint origin) {
        for (TPoint& point : points)
            point = {point.x - origin.x, point.y - origin.y};
        DrawPolygon(large, points);
    });
}

// Too large to be drawn enlarged: the edges become soft lines.
void DrawSoftPolygon(TBitmap& mask, const std::vector<TPoint>& points)
{
    DrawPolygon(mask, points);
    TBitmap edges = TBitmap::Raw(mask.Width(), mask.Height(), 8);
    edges.Fill(0);
    for (std::size_t i = 0; i < points.size(); ++i) {
        const TPoint a = points[i], b = points[(i + 1) % points.size()];
        DrawGoodLine(a.x, a.y, b.x, b.y, edges);
        if (edges.Box().Contains(a.x, a.y) && edges.Row(a.y)[a.x] < 128)
            edges.Row(a.y)[a.x] = 255;
    }
    AddMask(mask, edges, {});
}

void DrawCurve(TBitmap& mask, const std::vector<TPoint>& points, int factor)
{
    const auto samples = SplineToPoints(Enlarged(points, factor), std::numeric_limits<int>::max() - 1);
    if (factor == 1)
        DrawPolygon(mask, samples);
    else
        AddPolygon(mask, factor, samples);
}

void DrawShape(TBitmap& mask, const TSelRgn& shape, bool smooth)
{
    const auto& points = shape.nRgnPts;
    const int64_t area = int64_t(mask.Width()) * mask.Height();
    TCanvas canvas(mask);
    canvas.Brush.Color = clWhite;
    if (shape.nType == skPolygon) {
        if (!smooth)
            DrawPolygon(mask, points);
        else if (area > 4500000)
            DrawSoftPolygon(mask, points);
        else
            AddPolygon(mask, 4, Enlarged(points, 4));
        return;
    }
    if (shape.nType == skCurve)
        return DrawCurve(mask, points, !smooth ? 1 : area <= 3000000 ? 4 : area <= 6160000 ? 3 : 2);

    const TRect box = BoxOf(points);
    if (box.Empty())
        return;
    if (shape.nType == skRect)
        canvas.FillRect(box);
    else if (shape.nType == skEllipse && smooth)
        DrawGoodEllipseToBitmap(mask, box.left, box.top, box.right, box.bottom);
    else if (shape.nType == skEllipse)
        canvas.FillRegion(EllipseRegion(box));
    else if (smooth && shape.nX1 != 0 && shape.nY1 != 0)
        DrawGoodRoundRectToBitmap(mask, box.left, box.top, box.right, box.bottom, shape.nX1, shape.nY1);
    else
        canvas.FillRegion(RoundRectRegion(box, shape.nX1, shape.nY1));
}

// Of the pixels marked 128 those that touch the seed become 255, the others 0.
void KeepArea(TBitmap& marks, int x, int y)
{
    TCanvas canvas(marks);
    canvas.Brush.Color = clWhite;
    if (marks.Row(y)[x] == 128)
        canvas.FloodFill(x, y);
    for (int row = 0; row < marks.Height(); ++row)
        for (int column = 0; column < marks.Width(); ++column)
            marks.Row(row)[column] = marks.Row(row)[column] == 255 ? 255 : 0;
}

// The area around the seed whose pixels the test accepts.
template <class F> TBitmap AreaOf(const TqzImageVcl& img, const TBitmap& plane, int x, int y, F accepts)
{
    TBitmap marks = TBitmap::Raw(plane.Width(), plane.Height(), 8);
    RunBands(marks.Height(), img.Threads(), [&](int first, int last) {
        for (int row = first; row < last; ++row)
            for (int column = 0; column < marks.Width(); ++column)
                marks.Row(row)[column] = accepts(column, row) ? 128 : 0;
    });
    KeepArea(marks, x, y);
    return marks;
}

TBitmap AlphaArea(const TqzImageVcl& img, const TBitmap& alpha, int x, int y, int RC)
{
    const int seed = alpha.Row(y)[x];
    return AreaOf(img, alpha, x, y,
                  [&](int column, int row) { return std::abs(alpha.Row(row)[column] - seed) <= RC; });
}

TkvBitmapEx MagicWand(const TqzImageVcl& img, int index, int x, int y, int RC, bool smooth)
{
    const TqzLayer& layer = img.Layers[index];
    const TRect frame = LayerFrame(img, index);
    if (layer.IsAdjustment() || !layer.Data.Box().Contains(x, y))
        return EmptyMask(frame);
    TBitmap area = AlphaArea(img, layer.mark8, x, y, RC);
    if (layer.mark8.Row(y)[x] == 0)
        return area;
    const TPixel seed = layer.Data.Pixel(x, y);
    TBitmap mask = AreaOf(img, layer.Data, x, y, [&](int column, int row) {
        const TPixel pixel = layer.Data.Pixel(column, row);
        return std::abs(pixel.r - seed.r) <= RC && std::abs(pixel.g - seed.g) <= RC &&
               std::abs(pixel.b - seed.b) <= RC;
    });
    for (int row = 0; row < mask.Height(); ++row)
        for (int column = 0; column < mask.Width(); ++column)
            mask.Row(row)[column] &= area.Row(row)[column];
    if (smooth)
        kvMakeGoodBmp2(mask, 255);
    return mask;
}

}

TSelRgn MakeSelection(const TqzImageVcl& img, int index, TSelRgn shape, int x, int y, uint8_t RC, bool clsst)
{
    TRect frame = LayerFrame(img, index);
    const bool known = shape.nType <= skCurve && shape.nRgnPts.size() >= 2;
    if (shape.nType == skMask) {
        shape.nRgn = MagicWand(img, index, x, y, RC, clsst);
    } else {
        if (shape.nType == skPolygon || shape.nType == skCurve)
            shape.nRgnPts = Thinned(std::move(shape.nRgnPts));
        if (known && !Fits(shape, frame.Width(), frame.Height())) {
            MovePoints(shape, frame.left, frame.top);
            frame = CanvasFrame(img);
        }
        shape.nRgn = EmptyMask(frame);
        if (known)
            DrawShape(shape.nRgn, shape, clsst);
    }
    shape.Lx = frame.left;
    shape.Ly = frame.top;
    shape.nOptimize = clsst;
    return shape;
}

bool TqzImageVcl::CreateRgnBmp(int index, int x, int y, uint8_t RC, bool clsst)
{
    return Attempt([&] {
        Replace(SelRgn, MakeSelection(*this, index, ShapeOf(SelRgn), x, y, RC, clsst));
        return true;
    });
}

bool TqzImageVcl::CreateRgnBmpbyMark(int index, int X, int Y, uint8_t RC)
{
    return Attempt([&] {
        const TRect frame = LayerFrame(*this, index);
        SelRgn.nRgn = Layers[index].mark8.Box().Contains(X, Y)
                          ? AlphaArea(*this, Layers[index].mark8, X, Y, RC)
                          : EmptyMask(frame);
        SelRgn.Lx = frame.left;
        SelRgn.Ly = frame.top;
        return true;
    });
}

bool TqzImageVcl::SelAll(int)
{
    return Attempt([&] {
        TSelRgn all;
        all.nRgn = TBitmap::Raw(PicWidth, PicHeight, 8);
        all.nRgn.Fill(255);
        all.nType = skPolygon;
        all.nRgnPts = {{-1, -1}, {PicWidth, -1}, {PicWidth, PicHeight}, {-1, PicHeight}};
        all.nOptimize = SelRgn.nOptimize;
        Replace(SelRgn, std::move(all));
        SelRgn.nSeled = true;
        return true;
    });
}

bool TqzImageVcl::RefselRgn(int index)
{
    if (!SelRgn.nSeled || SelRgn.nRgn.Empty())
        return false;
    return Attempt([&] {
        if (MaskFrame(SelRgn) != LayerFrame(*this, index))
            Replace(SelRgn, SelectionOn(*this, index));
        return RefRgnPts();
    });
}

bool TqzImageVcl::ClearSelectRgn(int index, TColor)
{
    if (!SelRgn.nSeled)
        return false;
    TqzLayer& layer = Layers[index];
    EachSelected(*this, {layer.lx, layer.ly}, layer.mark8, [&](int x, int y, uint8_t value) {
        uint8_t& alpha = layer.mark8.Row(y)[x];
        alpha = uint8_t(Round(alpha * (1 - value / 255.0)));
    });
    return true;
}
