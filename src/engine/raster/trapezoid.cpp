/*
 * Squeezes a picture into a trapezoid with one short side, centred, of HighLn pixels. Warp
 * prepares the target and wraps both bitmaps for WarpTrapezoid, which computes the shape once in
 * TLines and picks the PlaceRow variant for the side. Remap then asks that variant, row by row,
 * for the source position of each target pixel. The picture is compressed in both directions, so
 * the slanted edges do not cut it off.
 */
#include "raster/trapezoid.h"

#include "platform/numbers.h"
#include "raster/target.h"

#include <vector>

namespace
{
// The lines that get shorter towards the short side: columns when that is the right or left side, else rows.
struct TLines
{
    int length, count;                 // of a line, and how many there are
    std::vector<double> extent, start; // of each line
    std::vector<double> reach;         // for each place along the lines: how many of them cover it

    TLines(TTrapezoidSide side, int length, int count, int shortside) : length(length), count(count)
    {
        const double L = shortside, full = length;
        const bool shrinking = side == ShortRight || side == ShortBottom;
        // With length 100, shortside 50 and five lines, shrinking gives 100, 80, 70, 60 and 50.
        // The first line is set apart, because the formula alone would give it 90.
        for (int j = 0; j < count; ++j) {
            double size = L + (shrinking ? count - j - 1 : j + 1) / double(count) * (full - L);
            if (count == 1)
                size = side == ShortRight ? full : L;
            else if (j == 0)
                size = shrinking ? full : L;
            else if (j == count - 1)
                size = shrinking ? L : full;
            extent.push_back(size);
            start.push_back((full - size) / 2);
        }
        // The width of one slanted corner. In the same example it is 25, so place 9 is covered by
        // 10 / 25 of the five lines, that is 2. With equal sides corner is 0 and the last case
        // applies, so nothing is divided by it.
        const int corner = (length - shortside) / 2;
        for (int i = 0; i < length; ++i) {
            const double share = i < corner               ? (i + 1) / double(corner)
                                 : i > corner + shortside ? (length - i) / double(corner)
                                                          : 1;
            reach.push_back(share * count);
        }
    }
};

// The source positions of a row of pixels. Columns: the lines are columns. FromStart: the first is longest.
template <bool Columns, bool FromStart>
KV_FAST void PlaceRow(const TLines& lines, int y, int first, int last, double* __restrict X,
                      double* __restrict Y)
{
    // Along a row of pixels either the line changes and the place is fixed, or the reverse. The
    // pointers start at first for what changes and at y for what is fixed, which is why the loop
    // reads index i or 0.
    const double *const extents = lines.extent.data() + (Columns ? first : y),
                        *const starts = lines.start.data() + (Columns ? first : y),
                        *const reaches = lines.reach.data() + (Columns ? y : first);
    const double count = lines.count, length = lines.length;
    for (int i = 0; i < last - first; ++i) {
        const double line = Columns ? first + i : y, place = Columns ? y : first + i;
        const double extent = extents[Columns ? i : 0], start = starts[Columns ? i : 0];
        const double reach = reaches[Columns ? 0 : i], from = FromStart ? 0 : count - reach;
        // Single & evaluates all the comparisons without branching, which suits a loop over
        // pixels.
        const bool inside =
            (place >= start) & (place <= start + extent) & (FromStart ? line <= reach : line >= from);
        const double steps = reach / count, step = extent / length;
        const double across = steps == 0 ? 0 : (line - from) / steps,
                     along = step == 0 ? 0 : (place - start) / step;
        X[i] = inside ? (Columns ? across : along) : NoPlace;
        Y[i] = inside ? (Columns ? along : across) : NoPlace;
    }
}

void Warp(const TBitmap& Src, TBitmap& Dst, int bits, TTrapezoidSide side, int HighLn,
          const TColor* background, int threads)
{
    // Src and Dst must be different bitmaps, since with a background Dst is filled before Src is
    // read. Without one, Dst keeps its picture. This also happens when the depth of Src does not
    // fit and nothing is warped.
    PrepareTarget(Dst, Src.Width(), Src.Height(), bits, background, threads);
    if (Src.Empty() || Src.Bits() != bits)
        return;
    if (bits == 24)
        WarpTrapezoid(TGrid(&Src, nullptr, false, threads), {&Dst, nullptr}, side, HighLn, threads);
    else
        WarpTrapezoid(TGrid(nullptr, &Src, false, threads), {nullptr, &Dst}, side, HighLn, threads);
}
}

void WarpTrapezoid(const TGrid& source, const TTarget& target, TTrapezoidSide side, int HighLn, int threads)
{
    const bool columns = side == ShortRight || side == ShortLeft;
    const int W = source.width, H = source.height;
    // With the short side left or right the lines are columns, so their length is the height and
    // their count the width.
    const TLines lines(side, columns ? H : W, columns ? W : H, HighLn);
    // The side is decided once here, so the loop over the pixels needs no test for it.
    const auto row = side == ShortRight    ? PlaceRow<true, true>
                     : side == ShortBottom ? PlaceRow<false, true>
                     : side == ShortLeft   ? PlaceRow<true, false>
                                           : PlaceRow<false, false>;
    Remap<Bilinear>(source, target, threads, [&](int y, int first, int last, double* X, double* Y) {
        row(lines, y, first, last, X, Y);
    });
}

void TiXingWarp8Right(const TBitmap& Src, TBitmap& Dst, TColor Background, int HighLn, int threads)
{
    Warp(Src, Dst, 8, ShortRight, HighLn, &Background, threads);
}

void TiXingWarp8Bottom(const TBitmap& Src, TBitmap& Dst, TColor Background, int HighLn, int threads)
{
    Warp(Src, Dst, 8, ShortBottom, HighLn, &Background, threads);
}

void TiXingWarp8Left(const TBitmap& Src, TBitmap& Dst, TColor Background, int HighLn, int threads)
{
    Warp(Src, Dst, 8, ShortLeft, HighLn, &Background, threads);
}

void TiXingWarp8Top(const TBitmap& Src, TBitmap& Dst, TColor Background, int HighLn, int threads)
{
    Warp(Src, Dst, 8, ShortTop, HighLn, &Background, threads);
}

// Unlike the 8-bit forms, the 24-bit ones fill with BkColor only if Cls is set; otherwise the
// target's own picture stays as the base.
void TiXingWarp24Right(const TBitmap& Src, TBitmap& Dst, TColor BkColor, int HighLn, bool Cls, int threads)
{
    Warp(Src, Dst, 24, ShortRight, HighLn, Cls ? &BkColor : nullptr, threads);
}

void TiXingWarp24Bottom(const TBitmap& Src, TBitmap& Dst, TColor BkColor, int HighLn, bool Cls, int threads)
{
    Warp(Src, Dst, 24, ShortBottom, HighLn, Cls ? &BkColor : nullptr, threads);
}

void TiXingWarp24Left(const TBitmap& Src, TBitmap& Dst, TColor BkColor, int HighLn, bool Cls, int threads)
{
    Warp(Src, Dst, 24, ShortLeft, HighLn, Cls ? &BkColor : nullptr, threads);
}

void TiXingWarp24Top(const TBitmap& Src, TBitmap& Dst, TColor BkColor, int HighLn, bool Cls, int threads)
{
    Warp(Src, Dst, 24, ShortTop, HighLn, Cls ? &BkColor : nullptr, threads);
}
