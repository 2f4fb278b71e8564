/*
 * Puts single stamps of a brush tip onto bitmaps: paint on a layer, erasure of its alpha, or
 * coverage summed in an 8-bit plane. All three go through UnderStamp, which limits the stamp to
 * the planes and the selection. penbmp is the tip in use; if nOldPenBmp is not empty, it is a
 * sheet of cells from which painting refills the tip before each stamp. Cell, angle and stamp
 * counters carry over from stamp to stamp until Restart, and the weight table is kept while
 * opacity and selection use stay the same.
 */
#include "paint/stamping.h"

#include "docwindow/measure.h"
#include "model/blend.h"
#include "platform/memory.h"
#include "platform/random.h"
#include "raster/resample.h"
#include "raster/rotate.h"

#include <cmath>

namespace kvimage
{
namespace
{
// Calls row(y) for each row under the stamp. The function that it returns is called for each pixel that takes
// paint, with its x, the stamp's pixel and the selection there.
template <class F> void UnderStamp(const TBitmap& stamp, TPoint centre, const TPaintPlanes& planes, F row)
{
    // Integer halves place the tip: one 5 wide at x = 10 covers 8 to 12.
    const TRect box = stamp.Box().Moved(centre.x - stamp.Width() / 2, centre.y - stamp.Height() / 2);
    const TPaintPlanes onethread{planes.Pixels, planes.Alpha, planes.Sel, planes.Place};
    EachRow(onethread, box, [&](int y, int left, int right, const uint8_t* selected) {
        // Skips the part of the tip that was cut off. If the box begins at -3 and the row at 0,
        // reading starts at the tip's fourth pixel.
        const TPixel32* tip = stamp.Pixels32(y - box.top) + (left - box.left);
        auto pixel = row(y);
        for (int x = left; x < right; ++x, ++tip)
            if (const int value = selected ? selected[x - left] : 255; tip->a && value)
                pixel(x, *tip, value);
    });
}

// The share of the paint over a pixel with this alpha. Sets the alpha to its new value. TReal is the
// precision that the steps keep.
template <class TReal> TReal Share(int coverage, double selected, double opacity, int& alpha)
{
    // t is the share over opaque ground, and f raises it where the ground is clear. At alpha 255 f
    // is 0 and t remains; at alpha 0 f is 1 and the paint replaces the colour entirely. Coverage
    // 128 at opacity 0.5 over alpha 0 gives share 1 and alpha 64. Coverage and selection must not
    // be 0, or f could become 0 / 0. The old alpha is needed for f, so it is replaced afterwards.
    const TReal t = coverage / 255.0 * opacity * selected;
    const double a = coverage * selected;
    const TReal f = (1 - alpha / 255.0) * a / (a + alpha);
    alpha = std::min(255, Round(alpha * (1.0 - t) + a * opacity));
    return t + (1.0 - t) * f;
}

void Blend(TPixel32 paint, TPixel& ground, float share, uint8_t mode)
{
    AcPixel({paint.b, paint.g, paint.r}, ground, share, mode);
}

// The same in a blend mode over a ground that shows with the alpha `below`: the part of the paint that comes
// where it is clear keeps its colour. `opacity` includes the coverage.
void BlendOver(TPixel32 paint, TPixel& ground, double opacity, uint8_t mode, int below)
{
    Blend(paint, ground, float(opacity), mode);
    ground = Mixed(ground, {paint.b, paint.g, paint.r}, PlainShare(opacity, below));
}
}

void TStamper::Resize(int width, int height)
{
    const auto to = [](TBitmap& bitmap, int w, int h) {
        TBitmap resized;
        RequireMemory(Resample32(bitmap, resized, w, h));
        bitmap = std::move(resized);
    };
    if (nPenWidth == width && nPenHeight == height)
        return;
    // The sheet is scaled by the tip's ratio, so this must come before nPenWidth and nPenHeight
    // change. A sheet 300 wide with cells of 100 becomes 150 wide for cells of 50 and still holds
    // three.
    if (!nOldPenBmp.Empty())
        to(nOldPenBmp, std::max(1, Round(double(nOldPenBmp.Width()) * width / nPenWidth)),
           std::max(1, Round(double(nOldPenBmp.Height()) * height / nPenHeight)));
    to(penbmp, width, height);
    nPenWidth = width;
    nPenHeight = height;
}

void TStamper::Paint(TPixel color)
{
    for (int y = 0; y < penbmp.Height(); ++y)
        for (TPixel32& pixel : std::span(penbmp.Pixels32(y), penbmp.Width()))
            pixel = WithAlpha(color, pixel.a);
}

void TStamper::Restart()
{
    nPenIdx = nPenOldRev = stamps = 0;
}

TPoint TStamper::Spacing(int percent) const
{
    // A step is at least 1 pixel: 25 percent of 40 gives 10, but 10 percent of 3 would round to 0.
    // Zero percent returns a zero point instead.
    const auto step = [percent](int size) { return std::max(1, Round(size / 100.0 * percent)); };
    return percent == 0 ? TPoint{} : TPoint{step(nPenWidth), step(nPenHeight)};
}

TRect TStamper::Reach(TPoint centre) const
{
    int width = penbmp.Width() / 2 + 1, height = penbmp.Height() / 2 + 1;
    // A turned tip can reach as far as its diagonal. A 30 by 40 tip has halves 16 and 21, which
    // become int(26.4) + 2 = 28 both ways.
    if (Variation.nPenRevSpace != 0)
        width = height = int(std::hypot(width, height)) + 2;
    width += std::abs(Variation.nPenRndX);
    height += std::abs(Variation.nPenRndY);
    return {centre.x - width, centre.y - height, centre.x + width, centre.y + height};
}

void TStamper::TakeCell()
{
    const int cols = nOldPenBmp.Width() / nPenWidth, rows = nOldPenBmp.Height() / nPenHeight;
    if (cols <= 1 && rows <= 1)
        nPenIdx = 1;
    else if (Variation.nPenRndBrush)
        nPenIdx = 1 + Random(cols * rows);
    else
        nPenIdx = nPenIdx < cols * rows ? nPenIdx + 1 : 1;
    // Cells count from 1, row by row: with three columns, cell 5 is the second in the second row.
    // A sheet narrower than one cell has cols = 0, hence the lower limit of 1.
    const int left = (nPenIdx - 1) % std::max(cols, 1) * nPenWidth,
              top = (nPenIdx - 1) / std::max(cols, 1) * nPenHeight;
    const TRect cell = Intersection(nOldPenBmp.Box(), {left, top, left + nPenWidth, top + nPenHeight});
    for (int y = cell.top; y < cell.bottom; ++y)
        std::copy_n(nOldPenBmp.Pixels32(y) + left, cell.Width(), penbmp.Pixels32(y - top));
}

void TStamper::TakeColor()
{
    const auto near = [](int channel, int spread) {
        // The difference of two random numbers spreads to both sides of the channel and favours
        // small changes. Each stamp starts from Color, so the changes do not add up.
        return spread >= 255 ? uint8_t(Random(256)) : Clamp255(channel + Random(spread) - Random(spread));
    };
    const uint8_t r = near(RedOf(Color), Variation.nPenRndRed),
                  g = near(GreenOf(Color), Variation.nPenRndGreen),
                  b = near(BlueOf(Color), Variation.nPenRndBlue);
    Paint({b, g, r});
}

int TStamper::NextAngle(TPoint from, TPoint to)
{
    const int step = Variation.nPenRevSpace;
    if (Variation.nPenRevOrder == TPenVariation::FromPress)
        return from == to ? 0 : -Round(LineAngle(from, to));
    // In sequence, a step of 90 gives 0, 90, 180, 270 and then 0 again.
    const int angle = Variation.nPenRevOrder == TPenVariation::AtRandom ? Random(361) : nPenOldRev;
    nPenOldRev = (angle + step) % 360;
    return angle;
}

void TStamper::MakeWeights()
{
    weights.resize(256 * 256);
    const double share = opacity / 100.0;
    for (int alpha = 0; alpha < 256; ++alpha)
        for (int a = 1; a < 256; ++a) {
            TWeight& weight = weights[alpha * 256 + a];
            int after = alpha;
            weight.share =
                exact ? float(Share<double>(a, 1, share, after)) : Share<float>(a, 1, share, after);
            weight.paint = uint8_t(Round(weight.share * 255.0));
            weight.alpha = uint8_t(after);
        }
}

void TStamper::DrawBmpToBmp(const TPaintPlanes& planes, TPoint centre, int TMD, uint8_t mode)
{
    // The cell comes before the colour, because TakeCell overwrites the tip's pixels and would
    // undo TakeColor.
    if (!nOldPenBmp.Empty())
        TakeCell();
    if (Variation.nPenRndColor)
        TakeColor();
    if (const int most = Variation.nPenRndX)
        centre.x += Random(2 * most) - most;
    if (const int most = Variation.nPenRndY)
        centre.y += Random(2 * most) - most;
    TBitmap turned;
    if (Variation.nPenRevSpace != 0) {
        const TPoint place{centre.x + planes.Place.x, centre.y + planes.Place.y};
        const int angle = NextAngle(Press, place);
        // If turning fails, turned is emptied and the stamp is made with the unturned tip.
        if (angle % 360 != 0 && !Revolvebmp32Bit(penbmp, turned, angle, 0))
            turned = {};
    }
    const TBitmap& stamp = turned.Empty() ? penbmp : turned;
    ++stamps;
    // At zero opacity nothing is painted, but the cell, angle and stamp counters have already
    // moved on.
    if (TMD == 0)
        return;
    if (const bool within = planes.Sel; opacity != TMD || exact != within) {
        opacity = TMD;
        exact = within;
        MakeWeights();
    }
    UnderStamp(stamp, centre, planes, [&](int y) {
        // The seed depends on the stamp's number, its centre and the row, so the pattern differs
        // between stamps but not with the order of the rows.
        if (mode == bmDissolve)
            SeedDissolve(stamps, centre.x, y);
        TPixel* const ground = planes.Pixels.Pixels(y);
        uint8_t* const alpha = planes.Alpha ? planes.Alpha->Row(y) : nullptr;
        return [=, table = weights.data()](int x, TPixel32 paint, int selected) {
            if (selected == 255) {
                // Fully selected pixels take their weight from the table; partly selected ones are
                // worked out singly below. Without an alpha plane the ground counts as opaque.
                const TWeight weight = table[(alpha ? alpha[x] : 255) * 256 + paint.a];
                if (mode == bmNormal) {
                    const int w = weight.paint;
                    ground[x] = {Mix(paint.b, ground[x].b, w), Mix(paint.g, ground[x].g, w),
                                 Mix(paint.r, ground[x].r, w)};
                } else if (alpha && alpha[x] < 255) {
                    BlendOver(paint, ground[x], paint.a / 255.0 * TMD / 100, mode, alpha[x]);
                } else {
                    Blend(paint, ground[x], weight.share, mode);
                }
                if (alpha)
                    alpha[x] = weight.alpha;
                return;
            }
            const int below = alpha ? alpha[x] : 255;
            int after = below;
            const double share = Share<double>(paint.a, selected / 255.0, TMD / 100.0, after);
            if (mode != bmNormal && below < 255)
                BlendOver(paint, ground[x], paint.a / 255.0 * selected / 255.0 * TMD / 100, mode, below);
            else
                Blend(paint, ground[x], float(share), mode);
            if (alpha)
                alpha[x] = uint8_t(after);
        };
    });
}

void TStamper::ErasureToBmp(const TPaintPlanes& planes, TPoint centre, int TMD) const
{
    UnderStamp(penbmp, centre, planes, [&](int y) {
        // The alpha plane is required here, unlike in painting. At 50 percent a full tip pixel
        // takes alpha 200 down to 100.
        uint8_t* const alpha = planes.Alpha->Row(y);
        return [=, within = planes.Sel != nullptr](int x, TPixel32 tip, int selected) {
            const double share =
                within ? selected / 255.0 * TMD / 100 * tip.a / 255 : tip.a / 255.0 * TMD / 100;
            alpha[x] = uint8_t(Round(alpha[x] * (1 - share)));
        };
    });
}

void TStamper::DrawPenBmpTotmpBmp(TBitmap& plane, TPoint centre) const
{
    plane.SetBits(8);
    UnderStamp(penbmp, centre, TPaintPlanes{plane}, [&](int y) {
        uint8_t* const row = plane.Row(y);
        // Overlapping stamps add up and stop at 255: 200 + 100 stays 255 instead of wrapping to
        // 44.
        return [=](int x, TPixel32 tip, int) { row[x] = uint8_t(std::min(255, row[x] + tip.a)); };
    });
}
}
