/*
 * Makes a text larger or smaller by changing its settings, not its pixels. ScaleText notes where
 * the lines end under the old settings, then scales sizes, distances and gaps in place, and last
 * looks for a line width that gives the same ends. This order is needed: the ends are lost once a
 * size changes, and the search must measure with the new sizes and gaps.
 */
#include "text3d/scale_text.h"

#include "platform/numbers.h"
#include "text3d/arrange.h"

#include <cmath>
#include <numbers>

namespace
{
// The sign is kept and the result is never 0: -3 at a factor of 0.1 gives -1, and a size of 0
// gives 1.
int ScaledSize(int size, float factor)
{
    const int scaled = Round(size * double(factor));
    return scaled != 0 ? scaled : size < 0 ? -1 : 1;
}

// The ends of all lines at a line width, one list for each paragraph.
using TEnds = std::vector<std::vector<size_t>>;
TEnds EndsOf(const std::vector<TLine>& paragraphs, double gap, int width)
{
    TEnds ends;
    for (const TLine& paragraph : paragraphs)
        ends.push_back(LineEnds(paragraph.letters, gap, width));
    return ends;
}

// The narrowest width that has room for these lines.
int RoomFor(const std::vector<TLine>& paragraphs, double gap, const TEnds& ends)
{
    // Starting at 1 gives a text without visible letters a usable width too.
    double longest = 1;
    for (size_t i = 0; i < paragraphs.size(); ++i) {
        size_t letter = 0;
        for (const size_t end : ends[i]) {
            for (double length = 0; letter < end; ++letter) {
                const TLetter& next = paragraphs[i].letters[letter];
                // A blank moves the next letter on but needs no room itself, so blanks at a line's
                // end do not count. Widths of 10, a blank 5 and 10 with a gap of 2 need 10 + 2 + 5
                // + 2 + 10 = 29.
                if (!next.Blank())
                    longest = std::max(longest, length + next.width);
                length += next.width + gap;
            }
        }
    }
    // The cap comes before the conversion, which needs a value that fits an int.
    return int(std::ceil(std::min(longest, double(1 << 24))));
}

// The width nearest to `wanted` at which the lines end where they should; `wanted` when there is none.
int WidthFor(const std::vector<TLine>& paragraphs, double gap, const TEnds& ends, int wanted)
{
    const auto fits = [&](int width) { return EndsOf(paragraphs, gap, width) == ends; };
    int narrow = RoomFor(paragraphs, gap, ends);
    // If even the narrowest width with enough room breaks the lines elsewhere, the search has no
    // start.
    if (fits(wanted) || !fits(narrow))
        return wanted;
    // Here `narrow` fits and `wide` does not, and each step keeps it so. With 100 and 108, and
    // ends that hold up to 103, the middles 104, 102 and 103 lead to 103.
    for (int wide = wanted; narrow + 1 < wide;) {
        const int middle = narrow + (wide - narrow) / 2;
        (fits(middle) ? narrow : wide) = middle;
    }
    return narrow;
}
}

void ScaleText(TkvFont& font, TqzGraphic& graphic, const TTextScale& scale)
{
    // Distances along the lines and from line to line grow as the picture does in those directions.
    const int start = font.nStyle == tsColumns                       ? 90
                      : font.nStyle == tsTurnedLine && !font.nUseRTF ? StyleAngle(font)
                                                                     : 0;
    const double turn = (start + LayerAngle(font)) % 360 * std::numbers::pi / 180;
    // These are the lengths that a step of 1 along the line and one across it get in the scaled
    // picture. At 90 degrees, with across 2 and down 3, along is 3 and between is 2.
    const double along = std::hypot(scale.across * std::cos(turn), scale.down * std::sin(turn)),
                 between = std::hypot(scale.across * std::sin(turn), scale.down * std::cos(turn));
    const TTextSpacing spacing = SpacingOf(font, graphic);
    const TEnds ends = EndsOf(UnbrokenLines(font), spacing.letter, font.nMaxWidth);

    font.FontSize = ScaledSize(font.FontSize, scale.letters);
    if (font.nUseRTF)
        for (TkvFontInfo& slot : font.Fnts)
            slot.FontSize = ScaledSize(slot.FontSize, scale.letters);
    if (font.nStyle == tsWrapAround) {
        TWrapAround around = WrapAroundOf(font);
        around.radius = Round(around.radius * double(scale.letters));
        SetWrapAround(font, around);
    }
    if (font.nStyle == tsFree)
        for (int i = 0; i < MaxFreeLetters; ++i) {
            const auto [place, angle] = FreeLetter(font, i);
            SetFreeLetter(font, i, {{Round(place.x * along), Round(place.y * between)}, angle});
        }
    const int gap = Round(spacing.letter * along);
    SetSpacing(font, graphic, {gap, Round(spacing.line * between)});
    // A width of 0 or less stays as it is, and the lower limit of 1 keeps small widths from
    // becoming one.
    if (font.nMaxWidth > 0)
        font.nMaxWidth = WidthFor(UnbrokenLines(font), gap, ends, std::max(1, Round(font.nMaxWidth * along)));
}
