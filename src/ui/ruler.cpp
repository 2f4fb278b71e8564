/*
 * Paints a ruler from a cached image of its scale. paintEvent redraws the cache if the widget's
 * size changed or the area asked for reaches beyond it, then copies it and draws the dotted
 * position line on top, so moving the line does not by itself redraw the scale. DrawScale hands a
 * TScalePen to the function for the chosen unit, and the pen turns positions along the ruler into
 * either direction. A change of the public fields shows after RefDraw1 has emptied the cached
 * area.
 */
#include "ui/ruler.h"

#include "platform/numbers.h"
#include "ui/color_swatch.h"

#include <QPaintEvent>
#include <QPainter>

TkvRuler::TkvRuler(QWidget* parent, TkvRulerStyle style)
    : QWidget(parent), Style(style), PixelsPerInch(logicalDpiY())
{
    QFont small = font();
    small.setPixelSize(10);
    setFont(small);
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

    void Tick(int at, int from, int to) const
    {
        painter.fillRect(horizontal ? QRect(at, from, 1, to - from) : QRect(from, at, to - from, 1), color);
    }
    int Depth() const { return horizontal ? height : width; }
    void FullTick(int at) const { Tick(at, 0, Depth()); }
    void OuterTick(int at, int length) const { Tick(at, Depth() - length, Depth()); }
    void InnerTick(int at, int length) const { Tick(at, 0, length); }
    void Text(int x, int y, const QString& text) const
    {
        painter.drawText(x, y + painter.fontMetrics().ascent(), text);
    }
};

// One mark out of two or more is left out where they would stand closer than the gap.
struct TSpacing
{
    const int gap;
    int last;
    bool Fits(int at)
    {
        if (at - last < gap)
            return false;
        // A skipped mark leaves last alone, so the gap is measured from the last one drawn.
        last = at;
        return true;
    }
};
}

static void PixelScale(const TScalePen& pen, int length, double zoom)
{
    // Labels start at -30 so that the one at 0 fits; the ticks start at 0, which keeps them at a
    // distance from the full tick there.
    TSpacing labels{30, -30}, medium{6, 0}, small{3, 0};
    // One step is 5 picture pixels: a length of 500 at zoom 2 gives 50 steps, 10 apart on screen.
    // At zoom 0.5 the labels would stand 25 apart, below the gap of 30, so every second one is
    // left out with its tick.
    const int count = HalfUp(length / zoom / 5);
    for (int i = 0; i <= count; i++) {
        const int at = HalfUp(i * 5 * zoom);
        if (i % 10 == 0) {
            if (!labels.Fits(at))
                continue;
            pen.FullTick(at);
            const QString text = QString::number(i * 5);
            if (pen.horizontal) {
                pen.Text(at + 1, 0, text);
                continue;
            }
            int down = 0;
            // On a vertical ruler the digits stand one below the other, three quarters of the font
            // height apart.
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
    TSpacing labels{32, -32};
    // At 96 pixels per inch a millimetre is 3.78 pixels, so at zoom 1 the centimetre marks lie at
    // 0, 38 and 76. The full tick is drawn even where its number is left out.
    const double millimetre = pixelsperinch / 25.4;
    const int count = Trunc(length / zoom / millimetre);
    for (int i = 0; i <= count; i++) {
        const int at = HalfUp(i * millimetre * zoom);
        if (i % 10 != 0) {
            pen.InnerTick(at, i % 5 == 0 ? 6 : 3);
            continue;
        }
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
        // The whole ruler counts as 100, whatever the zoom: a length of 200 puts 25 percent at 50.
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
    drawn = part;
    whole = size();
    scale = QImage(part.size(), QImage::Format_RGB32);
    scale.fill(QColorOf(BackColor));
    QPainter painter(&scale);
    // The scale functions count from the start of the ruler; what falls outside this part is
    // clipped by the image.
    painter.translate(-part.topLeft());
    painter.setFont(font());
    painter.setPen(palette().color(QPalette::WindowText));
    const bool horizontal = Style == kvHorizontal;
    const TScalePen pen{painter, horizontal, width(), height(), QColorOf(ForeColor)};
    const int length = horizontal ? width() : height();
    painter.fillRect(horizontal ? QRect(0, height() - 1, width(), 1) : QRect(width() - 1, 0, 1, height()),
                     pen.color);
    if (RulerUnit == kvPercent)
        PercentScale(pen, length);
    else if (RulerUnit == kvCM && PixelsPerInch > 0 && Zoom > 0)
        CentimetreScale(pen, length, Zoom, PixelsPerInch);
    else if (RulerUnit == kvPixel && Zoom > 0)
        PixelScale(pen, length, Zoom);
}

void TkvRuler::RefDraw1()
{
    drawn = {};
    update();
}

void TkvRuler::SetPosition(int value)
{
    if (value == position)
        return;
    // Only the old and the new line need painting, each one pixel wide.
    for (const int line : {position, value})
        update(Style == kvHorizontal ? QRect(line, 0, 1, height()) : QRect(0, line, width(), 1));
    position = value;
}

void TkvRuler::paintEvent(QPaintEvent* event)
{
    constexpr int Ahead = 2000; // for scrolling
    // With 2000 on either side, a request for 4000 to 4800 on a long ruler caches 2000 to 6800,
    // and scrolling within that only copies.
    if (whole != size() || !drawn.contains(event->rect()))
        DrawScale(event->rect().adjusted(-Ahead, -Ahead, Ahead, Ahead) & rect());
    QPainter painter(this);
    painter.drawImage(drawn.topLeft(), scale);
    painter.setPen(QPen(QColorOf(PosColor), 1, Qt::DotLine));
    if (Style == kvHorizontal)
        painter.drawLine(position, 0, position, height());
    else
        painter.drawLine(0, position, width(), position);
}
