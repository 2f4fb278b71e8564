/*
 * Fills a colour file from ChartColors and saves six palettes, each as a GIF and as a BMP. A
 * palette has 256 entries, either taken from TBitmap, mixed between stops or computed from hues.
 * Chart turns it into an indexed picture whose pixel values are the entry numbers, and that one
 * picture goes to both encoders. Everything is saved through Write, which throws on failure, so an
 * error ends the run and leaves the files written before it in place.
 */
#include "content.h"

#include "codecs/bmp.h"
#include "codecs/gif.h"
#include "platform/color_chart.h"
#include "platform/files.h"
#include "platform/numbers.h"

#include <QColor>
#include <QtEndian>

#include <stdexcept>

namespace
{
// Even steps between the stops.
TPalette Ramp(std::initializer_list<int> stops)
{
    // Needs two stops or more, as each entry mixes a stop with its successor.
    const std::vector<int> colors(stops);
    TPalette palette;
    for (int i = 0; i < 256; ++i) {
        const double place = i / 255.0 * double(colors.size() - 1);
        // The last entry falls exactly on the last stop, which has no successor. The cap makes it
        // the full end of the step before: with six stops, entry 255 has place 5, first 4 and
        // share 1.
        const int first = std::min(int(place), int(colors.size()) - 2);
        const auto mixed = [&](int shift) {
            const int a = colors[first] >> shift & 255, b = colors[first + 1] >> shift & 255;
            return Round(a + (b - a) * (place - first));
        };
        palette[i] = ColorOf(mixed(16), mixed(8), mixed(0));
    }
    return palette;
}

// All hues in eight depths, and greys.
TPalette Spectrum()
{
    constexpr int Hues = 30, Depths = 8;
    TPalette palette;
    for (int i = 0; i < Hues * Depths; ++i) {
        const int depth = i / Hues;
        // Depths 0 to 3 raise the saturation from 0.25 to 1 at full brightness, 4 to 7 lower the
        // brightness from 0.8 to 0.2. Entry 130 has depth 4 and hue 10 of 30.
        const QColor color = QColor::fromHsvF(i % Hues / float(Hues), depth < 4 ? 0.25f + 0.25f * depth : 1,
                                              depth < 4 ? 1 : 1 - 0.2f * (depth - 3));
        palette[i] = ColorOf(color.red(), color.green(), color.blue());
    }
    // The 16 entries left over run from 0 to 255 in steps of 17.
    for (int i = Hues * Depths; i < 256; ++i) {
        const int grey = (i - Hues * Depths) * 17;
        palette[i] = ColorOf(grey, grey, grey);
    }
    return palette;
}

// A chart of 16 x 16 fields, one for each entry.
TBitmap Chart(const TPalette& palette)
{
    constexpr int Side = 12;
    TBitmap chart = TBitmap::Raw(16 * Side, 16 * Side, 8);
    for (int y = 0; y < chart.Height(); ++y)
        for (int x = 0; x < chart.Width(); ++x)
            chart.Row(y)[x] = uint8_t(y / Side * 16 + x / Side);
    chart.SetPalette(palette);
    return chart;
}

void Write(const QString& path, const QByteArray& content)
{
    // Empty content counts as a failure and is tested first, so it can't replace a good file.
    if (content.isEmpty() || !ReplaceFile(path, content))
        throw std::runtime_error("cannot write " + path.toStdString());
}
}

void MakeCustomColors(const QString& program)
{
    const TCustomColors colors = ChartColors();
    QByteArray bytes(sizeof colors, 0);
    qToLittleEndian<TColor>(colors.data(), colors.size(), bytes.data());
    Write(program + "CustomColors.dat", bytes);
}

void MakePalettes(const QString& folder)
{
    // The folder is joined to the names as it is, so it must end with a separator.
    const std::pair<const char*, TPalette> palettes[] = {
        {"网页安全色", TBitmap::SystemPalette()},
        {"灰度", TBitmap::GreyPalette()},
        {"暖色", Ramp({0x1A0500, 0x7A1200, 0xD9480F, 0xFFA94D, 0xFFE8B0, 0xFFFFFF})},
        {"冷色", Ramp({0x000814, 0x0B2F6B, 0x1C7ED6, 0x66D9E8, 0xD6F6FF, 0xFFFFFF})},
        {"怀旧棕色", Ramp({0x000000, 0x3B2413, 0x8A6642, 0xD8BD95, 0xFFF8EA})},
        {"光谱", Spectrum()},
    };
    for (const auto& [name, palette] : palettes) {
        const TBitmap chart = Chart(palette);
        TGIFImage gif;
        gif.Width = chart.Width();
        gif.Height = chart.Height();
        gif.Frames.push_back({.Image = chart});
        Write(folder + name + ".gif", WriteGif(gif));
        Write(folder + name + ".bmp", WriteBmp(chart));
    }
}
