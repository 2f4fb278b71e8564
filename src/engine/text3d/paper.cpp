/*
 * Paints shapes, one colour at a time, onto a colour plane with a separate 8-bit alpha plane. The
 * constructor sizes both planes for the turned frame and prepares `view`, but Fill and Cover
 * expect paper pixels, so shapes have to be mapped first. Cover lets Qt draw the coverage piece by
 * piece, and Mix blends the ink into both planes. ShownBox finds the part of an alpha plane that
 * isn't empty.
 */
#include "text3d/paper.h"

#include "platform/draw_budget.h"
#include "platform/numbers.h"
#include "raster/rotate.h"

namespace
{
// Large pictures are drawn in square pieces of this many pixels a side.
constexpr int Piece = 4096;

TDrawn Blank(int width, int height, int degrees)
{
    // Holds references, so the second call tests the turned size. The product is taken in double
    // because int could overflow.
    const auto check = [&] {
        constexpr double LargestArea = 1 << 27;
        if (double(width) * height > LargestArea)
            throw std::bad_alloc();
    };
    check(); // the turned size of a huge sheet would overflow
    AcRevolveWidth(width, height, degrees, width, height);
    check();
    TDrawBudget::Charge(double(width) * height);
    TDrawn planes{TBitmap(width, height), TBitmap::Raw(width, height, 8)};
    planes.alpha.Fill(0);
    return planes;
}
}

TShapes Mapped(const TShapes& shapes, const QTransform& view)
{
    TShapes result;
    for (const QPainterPath& shape : shapes)
        result.push_back(view.map(shape));
    return result;
}

QRectF BoundsOf(const TShapes& shapes)
{
    QRectF bounds;
    for (const QPainterPath& shape : shapes)
        bounds |= shape.boundingRect();
    return bounds;
}

TPaper::TPaper(const QRect& frame, int degrees, int smoothing)
    : TDrawn(Blank(frame.width(), frame.height(), degrees % 360))
{
    // Qt applies the last call first: the frame's middle moves to the origin, is turned there and
    // lands on the bitmap's middle.
    const QPointF middle = QRectF(frame).center();
    view.translate(colors.Width() / 2.0, colors.Height() / 2.0)
        .rotate(degrees % 360)
        .translate(-middle.x(), -middle.y());
    const int count = std::array{1, 4, 16, 255}[Clamp(smoothing, 0, FinestSmoothing)];
    // Hard edges keep strokes that are thinner than a pixel.
    const int low = count == 1 ? 170 : 127;
    // Rounds coverage to one of count + 1 levels. A count of 4 gives 0, 63, 127, 191 and 255, and
    // 255 keeps each value. With a count of 1, coverage from 85 up becomes 255 and the rest 0.
    for (int i = 0; i < 256; ++i)
        steps[i] = uint8_t((i * count + low) / 255 * 255 / count);
}

void TPaper::Mix(int x, int y, TPixel color, int share)
{
    share = steps[share];
    if (share == 0)
        return;
    TPixel& pixel = colors.Pixels(y)[x];
    uint8_t& shown = alpha.Row(y)[x];
    // The weights of the new and the old colour; their sum is 255 times the new alpha, and above 0
    // because share is. Share 51 on an opaque pixel gives 13005 and 52020, a fifth of new colour.
    // On an empty pixel the old colour has no weight.
    const int above = share * 255, below = shown * (255 - share), sum = above + below;
    const auto mixed = [&](int from, int to) { return uint8_t((from * below + to * above + sum / 2) / sum); };
    pixel = {mixed(pixel.b, color.b), mixed(pixel.g, color.g), mixed(pixel.r, color.r)};
    shown = uint8_t((sum + 127) / 255);
}

// `paint` runs once per piece, in paper coordinates, and must draw the same each time. Its blue
// channel is read as the coverage; the ink comes from `color` alone. Shapes painted in one call
// share the coverage, so an opaque overlap isn't mixed twice.
void TPaper::Cover(TColor color, const QRectF& reach, const std::function<void(QPainter&)>& paint)
{
    // The extra pixel leaves room for softened edges.
    const QRect all =
        (reach.adjusted(-1, -1, 1, 1) & QRectF(0, 0, colors.Width(), colors.Height())).toAlignedRect();
    const TPixel ink = PixelOf(color);
    for (int top = all.top(); top <= all.bottom(); top += Piece) {
        for (int left = all.left(); left <= all.right(); left += Piece) {
            const QRect part = QRect(left, top, Piece, Piece) & all;
            QImage coverage(part.size(), QImage::Format_RGB32); // the painter's fastest format
            if (coverage.isNull())
                throw std::bad_alloc();
            coverage.fill(Qt::black);
            QPainter painter(&coverage);
            painter.setRenderHint(QPainter::Antialiasing);
            painter.translate(-part.topLeft());
            paint(painter);
            painter.end();
            for (int y = 0; y < part.height(); ++y) {
                const auto* const shares = reinterpret_cast<const QRgb*>(coverage.constScanLine(y));
                for (int x = 0; x < part.width(); ++x)
                    Mix(left + x, top + y, ink, qBlue(shares[x]));
            }
        }
    }
}

void TPaper::Fill(TColor color, const TShapes& shapes, const QBrush& brush)
{
    Cover(color, BoundsOf(shapes), [&](QPainter& painter) {
        for (const QPainterPath& shape : shapes)
            painter.fillPath(shape, brush);
    });
}

TRect ShownBox(const TBitmap& alpha)
{
    TRect box;
    for (int y = 0; y < alpha.Height(); ++y) {
        const uint8_t* const row = alpha.Row(y);
        const auto shows = [](uint8_t value) { return value != 0; };
        const auto first = std::find_if(row, row + alpha.Width(), shows);
        if (first == row + alpha.Width())
            continue;
        // The base of the reverse iterator lies one past the last shown pixel, as the box's open
        // right side needs: a row 0, 5, 0, 7, 0 gives 1 to 4.
        const auto last = std::find_if(std::make_reverse_iterator(row + alpha.Width()),
                                       std::make_reverse_iterator(row), shows);
        box = United(box, {int(first - row), y, int(last.base() - row), y + 1});
    }
    return box;
}
