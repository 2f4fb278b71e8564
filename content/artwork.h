#pragma once
// What the drawn content shares: outlines, noise, and writing a picture in the format of its extension.

#include <QImage>
#include <QPainter>
#include <QPainterPath>

#include <functional>

// Outlines lie in the square from 0 to 100.
QPainterPath
Outline(const char* commands); // "M x y", "L x y ...", "Q ..." and "C ..."; each figure is closed
QPainterPath Circle(double x, double y, double radius);
QPainterPath Box(double x, double y, double width, double height, double corner = 0);
QPainterPath Widened(const QPainterPath& line, double width);
QPainterPath Line(const QPolygonF& points, double width);
QPainterPath Around(const QPainterPath& part, int count); // copies turned about the centre
QPainterPath Star(int points, double inner);              // inner: the notches' share of the radius
QPainterPath Heart();
QPainterPath Cloud();
QPainterPath Blossom();
QPainterPath Clover();
QPainterPath Crown();
QPainterPath Pin();
QPainterPath Tick();
QPainterPath Bubble();
QPainterPath Sparkle();

QPainterPath Stretched(const QPainterPath& outline, const QRectF& box);
QPainterPath Placed(const QPainterPath& outline, const QPointF& centre, double size, double degrees = 0);

// Smooth, from 0 to 1, with details of about one unit and finer ones for each further octave.
double Noise(double x, double y, int octaves = 4);
// 0 up to `from`, 1 from `to` on, and a soft step between them.
double Ramp(double from, double to, double value);

// Paints on a transparent background, anti-aliased and without a pen.
QImage Painted(const QSize& size, const std::function<void(QPainter&)>& paint);
// Computes each pixel, on several threads.
QImage Computed(const QSize& size, const std::function<QColor(double x, double y)>& pixel);
QImage Blurred(const QImage& picture, int radius);

// A drawing that lies over a whole photo. It is drawn in units of 800 x 600, or 600 x 800 for an upright
// photo, and has enough pixels for a large one.
struct TSheet
{
    static constexpr double PixelsPerUnit = 2.5;

    const double Width, Height;
    const QRectF Whole{0, 0, Width, Height};

    explicit TSheet(bool upright) : Width(upright ? 600 : 800), Height(upright ? 800 : 600) {}
    QSize Pixels() const { return (Whole.size() * PixelsPerUnit).toSize(); }

    QImage Painted(const std::function<void(QPainter&)>& paint) const;
    QImage Computed(const std::function<QColor(double x, double y)>& pixel) const;
    static QImage Blurred(const QImage& picture, double radius);
};

// These make the folder and throw on failure. The preview is for a container (.rex).
void SaveGrey(const QString& file, const QImage& picture, const QImage& preview);         // .bmp, .rex
void SaveColored(const QString& file, const QImage& picture, const QImage& preview = {}); // also .png, .jpg
