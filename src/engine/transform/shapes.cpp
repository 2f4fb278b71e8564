/*
 * Squeezes a layer's picture into a rhombus, ellipse, triangle, trapezoid or parallelogram. Most
 * entry points turn their layout into one run per row or column, a start and a length, and Squeeze
 * resamples each source line into its run; others work out places for both directions at once or
 * shear the picture. Apart from the shear, all go through ToShape, which checks the bitmaps, draws
 * the edge mask, fills the background, clears the alpha plane, calls the warp and mixes the mask
 * in last. The warps read the source copies and write into the layer's own bitmaps, so the two
 * must be different bitmaps.
 */
#include "transform/shapes.h"

#include "platform/canvas.h"
#include "platform/numbers.h"
#include "platform/threads.h"
#include "raster/masks.h"
#include "raster/remap.h"
#include "raster/target.h"
#include "raster/trapezoid.h"

#include <cmath>
#include <cstdlib>
#include <type_traits>

namespace
{
// ---- What all shape warps do to their layer

struct TSources
{
    // Only references are kept, so the bitmaps must outlive the warp. The alpha source is read,
    // and has to be valid, only when `clear` is set.
    const TBitmap &colors, &alpha;
    bool fill, clear; // the colours outside the shape take `outside`, the alpha plane 0
    TColor outside;
};

// Draws the shape's mask and mixes it into the alpha plane at the end.
struct TEdge
{
    // An empty draw means that the alpha plane keeps the rim which the warp gave it; mix may then
    // stay null.
    std::function<void(TBitmap& mask)> draw;
    void (*mix)(uint8_t* __restrict alpha, const uint8_t* __restrict mask, int count) = nullptr;
};

// The mask is an upper limit: alpha 200 under mask 120 becomes 120, but alpha 50 stays 50. Share
// below multiplies instead, so a half transparent pixel on a soft rim loses more.
KV_FAST void Smaller(uint8_t* __restrict alpha, const uint8_t* __restrict mask, int count)
{
    for (int x = 0; x < count; ++x)
        alpha[x] = std::min(alpha[x], mask[x]);
}

KV_FAST void Share(uint8_t* __restrict alpha, const uint8_t* __restrict mask, int count)
{
    // Mask 255 keeps the alpha and 0 clears it; alpha 128 under mask 128 gives 64.25, stored as
    // 64.
    for (int x = 0; x < count; ++x)
        alpha[x] = int(std::nearbyint(alpha[x] * (mask[x] / 255.0)));
}

// The layer's bitmap may be larger than the source but not smaller, because the warps write an
// area of the source's size from the top left corner without checking the layer's bounds.
bool Holds(const TBitmap& plane, int bits, const TBitmap& source)
{
    return plane.Bits() == bits && plane.Width() >= source.Width() && plane.Height() >= source.Height();
}

bool CanWarp(const TqzImageVcl& img, int index, const TSources& from)
{
    if (index < 0 || index >= img.LayerCount || from.colors.Empty() || from.colors.Bits() != 24)
        return false;
    const TqzLayer& layer = img.Layers[index];
    const bool alpha = from.alpha.Bits() == 8 && from.alpha.SameSize(from.colors);
    return Holds(layer.Data, 24, from.colors) &&
           (!from.clear || (alpha && Holds(layer.mark8, 8, from.colors)));
}

// warp(target) writes what lies inside the shape; without `clear` there is no alpha plane.
template <class F>
bool ToShape(TqzImageVcl& img, int index, const TSources& from, const TEdge& edge, F&& warp)
{
    if (!CanWarp(img, index, from))
        return false;
    return Attempt([&] {
        TqzLayer& layer = img.Layers[index];
        TBitmap mask;
        // The mask is made before the layer is touched, so running out of memory here leaves the
        // picture intact. Without `clear` there is nothing to mix it into, and no edge is drawn
        // even if one was given.
        if (from.clear && edge.draw) {
            mask = TBitmap::Raw(from.colors.Width(), from.colors.Height(), 8);
            edge.draw(mask);
        }
        // Filling must come before the warp, which writes only inside the shape: whatever it skips
        // keeps this colour and alpha 0.
        if (from.fill)
            FillRows(layer.Data, from.outside, img.Threads());
        if (from.clear)
            FillRows(layer.mark8, clBlack, img.Threads());
        warp(TTarget{&layer.Data, from.clear ? &layer.mark8 : nullptr});
        // Without an edge the mask is empty and has no rows, so mix is not called. The strips
        // cover different rows and can run side by side.
        RunStrips(mask.Height(), TileHeight, img.Threads(), [&](int first, int last) {
            for (int y = first; y < last; ++y)
                edge.mix(layer.mark8.Row(y), mask.Row(y), mask.Width());
        });
        return true;
    });
}

// ---- Rows or columns, each squeezed into a run of its own

enum TSampling
{
    Linear,
    Nearest,
    Scaled, // nearest, rounded in another way
    Halved  // every second pixel
};

// A run lies in the target, counted in pixels along its row or column. The layouts give start and
// length; Squeeze fills in step once the full length is known.
struct TRun
{
    int start, length;
    double step = 0; // source pixels for each pixel of the run
};

// The length of line i of `lines`, each `full` long; side is the short side of a trapezoid.
using TLengthRule = int (*)(int i, int lines, int full, int side);

// Where the unused room goes. For rows AtStart means flush left and AtEnd flush right; for columns
// they mean top and bottom.
enum TPlacement
{
    AtStart,
    Centred,
    AtEnd
};

struct TLayout
{
    TLengthRule length;
    TPlacement place;
    TSampling sampling;
};

int Rhombus(int i, int lines, int full, int)
{
    const int h = lines / 2;
    return i == h ? full : Round(double(i < h ? i : lines - i) / h * full);
}

int Ellipse(int i, int lines, int full, int)
{
    const int64_t h = lines / 2;
    return i == h ? full : Round(std::sqrt(double(h * h - (h - i) * (h - i))) * 2 * (double(full) / lines));
}

// Triangles: the apex in the middle, at the end, at the start.
int Peak(int i, int lines, int full, int)
{
    // Unlike in Rhombus, the far half counts down to 0 on the last line, so of 100 lines number 49
    // gets 49 / 50 and number 51 gets 48 / 50 of the full length.
    const int h = lines / 2;
    return i == h ? full : Round(double(i < h ? i : lines - i - 1) / h * full);
}

int Falling(int i, int lines, int full, int)
{
    // The last line is pinned to 0, but the first is one step short of full: 198 of 200 pixels
    // with 100 lines. Rising is the reverse, starting at 0 and pinned to full at the end.
    return i == lines - 1 ? 0 : Round((lines - i - 1) * (double(full) / lines));
}

int Rising(int i, int lines, int full, int)
{
    return i == lines - 1 ? full : Round(i * (double(full) / lines));
}

// Trapezoids whose lines change evenly from the short to the long side.
int Growing(int i, int lines, int full, int side)
{
    return i == 0 ? side : i == lines - 1 ? full : Round(side + double(i) / (lines - 1) * (full - side));
}

int Shrinking(int i, int lines, int full, int side)
{
    return i == 0           ? full
           : i == lines - 1 ? side
                            : Round(side + double(lines - i - 1) / (lines - 1) * (full - side));
}

int ShrinkingLate(int i, int lines, int full, int side)
{
    return i == 0 || i == lines - 1 ? Shrinking(i, lines, full, side)
                                    : Round(side + double(lines - i) / (lines - 1) * (full - side));
}

// Trapezoids with full lines along the short side. The rules for columns end one line earlier.
int Plateau(int i, int lines, int full, int side)
{
    const int h = (lines - side) / 2;
    return i >= h && i <= h + side ? full : Round(double(i < h ? i : lines - i) / h * full);
}

int ColumnPlateau(int i, int lines, int full, int side)
{
    const int h = (lines - side) / 2;
    return i >= h && i <= h + side ? full : Round(double(i < h ? i : lines - i) / (h - 1) * full);
}

int FullFirst(int i, int lines, int full, int side)
{
    return i < side ? full : i == lines - 1 ? 0 : Round(double(lines - i) / (lines - side) * full);
}

int ColumnFullFirst(int i, int lines, int full, int side)
{
    // This differs from FullFirst only when side is lines - 1: the last line is then full instead
    // of 0. In other cases the line at side is full by the formula as well.
    return i == side ? full : FullFirst(i, lines, full, side);
}

int FullLast(int i, int lines, int full, int side)
{
    return i == 0 ? 0 : i >= lines - side ? full : Round(double(i) / (lines - side) * full);
}

int ColumnFullLast(int i, int lines, int full, int side)
{
    return i >= lines - side ? full : i == 0 ? 0 : Round(double(i) / (lines - side - 1) * full);
}

// Indexed by opn, so the order is part of the interface and the size is the limit that the caller
// checks. The lines are columns here: Peak with AtEnd stands on the bottom with its apex up.
constexpr TLayout Triangles[] = {
    {Peak, AtEnd, Nearest},      {Falling, AtEnd, Nearest}, {Rising, Centred, Nearest},
    {Falling, AtStart, Nearest}, {Peak, AtStart, Nearest},  {Rising, AtStart, Nearest},
    {Falling, Centred, Nearest}, {Rising, AtEnd, Nearest},
};

constexpr TLayout TrapezoidRows[] = {
    {Growing, Centred, Linear},   {Plateau, AtEnd, Nearest},     {Shrinking, Centred, Linear},
    {Plateau, AtStart, Nearest},  {Growing, AtStart, Linear},    {FullFirst, AtEnd, Nearest},
    {FullLast, AtEnd, Nearest},   {Shrinking, AtStart, Linear},  {Shrinking, AtEnd, Linear},
    {FullLast, AtStart, Nearest}, {FullFirst, AtStart, Nearest}, {Growing, AtEnd, Linear},
};

// Entry for entry these are the same trapezoids as in TrapezoidRows, seen along the columns. Both
// orders must also match the kinds in ShortSide and the opn given to DrawTiXingMask8, or picture
// and mask would show different shapes.
constexpr TLayout TrapezoidColumns[] = {
    {ColumnPlateau, AtEnd, Nearest}, {Growing, Centred, Linear},          {ColumnPlateau, AtStart, Nearest},
    {Shrinking, Centred, Linear},    {ColumnFullFirst, AtEnd, Nearest},   {Growing, AtStart, Linear},
    {Growing, AtEnd, Linear},        {ColumnFullFirst, AtStart, Nearest}, {ColumnFullLast, AtStart, Nearest},
    {ShrinkingLate, AtEnd, Linear},  {ShrinkingLate, AtStart, Linear},    {ColumnFullLast, AtEnd, Nearest},
};

std::vector<TRun> RunsOf(const TLayout& layout, int lines, int full, int side)
{
    std::vector<TRun> runs(lines);
    for (int i = 0; i < lines; ++i) {
        // The cap keeps spare from going negative, which would start a run before the line. Of 100
        // pixels a run of 40 starts at 0, 30 or 60, depending on its placement.
        const int length = std::min(layout.length(i, lines, full, side), full), spare = full - length;
        runs[i] = {layout.place == AtStart ? 0 : layout.place == Centred ? spare / 2 : spare, length};
    }
    return runs;
}

// Kinds 0 and 1 shift lines of half length, 2 and 3 cut two corners off; 1 and 3 mirror 0 and 2.
std::vector<TRun> ParallelogramRuns(int kind, int lines, int full)
{
    std::vector<TRun> runs(lines);
    const int h = lines / 2, half = full / 2;
    for (int i = 0; i < lines; ++i) {
        if (kind < 2) {
            const double shift = double(i) / (lines - 1) * half;
            runs[i] = {lines == 1 ? 0 : Round(kind == 0 ? shift : half - shift), half};
        } else {
            const int length = Peak(i, lines, full, 0);
            // Each half of the picture leans on the opposite side: kind 2 starts the upper lines
            // at the left and ends the lower ones at the right. The middle line is full and starts
            // at 0.
            runs[i] = {i != h && (i < h) == (kind == 3) ? full - length : 0, length};
        }
    }
    return runs;
}

// For place 3 and step 2.5 the source position is 7.5: Linear takes pixel 7 and leaves the rest to
// the blend, Nearest takes 8. Halved ignores step and takes 6.
template <TSampling Sampling> int SourceOf(int place, double step)
{
    return Sampling == Linear    ? int(place * step)
           : Sampling == Nearest ? int(place * step + 0.5)
           : Sampling == Scaled  ? Round(place * step)
                                 : 2 * place;
}

// Writes one target row in both directions. For columns it still walks along the row but looks up
// the run of each x and steps through the source by whole rows, so the work can be split into
// strips of rows either way.
template <TSampling Sampling, bool Columns, int Channels>
void SqueezeRow(const TBitmap& source, TBitmap& target, const std::vector<TRun>& runs, int y)
{
    const int last = (Columns ? source.Height() : source.Width()) - 1;
    const int from = Columns ? 0 : runs[y].start;
    const int to = Columns ? source.Width() : std::min(from + runs[y].length, source.Width());
    const std::ptrdiff_t step = Columns ? source.Stride() : Channels; // from one source pixel to the next
    const uint8_t* const origin = source.Row(Columns ? 0 : y);
    uint8_t* const line = target.Row(y);
    const TRun* const lines = runs.data();
    for (int x = from; x < to; ++x) {
        const TRun run = lines[Columns ? x : y];
        const int place = (Columns ? y : x) - run.start;
        // This column's run does not reach row y; the pixel keeps the fill or the former picture.
        if (Columns && (place < 0 || place >= run.length))
            continue;
        const int at = std::min(SourceOf<Sampling>(place, run.step), last);
        const uint8_t* const pixel = origin + at * step + (Columns ? x * Channels : 0);
        uint8_t* const result = line + x * Channels;
        if constexpr (Sampling == Linear) {
            // The fraction that SourceOf cut off weighs the next pixel: position 7.5 takes half of
            // pixel 7 and half of 8. The last pixel has no neighbour and is blended with itself,
            // so nothing beyond the source is read.
            const double part = place * run.step - at;
            const uint8_t* const next = at == last ? pixel : pixel + step;
            for (int i = 0; i < Channels; ++i)
                result[i] = Clamp255(Round((1 - part) * pixel[i] + part * next[i]));
        } else {
            for (int i = 0; i < Channels; ++i)
                result[i] = pixel[i];
        }
    }
}

template <bool Columns>
bool Squeeze(TqzImageVcl& img, int index, const TSources& from, TSampling sampling, std::vector<TRun> runs,
             const TEdge& edge)
{
    const double full = Columns ? from.colors.Height() : from.colors.Width();
    for (TRun& run : runs)
        run.step = run.length > 0 ? full / run.length : 0;
    const auto row = [=](auto channels) {
        constexpr int N = decltype(channels)::value;
        return sampling == Linear    ? SqueezeRow<Linear, Columns, N>
               : sampling == Nearest ? SqueezeRow<Nearest, Columns, N>
               : sampling == Scaled  ? SqueezeRow<Scaled, Columns, N>
                                     : SqueezeRow<Halved, Columns, N>;
    };
    // Colours and alpha use the same runs and sampling, so they stay aligned. The variant is
    // chosen once here, not for every pixel.
    const auto colors = row(std::integral_constant<int, 3>()), alpha = row(std::integral_constant<int, 1>());
    return ToShape(img, index, from, edge, [&](const TTarget& target) {
        RunStrips(from.colors.Height(), TileHeight, img.Threads(), [&](int first, int last) {
            for (int y = first; y < last; ++y) {
                colors(from.colors, *target.colors, runs, y);
                if (target.alpha)
                    alpha(from.alpha, *target.alpha, runs, y);
            }
        });
    });
}

bool SqueezeRows(TqzImageVcl& img, int index, const TSources& from, const TLayout& layout,
                 const TEdge& edge = {}, int side = 0)
{
    return Squeeze<false>(img, index, from, layout.sampling,
                          RunsOf(layout, from.colors.Height(), from.colors.Width(), side), edge);
}

bool SqueezeColumns(TqzImageVcl& img, int index, const TSources& from, const TLayout& layout,
                    const TEdge& edge = {}, int side = 0)
{
    return Squeeze<true>(img, index, from, layout.sampling,
                         RunsOf(layout, from.colors.Width(), from.colors.Height(), side), edge);
}

// For an unknown layout: fills and clears the layer without a shape.
bool OnlyClear(TqzImageVcl& img, int index, const TSources& from)
{
    // What happens to the alpha plane depends on `clear`: the trapezoids pass their flag on, so
    // the layer can become wholly transparent, while triangles and parallelograms pass false and
    // keep it.
    return ToShape(img, index, from, {}, [](const TTarget&) {});
}

// ---- Trapezoids

// The length of the trapezoid's short side, at most that of the picture's side which it shortens.
int ShortSide(const TBitmap& source, int opn, int length)
{
    // The listed kinds shorten the top or bottom side and are limited by the width, the others by
    // the height. The limit also keeps side within the number of lines for the plateau rules.
    const bool horizontal = opn == 0 || opn == 2 || opn == 4 || opn == 7 || opn == 8 || opn == 11;
    return Clamp(length, 1, horizontal ? source.Width() : source.Height());
}

TEdge TrapezoidEdge(int opn, int side)
{
    return {[=](TBitmap& mask) { DrawTiXingMask8(side, clBlack, mask, opn); }, Smaller};
}

// ---- Both directions at once

// The chords of a shape along `lines` lines; the middle one is full.
template <class F> std::vector<double> Chords(int lines, int full, F&& chord)
{
    std::vector<double> chords(lines);
    // Not rounded down: 4 lines take chords 0, 1, full, 1. With 5 lines no index equals 2.5, so
    // they take 0, 1, 2, 2, 1 and stay symmetric about the centre.
    const double half = lines / 2.0;
    for (int i = 0; i < lines; ++i)
        chords[i] = i == half ? full : chord(i < half ? i : lines - i);
    return chords;
}

// The pixels of a row that lie inside both its own chord and that of their column.
KV_FAST void PlaceRow(int width, int height, double chord, const double* heights, int y, int first, int last,
                      double* __restrict X, double* __restrict Y)
{
    // Places are stretched away from the centre line: with width 200 and chord 100, left is 50 and
    // stepx 2, so x = 75 reads from 50 and x = 100 stays at 100. A chord of 0 takes step 0,
    // because a pixel exactly on the centre can still count as inside and would otherwise get NaN.
    const double a = width / 2.0, b = height / 2.0, left = a - chord / 2,
                 stepx = chord == 0 ? 0 : width / chord;
    for (int i = 0; i < last - first; ++i) {
        const double x = first + i, column = heights[first + i], top = b - column / 2;
        const bool inside = (x >= left) & (x <= left + chord) & (y >= top) & (y <= top + column);
        const double stepy = column == 0 ? 0 : height / column;
        X[i] = inside ? (x - (width - chord) / 2) * stepx : NoPlace;
        Y[i] = inside ? (y - (height - column) / 2) * stepy : NoPlace;
    }
}

// Squeezes rows and columns at once. Places below the last source row mix with the background colour.
bool ToShapeBothWays(TqzImageVcl& img, int index, const TSources& from, const TEdge& edge,
                     const std::vector<double>& widths, const std::vector<double>& heights)
{
    return ToShape(img, index, from, edge, [&](const TTarget& target) {
        TGrid grid(&from.colors, from.clear ? &from.alpha : nullptr, false, img.Threads());
        // The colour below the picture has alpha 0, so the lower rim fades out in the alpha plane
        // too.
        grid.SetBelow({BlueOf(from.outside), GreenOf(from.outside), RedOf(from.outside), 0});
        Remap<Bilinear>(grid, target, img.Threads(), [&](int y, int first, int last, double* X, double* Y) {
            PlaceRow(grid.width, grid.height, widths[y], heights.data(), y, first, last, X, Y);
        });
    });
}
}

bool LayerToLingXingH(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcmark, bool Cls,
                      bool clsmark, TColor bkcor)
{
    return SqueezeRows(img, index, {srcbmp, srcmark, Cls, clsmark, bkcor}, {Rhombus, Centred, Linear},
                       {DrawLingXingMask8, Smaller});
}

bool LayerToLingXingV(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcmark, bool Cls,
                      bool clsmark, TColor bkcor)
{
    return SqueezeColumns(img, index, {srcbmp, srcmark, Cls, clsmark, bkcor}, {Rhombus, Centred, Nearest},
                          {DrawLingXingMask8, Smaller});
}

bool LayerToEllipseH(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcmark, bool Cls,
                     bool clsmark, TColor bkcor, bool resetedge)
{
    // Share rather than Smaller: the mask's soft rim is multiplied into the squeezed alpha. It
    // takes effect only together with clsmark.
    return SqueezeRows(img, index, {srcbmp, srcmark, Cls, clsmark, bkcor}, {Ellipse, Centred, Nearest},
                       resetedge ? TEdge{DrawEllipseMask8, Share} : TEdge{});
}

bool LayerToEllipseV(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcmark, bool Cls,
                     bool clsmark, TColor bkcor, bool resetedge)
{
    return SqueezeColumns(img, index, {srcbmp, srcmark, Cls, clsmark, bkcor}, {Ellipse, Centred, Nearest},
                          resetedge ? TEdge{DrawEllipseMask8, Share} : TEdge{});
}

// An unknown layout of a triangle or a parallelogram only fills the background.
bool LayerToSanjiaoXingV(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcmark, bool Cls,
                         bool ClsMark, TColor BkCor, uint8_t opn)
{
    if (opn >= std::size(Triangles))
        return OnlyClear(img, index, {srcbmp, srcmark, Cls, false, BkCor});
    return SqueezeColumns(img, index, {srcbmp, srcmark, Cls, ClsMark, BkCor}, Triangles[opn]);
}

bool LayerToPingXingSiBanXingH(TqzImageVcl& img, int index, const TBitmap& Srcbmp, const TBitmap& SrcMark,
                               bool Cls, bool ClsMark, TColor BkCor, uint8_t opn)
{
    if (opn > 3)
        return OnlyClear(img, index, {Srcbmp, SrcMark, Cls, false, BkCor});
    // Kinds 0 and 1 have lines of exactly half length, so every second pixel fits; the cut corners
    // of 2 and 3 vary in length and need the step.
    return Squeeze<false>(img, index, {Srcbmp, SrcMark, Cls, ClsMark, BkCor}, opn < 2 ? Halved : Scaled,
                          ParallelogramRuns(opn, Srcbmp.Height(), Srcbmp.Width()), {});
}

// The layouts stand in another order than those of the rows.
bool LayerToPingXingSiBanXingV(TqzImageVcl& img, int index, const TBitmap& Srcbmp, const TBitmap& SrcMark,
                               bool Cls, bool ClsMark, TColor BkCor, uint8_t opn)
{
    if (opn > 3)
        return OnlyClear(img, index, {Srcbmp, SrcMark, Cls, false, BkCor});
    // Flipping bit 1 swaps the pairs: opn 0 and 1 become the cut kinds 2 and 3, opn 2 and 3 the
    // shifted kinds 0 and 1. The choice of sampling is turned round to match.
    return Squeeze<true>(img, index, {Srcbmp, SrcMark, Cls, ClsMark, BkCor}, opn < 2 ? Scaled : Halved,
                         ParallelogramRuns(opn ^ 2, Srcbmp.Width(), Srcbmp.Height()), {});
}

bool LayerToTiXingH(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcmark, bool Cls,
                    bool ClsMark, TColor BkCor, uint8_t opn, int HighLn)
{
    const TSources from{srcbmp, srcmark, Cls, ClsMark, BkCor};
    const int side = ShortSide(srcbmp, opn, HighLn);
    if (opn >= std::size(TrapezoidRows))
        return OnlyClear(img, index, from);
    return SqueezeRows(img, index, from, TrapezoidRows[opn], TrapezoidEdge(opn, side), side);
}

bool LayerToTiXingV(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcmark, bool Cls,
                    bool ClsMark, TColor BkCor, uint8_t opn, int HighLn)
{
    const TSources from{srcbmp, srcmark, Cls, ClsMark, BkCor};
    const int side = ShortSide(srcbmp, opn, HighLn);
    if (opn >= std::size(TrapezoidColumns))
        return OnlyClear(img, index, from);
    return SqueezeColumns(img, index, from, TrapezoidColumns[opn], TrapezoidEdge(opn, side), side);
}

bool LayerToTiXingHV(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcmark, bool Cls,
                     bool ClsMark, TColor BkCor, uint8_t opn, int HighLn)
{
    // Kinds above 3 are not warped, so the fill is switched off for them; it would wipe out the
    // picture.
    const TSources from{srcbmp, srcmark, Cls && opn < 4, ClsMark, BkCor};
    const int side = ShortSide(srcbmp, opn, HighLn);
    if (opn > 3) // only the edge is cut
        return ToShape(img, index, from, TrapezoidEdge(opn, side), [&](const TTarget& target) {
            // ToShape has just cleared the alpha plane, so the former one is drawn back before the
            // trapezoid mask cuts it.
            if (target.alpha)
                TCanvas(*target.alpha).Draw(0, 0, srcmark);
        });
    return ToShape(img, index, from, TrapezoidEdge(opn, side), [&](const TTarget& target) {
        constexpr TTrapezoidSide sides[] = {ShortTop, ShortLeft, ShortBottom, ShortRight};
        WarpTrapezoid(TGrid(&srcbmp, ClsMark ? &srcmark : nullptr, false, img.Threads()), target, sides[opn],
                      side, img.Threads());
    });
}

bool LayerToEllipseEx(TqzImageVcl& img, int index, const TBitmap& Srcbmp, const TBitmap& Srcbmp8,
                      TColor BkCor, bool usebkcor, bool delbk, bool ReSetEdge)
{
    const int W = Srcbmp.Width(), H = Srcbmp.Height();
    // k turns the chords of a circle into those of the ellipse. For 200 x 100 it is 2: row 20 gets
    // 40 * 2 * 2 = 160 of 200 pixels, and column 40 gets 80 * 2 / 2 = 80 of 100.
    const double a = W / 2.0, b = H / 2.0, k = double(W) / H;
    return ToShapeBothWays(img, index, {Srcbmp, Srcbmp8, usebkcor, delbk, BkCor},
                           ReSetEdge ? TEdge{DrawEllipseMask8, Share} : TEdge{},
                           Chords(H, W, [=](int y) { return std::sqrt(b * b - (b - y) * (b - y)) * 2 * k; }),
                           Chords(W, H, [=](int x) { return std::sqrt(a * a - (a - x) * (a - x)) * 2 / k; }));
}

bool LayerToLingXingEx(TqzImageVcl& img, int index, const TBitmap& Srcbmp, const TBitmap& Srcbmp8,
                       TColor BkCor, bool usebkcor, bool delbk, bool ReSetEdge)
{
    const int W = Srcbmp.Width(), H = Srcbmp.Height();
    return ToShapeBothWays(img, index, {Srcbmp, Srcbmp8, usebkcor, delbk, BkCor},
                           ReSetEdge ? TEdge{DrawLingXingMask8, Share} : TEdge{},
                           Chords(H, W, [=](int y) { return y / (H / 2.0) * W; }),
                           Chords(W, H, [=](int x) { return x / (W / 2.0) * H; }));
}

bool layerToPingXingSiBianXingEx(TqzImageVcl& img, int index, const TBitmap& SrcBmp, const TBitmap& SrcMark,
                                 bool Cls, bool ClsMark, TColor bkCor, int HValue, int VValue)
{
    // The alpha plane is checked even without ClsMark, because the shear replaces it in either
    // case.
    if (!CanWarp(img, index, {SrcBmp, SrcMark, Cls, true, bkCor}))
        return false;
    return Attempt([&] {
        TBitmap data, alpha;
        // Both planes are sheared before either is stored, so a failure cannot leave them with
        // different sizes. Without Cls the new corners are white, and without ClsMark they are
        // opaque.
        if (!ShearBitmap24(SrcBmp, data, Cls ? bkCor : clWhite, HValue, VValue, true, img.Threads()) ||
            !ShearBitmap8(SrcMark, alpha, ClsMark ? clBlack : clWhite, HValue, VValue, img.Threads()))
            return false;
        img.Layers[index].Data = std::move(data);
        img.Layers[index].mark8 = std::move(alpha);
        return true;
    });
}
