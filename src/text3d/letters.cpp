/*
 * Turns a text into measured letters with outlines of their own and divides them into lines.
 * Paragraphs prepares a face for each font slot, cuts the text at its line ends and lets Qt lay
 * out each paragraph as one unbroken line, from which the letters are taken. Wrapped then breaks
 * such paragraphs by the widths and break marks stored in the letters, so it needs no font. Slots
 * belong to positions in the text, so nothing on the way may change its length.
 */
#include "text3d/letters.h"

#include "platform/fonts.h"

#include <QFontMetricsF>
#include <QGlyphRun>
#include <QRawFont>
#include <QTextBoundaryFinder>
#include <QTextLayout>

namespace
{
constexpr int MaxFontSize = 10000;

// Slot 0 is the font itself and slot n is Fnts[n - 1]; a slot beyond the array falls back to the
// font itself.
TFont FontAt(const TkvFont& font, int slot)
{
    const auto taken = [](const auto& from) {
        return TFont{.Name = TextOf(from.FontName),
                     .Size = std::clamp(from.FontSize, -MaxFontSize, MaxFontSize),
                     .Style = from.FontStyle,
                     .Color = from.FontColor};
    };
    return slot > 0 && slot <= int(std::size(font.Fnts)) ? taken(font.Fnts[slot - 1]) : taken(font);
}

// A font slot, ready to measure and to draw.
struct TFace
{
    explicit TFace(const TFont& font) : qt(FontOf(font)), color(font.Color), style(font.Style)
    {
        // Must come before the measuring: hinting fits letters to whole pixels, which does not
        // suit outlines that are turned later.
        qt.setHintingPreference(QFont::PreferNoHinting);
        const QFontMetricsF metrics(qt);
        ascent = metrics.ascent();
        descent = metrics.descent();
        thickness = std::max(1.0, metrics.lineWidth());
        underline = metrics.underlinePos();
        strikeout = metrics.strikeOutPos();
    }

    // One unit wide, to be stretched to any length. The baseline is y = 0 and y grows downwards,
    // hence the minus for the strike-out.
    QPainterPath Bars() const
    {
        QPainterPath bars;
        if (style & fsUnderline)
            bars.addRect(0, underline, 1, thickness);
        if (style & fsStrikeOut)
            bars.addRect(0, -strikeout, 1, thickness);
        return bars;
    }

    QFont qt;
    TColor color;
    uint8_t style;
    double ascent, descent, thickness, underline, strikeout;
};

QString ForColumns(QString text)
{
    // The strings run in parallel: the sign at place 2 becomes turned[2]. Both must keep the same
    // length.
    static const QString upright = QStringLiteral("，、。：；！？（）｛｝〔〕【】《》〈〉「」『』…—“”"),
                         turned = QStringLiteral("︐︑︒︓︔︕︖︵︶︷︸︹︺︻︼︽︾︿﹀﹁﹂﹃﹄︙︱﹃﹄");
    for (QChar& sign : text)
        if (const qsizetype found = upright.indexOf(sign); found >= 0)
            sign = turned[found];
    return text;
}

QPainterPath Outline(const QTextLine& line, int from, int to, QPointF start)
{
    QPainterPath outline;
    // Overlapping parts of a letter add up instead of cutting holes into each other.
    outline.setFillRule(Qt::WindingFill);
    for (const QGlyphRun& run : line.glyphRuns(from, to - from)) {
        const auto glyphs = run.glyphIndexes();
        const auto places = run.positions();
        for (qsizetype i = 0; i < glyphs.size(); ++i)
            outline.addPath(run.rawFont().pathForGlyph(glyphs[i]).translated(places[i] - start));
    }
    return outline;
}

// slot: the face of each character.
TLine Paragraph(const QString& text, const std::vector<TFace>& faces, const uint8_t* slot)
{
    // Neighbours with the same slot share a range: slots 0 0 1 give {0, 2} and {2, 1}.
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

    // The height of slot 0 matters when the paragraph is empty; otherwise LineOf measures the
    // letters.
    TLine result{{}, faces[0].ascent, faces[0].descent};
    QTextBoundaryFinder letters(QTextBoundaryFinder::Grapheme, text), breaks(QTextBoundaryFinder::Line, text);
    // A surrogate pair or a base with its accents is one letter, in the face of its first
    // character. At the end toNextBoundary() gives -1, which stops the loop.
    for (int from = 0, to; (to = int(letters.toNextBoundary())) > from; from = to) {
        const TFace& face = faces[slot[from]];
        const double x = line.cursorToX(from);
        breaks.setPosition(to);
        TLetter letter;
        letter.outline = Outline(line, from, to, {x, line.y() + line.ascent()});
        letter.width = line.cursorToX(to) - x;
        letter.bars = face.Bars();
        letter.em = face.qt.pixelSize();
        letter.ascent = face.ascent;
        letter.descent = face.descent;
        letter.color = face.color;
        letter.canbreak = breaks.isAtBoundary();
        result.letters.push_back(std::move(letter));
    }
    return result;
}

// As tall as its letters; an empty one keeps its height.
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

// The gap counts only between letters: widths 10, 20 and 5 with a gap of 2 give -2 + 12 + 22 + 7 =
// 39.
double TLine::Length(double gap) const
{
    double length = letters.empty() ? 0 : -gap;
    for (const TLetter& letter : letters)
        length += letter.width + gap;
    return length;
}

std::vector<TLine> Paragraphs(const TkvFont& font, QString text, bool columns)
{
    if (columns)
        text = ForColumns(text);
    std::vector<TFace> faces;
    // One entry more than the text has, so that an empty text still has a largest slot. Zeros mean
    // slot 0, which holds throughout without nUseRTF.
    std::vector<uint8_t> used(text.size() + 1);
    if (font.nUseRTF)
        std::copy_n(font.nTextFontID, text.size(), used.begin());
    for (int slot = 0; slot <= *std::max_element(used.begin(), used.end()); ++slot)
        faces.emplace_back(FontAt(font, slot));

    std::vector<TLine> result;
    // The <= yields a paragraph even for an empty text, and an empty last one after a closing line
    // end.
    for (int start = 0; start <= text.size();) {
        int end = start;
        while (end < text.size() && text[end] != '\r' && text[end] != '\n')
            ++end;
        result.push_back(Paragraph(text.mid(start, end - start), faces, used.data() + start));
        start = end + (text.mid(end, 2) == "\r\n" ? 2 : 1);
    }
    return result;
}

// A limit of 0 or less breaks nothing. With letters 10 wide, no gap and a limit of 35, "ab cd"
// reaches 30 after the blank; c would make it 40, so the line ends behind the blank, which is then
// dropped.
std::vector<TLine> Wrapped(std::vector<TLine> paragraphs, double gap, double limit)
{
    std::vector<TLine> result;
    for (TLine& paragraph : paragraphs) {
        auto& letters = paragraph.letters;
        size_t first = 0, allowed = 0; // the line's start, and where it may end
        double length = 0;
        const auto finish = [&](size_t end) {
            size_t shown = end;
            while (end < letters.size() && shown > first && letters[shown - 1].Blank())
                --shown;
            result.push_back(LineOf({letters.begin() + first, letters.begin() + shown}, paragraph));
            first = allowed = end;
        };
        for (size_t i = 0; i < letters.size(); ++i) {
            // Blanks may reach over the end.
            while (limit > 0 && i > first && !letters[i].Blank() && length + letters[i].width > limit) {
                // Without a permitted place since the line's start, the word is cut before letter
                // i. As i > first, each line gets at least one letter.
                finish(allowed > first ? allowed : i);
                length = 0;
                // The letters between the break and i have moved to the new line and are counted
                // again; they may be too long as well, hence the loop.
                for (size_t k = first; k < i; ++k)
                    length += letters[k].width + gap;
            }
            length += letters[i].width + gap;
            if (letters[i].canbreak)
                allowed = i + 1;
        }
        finish(letters.size());
    }
    return result;
}
