#include "content.h"

#include "platform/colors.h"
#include "platform/settings.h"

#include <QFile>

#include <stdexcept>
#include <vector>

namespace
{
// A colour as 0xRRGGBB and the percentage of the length up to the next stop; 0 shares the rest evenly.
struct TStop
{
    int color;
    int percent = 0;
};
}

void MakeGradients(const QString& program)
{
    const std::vector<TStop> gradients[] = {
        {{0x0B3C78}, {0x4C9BE8}, {0xE9F4FF}},                                                 // sky
        {{0x000000}, {0xFFFFFF}},                                                             // greys
        {{0xFF0000}, {0xFFFF00}, {0x00FF00}, {0x00FFFF}, {0x0000FF}, {0xFF00FF}, {0xFF0000}}, // spectrum
        {{0x1A1446}, {0x7B2F79}, {0xE4576B}, {0xFDB35C}, {0xFFF0B8}},                         // sunset
        {{0x0A2A43, 45}, {0x2E7D9A, 5}, {0xF5D08A, 20}, {0xC79A52}},                          // beach
        {{0x7A4B10}, {0xF7D774}, {0xFFFBE0}, {0xC8912A}, {0x6B3E0B}},                         // gold
        {{0x5E656C}, {0xF4F7F9}, {0x9AA3AB}, {0xE6EAED}, {0x4D545A}},                         // silver
        {{0x4A1D0A}, {0xC96B36}, {0xFFD9B8}, {0xA34F22}, {0x3A1406}},                         // copper
        {{0x0B2E13}, {0x2F7D32}, {0x9CCC65}, {0xF1F8D6}},                                     // leaves
        {{0x031A2E}, {0x006E90}, {0x41C9C0}, {0xE8FFF6}},                                     // lagoon
        {{0x2B0A3D}, {0x8E44AD}, {0xE7B6F2}},                                                 // lavender
        {{0xFFC1D5}, {0xFFF1F5}, {0xFFA8B8}},                                                 // blossom
        {{0x140000}, {0x9B1B00}, {0xFF7A00}, {0xFFE45C}, {0xFFFFF0}},                         // fire
        {{0xE6F7FF}, {0x9AD4F5}, {0x3F7FBF}, {0x12305E}},                                     // ice
        {{0xFFF3C4}, {0xF8B195}, {0xF67280}, {0x6C5B7B}, {0x355C7D}},                         // dusk
        {{0xF9D423}, {0xFF4E50}},                                                             // orange
        {{0x00C6FF}, {0x0072FF}},                                                             // blue
        {{0xA8E063}, {0x56AB2F}},                                                             // spring
        {{0xEE9CA7}, {0xFFDDE1}},                                                             // rose
        {{0x232526}, {0x6B7280}},                                                             // slate
        {{0x3B2413}, {0x8A6642}, {0xD8BD95}, {0xFFF8EA}},                                     // sepia
        {{0x5B2C83}, {0x2E6FD0}, {0x26B8A6}, {0x8BD450}, {0xFFE14D}, {0xFF9A3C}, {0xF0506E}, {0xB33C9E}},
        {{0x2D3436, 49}, {0xDFE6E9, 2}, {0xFFFFFF, 49}, {0xB2BEC3}}, // horizon
        {{0x1E3C72}, {0xFFFFFF}, {0xC0392B}},                        // flag
    };
    const QString file = program + "Colors.ini";
    QFile::remove(file);
    TIni ini(file);
    ini.SetValue("Application", "Count", QString::number(std::size(gradients)));
    int number = 0;
    for (const std::vector<TStop>& stops : gradients) {
        const QString section = QString::number(++number);
        ini.SetValue(section, "Count", QString::number(stops.size()));
        int rest = 100, open = 0;
        for (std::size_t i = 0; i + 1 < stops.size(); ++i) {
            rest -= stops[i].percent;
            open += stops[i].percent == 0;
        }
        for (std::size_t i = 0; i < stops.size(); ++i) {
            const int color = stops[i].color, last = i + 1 == stops.size();
            const int share = last ? 0 : stops[i].percent ? stops[i].percent * 100 : rest * 100 / open;
            const QString k = QString::number(i + 1);
            ini.SetValue(section, "Color" + k,
                         QString::number(ColorOf(color >> 16 & 255, color >> 8 & 255, color & 255)));
            ini.SetValue(section, "Length" + k, QString::number(share));
        }
    }
    if (!ini.Save())
        throw std::runtime_error("cannot write the gradients");
}
