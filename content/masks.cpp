// Mask pictures: white shows the layer, black hides it.

#include "artwork.h"
#include "content.h"
#include "platform/threads.h"

#include <cmath>
#include <span>

namespace
{
struct TMask : TSheet
{
    using TSheet::TSheet;
    const QPointF Centre = Whole.center();

    // shown gives the share of the layer that shows. Values outside 0 to 1 are cut off, so the
    // formulas below may overshoot; 0.5 becomes 128.
    QImage Grey(const std::function<double(double x, double y)>& shown) const
    {
        return Computed([&](double x, double y) {
            const int value = int(255 * std::clamp(shown(x, y), 0.0, 1.0) + 0.5);
            return QColor(value, value, value);
        });
    }

    QImage Opening(const QPainterPath& outline) const
    {
        return Painted([&](QPainter& painter) {
            painter.fillRect(Whole, Qt::black);
            painter.fillPath(outline, Qt::white);
        });
    }

    // An outline that fills the sheet inside its margins, but never so tall that it looks squeezed.
    QPainterPath Filling(const QPainterPath& outline, double aside, double above) const
    {
        // above is the least margin: a width of 280 allows a height of at most 308, and the
        // outline is then centred.
        const double width = Width - 2 * aside, height = std::min(Height - 2 * above, 1.1 * width);
        return Stretched(outline, {aside, (Height - height) / 2, width, height});
    }

    // The distance from the edge of the picture, whose corners are rounded.
    double Depth(double x, double y, double corner = 0) const
    {
        // Positive inside, 0 on the edge, negative beyond the rounding. dx and dy count from the
        // box on which the corner circles are centred: with corner 110 the tip of the sheet has dx
        // = dy = 110 and a depth of 110 - 155.6 = -45.6. Further in, where both are negative, the
        // larger one gives the nearest side.
        const double dx = std::abs(x - Centre.x()) - (Centre.x() - corner),
                     dy = std::abs(y - Centre.y()) - (Centre.y() - corner);
        return corner - std::hypot(std::max(dx, 0.0), std::max(dy, 0.0)) - std::min(std::max(dx, dy), 0.0);
    }

    // 0 in the centre, 1 on the ellipse that touches the edges.
    double Radius(double x, double y) const { return std::hypot(2 * x / Width - 1, 2 * y / Height - 1); }

    QPainterPath Tiles(int columns, int rows) const
    {
        constexpr double Gap = 12;
        // Each cell holds one tile and a gap, and one more gap closes the far edge: 612 across for
        // 3 columns gives cells of 200 and tiles of 188 from 12, 212 and 412.
        const double width = (Width - Gap) / columns, height = (Height - Gap) / rows;
        QPainterPath tiles;
        for (int i = 0; i < columns * rows; i++)
            tiles.addRoundedRect(Gap + i % columns * width, Gap + i / columns * height, width - Gap,
                                 height - Gap, 14, 14);
        return tiles;
    }

    QImage SoftEllipse() const
    {
        return Grey([this](double x, double y) { return 1 - Ramp(0.62, 1, Radius(x, y)); });
    }
    QImage SoftBox() const
    {
        return Grey([this](double x, double y) { return Ramp(4, 90, Depth(x, y, 110)); });
    }
    QImage SoftHeart() const { return Blurred(Opening(Filling(Heart(), 70, 45)), 16); }
    QImage Ellipse() const { return Opening(Filling(Circle(0, 0, 50), 12, 12)); }
    QImage RoundBox() const { return Opening(Box(0, 0, Width, Height, 56)); }
    QImage WholeHeart() const { return Opening(Filling(Heart(), 60, 15)); }
    QImage Clouds() const
    {
        return Blurred(Opening(Filling(Around(Circle(50, 17, 16), 11) | Circle(50, 50, 38), 20, 20)), 4);
    }
    QImage NineTiles() const { return Opening(Tiles(3, 3)); }

    QImage FadeRight() const
    {
        return Grey([this](double x, double) { return 1 - Ramp(0.3, 1, x / Width); });
    }
    QImage FadeLeft() const
    {
        return Grey([this](double x, double) { return Ramp(0, 0.7, x / Width); });
    }
    QImage FadeDown() const
    {
        return Grey([this](double, double y) { return 1 - Ramp(0.3, 1, y / Height); });
    }
    QImage FadeUp() const
    {
        return Grey([this](double, double y) { return Ramp(0, 0.7, y / Height); });
    }
    QImage FadeSides() const
    {
        // The nearer side counts, so 0.4 of the width in the middle shows whole.
        return Grey([this](double x, double) { return Ramp(0, 0.3, std::min(x, Width - x) / Width); });
    }
    QImage FadeCorners() const
    {
        return Grey([this](double x, double y) { return 1 - 0.85 * Ramp(0.55, 1.45, Radius(x, y)); });
    }

    QImage TornPaper() const
    {
        return Grey([this](double x, double y) {
            return Ramp(-0.8, 0.8, Depth(x, y) - 4 - 56 * Noise(x / 70, y / 70, 7));
        });
    }
    QImage Watercolor() const
    {
        return Grey([this](double x, double y) {
            const double depth = Depth(x, y, 200);
            double shown = 0;
            // Four washes of a quarter each, every one 16 pixels further in than the last. 9 *
            // wash reads the noise elsewhere, so their edges differ.
            for (int wash = 0; wash < 4; wash++)
                shown +=
                    0.25 * Ramp(-2, 2, depth - 16 * wash + 14 - 120 * Noise(x / 110 + 9 * wash, y / 110, 6));
            // Without this factor the first wash, which is shifted out by 14, could reach the edge
            // of the sheet.
            return shown * Ramp(0, 8, depth);
        });
    }
    QImage BrushStrokes() const
    {
        return Grey([this](double x, double y) {
            const double row = y + 0.04 * (x - Centre.x());
            // The first argument is fixed for each side, so an end depends on the row alone, and
            // left and right differ.
            const double ends = 170 * Noise(x < Centre.x() ? 3 : 40, row / 46, 7) - 20;
            // The noise changes slowly along the row and fast across it, which makes streaks.
            const double bristles = Noise(x / 160, row / 2.2, 3);
            const double inside =
                std::min(std::min(x, Width - x) - ends, 2.5 * (std::min(row, Height - row) - 28));
            return Ramp(-8, 8, inside - 70 * bristles + 20) * Ramp(0, 6, Depth(x, y));
        });
    }
    QImage Halftone() const
    {
        return Grey([this](double x, double y) {
            constexpr double Pitch = 22;
            // Coordinates along the two diagonals, so the dots stand on a grid turned by 45
            // degrees. This stretches lengths by the root of 2, which is taken out again below;
            // neighbouring dots are 22 / 1.414 = 15.6 pixels apart.
            const double u = (x - Centre.x() + y - Centre.y()) / Pitch,
                         v = (x - Centre.x() - y + Centre.y()) / Pitch;
            const double distance = std::hypot(u - std::round(u), v - std::round(v)) * Pitch / std::sqrt(2);
            // The radius of the dots grows by a pixel for every 8 of depth: nothing at 14, and 11
            // at 102, where the dots close the gaps between them, since no point is further than
            // 11 from the centre of a dot.
            return Ramp(-0.3, 0.3, (Depth(x, y, 90) - 14) / 8 - distance);
        });
    }
    QImage Mosaic() const
    {
        return Grey([this](double x, double y) {
            constexpr double Cell = 25;
            const double column = std::floor(x / Cell), row = std::floor(y / Cell);
            // Depth and noise are taken once for the cell, so all its pixels get the same grey.
            return Depth((column + 0.5) * Cell, (row + 0.5) * Cell) / 62 - 1.1 * Noise(column, row, 1) + 0.1;
        });
    }
    QImage Strips() const { return Opening(Tiles(5, 1)); }
};

constexpr struct
{
    const char* category;
    const char* name;
    QImage (TMask::*draw)() const;
    bool upright = false; // also made for upright photos, which would squeeze its details
} Masks[] = {
    {"", "柔边椭圆.rex", &TMask::SoftEllipse},
    {"", "柔边矩形.rex", &TMask::SoftBox, true},
    {"", "柔边心形.rex", &TMask::SoftHeart, true},
    {"", "椭圆.rex", &TMask::Ellipse},
    {"", "圆角.rex", &TMask::RoundBox, true},
    {"", "心形.rex", &TMask::WholeHeart, true},
    {"", "云朵.rex", &TMask::Clouds, true},
    {"", "九宫格.rex", &TMask::NineTiles, true},
    {"渐变/", "向右渐隐.rex", &TMask::FadeRight},
    {"渐变/", "向左渐隐.rex", &TMask::FadeLeft},
    {"渐变/", "向下渐隐.rex", &TMask::FadeDown},
    {"渐变/", "向上渐隐.rex", &TMask::FadeUp},
    {"渐变/", "两侧渐隐.rex", &TMask::FadeSides},
    {"渐变/", "四角渐隐.rex", &TMask::FadeCorners},
    {"艺术边缘/", "撕纸.rex", &TMask::TornPaper, true},
    {"艺术边缘/", "水彩.rex", &TMask::Watercolor, true},
    {"艺术边缘/", "笔刷.rex", &TMask::BrushStrokes, true},
    {"艺术边缘/", "网点.rex", &TMask::Halftone, true},
    {"艺术边缘/", "马赛克.rex", &TMask::Mosaic, true},
    {"艺术边缘/", "竖条.rex", &TMask::Strips},
};
}

void MakeMasks(const QString& folder)
{
    RunStrips(std::size(Masks), 1, MachineThreads(), [&](int first, int last) {
        // Each entry has its own TMask and its own files, so the strips do not get in each other's
        // way.
        for (const auto& [category, name, draw, upright] : std::span(Masks).subspan(first, last - first)) {
            const QImage picture = (TMask(false).*draw)();
            SaveGrey(folder + category + name, picture, picture);
            if (upright) {
                const QImage tall = (TMask(true).*draw)();
                // Upright masks share one folder without categories, so their names must differ
                // from each other.
                SaveGrey(folder + "竖幅/" + name, tall, tall);
            }
        }
    });
}
