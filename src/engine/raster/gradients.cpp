/*
 * Paints colour transitions between stops. For straight gradients and rings, Ramp works out one
 * colour per position; DrawRamp stretches that list over a box, while DrawRings draws an outline
 * for each entry. Angled gradients instead look up ColorAt by the share of the whole length and
 * fill a bitmap pixel by pixel. The straight and ring functions take the canvas pen's colour as
 * the starting colour and leave pen and brush changed.
 */
#include "raster/gradients.h"

#include "platform/numbers.h"

#include <numbers>

namespace
{
TColor Mixed(TColor from, TColor to, double share)
{
    // From 200 to 100 at a share of 0.25 gives 175.
    const auto channel = [=](int a, int b) { return Round(a + (b - a) * share) & 255; };
    return ColorOf(channel(RedOf(from), RedOf(to)), channel(GreenOf(from), GreenOf(to)),
                   channel(BlueOf(from), BlueOf(to)));
}

// The colour of each position from 0 to last. A transition of no width takes the colour before it.
std::vector<TColor> Ramp(TStops Stops, double extent, int last, TColor before)
{
    std::vector<TColor> colors;
    int start = 0;
    for (std::size_t k = 0; last >= 0 && k + 1 < Stops.size(); ++k) {
        // The last transition takes what is left up to last, whatever its Length says. With an
        // extent of 100, last = 99 and a first Length of 0.5, the spans are 50 and 49. Fewer than
        // two stops give an empty list.
        const bool rest = k + 2 == Stops.size();
        const int span = rest ? last - start : Round(std::clamp(Stops[k].Length, 0.0, 1.0) * extent);
        for (int j = 0; j <= span; ++j) {
            if (span > 0)
                before = Mixed(Stops[k].Color, Stops[k + 1].Color, double(j) / span);
            // Only grows the list: neighbouring transitions share a position, and the later one
            // overwrites it. Long early transitions can run beyond last, so callers go by the size
            // of the result.
            colors.resize(std::max<std::size_t>(colors.size(), start + j + 1));
            colors[start + j] = before;
        }
        start += span;
    }
    return colors;
}

// Colours side by side or one below the other, stretched over a box.
void DrawRamp(TCanvas& Canvas, const std::vector<TColor>& colors, const TRect& box, bool down)
{
    const int count = int(colors.size());
    if (count == 0)
        return;
    // One pixel thick; CopyRect stretches it across the box.
    TBitmap strip = TBitmap::Raw(down ? 1 : count, down ? count : 1);
    for (int i = 0; i < count; ++i)
        strip.Pixels(down ? i : 0)[down ? 0 : i] = PixelOf(colors[i]);
    Canvas.CopyRect(box, strip, strip.Box());
}

void SetPen(TCanvas& Canvas, int width, TColor color)
{
    Canvas.Pen = {color, width, psSolid, pmCopy};
    // Without the clear brush, each larger ring would paint over the smaller ones already drawn
    // inside it.
    Canvas.Brush.Style = bsClear;
}

// Outlines that grow from the centre by one pixel along the longer side and in proportion along the other.
template <class F>
void DrawRings(TStops Stops, TCanvas& Canvas, int X, int Y, int W, int H, int penwidth, F draw)
{
    // For 200 x 100 the ratio is 0.5, so the ring d = 100 reaches 100 pixels to the sides and 50
    // up and down. The first stop lies in the centre.
    const int longer = std::max(W, H), shorter = std::min(W, H), hw = W / 2, hh = H / 2;
    const auto colors = Ramp(Stops, longer / 2.0, longer / 2, Canvas.Pen.Color);
    const double ratio = longer > 0 ? double(shorter) / longer : 0;
    SetPen(Canvas, penwidth, Canvas.Pen.Color);
    for (int d = 0; d < int(colors.size()); ++d) {
        Canvas.Pen.Color = colors[d];
        const double other = d * ratio;
        if (W >= H)
            draw(TRect{X + hw - d, Round(Y + hh - other), X + hw + d, Round(Y + hh + other)});
        else
            draw(TRect{Round(X + hw - other), Y + hh - d, Round(X + hw + other), Y + hh + d});
    }
}

// The colour at a share of the whole length; a transition of no length is passed over.
TColor ColorAt(TStops Stops, double t)
{
    // For lengths of 0.25 and 0.75, t = 0.4 falls into the second transition at (0.4 - 0.25) /
    // 0.75 = 0.2. A length of 0 cannot lift the sum above t, so it is not divided by. Beyond the
    // sum of the lengths the last stop's colour holds, which needs a list that is not empty.
    double sum = 0;
    for (std::size_t k = 0; k + 1 < Stops.size(); ++k) {
        sum += Stops[k].Length;
        if (sum > t)
            return Mixed(Stops[k].Color, Stops[k + 1].Color, (t - (sum - Stops[k].Length)) / Stops[k].Length);
    }
    return Stops.back().Color;
}

bool DrawBlinds(TBitmap& Bitmap, int Count, TColor Color1, TColor Color2, bool down)
{
    if (Count <= 0)
        return false;
    std::vector<TColor> colors(down ? Bitmap.Height() : Bitmap.Width());
    // The share starts at 1 / Count: with a Count of 4 it runs 0.25, 0.5, 0.75, 1, so Color2 is
    // reached exactly and Color1 is only approached.
    for (int i = 0; i < int(colors.size()); ++i)
        colors[i] = Mixed(Color1, Color2, (i % Count + 1) / double(Count));
    TCanvas canvas(Bitmap);
    DrawRamp(canvas, colors, Bitmap.Box(), down);
    return true;
}
}

void DrawGradientV(TStops Stops, TCanvas& Canvas, int X, int Y, int W, int H)
{
    const auto colors = Ramp(Stops, H, H - 1, Canvas.Pen.Color);
    // The pen keeps the final colour, which a following gradient on this canvas takes as its
    // starting colour.
    SetPen(Canvas, 1, colors.empty() ? Canvas.Pen.Color : colors.back());
    DrawRamp(Canvas, colors, {X, Y, X + W, Y + int(colors.size())}, true);
}

void DrawGradientH(TStops Stops, TCanvas& Canvas, int X, int Y, int W, int H)
{
    const auto colors = Ramp(Stops, W, W - 1, Canvas.Pen.Color);
    SetPen(Canvas, 1, colors.empty() ? Canvas.Pen.Color : colors.back());
    DrawRamp(Canvas, colors, {X, Y, X + int(colors.size()), Y + H}, false);
}

void DrawGradientRect(TStops Stops, TCanvas& Canvas, int X, int Y, int W, int H)
{
    DrawRings(Stops, Canvas, X, Y, W, H, 1, [&](const TRect& box) { Canvas.Rectangle(box); });
}

void DrawGradientEllipse(TStops Stops, TCanvas& Canvas, int X, int Y, int W, int H)
{
    // The outlines lie one pixel apart along the longer side, so a pen of 2 makes neighbours
    // overlap there.
    DrawRings(Stops, Canvas, X, Y, W, H, 2, [&](const TRect& box) { Canvas.Ellipse(box); });
}

void DrawGradientAngleToBmp(TStops Stops, TBitmap& Bitmap, double Fraction, int W, int H)
{
    // Without stops the bitmap stays as it was.
    if (Stops.empty())
        return;
    Bitmap = TBitmap::Raw(W, H);
    // The angle is rounded to whole degrees.
    const double angle = Round(Fraction * 90) * std::numbers::pi / 180, c = std::cos(angle),
                 sn = std::sin(angle);
    // The position along the gradient's direction, with y counted upwards from the bottom row; the
    // filling loop therefore writes to row H - 1 - i.
    const auto turned = [=](int x, int y) { return Round(x * c - y * sn); };
    // The extremes lie at the corners, (0, 0) giving 0, so each pixel's index falls inside the
    // table. At a Fraction of 1 the position is -y: the range is -H to 0, and the bottom row takes
    // the last stop.
    const auto [xmin, xmax] = std::minmax({0, turned(0, H), turned(W, H), turned(W, 0)});
    std::vector<TPixel> colors(xmax - xmin + 1);
    for (int i = 0; i <= xmax - xmin; ++i)
        colors[i] = PixelOf(ColorAt(Stops, xmax == xmin ? 0 : double(i) / (xmax - xmin)));
    for (int i = 0; i < Bitmap.Height(); ++i) {
        TPixel* const row = Bitmap.Pixels(H - 1 - i);
        for (int j = 0; j < W; ++j)
            row[j] = colors[turned(j, i) - xmin];
    }
}

void DrawGradientAngle(TStops Stops, TCanvas& Canvas, double Fraction, int W, int H)
{
    TBitmap bitmap;
    DrawGradientAngleToBmp(Stops, bitmap, Fraction, W, H);
    Canvas.Draw(0, 0, bitmap);
}

void DrawGradientAngleMirror(TStops Stops, TCanvas& Canvas, double Fraction, int W, int H)
{
    TBitmap bitmap;
    DrawGradientAngleToBmp(Stops, bitmap, Fraction, W, H);
    MirrorBmp24H(bitmap);
    Canvas.Draw(0, 0, bitmap);
}

bool MirrorBmp24H(TBitmap& Bitmap)
{
    // The swap works on three-byte pixels, so other depths are refused and left alone.
    if (Bitmap.Bits() != 24)
        return false;
    for (int y = 0; y < Bitmap.Height(); ++y)
        std::reverse(Bitmap.Pixels(y), Bitmap.Pixels(y) + Bitmap.Width());
    return true;
}

bool DrawBlindsH(TBitmap& Bitmap, int Count, TColor Color1, TColor Color2)
{
    // True lets the colours change from row to row, which gives horizontal bands.
    return DrawBlinds(Bitmap, Count, Color1, Color2, true);
}

bool DrawBlindsV(TBitmap& Bitmap, int Count, TColor Color1, TColor Color2)
{
    return DrawBlinds(Bitmap, Count, Color1, Color2, false);
}
