#pragma once
// Remapping: each target pixel is interpolated from the source at a position that the caller computes.

#include "platform/bitmap.h"
#include "platform/threads.h"

#include <algorithm>

// Pixels and alpha plane, of which one may be missing.
struct TTarget
{
    TBitmap* colors;
    TBitmap* alpha;
};

// Colours and alpha of the source in one 32-bit picture. Its edge pixels are repeated around it, so that
// every position has all its neighbours.
struct TGrid
{
    int width, height;
    TBitmap pixels;

    TGrid(const TBitmap* colors, const TBitmap* alpha, bool upsidedown, int threads);
    // Uses this pixel below the last row instead of the repeated edge.
    void SetBelow(TPixel32 pixel);

    const uint8_t* At(int x, int y) const { return pixels.Row(y + 1) + 4 * (x + 1); }
};

enum TMixing
{
    Bilinear = 2, // neighbours in each direction
    Bicubic = 4
};

constexpr int TileWidth = 256, TileHeight = 32;

// Both coordinates of a pixel that has no source and stays as it is.
constexpr double NoPlace = -0.5;

// Writes `count` pixels of a row, at most TileWidth, from x on.
template <TMixing Mixing>
void MixRow(const TGrid& grid, const double* X, const double* Y, int count, const TTarget& target, int x,
            int y);

// Rewrites the target in tiles, so that the source pixels of one stay in the cache. places(y, first, last, X,
// Y) writes the source positions of the pixels first .. last - 1 of a row. It may narrow first and last.
template <TMixing Mixing, class F>
void Remap(const TGrid& grid, const TTarget& target, int threads, F&& places)
{
    RunStrips(grid.height, TileHeight, threads, [&](int top, int bottom) {
        double X[TileWidth], Y[TileWidth];
        for (int left = 0; left < grid.width; left += TileWidth) {
            for (int y = top; y < bottom; ++y) {
                int first = left, last = std::min(left + TileWidth, grid.width);
                places(y, first, last, X, Y);
                if (first < last)
                    MixRow<Mixing>(grid, X, Y, last - first, target, first, y);
            }
        }
    });
}
