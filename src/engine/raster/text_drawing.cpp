/*
 * Draws turned text and text along a circle, and picks an installed font. DrawTextOnArc measures
 * the text with the canvas font, converts lengths to angles, and hands each letter to ArcPoint for
 * its place and to TextOutAngle for drawing. Lengths are in pixels and angles run clockwise until
 * the font needs them counter-clockwise.
 */
#include "raster/text_drawing.h"

#include "platform/fonts.h"
#include "platform/numbers.h"

#include <new>
#include <numbers>

TPoint ArcPoint(int CX, int CY, double Angle, int RX, int RY)
{
    constexpr double degree = 0.017453292519943295;
    // Angle 0 gives (CX, CY - RY), 90 gives (CX + RX, CY).
    return {Round(CX - std::sin(-Angle * degree) * RX), Round(CY - std::sin((Angle + 90) * degree) * RY)};
}

void TextOutAngle(double Angle, TCanvas& Canvas, int X, int Y, const QString& Text)
{
    const int level = Canvas.Font.Angle;
    // The font counts in tenths of a degree.
    Canvas.Font.Angle = Round(Angle * 10);
    Canvas.Brush.Style = bsClear;
    Canvas.TextOut(X, Y, Text);
    Canvas.Font.Angle = level;
}

int TextCharCount(const QString& Text)
{
    // Counts code points, so a surrogate pair is one character.
    return int(Text.toUcs4().size());
}

bool DrawTextOnArc(TCanvas& Canvas, const QString& Text, int CX, int CY, int Radius, int Spacing,
                   double StartAngle, bool Reverse)
try {
    constexpr double pi = std::numbers::pi;
    const auto width = [&](const QString& text) { return Canvas.TextExtent(text).width; };
    double arc = Radius * (2 * pi) / 360; // pixels for one degree
    const auto degrees = [&](double length) { return arc == 0 ? 0 : length / arc; };

    auto letters = Text.toUcs4();
    if (Reverse) {
        std::reverse(letters.begin(), letters.end());
        Radius = Round(Radius - width("A") * 2.1);
    }
    const auto joined = [&](qsizetype count) {
        return QString::fromUcs4(reinterpret_cast<const char32_t*>(letters.constData()), count);
    };
    const int count = int(letters.size()), whole = width(joined(count));
    const int start = StartAngle < 0 ? Round(StartAngle) : 0;
    // Only negative angles that round to -1, -2 or -3 choose a mode. A text spanning 60 degrees
    // starts at 330 in mode -1.
    if (start == -1) {
        StartAngle = 360 - degrees(whole + count * Spacing - Spacing) / 2;
    } else if (start == -2) {
        // The circumference becomes the text plus one Spacing per letter: 640 pixels give radius
        // 102. arc must follow the new radius.
        Radius = Round((whole / 2.0 + count * Spacing / 2.0) / pi);
        arc = Radius * (2 * pi) / 360;
    } else if (start == -3) {
        StartAngle = 180 - degrees(whole + count * Spacing - Spacing) / 2;
    }

    const int flip = Reverse ? 180 : 0;
    for (int i = 0; i < count; ++i) {
        const char32_t code = letters[i];
        const QString letter = QString::fromUcs4(&code, 1);
        // Measuring the whole preceding text includes any kerning.
        const double before = width(joined(i)) + i * Spacing - Spacing;
        const TPoint corner = ArcPoint(CX, CY, degrees(before) + StartAngle, Radius, Radius);
        const double middle = degrees(before + width(letter) * 0.5 + Spacing / 2.0) + StartAngle;
        TextOutAngle(360 - (middle - flip), Canvas, corner.x, corner.y, letter);
    }
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

QString GetValidFontName(const QString& Name)
{
    for (const QString& name : {Name, QStringLiteral("宋体"), QStringLiteral("MS Sans Serif")})
        if (FontInstalled(name))
            return name;
    return FontNames().value(0);
}
