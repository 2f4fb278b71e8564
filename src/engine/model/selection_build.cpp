/*
 * Turns a shape or a clicked pixel into an 8-bit selection mask, and holds the document methods
 * that select, refit and clear. MakeSelection is the centre: it sends a mask kind to MagicWand and
 * other kinds through Thinned, Fits and DrawShape, then records the frame in which the mask lies.
 * Wand areas are found by marking similar pixels row by row, joining them into runs and spreading
 * from the seed to touching runs. Most of the work is done on values set aside, so the document's
 * selection changes after the costly steps have succeeded.
 */
#include "model/selection.h"

#include "model/channels.h"
#include "platform/canvas.h"
#include "raster/masks.h"
#include "raster/spline.h"

#include <cstring>

namespace
{
constexpr int64_t MaxShapePoints = 10000;

// More than any picture needs: a damaged file may hold shapes of any size.
constexpr int MaxSamples = 1 << 24;
constexpr int64_t MaxSoftBox = 1 << 30;

// Keeps at most MaxShapePoints points, evenly chosen. The ends remain, so a closed curve stays closed.
std::vector<TPoint> Thinned(std::vector<TPoint> points)
{
    const int64_t count = int64_t(points.size());
    if (count <= MaxShapePoints)
        return points;
    // Works in place because the source index is never below i. With 19999 points, entry 1 takes
    // point 2 and entry 9999 takes point 19998, the last. The 64-bit product cannot overflow.
    for (int64_t i = 0; i < MaxShapePoints; ++i)
        points[i] = points[i * (count - 1) / (MaxShapePoints - 1)];
    points.resize(MaxShapePoints);
    return points;
}

std::vector<TPoint> Enlarged(std::vector<TPoint> points, int factor)
{
    for (TPoint& point : points)
        point = {point.x * factor, point.y * factor};
    return points;
}

// Whether a shape can be drawn on a layer of this size. A rectangle is simply cut off at the edges. The two
// corners of the other boxes are compared as they are stored, in whatever order.
bool Fits(const TSelRgn& shape, int width, int height)
{
    const auto& points = shape.nRgnPts;
    if (shape.nType == skRect)
        return true;
    // Reads two points without a check of the count; MakeSelection asks just for shapes that have
    // at least two.
    if (shape.nType < skPolygon)
        return points[0].x >= 0 && points[0].y >= 0 && points[1].x <= width && points[1].y <= height;
    return std::all_of(points.begin(), points.end(), [&](TPoint point) {
        return point.x >= 0 && point.y >= 0 && point.x <= width && point.y <= height;
    });
}

// Fills the inside of a polygon. The pen is black, which clears the outline.
void DrawPolygon(TBitmap& mask, std::span<const TPoint> points)
{
    TCanvas canvas(mask);
    canvas.Brush.Color = clWhite;
    canvas.Polygon(points);
}

// Adds a polygon with smooth edges. Its points are already enlarged by `factor`.
void AddPolygon(TBitmap& mask, int factor, std::vector<TPoint> points)
{
    if (points.empty())
        return;
    const TRect all = BoxAround(points);
    // Division rounds towards zero, so -3 / 4 gives 0 although the point lies in pixel -1; the
    // extra 1 on the left and top covers that. On the right, 9 / 4 is pixel 2, whose exclusive
    // edge is 3, and one more pixel is spare.
    const TRect box{all.left / factor - 1, all.top / factor - 1, all.right / factor + 2,
                    all.bottom / factor + 2};
    AddCoverage(mask, factor, box, [&](TBitmap& large, TPoint origin) {
        // This changes the captured points themselves, which works because AddCoverage calls
        // `draw` at most once.
        for (TPoint& point : points)
            point = {point.x - origin.x, point.y - origin.y};
        DrawPolygon(large, points);
    });
}

// For a mask that is too large to be drawn enlarged: fills the polygon and adds soft lines along its edges.
void DrawSoftPolygon(TBitmap& mask, const std::vector<TPoint>& points)
{
    DrawPolygon(mask, points);
    TBitmap edges = EmptyMask(mask.Box());
    for (std::size_t i = 0; i < points.size(); ++i) {
        // The remainder joins the last point to the first and so closes the outline.
        const TPoint a = points[i], b = points[(i + 1) % points.size()];
        DrawGoodLine(a.x, a.y, b.x, b.y, edges);
        // Gives a vertex full strength where the lines left it weak. Fits accepts points on the
        // right and bottom edges, one past the last pixel, so the bounds test has to come before
        // the write.
        if (edges.Box().Contains(a.x, a.y) && edges.Row(a.y)[a.x] < 128)
            edges.Row(a.y)[a.x] = 255;
    }
    // DrawPolygon left the outline black, so the soft lines fill it, and the inside stays at 255
    // because AddMask stops there.
    AddMask(mask, edges, {});
}

void DrawCurve(TBitmap& mask, const std::vector<TPoint>& points, int factor)
{
    // Enlarging comes before sampling, so the curve itself is worked out at the finer scale rather
    // than as a coarse one blown up.
    const auto samples = SplineToPoints(Enlarged(points, factor), MaxSamples);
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
    // Smooth polygons are drawn four times as large, which can take 16 bytes for a mask pixel: up
    // to 72 million at the limit of 4500000. Larger masks get soft lines along the edges instead.
    if (shape.nType == skPolygon) {
        if (!smooth)
            DrawPolygon(mask, points);
        else if (area > 4500000)
            DrawSoftPolygon(mask, points);
        else
            AddPolygon(mask, 4, Enlarged(points, 4));
        return;
    }
    // The factor falls as the mask grows, since the enlarged bitmap can take its square in bytes
    // for each pixel: 3000000 pixels at 4 need up to 48 million, 6160000 at 3 about 55 million.
    if (shape.nType == skCurve)
        return DrawCurve(mask, points, !smooth ? 1 : area <= 3000000 ? 4 : area <= 6160000 ? 3 : 2);

    // The corners may be stored in either order; BoxAround sorts them. A box without width or
    // height leaves the mask as it was.
    const TRect box = BoxAround(std::span(points).first(2));
    if (box.Empty())
        return;
    // A box of 32768 by 32768 is the largest square still drawn smoothly; beyond the limit the
    // hard-edged region is used.
    smooth = smooth && int64_t(box.Width()) * box.Height() <= MaxSoftBox;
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

// 1 for every pixel of a row whose channels lie within their limits, else 0.
KV_FAST void MarkAlpha(const uint8_t* row, int count, uint8_t low, uint8_t high, uint8_t* marks)
{
    // One comparison tests both limits, because a value below `low` wraps round to a large number.
    // With limits 10 and 20, 15 gives 5 <= 10, while 5 gives 251 and fails. `low` must not exceed
    // `high`.
    for (int x = 0; x < count; ++x)
        marks[x] = uint8_t(row[x] - low) <= uint8_t(high - low);
}

KV_FAST void MarkColors(const TPixel* row, int count, TPixel low, TPixel high, uint8_t* marks)
{
    // The same wrapped comparison for each channel. The plain & joins the results without
    // branches, which suits a loop over whole rows.
    const TPixel range{uint8_t(high.b - low.b), uint8_t(high.g - low.g), uint8_t(high.r - low.r)};
    for (int x = 0; x < count; ++x)
        marks[x] = (uint8_t(row[x].b - low.b) <= range.b) & (uint8_t(row[x].g - low.g) <= range.g) &
                   (uint8_t(row[x].r - low.r) <= range.r);
}

KV_FAST void UnmarkClear(const uint8_t* alpha, int count, uint8_t* marks)
{
    for (int x = 0; x < count; ++x)
        marks[x] &= alpha[x] != 0;
}

// The runs of marked pixels in a row.
std::vector<TSpan> RunsOf(const uint8_t* marks, int count, int y)
{
    std::vector<TSpan> runs;
    const auto skip = [&](int x, uint8_t mark) {
        // Repeats the mark in all eight bytes, so one comparison checks eight pixels. This relies
        // on marks being exactly 0 or 1.
        const uint64_t same = mark * 0x0101010101010101;
        uint64_t eight;
        // The bound keeps the eight-byte read inside the row; the loop after it handles the rest
        // singly. memcpy permits any alignment.
        while (x + 8 <= count && (std::memcpy(&eight, marks + x, 8), eight == same))
            x += 8;
        while (x < count && marks[x] == mark)
            ++x;
        return x;
    };
    // The marks 0 1 1 0 1 give the runs 1 to 3 and 4 to 5, with the right end exclusive. Runs come
    // out sorted and apart, as the binary search in AreaOf needs.
    for (int x = skip(0, 0); x < count;) {
        const int end = skip(x, 1);
        runs.push_back({y, x, end});
        x = skip(end, 0);
    }
    return runs;
}

// 255 on the 4-connected area of marked pixels around the seed. mark(y, marks) marks a row.
template <class F> TBitmap AreaOf(const TRect& box, TPoint seed, int threads, F mark)
{
    // Each band writes its own rows and has its own marks buffer, so no lock is needed. `mark`
    // runs on several threads at once and must write nothing but the buffer it is given.
    std::vector<std::vector<TSpan>> rows(box.bottom);
    RunBands(box.bottom, threads, [&](int first, int last) {
        std::vector<uint8_t> marks(box.right);
        for (int y = first; y < last; ++y) {
            mark(y, marks.data());
            rows[y] = RunsOf(marks.data(), box.right, y);
        }
    });
    TBitmap area = EmptyMask(box);
    std::vector<TSpan> found;
    const auto take = [&](int y, TSpan beside) {
        if (y < 0 || y >= box.bottom)
            return;
        const auto ends = [](const TSpan& run, int x) { return run.right <= x; };
        // Finds the first run that ends beyond the left of the neighbour; the loop goes on while
        // runs begin before its right. As right ends are exclusive, 0 to 3 and 3 to 5 do not
        // touch, which rules out diagonal links.
        auto run = std::lower_bound(rows[y].begin(), rows[y].end(), beside.left, ends);
        for (; run != rows[y].end() && run->left < beside.right; ++run) {
            uint8_t* const pixels = area.Row(y);
            // Runs are filled whole, so the first pixel tells whether this one was taken. Each run
            // enters the list at most once, and the search ends.
            if (pixels[run->left] == 255)
                continue;
            std::fill(pixels + run->left, pixels + run->right, 255);
            found.push_back(*run);
        }
    };
    take(seed.y, {seed.y, seed.x, seed.x + 1});
    // A list of its own instead of recursion: a large or winding area cannot exhaust the call
    // stack.
    while (!found.empty()) {
        const TSpan run = found.back();
        found.pop_back();
        take(run.y - 1, run);
        take(run.y + 1, run);
    }
    return area;
}

// Low and High stop at 0 and 255. Otherwise 5 - 10 would wrap to 251 and turn the limits round,
// which the marking functions cannot handle.
uint8_t Low(uint8_t value, int RC)
{
    return uint8_t(std::max(0, value - RC));
}

uint8_t High(uint8_t value, int RC)
{
    return uint8_t(std::min(255, value + RC));
}

// The connected area whose alpha is within RC of the seed's. The seed must lie on the plane, which
// callers check first.
TBitmap AlphaArea(const TBitmap& alpha, TPoint seed, int RC, int threads)
{
    const uint8_t value = alpha.Row(seed.y)[seed.x];
    return AreaOf(alpha.Box(), seed, threads, [&](int y, uint8_t* marks) {
        MarkAlpha(alpha.Row(y), alpha.Width(), Low(value, RC), High(value, RC), marks);
    });
}

bool HasPixel(const TqzLayer& layer, TPoint place)
{
    return !layer.IsAdjustment() && layer.Data.Box().Contains(place.x, place.y);
}

TkvBitmapEx MagicWand(const TqzImageVcl& img, int index, TPoint seed, int RC, bool smooth)
{
    const TqzLayer& layer = img.Layers[index];
    // A click beside the layer, or on an adjustment layer, selects nothing instead of reading
    // outside the bitmap.
    if (!HasPixel(layer, seed))
        return EmptyMask(LayerFrame(img, index));
    TBitmap mask = AlphaArea(layer.mark8, seed, RC, img.Threads());
    // Colours under clear pixels are not seen, so for a clear seed the alpha area alone decides.
    if (layer.mark8.Row(seed.y)[seed.x] == 0)
        return mask;
    // The alpha and colour areas are each connected by themselves and then intersected, so the
    // result can fall into separate pieces.
    const TBitmap colors = ColorArea(layer.Data, seed, RC, img.Threads());
    for (int y = 0; y < mask.Height(); ++y) {
        uint8_t* const to = mask.Row(y);
        const uint8_t* const from = colors.Row(y);
        for (int x = 0; x < mask.Width(); ++x)
            to[x] &= from[x];
    }
    if (smooth)
        kvMakeGoodBmp2(mask, 255);
    return mask;
}
}

TBitmap ColorArea(const TBitmap& colors, TPoint seed, int RC, int threads, const TBitmap* alpha)
{
    // With RC 0 this takes the connected pixels whose alpha is exactly 0, whatever RC the caller
    // gave for colours.
    if (alpha && alpha->Row(seed.y)[seed.x] == 0)
        return AlphaArea(*alpha, seed, 0, threads);
    const TPixel pixel = colors.Pixel(seed.x, seed.y);
    const TPixel low{Low(pixel.b, RC), Low(pixel.g, RC), Low(pixel.r, RC)};
    const TPixel high{High(pixel.b, RC), High(pixel.g, RC), High(pixel.r, RC)};
    return AreaOf(colors.Box(), seed, threads, [&](int y, uint8_t* marks) {
        MarkColors(colors.Pixels(y), colors.Width(), low, high, marks);
        if (alpha)
            UnmarkClear(alpha->Row(y), colors.Width(), marks);
    });
}

TSelRgn MakeSelection(const TqzImageVcl& img, int index, TSelRgn shape, int x, int y, uint8_t RC, bool clsst)
{
    TRect frame = LayerFrame(img, index);
    // DrawShape and Fits read two points. An unknown kind or a shape with fewer points ends as an
    // empty mask in the layer's frame.
    const bool known = shape.nType <= skCurve && shape.nRgnPts.size() >= 2;
    if (shape.nType == skMask) {
        shape.nRgn = MagicWand(img, index, {x, y}, RC, clsst);
    } else {
        if (shape.nType == skPolygon || shape.nType == skCurve)
            shape.nRgnPts = Thinned(std::move(shape.nRgnPts));
        // The points change from the layer's corner to the canvas's together with the frame. On a
        // layer of 100 by 100 at (30, 20), a corner at (120, 50) does not fit and becomes (150,
        // 70) on the canvas. What lies outside the canvas is then cut off.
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
        // MakeSelection works on a copy, so the old selection stays whole if it throws. Replace
        // keeps the old nPts, which match the new mask again once the outline is traced.
        Replace(SelRgn, MakeSelection(*this, index, ShapeOf(SelRgn), x, y, RC, clsst));
        return true;
    });
}

// Selects by alpha alone and swaps just the mask and its place; the kind and points of the
// selection stay as they were.
bool TqzImageVcl::CreateRgnBmpbyMark(int index, int X, int Y, uint8_t RC)
{
    return Attempt([&] {
        const TRect frame = LayerFrame(*this, index);
        SelRgn.nRgn = HasPixel(Layers[index], {X, Y}) ? AlphaArea(Layers[index].mark8, {X, Y}, RC, Threads())
                                                      : EmptyMask(frame);
        SelRgn.Lx = frame.left;
        SelRgn.Ly = frame.top;
        return true;
    });
}

bool TqzImageVcl::SelAll(int)
{
    return Attempt([&] {
        TSelRgn all = ShapeOf(SelRgn);
        all.nRgn = TBitmap::Raw(PicWidth, PicHeight, 8);
        all.nRgn.Fill(255);
        all.nType = skPolygon;
        // The polygon runs one pixel outside the canvas because DrawPolygon clears its outline. On
        // a canvas 100 wide it spans -1 to 100, so columns 0 and 99 stay selected when it is drawn
        // again.
        all.nRgnPts = {{-1, -1}, {PicWidth, -1}, {PicWidth, PicHeight}, {-1, PicHeight}};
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
        // A mask already in the layer's frame needs no redrawing or cutting.
        if (MaskFrame(SelRgn) == LayerFrame(*this, index))
            return RefRgnPts();
        SelectAndTrace(*this, SelectionOn(*this, index));
        return true;
    });
}

bool TqzImageVcl::ClearSelectRgn(int index, TColor)
{
    if (!SelRgn.nSeled)
        return false;
    TqzLayer& layer = Layers[index];
    // Runs on several threads, but each call writes the one alpha byte of its own pixel. A mask
    // value of 51 gives a fraction of 0.2 and 255 gives 1; the colours stay untouched.
    EachSelected(*this, {layer.lx, layer.ly}, layer.mark8, [&](int x, int y, uint8_t value) {
        uint8_t& alpha = layer.mark8.Row(y)[x];
        alpha = Toward(alpha, 0, value / 255.0);
    });
    return true;
}
