#include "ui/rtf.h"

#include "platform/texts.h"

#include <QHash>
#include <QSet>

#include <vector>

namespace
{
// Groups that hold no words of the text.
const QSet<QByteArray> Hidden{"fonttbl", "colortbl", "stylesheet", "info",
                              "pict",    "object",   "header",     "footer"};
const QHash<QByteArray, QString> Signs{
    {"par", "\n"},   {"line", "\n"},  {"tab", "\t"},      {"endash", "–"},    {"emdash", "—"},
    {"lquote", "‘"}, {"rquote", "’"}, {"ldblquote", "“"}, {"rdblquote", "”"}, {"bullet", "•"}};

struct TGroup
{
    bool Hidden = false;
    int StandIns = 1; // characters after each Unicode one, for old programs
};

class TWords
{
public:
    void Add(const QString& text) { words += FromAnsi(std::exchange(bytes, {})) + text; }
    void AddByte(char byte) { bytes += byte; } // of a character that may have two
    QString All() { return Add({}), words; }

private:
    QString words;
    QByteArray bytes;
};
}

bool IsRtf(const QByteArray& file)
{
    return file.startsWith("{\\rtf");
}

QString PlainWords(const QByteArray& rtf)
{
    TWords words;
    std::vector<TGroup> groups{{}};
    int standins = 0; // that are still to be left out
    const auto add = [&](char byte) {
        if (standins > 0)
            --standins;
        else if (!groups.back().Hidden)
            words.AddByte(byte);
    };
    for (qsizetype at = 0; at < rtf.size(); ++at) {
        const char c = rtf[at], next = at + 1 < rtf.size() ? rtf[at + 1] : '\0';
        if (c == '{') {
            groups.push_back(groups.back());
        } else if (c == '}' && groups.size() > 1) {
            groups.pop_back();
        } else if (c != '\\') {
            if (c != '\r' && c != '\n' && c != '}')
                add(c);
        } else if (next == '\'') {
            add(char(rtf.mid(at + 2, 2).toInt(nullptr, 16)));
            at += 3;
        } else if (next < 'a' || next > 'z') {
            if (next == '*') // a group that older readers leave out
                groups.back().Hidden = true;
            else
                add(next == '~' ? ' ' : next);
            ++at;
        } else {
            QByteArray word, number;
            while (++at < rtf.size() && rtf[at] >= 'a' && rtf[at] <= 'z')
                word += rtf[at];
            while (at < rtf.size() && (rtf[at] == '-' || (rtf[at] >= '0' && rtf[at] <= '9')))
                number += rtf[at++];
            if (at < rtf.size() && rtf[at] != ' ') // a blank ends the word
                --at;
            if (Hidden.contains(word))
                groups.back().Hidden = true;
            else if (word == "uc")
                groups.back().StandIns = number.toInt();
            else if (word == "u" && !groups.back().Hidden)
                words.Add(QChar(char16_t(number.toInt()))), standins = groups.back().StandIns;
            else if (Signs.contains(word) && !groups.back().Hidden)
                words.Add(Signs[word]);
        }
    }
    return words.All().trimmed();
}
