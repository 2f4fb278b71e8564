/*
 * Turns bitmaps by any angle and computes the size or box of the turned shape. The angle is first
 * reduced to 0..360 degrees and split into quarter turns and a rest. Whole quarter turns go to
 * Turn, which copies pixels exactly. Other angles fill a new bitmap with the background, then
 * TInverse gives the source position of each target pixel and TSample mixes the four pixels around
 * it. The target is replaced only after all strips are finished, so it may be the source itself.
 */
#include "raster/rotate.h"

#include "platform/numbers.h"
#include "platform/threads.h"
#include "raster/progress.h"

#include <cmath>
#include <cstdlib>
#include <new>
#include <numbers>

namespace
{
// An angle in 0 <= degrees < 360.
struct TAngle
{
    double degrees;
    bool quarter; // a whole number of quarter turns
    int quarters; // whole quarter turns in the angle

    TAngle(int value, bool tenths)
    {
        // Adding a full turn after the first remainder makes negative angles positive: -90 becomes
        // 270. Steps stay integers, so the test for a quarter turn is exact; 450 tenths give 45
        // degrees, quarters 0 and quarter false.
        const int unit = tenths ? 10 : 1, steps = (value % (360 * unit) + 360 * unit) % (360 * unit);
        degrees = double(steps) / unit;
        quarters = steps / (90 * unit);
        quarter = steps % (90 * unit) == 0;
    }
    double Sine() const { return std::sin(degrees * std::numbers::pi / 180); }
    double Cosine() const { return std::cos(degrees * std::numbers::pi / 180); }
};

TSize TurnedSize(int width, int height, const TAngle& angle)
{
    if (angle.quarter)
        return angle.quarters % 2 ? TSize{height, width} : TSize{width, height};
    // The box around the turned rectangle. 100 x 50 at 30 degrees gives 86.6 + 25 = 111.6, so 112
    // wide, and 50 + 43.3 = 93.3, so 93 high.
    const double sine = std::fabs(angle.Sine()), cosine = std::fabs(angle.Cosine());
    return {HalfUp(width * cosine + height * sine), HalfUp(width * sine + height * cosine)};
}

// Quarters is 1 to 3.
bool Turn(const TBitmap& source, TBitmap& target, int quarters)
try {
    if (source.Empty() || (source.Bits() != 8 && source.Bits() < 24))
        return false;
    // The turned picture is complete before the assignment, which is why Revolvebmp90 and its
    // siblings can pass one bitmap as both source and target.
    target = source.Turned(quarters);
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

// Where the pixels of the turned picture come from: the quarter turns are exact, the rest is turned
// clockwise.
class TInverse
{
public:
    TInverse(const TBitmap& source, const TAngle& angle)
        : width(source.Width()), height(source.Height()), quarters(angle.quarters)
    {
        const double sine = std::fabs(angle.Sine()), cosine = std::fabs(angle.Cosine());
        const bool odd = quarters % 2;
        // Cosine and sine of the angle left over after the quarter turns. For 120 degrees quarters
        // is 1, p = sin 120 = cos 30 = 0.866 and m = |cos 120| = sin 30 = 0.5.
        p = odd ? sine : cosine;
        m = odd ? cosine : sine;
        // After the quarter turns the picture is width high if their number is odd, else height.
        // Turned by the rest, its top left corner lies at (a, 0) and its bottom left corner at (0,
        // b).
        a = Round((odd ? width : height) * m);
        b = Round((odd ? width : height) * p);
    }

    void Source(int column, int row, double& x, double& y) const
    {
        // Turns the target position back by the rest: u is the distance from the left edge of the
        // quarter-turned picture, v the distance from its top edge, both counted from 1.
        const double u = (column + 1) * p - (b - (row + 1)) * m;
        const double v = (row + 1) * p - ((column + 1) - a) * m;
        // Undoes the quarter turns and returns to counting from 0. After one clockwise turn the
        // target column runs up the source, so u = 1 gives y = height - 1, the bottom row.
        switch (quarters) {
        case 0:
            x = u - 1;
            y = v - 1;
            break;
        case 1:
            x = v - 1;
            y = height - u;
            break;
        case 2:
            x = width - u;
            y = height - v;
            break;
        default:
            x = width - v;
            y = u - 1;
        }
    }

private:
    int width, height, quarters, a, b;
    double p, m;
};

// The four neighbours of a source position and their weights.
struct TSample
{
    const uint8_t *upper, *lower; // rows
    int at, next;                 // byte offsets of the two columns
    double a, b, c, d;            // upper left, lower left, upper right, lower right

    uint8_t Value(int channel) const
    {
        // Just outside the left or top edge a weight is negative, so the sum can leave the range
        // of a byte.
        return Clamp255(Round(a * upper[at + channel] + b * lower[at + channel] + c * upper[next + channel] +
                              d * lower[next + channel]));
    }

    // Makes the edges of the picture fade out: neighbours there lose their weight. In a corner the left and
    // the top edge take precedence.
    void Soften(bool left, bool top, bool right, bool bottom)
    {
        // The other weights are not raised to make up for the lost ones; the missing share counts
        // as 0 and the value drops.
        if (left || top) {
            a = 0;
            b = left ? 0 : b;
            c = top ? 0 : c;
        } else if (right || bottom) {
            b = bottom ? 0 : b;
            c = right ? 0 : c;
            d = 0;
        }
    }
};

template <int Channels>
void RotateRow(const TBitmap& source, const TInverse& inverse, int row, int count, uint8_t* result)
{
    const int right = source.Width() - 1, bottom = source.Height() - 1;
    for (int column = 0; column < count; ++column, result += Channels) {
        double sx, sy;
        inverse.Source(column, row, sx, sy);
        // Positions less than one pixel outside still count. Skipped pixels keep the background
        // that Rotate filled in.
        if (!(sx > -1 && sy > -1 && sx < right + 1 && sy < bottom + 1))
            continue;
        // The conversion cuts towards zero: sx = -0.4 gives x = 0 and dx = -0.4, hence the weights
        // 1.4 and -0.4.
        const int x = int(sx), y = int(sy);
        const double dx = sx - x, dy = sy - y;
        // On the last row or column the neighbour is the pixel itself, so nothing is read beyond
        // the picture.
        TSample sample{source.Row(y),       source.Row(std::min(y + 1, bottom)),
                       x * Channels,        std::min(x + 1, right) * Channels,
                       (1 - dx) * (1 - dy), (1 - dx) * dy,
                       dx * (1 - dy),       dx * dy};
        if constexpr (Channels > 1)
            for (int i = 0; i < 3; ++i)
                result[i] = sample.Value(i);
        if constexpr (Channels != 3) {
            // Has to follow the colours, which need the full weights. With four channels only the
            // last one fades, with one channel the value itself, and with three nothing.
            sample.Soften(x == 0, y == 0, x == right, y == bottom);
            result[Channels - 1] = sample.Value(Channels - 1);
        }
    }
}

template <int Channels>
bool Rotate(const TBitmap& source, TBitmap& target, const TAngle& angle, TColor bkcor, const TWork& work)
{
    if (source.Empty() || source.Bits() != 8 * Channels)
        return false;
    if (angle.quarter && angle.quarters > 0)
        return Turn(source, target, angle.quarters);
    try {
        if (angle.quarter) {
            target = source;
            return true;
        }
        const TSize size = TurnedSize(source.Width(), source.Height(), angle);
        TBitmap result = TBitmap::Raw(size.width, size.height, 8 * Channels);
        // An 8-bit result takes over the palette that target had, so this must happen before
        // target is replaced.
        if (Channels == 1 && target.Bits() == 8 && target.HasOwnPalette())
            result.SetPalette(target.Palette());
        result.FillColor(bkcor);
        const TInverse inverse(source, angle);
        // The pixel count is taken in 64 bits, as the product of both sides can exceed an int.
        const TRowProgress progress(
            work, int64_t(size.width) * size.height > (Channels == 4 ? 1'920'000 : 3'840'000), size.height,
            Channels == 4 ? 1 : 10);
        // Rows depend only on source and inverse and each writes its own result row, so strips can
        // run in any order.
        RunStrips(size.height, 32, work.Threads, [&](int first, int last) {
            for (int y = first; y < last; ++y) {
                RotateRow<Channels>(source, inverse, y, size.width, result.Row(y));
                progress.Row(y);
            }
        });
        target = std::move(result);
        return true;
    } catch (const std::bad_alloc&) {
        return false;
    }
}
}

bool Revolvebmp(const TBitmap& srcbmp, TBitmap& dstbmp, int value, TColor bkcor, const TWork& work)
{
    return Rotate<3>(srcbmp, dstbmp, {value, false}, bkcor, work);
}

bool RevolvebmpEx(const TBitmap& srcbmp, TBitmap& dstbmp, int value, TColor bkcor, const TWork& work)
{
    return Rotate<3>(srcbmp, dstbmp, {value, true}, bkcor, work);
}

bool Revolvebmp8bit(const TBitmap& srcbmp, TBitmap& dstbmp, int value, TColor bkcor, const TWork& work)
{
    return Rotate<1>(srcbmp, dstbmp, {value, false}, bkcor, work);
}

bool Revolvebmp8bitEx(const TBitmap& srcbmp, TBitmap& dstbmp, int value, TColor bkcor, const TWork& work)
{
    return Rotate<1>(srcbmp, dstbmp, {value, true}, bkcor, work);
}

bool Revolvebmp32Bit(const TBitmap& srcbmp, TBitmap& dstbmp, int value, TColor bkcor, const TWork& work)
{
    return Rotate<4>(srcbmp, dstbmp, {value, false}, bkcor, work);
}

bool Revolvebmp90(TBitmap& bitmap)
{
    return Turn(bitmap, bitmap, 1);
}

bool Revolvebmp180(TBitmap& bitmap)
{
    return Turn(bitmap, bitmap, 2);
}

bool Revolvebmp270(TBitmap& bitmap)
{
    return Turn(bitmap, bitmap, 3);
}

// Shares TurnedSize with Rotate, so the announced size is that of the actual result.
void AcRevolveWidth(int oldW, int oldH, int value, int& newwidth, int& newheight)
{
    const TSize size = TurnedSize(oldW, oldH, {value, false});
    newwidth = size.width;
    newheight = size.height;
}

void AcRevolveWidthEx(int oldW, int oldH, int value, int& newwidth, int& newheight)
{
    const TSize size = TurnedSize(oldW, oldH, {value, true});
    newwidth = size.width;
    newheight = size.height;
}

void AcRevolveRect(int w, int h, int angle, int cx, int cy, int& minX, int& minY, int& maxX, int& maxY,
                   bool tenths)
{
    const double radians = (tenths ? angle / 10.0 : angle) * std::numbers::pi / 180;
    const double sine = std::sin(radians), cosine = std::cos(radians);
    // The first corner sets all four limits, so the caller's values do not matter.
    bool first = true;
    for (const TPoint corner : {TPoint{0, 0}, TPoint{w, 0}, TPoint{w, h}, TPoint{0, h}}) {
        // Turns the corner clockwise, as y points down. For 100 x 50 about (50, 25) at 90 degrees
        // the box runs from (25, -25) to (75, 75).
        const int x = Round(cx + (corner.x - cx) * cosine - (corner.y - cy) * sine);
        const int y = Round(cy + (corner.x - cx) * sine + (corner.y - cy) * cosine);
        minX = first ? x : std::min(minX, x);
        minY = first ? y : std::min(minY, y);
        maxX = first ? x : std::max(maxX, x);
        maxY = first ? y : std::max(maxY, y);
        first = false;
    }
}
