/*
 * Draws vector outlines and pixel pictures for generated content and saves them in the format that
 * the file name asks for. Outlines are built on a 100 by 100 square from path strings, circles and
 * boxes, joined by set operations, and fitted into place by Stretched and Placed. Painted and
 * Computed turn drawing code into images, Blurred softens them, and TSheet offers the same in its
 * own drawing units. SaveGrey and SaveColored convert an image to a bitmap and hand it to Save,
 * which encodes and writes it.
 */
#include "artwork.h"

#include "codecs/bmp.h"
#include "codecs/jpeg.h"
#include "codecs/pictures.h"
#include "codecs/rex.h"
#include "platform/files.h"
#include "platform/threads.h"

#include <QFileInfo>

#include <cmath>
#include <stdexcept>

// Coordinates gather in `points` until the command has enough: three pairs for C, two for Q, one
// for M and L. The letter stays in force, so "L 6 30 31 52" draws two lines. Numbers must come in
// pairs, since each step reads two words.
QPainterPath Outline(const char* commands)
{
    QPainterPath path;
    QChar command;
    QPolygonF points;
    const QStringList words = QString(commands).split(' ', Qt::SkipEmptyParts);
    for (qsizetype i = 0; i < words.size(); i++) {
        if (words[i][0].isLetter())
            command = words[i++][0];
        points << QPointF(words[i].toDouble(), words[i + 1].toDouble());
        i++;
        if (points.size() < (command == 'C' ? 3 : command == 'Q' ? 2 : 1))
            continue;
        if (command == 'M') {
            path.closeSubpath();
            path.moveTo(points[0]);
        } else if (command == 'L') {
            path.lineTo(points[0]);
        } else if (command == 'Q') {
            path.quadTo(points[0], points[1]);
        } else {
            path.cubicTo(points[0], points[1], points[2]);
        }
        points.clear();
    }
    path.closeSubpath();
    return path;
}

QPainterPath Circle(double x, double y, double radius)
{
    // A polygon: Qt flattens curves coarsely when it unites or subtracts small paths.
    QPolygonF points;
    for (int i = 0; i < 120; i++)
        points << QLineF::fromPolar(radius, i * 3).p2() + QPointF(x, y);
    QPainterPath path;
    path.addPolygon(points);
    path.closeSubpath();
    return path;
}

// Turns curves into straight pieces at 20 times the size and shrinks the result back, so the
// flattening error shrinks too. The fill rule must be carried over: a new path starts with
// odd-even filling, which would open holes where a stroke overlaps itself.
static QPainterPath Flattened(const QPainterPath& curves)
{
    QPainterPath path;
    path.setFillRule(curves.fillRule());
    for (const QPolygonF& figure : curves.toSubpathPolygons(QTransform::fromScale(20, 20)))
        path.addPolygon(QTransform::fromScale(0.05, 0.05).map(figure));
    return path;
}

QPainterPath Box(double x, double y, double width, double height, double corner)
{
    QPainterPath path;
    path.addRoundedRect(x, y, width, height, corner, corner);
    return Flattened(path);
}

QPainterPath Widened(const QPainterPath& line, double width)
{
    QPainterPathStroker stroker;
    stroker.setWidth(width);
    stroker.setCapStyle(Qt::RoundCap);
    stroker.setJoinStyle(Qt::RoundJoin);
    return Flattened(stroker.createStroke(line));
}

QPainterPath Line(const QPolygonF& points, double width)
{
    QPainterPath line;
    line.addPolygon(points);
    return Widened(line, width);
}

// Size 100 keeps the scale at 1, so Placed only turns each copy about (50, 50). A count of 5 puts
// the copies at 0, 72, 144, 216 and 288 degrees.
QPainterPath Around(const QPainterPath& part, int count)
{
    QPainterPath whole;
    for (int i = 0; i < count; i++)
        whole |= Placed(Flattened(part), {50, 50}, 100, 360.0 * i / count);
    return whole;
}

QPainterPath Star(int points, double inner)
{
    QPolygonF corners;
    // Even corners lie on the full radius of 50, odd ones on the notches. An angle of 90 is
    // straight up in fromPolar, so the first point is at (50, 0); five points give a corner every
    // 36 degrees.
    for (int i = 0; i < 2 * points; i++)
        corners << QLineF::fromPolar(i % 2 ? 50 * inner : 50, 90 + 180.0 * i / points).p2() + QPointF(50, 50);
    QPainterPath path;
    path.addPolygon(corners);
    path.closeSubpath();
    return path;
}

QPainterPath Heart()
{
    return Outline("M 50 94 C 30 78 2 60 2 33 C 2 17 14 7 28 7 C 38 7 46 13 50 22 C 54 13 62 7 72 7 "
                   "C 86 7 98 17 98 33 C 98 60 70 78 50 94");
}

QPainterPath Cloud()
{
    return Circle(19, 61, 17) | Circle(43, 43, 23) | Circle(68, 48, 16) | Circle(82, 62, 16) |
           Box(19, 55, 63, 23);
}

QPainterPath Blossom()
{
    return Around(Outline("M 50 54 C 26 38 28 12 43 2 L 50 10 57 2 C 72 12 74 38 50 54"), 5);
}

QPainterPath Clover()
{
    // The leaf is fitted to y from 1 to 49, so its tip stops one unit short of the centre; the
    // small circle joins the four. The last turn points the leaves to the corners.
    return Placed(
        Around(
            Stretched(
                Outline("M 50 100 L 12 52 C -10 22 10 0 28 0 Q 44 0 50 16 Q 56 0 72 0 C 90 0 110 22 88 52"),
                {27.5, 1, 45, 48}),
            4) |
            Circle(50, 50, 4),
        {50, 50}, 100, 45);
}

QPainterPath Crown()
{
    return Outline("M 15 76 L 6 30 31 52 50 18 69 52 94 30 85 76") | Circle(7, 28, 6) | Circle(50, 16, 6) |
           Circle(93, 28, 6) | Box(14, 80, 72, 9, 3);
}

QPainterPath Pin()
{
    return Flattened(Outline(
               "M 50 98 C 36 78 17 58 17 36 C 17 17 32 3 50 3 C 68 3 83 17 83 36 C 83 58 64 78 50 98")) -
           Circle(50, 36, 14);
}

QPainterPath Tick()
{
    return Line({{12, 54}, {38, 79}, {88, 22}}, 18);
}

QPainterPath Bubble()
{
    return Stretched(Circle(0, 0, 50), {2, 8, 96, 68}) |
           Flattened(Outline("M 26 66 Q 26 84 14 94 Q 40 90 50 70"));
}

QPainterPath Sparkle()
{
    return Outline("M 50 0 Q 53 47 100 50 Q 53 53 50 100 Q 47 53 0 50 Q 47 47 50 0");
}

// Transforms apply from the last call to the first: the bounds move to the origin, scale to the
// size of the box, then move to its corner. The outline needs a width and a height above zero,
// because both are divisors.
QPainterPath Stretched(const QPainterPath& outline, const QRectF& box)
{
    const QRectF bounds = outline.boundingRect();
    return QTransform::fromTranslate(box.x(), box.y())
        .scale(box.width() / bounds.width(), box.height() / bounds.height())
        .translate(-bounds.x(), -bounds.y())
        .map(outline);
}

QPainterPath Placed(const QPainterPath& outline, const QPointF& centre, double size, double degrees)
{
    return QTransform::fromTranslate(centre.x(), centre.y())
        .rotate(degrees)
        .scale(size / 100, size / 100)
        .translate(-50, -50)
        .map(outline);
}

// `from` and `to` must differ, as their distance is the divisor. A value a quarter of the way
// gives 0.0625 * 2.5 = 0.15625.
double Ramp(double from, double to, double value)
{
    const double t = std::clamp((value - from) / (to - from), 0.0, 1.0);
    return t * t * (3 - 2 * t);
}

// Each octave blends hashed values at the four corners of a grid cell. The weights run 1, 0.5,
// 0.25, 0.125, and dividing by their sum, 1.875 for four octaves, keeps the result within 0 to 1.
// At least one octave is needed, or the division is 0 by 0.
double Noise(double x, double y, int octaves)
{
    const auto corner = [](int column, int row) {
        uint32_t hash = uint32_t(column) * 374761393u + uint32_t(row) * 668265263u;
        hash = (hash ^ hash >> 13) * 1274126177u;
        return (hash ^ hash >> 16) / 4294967295.0;
    };
    double sum = 0, weights = 0, weight = 1;
    for (int i = 0; i < octaves; i++, weights += weight, weight /= 2, x = 2 * x + 17.3, y = 2 * y + 5.7) {
        // floor, unlike a plain cast, also rounds down below zero, so x - column stays within 0 to
        // 1.
        const int column = int(std::floor(x)), row = int(std::floor(y));
        const double u = Ramp(0, 1, x - column), v = Ramp(0, 1, y - row);
        sum += weight * std::lerp(std::lerp(corner(column, row), corner(column + 1, row), u),
                                  std::lerp(corner(column, row + 1), corner(column + 1, row + 1), u), v);
    }
    return sum / weights;
}

QImage Painted(const QSize& size, const std::function<void(QPainter&)>& paint)
{
    QImage picture(size, QImage::Format_ARGB32_Premultiplied);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.setPen(Qt::NoPen);
    paint(painter);
    painter.end();
    return picture;
}

QImage Computed(const QSize& size, const std::function<QColor(double, double)>& pixel)
{
    QImage picture(size, QImage::Format_ARGB32);
    // bits() may detach the image, so it is called once here, before the strips run; each strip
    // then writes only its own rows.
    uchar* const pixels = picture.bits();
    const qsizetype stride = picture.bytesPerLine();
    RunStrips(size.height(), 8, MachineThreads(), [&](int first, int last) {
        for (int y = first; y < last; y++)
            for (int x = 0; x < size.width(); x++)
                reinterpret_cast<QRgb*>(pixels + y * stride)[x] = pixel(x + 0.5, y + 0.5).rgba();
    });
    return picture;
}

// Three box blurs in each direction.
QImage Blurred(const QImage& picture, int radius)
{
    QImage source = picture.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    // Each pass blurs along the rows and writes the result transposed, so the passes alternate
    // between the directions and an even number of them restores the orientation.
    for (int pass = 0; pass < 6; pass++) {
        QImage turned(source.size().transposed(), source.format());
        uchar* const target = turned.bits();
        const int last = source.width() - 1;
        const qsizetype stride = turned.bytesPerLine();
        for (int y = 0; y < source.height(); y++)
            for (int channel = 0; channel < 4; channel++) {
                const uchar* const row = source.constScanLine(y) + channel;
                const auto at = [&](int x) { return row[4 * std::clamp(x, 0, last)]; };
                // A running sum over 2 * radius + 1 pixels, with edge pixels repeated. Starting at
                // `radius` rounds the division to the nearest: for radius 1, the values 0, 90, 32
                // give (1 + 122) / 3 = 41 and not 40.
                int sum = radius;
                for (int x = -radius; x <= radius; x++)
                    sum += at(x);
                for (int x = 0; x <= last; sum += at(x + radius + 1) - at(x - radius), x++)
                    target[x * stride + 4 * y + channel] = uchar(sum / (2 * radius + 1));
            }
        source = turned;
    }
    return source;
}

QImage TSheet::Painted(const std::function<void(QPainter&)>& paint) const
{
    return ::Painted(Pixels(), [&](QPainter& painter) {
        painter.scale(PixelsPerUnit, PixelsPerUnit);
        paint(painter);
    });
}

QImage TSheet::Computed(const std::function<QColor(double, double)>& pixel) const
{
    return ::Computed(Pixels(),
                      [&](double x, double y) { return pixel(x / PixelsPerUnit, y / PixelsPerUnit); });
}

QImage TSheet::Blurred(const QImage& picture, double radius)
{
    return ::Blurred(picture, int(radius * PixelsPerUnit + 0.5));
}

// Transparent pixels take the colour of what is near, so that resampling leaves no dark fringe.
static TBitmap WithAlpha(const QImage& picture)
{
    const QImage straight = picture.convertToFormat(QImage::Format_ARGB32);
    const QImage near = Blurred(picture, 2).convertToFormat(QImage::Format_ARGB32);
    TBitmap bitmap = TBitmap::Raw(picture.width(), picture.height(), 32);
    for (int y = 0; y < bitmap.Height(); y++)
        for (int x = 0; x < bitmap.Width(); x++) {
            const QRgb own = straight.pixel(x, y);
            // Only the colour comes from the blurred copy; the mask clears its alpha, so the pixel
            // stays transparent.
            bitmap.RowAs<QRgb>(y)[x] = qAlpha(own) ? own : near.pixel(x, y) & RGB_MASK;
        }
    return bitmap;
}

static TBitmap Opaque(const QImage& picture)
{
    return TBitmap::FromImage(picture.convertToFormat(QImage::Format_RGB888));
}

static void Save(const QString& file, const TBitmap& picture, const QImage& preview)
{
    // Runs just for .rex, so the other formats may come with an empty preview. A 2000 x 1500
    // picture becomes 100 x 75.
    const auto small = [&] {
        return Opaque(preview.scaled(100, 100, Qt::KeepAspectRatio, Qt::SmoothTransformation));
    };
    // Endings are matched with their case, and any other ending is written as BMP.
    const QByteArray bytes = file.endsWith(".rex")   ? WriteRex(picture, small())
                             : file.endsWith(".png") ? WritePng(picture)
                             : file.endsWith(".jpg")
                                 ? WriteJpeg(picture, {.Quality = 95, .Subsampling = false})
                                 : WriteBmp(picture);
    if (!QDir().mkpath(QFileInfo(file).path()) || !ReplaceFile(file, bytes))
        throw std::runtime_error("cannot write " + file.toStdString());
}

// Takes the green channel as the grey value, so `picture` should already be grey; alpha is
// dropped.
void SaveGrey(const QString& file, const QImage& picture, const QImage& preview)
{
    TBitmap grey = TBitmap::Raw(picture.width(), picture.height(), 8);
    for (int y = 0; y < grey.Height(); y++)
        for (int x = 0; x < grey.Width(); x++)
            grey.Row(y)[x] = uint8_t(qGreen(picture.pixel(x, y)));
    Save(file, grey, preview);
}

void SaveColored(const QString& file, const QImage& picture, const QImage& preview)
{
    Save(file, file.endsWith(".jpg") ? Opaque(picture) : WithAlpha(picture), preview);
}
