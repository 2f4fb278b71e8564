// Mask pictures: white shows the layer, black hides it.

#include "artwork.h"
#include "content.h"

#include <cmath>

constexpr int Width = 800, Height = 600;
constexpr QSize Size(Width, Height);

static QImage Grey(const std::function<double(double x, double y)>& shown)
{
    return Computed(Size, [&](double x, double y) {
        const int value = int(255 * std::clamp(shown(x, y), 0.0, 1.0) + 0.5);
        return QColor(value, value, value);
    });
}

static QImage Opening(const QPainterPath& outline)
{
    return Painted(Size, [&](QPainter& painter) {
        painter.fillRect(QRect({}, Size), Qt::black);
        painter.fillPath(outline, Qt::white);
    });
}

// The distance from the edge of the picture, whose corners are rounded.
static double Depth(double x, double y, double corner = 0)
{
    const double dx = std::abs(x - Width / 2) - (Width / 2 - corner),
                 dy = std::abs(y - Height / 2) - (Height / 2 - corner);
    return corner - std::hypot(std::max(dx, 0.0), std::max(dy, 0.0)) - std::min(std::max(dx, dy), 0.0);
}

// 0 in the centre, 1 on the ellipse that touches the edges.
static double Radius(double x, double y)
{
    return std::hypot(2 * x / Width - 1, 2 * y / Height - 1);
}

static double TornPaper(double x, double y)
{
    return Ramp(-0.8, 0.8, Depth(x, y) - 4 - 56 * Noise(x / 70, y / 70, 6));
}

static double Watercolor(double x, double y)
{
    const double depth = Depth(x, y, 200);
    double shown = 0;
    for (int wash = 0; wash < 4; wash++)
        shown += 0.25 * Ramp(-3, 3, depth - 16 * wash + 14 - 120 * Noise(x / 110 + 9 * wash, y / 110, 5));
    return shown * Ramp(0, 8, depth);
}

static double BrushStrokes(double x, double y)
{
    const double row = y + 0.04 * (x - Width / 2);
    const double ends = 170 * Noise(x < Width / 2 ? 3 : 40, row / 46, 6) - 20;
    const double bristles = Noise(x / 160, row / 2.2, 2);
    const double inside = std::min(std::min(x, Width - x) - ends, 2.5 * (std::min(row, Height - row) - 28));
    return Ramp(-8, 8, inside - 70 * bristles + 20) * Ramp(0, 6, Depth(x, y));
}

static double Halftone(double x, double y)
{
    constexpr double Pitch = 22;
    const double u = (x - Width / 2 + y - Height / 2) / Pitch, v = (x - Width / 2 - y + Height / 2) / Pitch;
    const double distance = std::hypot(u - std::round(u), v - std::round(v)) * Pitch / std::sqrt(2);
    return Ramp(-0.6, 0.6, (Depth(x, y, 90) - 14) / 8 - distance);
}

static double Mosaic(double x, double y)
{
    constexpr double Cell = 25;
    const double column = std::floor(x / Cell), row = std::floor(y / Cell);
    return Depth((column + 0.5) * Cell, (row + 0.5) * Cell) / 62 - 1.1 * Noise(column, row, 1) + 0.1;
}

static QPainterPath Tiles(int columns, int rows)
{
    constexpr double Gap = 12;
    const double width = (Width - Gap) / columns, height = (Height - Gap) / rows;
    QPainterPath tiles;
    for (int i = 0; i < columns * rows; i++)
        tiles.addRoundedRect(Gap + i % columns * width, Gap + i / columns * height, width - Gap, height - Gap,
                             14, 14);
    return tiles;
}

void MakeMasks(const QString& folder)
{
    const std::pair<const char*, QImage> masks[] = {
        {"柔边椭圆.bmp", Grey([](double x, double y) { return 1 - Ramp(0.62, 1, Radius(x, y)); })},
        {"柔边矩形.bmp", Grey([](double x, double y) { return Ramp(4, 90, Depth(x, y, 110)); })},
        {"柔边心形.bmp", Blurred(Opening(Stretched(Heart(), {70, 50, 660, 510})), 16)},
        {"椭圆.bmp", Opening(Stretched(Circle(0, 0, 50), {12, 12, 776, 576}))},
        {"圆角.bmp", Opening(Box(0, 0, Width, Height, 56))},
        {"心形.rex", Opening(Stretched(Heart(), {60, 16, 680, 570}))},
        {"云朵.bmp",
         Blurred(Opening(Stretched(Around(Circle(50, 17, 16), 11) | Circle(50, 50, 38), {20, 20, 760, 560})),
                 4)},
        {"九宫格.bmp", Opening(Tiles(3, 3))},
        {"渐变/向右渐隐.bmp", Grey([](double x, double) { return 1 - Ramp(0.3, 1, x / Width); })},
        {"渐变/向左渐隐.bmp", Grey([](double x, double) { return Ramp(0, 0.7, x / Width); })},
        {"渐变/向下渐隐.bmp", Grey([](double, double y) { return 1 - Ramp(0.3, 1, y / Height); })},
        {"渐变/向上渐隐.bmp", Grey([](double, double y) { return Ramp(0, 0.7, y / Height); })},
        {"渐变/两侧渐隐.bmp", Grey([](double x, double) { return Ramp(0, 240, std::min(x, Width - x)); })},
        {"渐变/四角渐隐.bmp",
         Grey([](double x, double y) { return 1 - 0.85 * Ramp(0.55, 1.45, Radius(x, y)); })},
        {"艺术边缘/撕纸.bmp", Grey(TornPaper)},
        {"艺术边缘/水彩.bmp", Grey(Watercolor)},
        {"艺术边缘/笔刷.bmp", Grey(BrushStrokes)},
        {"艺术边缘/网点.bmp", Grey(Halftone)},
        {"艺术边缘/马赛克.bmp", Grey(Mosaic)},
        {"艺术边缘/竖条.bmp", Opening(Tiles(5, 1))},
    };
    for (const auto& [name, picture] : masks)
        SaveGrey(folder + name, picture, picture);
}
