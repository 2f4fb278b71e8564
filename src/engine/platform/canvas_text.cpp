/*
 * Measures text and draws it on the canvas, turned by the font's angle about the point given.
 * TextOut fills the turned text box first when the brush is solid, then paints the letters into a
 * grey image that covers just the part on the bitmap, and last mixes the font colour into the
 * pixels by that coverage. TextExtent gives the size for both the box and the letters' reach.
 */
#include "platform/canvas.h"

#include "platform/fonts.h"
#include "platform/numbers.h"

#include <QFontMetricsF>
#include <QPainter>

TSize TCanvas::TextExtent(const QString& text) const
{
    const QFontMetricsF metrics(FontOf(Font));
    return {Round(metrics.horizontalAdvance(text)), Round(metrics.height())};
}

void TCanvas::TextOut(int x, int y, const QString& text)
{
    const QFont font = FontOf(Font);
    const QFontMetricsF metrics(font);
    const TSize extent = TextExtent(text);
    QTransform turn;
    // Angle counts tenths of a degree against the clock, while Qt turns with it: 900 becomes -90,
    // and the text runs upwards.
    turn.rotate(-Font.Angle / 10.0);

    if (Brush.Style == bsSolid) {
        const QRectF box(0, 0, extent.width, extent.height);
        std::vector<TPoint> corners;
        for (const QPointF corner : {box.topLeft(), box.topRight(), box.bottomRight(), box.bottomLeft()}) {
            const QPointF turned = turn.map(corner);
            corners.push_back({x + Round(turned.x()), y + Round(turned.y())});
        }
        FillRegion(PolygonRegion(corners));
    }

    // Letters may reach over their box; only what falls on the bitmap is drawn.
    const double margin = metrics.height();
    // One line height is added on each side, so top and bottom run from -margin to 2 * margin.
    const QRect reach =
        turn.mapRect(QRectF(-margin, -margin, extent.width + 2 * margin, 3 * margin)).toAlignedRect();
    // QRect's right() and bottom() are the last pixel inside, hence the + 1 for an exclusive edge.
    const TRect area = Intersection(
        {x + reach.left(), y + reach.top(), x + reach.right() + 1, y + reach.bottom() + 1}, target.Box());
    if (text.isEmpty() || area.Empty())
        return;
    QImage coverage(area.Width(), area.Height(), QImage::Format_Grayscale8);
    coverage.fill(Qt::white);
    QPainter painter(&coverage);
    painter.setRenderHints(QPainter::TextAntialiasing | QPainter::Antialiasing);
    painter.setFont(font);
    painter.setPen(Qt::black); // white letters on black would come out bolder
    painter.translate(x - area.left, y - area.top);
    painter.setTransform(turn, true);
    painter.drawText(QPointF(0, Round(metrics.ascent())), text);
    painter.end();

    const TPixel ink = PixelOf(Font.Color);
    for (int row = area.top; row < area.bottom; ++row) {
        const uint8_t* const paper = coverage.constScanLine(row - area.top);
        for (int column = area.left; column < area.right; ++column) {
            const int share = 255 - paper[column - area.left];
            if (share == 0)
                continue;
            const TPixel ground = PixelOf(target.Color(column, row));
            // Adding 127 rounds to the nearest value: from 200 to 0 with share 64 gives 38327 /
            // 255 = 150.
            const auto mixed = [&](int from, int to) {
                return (from * (255 - share) + to * share + 127) / 255;
            };
            SetPixel(column, row,
                     ColorOf(mixed(ground.r, ink.r), mixed(ground.g, ink.g), mixed(ground.b, ink.b)));
        }
    }
}
