/*
 * Squeezes a picture into a trapezoid: one side becomes HighLn long and the opposite one keeps its
 * length. Warp prepares the target, builds a TLines table of the shape, then visits the target
 * pixels, works out which place in the source each one shows and blends the four pixels around it.
 * Pixels outside the shape stay as PrepareTarget left them. The public functions only choose
 * depth, side and background.
 */
#include "raster/trapezoid.h"

#include "platform/numbers.h"
#include "platform/threads.h"
#include "raster/target.h"

#include <vector>

namespace
{
// The side that ends up HighLn long.
enum TSide
{
    Right,
    Bottom,
    Left,
    Top
};

// Lines run across the narrowing: columns for the right and left side, rows for the other two.
struct TLines
{
    int length, count;                 // of a line, and how many there are
    std::vector<double> extent, start; // of each line
    std::vector<double> reach;         // how far the place across the lines is covered

    TLines(TSide side, int length, int count, int shortside) : length(length), count(count)
    {
        const double L = shortside, full = length;
        const bool shrinking = side == Right || side == Bottom;
        for (int j = 0; j < count; ++j) {
            // Lines go in even steps between the two lengths. For full 100, L 40 and 4 lines a
            // shrinking shape gets 100, 70, 55, 40 and a growing one 40, 70, 85, 100; the branches
            // below set the ends, since the formula alone would start at 85 and 55.
            double size = L + (shrinking ? count - j - 1 : j + 1) / double(count) * (full - L);
            if (count == 1)
                size = side == Right ? full : L;
            else if (j == 0)
                size = shrinking ? full : L;
            else if (j == count - 1)
                size = shrinking ? L : full;
            extent.push_back(size);
            start.push_back((full - size) / 2);
        }
        // Near both ends a place is covered only part of the way. With length 100 and shortside 40
        // the corner is 30: place 0 reaches 1/30 of count, places 29 to 70 reach all of it, place
        // 99 again 1/30. A corner of 0 is never divided by.
        const int corner = (length - shortside) / 2;
        for (int i = 0; i < length; ++i) {
            const double share = i < corner               ? (i + 1) / double(corner)
                                 : i > corner + shortside ? (length - i) / double(corner)
                                                          : 1;
            reach.push_back(share * count);
        }
    }
};

double Divided(double value, double divisor)
{
    // The extent can be 0 at the narrow end when HighLn is 0.
    return divisor == 0 ? 0 : value / divisor;
}

template <class F> uint8_t Mixed(double fx, double fy, F value)
{
    return Clamp255(Round((1 - fx) * (1 - fy) * value(0, 0) + (1 - fx) * fy * value(0, 1) +
                          fx * (1 - fy) * value(1, 0) + fx * fy * value(1, 1)));
}

void Sample(const TBitmap& Src, double sx, double sy, uint8_t* target, int channels)
{
    const int W = Src.Width(), H = Src.Height();
    int x0 = Trunc(sx), y0 = Trunc(sy);
    // Taken before the clamp. A place on the far edge can give sx equal to W, which the clamp
    // brings back to W - 1; there both columns are the same and the fraction has no effect.
    const double fx = sx - x0, fy = sy - y0;
    x0 = Clamp(x0, 0, W - 1);
    y0 = Clamp(y0, 0, H - 1);
    const uint8_t* const rows[] = {Src.Row(y0), Src.Row(std::min(y0 + 1, H - 1))};
    const int columns[] = {x0 * channels, std::min(x0 + 1, W - 1) * channels};
    for (int c = 0; c < channels; ++c)
        target[c] = Mixed(fx, fy, [&](int x, int y) { return rows[y][columns[x] + c]; });
}

void Warp(const TBitmap& Src, TBitmap& Dst, int bits, TSide side, int HighLn, const TColor* background,
          int threads)
{
    const int W = Src.Width(), H = Src.Height(), channels = bits / 8;
    PrepareTarget(Dst, W, H, bits, background);
    // Dst is already sized and filled here, so with a background such a source gives a plain area.
    if (Src.Empty() || Src.Bits() != bits)
        return;
    const bool columns = side == Right || side == Left, fromstart = side == Right || side == Bottom;
    const TLines lines(side, columns ? H : W, columns ? W : H, HighLn);
    RunBands(H, threads, [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            for (int x = 0; x < W; ++x) {
                const int line = columns ? x : y, place = columns ? y : x;
                const double reach = lines.reach[place], start = lines.start[line],
                             extent = lines.extent[line];
                const double from = fromstart ? 0 : lines.count - reach;
                if (place < start || place > start + extent || (fromstart ? line > reach : line < from))
                    continue;
                // Stretches back to source coordinates: with length 100, start 15 and extent 70,
                // place 50 gives 35 / 0.7 = 50, so the middle stays in the middle.
                const double across = Divided(line - from, reach / lines.count);
                const double along = Divided(place - start, extent / lines.length);
                Sample(Src, columns ? across : along, columns ? along : across, Dst.Row(y) + x * channels,
                       channels);
            }
        }
    });
}
}

void TiXingWarp8Right(const TBitmap& Src, TBitmap& Dst, TColor Background, int HighLn, int threads)
{
    Warp(Src, Dst, 8, Right, HighLn, &Background, threads);
}

void TiXingWarp8Bottom(const TBitmap& Src, TBitmap& Dst, TColor Background, int HighLn, int threads)
{
    Warp(Src, Dst, 8, Bottom, HighLn, &Background, threads);
}

void TiXingWarp8Left(const TBitmap& Src, TBitmap& Dst, TColor Background, int HighLn, int threads)
{
    Warp(Src, Dst, 8, Left, HighLn, &Background, threads);
}

void TiXingWarp8Top(const TBitmap& Src, TBitmap& Dst, TColor Background, int HighLn, int threads)
{
    Warp(Src, Dst, 8, Top, HighLn, &Background, threads);
}

void TiXingWarp24Right(const TBitmap& Src, TBitmap& Dst, TColor BkColor, int HighLn, bool Cls, int threads)
{
    Warp(Src, Dst, 24, Right, HighLn, Cls ? &BkColor : nullptr, threads);
}

void TiXingWarp24Bottom(const TBitmap& Src, TBitmap& Dst, TColor BkColor, int HighLn, bool Cls, int threads)
{
    Warp(Src, Dst, 24, Bottom, HighLn, Cls ? &BkColor : nullptr, threads);
}

void TiXingWarp24Left(const TBitmap& Src, TBitmap& Dst, TColor BkColor, int HighLn, bool Cls, int threads)
{
    Warp(Src, Dst, 24, Left, HighLn, Cls ? &BkColor : nullptr, threads);
}

void TiXingWarp24Top(const TBitmap& Src, TBitmap& Dst, TColor BkColor, int HighLn, bool Cls, int threads)
{
    Warp(Src, Dst, 24, Top, HighLn, Cls ? &BkColor : nullptr, threads);
}
