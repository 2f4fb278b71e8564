/*
 * Makes and reworks 8-bit masks, and also shears 24-bit pictures and shrinks 32-bit ones. The
 * shapes are built from lines with a soft start: TRuns places a line, DrawGoodLine draws its soft
 * edge, and a mirror or an inversion completes most figures. Later writes replace earlier ones, so
 * the order of the lines and of the finishing steps matters.
 */
#include "raster/masks.h"

#include "platform/canvas.h"
#include "platform/numbers.h"
#include "platform/threads.h"
#include "raster/target.h"

#include <cstring>
#include <new>

namespace
{
// Adds up Factor rows column by column first, then Factor neighbouring sums of the same channel. A
// column sum is at most 4 * 255 = 1020, which fits uint16_t. Other depths are left as they are.
template <int Channels, int Factor> void BoxReduce(TBitmap& Bitmap)
{
    if (Bitmap.Bits() != Channels * 8)
        return;
    TBitmap small = TBitmap::Raw(Bitmap.Width() / Factor, Bitmap.Height() / Factor, Bitmap.Bits());
    if (Bitmap.HasOwnPalette())
        small.SetPalette(Bitmap.Palette());
    const std::size_t count = std::size_t(small.Width()) * Factor * Channels;
    std::vector<uint16_t> sums(count);
    for (int y = 0; y < small.Height(); ++y) {
        std::fill(sums.begin(), sums.end(), 0);
        for (int i = 0; i < Factor; ++i) {
            const uint8_t* const row = Bitmap.Row(y * Factor + i);
            for (std::size_t x = 0; x < count; ++x)
                sums[x] += row[x];
        }
        uint8_t* to = small.Row(y);
        const uint16_t* from = sums.data();
        for (int x = 0; x < small.Width(); ++x, from += Factor * Channels) {
            for (int c = 0; c < Channels; ++c) {
                int sum = 0;
                for (int i = 0; i < Factor; ++i)
                    sum += from[i * Channels + c];
                *to++ = sum / (Factor * Factor);
            }
        }
    }
    Bitmap = std::move(small);
}

// How far a row or column of a sheared picture is moved: whole pixels and a part of one more.
struct TShift
{
    int whole;
    double part;
};

// The last term keeps the shift from going below zero, so `part` is at least 0 and below 1. For
// four lines a value of 2 gives 2, 1.5, 1 and 0.5, and a value of -2 gives 0, 0.5, 1 and 1.5.
std::vector<TShift> Shifts(int count, int value)
{
    std::vector<TShift> shifts(count);
    for (int i = 0; i < count; ++i) {
        const double shift = value * (double(count - i) / count) + (value < 0 ? -double(value) : 0);
        shifts[i] = {Trunc(shift), shift - Trunc(shift)};
    }
    return shifts;
}

// At the edges of a mask some of the four neighbours count as background. Returns a bit for each of these, in
// the order of the terms below; the first case that applies decides.
int BackgroundTerms(int sx, int sy, int W, int H)
{
    enum
    {
        T1 = 1,
        T2 = 2,
        T3 = 4,
        T4 = 8
    };
    if (sx == 0 && sy == 0)
        return T2 | T3 | T4;
    if (sx == W && sy == H)
        return T1 | T2;
    if (sx == 0)
        return T3 | T4;
    if (sy == 0)
        return T2 | T4;
    if (sx == W)
        return T1 | T2;
    if (sy == H)
        return T1 | T3;
    return 0;
}

// Pixels whose four neighbours all lie in the picture: the one at the same place, the one above it, and both
// to their left.
KV_FAST void ShearedRun(const uint8_t* __restrict here, const uint8_t* __restrict above, int step, double fx,
                        const double* __restrict parts, int count, uint8_t* __restrict result)
{
    // fx holds for the whole row, while fy changes with the column and so has an entry for each
    // byte. The weights add up to 1, so no clamp is needed.
    for (int i = 0; i < count; ++i) {
        const double fy = parts[i];
        result[i] = int(std::nearbyint((1 - fx) * (1 - fy) * here[i] + (1 - fx) * fy * above[i] +
                                       fx * (1 - fy) * here[i - step] + fx * fy * above[i - step]));
    }
}

// Walks the target and mixes four source pixels for each of its pixels, weighted by the fractions
// of the row's and the column's shift. Inner pixels go to ShearedRun, those at the border to
// edgepixel. A null background is allowed only for 24 bits.
bool Shear(const TBitmap& Source, TBitmap& Target, int bits, const TColor* background, int HValue, int VValue,
           int threads)
try {
    if (Source.Bits() != bits)
        return false;
    const int W = Source.Width(), H = Source.Height(), channels = bits / 8;
    const int W2 = W + std::abs(HValue), H2 = H + std::abs(VValue);
    PrepareTarget(Target, W2, H2, bits, background, threads);
    if (Source.Empty())
        return true;
    const int grey = bits == 8 ? (RedOf(*background) + GreenOf(*background) + BlueOf(*background)) / 3 : 0;
    const auto rows = Shifts(H2, HValue), columns = Shifts(W2, VValue);
    std::vector<double> parts; // of the columns, for each byte
    for (const TShift& column : columns)
        parts.insert(parts.end(), channels, column.part);

    const auto edgepixel = [&](int i, int k, int sy) {
        const auto [ox, fx] = rows[i];
        const double fy = columns[k].part;
        // sx can reach W and sy can reach H, one past the source, so the neighbours are clamped to
        // it. In a mask, `outside` marks the terms that become background grey instead.
        const int sx = k - ox, outside = bits == 8 ? BackgroundTerms(sx, sy, W, H) : 0;
        const uint8_t* const here = Source.Row(std::min(sy, H - 1));
        const uint8_t* const above = Source.Row(std::max(0, sy - 1));
        const int x = std::min(sx, W - 1) * channels, left = std::max(0, sx - 1) * channels;
        for (int c = 0; c < channels; ++c) {
            const auto term = [&](int number, uint8_t pixel) { return outside >> number & 1 ? grey : pixel; };
            Target.Row(i)[k * channels + c] = Clamp255(
                Round((1 - fx) * (1 - fy) * term(0, here[x + c]) + (1 - fx) * fy * term(1, above[x + c]) +
                      fx * (1 - fy) * term(2, here[left + c]) + fx * fy * term(3, above[left + c])));
        }
    };
    RunStrips(H2, 64, threads, [&](int first, int last) {
        for (int i = first; i < last; ++i) {
            const auto [ox, fx] = rows[i];
            // One column more than the source is wide, since fx spreads the last pixel onto the
            // next column. With W = 10 and ox = 2, k runs from 2 to 12.
            const int end = std::min(W2, W + ox + 1);
            // Columns that read the same source rows go together.
            for (int k = std::max(0, ox), next; k < end; k = next) {
                const int sy = i - columns[k].whole;
                for (next = k + 1; next < end && columns[next].whole == columns[k].whole;)
                    ++next;
                // Row H still counts, because fy carries the last source row into it.
                if (sy < 0 || sy > H)
                    continue;
                // In the first and last row of a mask every pixel needs background, so the whole
                // group takes the slow path. A picture repeats its border there, which the clamped
                // rows passed to ShearedRun provide.
                const bool softedge = bits == 8 && (sy == 0 || sy == H);
                // ShearedRun also reads the column to the left, so sx must lie from 1 to W - 1.
                // With ox = 2, W = 10 and one group of columns 2 to 12, it gets 3 to 11 and
                // edgepixel the other two.
                const int from = softedge ? next : Clamp(ox + 1, k, next), to = Clamp(ox + W, from, next);
                for (; k < from; ++k)
                    edgepixel(i, k, sy);
                const std::ptrdiff_t at = std::ptrdiff_t(from - ox) * channels;
                ShearedRun(Source.Row(std::min(sy, H - 1)) + at, Source.Row(std::max(0, sy - 1)) + at,
                           channels, fx, parts.data() + from * channels, (to - from) * channels,
                           Target.Row(i) + from * channels);
                for (k = to; k < next; ++k)
                    edgepixel(i, k, sy);
            }
        }
    });
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

void MakeMask(TBitmap& Bitmap)
{
    // A bitmap of another depth is replaced by a raw one of the same size and its picture is not
    // converted, so callers must fill the mask next.
    if (Bitmap.Bits() != 8)
        Bitmap = TBitmap::Raw(Bitmap.Width(), Bitmap.Height(), 8);
    Bitmap.SetGreyPalette();
}

double Part(double value)
{
    return value - Trunc(value);
}

// Draws shapes line by line: rows, or columns when turned.
struct TRuns
{
    TBitmap& mask;
    bool columns;

    int Count() const { return columns ? mask.Width() : mask.Height(); }
    int Extent() const { return columns ? mask.Height() : mask.Width(); }

    // Draws line k from p up to `end`, soft at its start. Go in order: it clears the start of the next line.
    void Draw(int k, double p, int start, int end)
    {
        // The soft far end at p + 10 is meant to be covered by the solid part, which the callers
        // start about 5 after p. As k is whole, DrawGoodLine writes a share of 0 into line k + 1,
        // and this forces the order.
        if (columns)
            DrawGoodLine(k, p, k, p + 10, mask);
        else
            DrawGoodLine(p, k, p + 10, k, mask);
        // A start beyond the end still fills the pixels between: 5 to 8 gives 5, 6 and 7, while 8
        // to 5 gives 6, 7 and 8.
        const int low = start <= end ? start : end + 1, high = start <= end ? end : start + 1;
        const int first = std::max(low, 0), last = std::min(high, Extent());
        if (!columns && first < last)
            std::memset(mask.Row(k) + first, 255, last - first);
        for (int i = first; columns && i < last; ++i)
            mask.Row(i)[k] = 255;
    }

    void Ellipse(int firstline)
    {
        const double r = Count() / 2.0, ratio = double(Extent()) / Count();
        for (int k = firstline; k < Count(); ++k) {
            const double chord = 2 * ratio * std::sqrt(r * r - (r - k) * (r - k));
            const double p = (Extent() - chord) / 2;
            Draw(k, p, Round(p + 5), Round(p + 5) + Round(chord / 2));
        }
    }
};

// How the lines of a trapezoid lie. Complement draws what is left of each line, to be inverted afterwards.
enum TPlacement
{
    Centred,
    EndAligned,
    Complement
};

void DrawTiXingRuns(TBitmap& Bitmap, int HighLn, bool columns, bool growing, TPlacement placement)
{
    TRuns runs{Bitmap, columns};
    const int N = runs.Count(), F = runs.Extent(), L = HighLn;
    for (int k = 0; k < N; ++k) {
        // The length changes evenly, with the first and last line set exactly below. With N = 4, F
        // = 100 and L = 20, growing gives 20, 60, 80 and 100, otherwise 100, 60, 40 and 20.
        double length = L + double(growing ? k + 1 : N - k - 1) * (F - L) / N;
        if (k == 0)
            length = growing ? L : F;
        else if (k == N - 1)
            length = growing ? F : L;
        // A centred line is soft only at its start and needs a mirror for the other end.
        // Complement starts where the shape ends, so after inversion the soft edge is the end of
        // the shape.
        const double p = placement == Centred      ? (F - length) / 2
                         : placement == EndAligned ? F - length
                                                   : length;
        runs.Draw(k, p, Round(p + 5), placement == Centred ? Round(p + length) : F);
    }
}

void Place(TBitmap& target, const TBitmap& mask, int X1, int Y1, int X2, int Y2)
{
    TCanvas(target).Draw(std::min(X1, X2), std::min(Y1, Y2), mask);
}
}

void BoxReduce8x2(TBitmap& Bitmap)
{
    BoxReduce<1, 2>(Bitmap);
}
void BoxReduce8x3(TBitmap& Bitmap)
{
    BoxReduce<1, 3>(Bitmap);
}
void BoxReduce8x4(TBitmap& Bitmap)
{
    BoxReduce<1, 4>(Bitmap);
}
void BoxReduce32x2(TBitmap& Bitmap)
{
    BoxReduce<4, 2>(Bitmap);
}
void BoxReduce32x3(TBitmap& Bitmap)
{
    BoxReduce<4, 3>(Bitmap);
}
void BoxReduce32x4(TBitmap& Bitmap)
{
    BoxReduce<4, 4>(Bitmap);
}

bool ShearBitmap8(const TBitmap& Source, TBitmap& Target, TColor BkColor, int HValue, int VValue, int threads)
{
    return Shear(Source, Target, 8, &BkColor, HValue, VValue, threads);
}

bool ShearBitmap24(const TBitmap& Source, TBitmap& Target, TColor BkColor, int HValue, int VValue, bool Clear,
                   int threads)
{
    return Shear(Source, Target, 24, Clear ? &BkColor : nullptr, HValue, VValue, threads);
}

// Steps along the longer axis and splits each step between two neighbouring pixels across it.
// Steep lines have x and y swapped first and plot swaps them back, so one loop serves both
// directions. Pixels outside the mask are skipped.
void DrawGoodLine(double X1, double Y1, double X2, double Y2, TBitmap& Mask)
{
    const bool steep = std::abs(X2 - X1) <= std::abs(Y2 - Y1);
    if (steep) {
        std::swap(X1, Y1);
        std::swap(X2, Y2);
    }
    if (X1 > X2) {
        std::swap(X1, X2);
        std::swap(Y1, Y2);
    }
    const auto plot = [&](int x, int y, double share) {
        if (steep)
            std::swap(x, y);
        if (Mask.Box().Contains(x, y))
            Mask.Row(y)[x] = Clamp255(Round(share * 255));
    };
    // The fraction of y divides the share: y = 3.25 with a gap of 1 gives 191 to pixel 3 and 64 to
    // pixel 4. A share of 0 is written too and erases what was there.
    const auto both = [&](int x, double y, double gap) {
        plot(x, Trunc(y), (1 - Part(y)) * gap);
        plot(x, Trunc(y) + 1, Part(y) * gap);
    };
    const double gradient = X2 == X1 ? 0 : (Y2 - Y1) / (X2 - X1);
    const int first = Trunc(X1 + 0.5), last = Trunc(X2 + 0.5);
    const double start = Y1 + gradient * (first - X1);
    both(first, start, 1 - Part(X1 + 0.5));
    both(last, Y2 + gradient * (last - X2), 1 - Part(X2 - 0.5));
    double y = start + gradient;
    for (int x = first + 1; x < last; ++x, y += gradient)
        both(x, y, 1);
}

bool DrawEllipseMask8(TBitmap& Bitmap)
{
    MakeMask(Bitmap);
    Bitmap.Fill(0);
    // The lines across the longer side come first. Those along it follow, without the first ones.
    const bool wide = Bitmap.Width() > Bitmap.Height();
    // Columns give a soft top edge and rows a soft left edge. Only the top left quarter has to be
    // complete, since the two mirror steps copy it to the others. For 60 by 120, the rows come
    // first, then the columns from 10 on.
    TRuns{Bitmap, wide}.Ellipse(0);
    TRuns{Bitmap, !wide}.Ellipse(std::min(Bitmap.Width(), Bitmap.Height()) / 6);
    MirrorLeftHalf8(Bitmap);
    return MirrorTopHalf8(Bitmap);
}

bool DrawLingXingMask8(TBitmap& Bitmap)
{
    MakeMask(Bitmap);
    Bitmap.Fill(0);
    const int W = Bitmap.Width(), H = Bitmap.Height();
    const double d = H / 2.0;
    for (int i = 0; i < H; ++i) {
        // The width grows evenly up to the middle and shrinks again. With W = 80 and H = 40, row 5
        // is 20 wide and p is 30; its hard end at 50 is replaced by the mirror step.
        const double width = i < d ? W * i / d : i > d ? W * (H - i) / d : W;
        const double p = (W - width) / 2;
        TRuns{Bitmap, false}.Draw(i, p, Round(p) + 5, Round(p + width));
    }
    return MirrorLeftHalf8(Bitmap);
}

// A table gives the direction, growth and placement of the lines and the finishing step. Inversion
// applies to the whole bitmap, so the Background colour is inverted too.
void DrawTiXingMask8(int HighLn, TColor Background, TBitmap& Bitmap, int Kind)
{
    enum TFinish
    {
        Nothing,
        MirrorLeft,
        MirrorTop,
        Invert
    };
    static constexpr struct
    {
        bool columns, growing;
        TPlacement placement;
        TFinish finish;
    } kinds[] = {
        {false, true, Centred, MirrorLeft},  {true, true, Centred, MirrorTop},
        {false, false, Centred, MirrorLeft}, {true, false, Centred, MirrorTop},
        {false, true, Complement, Invert},   {true, true, Complement, Invert},
        {true, true, EndAligned, Nothing},   {false, false, Complement, Invert},
        {false, false, EndAligned, Nothing}, {true, false, EndAligned, Nothing},
        {true, false, Complement, Invert},   {false, true, EndAligned, Nothing},
    };
    MakeMask(Bitmap);
    Bitmap.FillColor(Background);
    // Only the low byte counts: 256 draws kind 0, and -1 becomes 255, which like all values above
    // 11 leaves just the background.
    Kind &= 255;
    if (Kind >= int(std::size(kinds)))
        return;
    const auto& kind = kinds[Kind];
    DrawTiXingRuns(Bitmap, HighLn, kind.columns, kind.growing, kind.placement);
    if (kind.finish == MirrorLeft)
        MirrorLeftHalf8(Bitmap);
    else if (kind.finish == MirrorTop)
        MirrorTopHalf8(Bitmap);
    else if (kind.finish == Invert)
        InvertBmp8(Bitmap);
}

// Fills the bitmap and then puts a quarter of an ellipse into each corner, or draws just the
// ellipse when it reaches across both sides. RWidth and RHeight are its full width and height, not
// radii.
void CreateRoundRectBmp(int RWidth, int RHeight, TBitmap& OutBitmap)
{
    const int rw = HalfUp(RWidth / 2.0), rh = HalfUp(RHeight / 2.0);
    const int OW = OutBitmap.Width(), OH = OutBitmap.Height();
    if (2 * rw >= OW && 2 * rh >= OH) {
        DrawEllipseMask8(OutBitmap);
        return;
    }
    TBitmap corners = TBitmap::Raw(2 * rw, 2 * rh, 8);
    DrawEllipseMask8(corners);
    MakeMask(OutBitmap);
    OutBitmap.Fill(255);

    // The quarters of the ellipse stand one pixel further out. Where two of them do not fit side by side,
    // each is squeezed into its half.
    struct TEnds
    {
        int first, last;
    };
    // For a size of 100 and a radius of 10 the boxes are -1 to 9 and 91 to 101. Squeezed, a size
    // of 20 with a radius of 15 gives -1 to 9 and 10 to 20.
    const auto ends = [](int size, int radius, bool squeezed) {
        return squeezed ? std::pair(TEnds{-1, size / 2 - 1}, TEnds{size / 2, size})
                        : std::pair(TEnds{-1, radius - 1}, TEnds{size - radius + 1, size + 1});
    };
    const auto [left, right] = ends(OW, rw, 2 * rw >= OW);
    const auto [top, bottom] = ends(OH, rh, 2 * rh >= OH);
    for (const auto& [x, sx] : {std::pair(left, 0), std::pair(right, rw)})
        for (const auto& [y, sy] : {std::pair(top, 0), std::pair(bottom, rh)})
            StretchHalfTone(OutBitmap, {x.first, y.first, x.last, y.last}, corners,
                            {sx, sy, sx + rw, sy + rh});
}

void DrawGoodEllipseToBitmap(TBitmap& OutBitmap, int X1, int Y1, int X2, int Y2)
{
    TBitmap mask = TBitmap::Raw(std::abs(X2 - X1), std::abs(Y2 - Y1), 8);
    DrawEllipseMask8(mask);
    Place(OutBitmap, mask, X1, Y1, X2, Y2);
}

void DrawGoodRoundRectToBitmap(TBitmap& OutBitmap, int X1, int Y1, int X2, int Y2, int X3, int Y3)
{
    TBitmap mask = TBitmap::Raw(std::abs(X2 - X1), std::abs(Y2 - Y1), 8);
    CreateRoundRectBmp(X3, Y3, mask);
    Place(OutBitmap, mask, X1, Y1, X2, Y2);
}

void kvMakeGoodBmp2(TBitmap& SrcBmp, uint8_t CorV)
{
    if (SrcBmp.Bits() != 8)
        return;
    const TBitmap before = SrcBmp;
    for (int y = 1; y + 1 < before.Height(); ++y) {
        const uint8_t *above = before.Row(y - 1), *row = before.Row(y), *below = before.Row(y + 1);
        uint8_t *const up = SrcBmp.Row(y - 1), *const middle = SrcBmp.Row(y), *const down = SrcBmp.Row(y + 1);
        // Eight pixels at a time are skipped where nothing can change.
        const auto alike = [&](const uint8_t* bytes, uint8_t value) {
            uint64_t eight;
            std::memcpy(&eight, bytes, 8);
            return eight == value * 0x0101010101010101u;
        };
        const auto inside = [&](const uint8_t* bytes) {
            return alike(bytes - 1, CorV) && alike(bytes + 1, CorV);
        };
        for (int x = 1; x + 1 < before.Width(); ++x) {
            // Only pixels of the value CorV change their neighbours, so eight equal pixels of
            // another value can be skipped, as can eight with CorV all around. The reads reach x +
            // 8, hence the limit; x += 7 and the loop's own step make eight.
            if (x + 9 <= before.Width() &&
                (row[x] != CorV ? alike(row + x, row[x])
                                : inside(row + x) && inside(above + x) && inside(below + x))) {
                x += 7;
                continue;
            }
            if (row[x] != CorV)
                continue;
            const int L = row[x - 1], R = row[x + 1], U = above[x], D = below[x];
            const int UL = above[x - 1], UR = above[x + 1], DL = below[x - 1], DR = below[x + 1];
            // A neighbour softens when it and one of the two beside it lie outside the area.
            const auto soften = [&](uint8_t& target, int value, int side1, int side2, int sum) {
                // Half of the result is CorV and half the mean of three outer pixels: CorV 255
                // beside three zeros gives 765 / 6 = 127.
                if (value != CorV && (side1 != CorV || side2 != CorV))
                    target = (3 * CorV + sum) / 6;
            };
            soften(middle[x - 1], L, U, D, L + UL + DL);
            soften(middle[x + 1], R, U, D, R + UR + DR);
            soften(up[x], U, R, L, U + UR + UL);
            soften(down[x], D, R, L, D + DR + DL);
            soften(up[x - 1], UL, L, U, UL + L + U);
            soften(up[x + 1], UR, R, U, UR + R + U);
            soften(down[x - 1], DL, L, D, DL + L + D);
            soften(down[x + 1], DR, R, D, DR + D + R);
        }
    }
}

bool MirrorBmp8H(TBitmap& Bitmap)
{
    if (Bitmap.Bits() != 8)
        return false;
    for (int y = 0; y < Bitmap.Height(); ++y)
        std::reverse(Bitmap.Row(y), Bitmap.Row(y) + Bitmap.Width());
    return true;
}

bool MirrorBmp8V(TBitmap& Bitmap)
{
    if (Bitmap.Bits() != 8)
        return false;
    for (int y = 0; y < Bitmap.Height() / 2; ++y)
        std::swap_ranges(Bitmap.Row(y), Bitmap.Row(y) + Bitmap.Width(), Bitmap.Row(Bitmap.Height() - 1 - y));
    return true;
}

bool MirrorLeftHalf8(TBitmap& Bitmap)
{
    if (Bitmap.Bits() != 8)
        return false;
    for (int y = 0; y < Bitmap.Height(); ++y) {
        uint8_t* const row = Bitmap.Row(y);
        // With a width of 5, pixels 0 and 1 go to 4 and 3, and the middle column 2 is kept.
        std::reverse_copy(row, row + Bitmap.Width() / 2, row + (Bitmap.Width() + 1) / 2);
    }
    return true;
}

bool MirrorTopHalf8(TBitmap& Bitmap)
{
    // Unlike MirrorLeftHalf8, this sets another depth to 8 bits and does not refuse it.
    Bitmap.SetBits(8);
    for (int y = 0; y < Bitmap.Height() / 2; ++y)
        std::copy_n(Bitmap.Row(y), Bitmap.Width(), Bitmap.Row(Bitmap.Height() - 1 - y));
    return true;
}

bool InvertBmp8(TBitmap& Bitmap)
{
    if (Bitmap.Bits() != 8)
        return false;
    for (int y = 0; y < Bitmap.Height(); ++y)
        for (int x = 0; x < Bitmap.Width(); ++x)
            Bitmap.Row(y)[x] = 255 - Bitmap.Row(y)[x];
    return true;
}

bool CheckerParity4(int x, int y)
{
    // Division truncates towards zero, so x from -3 to 3 gives p = 0. At x = 5, y = 2 gives true
    // and y = 6 gives false.
    const int p = x / 4 % 2, q = y / 4 % 2;
    return p != q || p < 0;
}

bool CheckerParity16(int x, int y)
{
    const int p = x / 16 % 2, q = y / 16 % 2;
    return p != q || p < 0;
}
