/*
 * Turns the text of a layer into placed outlines, grouped by colour. Arranged gets the text as
 * lines of letters, changes letter shapes and widths where the style asks for it, wraps the lines
 * and hands them to the placing function of the style. That one builds a transform for a letter at
 * a time and passes it to Put and PutBars, which add to the inks; Put also widens room. y grows
 * downwards, and a letter's origin lies on its baseline.
 */
#include "text3d/arrange.h"

#include "text3d/text_layers.h"

#include <numbers>

namespace
{
constexpr double pi = std::numbers::pi;

struct TSpaces
{
    double letter = 0, line = 0;
};

TSpaces SpacesOf(const TqzLayer& layer)
{
    const TkvFont& font = layer.nFont;
    if (font.nUseRTF)
        return {double(font.TxtSpace), double(font.LineSpace)};
    switch (font.nStyle) {
    case tsLines:
    case tsColumns:
        return {double(int16_t(font.RCValue)), double(int16_t(font.RCValue >> 16))};
    case tsCircle:
    case tsWrapAround:
        return {double(layer.nGraphic.pts[0].x), 0};
    default:
        return {};
    }
}

// Where a line starts so that it stands left, in the middle or right.
double Indent(int align, double room, double length)
{
    return align == 1 ? (room - length) / 2 : align == 2 ? room - length : 0;
}

double Longest(const std::vector<TLine>& lines, double gap)
{
    double length = 0;
    for (const TLine& line : lines)
        length = std::max(length, line.Length(gap));
    return length;
}

TArranged Lines(const std::vector<TLine>& lines, TSpaces space, int align)
{
    TArranged result;
    const double room = Longest(lines, space.letter);
    double y = 0;
    for (const TLine& line : lines) {
        double x = Indent(align, room, line.Length(space.letter));
        y += line.ascent;
        for (const TLetter& letter : line.letters) {
            result.Put(letter, QTransform::fromTranslate(x, y));
            const bool last = &letter == &line.letters.back();
            // A bar also covers the gap to the next letter, so that neighbouring bars join, but it
            // ends with the last letter.
            result.PutBars(letter, QTransform::fromTranslate(x, y), letter.width + (last ? 0 : space.letter));
            x += letter.width + space.letter;
        }
        y += line.descent + space.line;
    }
    return result;
}

// Letters for a column: centred on it, their width is what they take of its length.
void StandUpright(std::vector<TLine>& lines)
{
    for (TLine& line : lines) {
        for (TLetter& letter : line.letters) {
            // The shift needs the old width, so it comes before the width is replaced. Blanks keep
            // theirs as their length in the column.
            letter.outline.translate(-letter.width / 2, 0);
            if (!letter.Blank())
                letter.width = letter.em;
        }
    }
}

// Columns from right to left.
TArranged Columns(std::vector<TLine> lines, TSpaces space, int align)
{
    TArranged result;
    const double room = Longest(lines, space.letter);
    double x = 0;
    for (const TLine& line : lines) {
        const double middle = x - (line.ascent + line.descent) / 2;
        double y = Indent(align, room, line.Length(space.letter));
        for (const TLetter& letter : line.letters) {
            const double next = y + letter.width + space.letter;
            // The letter's middle, not its baseline, goes to the middle of its stretch of the
            // column. The bars run down the column, hence their turn by 90 degrees.
            result.Put(letter, QTransform::fromTranslate(middle, y + letter.width / 2 - letter.Middle()));
            result.PutBars(letter,
                           QTransform::fromTranslate(middle, y).rotate(90).translate(0, -letter.Middle()),
                           &letter == &line.letters.back() ? letter.width : next - y);
            y = next;
        }
        x -= line.ascent + line.descent + space.line;
    }
    return result;
}

// Each letter turned about its own middle, with the room that it takes then.
void TurnLetters(std::vector<TLine>& lines, double degrees)
{
    for (TLine& line : lines) {
        for (TLetter& letter : line.letters) {
            if (letter.Blank())
                continue;
            const QRectF upright = letter.outline.boundingRect();
            const QPointF middle(letter.width / 2, letter.Middle());
            letter.outline = QTransform::fromTranslate(middle.x(), middle.y())
                                 .rotate(degrees)
                                 .translate(-middle.x(), -middle.y())
                                 .map(letter.outline);
            const QRectF turned = letter.outline.boundingRect();
            // The left edge stays where it was and the width grows by the difference: an outline
            // 10 wide and 20 high, turned by 90 degrees, adds 10.
            letter.outline.translate(upright.left() - turned.left(), 0);
            letter.width += turned.width() - upright.width();
        }
    }
}

// Letters around a circle, starting at an angle from the top: their feet on it, or their heads when they are
// read from inside. Angles turn clockwise.
TArranged Ring(const TLine& line, double gap, double radius, double start, bool inside)
{
    TArranged result;
    double along = 0;
    // The arc length of one degree turns distances along the line into angles. The radius counts
    // as at least 1, so this is never a zero divisor.
    const double degree = std::max(radius, 1.0) * pi / 180, whole = line.Length(gap);
    double rise = 0; // of the largest letter
    for (const TLetter& letter : line.letters)
        rise = std::max(rise, -2 * letter.Middle());
    for (const TLetter& letter : line.letters) {
        const double middle = along + letter.width / 2;
        // Letters read from inside are turned by 180 degrees and have to run anticlockwise, so
        // their angle is counted from the end of the line.
        const double angle = start + (inside ? whole - middle : middle) / degree;
        const QTransform place = QTransform()
                                     .rotate(inside ? angle + 180 : angle)
                                     .translate(-letter.width / 2, inside ? radius + rise : -radius);
        result.Put(letter, place);
        result.PutBars(letter, place, letter.width);
        along += letter.width + gap;
    }
    return result;
}

TArranged Circle(const TLine& line, double gap, double start)
{
    // The circumference is the line plus one more gap, between the last letter and the first: 304
    // + 10 gives a radius of about 50.
    return Ring(line, gap, (line.Length(gap) + gap) / (2 * pi), start, false);
}

// The upper half of the value is the radius, the lower one the start: -1 centres the text on the top, -3 on
// the bottom, -2 fits the radius to a full circle.
TArranged WrapAround(const TLine& line, double gap, int value, bool inside)
{
    const double radius = uint32_t(value) >> 16, start = int16_t(value);
    if (radius == 0 || start == -2)
        return Circle(line, gap, 0);
    // Half the angle that the line covers, in degrees: length 157 on radius 100 gives about 45, so
    // -1 starts at -45 and -3 at 135. Radius 0 has returned above, before this division.
    const double half = line.Length(gap) / radius * 90 / pi;
    return Ring(line, gap, radius, start == -1 ? -half : start == -3 ? 180 - half : start, inside);
}

TArranged Free(const TLine& line, const TkvFont& font)
{
    TArranged result;
    const size_t count = std::min<size_t>(line.letters.size(), MaxFreeLetters);
    for (size_t i = 0; i < count; ++i) {
        const TLetter& letter = line.letters[i];
        const TFreeLetter at = FreeLetter(font, int(i));
        // The letter's upper left corner lands on the place and is the point it turns about.
        const QTransform place =
            QTransform::fromTranslate(at.place.x, at.place.y).rotate(at.angle).translate(0, letter.ascent);
        result.Put(letter, place);
        result.PutBars(letter, place, letter.width);
    }
    return result;
}

TInk& InkOf(std::vector<TInk>& inks, TColor color)
{
    const auto found = std::find_if(inks.begin(), inks.end(), [&](auto& ink) { return ink.color == color; });
    if (found != inks.end())
        return *found;
    // shapes[0] is kept for the bars, and letter outlines follow it. The returned reference holds
    // only until another ink is added to the vector.
    TInk& ink = inks.emplace_back();
    ink.color = color;
    ink.shapes[0].setFillRule(Qt::WindingFill);
    return ink;
}
}

void TArranged::Put(const TLetter& letter, const QTransform& place)
{
    // Blanks have no outline but still take room.
    room |= place.mapRect(QRectF(0, -letter.ascent, letter.width, letter.ascent + letter.descent));
    if (!letter.Blank())
        InkOf(inks, letter.color).shapes.push_back(place.map(letter.outline));
}

void TArranged::PutBars(const TLetter& letter, QTransform place, double length)
{
    if (!letter.bars.isEmpty())
        InkOf(inks, letter.color).shapes[0].addPath(place.scale(length, 1).map(letter.bars));
}

TArranged Arranged(const TqzLayer& layer)
{
    const TkvFont& font = layer.nFont;
    const int style = font.nStyle;
    const TSpaces space = SpacesOf(layer);
    QString text = TextOf(font.nText);
    if (style == tsFree)
        text.truncate(FreeLettersAt);
    const bool manylines = style == tsLines || style == tsTurnedLetters || style == tsColumns ||
                           (style == tsTurnedLine && font.nUseRTF);
    if (!manylines)
        text.replace('\r', QChar(0x200B)).replace('\n', ' '); // as many characters as before

    auto lines = Paragraphs(font, text, style == tsColumns);
    // Turning and standing upright change the letter widths, so both come before the wrapping to
    // nMaxWidth.
    if (style == tsTurnedLetters)
        TurnLetters(lines, font.RCValue);
    if (style == tsColumns)
        StandUpright(lines);
    if (manylines)
        lines = Wrapped(std::move(lines), space.letter, font.nMaxWidth);

    // RCValue is a start angle for tsCircle, two packed halves for tsWrapAround and the turn in
    // degrees for tsTurnedLetters. The one-line styles use lines[0], which needs at least one line
    // even for an empty text.
    switch (style) {
    case tsCircle:
        return Circle(lines[0], space.letter, font.RCValue);
    case tsWrapAround:
        return WrapAround(lines[0], space.letter, font.RCValue, font.nOther != 0);
    case tsFree:
        return Free(lines[0], font);
    case tsColumns:
        return Columns(std::move(lines), space, font.LineAlign);
    default:
        return Lines(lines, space, font.LineAlign);
    }
}
