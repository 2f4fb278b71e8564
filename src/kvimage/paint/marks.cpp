/*
 * Turns marks and arrows into pixels on the paint planes. DrawMark asks IsSmooth which way to go.
 * The smooth way rasterizes the mark enlarged into an 8-bit coverage buffer, reduces it and blends
 * the colour in by that coverage; the plain way draws straight on the colour plane and repeats the
 * mark in white on the alpha plane. DrawArrow fills the same kind of buffer with QPainter and does
 * its own mixing.
 */
#include "paint/marks.h"

#include "raster/masks.h"
#include "raster/spline.h"

#include <QPainter>

#include <cmath>

namespace kvimage
{
void TMark::Draw(TCanvas& canvas) const
{
    // The corners are taken as they come, so the box may be inverted. There must be at least one
    // point, since front() and back() of an empty vector are undefined.
    const TRect box{Points.front().x, Points.front().y, Points.back().x, Points.back().y};
    switch (Kind) {
    case Line:
    case Freehand:
    case Polyline:
        canvas.Polyline(Points);
        break;
    case Curve:
        canvas.Polyline(SplineToPoints(Points));
        break;
    case Polygon:
        canvas.Polygon(Points);
        break;
    case Ellipse:
        canvas.Ellipse(box);
        break;
    case RoundRect:
        canvas.RoundRect(box, CornerWidth, CornerHeight);
        break;
    case Rectangle:
        canvas.Rectangle(box);
        break;
    }
    if (Ring) {
        const int radius = 4 * canvas.Pen.Width;
        canvas.Ellipse({box.right - radius, box.bottom - radius, box.right + radius, box.bottom + radius});
    }
}

TRect TMark::Area(int linewidth) const
{
    // A ring reaches four line widths from the last point, plus half a width for its own outline,
    // so five cover it. At width 3 a ringed line gets a margin of 5 * 3 + 1 = 16.
    const TRect box = BoxAround(Kind == Curve ? SplineToPoints(Points) : Points);
    // Drawn enlarged, a curve has more samples and may swing out a little further.
    const int margin = (Ring ? 5 : 1) * linewidth + (Kind == Curve ? 4 : 1);
    return {box.left - margin, box.top - margin, box.right + margin + 1, box.bottom + margin + 1};
}

TMark TMark::Moved(int dx, int dy) const
{
    TMark moved = *this;
    for (TPoint& point : moved.Points)
        point = {point.x + dx, point.y + dy};
    return moved;
}

// The line width is not part of the mark, so whoever draws the enlarged copy must scale the pen by
// the same factor.
TMark TMark::Enlarged(int factor) const
{
    TMark large = *this;
    for (TPoint& point : large.Points)
        point = {point.x * factor, point.y * factor};
    large.CornerWidth *= factor;
    large.CornerHeight *= factor;
    return large;
}

// The first items of the list of drawing modes. Only these can be drawn with smooth edges.
enum TDrawMode
{
    // The order counts: IsSmooth refuses what comes after dmOr, and Blend treats the modes up to
    // dmNotCopy as covering the old colour.
    dmCopy,
    dmNotCopy,
    dmXor,
    dmInvert,
    dmOr
};

TPen PenOf(const TToolOptions& options)
{
    return {options.ForeColor, options.LineWidth, options.PenStyle, options.PenMode};
}

// Relies on the order of TKind: the kinds before Polygon are the open lines.
TBrush BrushOf(const TMark& mark, const TToolOptions& options)
{
    return {options.FillColor, mark.Kind < TMark::Polygon ? bsClear : options.FillStyle};
}

bool IsSmooth(const TMark& mark, const TToolOptions& options, bool onmask)
{
    // Coverage carries a single colour, so a fill in a second colour rules out smooth drawing. A
    // fill in the line's own colour does not.
    const bool filled = options.FillStyle != bsClear && options.FillColor != options.ForeColor;
    if (!options.Smooth || options.DrawMode > dmOr || (options.PenStyle != psSolid && options.LineWidth < 2))
        return false;
    switch (mark.Kind) {
    case TMark::Line: {
        const TPoint from = mark.Points.front(), to = mark.Points.back();
        // An upright or level line one pixel wide has no slanted edge to smooth.
        const bool straight = from.x == to.x || from.y == to.y;
        return !onmask && !(straight && options.LineWidth == 1);
    }
    case TMark::Freehand:
        return !onmask;
    case TMark::Polyline:
    case TMark::Curve:
        return true;
    case TMark::RoundRect:
        return !filled && (onmask || (options.CornerWidth >= 2 && options.CornerHeight >= 2));
    case TMark::Rectangle:
        return false;
    default:
        return !filled;
    }
}

namespace
{
// What a mark leaves on a part of the plane, on white: 255 is no ink, 0 full ink.
struct TInk
{
    TBitmap Coverage;
    TRect Area;
};

// A coverage of 254 already counts as none, so a trace of one level changes neither colour nor
// alpha.
constexpr int NoInk = 254;

// The mark is drawn enlarged and then reduced, which smooths its edges.
TInk InkOf(const TMark& mark, const TToolOptions& options, const TBitmap& plane)
{
    // The factor depends on the size of the whole plane, not of the mark. On 2000 x 1500 =
    // 3,000,000 pixels a curve is still drawn at 4, other marks at 3. The product is taken in 64
    // bits so that it cannot overflow an int.
    const int64_t pixels = int64_t(plane.Width()) * plane.Height();
    const bool curve = mark.Kind == TMark::Curve;
    const int factor = pixels <= (curve ? 3'000'000 : 2'700'000)   ? 4
                       : pixels <= (curve ? 6'750'000 : 5'000'000) ? 3
                                                                   : 2;
    TRect area = Intersection(mark.Area(options.LineWidth), plane.Box());
    if (area.Empty()) // the layer may lie so far away that the enlarged points do not fit
        return {};
    // Rounds down to a multiple of 8, so 13 becomes 8. This must come before the buffer is sized,
    // because it widens the area.
    area.left &= ~7; // hatches stay aligned with the corner of the plane
    area.top &= ~7;
    TBitmap ink(area.Width() * factor, area.Height() * factor, 8);
    TCanvas canvas(ink);
    canvas.Pen.Width = options.LineWidth * factor;
    canvas.Brush = {clBlack, BrushOf(mark, options).Style};
    // Moving comes before enlarging, as the offset is in plane pixels: x = 20 with area.left = 16
    // and factor 4 lands at 16.
    mark.Moved(-area.left, -area.top).Enlarged(factor).Draw(canvas);
    factor == 4 ? BoxReduce8x4(ink) : factor == 3 ? BoxReduce8x3(ink) : BoxReduce8x2(ink);
    return {std::move(ink), area};
}

// The colour that the drawing mode makes of the old one where the ink is full.
TPixel Inked(TPixel old, TPixel ink, int drawmode)
{
    const auto channel = [drawmode](uint8_t d, uint8_t c) -> uint8_t {
        switch (drawmode) {
        case dmCopy:
            return c;
        case dmNotCopy:
            return 255 - c;
        case dmXor:
            return c ^ d;
        case dmInvert:
            return 255 - d;
        default:
            return c | d;
        }
    };
    return {channel(old.b, ink.b), channel(old.g, ink.g), channel(old.r, ink.r)};
}

// Calls pixel(x, y, coverage) where there is ink, whatever is selected.
template <class F> void EachInked(TPaintPlanes planes, const TInk& ink, F pixel)
{
    // The planes are a copy, so the caller keeps its selection.
    planes.Sel = nullptr;
    EachPixel(planes, ink.Area, [&](int x, int y, int) {
        if (const int v = ink.Coverage.Row(y - ink.Area.top)[x - ink.Area.left]; v < NoInk)
            pixel(x, y, v);
    });
}

void Blend(const TPaintPlanes& planes, const TInk& ink, TColor forecolor, int drawmode)
{
    const TPixel color = PixelOf(forecolor);
    EachInked(planes, ink, [&](int x, int y, int v) {
        double share = 1 - v / 255.0;
        if (planes.Alpha) {
            // The share has to be worked out from the old alpha, before the line below raises it.
            // Modes that compute with the old colour keep the bare coverage as their share.
            uint8_t& alpha = planes.Alpha->Row(y)[x];
            if (drawmode <= dmNotCopy)
                share = ShareOver(share, 255 - v, alpha);
            // Ink adds to the alpha up to the limit: alpha 100 with v = 55 gives 300, which is
            // held at 255.
            alpha = Clamp255(alpha + 255 - v);
        }
        TPixel& pixel = planes.Pixels.Pixels(y)[x];
        pixel = Mixed(pixel, Inked(pixel, color, drawmode), share);
    });
}

void DrawPlain(TBitmap& plane, const TMark& mark, const TPen& pen, const TBrush& brush)
{
    TCanvas canvas(plane);
    canvas.Pen = pen;
    canvas.Brush = brush;
    mark.Draw(canvas);
}
}

void DrawMark(const TPaintPlanes& planes, const TMark& mark, const TToolOptions& options)
{
    // Planes without an alpha are treated as a mask.
    if (IsSmooth(mark, options, !planes.Alpha)) {
        Blend(planes, InkOf(mark, options, planes.Pixels), options.ForeColor, options.DrawMode);
        return;
    }
    TMark plain = mark;
    plain.Ring = false;
    const TBrush brush = BrushOf(mark, options);
    DrawPlain(planes.Pixels, plain, PenOf(options), brush);
    if (planes.Alpha) // whatever the drawing mode did, the mark is opaque
        DrawPlain(*planes.Alpha, plain, {clWhite, options.LineWidth, options.PenStyle},
                  {clWhite, brush.Style});
}

TRect ArrowArea(TPoint from, TPoint to, const TToolOptions& options)
{
    // A head that is switched off counts as 0, and 2 is the least. With width 3 and one head of 6
    // by 4, Area gets 7 * 3 = 21 and adds its own 1 to the margin.
    const int head =
        std::max({2, options.StartArrow * std::max(options.StartArrowWidth, options.StartArrowHeight),
                  options.EndArrow * std::max(options.EndArrowWidth, options.EndArrowHeight)});
    return TMark{TMark::Line, {from, to}}.Area((head + 1) * options.LineWidth);
}

// Draws a head with its tip at `tip`, `length` long and `base` wide, in units of the line's width. Returns
// where the line ends: at the base of a solid head, or at the tip.
static QPointF DrawHead(QPainter& painter, QPointF tip, QPointF back, double width, int length, int base,
                        bool solid)
{
    // `along` is one line width long, so length and base scale with the line: width 2 and length 5
    // put the foot 10 pixels behind the tip. Tip and back must differ, or this divides by zero.
    const QPointF way = back - tip, along = way / std::hypot(way.x(), way.y()) * width;
    const QPointF across(along.y(), -along.x()), foot = tip + along * length;
    const QPolygonF head{foot + across * base / 2, tip, foot - across * base / 2};
    if (!solid) {
        painter.setPen(QPen(Qt::black, width, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin));
        painter.setBrush(Qt::NoBrush);
        painter.drawPolyline(head);
        return tip;
    }
    painter.setPen(Qt::NoPen);
    painter.setBrush(Qt::black);
    painter.drawPolygon(head);
    // Ending the line at the foot keeps its flat end from showing beside the narrowing tip.
    return foot;
}

void DrawArrow(const TPaintPlanes& planes, TPoint from, TPoint to, const TToolOptions& options)
{
    const TRect area = Intersection(ArrowArea(from, to, options), planes.Pixels.Box());
    if (area.Empty() || from == to)
        return;
    TInk ink{TBitmap(area.Width(), area.Height(), 8), area};
    QImage image = ink.Coverage.View();
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    // Whole coordinates then mean the middle of a pixel, not its corner.
    painter.translate(0.5 - area.left, 0.5 - area.top);
    const QPointF start(from.x, from.y), end(to.x, to.y);
    const int width = options.LineWidth;
    QLineF line(start, end);
    if (options.StartArrow)
        line.setP1(DrawHead(painter, start, end, width, options.StartArrowWidth, options.StartArrowHeight,
                            options.StartArrowSolid));
    if (options.EndArrow)
        line.setP2(DrawHead(painter, end, start, width, options.EndArrowWidth, options.EndArrowHeight,
                            options.EndArrowSolid));
    // Heads that meet leave no line between them.
    if (QPointF::dotProduct(line.p2() - line.p1(), end - start) > 0) {
        // Indexed by PenStyle, so the order must match it up to psDashDotDot; later styles are
        // drawn solid.
        constexpr Qt::PenStyle Styles[] = {Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::DashDotLine,
                                           Qt::DashDotDotLine};
        const Qt::PenStyle style =
            options.PenStyle <= psDashDotDot ? Styles[options.PenStyle] : Qt::SolidLine;
        painter.setPen(QPen(Qt::black, width, style, Qt::FlatCap));
        painter.drawLine(line);
    }
    // Painting must have ended before the coverage is read below.
    painter.end();
    const TPixel color = PixelOf(options.ForeColor);
    EachInked(planes, ink, [&](int x, int y, int v) {
        const double share = 1 - v / 255.0;
        uint8_t* const alpha = planes.Alpha ? planes.Alpha->Row(y) + x : nullptr;
        TPixel& pixel = planes.Pixels.Pixels(y)[x];
        pixel = Mixed(pixel, color, ShareOver(share, 255 - v, alpha ? *alpha : 255));
        // Alpha moves towards 255 by the share, after the colour has used its old value: 100 at a
        // share of 0.6 becomes 40 + 153 = 193.
        if (alpha)
            *alpha = uint8_t(Round(*alpha * (1 - share) + 255 * share));
    });
}
}
