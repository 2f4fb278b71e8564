#include "transform/radial.h"

#include "adjust/frame.h"
#include "platform/numbers.h"
#include "platform/threads.h"
#include "platform/vector_math.h"
#include "raster/remap.h"
#include "raster/resample.h"

#include <numbers>

namespace
{
// ---- Where the pixels of a row come from

struct TCircle
{
    int cx, cy, radius;

    TCircle(int width, int height) : cx(width / 2), cy(height / 2), radius(std::min(width, height) / 2) {}

    // How far a row of the circle reaches to both sides of the centre; below 0 for a row outside the circle.
    int Reach(int y) const
    {
        const int64_t left = int64_t(radius) * radius - int64_t(y - cy) * (y - cy);
        return left > 0 ? int(std::ceil(std::sqrt(double(left)))) - 1 : -1;
    }
};

// The distance from the centre changes by a logarithm or by its inverse. The result is defined with angles in
// single precision, so the exact ray is turned by the error of its angle.
template <bool Bulge, bool Whole>
KV_FAST void PinchRow(const TCircle& circle, int width, int height, double k, int row, int first, int last,
                      double* __restrict X, double* __restrict Y)
{
    const double K = circle.radius / std::log(k * circle.radius + 1), dy = row - circle.cy;
    for (int i = 0; i < last - first; ++i) {
        const double dx = first + i - circle.cx, r = std::sqrt(dx * dx + dy * dy), angle = atan2(dy, dx);
        const double error = float(angle) - angle, slack = error * error / 2;
        const double stretch = (Bulge ? (exp(r / K) - 1) / k : K * log(k * r + 1)) / (r == 0 ? 1 : r);
        const double sx = stretch * (dx - dy * error - dx * slack),
                     sy = stretch * (dy + dx * error - dy * slack);
        const double x = circle.cx + (Whole ? std::nearbyint(sx) : sx);
        const double y = circle.cy + (Whole ? std::nearbyint(sy) : sy);
        const bool inside = (x >= 0) & (x < width) & (y >= 0) & (y < height);
        X[i] = inside ? x : NoPlace;
        Y[i] = inside ? y : NoPlace;
    }
}

// The rows of the picture, which must be upside down, become rings, its columns rays. The first and the last
// column meet above the centre. Outside the rings the edge pixels may be repeated.
KV_FAST void PolarRow(const TCircle& circle, int width, int height, bool repeat, int row, int first, int last,
                      double* __restrict X, double* __restrict Y)
{
    const double dy = row - circle.cy, right = width - 1, bottom = height - 1;
    for (int i = 0; i < last - first; ++i) {
        const double dx = first + i - circle.cx, r = std::sqrt(dx * dx + dy * dy);
        const double x = circle.cx + float(atan2(dx, dy)) * double(width) / (2 * std::numbers::pi);
        const double y = bottom - r * height / circle.radius;
        const double nearx = x < 0 ? 0 : x < width ? x : right, neary = y >= 0 ? y < height ? y : bottom : 0;
        const bool inside = repeat | (y == neary);
        X[i] = inside ? nearx : NoPlace;
        Y[i] = inside ? neary : NoPlace;
    }
}

// Whole rounds the positions, so that each pixel is the copy of a single one.
template <TMixing Mixing, bool Whole = false>
void Pinch(const TGrid& grid, const TTarget& target, int value, int threads)
{
    const TCircle circle(grid.width, grid.height);
    const auto row = value > 0 ? PinchRow<true, Whole> : PinchRow<false, Whole>;
    Remap<Mixing>(grid, target, threads, [&](int y, int& first, int& last, double* X, double* Y) {
        const int reach = circle.Reach(y);
        first = std::max(first, circle.cx - reach);
        last = std::min(last, circle.cx + reach + 1);
        row(circle, grid.width, grid.height, std::abs(value) * 0.001, y, first, last, X, Y);
    });
}

template <TMixing Mixing, bool Whole = false>
bool PinchBitmap(const TBitmap& source, TBitmap& target, int bits, int value, int threads)
{
    if (source.Empty() || source.Bits() != bits)
        return false;
    return Attempt([&] {
        if (Mixing == Bicubic && &source != &target)
            target = source;
        if (value == 0 || !target.SameSize(source) || target.Bits() != bits)
            return false;
        if (bits == 24)
            Pinch<Mixing, Whole>(TGrid(&source, nullptr, false, threads), {&target, nullptr}, value, threads);
        else
            Pinch<Mixing, Whole>(TGrid(nullptr, &source, false, threads), {nullptr, &target}, value, threads);
        return true;
    });
}

// What becomes of the area outside the rings; any other value keeps the picture.
constexpr uint8_t FillColor = 0, RepeatEdge = 1;

void Polar(const TGrid& grid, const TTarget& target, uint8_t extra, int threads)
{
    const TCircle circle(grid.width, grid.height);
    Remap<Bilinear>(grid, target, threads, [&](int y, int first, int last, double* X, double* Y) {
        PolarRow(circle, grid.width, grid.height, extra == RepeatEdge, y, first, last, X, Y);
    });
}

// ---- On a layer: the circle is drawn in a square and squeezed back into the rectangle

// Changes a square picture of each plane in place.
using TSquareWarp = std::function<void(TBitmap& colors, TBitmap& alpha)>;

// newcolors and newalpha may be the given planes.
bool InSquare(const TBitmap& colors, const TBitmap& alpha, TSize size, const TWork& work,
              const TSquareWarp& warp, TBitmap& newcolors, TBitmap& newalpha)
{
    const int side = std::max(size.width, size.height);
    TBitmap square, square8;
    return qzZoomBmpBest(colors, square, side, side, work) &&
           qzZoomBmpBest8(alpha, square8, side, side, work) && (warp(square, square8), true) &&
           qzReduceBmpBest(square, newcolors, size.width, size.height, work) &&
           qzReduceBmpBest8(square8, newalpha, size.width, size.height, work);
}

bool WarpLayer(TqzImageVcl& img, int index, const TBitmap& colors, const TBitmap& alpha,
               const TSquareWarp& warp)
{
    if (!Fits(img, index, colors, alpha))
        return false;
    return Attempt([&] {
        TqzLayer& layer = img.Layers[index];
        TBitmap newcolors, newalpha;
        if (!InSquare(colors, alpha, {layer.Width(), layer.Height()}, img.Work(), warp, newcolors, newalpha))
            return false;
        layer.Data = std::move(newcolors);
        layer.mark8 = std::move(newalpha);
        return true;
    });
}

// The last selected column and row are left out, unless the layer ends before them.
bool WarpSelection(TqzImageVcl& img, int index, const TSquareWarp& warp)
{
    if (!Fits(img, index, PixelsOf(img, index)) || !img.SelRgn.nSeled)
        return false;
    const TqzLayer& layer = img.Layers[index];
    TPoint max, min;
    img.FindSelrgnMaxandMinPoint(max, min);
    const TRect selected =
        TRect{min.x, min.y, max.x, max.y}.Moved(img.SelRgn.Lx - layer.lx, img.SelRgn.Ly - layer.ly);
    return OnBox(img, index, Intersection(selected, layer.Data.Box()), [&](TBitmap& colors, TBitmap& alpha) {
        return InSquare(colors, alpha, SizeOf(colors), img.Work(), warp, colors, alpha);
    });
}

TSquareWarp PinchWarp(int value, bool sharp, int threads)
{
    return [=](TBitmap& colors, TBitmap& alpha) {
        (sharp ? Pinch<Bicubic> : Pinch<Bilinear>)(TGrid(&colors, &alpha, false, threads), {&colors, &alpha},
                                                   value, threads);
    };
}

TSquareWarp PolarWarp(TColor color, uint8_t extra, bool transparent, int threads)
{
    return [=](TBitmap& colors, TBitmap& alpha) {
        const TGrid grid(&colors, &alpha, true, threads);
        if (extra == FillColor)
            colors.FillColor(color);
        if (extra == FillColor || transparent)
            alpha.Fill(transparent ? 0 : 255);
        if (!transparent || extra == FillColor)
            return Polar(grid, {&colors, &alpha}, extra, threads);
        Polar(grid, {&colors, nullptr}, extra, threads);
        Polar(grid, {nullptr, &alpha}, FillColor, threads);
    };
}
}

bool jiyaorg(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads)
{
    return PinchBitmap<Bilinear, true>(srcbmp, dstbmp, 24, value, threads);
}

bool jiyaorg8bit(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads)
{
    return PinchBitmap<Bilinear, true>(srcbmp, dstbmp, 8, value, threads);
}

bool jiya(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads)
{
    return PinchBitmap<Bilinear>(srcbmp, dstbmp, 24, value, threads);
}

bool jiya8bit(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads)
{
    return PinchBitmap<Bilinear>(srcbmp, dstbmp, 8, value, threads);
}

bool jiyaBest(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads)
{
    return PinchBitmap<Bicubic>(srcbmp, dstbmp, 24, value, threads);
}

bool jiyaBest8bit(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads)
{
    return PinchBitmap<Bicubic>(srcbmp, dstbmp, 8, value, threads);
}

bool LayerJiYa(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcbmp1, int Value,
               bool bestjl)
{
    if (Value != 0)
        return WarpLayer(img, index, srcbmp, srcbmp1, PinchWarp(Value, bestjl, img.Threads()));
    if (!Fits(img, index, srcbmp, srcbmp1))
        return false;
    // Nothing to warp, and false as the answer: the layer only takes its former picture back.
    return Attempt([&] {
        TkvBitmapEx data = srcbmp, alpha = srcbmp1;
        std::swap(img.Layers[index].Data, data);
        std::swap(img.Layers[index].mark8, alpha);
        return false;
    });
}

bool LayerJiYaWithSelrgn(TqzImageVcl& img, int index, const TBitmap&, const TBitmap&, int Value, bool bestjl)
{
    return Value != 0 && WarpSelection(img, index, PinchWarp(Value, bestjl, img.Threads()));
}

bool LayerJZB(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcbmp1, TColor bkcor,
              uint8_t opn, bool nobk)
{
    return WarpLayer(img, index, srcbmp, srcbmp1, PolarWarp(bkcor, opn, nobk, img.Threads()));
}

bool LayerJZBWithSelrgn(TqzImageVcl& img, int index, const TBitmap&, const TBitmap&, TColor bkcor,
                        uint8_t opn, bool nobk)
{
    return WarpSelection(img, index, PolarWarp(bkcor, opn, nobk, img.Threads()));
}
