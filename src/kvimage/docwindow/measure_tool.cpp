/*
 * Converts lengths between pixels and other units, works out the angle of a line, and lets the
 * user measure by dragging. At each movement the tool takes the pointer in picture coordinates,
 * straightens the line if Shift is held, and sends the finished text to the option bar. Paint
 * draws from the same two ends, which are kept after the release until the next press. Lengths in
 * other units depend on the resolution passed in, while pixels do not.
 */
#include "docwindow/document_window.h"
#include "docwindow/measure.h"
#include "docwindow/rubber_band.h"
#include "docwindow/selecting.h"
#include "platform/numbers.h"
#include "platform/texts.h"
#include "shell/main_window.h"
#include "shell/option_bar.h"
#include "ui/picture_view.h"

#include <cmath>
#include <numbers>

namespace kvimage
{
static double PerInch(int unit)
{
    // How many of the unit make an inch; inches themselves, and any unit not named here, give 1.
    return unit == 1 ? 25.4 : unit == InCentimetres ? 2.54 : 1;
}

int PixelsOf(double length, int unit, int dpi)
{
    // 2.54 centimetres at 300 dpi are 300 pixels. For pixels the resolution plays no part.
    return unit == InPixels ? Round(length) : HalfUp(length * dpi / PerInch(unit));
}

double InUnit(int pixels, int unit, int dpi)
{
    return unit == InPixels ? pixels : double(pixels) / dpi * PerInch(unit);
}

// The largest angle whose sine is not above the value, in degrees with two decimals.
static double ArcSinDegree(double value)
{
    const auto sine = [](int hundredths) { return std::sin(hundredths / 100.0 * std::numbers::pi / 180); };
    // Starts at most one hundredth above the computed angle and steps down until the sine fits.
    // For 0.6 the arc sine is 36.8699 degrees, so the search starts at 36.87, whose sine is too
    // large, and ends at 36.86. The limits keep the argument within 1 and the angle within 90
    // degrees.
    int angle = std::min(9000, Trunc(std::asin(std::min(value, 1.0)) * 18000 / std::numbers::pi) + 1);
    while (angle > 0 && sine(angle) > value)
        --angle;
    return angle / 100.0;
}

double LineAngle(TPoint from, TPoint to)
{
    const double dx = std::abs(to.x - from.x), dy = std::abs(to.y - from.y), length = std::hypot(dx, dy);
    const bool right = to.x >= from.x, up = to.y <= from.y;
    if (right)
        return up ? ArcSinDegree(dy / length) : -ArcSinDegree(dy / length);
    return up ? 90 + ArcSinDegree(dx / length) : -90 - ArcSinDegree(dx / length);
}

QString MeasureText(TPoint from, TPoint to, int dpi)
{
    const auto value = [dpi](int pixels) {
        return QStringLiteral("%1px(%2cm)")
            .arg(pixels)
            .arg(NumberText(InUnit(pixels, InCentimetres, dpi), 2));
    };
    const int dx = std::abs(to.x - from.x), dy = std::abs(to.y - from.y);
    return QStringLiteral("宽:") + value(dx) + QStringLiteral(" 高:") + value(dy) + QStringLiteral(" 长:") +
           value(HalfUp(std::hypot(dx, dy))) + QStringLiteral(" 角度:") + NumberText(LineAngle(from, to), 1) +
           QStringLiteral("°  |  X1:") + value(from.x) + QStringLiteral("  Y1:") + value(from.y) +
           QStringLiteral("  |  X2:") + value(to.x) + QStringLiteral("  Y2:") + value(to.y) +
           QStringLiteral("  ");
}

TPoint Straightened(TPoint from, TPoint to)
{
    const int dx = to.x - from.x, dy = std::abs(to.y - from.y);
    if (dx == 0 || dy == 0)
        return to;
    const double sine = dy / std::hypot(dx, dy);
    // The sine of the slope chooses the direction: up to 0.33, about 19 degrees, the line becomes
    // horizontal, and above 0.66, about 41 degrees, vertical. Between them the height is kept and
    // the width follows it: 100 across and 50 down has a sine of 0.45 and ends at 50, 50.
    if (sine <= 0.33)
        return {to.x, from.y};
    if (sine > 0.66)
        return {from.x, to.y};
    return {dx > 0 ? from.x + dy : from.x - dy, to.y};
}

namespace
{
// Shows the length and direction of a dragged line. The last one stays on the picture.
class TMeasureTool : public TTool
{
public:
    void Press(TForm2& document, const TToolEvent& event) override
    {
        dn = true;
        // Equal ends mean that there is no line, so the previous one is no longer painted.
        from = to = RealPoint(document, event);
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        document.View().viewport()->setCursor(Qt::CrossCursor);
        if (!dn)
            return;
        const TPoint pointer = RealPoint(document, event);
        const TPoint end = event.Shift & Qt::ShiftModifier ? Straightened(from, pointer) : pointer;
        // The line keeps its last end when the pointer returns to the start. LineAngle also needs
        // two different points, as it divides by the length.
        if (end == from)
            return;
        to = end;
        document.Main.OptionBar().ShowMeasured(MeasureText(from, to, document.qzImg->PicDPI));
    }

    void Release(TForm2& document, const TToolEvent& event) override
    {
        Move(document, event);
        dn = false;
    }

    bool Busy() const override { return dn; }
    void Finish(TForm2&) override { dn = false; }

    void Paint(TForm2& document, QPainter& painter) override
    {
        if (from == to)
            return;
        const TqzImageVcl& img = *document.qzImg;
        const QPoint ends[] = {InView(img, from), InView(img, to)};
        DrawDotted(painter, [&] { painter.drawLine(ends[0], ends[1]); });
        UseInvertingPen(painter);
        for (const QPoint& end : ends) {
            painter.drawLine(end - QPoint(4, 0), end + QPoint(3, 0));
            painter.drawLine(end - QPoint(0, 4), end + QPoint(0, 3));
        }
    }

private:
    bool dn = false;
    TPoint from, to; // picture coordinates
};

const TToolRow measure{tcMeasure, [] { return std::make_unique<TMeasureTool>(); }};
}
}
