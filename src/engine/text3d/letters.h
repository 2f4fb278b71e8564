#pragma once
// A text as letters: the outline of each, the room it takes and where a line may end.

#include "model/records.h"

#include <QPainterPath>

#include <vector>

// An underline or a strike-out, relative to the baseline.
struct TBar
{
    double top, bottom;
    friend bool operator==(const TBar&, const TBar&) = default;
};

struct TLetter
{
    QPainterPath outline; // from its start on the baseline, y downwards
    QList<TBar> bars;
    double width = 0; // to the next letter, kerning included
    double em = 0, ascent = 0, descent = 0;
    TColor color = clBlack;
    bool canbreak = false; // a line may end after it
    bool square = false;   // a Chinese character or sign: it fills a square and needs no blank beside it

    bool Blank() const { return outline.isEmpty(); }
    // The vertical centre of a Chinese character, relative to the baseline.
    double Middle() const { return -0.38 * em; }
};

struct TLine
{
    std::vector<TLetter> letters;
    double ascent = 0, descent = 0;

    double Length(double gap) const;
};

// One line for each paragraph. Kerning is for letters that stay side by side on their baseline.
std::vector<TLine> Paragraphs(const TkvFont& font, const QString& text, bool kerning);

// The index after the last letter of each line, when lines longer than `limit` are broken. 0 means no limit.
std::vector<size_t> LineEnds(const std::vector<TLetter>& letters, double gap, double limit);
std::vector<TLine> Wrapped(const std::vector<TLine>& paragraphs, double gap, double limit);
