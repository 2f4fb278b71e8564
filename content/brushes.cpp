/*
 * Generates brush tips and writes them to folders, each with a list of settings. A tip is mostly a
 * function that gives the coverage at a place, and shapes are combined by wrapping one function in
 * another, as Turned and Worn do. Draw samples such a function into a bitmap; TFolder writes the
 * bitmap and notes its spacing and settings in PenBrush.ini, which is saved when the TFolder goes
 * out of scope. Spray and Grain reseed the random generator and take all their draws while the
 * shape is being built, so sampling a shape later draws nothing.
 */
#include "content.h"

#include "artwork.h"
#include "codecs/bmp.h"
#include "platform/files.h"
#include "platform/numbers.h"
#include "platform/random.h"
#include "platform/settings.h"

#include <QDir>

#include <cmath>
#include <functional>
#include <numbers>
#include <stdexcept>

namespace
{
constexpr double Pi = std::numbers::pi;

// The coverage from 0 to 1 at a place; the tip reaches from -1 to 1 both ways.
using TShape = std::function<double(double x, double y)>;

double Inside(bool inside)
{
    return inside ? 1 : 0;
}

double HardRound(double x, double y)
{
    return Inside(std::hypot(x, y) < 1);
}

double SoftRound(double x, double y)
{
    return 1 - Ramp(0.1, 1, std::hypot(x, y));
}

// A shape with an edge that waves around the centre, as petals do.
TShape Petals(int count, double inner, double power)
{
    return [=](double x, double y) {
        // The angle is counted from straight up, as y grows downwards. The wave peaks `count`
        // times per turn, for 5 every 72 degrees. A power below 1 widens the petals: at 0.7, a
        // wave of 0.5 becomes 0.62.
        const double wave = std::abs(std::cos(std::atan2(x, -y) * count / 2));
        return Inside(std::hypot(x, y) < inner + (1 - inner) * std::pow(wave, power));
    };
}

// Folds the angle to 0 to 36 degrees from the nearest point, so that one edge serves for all ten.
// The sign of the cross product tells the side of that edge; at the centre it is -ny, below zero
// and thus inside.
double Star(double x, double y)
{
    constexpr double Step = 2 * Pi / 5, Inner = 0.4;
    double angle = std::fmod(std::atan2(x, -y) + 2 * Pi, Step);
    angle = std::min(angle, Step - angle);
    // The edge from a point at (1, 0) to a notch.
    const double nx = Inner * std::cos(Step / 2), ny = Inner * std::sin(Step / 2);
    const double px = std::hypot(x, y) * std::cos(angle), py = std::hypot(x, y) * std::sin(angle);
    return Inside((px - 1) * ny - py * (nx - 1) < 0);
}

// A spark with sharp points.
double Spark(double x, double y)
{
    return Inside(std::sqrt(std::abs(x)) + std::sqrt(std::abs(y)) < 1);
}

// Folding leaves half an arm, 0 to 30 degrees, so each twig shows up on both sides of all six
// arms. `along` is measured on the arm and `aside` away from it; a twig leaves at `from` and moves
// outwards 0.6 for each 1 sideways.
double Snowflake(double x, double y)
{
    constexpr double Step = Pi / 3;
    double angle = std::fmod(std::atan2(x, -y) + 2 * Pi, Step);
    angle = std::min(angle, Step - angle);
    const double along = std::hypot(x, y) * std::cos(angle), aside = std::hypot(x, y) * std::sin(angle);
    const auto twig = [&](double from, double length) {
        return std::abs(along - from - aside * 0.6) < 0.05 && aside < length;
    };
    return Inside((aside < 0.05 && along < 0.97) || twig(0.3, 0.2) || twig(0.58, 0.25));
}

// An implicit curve, negative inside. v points up and is shifted, so at x = 0 the shape runs from
// about y = -0.47 at the notch to 0.90 at the tip.
double Heart(double x, double y)
{
    const double u = x * 1.2, v = 0.25 - y * 1.15, w = u * u + v * v - 0.62;
    return Inside(w * w * w - u * u * v * v * v * 1.6 < 0);
}

// `along` runs from 0 at the top to 1 at the bottom, and `half` is the half width there. Above y =
// -1, which a turned leaf meets in its corners, pow yields NaN, the comparison with `half` is
// false and nothing is covered. The 4 keeps the argument of fmod positive, so the ribs repeat
// evenly.
double Leaf(double x, double y)
{
    const double along = (y + 1) / 2, half = 0.62 * std::sin(Pi * std::pow(along, 0.8)) * (1 - along * 0.25);
    const double vein = std::abs(x) < 0.02 + 0.03 * along ? 0.35 : 1;
    const double ribs = std::abs(std::fmod(y + 4 - std::abs(x) * 0.9, 0.28)) < 0.035 ? 0.6 : 1;
    return std::abs(x) < half ? std::min(vein, ribs) : Inside(std::abs(x) < 0.035 && y > 0.6);
}

double Maple(double x, double y)
{
    const double angle = std::atan2(x, -y), radius = std::hypot(x, y);
    const double edge = 0.45 + 0.3 * std::abs(std::cos(angle * 2.5)) +
                        0.18 * std::cos(angle * 2.5 * 3) * std::cos(angle * 2.5);
    const bool stem = std::abs(x) < 0.04 && y > 0;
    return Inside((radius < edge * (1 - 0.25 * Ramp(2, Pi, std::abs(angle)))) || stem);
}

// The shift grows with the square of the height, so a blade bends more towards its top: a lean of
// 0.7 moves it 0.175 halfway up, where its half width is 0.065.
double Blade(double x, double y, double lean)
{
    const double up = (1 - y) / 2; // 0 at the ground
    return Inside(std::abs(x - lean * up * up) < 0.13 * (1 - up));
}

// Turns the place the opposite way instead of the shape. Positive degrees turn the shape
// clockwise, as y points down.
TShape Turned(TShape shape, double degrees)
{
    const double c = std::cos(degrees * Pi / 180), s = std::sin(degrees * Pi / 180);
    return [=](double x, double y) { return shape(x * c + y * s, y * c - x * s); };
}

TShape Flat(double height)
{
    return [=](double x, double y) { return HardRound(x, y / height); };
}

// Points of many sizes, denser towards the centre.
TShape Spray(uint32_t seed, int count, double most)
{
    struct TDrop
    {
        double x, y, radius;
    };
    SeedRandom(seed);
    std::vector<TDrop> drops;
    for (int i = 0; i < count; ++i) {
        // The factor 1 - most keeps the largest drop within the unit circle. An exponent of 0.5
        // would spread the drops evenly over the area; 0.8 draws them inwards.
        const double angle = Random(3600) * Pi / 1800,
                     place = std::pow(Random(1000) / 1000.0, 0.8) * (1 - most);
        drops.push_back({place * std::cos(angle), place * std::sin(angle),
                         most * (0.25 + 0.75 * std::pow(Random(1000) / 1000.0, 3))});
    }
    return [=](double x, double y) {
        return Inside(std::any_of(drops.begin(), drops.end(), [&](const TDrop& drop) {
            return std::hypot(x - drop.x, y - drop.y) < drop.radius;
        }));
    };
}

// Grain for the rough edges and worn places of a shape; from 0 to 1, smooth between its points.
TShape Grain(uint32_t seed, double across, double down)
{
    constexpr int Side = 64;
    SeedRandom(seed);
    std::vector<double> values(Side * Side);
    for (double& value : values)
        value = Random(1000) / 999.0;
    return [=](double x, double y) {
        // The shift by 2 keeps u and v positive over the tip, so that the cast rounds down and the
        // indices are valid; the table wraps every 64 cells. An `across` of 9 puts 18 cells over
        // the tip's width.
        const double u = (x + 2) * across, v = (y + 2) * down;
        const int i = int(u), j = int(v);
        const auto at = [&](int a, int b) { return values[(b % Side) * Side + a % Side]; };
        const double s = Ramp(0, 1, u - i), t = Ramp(0, 1, v - j);
        return (at(i, j) * (1 - s) + at(i + 1, j) * s) * (1 - t) +
               (at(i, j + 1) * (1 - s) + at(i + 1, j + 1) * s) * t;
    };
}

TShape Worn(TShape shape, TShape grain, double worn)
{
    return [=](double x, double y) {
        // Reading the grain with x and y swapped keeps the wobble of the edge, up to 6 percent,
        // apart from the worn places. With `worn` at 0.45, grain up to 0.3 leaves a gap and grain
        // from 0.6 on is solid.
        const double rim = 0.12 * (grain(y, x) - 0.5);
        return shape(x * (1 + rim), y * (1 + rim)) * Ramp(worn - 0.15, worn + 0.15, grain(x, y));
    };
}

// Averages 25 samples per pixel, at the centres of a 5 by 5 grid, with the cell mapped to -1 to 1.
// A one-pixel HardRound misses only the four corner samples, so it gets 21 / 25 * 255 = 214. The
// cell must lie within the bitmap.
void Draw(TBitmap& tip, const TRect& cell, const TShape& shape)
{
    constexpr int Samples = 5;
    for (int y = 0; y < cell.Height(); ++y)
        for (int x = 0; x < cell.Width(); ++x) {
            double sum = 0;
            for (int j = 0; j < Samples; ++j)
                for (int i = 0; i < Samples; ++i)
                    sum += shape((x + (i + 0.5) / Samples) * 2 / cell.Width() - 1,
                                 (y + (j + 0.5) / Samples) * 2 / cell.Height() - 1);
            tip.Row(cell.top + y)[cell.left + x] = uint8_t(Round(sum / (Samples * Samples) * 255));
        }
}

struct TSetting
{
    const char* key;
    int value;
};

class TFolder
{
public:
    explicit TFolder(const QString& folder) : folder(folder), ini(Fresh(folder)) {}
    // Destructors are noexcept by default, so without noexcept(false) this throw would end the
    // program.
    ~TFolder() noexcept(false)
    {
        if (!ini.Save())
            throw std::runtime_error("cannot write a list");
    }

    void Add(const QString& name, const TBitmap& tip, int spacing,
             std::initializer_list<TSetting> settings = {})
    {
        if (!ReplaceFile(folder + name, WriteBmp(tip)))
            throw std::runtime_error("cannot write " + name.toStdString());
        ini.SetValue(name, "Space", QString::number(spacing));
        for (const TSetting& setting : settings)
            ini.SetValue(name, setting.key, QString::number(setting.value));
    }

    // Adds a grey tip.
    void Add(const QString& name, int size, const TShape& shape, int spacing,
             std::initializer_list<TSetting> settings = {})
    {
        AddSheet(name, size, {shape}, spacing, settings);
    }

    // Adds a sheet of several tips side by side.
    void AddSheet(const QString& name, int size, const std::vector<TShape>& shapes, int spacing,
                  std::initializer_list<TSetting> settings = {})
    {
        TBitmap sheet(size * int(shapes.size()), size, 8);
        for (int i = 0; i < int(shapes.size()); ++i)
            Draw(sheet, {i * size, 0, (i + 1) * size, size}, shapes[i]);
        Add(name + ".pen", sheet, spacing, settings);
        // The cell size is listed only for several tips: four of 64 make a bitmap of 256 x 64,
        // whose own size no longer tells it.
        if (shapes.size() > 1) {
            ini.SetValue(name + ".pen", "PenWidth", QString::number(size));
            ini.SetValue(name + ".pen", "PenHeight", QString::number(size));
        }
    }

private:
    // Static, because it runs before the object is complete. Removing the old list keeps entries
    // of earlier runs out of the new one; old tip files stay.
    static TIni Fresh(const QString& folder)
    {
        if (!QDir().mkpath(folder))
            throw std::runtime_error("cannot make " + folder.toStdString());
        QFile::remove(folder + "PenBrush.ini");
        return TIni(folder + "PenBrush.ini");
    }

    QString folder;
    TIni ini;
};

// A tip in colours of its own, with alpha.
TBitmap ColorTip(int size, const std::function<TColor(double x, double y)>& color, const TShape& shape)
{
    // Coverage goes into the alpha, while the colour is taken once per pixel, at its centre, and
    // is not darkened at the edges.
    TBitmap coverage(size, size, 8), tip = TBitmap::Raw(size, size, 32);
    Draw(coverage, coverage.Box(), shape);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const TPixel paint = PixelOf(color((x + 0.5) * 2 / size - 1, (y + 0.5) * 2 / size - 1));
            tip.Pixels32(y)[x] = {paint.b, paint.g, paint.r, coverage.Row(y)[x]};
        }
    return tip;
}

TColor Between(TColor from, TColor to, double share)
{
    // Shares past 1 stay at `to`, as in the corners of a tip, up to 1.41 from the centre.
    const auto mix = [&](int a, int b) { return Round(a + (b - a) * std::clamp(share, 0.0, 1.0)); };
    return ColorOf(mix(RedOf(from), RedOf(to)), mix(GreenOf(from), GreenOf(to)),
                   mix(BlueOf(from), BlueOf(to)));
}

void MakeCommon(const QString& folder)
{
    TFolder common(folder);
    // The spacing falls with the size: 100 below 4, 20 below 20, then 8, so 13 gets 20 and 20 gets
    // 8.
    for (const int size : {1, 4, 8, 13, 20, 40, 70, 100, 200})
        common.Add(QString::number(size) + "像素", size, HardRound, size < 4 ? 100 : size < 20 ? 20 : 8);
    for (const int size : {8, 20, 45, 100, 200})
        common.Add("柔边" + QString::number(size) + "像素", size, SoftRound, 12);
}

void MakePens(const QString& folder)
{
    TFolder pens(folder);
    const TShape square = [](double, double) { return 1.0; };
    for (const int size : {5, 12, 30, 60})
        pens.Add("方形" + QString::number(size) + "像素", size, square, size < 10 ? 20 : 8);
    pens.Add("左斜笔", 30, Turned(Flat(0.18), 45), 5);
    pens.Add("右斜笔", 30, Turned(Flat(0.18), -45), 5);
    pens.Add("扁平笔", 40, Flat(0.22), 5);
    // The grain has 18 cells across but 4 down, which makes upright streaks; they do not lean with
    // the ellipse, since Turned is inside Worn.
    pens.Add("毛笔", 46, Worn(Turned(Flat(0.55), -35), Grain(11, 9, 2), 0.12), 4);
}

void MakeTextures(const QString& folder)
{
    TFolder textures(folder);
    textures.Add("粉笔20像素", 20, Worn(HardRound, Grain(21, 6, 6), 0.45), 15, {{"RevoleSpace", 37}});
    textures.Add("粉笔60像素", 60, Worn(HardRound, Grain(22, 13, 13), 0.45), 12, {{"RevoleSpace", 37}});
    textures.Add("炭笔", 36, Worn(Turned(Flat(0.6), 30), Grain(23, 12, 5), 0.5), 10);
    textures.Add("干画笔", 64, Worn(Flat(0.5), Grain(24, 15, 1), 0.5), 4);
    textures.Add("海绵", 90, Worn(HardRound, Grain(25, 9, 9), 0.55), 45,
                 {{"RevoleSpace", 1}, {"RevoleOrder", 1}});
    textures.Add("喷枪", 100, Spray(26, 420, 0.03), 30, {{"RevoleSpace", 1}, {"RevoleOrder", 1}});
    textures.Add("喷溅", 110, Spray(27, 70, 0.16), 70, {{"RevoleSpace", 1}, {"RevoleOrder", 1}});
}

void MakePictures(const QString& folder)
{
    TFolder pictures(folder);
    // Two of the sheets below share this list. An initializer_list does not own its elements, but
    // these live as long as the variable.
    const std::initializer_list<TSetting> scattered = {
        {"RandomX", 18},    {"RandomY", 18}, {"RandomPen", 1}, {"RevoleSpace", 1}, {"RevoleOrder", 1},
        {"RandomColor", 1}, {"RedRnd", 70},  {"GreenRnd", 70}, {"BlueRnd", 40}};
    pictures.Add("五角星", 50, Star, 110);
    pictures.Add("四角星光", 60, Spark, 100);
    pictures.Add("爱心", 50, Heart, 110);
    pictures.Add("雪花", 60, Snowflake, 110);
    pictures.Add("气泡", 60,
                 [](double x, double y) {
                     const double radius = std::hypot(x, y), shine = std::hypot(x + 0.4, y + 0.42);
                     return radius > 0.97 ? 0
                                          : std::max(0.12 + 0.75 * Ramp(0.72, 0.96, radius),
                                                     0.9 * (1 - Ramp(0.08, 0.2, shine)));
                 },
                 90, {{"RandomX", 25}, {"RandomY", 25}});
    pictures.AddSheet("落叶", 64, {Leaf, Turned(Maple, 15), Turned(Leaf, 40), Maple}, 70, scattered);
    pictures.AddSheet("星星", 40, {Star, Spark, Turned(Star, 20), Turned(Spark, 45)}, 90, scattered);
    const auto grass = [](std::initializer_list<std::pair<double, double>> blades) {
        // Copied into a vector, so that the returned function owns its blades.
        return [blades = std::vector(blades)](double x, double y) {
            double most = 0;
            for (const auto& [place, lean] : blades)
                most = std::max(most, Blade(x - place, y, lean));
            return most;
        };
    };
    pictures.AddSheet("小草", 56,
                      {grass({{-0.1, -0.6}, {0, 0.2}, {0.15, 0.7}}), grass({{-0.2, 0.5}, {0.1, -0.4}}),
                       grass({{-0.15, -0.3}, {0.05, 0.5}, {0.2, 0.1}, {0, -0.8}})},
                      35,
                      {{"RandomX", 6},
                       {"RandomY", 6},
                       {"RandomPen", 1},
                       {"RandomColor", 1},
                       {"RedRnd", 40},
                       {"GreenRnd", 60},
                       {"BlueRnd", 20}});
    pictures.Add("花朵.bmp",
                 ColorTip(
                     64,
                     [](double x, double y) {
                         const double radius = std::hypot(x, y);
                         // The middle ends at 0.24, below the petals' inner radius of 0.3, so the
                         // shape never cuts into it.
                         return radius < 0.24 ? Between(0x20C8FF, 0x0070E0, radius / 0.24)
                                              : Between(0x9050F0, 0xF0D8FF, radius);
                     },
                     Petals(5, 0.3, 0.7)),
                 100, {{"RevoleSpace", 23}});
    pictures.Add("彩珠.bmp",
                 ColorTip(
                     48,
                     [](double x, double y) {
                         return Between(0xFFFFFF, 0xC06010, std::hypot(x + 0.35, y + 0.35) / 1.3);
                     },
                     HardRound),
                 100);
}
}

void MakeBrushes(const QString& folder)
{
    MakeCommon(folder);
    MakePens(folder + "方笔与斜笔/");
    MakeTextures(folder + "粉笔与喷溅/");
    MakePictures(folder + "图案/");
}
