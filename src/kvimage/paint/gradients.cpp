/*
 * Draws gradients into the planes of a layer, either in a box or sloped along a line. Both ways
 * get their colours from StopsOf, turned round according to the option and the direction of the
 * drag. The box goes through DrawThrough with a second drawing for alpha. The line covers the
 * whole planes without a selection; with one it is drawn aside over a span and then mixed in pixel
 * by pixel.
 */
#include "paint/gradients.h"

#include "raster/gradients.h"

#include <cmath>

namespace kvimage
{
// The colours of the gradient. When it is reversed, each transition keeps its length.
static std::vector<TColorListRcd> StopsOf(const TToolOptions& options, bool reversed)
{
    // Without a chosen gradient the colours run from background to foreground.
    const std::vector<TColorListRcd> stops = options.Gradient.value_or(
        std::vector<TColorListRcd>{{options.BackColor, 0, 0.5}, {options.ForeColor, 0, 0.5}});
    if (!reversed)
        return stops;
    std::vector<TColorListRcd> turned(stops.rbegin(), stops.rend());
    const int count = int(stops.size());
    // A length belongs to the transition that starts at its stop, so lengths shift by one against
    // the colours. Lengths 0.3, 0.7 and a last one become 0.7, 0.3 and 0.3; the last stop starts
    // no transition, and max only keeps its index valid.
    for (int k = 0; k < count; ++k)
        turned[k].Length = stops[std::max(count - 2 - k, 0)].Length;
    return turned;
}

static double Share(int selected, int alpha)
{
    return ShareOver(selected / 255.0, selected, alpha);
}

void DrawBoxGradient(const TPaintPlanes& planes, TPoint from, TPoint to, const TToolOptions& options)
{
    const int tool = options.ToolCode;
    // Within a selection the horizontal direction decides for all tools.
    const bool bydown = tool == tcVerticalGradient && !planes.Sel;
    // Two reversals cancel out: dragging left with the option on gives the original order.
    const bool reversed = options.GradientReversed != (bydown ? to.y < from.y : to.x < from.x);
    const std::vector<TColorListRcd> stops = StopsOf(options, reversed);
    const auto [left, right] = std::minmax(from.x, to.x);
    const auto [top, bottom] = std::minmax(from.y, to.y);
    const TRect box{left, top, right, bottom};
    // Any other tool code draws the ellipse.
    const auto gradient = tool == tcHorizontalGradient ? DrawGradientH
                          : tool == tcVerticalGradient ? DrawGradientV
                          : tool == tcRectGradient     ? DrawGradientRect
                                                       : DrawGradientEllipse;
    const auto draw = [&](TBitmap& pixels, TBitmap* alpha) {
        TCanvas canvas(pixels);
        gradient(stops, canvas, box.left, box.top, box.Width(), box.Height());
        if (!alpha)
            return;
        // What the gradient covers, to the pixel: its rings leave out other edges than a box of the canvas.
        const std::vector<TColorListRcd> white{{clWhite, 0, 1}, {clWhite}};
        // The same shape in plain white, so alpha covers just what the colours cover.
        TCanvas opaque(*alpha);
        opaque.Pen.Color = clWhite; // for a box without width
        gradient(white, opaque, box.left, box.top, box.Width(), box.Height());
    };
    DrawThrough(planes, draw, Share);
}

// What the gradient spans: the selected pixels and the line.
static TRect SpanOf(const TPaintPlanes& planes, TPoint from, TPoint to)
{
    const TPoint place = planes.Place;
    // The selection is kept in picture coordinates, so the box of the planes is moved by Place to
    // cut out its part.
    const TRect selected = SelectedBox(MaskIn(*planes.Sel, planes.Pixels.Box().Moved(place.x, place.y)));
    // Returns before the union, or the line alone would make a span with nothing selected.
    if (selected.Empty())
        return selected;
    const auto [left, right] = std::minmax(from.x, to.x);
    const auto [top, bottom] = std::minmax(from.y, to.y);
    // The far edges are exclusive, so 1 is added to take in the end pixels: 10 to 14 spans 10 up
    // to 15.
    return United(selected, {left, top, right + 1, bottom + 1});
}

void DrawLineGradient(const TPaintPlanes& planes, TPoint from, TPoint to, TLineWay way,
                      const TToolOptions& options)
{
    const auto [dx, dy, straight] = way;
    const std::vector<TColorListRcd> stops =
        StopsOf(options, options.GradientReversed != (dy < 0 && dx != 0));
    const bool mirrored = (dx < 0 && dy > 0) || (dx > 0 && dy < 0);
    // The sine of the slope, 0 when level and 1 when vertical: dx 40 and dy 30 give 30 / 50 = 0.6,
    // which Shift rounds to 0.5. The test for a click avoids 0 / 0.
    double steepness = dx == 0 && dy == 0 ? 0 : std::abs(dy) / std::hypot(dx, dy);
    if (straight)
        steepness = steepness < 0.33 ? 0 : steepness < 0.66 ? 0.5 : 1;
    const auto draw = [&](TBitmap& pixels) {
        TCanvas canvas(pixels);
        (mirrored ? DrawGradientAngleMirror : DrawGradientAngle)(stops, canvas, steepness, pixels.Width(),
                                                                 pixels.Height());
    };
    // Here the ends of the line play no part, only its direction. Alpha becomes opaque even when
    // the gradient has no stops.
    if (!planes.Sel) {
        if (!stops.empty())
            draw(planes.Pixels);
        if (planes.Alpha)
            planes.Alpha->Fill(255);
        return;
    }
    const TRect span = SpanOf(planes, from, to);
    // Without stops the bitmap has no width and counts as empty; the colours then stay, but alpha
    // still rises below.
    TBitmap gradient = TBitmap::Raw(stops.empty() ? 0 : span.Width(), span.Height());
    if (!gradient.Empty())
        draw(gradient);
    EachPixel(planes, span, [&](int x, int y, int selected) {
        uint8_t* const alpha = planes.Alpha ? planes.Alpha->Row(y) + x : nullptr;
        if (!gradient.Empty()) {
            TPixel& pixel = planes.Pixels.Pixels(y)[x];
            // Uses alpha before it is raised below; planes without alpha count as opaque.
            const double share = Share(selected, alpha ? *alpha : 255);
            // The bitmap starts at the corner of the span, not of the planes.
            pixel = Mixed(pixel, gradient.Pixel(x - span.left, y - span.top), share);
        }
        if (alpha)
            *alpha = Clamp255(*alpha + selected);
    });
}
}
