#include "transform/radial.h"

#include "adjust/frame.h"
#include "platform/numbers.h"
#include "platform/threads.h"
#include "platform/vector_math.h"
#include "raster/resample.h"

#include <cstring>
#include <numbers>

namespace
{
// The pixels of a picture and its alpha plane, of which one may be missing.
struct TTarget
{
    TBitmap* colors;
    TBitmap* alpha;
};

// ---- Where the pixels of a row come from

struct TCircle
{
    int cx, cy, radius;

    TCircle(int width, int height) : cx(width / 2), cy(height / 2), radius(std::min(width, height) / 2) {}

    // How far the pixels nearer to the centre than the radius reach to both sides; below 0 for none.
    int Reach(int y) const
    {
        const int64_t left = int64_t(radius) * radius - int64_t(y - cy) * (y - cy);
        return left > 0 ? int(std::ceil(std::sqrt(double(left)))) - 1 : -1;
    }
};

// The distance from the centre goes by a logarithm or by its inverse. Angles are held in single precision:
// the exact rays are turned by the error of that.
template <bool Bulge, bool Whole>
KV_FAST void PinchRow(const TCircle& circle, double k, int y, int first, int last, double* X, double* Y)
{
    const double K = circle.radius / std::log(k * circle.radius + 1), dy = y - circle.cy;
    for (int x = first; x < last; ++x) {
        const double dx = x - circle.cx, r = std::sqrt(dx * dx + dy * dy), angle = atan2(dy, dx);
        const double error = float(angle) - angle, slack = error * error / 2;
        const double stretch = (Bulge ? (exp(r / K) - 1) / k : K * log(k * r + 1)) / (r == 0 ? 1 : r);
        const double sx = stretch * (dx - dy * error - dx * slack),
                     sy = stretch * (dy + dx * error - dy * slack);
        X[x] = circle.cx + (Whole ? std::nearbyint(sx) : sx);
        Y[x] = circle.cy + (Whole ? std::nearbyint(sy) : sy);
    }
}

// The rows of a picture that stands on its head become rings, its columns rays.
KV_FAST void PolarRow(const TCircle& circle, int width, int height, int y, int first, int last, double* X,
                      double* Y)
{
    const double dy = y - circle.cy;
    for (int x = first; x < last; ++x) {
        const double dx = x - circle.cx, r = std::sqrt(dx * dx + dy * dy);
        X[x] = circle.cx + float(atan2(dx, dy)) * double(width) / (2 * std::numbers::pi);
        Y[x] = height - 1 - r * height / circle.radius;
    }
}

// ---- What they become

// The channels of both planes side by side in 32 bits. The edge pixels are repeated around the picture, so
// that every neighbour of a source position exists.
struct TGrid
{
    int width, height;
    TBitmap pixels;

    TGrid(const TBitmap* colors, const TBitmap* alpha, bool upsidedown, int threads)
        : width((colors ? colors : alpha)->Width()), height((colors ? colors : alpha)->Height()),
          pixels(TBitmap::Raw(width + 3, height + 3, 32))
    {
        RunBands(height + 3, threads, [&](int first, int last) {
            for (int y = first; y < last; ++y) {
                const int at = Clamp(y - 1, 0, height - 1), from = upsidedown ? height - 1 - at : at;
                TPixel32* const row = pixels.Pixels32(y) + 1;
                for (int x = 0; x < width; ++x) {
                    const TPixel pixel = colors ? colors->Pixels(from)[x] : TPixel();
                    row[x] = {pixel.b, pixel.g, pixel.r, alpha ? alpha->Row(from)[x] : uint8_t(0)};
                }
                row[-1] = row[0];
                row[width] = row[width + 1] = row[width - 1];
            }
        });
    }

    const uint8_t* At(int x, int y) const { return pixels.Row(y + 1) + 4 * (x + 1); }
};

constexpr int TileWidth = 128, TileHeight = 32;

// The pixels of one tile row that have a source: neighbours and weights, four for each line of the mix. All
// in arrays of their own, so that the compiler handles many pixels at once.
template <int Lines> struct TMix
{
    int count = 0;
    int x[TileWidth];
    double fx[TileWidth], fy[TileWidth];
    uint32_t pixels[4 * Lines][TileWidth];
    double across[4][TileWidth], down[Lines][TileWidth];
    uint32_t result[TileWidth];

    // Takes the pixels first .. last - 1 of a row, as far as their sources lie in the picture.
    TMix(const TGrid& grid, const double* X, const double* Y, int first, int last)
    {
        const uint8_t* const origin = grid.At(0, 0);
        const std::ptrdiff_t stride = grid.pixels.Stride();
        const int width = grid.width, height = grid.height;
        for (int column = first; column < last; ++column) {
            if (!(X[column] >= 0 && X[column] < width && Y[column] >= 0 && Y[column] < height))
                continue;
            const int left = int(X[column]), top = int(Y[column]);
            x[count] = column;
            fx[count] = X[column] - left;
            fy[count] = Y[column] - top;
            const uint8_t* const at = origin + top * stride + 4 * left;
            for (int i = 0; i < 4 * Lines; ++i)
                std::memcpy(&pixels[i][count],
                            Lines == 1 ? at + i % 2 * stride + i / 2 * 4
                                       : at + (i / 4 - 1) * stride + (i % 4 - 1) * 4,
                            4);
            ++count;
        }
    }
};
using TBilinear = TMix<1>;
using TBicubic = TMix<4>;

KV_FAST void Weigh(TBilinear& mix)
{
    for (int i = 0; i < mix.count; ++i) {
        const double fx = mix.fx[i], fy = mix.fy[i];
        mix.across[0][i] = (1 - fx) * (1 - fy);
        mix.across[1][i] = (1 - fx) * fy;
        mix.across[2][i] = fx * (1 - fy);
        mix.across[3][i] = fx * fy;
        mix.down[0][i] = 1;
    }
}

KV_FAST void Weigh(TBicubic& mix)
{
    for (const auto& [part, weights] : {std::pair(mix.fx, mix.across), std::pair(mix.fy, mix.down)}) {
        for (int i = 0; i < mix.count; ++i) {
            const double t = part[i];
            weights[0][i] = -t * (1 - t) * (1 - t);
            weights[1][i] = 1 - 2 * t * t + t * t * t;
            weights[2][i] = t * (1 + t - t * t);
            weights[3][i] = -t * t * (1 - t);
        }
    }
}

template <int Lines> KV_FAST void Blend(TMix<Lines>& mix)
{
    constexpr int T = TileWidth;
    std::fill_n(mix.result, mix.count, 0);
    for (int channel = 0; channel < 32; channel += 8) {
        double sums[T] = {};
        for (int j = 0; j < Lines; ++j) {
            const uint32_t* const p = mix.pixels[4 * j];
            const double *const w = mix.across[0], *const down = mix.down[j];
            for (int i = 0; i < mix.count; ++i) {
                const int a = p[i] >> channel & 255, b = p[i + T] >> channel & 255;
                const int c = p[i + 2 * T] >> channel & 255, d = p[i + 3 * T] >> channel & 255;
                sums[i] += down[i] * (w[i] * a + w[i + T] * b + w[i + 2 * T] * c + w[i + 3 * T] * d);
            }
        }
        for (int i = 0; i < mix.count; ++i) {
            const double sum = std::nearbyint(sums[i]);
            mix.result[i] |= int(sum < 0 ? 0 : sum > 255 ? 255 : sum) << channel;
        }
    }
}

template <int Lines>
void MixRow(const TGrid& grid, const double* X, const double* Y, const TTarget& target, int y, int first,
            int last)
{
    TMix<Lines> mix(grid, X, Y, first, last);
    Weigh(mix);
    Blend(mix);
    TPixel* const colors = target.colors ? target.colors->Pixels(y) : nullptr;
    uint8_t* const alpha = target.alpha ? target.alpha->Row(y) : nullptr;
    for (int i = 0; colors && i < mix.count; ++i)
        colors[mix.x[i]] = {uint8_t(mix.result[i]), uint8_t(mix.result[i] >> 8),
                            uint8_t(mix.result[i] >> 16)};
    for (int i = 0; alpha && i < mix.count; ++i)
        alpha[mix.x[i]] = mix.result[i] >> 24;
}

// Rewrites the target in tiles, so that the source pixels of one stay in the cache. positions(y, first, last,
// X, Y) gives the sources of a row and may narrow its ends.
template <int Lines, class F> void Remap(const TGrid& grid, const TTarget& target, int threads, F&& positions)
{
    const int width = grid.width;
    RunBands(grid.height, threads, [&](int top, int bottom) {
        std::vector<double> X(width), Y(width);
        for (; top < bottom; top += TileHeight) {
            for (int left = 0; left < width; left += TileWidth) {
                for (int y = top; y < std::min(top + TileHeight, bottom); ++y) {
                    int first = left, last = std::min(left + TileWidth, width);
                    positions(y, first, last, X.data(), Y.data());
                    MixRow<Lines>(grid, X.data(), Y.data(), target, y, first, last);
                }
            }
        }
    });
}

// Whole positions take single pixels.
template <int Lines, bool Whole = false>
void Pinch(const TGrid& grid, const TTarget& target, int value, int threads)
{
    const TCircle circle(grid.width, grid.height);
    const auto row = value > 0 ? PinchRow<true, Whole> : PinchRow<false, Whole>;
    Remap<Lines>(grid, target, threads, [&](int y, int& first, int& last, double* X, double* Y) {
        const int reach = circle.Reach(y);
        first = std::max(first, circle.cx - reach);
        last = std::min(last, circle.cx + reach + 1);
        row(circle, std::abs(value) * 0.001, y, first, last, X, Y);
    });
}

template <int Lines, bool Whole = false>
bool PinchBitmap(const TBitmap& source, TBitmap& target, int bits, int value, int threads)
{
    if (source.Empty() || source.Bits() != bits)
        return false;
    return Attempt([&] {
        if (Lines == 4 && &source != &target)
            target = source;
        if (value == 0 || !target.SameSize(source) || target.Bits() != bits)
            return false;
        if (bits == 24)
            Pinch<Lines, Whole>(TGrid(&source, nullptr, false, threads), {&target, nullptr}, value, threads);
        else
            Pinch<Lines, Whole>(TGrid(nullptr, &source, false, threads), {nullptr, &target}, value, threads);
        return true;
    });
}

// What becomes of the area outside the rings; any other value keeps the picture.
constexpr uint8_t FillColor = 0, RepeatEdge = 1;

void Polar(const TGrid& grid, const TTarget& target, uint8_t extra, int threads)
{
    const TCircle circle(grid.width, grid.height);
    const int width = grid.width, height = grid.height;
    Remap<1>(grid, target, threads, [&](int y, int first, int last, double* X, double* Y) {
        PolarRow(circle, width, height, y, first, last, X, Y);
        for (int x = first; extra == RepeatEdge && x < last; ++x) {
            X[x] = X[x] < 0 ? 0 : X[x] >= width ? width - 1 : X[x];
            Y[x] = Y[x] < 0 ? 0 : Y[x] >= height ? height - 1 : Y[x];
        }
    });
}

// ---- On a layer: the circle is drawn in a square and squeezed back into the rectangle

// Changes a square picture of each plane in place.
using TSquareWarp = std::function<void(TBitmap& colors, TBitmap& alpha)>;

// The new planes may be the old ones.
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
    if (index < 0 || index >= img.LayerCount)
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

// The last selected column and row stay out, unless the layer ends before them.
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
        return InSquare(colors, alpha, {colors.Width(), colors.Height()}, img.Work(), warp, colors, alpha);
    });
}

TSquareWarp PinchWarp(int value, bool sharp, int threads)
{
    return [=](TBitmap& colors, TBitmap& alpha) {
        (sharp ? Pinch<4> : Pinch<1>)(TGrid(&colors, &alpha, false, threads), {&colors, &alpha}, value,
                                      threads);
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
    return PinchBitmap<1, true>(srcbmp, dstbmp, 24, value, threads);
}

bool jiyaorg8bit(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads)
{
    return PinchBitmap<1, true>(srcbmp, dstbmp, 8, value, threads);
}

bool jiya(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads)
{
    return PinchBitmap<1>(srcbmp, dstbmp, 24, value, threads);
}

bool jiya8bit(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads)
{
    return PinchBitmap<1>(srcbmp, dstbmp, 8, value, threads);
}

bool jiyaBest(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads)
{
    return PinchBitmap<4>(srcbmp, dstbmp, 24, value, threads);
}

bool jiyaBest8bit(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads)
{
    return PinchBitmap<4>(srcbmp, dstbmp, 8, value, threads);
}

bool LayerJiYa(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcbmp1, int Value,
               bool bestjl)
{
    if (Value != 0)
        return WarpLayer(img, index, srcbmp, srcbmp1, PinchWarp(Value, bestjl, img.Threads()));
    if (index < 0 || index >= img.LayerCount || !srcbmp.SameSize(srcbmp1))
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
