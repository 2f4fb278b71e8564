// The reliefs of the texture filter and the pictures of the cloud filter: grey and seamless.

#include "content.h"
#include "tiling.h"

#include "codecs/bmp.h"
#include "codecs/jpeg.h"
#include "platform/files.h"
#include "platform/threads.h"

#include <numeric>
#include <stdexcept>

namespace
{
using TField = std::function<double(double x, double y)>;

// Turns a field into greys with the mean 128 and about this standard deviation. Extremes are bent, not cut.
TBitmap Grey(int side, double deviation, const TField& field)
{
    std::vector<double> values(side * side);
    // Bands run on several threads, so a field must not change shared state. It is sampled at
    // pixel centres: with a side of 128, the first x is 0.5 / 128.
    RunBands(side, MachineThreads(), [&](int first, int last) {
        for (int i = first * side; i < last * side; ++i)
            values[i] = field((i % side + 0.5) / side, (i / side + 0.5) / side);
    });
    const auto center = [&] {
        const double mean = std::accumulate(values.begin(), values.end(), 0.0) / values.size();
        for (double& value : values)
            value -= mean;
    };
    // With the mean at 0, the root of the mean square below is the standard deviation. The field
    // has to vary, since that number becomes a divisor.
    center();
    const double spread =
        std::sqrt(std::inner_product(values.begin(), values.end(), values.begin(), 0.0) / values.size());
    // Near 0 the curve scales plainly; far out it levels off at this reach. A deviation of 15
    // gives a reach of 60: a value one spread out becomes 14.7, one four spreads out 45.7 instead
    // of 60.
    const double reach = std::min(127.0, 4 * deviation);
    for (double& value : values)
        value = reach * std::tanh(value / spread * deviation / reach);
    // Bending a lopsided field moves its mean, so it is centred again. That shift can carry values
    // past the reach, hence the clamp below.
    center();
    TBitmap picture(side, side, 8);
    for (int i = 0; i < side * side; ++i)
        picture.Row(i / side)[i % side] = Clamp255(Round(128 + values[i]));
    return picture;
}

void Save(const QString& file, const QByteArray& content)
{
    if (!ReplaceFile(file, content))
        throw std::runtime_error("cannot write " + file.toStdString());
}

// Noise whose octaves lie on unrelated grids, so that no grid shows.
double Billows(double x, double y, int cells, int octaves, double roughness, int seed)
{
    double sum = 0, weight = 1;
    // Cells go 4, 7, 13, 25. They stay whole numbers, which keeps each octave seamless despite its
    // offset.
    for (int i = 0; i < octaves; ++i, weight *= roughness, cells = 2 * cells - 1)
        sum += weight * Noise(x + 0.37 * i, y + 0.61 * i, cells, cells, 1, 16 * seed + i);
    return sum;
}

// 1 in the middle between two whole numbers, 0 at them.
double Arch(double value)
{
    return std::sin(Fraction(value) * Pi);
}

// A rounded shoulder: climbs from 0 to 1 over the width and stays flat beyond it. Negative
// distances give 0, so callers subtract a little to get a flat joint.
double Rim(double distance, double width)
{
    return std::sin(std::clamp(distance / width, 0.0, 1.0) * Pi / 2);
}

// ---- Heights

// Threads that pass over and under each other; a width of 1 leaves no gap.
double Woven(double x, double y, int threads, double width)
{
    const auto thread = [=](double across, double along) {
        const double round = std::sqrt(std::max(0.0, 1 - std::pow((2 * Fraction(across) - 1) / width, 2)));
        // The sign flips with each neighbouring thread and each unit along it, so the pattern
        // repeats after two threads: only an even count is seamless.
        return round * (1 + 0.5 * std::sin(along * Pi) * (Floor(across) % 2 ? 1 : -1));
    };
    // The added 1 swaps the parity of the second set, so that at each crossing one thread is
    // raised while the other is lowered.
    return std::max(thread(x * threads, y * threads), thread(y * threads + 1, x * threads));
}

double Canvas(double x, double y)
{
    return Woven(x, y, 32, 0.95) * (1 + 0.5 * Noise(x, y, 16, 16, 2));
}

double Burlap(double x, double y)
{
    return Woven(x + 0.012 * Noise(x, y, 8, 8, 2, 3), y + 0.012 * Noise(x, y, 8, 8, 2, 5), 24, 0.7) +
           0.35 * Noise(x, y, 96, 96);
}

double Linen(double x, double y)
{
    return Noise(x, y, 96, 8, 2) + Noise(x, y, 8, 96, 2, 4);
}

double Basket(double x, double y)
{
    // A checkerboard of 6 x 6 squares, each with three strands that bulge in its middle. The even
    // count lets opposite borders match.
    const bool upright = (Floor(x * 6) + Floor(y * 6)) % 2;
    const double across = upright ? x : y, along = upright ? y : x;
    return std::sqrt(Arch(along * 6)) * (1.6 + std::sqrt(Arch(across * 18))) +
           0.2 * Noise(across, along, 96, 12);
}

double Paper(double x, double y)
{
    return Billows(x, y, 24, 4, 0.7, 1);
}

double Crumpled(double x, double y)
{
    return TScatter(x, y, 4, 1).Distance() + 0.4 * TScatter(x, y, 9, 1).Edge() +
           0.12 * TScatter(x, y, 19, 1).Distance();
}

double Bricks(double x, double y)
{
    const double along = x * 4 + Floor(y * 8) % 2 / 2.0;
    // A brick is 1/4 wide but a course 1/8 high, so doubling the first distance makes upright and
    // level joints equally thick.
    const double edge = std::min(FromWhole(along) * 2, FromWhole(y * 8)) + 0.04 * Noise(x, y, 32, 32, 2);
    return Rim(edge - 0.05, 0.12) + 0.22 * Billows(x, y, 24, 3, 0.7, 2);
}

double Tiles(double x, double y)
{
    return Rim(std::min(FromWhole(x * 8), FromWhole(y * 8)) - 0.04, 0.16) + 0.1 * Noise(x, y, 16, 16, 2);
}

double Sand(double x, double y)
{
    return Billows(x, y, 64, 2, 1, 3);
}

double Dunes(double x, double y)
{
    // The factors 1 and 9 are whole, so the sine closes at the borders.
    return std::sin(Turn * (x + 9 * y + 1.1 * Noise(x, y, 3, 3, 2))) + 0.4 * Sand(x, y);
}

double Rock(double x, double y)
{
    // The absolute value has a crease where its noise crosses 0; subtracted, it leaves sharp
    // ridges there.
    return Billows(x, y, 5, 6, 0.55, 4) - 0.7 * std::abs(Billows(x, y, 4, 5, 0.5, 5));
}

double Cobbles(double x, double y)
{
    return Rim(TScatter(x, y, 6, 0.8).Edge() - 0.04, 0.45) + 0.1 * Billows(x, y, 32, 3, 0.6, 6);
}

double Cracks(double x, double y)
{
    const TScatter flake(x + 0.03 * Noise(x, y, 12, 12, 3, 1), y + 0.03 * Noise(x, y, 12, 12, 3, 7), 7, 1);
    return Rim(flake.Edge(), 0.09) + 0.15 * Billows(x, y, 16, 4, 0.6, 7);
}

double Wood(double x, double y)
{
    return std::pow(Arch(y * 14 + 2 * Noise(x, y, 2, 4, 2)), 4) + 0.8 * Noise(x, y, 6, 128, 2);
}

double Leather(double x, double y)
{
    return Rim(TScatter(x, y, 26, 1).Edge(), 0.5) + 0.8 * Billows(x, y, 12, 4, 0.6, 8);
}

double Plaster(double x, double y)
{
    // The steep tanh flattens most heights into two levels with short slopes between.
    return std::tanh(7 * Billows(x, y, 12, 4, 0.5, 9)) + 0.3 * Sand(x, y);
}

constexpr struct
{
    const char* Name;
    int Side;
    double Depth; // the standard deviation of its greys
    double (*Height)(double x, double y);
} Reliefs[] = {
    {"画布", 192, 15, Canvas},  {"粗麻布", 256, 19, Burlap}, {"亚麻", 192, 12, Linen},
    {"竹编", 192, 18, Basket},  {"水彩纸", 256, 10, Paper},  {"皱纸", 256, 14, Crumpled},
    {"砖墙", 256, 18, Bricks},  {"瓷砖", 128, 17, Tiles},    {"细沙", 128, 13, Sand},
    {"沙丘", 256, 15, Dunes},   {"岩石", 256, 18, Rock},     {"卵石", 256, 19, Cobbles},
    {"龟裂", 256, 16, Cracks},  {"木纹", 256, 14, Wood},     {"皮革", 256, 14, Leather},
    {"灰泥", 256, 14, Plaster},
};
}

// The reliefs are lit from the top left.
void MakeReliefs(const QString& folder)
{
    for (const auto& relief : Reliefs) {
        const double step = 0.6 / relief.Side;
        // Ground that rises towards the lower right faces the light and turns out brighter.
        // Fraction wraps the samples that step over a border, as at the outermost pixels.
        const TBitmap picture = Grey(relief.Side, relief.Depth, [&](double x, double y) {
            return relief.Height(Fraction(x + step), Fraction(y + step)) -
                   relief.Height(Fraction(x - step), Fraction(y - step));
        });
        Save(folder + relief.Name + ".bmp", WriteBmp(picture));
    }
}

void MakeClouds(const QString& folder)
{
    for (int id = 101; id <= 121; ++id) {
        const bool distinct = id > 115;
        TBitmap picture = Grey(640, distinct ? 130 : 46, [=](double x, double y) {
            // The id seeds everything, so a number yields the same picture on each run; its
            // negative makes the vertical warp differ from the horizontal.
            return Billows(x + 0.1 * Noise(x, y, 4, 4, 1, id), y + 0.1 * Noise(x, y, 4, 4, 1, -id), 4, 7,
                           0.56, id);
        });
        picture.SetBits(24);
        Save(folder + QString::number(id) + ".jpg", WriteJpeg(picture, {.Quality = 92}));
    }
}
