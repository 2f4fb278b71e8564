/*
 * Bends a layer by wave, fish-eye or twist. Each effect works backwards: it calculates for a
 * target pixel the fractional place in the source that it shows, and blends the four pixels around
 * that place, alpha included. The effects differ in how they treat places outside the picture:
 * fold them back or, for one kind of wave, show a fixed colour. The public functions check the
 * bitmaps, choose the effect and hand it to a helper that runs it over the planes.
 */
#include "adjust/adjust.h"
#include "adjust/frame.h"

#include <numbers>

namespace
{
TPixel32 At(const TBitmap& source, int x, int y)
{
    return source.Pixels32(y)[x];
}

// ---- Wave: rows move sideways and columns up or down by a sine of their number

struct TWave
{
    std::vector<double> columns, rows; // how far each one moves

    // The sines are calculated once per column and row instead of once per pixel. Both divisors
    // must not be 0. With xdiv = 20 a full wave takes about 126 columns, and `height` is the
    // farthest move in pixels.
    TWave(TSize size, int xdiv, int ydiv, int height)
    {
        for (int x = 0; x < size.width; ++x)
            columns.push_back(height * std::sin(double(x) / xdiv));
        for (int y = 0; y < size.height; ++y)
            rows.push_back(height * std::sin(double(y) / ydiv));
    }
};

// The last column and row are their own neighbours.
TPixel32 Bilinear(const TBitmap& source, int x, int y, double fx, double fy)
{
    const int x1 = std::min(x + 1, source.Width() - 1), y1 = std::min(y + 1, source.Height() - 1);
    const TPixel32 a = At(source, x, y), b = At(source, x, y1), c = At(source, x1, y), d = At(source, x1, y1);
    // The four shares add up to 1. With fx = 0.25 and fy = 0.5, the left pixels a and b count
    // 0.375 each, the right ones c and d 0.125 each.
    const auto mixed = [&](int a, int b, int c, int d) {
        return uint8_t(Round((1 - fx) * (1 - fy) * a + (1 - fx) * fy * b + fx * (1 - fy) * c + fx * fy * d));
    };
    return {mixed(a.b, b.b, c.b, d.b), mixed(a.g, b.g, c.g, d.g), mixed(a.r, b.r, c.r, d.r),
            mixed(a.a, b.a, c.a, d.a)};
}

// Places outside are folded back and rounded to whole pixels, by a different rule at each end.
double Folded(double place, int length, int beyond)
{
    // In a length of 100, -2.4 becomes 99 - 2 = 97. At the other end 103.6 becomes 104 % 100 = 4,
    // or 5 if `beyond` is 99. `beyond` must not be 0 when a place can reach the end.
    if (place < 0)
        return length - 1 - Round(-place) % length;
    return place >= length ? Round(place) % beyond : place;
}

auto RepeatedWave(const TWave& wave)
{
    // The wave is held by reference and must outlive the returned function.
    return [&wave](const TSpot32& spot) {
        const int width = spot.source.Width(), height = spot.source.Height();
        const double across = Folded(spot.x + wave.rows[spot.y], width, width),
                     down = Folded(wave.columns[spot.x], height, height - 1);
        const int x = Trunc(across), y = Trunc(down);
        // `down` is the folded move alone, not a position, so the row is added here and wrapped
        // once more: a move of 97 from row 10 in a height of 100 reads row 7.
        return Bilinear(spot.source, x, (y + spot.y) % height, across - x, down - y);
    };
}

// Positions are rounded toward zero, so that one just outside the picture is still drawn.
auto CoveredWave(const TWave& wave, TPixel32 outside)
{
    return [&wave, outside](const TSpot32& spot) {
        // A place of -0.4 gives column 0 with a share of 0.4 for column 1; the fractions lose
        // their sign because Bilinear expects them from 0 to 1.
        const double across = spot.x + wave.rows[spot.y], down = wave.columns[spot.x];
        const int x = Trunc(across), y = Trunc(down);
        return spot.source.Box().Contains(x, y + spot.y)
                   ? Bilinear(spot.source, x, y + spot.y, std::abs(across - x), std::abs(down - y))
                   : outside;
    };
}

// ---- Fish-eye and twist. They calculate in single precision: the rounding of each step shows in the
// picture.

// A place on one axis: the two pixels that it lies between and their shares. Places outside are folded back.
struct TBetween
{
    int pixel[2];
    float share[2];

    // In a length of 10, the place 12.25 lies between pixels 2 and 3 with shares of 0.75 and 0.25.
    // The place -1.25 lies between 8 and 9, and the shares swap, so 9 gets 0.75. The last pixel
    // has the first one as its neighbour.
    TBetween(float place, int length)
    {
        const double whole = std::trunc(double(place));
        const float part = std::abs(place - whole), rest = 1 - double(part);
        share[0] = place >= 0 ? rest : part;
        share[1] = place >= 0 ? part : rest;
        const int folded = Trunc(std::fmod(std::abs(whole), length));
        pixel[0] = whole < 0 ? length - 1 - folded : folded;
        pixel[1] = pixel[0] + 1 < length ? pixel[0] + 1 : 0;
    }
};

TPixel32 Around(const TBitmap& source, float sx, float sy)
{
    const TBetween x(sx, source.Width()), y(sy, source.Height());
    float b = 0, g = 0, r = 0, a = 0;
    for (int i = 0; i < 2; ++i) {
        for (int j = 0; j < 2; ++j) {
            const TPixel32 p = At(source, x.pixel[i], y.pixel[j]);
            const double weight = float(double(x.share[i]) * y.share[j]);
            b = b + p.b * weight;
            g = g + p.g * weight;
            r = r + p.r * weight;
            a = a + p.a * weight;
        }
    }
    return {uint8_t(Round(b)), uint8_t(Round(g)), uint8_t(Round(r)), uint8_t(Round(a))};
}

float Distance(float dx, float dy)
{
    return std::sqrt(double(dx) * dx + double(dy) * dy);
}

auto FishEye(double size)
{
    // `ring` is measured by the width alone, for both axes. With a ring of 200, a pixel 50 from
    // the centre shows what lies 33.3 from it, so the middle is enlarged; at 100, half the ring,
    // nothing moves.
    return [=](const TSpot32& spot) {
        const float cx = spot.source.Width() / 2.0, cy = spot.source.Height() / 2.0,
                    ring = spot.source.Width() * size;
        const float dx = spot.x - double(cx), dy = spot.y - double(cy), r = Distance(dx, dy);
        // The centre has no direction, and the steps below would divide by 0.
        if (r == 0)
            return Around(spot.source, cx, cy);
        const double v = 1 - double(r) / ring;
        // On the ring itself v is 0 and the division is avoided by showing the centre. Beyond it
        // `way` turns negative, so the pixel comes from the opposite side.
        const float way = v == 0 ? 0 : double(ring) / 2 * (1 / v - 1);
        const float sx = double(dx) * way / r + cx, sy = double(dy) * way / r + cy;
        return Around(spot.source, sx, sy);
    };
}

constexpr float QuarterTurn = 1.5707963705062866f;

// The arctangent covers only the right half, so pi is added on the left: (-1, 0) gives pi. Results
// run from -pi/2 to 3/2 pi. The caller excludes the centre.
float PointAngle(float x, float y)
{
    if (x == 0)
        return y > 0 ? QuarterTurn : -QuarterTurn;
    return std::atan(double(y) / x) + (x < 0 ? std::numbers::pi : 0);
}

// Turns by one radian more for each `distance` pixels from the centre.
auto Twist(int distance)
{
    return [=](const TSpot32& spot) {
        if (distance == 0)
            return At(spot.source, spot.x, spot.y);
        const float cx = (spot.source.Width() - 1) / 2.0, cy = (spot.source.Height() - 1) / 2.0;
        const float dx = spot.x - double(cx), dy = spot.y - double(cy), r = Distance(dx, dy);
        float across = 0, down = 0;
        if (r != 0) {
            // The quarter turn is added everywhere. With a distance of 50, pixels near the centre
            // are turned by almost 90 degrees, and about 78.5 pixels out both parts cancel and the
            // picture is unturned.
            const float angle = double(PointAngle(dx, dy)) - double(r) / distance + QuarterTurn;
            across = r * std::cos(double(angle));
            down = r * std::sin(double(angle));
        }
        return Around(spot.source, double(across) + cx, double(down) + cy);
    };
}
}

bool LayerWave(TqzImageVcl& img, int index, const TBitmap& Srcbmp1, const TBitmap& SrcBmp2, int XDiv,
               int YDiv, int Value, bool useBkCor, bool NoBk, TColor BKCor)
{
    if (!Fits(img, index, Srcbmp1, SrcBmp2))
        return false;
    return Attempt([&] {
        // With no height there is no wave, and a divisor of 0 has no sine; both sources are copied
        // to the layer unchanged.
        if (XDiv == 0 || YDiv == 0 || Value == 0)
            return OnPlanes(img, index, Srcbmp1, SrcBmp2,
                            [](const TSpot32& spot) { return At(spot.source, spot.x, spot.y); });
        const TWave wave(SizeOf(Srcbmp1), XDiv, YDiv, Value);
        if (useBkCor) {
            const TPixel32 outside{BlueOf(BKCor), GreenOf(BKCor), RedOf(BKCor), uint8_t(NoBk ? 0 : 255)};
            return OnPlanes(img, index, Srcbmp1, SrcBmp2, CoveredWave(wave, outside));
        }
        // Columns of a single row cannot be folded.
        if (Srcbmp1.Height() == 1 && std::ranges::any_of(wave.columns, [](double way) { return way >= 1; }))
            return Restore(img, index, Srcbmp1, &SrcBmp2);
        return OnPlanes(img, index, Srcbmp1, SrcBmp2, RepeatedWave(wave));
    });
}

// The wave runs over the whole layer and is mixed by the mask afterwards, so its phase does not
// depend on where the selection lies.
bool LayerWaveWithSelrgn(TqzImageVcl& img, int index, const TBitmap& Srcbmp1, const TBitmap& SrcBmp2,
                         int XDiv, int YDiv, int Value, bool useBkCor, bool NoBk, TColor BKCor)
{
    return Fits(img, index, Srcbmp1, SrcBmp2) && ThroughSelection(img, index, [&] {
               return LayerWave(img, index, Srcbmp1, SrcBmp2, XDiv, YDiv, Value, useBkCor, NoBk, BKCor);
           });
}

bool LayerFishEyeEff(TqzImageVcl& img, int index, const TBitmap& Srcbmp1, const TBitmap& Srcbmp2,
                     double Value)
{
    return OnPlanes(img, index, Srcbmp1, Srcbmp2, FishEye(Value));
}

// The two bitmaps are not read. FishEye takes its centre and ring from the size of the source that
// it is handed.
bool LayerFishEyeEffWithSelrgn(TqzImageVcl& img, int index, const TBitmap&, const TBitmap&, double Value)
{
    return OnPlanesOfSelectedBox(img, index, FishEye(Value));
}

bool LayerTwist(TqzImageVcl& img, int index, const TBitmap& Srcbmp1, const TBitmap& Srcbmp2, int Value)
{
    return OnPlanes(img, index, Srcbmp1, Srcbmp2, Twist(Value));
}

bool LayerTwistWithSelrgn(TqzImageVcl& img, int index, const TBitmap&, const TBitmap&, int Value)
{
    return OnPlanesOfSelectedBox(img, index, Twist(Value));
}
