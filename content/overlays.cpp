// Animations to lay over a photo. A GIF pixel is there or not, so all is drawn in solid colours. Each loops
// without a jump.

#include "artwork.h"
#include "content.h"

#include "codecs/gif.h"
#include "platform/files.h"
#include "platform/random.h"

#include <numbers>
#include <stdexcept>

namespace
{
// GIF delays are in hundredths of a second, so a loop takes 24 * 8 = 192, or 1.92 seconds.
constexpr int Width = 800, Height = 600, FrameCount = 24, Delay = 8;
constexpr double Turn = 2 * std::numbers::pi;

// Draws the moment `time`, from 0 to 1. It gets the same random numbers at every moment.
using TScene = void (*)(QPainter& painter, double time);

double Between(double low, double high)
{
    return low + (high - low) * Random(10000) / 10000;
}

QColor OneOf(std::initializer_list<QRgb> colors)
{
    return colors.begin()[Random(int(colors.size()))];
}

// Draws things that follow each other down a swaying path, or up for a negative `loops`. Each takes that many
// loops from edge to edge, so that at the end of a loop it stands where the one before it started.
void Stream(QPainter& painter, double time, double x, int loops, double sway,
            const std::function<void(double progress)>& draw)
{
    // The path begins and ends 50 outside the picture. Things must not reach further than that
    // from their origin, or they would pop in and out.
    constexpr double Margin = 50;
    const double start = Between(0, 1), phase = Between(0, Turn), waves = Between(1, 2.5);
    const double drift = Between(-4, 4) * sway;
    for (int i = 0; i < std::abs(loops); ++i) {
        // With 3 loops and start 0 the copies stand at 0, 1/3 and 2/3. During a loop each moves on
        // by a third, to where the next one stood, and the last leaves as the first enters. So
        // what draw makes must depend on progress, not on time.
        const double progress = (i + std::fmod(start + time, 1)) / std::abs(loops);
        painter.save();
        painter.translate(x + drift * (progress - 0.5) + sway * std::sin(phase + waves * Turn * progress),
                          (loops > 0 ? progress : 1 - progress) * (Height + 2 * Margin) - Margin);
        draw(progress);
        painter.restore();
    }
}

// Spreads `count` things across the picture.
double Across(int i, int count)
{
    // Each thing gets a strip of its own and a random place in it: with 64 things the strips are
    // 12.5 wide.
    return (i + Between(0, 1)) * Width / count;
}

QRadialGradient Glow(QPointF centre, double radius, const QColor& inner, const QColor& outer)
{
    QRadialGradient glow(centre, radius);
    glow.setStops({{0, inner}, {1, outer}});
    return glow;
}

void Snow(QPainter& painter, double time)
{
    for (int i = 0; i < 64; ++i) {
        const double radius = Between(1.3, 4);
        painter.setBrush(Glow({}, radius, Qt::white, QColor(0xE6F0FC)));
        // More loops mean a slower fall: a large flake crosses in 3 loops, or 5.76 seconds, the
        // smallest in 5.
        Stream(painter, time, Across(i, 64),
               radius > 3   ? 3
               : radius > 2 ? 4
                            : 5,
               16, [&](double) { painter.drawEllipse(QPointF(), radius, radius); });
    }
    const QPainterPath crystal =
        Around(Line({{50, 50}, {50, 4}}, 6) + Line({{36, 14}, {50, 27}, {64, 14}}, 6), 6);
    for (int i = 0; i < 7; ++i) {
        const double size = Between(22, 38), spin = Between(-240, 240);
        Stream(painter, time, Across(i, 7), 3, 24, [&](double progress) {
            painter.fillPath(Placed(crystal, {}, size, spin * progress), Qt::white);
        });
    }
}

void Rain(QPainter& painter, double time)
{
    for (int i = 0; i < 150; ++i) {
        // The 120 extra makes up for the slant, which moves a drop left by 0.18 * 650 = 117 at the
        // bottom.
        const double length = Between(16, 46), x = Between(0, Width + 120), start = Between(0, 1);
        // The factor of time is a whole number, so time 1 gives the same y as time 0. y runs from
        // -50 to 650, and as a streak is at most 46 long, a drop is out of sight when it jumps
        // back.
        const double y = std::fmod(start + time * (length > 30 ? 4 : 3), 1) * (Height + 100) - 50;
        const QPointF head(x - 0.18 * y, y);
        painter.setPen(QPen(OneOf({0xE4EFFA, 0xC3D8EE, 0xA9C2DD}), length > 36 ? 1.7 : 1.05));
        painter.drawLine(head, head + QPointF(0.18, -1) * length);
    }
}

void Hearts(QPainter& painter, double time)
{
    const QPainterPath heart = Heart();
    for (int i = 0; i < 14; ++i) {
        const double size = Between(18, 48), phase = Between(0, Turn);
        const QColor color = OneOf({0xF5325B, 0xFF5C8A, 0xFF86AC, 0xE91E4F});
        Stream(painter, time, Across(i, 14), size > 30 ? -2 : -3, 18, [&](double progress) {
            const double now = size * (0.7 + 0.3 * progress);
            painter.fillPath(Placed(heart, {}, now, 20 * std::sin(phase + 2 * Turn * progress)),
                             Glow({-now / 4, -now / 4}, now * 0.55, QColor(0xFFD3DF), color));
        });
    }
}

void Petals(QPainter& painter, double time)
{
    const QPainterPath petal = Outline("M 50 100 C 5 70 10 15 38 0 L 50 14 62 0 C 90 15 95 70 50 100");
    for (int i = 0; i < 20; ++i) {
        const double size = Between(15, 32), angle = Between(0, 360), spin = Between(-600, 600);
        QLinearGradient shade(0, -size / 2, 0, size / 2);
        shade.setStops({{0, QColor(0xFFF0F4)}, {1, OneOf({0xFF8FB1, 0xFFA9C4, 0xF9739E})}});
        Stream(painter, time, Across(i, 20), 3, 34, [&](double progress) {
            painter.rotate(angle + spin * progress);
            // The width swings between 0.4 and 1 of the full one, four times on the way, as if the
            // petal turned over. angle only serves as a phase here.
            painter.scale(0.7 + 0.3 * std::sin(angle + 4 * Turn * progress), 1);
            painter.fillPath(Placed(petal, {}, size), shade);
        });
    }
}

void Bubbles(QPainter& painter, double time)
{
    QConicalGradient rim;
    // First and last colour are equal, so the rim has no seam.
    rim.setStops({{0, QColor(0x9BE7FF)},
                  {0.35, Qt::white},
                  {0.6, QColor(0xFFC2EE)},
                  {0.8, QColor(0xFFF3B8)},
                  {1, QColor(0x9BE7FF)}});
    painter.setBrush(Qt::NoBrush);
    for (int i = 0; i < 15; ++i) {
        const double radius = Between(7, 34);
        Stream(painter, time, Across(i, 15), radius > 18 ? -2 : -3, 20, [&](double progress) {
            const double wobble = 1 + 0.04 * std::sin(6 * Turn * progress), shine = 0.72 * radius;
            painter.scale(wobble, 1 / wobble);
            painter.setPen(QPen(rim, 1.2 + radius / 28));
            painter.drawEllipse(QPointF(), radius, radius);
            painter.setPen(QPen(Qt::white, 1 + radius / 10, Qt::SolidLine, Qt::RoundCap));
            // Qt counts sixteenths of a degree, anticlockwise from the right: the arc runs from
            // 110 to 155 degrees, at the upper left.
            painter.drawArc(QRectF(-shine, -shine, 2 * shine, 2 * shine), 110 * 16, 45 * 16);
            painter.drawPoint(QPointF(0.5, 0.5) * radius);
        });
    }
}

void Stars(QPainter& painter, double time)
{
    const QPainterPath star = Star(5, 0.48);
    for (int i = 0; i < 18; ++i) {
        const double size = Between(13, 38), spin = Between(-400, 400);
        const QColor color = OneOf({0xFFC428, 0xFFD84D, 0xFFAE2B});
        Stream(painter, time, Across(i, 18), size > 25 ? 2 : 3, 10, [&](double progress) {
            painter.fillPath(Placed(star, {}, size, spin * progress),
                             Glow({}, size / 2, QColor(0xFFFCDD), color));
        });
    }
}

void Sparkles(QPainter& painter, double time)
{
    const QPainterPath glint = Star(4, 0.13);
    for (int i = 0; i < 70; ++i) {
        const QPointF centre(Across(i, 70), Between(0, Height));
        const double largest = i % 4 ? Between(14, 34) : Between(50, 90);
        // Negative for half of the loop, when the glint is not drawn.
        const double size = largest * std::sin(Turn * (time + Between(0, 1)));
        const QBrush glow = Glow(centre, largest / 2, Qt::white, OneOf({0xFFE9A0, 0xFFFFFF, 0xC8E8FF}));
        // Must come after the random numbers of this glint, or those that follow would change from
        // frame to frame.
        if (size < 4)
            continue;
        painter.fillPath(Placed(glint, centre, size), glow);
        painter.fillPath(Placed(glint, centre, size * 0.45, 45), glow);
    }
}

void Fireworks(QPainter& painter, double time)
{
    const struct
    {
        QPointF centre;
        double radius, start;
        QRgb color;
    } bursts[] = {{{170, 150}, 135, 0.45, 0xFF4D6A},
                  {{620, 160}, 150, 0.25, 0xFFC533},
                  {{400, 110}, 100, 0.85, 0x55CCFF},
                  {{90, 330}, 80, 0.05, 0xC98BFF},
                  {{710, 350}, 80, 0.65, 0x6DF0A0}};
    for (const auto& [centre, radius, start, color] : bursts) {
        // Runs from 0 to about 1.18. No spark lives beyond 1, so a burst is dark for the last 0.15
        // of its loop and can start again without a jump.
        const double age = std::fmod(start + time, 1) / 0.85;
        for (int i = 0; i < 90; ++i) {
            // One spark for every 4 degrees, in three shells that reach 1, 2/3 and 1/3 as far.
            const double angle = Turn * (i + Between(0, 0.8)) / 90,
                         reach = radius * Between(0.78, 1.05) * (3 - i % 3) / 3;
            const double life = Between(0.75, 1);
            const auto place = [&](double t) {
                // Fast at first, then slowing: at t = 0.5 a spark has gone 1 - 0.125 = 0.875 of
                // its reach. The second part lets it sink by up to 36.
                return centre + QPointF(std::cos(angle), std::sin(angle)) * reach * (1 - std::pow(1 - t, 3)) +
                       QPointF(0, 36 * t * t);
            };
            if (age > life)
                continue;
            painter.setPen(QPen(QColor(color), 2.6 - 1.4 * age, Qt::SolidLine, Qt::RoundCap));
            painter.drawPolyline(QPolygonF{place(age * 0.5), place(age * 0.75), place(age)});
            painter.setPen(QPen(QColor(0xFFFBE8), 4.2 - 2 * age, Qt::SolidLine, Qt::RoundCap));
            painter.drawPoint(place(age));
        }
    }
}

TGIFFrame FrameOf(const QImage& drawn)
{
    // Stands for transparent, so a scene must not use this colour itself.
    constexpr TColor Key = ColorOf(1, 2, 3);
    // With the key that makes 64 colours; the key has index 63, after the picture's 0 to 62.
    constexpr int Colors = 63;
    TBitmap picture = TBitmap::Raw(Width, Height);
    for (int y = 0; y < Height; ++y) {
        const auto* const row = reinterpret_cast<const QRgb*>(drawn.scanLine(y));
        std::transform(row, row + Width, picture.Pixels(y), [](QRgb pixel) {
            // The colour has to be unpremultiplied, or soft edges would come out darker. A pixel
            // with alpha 128 or more then turns solid, any other becomes the key.
            const QRgb color = qUnpremultiply(pixel);
            return PixelOf(qAlpha(pixel) < 128 ? Key : ColorOf(qRed(color), qGreen(color), qBlue(color)));
        });
    }
    // Disposal 2 clears the frame before the next is shown; otherwise old things would stay
    // visible through its transparent pixels.
    return {.Image = ReduceColors(picture, OptimizedPalette(picture, Colors, Key), false, Colors, Key),
            .Delay = Delay,
            .Disposal = 2,
            .TransparentIndex = Colors};
}
}

void MakeOverlays(const QString& folder)
{
    const std::pair<const char*, TScene> scenes[] = {{"飘雪", Snow},     {"细雨", Rain},     {"爱心", Hearts},
                                                     {"樱花", Petals},   {"泡泡", Bubbles},  {"星星", Stars},
                                                     {"闪光", Sparkles}, {"烟花", Fireworks}};
    for (const auto& [name, scene] : scenes) {
        TGIFImage gif;
        gif.Width = Width;
        gif.Height = Height;
        gif.LoopCount = 0;
        for (int i = 0; i < FrameCount; ++i) {
            // The same seed for every frame gives each thing the same size, colour and path, so
            // that only time changes between frames.
            SeedRandom(12);
            // time stops at 23/24, since 1 would repeat the first frame.
            gif.Frames.push_back(FrameOf(Painted(
                {Width, Height}, [&](QPainter& painter) { scene(painter, double(i) / FrameCount); })));
        }
        if (!ReplaceFile(folder + name + ".gif", WriteGif(gif)))
            throw std::runtime_error(std::string("cannot write ") + name);
    }
}
