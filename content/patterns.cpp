// The fill patterns: seamless tiles, each a function of the place.

#include "content.h"
#include "tiling.h"

#include "codecs/bmp.h"
#include "codecs/jpeg.h"
#include "platform/files.h"
#include "platform/numbers.h"

#include <stdexcept>

namespace
{
// Channels from 0 to 255, already multiplied by the alpha, which runs from 0 to 1.
struct TPaint
{
    double r = 0, g = 0, b = 0, a = 0;

    TPaint() = default;
    TPaint(double r, double g, double b, double a) : r(r), g(g), b(b), a(a) {}
    // Converts implicitly, so the patterns can return and mix plain colour numbers. Red isn't
    // masked, so nothing may be set above the lower 24 bits.
    TPaint(int rgb) : r(rgb >> 16), g(rgb >> 8 & 255), b(rgb & 255), a(1) {} // 0xRRGGBB

    // The alpha stays as it is. Channels may go beyond 255 here and are only clamped in Drawn.
    TPaint Lit(double by) const { return {r * by, g * by, b * by, a}; }
};

TPaint Mix(TPaint p, TPaint q, double share)
{
    // The clamp lets callers pass shares that overshoot, such as 1.6 - 7 * shine in Bubbles.
    // Because the channels are already multiplied by the alpha, a transparent paint adds no colour
    // of its own to the mix.
    const double t = std::clamp(share, 0.0, 1.0);
    return {std::lerp(p.r, q.r, t), std::lerp(p.g, q.g, t), std::lerp(p.b, q.b, t), std::lerp(p.a, q.a, t)};
}

TPaint OneOf(std::initializer_list<int> colors, double chance)
{
    // The chance must be at least 0 and below 1, because 1 would read past the last colour. With
    // five colours, 0.5 gives 2.5 and so the third.
    return colors.begin()[Trunc(chance * double(colors.size()))];
}

TPaint Wood(double x, double y)
{
    // Nine whole rings fit into the height, so the rings meet at the seam. The power keeps most of
    // a ring light, darkens it towards its end and lets it jump back to light where the next
    // begins.
    const double rings = Fraction(y * 9 + 1.5 * Noise(x, y, 2, 4, 2));
    return Mix(0xD9A866, 0xA86E36, std::pow(rings, 2.5) * 0.8).Lit(1 + 0.13 * Noise(x, y, 4, 128, 2));
}

TPaint Marble(double x, double y)
{
    // The power sets how thin a vein is. Where the base has fallen to 0.9, a power of 3 still
    // gives 0.73 but 22 only 0.1, hence wide soft bands from the first and fine dark lines from
    // the second.
    const auto vein = [&](double way, int seed, double power) {
        return std::pow(1 - 2 * FromWhole(way + 0.9 * Noise(x, y, 3, 3, 6, seed)), power);
    };
    return Mix(Mix(0xF7F6F3, 0xC9CBD0, 0.6 * vein(2 * x + y, 9, 3)), 0x858A94, 0.7 * vein(x + y, 20, 22));
}

TPaint Clouds(double x, double y)
{
    return Mix(0x5FA6EA, 0xFFFFFF, 0.25 + 1.5 * Noise(x, y, 3, 4, 6, 5));
}

TPaint Water(double x, double y)
{
    // Two noises with different seeds bend x and y independently, so the cells get wavy borders.
    // The bright lines fade fast with Edge(): the factor is 1 at 0 and about 0.11 at 0.2.
    const TScatter cell(x + 0.09 * Noise(x, y, 6, 6, 2, 1), y + 0.09 * Noise(x, y, 6, 6, 2, 7), 6, 0.9);
    return Mix(Mix(0x1397C4, 0x4FCFE0, cell.Distance()), 0xEFFFFF, 0.8 * std::exp(-11 * cell.Edge()));
}

TPaint Bricks(double x, double y)
{
    // Eight rows of four bricks, each odd row moved by half a brick. The number of rows must be
    // even, or two equal rows would meet at the seam.
    const int row = Floor(y * 8);
    const double along = x * 4 + row % 2 / 2.0, grain = Noise(x, y, 32, 32, 3);
    // A brick is twice as wide as it is high. Doubling the distance along the row puts both
    // distances in the same unit, so upright and level joints come out equally thick.
    const double edge = std::min(FromWhole(along) * 2, FromWhole(y * 8)) + 0.02 * grain;
    const TPaint brick = Mix(0x96402C, 0xC8704A, Chance(Floor(along), row, 4, 8, 0));
    // Below 0.06 lies the mortar, from there to 0.11 a darker rim of the brick. The grain in the
    // edge roughens both borders.
    return (edge < 0.06 ? 0xD8D0C2 : brick.Lit(edge < 0.11 ? 0.85 : 1)).Lit(1 + 0.18 * grain);
}

TPaint Stones(double x, double y)
{
    const TScatter stone(x, y, 6, 0.8);
    const TPaint color = OneOf({0xBDB5A6, 0x9FA3A3, 0xD3C6AE, 0xAE9C86, 0xC9C9C4}, stone.Pick);
    // Up to an edge of 0.04 only the joint colour shows. The root then rises steeply and the stone
    // has its full colour from about 0.21, which makes it look rounded.
    return Mix(0x4F4A42, color.Lit(1 - 0.22 * (stone.x + stone.y)),
               std::sqrt(std::max(stone.Edge() - 0.04, 0.0) * 6))
        .Lit(1 + 0.12 * Noise(x, y, 32, 32, 3));
}

TPaint Denim(double x, double y)
{
    // The sine gives 24 slanting ridges. In these patterns the factors of x and y within a wave
    // are whole numbers, as a fraction would break the pattern at the seam.
    return Mix(0x24416E, 0x7596C2,
               0.33 + 0.2 * std::sin(Turn * 24 * (x + y)) + 0.3 * Noise(x, y, 64, 8, 2) +
                   0.3 * Noise(x, y, 96, 96));
}

TPaint Linen(double x, double y)
{
    // The two noises have their cell counts swapped, 64 by 6 and 6 by 64, so one gives upright
    // threads and the other level ones.
    return TPaint(0xE3D8C1).Lit(1 + 0.1 * (Noise(x, y, 64, 6, 2) + Noise(x, y, 6, 64, 2, 4)));
}

TPaint Kraft(double x, double y)
{
    return TPaint(0xCBA473).Lit(1 + 0.05 * Noise(x, y, 5, 5, 5) + 0.09 * Noise(x, y, 64, 128, 2, 8));
}

TPaint Tartan(double x, double y)
{
    // Measures from the nearest whole number, so the stripes are mirrored around the seam: a thin
    // yellow line lies on it and a pale one in the middle of the tile.
    const auto thread = [](double place) -> TPaint {
        const double d = FromWhole(place);
        return d < 0.016   ? 0xF2D16B
               : d < 0.14  ? 0x173F35
               : d < 0.2   ? 0x141C38
               : d > 0.485 ? 0xF5EDE0
                           : 0xB9232E;
    };
    // The share swings between 0.25 and 0.75, so both directions of thread show at every place, in
    // fine slanting lines like a twill.
    return Mix(thread(x), thread(y), 0.5 + 0.25 * std::sin(Turn * 32 * (x + y)));
}

TPaint Gingham(double x, double y)
{
    // The sum is 0, 1 or 2: white, a share of 0.42 where one stripe runs, 0.84 where two cross.
    return Mix(0xFFFFFF, 0x4A90D0, 0.42 * (Floor(x * 4) % 2 + Floor(y * 4) % 2))
        .Lit(0.985 + 0.015 * std::sin(Turn * 16 * (x + y)));
}

TPaint Argyle(double x, double y)
{
    // The added 2 is a whole number and doesn't change the pattern, but it keeps v at 1 or more
    // over the whole tile.
    const double u = 2 * x + y, v = 2 * x - y + 2;
    const auto stitch = [](double across, double along) {
        // The line runs where `across` is half-way between whole numbers; each eighth of `along`
        // is drawn for 65 percent and then left open, which makes the dashes.
        return FromWhole(across + 0.5) < 0.016 && Fraction(along * 8) < 0.65;
    };
    if (stitch(u, v) || stitch(v, u))
        return 0xF6EBD3;
    // The sum of the two distances is constant along slanted lines, so this limit cuts out a
    // diamond around each crossing of whole 2x and y. The places between them take one of two
    // colours by the half of the tile.
    if (FromWhole(2 * x) + FromWhole(y) < 0.5)
        return 0x27405C;
    return Floor(2 * x) % 2 ? 0xC9674B : 0x7FA6A0;
}

TPaint StainedGlass(double x, double y)
{
    const TScatter pane(x, y, 7, 0.95);
    const TPaint glass =
        OneOf({0xE8484F, 0xF7A62B, 0xF8DE54, 0x3DB58A, 0x2F8FDD, 0x8659C9, 0x4CCAD9}, pane.Pick);
    return pane.Edge() < 0.07 ? 0x25222B : Mix(glass, 0xFFFFFF, 0.35 - 0.6 * pane.Distance());
}

TPaint Mosaic(double x, double y)
{
    const double u = x * 8, v = y * 8;
    if (std::min(FromWhole(u), FromWhole(v)) < 0.06)
        return 0xEEF4F5;
    // The light falls from 1.08 in the corner where both fractions are 0 to 0.92 in the opposite
    // one, so each piece looks slightly raised.
    return OneOf({0x1F78B4, 0x35A0CE, 0x6CC7DE, 0xA5E0E8, 0x2A8FBF}, Chance(Floor(u), Floor(v), 8, 8, 2))
        .Lit(1.08 - 0.08 * (Fraction(u) + Fraction(v)));
}

TPaint Basket(double x, double y)
{
    // A board of 4 by 4 fields in which the strips turn by a right angle from field to field.
    // Swapping the axes here lets the rest treat both kinds alike.
    const bool upright = (Floor(x * 4) + Floor(y * 4)) % 2;
    const double across = upright ? x : y, along = upright ? y : x;
    // Three strips lie side by side in a field, each as long as the field. The small powers
    // flatten the sine: at 0.1 of its height the first factor is already 0.45, so only a narrow
    // edge stays dark.
    const double bulge = std::pow(std::sin(Pi * Fraction(across * 12)), 0.35) *
                         std::pow(std::sin(Pi * Fraction(along * 4)), 0.25);
    return Mix(0x5E3F1A, upright ? 0xE6C383 : 0xD6AC66, bulge).Lit(1 + 0.14 * Noise(along, across, 4, 96));
}

TPaint Candy(double x, double y)
{
    // Four stripes, each with a pale part of 40 percent before its colour. For x + y = 0.7 the
    // place is 2.8: past the pale part, and 2.8 / 4 picks the third colour.
    const double place = Fraction(x + y) * 4;
    return Fraction(place) < 0.4 ? 0xFFFDF8 : OneOf({0xFF9DB5, 0xFFDD85, 0x9BE0C8, 0xA5C8F7}, place / 4);
}

TPaint Chevron(double x, double y)
{
    // Adding the distance from a whole 2x to the height bends level bands into two zigzags per
    // tile.
    return OneOf({0x2A9D8F, 0xFBF5E6, 0xE9C46A, 0xFBF5E6}, Fraction(2 * y + FromWhole(2 * x)));
}

TPaint Honeycomb(double x, double y)
{
    // Two grids of centres; 7 columns and 4 pairs of rows make nearly regular hexagons in a square.
    const auto reach = [&](double shift) {
        const double u = FromWhole(x * 7 + shift), v = FromWhole(y * 4 + shift);
        // A distance with hexagonal outlines. The border to a neighbour is at exactly 1: sideways
        // where u is 0.5, and towards the other grid because there u + 3v becomes 2 - (u + 3v).
        return std::max(2 * u, u + 3 * v);
    };
    // The nearer centre of the two grids owns the place; the wall is what lies beyond 0.88 of the
    // way to the border.
    const double d = std::min(reach(0), reach(0.5));
    return d > 0.88 ? 0xFFEBAD : Mix(0xFFC933, 0xE8920C, d * d);
}

TPaint Waves(double x, double y)
{
    // Rows of discs, each in front of the one above.
    for (int row = Floor(y * 8) + 2;; --row) {
        // Centres lie an eighth of the tile apart and a disc reaches up a quarter, so two rows
        // further down is the lowest that can cover the place. Going up from there, the first hit
        // is the disc in front. The loop ends, since the disc of row Floor(y * 8) or of the next
        // one below always covers the place.
        const double d = 2 * std::hypot(FromWhole(x * 2 + row / 2.0), y * 2 - row / 4.0);
        if (d < 1)
            return Fraction(d * 4) > 0.72 ? 0xF3F7FA : Mix(0x5D9BCB, 0x1D4680, d);
    }
}

TPaint Coins(double x, double y)
{
    const auto from = [&](double shift) {
        return std::hypot(FromWhole(x * 2 + shift), FromWhole(y * 2 + shift));
    };
    // Two grids of circles, half a step apart. Their circles of radius 0.5 overlap, and the
    // overlaps become the darker petals below; the outlines and centres must be tested before
    // that.
    const double a = from(0), b = from(0.5);
    if (std::min(std::abs(a - 0.5), std::abs(b - 0.5)) < 0.014 || std::min(a, b) < 0.05)
        return 0xF2C766;
    return a < 0.5 && b < 0.5 ? 0x9A141B : 0xC4232A;
}

TPaint Dots(double x, double y)
{
    const auto dot = [&](double shift) {
        return std::hypot(FromWhole(x * 2 + shift), FromWhole(y * 2 + shift)) < 0.17;
    };
    return dot(0) || dot(0.5) ? 0xFFFFFF : 0xF58FA8;
}

TPaint Stars(double x, double y)
{
    TPaint sky = Mix(0x0A1030, 0x35307A, 0.35 + 0.8 * Noise(x, y, 3, 3, 5));
    for (const auto& [cells, size] : {std::pair(16, 0.07), std::pair(5, 0.06)}) {
        const TScatter star(x, y, cells, 0.85);
        const double d = star.Distance() / (size * (0.3 + star.Pick));
        // Close to the centre the share exceeds 1 and Mix clamps it, so a star has a solid core up
        // to d = 0.53 and a glow that fades with the cube beyond.
        sky = Mix(sky, Mix(0xFFF1CF, 0xCFE2FF, star.Spin), 1.3 / (1 + 2 * d * d * d));
    }
    return sky;
}

TPaint Flowers(double x, double y)
{
    // The leaves use the same four cells, moved by half a cell to fall between the flowers.
    const TScatter flower(x, y, 4, 0.4), leaf(x + 0.125, y + 0.125, 4, 0.3);
    const double d = flower.Distance() / (0.24 + 0.07 * flower.Spin);
    if (d < 0.22)
        return 0xF6C445;
    // The absolute cosine of 2.5 times the angle peaks five times in a full turn, which gives five
    // petals reaching from 0.45 to 1. Having no sign, it also closes without a step after the
    // turn.
    if (d < 0.45 + 0.55 * std::pow(std::abs(std::cos(2.5 * flower.Angle())), 0.6))
        return Mix(0xFFFFFF, OneOf({0xF0779A, 0xF7A8B8, 0xB79BE3}, flower.Pick), 0.3 + d);
    const double along = leaf.Distance() * std::cos(leaf.Angle()),
                 across = leaf.Distance() * std::sin(leaf.Angle());
    // Half the width is 0.08 in the middle and shrinks with the square of the length, so the leaf
    // ends in points about 0.175 from its centre.
    return std::abs(across) < 0.08 - 2.6 * along * along ? 0x86B98A : 0xFFF9EE;
}

TPaint Hearts(double x, double y)
{
    const TScatter heart(x, y, 3, 0.3);
    // The curve below is meant for a y that points up, so y is negated here before Spin tilts the
    // heart.
    const double tilt = std::atan2(-heart.y, heart.x) + heart.Spin - 0.5,
                 d = heart.Distance() * (4 + heart.Spin);
    const double u = d * std::cos(tilt), v = d * std::sin(tilt) + 0.15, w = u * u + v * v - 1;
    // The heart curve (u² + v² - 1)³ = u²v³; inside it the left side is the smaller one. Outside,
    // the default paint leaves the tile transparent.
    return w * w * w < u * u * v * v * v ? OneOf({0xF0426B, 0xFF8FAB, 0xFF6482}, heart.Pick) : TPaint();
}

TPaint Bubbles(double x, double y)
{
    const TScatter bubble(x, y, 4, 0.35);
    const double radius = 0.14 + 0.18 * bubble.Pick, d = bubble.Distance() / radius;
    if (d > 1)
        return {};
    const double shine = std::hypot(bubble.x / radius + 0.38, bubble.y / radius + 0.42);
    // Mixing from the empty paint makes the share the alpha: 0.15 in the middle, about 0.4 at d =
    // 0.8 and 0.9 at the rim. The highlight is full white up to a distance of 0.086 and gone at
    // 0.23.
    return Mix(Mix({}, Mix(0x4FB8F0, 0xC08CF0, bubble.Spin), 0.15 + 0.75 * std::pow(d, 5)), 0xFFFFFF,
               1.6 - 7 * shine);
}

struct TPattern
{
    const char* File; // BMP files have an alpha
    int Side;
    TPaint (*At)(double x, double y); // both from 0 to 1
};

constexpr TPattern Patterns[] = {
    {"木纹.jpg", 256, Wood},
    {"大理石.jpg", 256, Marble},
    {"蓝天白云.jpg", 256, Clouds},
    {"水波.jpg", 256, Water},
    {"红砖.jpg", 192, Bricks},
    {"石板路.jpg", 256, Stones},
    {"牛仔布.jpg", 128, Denim},
    {"亚麻布.jpg", 128, Linen},
    {"牛皮纸.jpg", 256, Kraft},
    {"格子呢.jpg", 128, Tartan},
    {"方格布.jpg", 64, Gingham},
    {"菱形格.jpg", 128, Argyle},
    {"彩色玻璃.jpg", 256, StainedGlass},
    {"马赛克.jpg", 128, Mosaic},
    {"竹编.jpg", 128, Basket},
    {"糖果条纹.jpg", 96, Candy},
    {"折线.jpg", 96, Chevron},
    {"蜂巢.jpg", 192, Honeycomb},
    {"海浪纹.jpg", 128, Waves},
    {"铜钱纹.jpg", 128, Coins},
    {"波点.jpg", 64, Dots},
    {"星空.jpg", 256, Stars},
    {"碎花.jpg", 192, Flowers},
    {"透明爱心.bmp", 144, Hearts},
    {"透明气泡.bmp", 192, Bubbles},
};

TBitmap Drawn(const TPattern& pattern)
{
    constexpr int Samples = 2; // each way
    TBitmap tile(pattern.Side, pattern.Side, 32);
    for (int y = 0; y < pattern.Side; ++y)
        for (int x = 0; x < pattern.Side; ++x) {
            const auto place = [&](int pixel, int sample) {
                // Samples sit at a quarter and three quarters of a pixel, so a place is always
                // above 0 and below 1. The patterns count on that.
                return (pixel + (sample + 0.5) / Samples) / pattern.Side;
            };
            // A running mean: the first sample has share 1 and replaces this empty start, the next
            // ones have 1/2, 1/3 and 1/4, so that all four weigh the same in the end.
            TPaint mean;
            for (int k = 0; k < Samples * Samples; ++k)
                mean = Mix(mean, pattern.At(place(x, k % Samples), place(y, k / Samples)), 1.0 / (k + 1));
            const auto channel = [&](double value) {
                // Divides by the alpha again, as the bitmap stores plain colours. An entirely
                // transparent pixel would divide by zero and becomes white instead.
                return mean.a > 0 ? Clamp255(Round(value / mean.a)) : uint8_t(255);
            };
            tile.Pixels32(y)[x] = {channel(mean.b), channel(mean.g), channel(mean.r),
                                   Clamp255(Round(mean.a * 255))};
        }
    return tile;
}
}

void MakePatterns(const QString& folder)
{
    for (const TPattern& pattern : Patterns) {
        const QString file = folder + pattern.File;
        TBitmap tile = Drawn(pattern);
        // The name decides the format. Dropping to 24 bits removes the alpha, and the bit count
        // then picks the encoder below.
        if (file.endsWith(".jpg"))
            tile.SetBits(24);
        if (!ReplaceFile(file, tile.Bits() == 32 ? WriteBmp(tile)
                                                 : WriteJpeg(tile, {.Quality = 95, .Subsampling = false})))
            throw std::runtime_error("cannot write " + file.toStdString());
    }
}
