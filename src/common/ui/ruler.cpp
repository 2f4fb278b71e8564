/*
 * Draws a scale along a picture and keeps the drawn stretch as an image, so that moving the
 * position line or scrolling a little need not draw it again. paintEvent works out which stretch
 * is exposed, calls DrawScale when the image does not cover it, and then puts the image and the
 * dotted line on the widget. DrawScale hands a TScalePen to one of three functions, one for each
 * unit. Scale coordinates are device pixels counted from the start of the whole scale, while the
 * widget's geometry is in Qt's logical pixels; Place and ScaleOrigin convert between them.
 */
#include "ui/ruler.h"

#include "platform/numbers.h"
#include "ui/color_swatch.h"
#include "ui/device_pixels.h"

#include <QPaintEvent>
#include <QPainter>

TkvRuler::TkvRuler(QWidget* parent, TkvRulerStyle style)
    : QWidget(parent), Style(style), PixelsPerInch(logicalDpiY())
{
    QFont small = font();
    small.setPixelSize(10);
    setFont(small);
    // Qt no longer clears the background, so paintEvent has to fill the whole exposed area itself.
    setAttribute(Qt::WA_OpaquePaintEvent);
}

namespace
{
// Draws along the ruler, whichever way it runs. "Outer" is the edge at the picture, "inner" the opposite one.
struct TScalePen
{
    QPainter& painter;
    const bool horizontal;
    const int width, height;
    const QColor color;
    const double scale; // of the screen; marks and gaps keep their apparent size

    int Scaled(int length) const { return Round(length * scale); }
    void Tick(int at, int from, int to) const
    {
        painter.fillRect(horizontal ? QRect(at, from, 1, to - from) : QRect(from, at, to - from, 1), color);
    }
    int Depth() const { return horizontal ? height : width; }
    void FullTick(int at) const { Tick(at, 0, Depth()); }
    void OuterTick(int at, int length) const { Tick(at, Depth() - Scaled(length), Depth()); }
    void InnerTick(int at, int length) const { Tick(at, 0, Scaled(length)); }
    void Text(int x, int y, const QString& text) const
    {
        painter.drawText(x, y + painter.fontMetrics().ascent(), text);
    }
};

// Leaves out marks that would stand closer together than the gap.
struct TSpacing
{
    const int gap;
    int last;
    bool Fits(int at)
    {
        // A refused mark leaves `last` alone, so the distance is measured from the last mark that
        // was accepted.
        if (at - last < gap)
            return false;
        last = at;
        return true;
    }
};
}

static void PixelScale(const TScalePen& pen, int length, double zoom)
{
    // Labels start one gap before zero so that the mark at 0 gets its number. The shorter marks
    // start at 0 and so keep their distance from that first full line.
    TSpacing labels{pen.Scaled(30), -pen.Scaled(30)}, medium{pen.Scaled(6), 0}, small{pen.Scaled(3), 0};
    // There is one step for every 5 picture pixels: a scale of 1000 device pixels at zoom 2 shows
    // 500 of them and has 100 steps.
    const int count = HalfUp(length / zoom / 5);
    for (int i = 0; i <= count; i++) {
        const int at = HalfUp(i * 5 * zoom);
        if (i % 10 == 0) {
            // A label that does not fit loses its line too. At zoom 0.1 and screen scale 1, steps
            // of 50 lie 5 pixels apart, so with a gap of 30 the labels are 0, 300, 600 and so on.
            if (!labels.Fits(at))
                continue;
            pen.FullTick(at);
            const QString text = QString::number(i * 5);
            if (pen.horizontal) {
                pen.Text(at + 1, 0, text);
                continue;
            }
            // On a vertical ruler the digits stand below one another, three quarters of a line
            // height apart.
            int down = 0;
            for (const QChar digit : text) {
                pen.Text(0, at + 1 + down, digit);
                down += Round(0.75 * pen.painter.fontMetrics().height());
            }
        } else if (i % 2 == 0) {
            if (medium.Fits(at))
                pen.OuterTick(at, 6);
        } else if (small.Fits(at)) {
            pen.OuterTick(at, 3);
        }
    }
}

static void CentimetreScale(const TScalePen& pen, int length, double zoom, int pixelsperinch)
{
    TSpacing labels{pen.Scaled(32), -pen.Scaled(32)};
    // Device pixels for one millimetre at zoom 1: 96 per inch gives about 3.78.
    const double millimetre = pixelsperinch / 25.4;
    const int count = Trunc(length / zoom / millimetre);
    for (int i = 0; i <= count; i++) {
        const int at = HalfUp(i * millimetre * zoom);
        if (i % 10 != 0) {
            pen.InnerTick(at, i % 5 == 0 ? 6 : 3);
            continue;
        }
        // Unlike in PixelScale, the line of a centimetre stays even when its number has no room.
        pen.FullTick(at);
        if (!labels.Fits(at))
            continue;
        const QString text = QString::number(i / 10);
        if (pen.horizontal)
            pen.Text(at + 1, 3, text);
        else
            pen.Text(pen.width - pen.painter.fontMetrics().horizontalAdvance(text), at + 1, text);
    }
}

static void PercentScale(const TScalePen& pen, int length)
{
    for (int i = 0; i <= 100; i++) {
        const int at = HalfUp(length / 100.0 * i);
        pen.OuterTick(at, i % 5 == 0 ? 6 : 3);
        if (i % 10 != 0)
            continue;
        pen.FullTick(at);
        if (pen.horizontal)
            pen.Text(at + 1, 0, QString::number(i));
        else
            pen.Text(0, at + 1, QString::number(i));
    }
}

void TkvRuler::DrawScale(const QRect& part)
{
    // paintEvent compares these two with what it needs next, so they must describe the image made
    // here.
    drawn = part;
    whole = ScaleSize();
    scale = QImage(part.size(), QImage::Format_RGB32);
    scale.fill(QColorOf(BackColor));
    QPainter painter(&scale);
    // The scale functions draw in coordinates of the whole scale; this shift brings the wanted
    // part to the image's corner, and the rest is clipped.
    painter.translate(-part.topLeft());
    QFont digits = font();
    digits.setPixelSize(Round(digits.pixelSize() * devicePixelRatioF()));
    painter.setFont(digits);
    painter.setPen(palette().color(QPalette::WindowText));
    const bool horizontal = Style == kvHorizontal;
    const TScalePen pen{painter,        horizontal,          whole.width(),
                        whole.height(), QColorOf(ForeColor), devicePixelRatioF()};
    const int along = horizontal ? pen.width : pen.height;
    painter.fillRect(horizontal ? QRect(0, pen.height - 1, along, 1) : QRect(pen.width - 1, 0, 1, along),
                     pen.color);
    if (RulerUnit == kvPercent)
        PercentScale(pen, along);
    else if (RulerUnit == kvCM && PixelsPerInch > 0 && Zoom > 0)
        CentimetreScale(pen, along, Zoom, PixelsPerInch);
    else if (RulerUnit == kvPixel && Zoom > 0)
        PixelScale(pen, along, Zoom);
}

void TkvRuler::Place(int from, int size)
{
    start = from;
    length = size;
    const double factor = devicePixelRatioF();
    // Rounding outwards makes the widget cover the scale completely. With a factor of 1.5, a start
    // of 100 and a size of 200, it runs from 66 to 200, which is device pixels 99 to 300, and
    // ScaleOrigin makes up for the one pixel in front.
    const int first = int(std::floor(start / factor)), last = int(std::ceil((start + length) / factor));
    setGeometry(Style == kvHorizontal ? QRect(first, 0, last - first, height())
                                      : QRect(0, first, width(), last - first));
    // With a scaled screen the start can change while the rounded geometry stays the same, as from
    // 99 to 100 at 1.5, and then setGeometry causes no repaint.
    if (factor != 1)
        update();
}

QSize TkvRuler::ScaleSize() const
{
    QSize pixels = size() * devicePixelRatioF();
    if (length > 0)
        (Style == kvHorizontal ? pixels.rwidth() : pixels.rheight()) = length;
    return pixels;
}

QPoint TkvRuler::ScaleOrigin() const
{
    if (length == 0)
        return {};
    // Where the parent's corner lies as seen from this widget, usually negative along the ruler;
    // adding `start` gives the beginning of the scale.
    const QPoint parent = DeviceOrigin(*parentWidget()).toPoint() - DeviceOrigin(*this).toPoint();
    return Style == kvHorizontal ? QPoint(parent.x() + start, 0) : QPoint(0, parent.y() + start);
}

void TkvRuler::RefDraw1()
{
    // An empty `drawn` contains nothing, which forces the next paintEvent to call DrawScale.
    drawn = {};
    update();
}

void TkvRuler::SetPosition(int value)
{
    if (value == position)
        return;
    // The old line has to be wiped as well as the new one drawn. Each strip begins one pixel early
    // and is 4 wide to allow for the rounding to logical pixels.
    for (const int line : {position, value}) {
        const int at = Trunc(line / devicePixelRatioF()) - 1;
        update(Style == kvHorizontal ? QRect(at, 0, 4, height()) : QRect(0, at, width(), 4));
    }
    position = value;
}

void TkvRuler::paintEvent(QPaintEvent* event)
{
    constexpr int Ahead = 2000; // drawn beyond the visible part, for scrolling
    const QRect all({}, ScaleSize()),
        part = DeviceRect(*this, event->rect()).translated(-ScaleOrigin()) & all;
    // Only a new size or an uncovered part is noticed here. A change of unit or colour that keeps
    // the size needs RefDraw1.
    if (whole != all.size() || !drawn.contains(part))
        DrawScale(part.adjusted(-Ahead, -Ahead, Ahead, Ahead) & all);
    QPainter painter(this);
    // The event's rectangle is in logical pixels, so this fill comes before the painter is
    // switched to device pixels.
    painter.fillRect(event->rect(), QColorOf(BackColor));
    UseDevicePixels(painter, *this);
    painter.translate(ScaleOrigin());
    painter.drawImage(drawn.topLeft(), scale);
    painter.setPen(QPen(QColorOf(PosColor), 1, Qt::DotLine));
    if (Style == kvHorizontal)
        painter.drawLine(position, 0, position, whole.height());
    else
        painter.drawLine(0, position, whole.width(), position);
}
