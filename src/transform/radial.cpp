#include "transform/radial.h"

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

    explicit TCircle(const TBitmap& picture)
        : cx(picture.Width() / 2), cy(picture.Height() / 2),
          radius(std::min(picture.Width(), picture.Height()) / 2)
    {
    }

    // How far the pixels nearer to the centre than the radius reach to both sides; below 0 for none.
    int Reach(int y) const
    {
        const int64_t left = int64_t(radius) * radius - int64_t(y - cy) * (y - cy);
        return left > 0 ? int(std::ceil(std::sqrt(double(left)))) - 1 : -1;
    }
};

// The distance from the centre goes by a logarithm or by its inverse. Angles are held in single precision:
// the exact rays are turned by the error of that. The centre has no ray and stays as it is.
template <bool Bulge, bool Whole>
KV_FAST void PinchRow(const TCircle& circle, double k, int y, int first, int last, double* X, double* Y)
{
    const double K = circle.radius / std::log(k * circle.radius + 1), dy = y - circle.cy;
    for (int x = first; x < last; ++x) {
        const double dx = x - circle.cx, r = std::sqrt(dx * dx + dy * dy), angle = atan2(dy, dx);
        const double error = float(angle) - angle, slack = error * error / 2;
        const double stretch = (Bulge ? (exp(r / K) - 1) / k : K * log(k * r + 1)) / r;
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

// The channels of both planes side by side in 32 bits.
TBitmap GridOf(const TBitmap* colors, const TBitmap* alpha, bool upsidedown, int threads)
{
    const int width = (colors ? colors : alpha)->Width(), height = (colors ? colors : alpha)->Height();
    TBitmap grid = TBitmap::Raw(width, height, 32);
    RunBands(height, threads, [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            const int from = upsidedown ? height - 1 - y : y;
            TPixel32* const row = grid.Pixels32(y);
            for (int x = 0; x < width; ++x) {
                const TPixel pixel = colors ? colors->Pixels(from)[x] : TPixel();
                row[x] = {pixel.b, pixel.g, pixel.r, alpha ? alpha->Row(from)[x] : uint8_t(0)};
            }
        }
    });
    return grid;
}

// The neighbours of a source position, four for each line of the mix.
template <int Lines> struct TNeighbours
{
    int32_t pixels[4 * Lines];
    double across[4], down[Lines];

    TNeighbours(const TBitmap& grid, int left, int top, double fx, double fy);

    static int32_t Pixel(const TBitmap& grid, int x, int y)
    {
        const uint8_t* const row = grid.Row(Clamp(y, 0, grid.Height() - 1));
        int32_t pixel;
        std::memcpy(&pixel, row + 4 * Clamp(x, 0, grid.Width() - 1), 4);
        return pixel;
    }
};
using TBilinear = TNeighbours<1>;
using TBicubic = TNeighbours<4>;

template <>
inline TBilinear::TNeighbours(const TBitmap& grid, int left, int top, double fx, double fy)
    : pixels{Pixel(grid, left, top), Pixel(grid, left, top + 1), Pixel(grid, left + 1, top),
             Pixel(grid, left + 1, top + 1)},
      across{(1 - fx) * (1 - fy), (1 - fx) * fy, fx * (1 - fy), fx * fy}, down{1}
{
}

template <>
inline TBicubic::TNeighbours(const TBitmap& grid, int left, int top, double fx, double fy)
    : across{-fx * (1 - fx) * (1 - fx), 1 - 2 * fx * fx + fx * fx * fx, fx * (1 + fx - fx * fx),
             -fx * fx * (1 - fx)},
      down{-fy * (1 - fy) * (1 - fy), 1 - 2 * fy * fy + fy * fy * fy, fy * (1 + fy - fy * fy),
           -fy * fy * (1 - fy)}
{
    int columns[4];
    for (int i = 0; i < 4; ++i)
        columns[i] = Clamp(left + i - 1, 0, grid.Width() - 1);
    for (int j = 0; j < 4; ++j) {
        const uint8_t* const row = grid.Row(Clamp(top + j - 1, 0, grid.Height() - 1));
        for (int i = 0; i < 4; ++i)
            std::memcpy(&pixels[4 * j + i], row + 4 * columns[i], 4);
    }
}

// The four channels of a pixel at once.
using TInts = int32_t __attribute__((vector_size(16)));
using TReals = double __attribute__((vector_size(32)));

template <int Lines>
KV_FAST void MixRow(const TBitmap& grid, const double* X, const double* Y, const TTarget& target, int y,
                    int first, int last)
{
    TPixel* const colors = target.colors ? target.colors->Pixels(y) : nullptr;
    uint8_t* const alpha = target.alpha ? target.alpha->Row(y) : nullptr;
    for (int x = first; x < last; ++x) {
        if (!(X[x] >= 0 && X[x] < grid.Width() && Y[x] >= 0 && Y[x] < grid.Height()))
            continue;
        const int left = int(X[x]), top = int(Y[x]);
        const TNeighbours<Lines> from(grid, left, top, X[x] - left, Y[x] - top);
        TReals sum = {};
        for (int j = 0; j < Lines; ++j) {
            TReals line = {};
            for (int i = 0; i < 4; ++i) {
                const int32_t pixel = from.pixels[4 * j + i];
                const TInts all = {pixel, pixel, pixel, pixel};
                line += from.across[i] * __builtin_convertvector((all >> TInts{0, 8, 16, 24}) & 255, TReals);
            }
            sum += from.down[j] * line;
        }
        // Adding and taking away this number leaves the nearest integer, halves to even.
        constexpr double shift = 6755399441055744;
        sum = sum + shift - shift;
        const TInts bytes = __builtin_convertvector(sum < 0 ? 0 : sum > 255 ? 255 : sum, TInts);
        if (colors)
            colors[x] = {uint8_t(bytes[0]), uint8_t(bytes[1]), uint8_t(bytes[2])};
        if (alpha)
            alpha[x] = uint8_t(bytes[3]);
    }
}

// Rewrites the target in tiles, so that the source pixels of one stay in the cache. positions(y, first, last,
// X, Y) gives the sources of a row and may narrow its ends.
template <int Lines, class F>
void Remap(const TBitmap& grid, const TTarget& target, int threads, F&& positions)
{
    constexpr int TileWidth = 128, TileHeight = 32;
    const int width = grid.Width();
    RunBands(grid.Height(), threads, [&](int top, int bottom) {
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
void Pinch(const TBitmap& grid, const TTarget& target, int value, int threads)
{
    const TCircle circle(grid);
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
            Pinch<Lines, Whole>(GridOf(&source, nullptr, false, threads), {&target, nullptr}, value, threads);
        else
            Pinch<Lines, Whole>(GridOf(nullptr, &source, false, threads), {nullptr, &target}, value, threads);
        return true;
    });
}

// What becomes of the area outside the rings; any other value keeps the picture.
constexpr uint8_t FillColor = 0, RepeatEdge = 1;

void Polar(const TBitmap& grid, const TTarget& target, uint8_t extra, int threads)
{
    const TCircle circle(grid);
    const int width = grid.Width(), height = grid.Height();
    Remap<1>(grid, target, threads, [&](int y, int first, int last, double* X, double* Y) {
        PolarRow(circle, width, height, y, first, last, X, Y);
        for (int x = first; extra == RepeatEdge && x < last; ++x) {
            X[x] = X[x] < 0 ? 0 : X[x] >= width ? width - 1 : X[x];
            Y[x] = Y[x] < 0 ? 0 : Y[x] >= height ? height - 1 : Y[x];
        }
    });
}

// ---- On a layer: the circle is drawn in a square and squeezed back into the rectangle

struct TPlanes
{
    TBitmap colors, alpha;
};

// Changes a square picture of each plane in place.
using TSquareWarp = std::function<void(TBitmap& colors, TBitmap& alpha)>;

bool InSquare(const TBitmap& colors, const TBitmap& alpha, TSize size, const TWork& work,
              const TSquareWarp& warp, TPlanes& result)
{
    const int side = std::max(size.width, size.height);
    TPlanes square;
    return qzZoomBmpBest(colors, square.colors, side, side, work) &&
           qzZoomBmpBest8(alpha, square.alpha, side, side, work) &&
           (warp(square.colors, square.alpha), true) &&
           qzReduceBmpBest(square.colors, result.colors, size.width, size.height, work) &&
           qzReduceBmpBest8(square.alpha, result.alpha, size.width, size.height, work);
}

bool OnLayer(TqzImageVcl& img, int index, const TBitmap& colors, const TBitmap& alpha,
             const TSquareWarp& warp)
{
    if (index < 0 || index >= img.LayerCount)
        return false;
    return Attempt([&] {
        TqzLayer& layer = img.Layers[index];
        TPlanes result;
        if (!InSquare(colors, alpha, {layer.Width(), layer.Height()}, img.Work(), warp, result))
            return false;
        layer.Data = std::move(result.colors);
        layer.mark8 = std::move(result.alpha);
        return true;
    });
}

TBitmap Piece(const TBitmap& picture, const TRect& box)
{
    TBitmap piece = TBitmap::Raw(box.Width(), box.Height(), picture.Bits());
    const int bytes = picture.Bits() / 8;
    for (int y = 0; y < box.Height(); ++y)
        std::memcpy(piece.Row(y), picture.Row(box.top + y) + box.left * bytes, box.Width() * bytes);
    return piece;
}

// Cuts the selected piece out, warps it and blends it back through the selection mask.
bool OnSelection(TqzImageVcl& img, int index, const TSquareWarp& warp)
{
    const TSelRgn& sel = img.SelRgn;
    if (index < 0 || index >= img.LayerCount || !sel.nSeled)
        return false;
    TqzLayer& layer = img.Layers[index];
    if (!layer.mark8.SameSize(layer.Data))
        return false;
    TPoint max, min;
    img.FindSelrgnMaxandMinPoint(max, min);
    const int dx = sel.Lx - layer.lx, dy = sel.Ly - layer.ly;
    // The last selected column and row stay out, unless the layer ends before them.
    const TRect box = Intersection({min.x + dx, min.y + dy, max.x + dx, max.y + dy}, layer.Data.Box());
    if (box.Empty())
        return false;
    return Attempt([&] {
        TPlanes piece;
        if (!InSquare(Piece(layer.Data, box), Piece(layer.mark8, box), {box.Width(), box.Height()},
                      img.Work(), warp, piece))
            return false;
        for (int y = box.top; y < box.bottom; ++y) {
            const uint8_t* const colors = piece.colors.Row(y - box.top);
            const uint8_t* const alpha = piece.alpha.Row(y - box.top);
            const uint8_t* const mask = sel.nRgn.Row(y - dy) - dx;
            for (int x = box.left; x < box.right; ++x) {
                const double share = mask[x] / 255.0;
                const auto blend = [&](uint8_t& old, uint8_t warped) {
                    old = Round(old * (1 - share) + warped * share);
                };
                for (int i = 0; i < 3; ++i)
                    blend(layer.Data.Row(y)[3 * x + i], colors[3 * (x - box.left) + i]);
                blend(layer.mark8.Row(y)[x], alpha[x - box.left]);
            }
        }
        return true;
    });
}

TSquareWarp PinchWarp(int value, bool sharp, int threads)
{
    return [=](TBitmap& colors, TBitmap& alpha) {
        (sharp ? Pinch<4> : Pinch<1>)(GridOf(&colors, &alpha, false, threads), {&colors, &alpha}, value,
                                      threads);
    };
}

TSquareWarp PolarWarp(TColor color, uint8_t extra, bool transparent, int threads)
{
    return [=](TBitmap& colors, TBitmap& alpha) {
        const TBitmap grid = GridOf(&colors, &alpha, true, threads);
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
        return OnLayer(img, index, srcbmp, srcbmp1, PinchWarp(Value, bestjl, img.Threads()));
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
    return Value != 0 && OnSelection(img, index, PinchWarp(Value, bestjl, img.Threads()));
}

bool LayerJZB(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcbmp1, TColor bkcor,
              uint8_t opn, bool nobk)
{
    return OnLayer(img, index, srcbmp, srcbmp1, PolarWarp(bkcor, opn, nobk, img.Threads()));
}

bool LayerJZBWithSelrgn(TqzImageVcl& img, int index, const TBitmap&, const TBitmap&, TColor bkcor,
                        uint8_t opn, bool nobk)
{
    return OnSelection(img, index, PolarWarp(bkcor, opn, nobk, img.Threads()));
}
