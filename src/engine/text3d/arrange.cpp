#include "text3d/arrange.h"

#include <QTransform>

#include <numbers>

namespace
{
constexpr double pi = std::numbers::pi;

// ---- Every style sets lines along tracks

// Where a baseline lies on the sheet, and how it is turned, at a distance from its start.
using TTrack = std::function<QTransform(double along)>;

TTrack Straight(const QTransform& start)
{
    return [=](double along) { return QTransform::fromTranslate(along, 0) * start; };
}

void Add(TArranged& text, TColor color, const QPainterPath& shape)
{
    auto ink = std::ranges::find(text.inks, color, &TInk::color);
    if (ink == text.inks.end())
        ink = text.inks.insert(ink, {color, {}});
    ink->shapes.push_back(shape);
}

// An underline or a strike-out that bends with its track.
QPainterPath Band(const TTrack& track, TBar bar, double from, double to, int pieces)
{
    QPolygonF outline;
    for (int i = 0; i <= pieces; ++i) {
        const QTransform place = track(std::lerp(from, to, double(i) / pieces));
        outline.append(place.map(QPointF(0, bar.top)));
        outline.prepend(place.map(QPointF(0, bar.bottom)));
    }
    QPainterPath band;
    band.setFillRule(Qt::WindingFill);
    band.addPolygon(outline);
    band.closeSubpath();
    return band;
}

void Set(TArranged& text, const std::vector<TLetter>& letters, double gap, const TTrack& track)
{
    constexpr int PiecesPerLetter = 8;
    double along = 0, start = 0; // where the letter begins, and where the first one that shares its bars does
    int shared = 0;
    for (auto letter = letters.begin(); letter != letters.end(); ++letter) {
        const QTransform place = track(along + letter->width / 2).translate(-letter->width / 2, 0);
        text.room |=
            place.mapRect(QRectF(0, -letter->ascent, letter->width, letter->ascent + letter->descent));
        if (!letter->Blank())
            Add(text, letter->color, place.map(letter->outline));
        const auto next = letter + 1;
        along += letter->width + (next == letters.end() ? 0 : gap);
        ++shared;
        if (next == letters.end() || next->bars != letter->bars || next->color != letter->color) {
            for (const TBar& bar : letter->bars)
                Add(text, letter->color, Band(track, bar, start, along, shared * PiecesPerLetter));
            start = along;
            shared = 0;
        }
    }
}

// ---- Lines and columns

// Each line stands left (align 0), in the middle (1) or right (2); all of them are turned together.
TArranged Lines(const std::vector<TLine>& lines, TTextSpacing space, int align, int degrees)
{
    double longest = 0;
    for (const TLine& line : lines)
        longest = std::max(longest, line.Length(space.letter));
    TArranged text;
    double y = 0;
    for (const TLine& line : lines) {
        const double spare = longest - line.Length(space.letter);
        const double x = align == 1 ? spare / 2 : align == 2 ? spare : 0;
        y += line.ascent;
        Set(text, line.letters, space.letter, Straight(QTransform().rotate(degrees % 360).translate(x, y)));
        y += line.descent + space.line;
    }
    return text;
}

// Turns a letter about its middle and gives it the width at which it clears the next one, which is turned
// alike. Standing letters would touch with their sides, lying ones with top and bottom.
void Turn(TLetter& letter, int degrees)
{
    constexpr double clearance = 0.1; // of an em
    const QTransform turn = QTransform().rotate(degrees % 360);
    const double cosine = std::abs(turn.m11()), sine = std::abs(turn.m12());
    QPointF middle(letter.width / 2, letter.Middle());
    double height = letter.Blank() && !letter.square ? letter.em / 2 : letter.em;
    if (sine > cosine && !letter.square && !letter.Blank()) {
        const QRectF ink = letter.outline.boundingRect();
        middle.setY(ink.center().y());
        height = std::max(height, ink.height() + clearance * letter.em);
    }
    const double reach = (height * cosine + letter.width * sine) / 2;
    letter.ascent = std::max(letter.ascent, reach - letter.Middle());
    letter.descent = std::max(letter.descent, reach + letter.Middle());
    letter.width = sine > cosine ? height / sine : letter.width / cosine;
    letter.outline =
        turn.map(letter.outline.translated(-middle)).translated(letter.width / 2, letter.Middle());
}

// A column is a line that runs downwards: its letters are turned back, and centred on it whatever their size.
void StandUpright(TLetter& letter)
{
    Turn(letter, -90);
    letter.outline.translate(0, -letter.Middle());
    for (TBar& bar : letter.bars)
        bar = {bar.top - letter.Middle(), bar.bottom - letter.Middle()};
    letter.ascent = letter.descent = (letter.ascent + letter.descent) / 2;
}

QString WithColumnSigns(QString text)
{
    static const QString level = QStringLiteral("，、。：；！？（）｛｝〔〕【】《》〈〉「」『』…—“”‘’"),
                         upright =
                             QStringLiteral("︐︑︒︓︔︕︖︵︶︷︸︹︺︻︼︽︾︿﹀﹁﹂﹃﹄︙︱﹃﹄﹁﹂");
    for (QChar& sign : text)
        if (const qsizetype found = level.indexOf(sign); found >= 0)
            sign = upright[found];
    return text;
}

TArranged Block(const TkvFont& font, TTextSpacing space)
{
    return Lines(Wrapped(UnbrokenLines(font), space.letter, font.nMaxWidth), space, font.LineAlign,
                 font.nStyle == tsColumns ? 90 : 0);
}

// ---- Styles of a single line

TLine OneLine(const TkvFont& font, QString text)
{
    constexpr QChar nothing(0x200B); // each character keeps its number, and with it its font and place
    return Paragraphs(font, text.replace('\r', nothing).replace('\n', ' '), font.nStyle != tsFree)[0];
}

// Letters around a circle, starting at an angle from the top: their feet on it, or their heads when they are
// read from inside.
TArranged Ring(const TLine& line, double gap, double radius, double start, bool inside)
{
    radius = std::max(radius, 1.0); // narrow gaps could even make it negative
    const double degree = radius * pi / 180, whole = line.Length(gap);
    double rise = 0; // of the largest letter
    for (const TLetter& letter : line.letters)
        rise = std::max(rise, -2 * letter.Middle());
    TArranged text;
    Set(text, line.letters, gap, [=](double along) {
        return inside
                   ? QTransform().rotate(start + (whole - along) / degree + 180).translate(0, radius + rise)
                   : QTransform().rotate(start + along / degree).translate(0, -radius);
    });
    return text;
}

// A full circle, as large as the text needs. A gap separates the last word from the first one.
TArranged Circle(const TLine& line, double gap, double start, bool inside)
{
    const auto inword = [](const TLetter& letter) { return !letter.square && !letter.Blank(); };
    const auto& letters = line.letters;
    const bool words = !letters.empty() && inword(letters.front()) && inword(letters.back());
    const double seam = gap + (words ? letters.back().em / 3 : 0);
    return Ring(line, gap, (line.Length(gap) + seam) / (2 * pi), start, inside);
}

TArranged WrapAround(const TLine& line, double gap, const TWrapAround& around)
{
    const auto [start, radius, inside] = around;
    if (radius == 0 || start == TWrapAround::FullCircle)
        return Circle(line, gap, 0, inside);
    const double half = line.Length(gap) / radius * 90 / pi;
    const double from = start == TWrapAround::OnTop      ? -half
                        : start == TWrapAround::AtBottom ? 180 - half
                                                         : start;
    return Ring(line, gap, radius, from, inside);
}

TArranged Free(const TLine& line, const TkvFont& font)
{
    TArranged text;
    for (int i = 0; i < std::min(int(line.letters.size()), MaxFreeLetters); ++i) {
        const TLetter& letter = line.letters[i];
        const auto [place, angle] = FreeLetter(font, i);
        Set(text, {letter}, 0,
            Straight(QTransform::fromTranslate(place.x, place.y).rotate(angle).translate(0, letter.ascent)));
    }
    return text;
}
}

std::vector<TLine> UnbrokenLines(const TkvFont& font)
{
    const bool columns = font.nStyle == tsColumns, turned = font.nStyle == tsTurnedLetters;
    const QString text = TextOf(font.nText);
    auto lines = Paragraphs(font, columns ? WithColumnSigns(text) : text, !columns && !turned);
    for (TLine& line : lines) {
        for (TLetter& letter : line.letters) {
            if (columns)
                StandUpright(letter);
            else if (turned)
                Turn(letter, StyleAngle(font));
        }
    }
    return lines;
}

TArranged Arranged(const TkvFont& font, const TqzGraphic& graphic)
{
    const TTextSpacing space = SpacingOf(font, graphic);
    const QString text = TextOf(font.nText);
    switch (font.nStyle) {
    case tsTurnedLine: // rich text has all its lines, and is turned with its layer
        return font.nUseRTF ? Block(font, space) : Lines({OneLine(font, text)}, space, 0, StyleAngle(font));
    case tsCircle:
        return Circle(OneLine(font, text), space.letter, StyleAngle(font), false);
    case tsWrapAround:
        return WrapAround(OneLine(font, text), space.letter, WrapAroundOf(font));
    case tsFree:
        return Free(OneLine(font, text.left(FreeLettersAt)), font);
    case ts3D:
        return Lines({OneLine(font, text)}, space, 0, 0);
    default:
        return Block(font, space);
    }
}
