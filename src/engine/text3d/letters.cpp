/*
 * Turns text into letters with outlines and measurements, and breaks rows of them into lines.
 * Paragraphs builds one TFace per font slot, cuts the text at its line ends and has Paragraph lay
 * out each piece with Qt; every letter starts as a copy of its face's blank and then gets its own
 * outline, width and break flag. Wrapped works on these finished letters alone: LineEnds picks the
 * break positions, and LineOf measures each new line.
 */
#include "text3d/letters.h"

#include "platform/fonts.h"
#include "raster/text_drawing.h"

#include <QFontMetricsF>
#include <QGlyphRun>
#include <QRawFont>
#include <QTextBoundaryFinder>
#include <QTextLayout>

namespace
{
constexpr int MaxFontSize = 10000;
constexpr char16_t FirstSquare = 0x2E80;

// Slot 0 means the layer's own font and slot n means Fnts[n - 1]. A slot beyond the array falls
// back to the layer's font too.
TFont FontAt(const TkvFont& font, int slot)
{
    const auto taken = [](const auto& from) {
        return TFont{.Name = GetValidFontName(TextOf(from.FontName)),
                     .Size = std::clamp(from.FontSize, -MaxFontSize, MaxFontSize),
                     .Style = from.FontStyle,
                     .Color = from.FontColor};
    };
    return slot > 0 && slot <= int(std::size(font.Fnts)) ? taken(font.Fnts[slot - 1]) : taken(font);
}

// A font slot, ready to measure and to draw.
struct TFace
{
    TFace(const TFont& font, bool kerning) : qt(FontOf(font))
    {
        qt.setHintingPreference(QFont::PreferNoHinting);
        qt.setKerning(kerning);
        // Any letter spacing switches ligatures off: "ffi" stays three letters, each placed on its own.
        qt.setLetterSpacing(QFont::PercentageSpacing, 100);
        const QFontMetricsF metrics(qt);
        blank.em = qt.pixelSize();
        blank.ascent = metrics.ascent();
        blank.descent = metrics.descent();
        blank.color = font.Color;
        const double thickness = std::max(1.0, metrics.lineWidth());
        if (font.Style & fsUnderline)
            blank.bars << TBar{metrics.underlinePos(), metrics.underlinePos() + thickness};
        // Qt measures this position upwards from the baseline, while bars count downwards. A
        // position of 5 with thickness 1 gives a bar from -5 to -4.
        if (font.Style & fsStrikeOut)
            blank.bars << TBar{-metrics.strikeOutPos(), thickness - metrics.strikeOutPos()};
    }

    QFont qt;
    TLetter blank; // what all its letters share
};

// Qt leaves the subpixel offset of the last glyph that any window drew in the font's face, and adds it to
// outlines, scaled up. Drawing a tiny glyph clears it. The glyph cache may hold any scale that was used
// before, so each is used once.
void ClearOffset(const QGlyphRun& run)
{
    constexpr unsigned Steps = 4096; // each way
    // Steps through pairs of scales: calls 1 to 4096 raise across with down at 1, and call 4097
    // uses 1 and 2. Pairs repeat only after 4096 * 4096 calls on a thread. The largest scale, 4096
    // / 65536, makes 16 pixels one.
    static thread_local unsigned count = 0;
    const unsigned across = count % Steps + 1, down = count++ / Steps % Steps + 1;
    QRawFont face = run.rawFont();
    face.setPixelSize(16); // scaled, the glyph never exceeds one pixel; Qt fails on large ones
    face.alphaMapForGlyph(run.glyphIndexes().value(0), QRawFont::PixelAntialiasing,
                          QTransform::fromScale(across / 65536.0, down / 65536.0));
}

// Collects the glyphs of characters from `from` up to but not including `to`, moved so that
// `start` becomes the origin. The winding rule keeps overlapping glyphs filled where an even-odd
// rule could leave holes.
QPainterPath Outline(const QTextLine& line, int from, int to, QPointF start)
{
    QPainterPath outline;
    outline.setFillRule(Qt::WindingFill);
    for (const QGlyphRun& run : line.glyphRuns(from, to - from)) {
        const auto glyphs = run.glyphIndexes();
        const auto places = run.positions();
        for (qsizetype i = 0; i < glyphs.size(); ++i)
            outline.addPath(run.rawFont().pathForGlyph(glyphs[i]).translated(places[i] - start));
    }
    return outline;
}

// `slot` holds the index of each character's face.
TLine Paragraph(const QString& text, const std::vector<TFace>& faces, const uint8_t* slot)
{
    // Neighbours with the same slot share one range: slots 0, 0, 1 give a range of two characters
    // and one of a single character.
    QList<QTextLayout::FormatRange> formats;
    for (int i = 0; i < text.size(); ++i) {
        if (!formats.isEmpty() && slot[i] == slot[i - 1]) {
            ++formats.last().length;
            continue;
        }
        QTextCharFormat format;
        format.setFont(faces[slot[i]].qt);
        formats.push_back({i, 1, format});
    }
    QTextOption option;
    option.setWrapMode(QTextOption::NoWrap);
    option.setTextDirection(Qt::LeftToRight);
    option.setUseDesignMetrics(true);
    QTextLayout layout(text, faces[0].qt);
    layout.setTextOption(option);
    layout.setFormats(formats);
    layout.beginLayout();
    QTextLine line = layout.createLine();
    if (line.isValid())
        line.setLineWidth(1 << 24);
    layout.endLayout();
    // Has to run before the first Outline below, or the paths would carry the leftover offset.
    std::ranges::for_each(layout.glyphRuns(), ClearOffset);

    TLine result{{}, faces[0].blank.ascent, faces[0].blank.descent};
    // Letters are graphemes, so a base character and its combining marks stay one letter, in the
    // face of its first character. At the end of the text toNextBoundary returns -1, which stops
    // the loop.
    QTextBoundaryFinder letters(QTextBoundaryFinder::Grapheme, text), breaks(QTextBoundaryFinder::Line, text);
    for (int from = 0, to; (to = int(letters.toNextBoundary())) > from; from = to) {
        const double x = line.cursorToX(from);
        breaks.setPosition(to);
        TLetter letter = faces[slot[from]].blank;
        letter.outline = Outline(line, from, to, {x, line.y() + line.ascent()});
        letter.width = line.cursorToX(to) - x;
        letter.square = text[from].unicode() >= FirstSquare;
        letter.canbreak = breaks.isAtBoundary();
        result.letters.push_back(std::move(letter));
    }
    return result;
}

// A line as tall as its letters. Without letters it has the height of the paragraph.
TLine LineOf(std::vector<TLetter> letters, const TLine& paragraph)
{
    if (letters.empty())
        return paragraph;
    TLine line{std::move(letters)};
    for (const TLetter& letter : line.letters) {
        line.ascent = std::max(line.ascent, letter.ascent);
        line.descent = std::max(line.descent, letter.descent);
    }
    return line;
}
}

double TLine::Length(double gap) const
{
    // Starting at -gap leaves gaps only between letters: three letters of width 10 with gap 2 give
    // 34.
    double length = letters.empty() ? 0 : -gap;
    for (const TLetter& letter : letters)
        length += letter.width + gap;
    return length;
}

std::vector<TLine> Paragraphs(const TkvFont& font, const QString& text, bool kerning)
{
    std::vector<TFace> faces;
    // The extra element keeps max_element off an empty range when there is no text. Rich text
    // looks up its slots by character number, so `text` must keep the numbering of nTextFontID.
    std::vector<uint8_t> used(text.size() + 1);
    if (font.nUseRTF)
        std::copy_n(font.nTextFontID, text.size(), used.begin());
    for (int slot = 0; slot <= *std::max_element(used.begin(), used.end()); ++slot)
        faces.emplace_back(FontAt(font, slot), kerning);

    std::vector<TLine> result;
    // The start may equal the size, so an empty text gives one empty paragraph and a closing line
    // break adds another. "\r\n" counts as a single break.
    for (int start = 0; start <= text.size();) {
        int end = start;
        while (end < text.size() && text[end] != '\r' && text[end] != '\n')
            ++end;
        result.push_back(Paragraph(text.mid(start, end - start), faces, used.data() + start));
        start = end + (text.mid(end, 2) == "\r\n" ? 2 : 1);
    }
    return result;
}

// When a letter doesn't fit, the line ends at the last allowed place, or right before that letter
// if there is none. The letters after the break are then measured again as the start of the next
// line, and may need a further break. With letters "ab cd" of width 10, gap 0 and limit 40, the d
// would reach 50, so the line ends after the blank and the result is 3, 5.
std::vector<size_t> LineEnds(const std::vector<TLetter>& letters, double gap, double limit)
{
    std::vector<size_t> ends;
    size_t first = 0, allowed = 0; // the line's start, and where it may end
    double length = 0;
    for (size_t i = 0; i < letters.size(); ++i) {
        // Blanks may reach over the end.
        while (limit > 0 && i > first && !letters[i].Blank() && length + letters[i].width > limit) {
            first = allowed = allowed > first ? allowed : i;
            ends.push_back(first);
            length = 0;
            for (size_t k = first; k < i; ++k)
                length += letters[k].width + gap;
        }
        length += letters[i].width + gap;
        if (letters[i].canbreak)
            allowed = i + 1;
    }
    ends.push_back(letters.size());
    return ends;
}

std::vector<TLine> Wrapped(const std::vector<TLine>& paragraphs, double gap, double limit)
{
    std::vector<TLine> result;
    for (const TLine& paragraph : paragraphs) {
        const auto letters = paragraph.letters.begin();
        size_t first = 0;
        for (const size_t end : LineEnds(paragraph.letters, gap, limit)) {
            // Blanks before a break are dropped so that they don't count when the line is aligned;
            // the last line of a paragraph keeps its own. The next line starts at `end`, not at
            // `shown`.
            size_t shown = end;
            while (end < paragraph.letters.size() && shown > first && letters[shown - 1].Blank())
                --shown;
            result.push_back(LineOf({letters + first, letters + shown}, paragraph));
            first = end;
        }
    }
    return result;
}
