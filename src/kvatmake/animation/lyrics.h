#pragma once
// Timed lines from LRC lyrics and SRT subtitles.

#include <QString>

#include <vector>

namespace kvatmake
{
struct TLRCRcd
{
    uint32_t nTm = 0; // milliseconds
    QString nWord;    // an empty text ends the line before it
};

struct TLRCList
{
    QString nAr, nTi, nAl, nBy, nLa, nKey; // artist, title, album, author of the file, language, key
    int nOffset = 0;                       // milliseconds that the caller adds to each time
    std::vector<TLRCRcd> LRCs;             // in the order of their times
};

// Returns an empty list when the file is missing. Throws std::runtime_error (UTF-8) when it cannot be read.
TLRCList LoadLyricsFile(const QString& filename);
}
