#include "raster/remap.h"

#include "platform/numbers.h"
#include "raster/planes.h"

#include <cstring>
#include <vector>

TGrid::TGrid(const TBitmap* colors, const TBitmap* alpha, bool upsidedown, int threads)
    : width((colors ? colors : alpha)->Width()), height((colors ? colors : alpha)->Height()),
      pixels(TBitmap::Raw(width + 3, height + 3, 32))
{
    const std::vector<TPixel> missing(width);
    RunStrips(height + 3, TileHeight, threads, [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            const int at = Clamp(y - 1, 0, height - 1), from = upsidedown ? height - 1 - at : at;
            TPixel32* const row = pixels.Pixels32(y) + 1;
            JoinRow(colors ? colors->Pixels(from) : missing.data(), alpha ? alpha->Row(from) : &missing[0].b,
                    row, width);
            row[-1] = row[0];
            row[width] = row[width + 1] = row[width - 1];
        }
    });
}

void TGrid::SetBelow(TPixel32 pixel)
{
    for (int y = height + 1; y < height + 3; ++y)
        std::fill_n(pixels.Pixels32(y), pixels.Width(), pixel);
}

namespace
{
// Fetches a row of a tile in advance: the hardware prefetcher misses the step to it.
[[gnu::always_inline]] inline void Prefetch(const TBitmap& plane, int x, int y, int count)
{
    const int bytes = plane.Bits() / 8;
    for (int i = 0; i < count * bytes; i += 64)
        __builtin_prefetch(plane.Row(y) + x * bytes + i);
}

// The neighbours of a run of pixels, row by row, in arrays of their own: the compiler then handles many
// pixels at once.
template <TMixing Mixing> using TNeighbours = uint32_t[Mixing][TileWidth][Mixing];

template <TMixing Mixing>
KV_FAST void Fetch(const TGrid& grid, const double* X, const double* Y, int count,
                   TNeighbours<Mixing>& __restrict around)
{
    const int stride = int(grid.pixels.Stride());
    const uint8_t* const origin = Mixing == Bilinear ? grid.At(0, 0) : grid.At(-1, -1);
    int64_t at[TileWidth];
    for (int i = 0; i < count; ++i)
        at[i] = int64_t(int(Y[i])) * stride + 4 * int64_t(int(X[i]));
    // The next row will need the source line below. Its pixels may lie far apart, so they are fetched now.
    for (int i = 0; i < count; ++i)
        __builtin_prefetch(origin + at[i] + (Mixing + 1) * stride);
    for (int i = 0; i < count; ++i)
        for (int row = 0; row < Mixing; ++row)
            std::memcpy(around[row][i], origin + at[i] + row * stride, 4 * Mixing);
}

// Interpolates one channel. at(column, row) gives the values of the neighbours.
template <TMixing Mixing, class Real, class F> Real Between(Real fx, Real fy, const F& at)
{
    if constexpr (Mixing == Bilinear) {
        return (1 - fx) * (1 - fy) * at(0, 0) + (1 - fx) * fy * at(0, 1) + fx * (1 - fy) * at(1, 0) +
               fx * fy * at(1, 1);
    } else {
        const auto cubic = [](Real t, Real a, Real b, Real c, Real d) {
            return -t * (1 - t) * (1 - t) * a + (1 - 2 * t * t + t * t * t) * b + t * (1 + t - t * t) * c +
                   -t * t * (1 - t) * d;
        };
        const auto row = [&](int y) { return cubic(fx, at(0, y), at(1, y), at(2, y), at(3, y)); };
        return cubic(fy, row(0), row(1), row(2), row(3));
    }
}

// Interpolates pixel i of a run. `doubt` tells that a channel is too close to a half for single precision.
template <TMixing Mixing, class Real>
uint32_t Mixed(const TNeighbours<Mixing>& around, int i, double x, double y, int& doubt)
{
    const Real fx = x - int(x), fy = y - int(y);
    uint32_t pixel = 0;
    doubt = 0;
#pragma GCC unroll 4
    for (int shift = 0; shift < 32; shift += 8) {
        const Real value = Between<Mixing>(
            fx, fy, [&](int column, int row) { return Real(int(around[row][i][column] >> shift & 255)); });
        const Real whole = std::nearbyint(value);
        doubt |= std::abs(value - whole) > Real(0.499);
        pixel |= uint32_t(std::min(std::max(int(whole), 0), 255)) << shift;
    }
    return pixel;
}

// Single precision is twice as fast and nearly always gives the same bytes. The few pixels in doubt are
// computed again in double precision.
template <TMixing Mixing>
[[gnu::flatten]] KV_FAST void Blend(const TNeighbours<Mixing>& around, const double* X, const double* Y,
                                    int count, uint32_t* __restrict result)
{
    int doubts[TileWidth];
    for (int i = 0; i < count; ++i) {
        const uint32_t mixed = Mixed<Mixing, float>(around, i, X[i], Y[i], doubts[i]);
        const uint32_t placed = -uint32_t(X[i] > NoPlace);
        result[i] = (mixed & placed) | (result[i] & ~placed);
        doubts[i] &= placed;
    }
    for (int i = 0; (i = std::find(doubts + i, doubts + count, 1) - doubts) < count; ++i)
        result[i] = Mixed<Mixing, double>(around, i, X[i], Y[i], doubts[i]);
}
}

template <TMixing Mixing>
void MixRow(const TGrid& grid, const double* X, const double* Y, int count, const TTarget& target, int x,
            int y)
{
    TPixel nocolors[TileWidth] = {};
    uint8_t noalpha[TileWidth] = {};
    TPixel* const colors = target.colors ? target.colors->Pixels(y) + x : nocolors;
    uint8_t* const alpha = target.alpha ? target.alpha->Row(y) + x : noalpha;
    alignas(64) TNeighbours<Mixing> around;
    alignas(64) uint32_t row[TileWidth];
    JoinRow(colors, alpha, reinterpret_cast<TPixel32*>(row), count);
    for (const TBitmap* plane : {target.colors, target.alpha})
        if (plane && y + 1 < plane->Height())
            Prefetch(*plane, x, y + 1, count);
    Fetch<Mixing>(grid, X, Y, count, around);
    Blend<Mixing>(around, X, Y, count, row);
    SplitRow(reinterpret_cast<TPixel32*>(row), colors, alpha, count);
}
template void MixRow<Bilinear>(const TGrid&, const double*, const double*, int, const TTarget&, int, int);
template void MixRow<Bicubic>(const TGrid&, const double*, const double*, int, const TTarget&, int, int);
