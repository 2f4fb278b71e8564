/*
 * Samples a picture at fractional positions, a row of target pixels at a time. TGrid first copies
 * the source into 32-bit pixels with a border, so that the neighbours of edge pixels can be read
 * without tests. MixRow then works in three steps that need this order: Weigh finds the first
 * neighbour and the weights, Fetch gathers the neighbours, Blend mixes them. Results go to the
 * colours, the alpha or both.
 */
#include "raster/remap.h"

#include "platform/numbers.h"

#include <cstring>

// One of colours and alpha may be null, but not both, as the size comes from either. The border
// has one pixel before and two after the picture: the widest mix reads from left - 1 to left + 2,
// so up to width + 1 for the last pixel.
TGrid::TGrid(const TBitmap* colors, const TBitmap* alpha, bool upsidedown, int threads)
    : width((colors ? colors : alpha)->Width()), height((colors ? colors : alpha)->Height()),
      pixels(TBitmap::Raw(width + 3, height + 3, 32))
{
    RunStrips(height + 3, TileHeight, threads, [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            // Rows of the border repeat the nearest row of the picture; turning upside down comes
            // after the clamping.
            const int at = Clamp(y - 1, 0, height - 1), from = upsidedown ? height - 1 - at : at;
            const uint8_t* const bytes = colors ? colors->Row(from) : nullptr;
            const uint8_t* const opaque = alpha ? alpha->Row(from) : nullptr;
            uint8_t* const row = pixels.Row(y) + 4;
            for (int x = 0; bytes && x < width; ++x) {
                row[4 * x] = bytes[3 * x];
                row[4 * x + 1] = bytes[3 * x + 1];
                row[4 * x + 2] = bytes[3 * x + 2];
                row[4 * x + 3] = opaque ? opaque[x] : 0;
            }
            for (int x = 0; !bytes && x < width; ++x) {
                // Alpha alone still goes to the top byte, where MixRow takes it from; the colours
                // stay 0.
                const uint32_t pixel = uint32_t(opaque[x]) << 24;
                std::memcpy(row + 4 * x, &pixel, 4);
            }
            std::memcpy(row - 4, row, 4);
            std::memcpy(row + 4 * width, row + 4 * (width - 1), 4);
            std::memcpy(row + 4 * (width + 1), row + 4 * (width - 1), 4);
        }
    });
}

void TGrid::SetBelow(TPixel32 pixel)
{
    // Row 0 of the bitmap is the border above, so these are the two rows right below the picture.
    for (int y = height + 1; y < height + 3; ++y)
        std::fill_n(pixels.Pixels32(y), pixels.Width(), pixel);
}

namespace
{
// All in arrays of their own, so that the compiler handles many pixels at once. Neighbours in a row are held
// in pairs.
template <TMixing Mixing> struct TMix
{
    static constexpr int Pairs = Mixing / 2;
    // At most TileWidth, the length of the arrays.
    int count;
    int64_t at[TileWidth]; // the first neighbour
    uint32_t pairs[Mixing * Pairs][2 * TileWidth];
    double across[4][TileWidth], down[4][TileWidth];
    uint32_t result[TileWidth];

    // Asks for all the memory first: neighbours in the target may lie far apart in the source.
    void Fetch(const TGrid& grid)
    {
        const std::ptrdiff_t stride = grid.pixels.Stride();
        // The wider mix starts a row and a pixel earlier. So at can mean the pixel at left and top
        // for both.
        const uint8_t* const origin = Mixing == Bilinear ? grid.At(0, 0) : grid.At(-1, -1);
        for (int i = 0; i < count; ++i)
            for (int row = 0; row < Mixing; ++row)
                __builtin_prefetch(origin + at[i] + row * stride);
        // Each copy takes two pixels of 4 bytes. With two pairs a row, k = 5 is the second pair of
        // the third row.
        for (int i = 0; i < count; ++i)
            for (int k = 0; k < Mixing * Pairs; ++k)
                std::memcpy(&pairs[k][2 * i], origin + at[i] + k / Pairs * stride + k % Pairs * 8, 8);
    }
};

KV_FAST void Weigh(TMix<Bilinear>& mix, const TGrid& grid, const double* __restrict X,
                   const double* __restrict Y)
{
    const int stride = int(grid.pixels.Stride());
    for (int i = 0; i < mix.count; ++i) {
        // The cast cuts towards zero, so positions must not be negative for the fraction to lie
        // between 0 and 1.
        const int left = int(X[i]), top = int(Y[i]);
        mix.at[i] = int64_t(top) * stride + 4 * int64_t(left);
        const double fx = X[i] - left, fy = Y[i] - top;
        // Here across holds the finished products, and down isn't used. Fractions of 0.25 and 0.5
        // give 0.375 twice for the left pixels and 0.125 twice for the right ones.
        mix.across[0][i] = (1 - fx) * (1 - fy);
        mix.across[1][i] = (1 - fx) * fy;
        mix.across[2][i] = fx * (1 - fy);
        mix.across[3][i] = fx * fy;
    }
}

KV_FAST void Weigh(TMix<Bicubic>& mix, const TGrid& grid, const double* __restrict X,
                   const double* __restrict Y)
{
    const int stride = int(grid.pixels.Stride());
    const auto weights = [](double t, int i, double(&to)[4][TileWidth]) {
        // The four weights add up to 1. At t = 0 only the second counts; at 0.5 they are -0.125,
        // 0.625, 0.625 and -0.125.
        to[0][i] = -t * (1 - t) * (1 - t);
        to[1][i] = 1 - 2 * t * t + t * t * t;
        to[2][i] = t * (1 + t - t * t);
        to[3][i] = -t * t * (1 - t);
    };
    for (int i = 0; i < mix.count; ++i) {
        const int left = int(X[i]), top = int(Y[i]);
        mix.at[i] = int64_t(top) * stride + 4 * int64_t(left);
        weights(X[i] - left, i, mix.across);
        weights(Y[i] - top, i, mix.down);
    }
}

KV_FAST void Blend(TMix<Bilinear>& mix)
{
    for (int i = 0; i < mix.count; ++i) {
        const uint32_t *const upper = &mix.pairs[0][2 * i], *const lower = &mix.pairs[1][2 * i];
        const double a = mix.across[0][i], b = mix.across[1][i], c = mix.across[2][i], d = mix.across[3][i];
        const auto channel = [=](int shift) {
            // Needs no clamping: weights from 0 to 1 with the sum 1 can't leave the range of a
            // byte.
            return int(std::nearbyint(a * int(upper[0] >> shift & 255) + b * int(lower[0] >> shift & 255) +
                                      c * int(upper[1] >> shift & 255) + d * int(lower[1] >> shift & 255)))
                   << shift;
        };
        mix.result[i] = channel(0) | channel(8) | channel(16) | channel(24);
    }
}

KV_FAST void Blend(TMix<Bicubic>& mix)
{
    for (int i = 0; i < mix.count; ++i) {
        const auto channel = [&](int shift) {
            double sum = 0;
            for (int j = 0; j < 4; ++j) {
                const uint32_t *const left = &mix.pairs[2 * j][2 * i], *const right =
                                                                           &mix.pairs[2 * j + 1][2 * i];
                sum += mix.down[j][i] * (mix.across[0][i] * int(left[0] >> shift & 255) +
                                         mix.across[1][i] * int(left[1] >> shift & 255) +
                                         mix.across[2][i] * int(right[0] >> shift & 255) +
                                         mix.across[3][i] * int(right[1] >> shift & 255));
            }
            // Negative weights can overshoot: 0, 255, 255, 0 at t = 0.5 gives 318.75. Without the
            // bounds this would spill into the neighbouring channel.
            sum = std::nearbyint(sum);
            return int(sum < 0 ? 0 : sum > 255 ? 255 : sum) << shift;
        };
        mix.result[i] = channel(0) | channel(8) | channel(16) | channel(24);
    }
}
}

template <TMixing Mixing>
void MixRow(const TGrid& grid, const double* X, const double* Y, int count, const TTarget& target, int x,
            int y)
{
    TMix<Mixing> mix;
    mix.count = count;
    // Pixels without a place are weighed and fetched as well and only skipped when stored, so
    // their positions must also lead into the grid.
    Weigh(mix, grid, X, Y);
    mix.Fetch(grid);
    Blend(mix);
    TPixel* const colors = target.colors ? target.colors->Pixels(y) + x : nullptr;
    uint8_t* const alpha = target.alpha ? target.alpha->Row(y) + x : nullptr;
    // A pixel without a place keeps what the target had.
    for (int i = 0; colors && i < count; ++i)
        if (X[i] > NoPlace)
            colors[i] = {uint8_t(mix.result[i]), uint8_t(mix.result[i] >> 8), uint8_t(mix.result[i] >> 16)};
    for (int i = 0; alpha && i < count; ++i)
        if (X[i] > NoPlace)
            alpha[i] = mix.result[i] >> 24;
}
// The body of the template is in this source file, so other files can link to these two only.
template void MixRow<Bilinear>(const TGrid&, const double*, const double*, int, const TTarget&, int, int);
template void MixRow<Bicubic>(const TGrid&, const double*, const double*, int, const TTarget&, int, int);
