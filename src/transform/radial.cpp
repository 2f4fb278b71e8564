#include "transform/radial.h"

#include "platform/numbers.h"
#include "platform/threads.h"
#include "platform/vector_math.h"
#include "raster/resample.h"

#include <cstring>
#include <numbers>

namespace
{
// ---- Where the pixels of a row come from

constexpr double Outside = -1; // no source: the pixel keeps its value

struct TCircle
{
    int cx, cy, radius;

    explicit TCircle(const TBitmap& picture)
        : cx(picture.Width() / 2), cy(picture.Height() / 2),
          radius(std::min(picture.Width(), picture.Height()) / 2)
    {
    }
};

// Angles are held in single precision: the exact rays are turned by the error of that.
KV_FAST void PinchRow(const TCircle& circle, int value, bool whole, int y, int count, double* X, double* Y)
{
    const double k = std::abs(value) * 0.001, K = circle.radius / std::log(k * circle.radius + 1);
    const double dy = y - circle.cy;
    for (int x = 0; x < count; ++x) {
        const double dx = x - circle.cx, r = std::sqrt(dx * dx + dy * dy), angle = atan2(dy, dx);
        const double error = float(angle) - angle, slack = error * error / 2;
        const double stretch = (value < 0 ? K * log(k * r + 1) : (exp(r / K) - 1) / k) / (r > 0 ? r : 1);
        const double sx = stretch * (dx - dy * error - dx * slack),
                     sy = stretch * (dy + dx * error - dy * slack);
        X[x] = r < circle.radius ? circle.cx + (whole ? std::nearbyint(sx) : sx) : Outside;
        Y[x] = circle.cy + (whole ? std::nearbyint(sy) : sy);
    }
}

// The rows of a picture that stands on its head become rings, its columns rays.
KV_FAST void PolarRow(const TCircle& circle, int width, int height, int y, double* X, double* Y)
{
    const double dy = y - circle.cy;
    for (int x = 0; x < width; ++x) {
        const double dx = x - circle.cx, r = std::sqrt(dx * dx + dy * dy);
        X[x] = circle.cx + float(atan2(dx, dy)) * double(width) / (2 * std::numbers::pi);
        Y[x] = height - 1 - r * height / circle.radius;
    }
}

// ---- What they become

struct TGrid
{
    const TBitmap& picture;
    bool upsidedown = false;

    const uint8_t* Row(int y) const
    {
        const int at = std::min(y, picture.Height() - 1);
        return picture.Row(upsidedown ? picture.Height() - 1 - at : at);
    }
};

enum TSampling
{
    Nearest,
    Bilinear,
    Bicubic
};

std::array<double, 4> CubicWeights(double t)
{
    return {-t * (1 - t) * (1 - t), 1 - 2 * t * t + t * t * t, t * (1 + t - t * t), -t * t * (1 - t)};
}

template <TSampling Sampling, int Channels>
void SampleRow(const TGrid& grid, const double* X, const double* Y, uint8_t* result)
{
    const int width = grid.picture.Width(), height = grid.picture.Height();
    for (int x = 0; x < width; ++x, result += Channels) {
        if (!(X[x] >= 0 && X[x] < width && Y[x] >= 0 && Y[x] < height))
            continue;
        const int left = int(X[x]), top = int(Y[x]);
        const double fx = X[x] - left, fy = Y[x] - top;
        if constexpr (Sampling == Nearest) {
            std::copy_n(grid.Row(top) + left * Channels, Channels, result);
        } else if constexpr (Sampling == Bilinear) {
            const uint8_t *const upper = grid.Row(top), *const lower = grid.Row(top + 1);
            const int at = left * Channels, next = std::min(left + 1, width - 1) * Channels;
            const double a = (1 - fx) * (1 - fy), b = (1 - fx) * fy, c = fx * (1 - fy), d = fx * fy;
            for (int i = 0; i < Channels; ++i)
                result[i] =
                    Round(a * upper[at + i] + b * lower[at + i] + c * upper[next + i] + d * lower[next + i]);
        } else {
            const auto across = CubicWeights(fx), down = CubicWeights(fy);
            for (int i = 0; i < Channels; ++i) {
                double sum = 0;
                for (int j = 0; j < 4; ++j) {
                    const uint8_t* const row = grid.Row(std::max(top + j - 1, 0)) + i;
                    double line = 0;
                    for (int k = 0; k < 4; ++k)
                        line += across[k] * row[Clamp(left + k - 1, 0, width - 1) * Channels];
                    sum += down[j] * line;
                }
                result[i] = Clamp255(Round(sum));
            }
        }
    }
}

template <TSampling Sampling, int Channels>
bool Pinch(const TBitmap& source, TBitmap& target, int value, int threads)
{
    if (source.Empty() || source.Bits() != 8 * Channels)
        return false;
    return Attempt([&] {
        TBitmap copy;
        if (&source == &target)
            copy = source;
        else if (Sampling == Bicubic)
            target = source;
        else if (!target.SameSize(source) || target.Bits() != source.Bits())
            return false;
        if (value == 0)
            return false;
        const TGrid grid{&source == &target ? copy : source};
        const TCircle circle(source);
        RunBands(source.Height(), threads, [&](int first, int last) {
            std::vector<double> X(source.Width()), Y(source.Width());
            for (int y = first; y < last; ++y) {
                PinchRow(circle, value, Sampling == Nearest, y, source.Width(), X.data(), Y.data());
                SampleRow<Sampling, Channels>(grid, X.data(), Y.data(), target.Row(y));
            }
        });
        return true;
    });
}

// What becomes of the area outside the rings; any other value keeps the picture.
constexpr uint8_t FillColor = 0, RepeatEdge = 1;

template <int Channels> void Polar(TBitmap& picture, TColor color, uint8_t extra, int threads)
{
    const TBitmap copy = picture;
    const TGrid grid{copy, true};
    const TCircle circle(picture);
    const int width = picture.Width(), height = picture.Height();
    if (extra == FillColor)
        picture.FillColor(color);
    RunBands(height, threads, [&](int first, int last) {
        std::vector<double> X(width), Y(width);
        for (int y = first; y < last; ++y) {
            PolarRow(circle, width, height, y, X.data(), Y.data());
            for (int x = 0; extra == RepeatEdge && x < width; ++x) {
                X[x] = X[x] < 0 ? 0 : X[x] >= width ? width - 1 : X[x];
                Y[x] = Y[x] < 0 ? 0 : Y[x] >= height ? height - 1 : Y[x];
            }
            SampleRow<Bilinear, Channels>(grid, X.data(), Y.data(), picture.Row(y));
        }
    });
}

// ---- On a layer: the circle is drawn in a square and squeezed back into the rectangle

struct TPlanes
{
    TBitmap colors, alpha;
};

// Changes a square picture of each plane in place.
using TSquareWarp = std::function<bool(TBitmap& colors, TBitmap& alpha)>;

bool InSquare(const TBitmap& colors, const TBitmap& alpha, TSize size, const TWork& work,
              const TSquareWarp& warp, TPlanes& result)
{
    const int side = std::max(size.width, size.height);
    TPlanes square;
    return qzZoomBmpBest(colors, square.colors, side, side, work) &&
           qzZoomBmpBest8(alpha, square.alpha, side, side, work) && warp(square.colors, square.alpha) &&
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
        return (sharp ? jiyaBest : jiya)(colors, colors, value, threads) &&
               (sharp ? jiyaBest8bit : jiya8bit)(alpha, alpha, value, threads);
    };
}

TSquareWarp PolarWarp(TColor color, uint8_t extra, bool transparent, int threads)
{
    return [=](TBitmap& colors, TBitmap& alpha) {
        Polar<3>(colors, color, extra, threads);
        Polar<1>(alpha, transparent ? clBlack : clWhite, transparent ? FillColor : extra, threads);
        return true;
    };
}
}

bool jiyaorg(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads)
{
    return Pinch<Nearest, 3>(srcbmp, dstbmp, value, threads);
}

bool jiyaorg8bit(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads)
{
    return Pinch<Nearest, 1>(srcbmp, dstbmp, value, threads);
}

bool jiya(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads)
{
    return Pinch<Bilinear, 3>(srcbmp, dstbmp, value, threads);
}

bool jiya8bit(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads)
{
    return Pinch<Bilinear, 1>(srcbmp, dstbmp, value, threads);
}

bool jiyaBest(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads)
{
    return Pinch<Bicubic, 3>(srcbmp, dstbmp, value, threads);
}

bool jiyaBest8bit(const TBitmap& srcbmp, TBitmap& dstbmp, int value, int threads)
{
    return Pinch<Bicubic, 1>(srcbmp, dstbmp, value, threads);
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
    return OnSelection(img, index, PinchWarp(Value, bestjl, img.Threads()));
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
