// Photo frames with a transparent opening, and lights that shine over the whole photo.

#include "artwork.h"
#include "content.h"
#include "platform/threads.h"

#include <cmath>
#include <random>
#include <span>

namespace
{
// The same numbers on every machine, which the standard distributions do not promise.
class TDice
{
public:
    double operator()(double low, double high) { return low + (high - low) * (engine() / 4294967296.0); }

private:
    std::mt19937 engine{7};
};

// The colour of a moulding at a distance along its side and a depth from the outer edge, both in units.
using TMaterial = std::function<QColor(double along, double depth)>;

QColor Shaded(const QColor& color, double light)
{
    const auto channel = [=](double value) {
        return float(std::clamp(light < 1 ? value * light : value + (1 - value) * (light - 1), 0.0, 1.0));
    };
    return QColor::fromRgbF(channel(color.redF()), channel(color.greenF()), channel(color.blueF()));
}

TMaterial Wood(const QColor& color, double contrast)
{
    return [=](double along, double depth) {
        const double grain = Noise(along / 170, depth / 4 + 3 * Noise(along / 120, depth / 40, 2), 5) - 0.5;
        const double pores = Noise(along / 14, depth * 1.3, 2) - 0.5;
        return Shaded(color, 0.88 + contrast * (grain + 0.35 * pores));
    };
}

TMaterial Metal(const QColor& color)
{
    return [=](double along, double depth) {
        return Shaded(color, 0.98 + 0.16 * std::sin(along / 75 + depth / 30) +
                                 0.08 * (Noise(along / 60, depth * 1.5, 3) - 0.5));
    };
}

struct TFrame : TSheet
{
    using TSheet::TSheet;

    QPainterPath Inset(double margin, double corner = 0) const
    {
        return Box(margin, margin, Width - 2 * margin, Height - 2 * margin, corner);
    }

    // A card around an opening, which throws a soft shadow on the photo.
    void Mat(QPainter& painter, const QPainterPath& opening, const QBrush& paper, double shadow = 0.45) const
    {
        QPainterPath card = opening;
        card.setFillRule(Qt::OddEvenFill);
        card.addRect(Whole.adjusted(-9, -9, 9, 9));
        if (shadow > 0) {
            painter.setOpacity(shadow);
            painter.drawImage(Whole, Blurred(Painted([&](QPainter& below) {
                                                 below.fillPath(card.translated(1, 2), Qt::black);
                                             }),
                                             3));
            painter.setOpacity(1);
        }
        painter.fillPath(card, paper);
    }

    // Four mitred bars with a rounded profile of so many ridges, lit from the top left.
    void Moulding(QPainter& painter, int width, double ridges, double gloss, const TMaterial& material) const
    {
        Mat(painter, Inset(width), Qt::black);
        painter.drawImage(
            Whole, Computed([&](double x, double y) {
                const double depths[] = {y, x, Height - y, Width - x};
                const auto side = std::ranges::min_element(depths) - depths;
                const double depth = depths[side];
                if (depth > width)
                    return QColor(Qt::transparent);
                const double wave = std::cos(6.283 * std::fmod(depth / width * ridges, 1) / 2);
                const double slope = std::pow(wave, 3) * (side < 2 ? 1 : -1);
                const double mitre =
                    1 - 0.25 * (1 - Ramp(0, 1, std::abs(std::min(x, Width - x) - std::min(y, Height - y))));
                return Shaded(material((side % 2 ? y : x) + 1000.0 * side, depth),
                              (1 + gloss * (slope - 0.15)) * mitre);
            }));
    }

    // Evenly spaced places on a rectangle, its corners among them.
    QPolygonF AlongEdge(double margin, double pitch) const
    {
        const QPolygonF corners(Whole.adjusted(margin, margin, -margin, -margin));
        QPolygonF places;
        for (int side = 0; side < 4; side++) {
            const QLineF edge(corners[side], corners[side + 1]);
            const int count = int(edge.length() / pitch + 0.5);
            for (int i = 0; i < count; i++)
                places << edge.pointAt(double(i) / count);
        }
        return places;
    }

    QLinearGradient Diagonal(const QColor& from, const QColor& to) const
    {
        QLinearGradient gradient(Whole.topLeft(), Whole.bottomRight());
        gradient.setStops({{0, from}, {1, to}});
        return gradient;
    }

    void WhiteEdge(QPainter& painter) const { Mat(painter, Inset(26), Qt::white, 0.3); }
    void RoundCorners(QPainter& painter) const { Mat(painter, Inset(24, 40), Qt::white, 0.3); }
    void InstantPhoto(QPainter& painter) const
    {
        Mat(painter, Box(30, 30, Width - 60, Height - 140), Diagonal(0xfffefa, 0xf1ede2));
    }

    void Gallery(QPainter& painter) const
    {
        Mat(painter, Inset(64), QColor(0xe2ddd2), 0.3);
        Mat(painter, Inset(61), QColor(0xfaf8f3), 0);
        Moulding(painter, 20, 1, 0.2, [](double, double) { return QColor(0x26262a); });
    }

    // The strip always runs along the longer side.
    void Film(QPainter& painter) const
    {
        if (Width < Height) {
            painter.translate(Width, 0);
            painter.rotate(90);
            return TFrame(false).Film(painter);
        }
        Mat(painter, Box(22, 72, Width - 44, Height - 144, 12), QColor(0x17151a));
        for (int x = 14; x < Width; x += 50)
            for (const int y : {22, int(Height) - 52})
                painter.fillPath(Box(x, y, 22, 30, 5), QColor(0xf4f1ea));
        for (const int x : {90, 390, 690})
            painter.fillPath(Placed(Outline("M 0 20 L 100 50 0 80"), QPointF(x, Height - 11), 16),
                             QColor(0xe8a33a));
    }

    void Stamp(QPainter& painter) const
    {
        Mat(painter, Inset(44), QColor(0xfdfaf1), 0);
        painter.strokePath(Inset(38), QPen(QColor(0xb5473c), 2));
        painter.drawImage(Whole, Painted([this](QPainter& teeth) {
                              Mat(teeth, Inset(12), QColor(0x40525f), 0);
                              for (const QPointF& place : AlongEdge(12, 30))
                                  teeth.fillPath(Circle(place.x(), place.y(), 9), QColor(0x40525f));
                          }));
    }

    void AirMail(QPainter& painter) const
    {
        Mat(painter, Inset(38), QColor(0xfbf7ec), 0.3);
        painter.setClipPath(Inset(-9) - Inset(20));
        for (int i = 0; i * 76 < Width + Height; i++)
            painter.fillPath(Line({{i * 76.0 + 20, -20}, {i * 76.0 - Height - 20, Height + 20}}, 28),
                             QColor(i % 2 ? 0x2b5aa0 : 0xd2413a));
    }

    void Walnut(QPainter& painter) const { Moulding(painter, 46, 1, 0.25, Wood(0x7a4a2b, 0.6)); }
    void PaleWood(QPainter& painter) const
    {
        Mat(painter, Inset(58), QColor(0xfbf9f4), 0.3);
        Moulding(painter, 26, 1, 0.16, Wood(0xf0c891, 0.3));
    }
    void Gold(QPainter& painter) const { Moulding(painter, 45, 3, 0.5, Metal(0xd9a63c)); }
    void Silver(QPainter& painter) const { Moulding(painter, 30, 2, 0.45, Metal(0xb9bec6)); }

    void Lace(QPainter& painter) const
    {
        painter.drawImage(Whole, Painted([this](QPainter& lace) {
                              Mat(lace, Inset(46), Qt::white, 0);
                              for (const QPointF& place : AlongEdge(46, 28))
                                  lace.fillPath(
                                      (Circle(place.x(), place.y(), 15) - Circle(place.x(), place.y(), 9.5)) |
                                          Circle(place.x(), place.y(), 6.5),
                                      Qt::white);
                          }));
        Mat(painter, Inset(34), Diagonal(0xa9dfd3, 0xb7d3f2), 0.2);
        for (const QPointF& place : AlongEdge(17, 28))
            painter.fillPath(Circle(place.x(), place.y(), 3.5), Qt::white);
    }

    void Hearts(QPainter& painter) const
    {
        Mat(painter, Inset(44, 34), Qt::white, 0.3);
        Mat(painter, Inset(38, 40), Diagonal(0xffdbe4, 0xffc2d2), 0);
        TDice dice;
        const QColor colors[] = {0xf0476e, 0xff8aa8, 0xffffff, 0xf76d8e};
        int count = 0;
        for (const QPointF& place : AlongEdge(24, 47)) {
            const QPointF moved = place + QPointF{dice(-5, 5), dice(-5, 5)};
            const double size = dice(18, 38), turn = dice(-30, 30);
            painter.fillPath(Placed(Heart(), moved, size, turn), colors[count++ % 4]);
        }
    }

    void Blossoms(QPainter& painter) const
    {
        Mat(painter, Inset(22, 10), QColor(0xfff6f6), 0.25);
        TDice dice;
        const QPainterPath blossom = Blossom(), stamens = Star(10, 0.3);
        for (const int corner : {0, 1})
            for (int i = 0; i < 46; i++) {
                const double reach = std::pow(dice(0, 1), 1.6), aside = dice(8, 78 - 50 * reach);
                const QPointF offset = i % 2 ? QPointF(14 + reach * Width * 0.54, aside)
                                             : QPointF(aside, 14 + reach * Height * 0.55);
                const QPointF place = corner ? Whole.bottomRight() - offset : offset;
                const double size = dice(44, 74) * (1 - 0.55 * reach), turn = dice(0, 72);
                QRadialGradient petals(place, size / 2);
                petals.setStops({{0, QColor(0xf06d95)},
                                 {0.45, QColor(0xffc4d5)},
                                 {1, QColor(i % 3 ? 0xffdfe8 : 0xfffafb)}});
                painter.setPen(QPen(QColor(0xf2a0b9), 0.8));
                painter.setBrush(petals);
                painter.drawPath(Placed(blossom, place, size, turn));
                painter.fillPath(Placed(stamens, place, size * 0.3, turn), QColor(0xffe9a0));
            }
    }

    void Bunting(QPainter& painter) const
    {
        Mat(painter, Inset(18, 14), QColor(0xfffdf6), 0.3);
        const QColor colors[] = {0xff6b6b, 0xffc93c, 0x3ec9a7, 0x4d9df0, 0xb07cf0};
        const int flags = int(Width / 114); // on each of two cords
        TDice dice;
        int count = 0;
        for (const double left : {0.0, Width / 2}) {
            QPainterPath cord({left, 8});
            cord.quadTo(left + Width / 4, 84, left + Width / 2, 8);
            for (int i = 0; i < flags; i++) {
                const double at = (i + 0.5) / flags;
                painter.fillPath(Placed(Outline("M 29 50 L 71 50 50 100"), cord.pointAtPercent(at), 112,
                                        -cord.angleAtPercent(at)),
                                 colors[count++ % 5]);
            }
            painter.strokePath(cord, QPen(QColor(0x8a6d55), 2));
        }
        for (int i = 0; i < 130; i++) {
            const QPointF place{dice(0, Width), Height - 4 - 80 * std::pow(dice(0, 1), 2.5)};
            const double size = dice(8, 17), turn = dice(0, 180);
            painter.fillPath(Placed(i % 3 ? Box(0, 30, 100, 40) : Star(5, 0.5), place, size, turn),
                             colors[i % 5]);
        }
    }

    void NewYear(QPainter& painter) const
    {
        const QColor gold(0xf3cd74);
        Mat(painter, Inset(46), Diagonal(0xd42a26, 0xa5141a));
        for (const auto& [margin, width] : {std::pair(45, 3.0), std::pair(10, 1.5)})
            painter.strokePath(Inset(margin), QPen(gold, width));
        // A key pattern runs along each side.
        const QPainterPath key = Line({{-50, 100},
                                       {0, 100},
                                       {0, 0},
                                       {100, 0},
                                       {100, 66},
                                       {62, 66},
                                       {62, 34},
                                       {32, 34},
                                       {32, 100},
                                       {100, 100}},
                                      11);
        for (const QPointF& place : AlongEdge(27, 24.5)) {
            const bool upright = place.x() < 28 || place.x() > Width - 28;
            if (upright && (place.y() < 28 || place.y() > Height - 28))
                painter.fillPath(Placed(Blossom(), place, 24), gold);
            else
                painter.fillPath(Placed(key, place, 16, upright ? 90 : 0), gold);
        }
    }

    void Darkness(QPainter& painter) const
    {
        painter.fillRect(Whole, Qt::black);
        painter.setCompositionMode(QPainter::CompositionMode_Screen);
    }

    static void Glow(QPainter& painter, const QPointF& centre, double radius, const QColor& color)
    {
        QRadialGradient light(centre, radius);
        for (int i = 0; i <= 10; i++)
            light.setColorAt(i / 10.0, Shaded(color, std::pow(1 - i / 10.0, 2)));
        painter.fillRect(QRectF(centre.x() - radius, centre.y() - radius, 2 * radius, 2 * radius), light);
    }

    // Places near the edge, fewer towards the middle.
    void Scatter(double pitch, double reach, const std::function<void(const QPointF&, TDice&)>& draw) const
    {
        TDice dice;
        for (const QPointF& edge : AlongEdge(0, pitch)) {
            const double inwards = reach * std::pow(dice(0, 1), 2);
            draw(QLineF(edge, Whole.center()).pointAt(inwards) + QPointF{dice(-20, 20), dice(-20, 20)}, dice);
        }
    }

    // Light on a black ground. Its strongest channel becomes the alpha, so that the photo loses no
    // brightness.
    template <void (TFrame::*lights)(QPainter&) const> void Shining(QPainter& painter) const
    {
        QImage light = Painted([this](QPainter& dark) {
            Darkness(dark);
            (this->*lights)(dark);
        });
        for (int y = 0; y < light.height(); y++)
            for (QRgb& pixel : std::span(reinterpret_cast<QRgb*>(light.scanLine(y)), light.width())) {
                const int strongest = std::max({qRed(pixel), qGreen(pixel), qBlue(pixel)});
                pixel = qRgba(qRed(pixel), qGreen(pixel), qBlue(pixel), strongest); // premultiplied
            }
        painter.drawImage(Whole, light);
    }

    void Bokeh(QPainter& painter) const
    {
        for (const int blur : {4, 1})
            painter.drawImage(Whole,
                              Blurred(Painted([=, this](QPainter& discs) {
                                          Darkness(discs);
                                          Scatter(26 + 6 * blur, 0.3, [&](const QPointF& place, TDice& dice) {
                                              const double radius = dice(8, 22 + 9 * blur),
                                                           hue = dice(0.04, 0.14), light = dice(0.15, 0.6);
                                              discs.fillPath(Circle(place.x(), place.y(), radius),
                                                             QColor::fromHsvF(hue, 0.65, light));
                                          });
                                      }),
                                      blur));
    }

    void Starlight(QPainter& painter) const
    {
        Scatter(9, 0.36, [&](const QPointF& place, TDice& dice) {
            const double size = 6 + 70 * std::pow(dice(0, 1), 6);
            Glow(painter, place, size * 0.8, 0x7aa5ff);
            painter.fillPath(Placed(Sparkle(), place, size), Qt::white);
        });
    }

    void LightLeak(QPainter& painter) const
    {
        Glow(painter, {-30, 120}, 520, 0xff5a1e);
        Glow(painter, {0, 20}, 330, 0xffd98a);
        Glow(painter, {830, 560}, 430, 0xff3d6e);
        Glow(painter, {800, 620}, 240, 0xffb45a);
    }

    void Neon(QPainter& painter) const
    {
        const QPainterPath tube = Inset(38, 36);
        const QImage gas =
            Painted([&](QPainter& line) { line.strokePath(tube, QPen(Diagonal(0xff2fb3, 0x1fd5ff), 14)); });
        for (const int blur : {16, 9, 2})
            painter.drawImage(Whole, Blurred(gas, blur));
        painter.strokePath(tube, QPen(Qt::white, 3.5));
    }
};

constexpr struct
{
    const char* category;
    const char* name;
    void (TFrame::*paint)(QPainter&) const;
    bool upright = true; // also made for upright photos, which would squeeze its details
} Frames[] = {
    {"", "白边.rex", &TFrame::WhiteEdge},
    {"", "圆角.rex", &TFrame::RoundCorners},
    {"", "相纸.rex", &TFrame::InstantPhoto},
    {"", "画廊.rex", &TFrame::Gallery},
    {"", "胶片.rex", &TFrame::Film},
    {"", "邮票.rex", &TFrame::Stamp},
    {"", "航空信.rex", &TFrame::AirMail},
    {"木质与金属/", "胡桃木.rex", &TFrame::Walnut},
    {"木质与金属/", "原木.rex", &TFrame::PaleWood},
    {"木质与金属/", "金色.rex", &TFrame::Gold},
    {"木质与金属/", "银色.rex", &TFrame::Silver},
    {"节日与花边/", "爱心.rex", &TFrame::Hearts},
    {"节日与花边/", "樱花.rex", &TFrame::Blossoms},
    {"节日与花边/", "彩旗.rex", &TFrame::Bunting},
    {"节日与花边/", "蕾丝.rex", &TFrame::Lace},
    {"节日与花边/", "新春.rex", &TFrame::NewYear},
    {"光效/", "光斑.rex", &TFrame::Shining<&TFrame::Bokeh>},
    {"光效/", "星光.rex", &TFrame::Shining<&TFrame::Starlight>},
    {"光效/", "漏光.rex", &TFrame::Shining<&TFrame::LightLeak>, false},
    {"光效/", "霓虹.rex", &TFrame::Shining<&TFrame::Neon>},
};

void MakeFrame(const QString& file, const TFrame& sheet, void (TFrame::*paint)(QPainter&) const)
{
    const QImage frame = sheet.Painted([&](QPainter& painter) { (sheet.*paint)(painter); });
    // A white frame needs something behind it to be seen in the list.
    const QImage preview = sheet.Painted([&](QPainter& painter) {
        painter.fillRect(sheet.Whole, sheet.Diagonal(0x6fb1e8, 0x7cc49a));
        painter.drawImage(sheet.Whole, frame);
    });
    SaveColored(file, frame, preview);
}
}

void MakeFrames(const QString& folder)
{
    RunStrips(std::size(Frames), 1, MachineThreads(), [&](int first, int last) {
        for (const auto& [category, name, paint, upright] : std::span(Frames).subspan(first, last - first)) {
            MakeFrame(folder + category + name, TFrame(false), paint);
            if (upright)
                MakeFrame(folder + "竖幅/" + name, TFrame(true), paint);
        }
    });
}
