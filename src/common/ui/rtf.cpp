#include "ui/rtf.h"

#include "platform/texts.h"

#include <QHash>
#include <QRegularExpression>

#include <vector>

namespace
{
const QHash<QString, QString> Signs{{"par", "\n"},      {"line", "\n"},    {"tab", "\t"},   {"endash", "–"},
                                    {"emdash", "—"},    {"bullet", "•"},   {"lquote", "‘"}, {"rquote", "’"},
                                    {"ldblquote", "“"}, {"rdblquote", "”"}};
// The control words of groups that hold no text.
const QStringList Hiding{"fonttbl", "colortbl", "stylesheet", "info", "pict", "object", "header", "footer"};

struct TGroup
{
    bool Hidden = false;
    int StandIns = 1; // how many characters replace each Unicode one in old programs; they follow it
};
}

bool IsRtf(const QByteArray& file)
{
    return file.startsWith("{\\rtf");
}

QString PlainWords(const QByteArray& rtf)
{
    // A byte in hexadecimal, a control word with its number, a sign after a backslash, or a single character.
    static const QRegularExpression token(
        R"(\\'([0-9a-fA-F]{2})|\\([a-z]+)(-?\d*) ?|\\([^a-z])|([^\\\r\n]))");
    std::vector<TGroup> groups{{}};
    QString words;
    QByteArray bytes; // not yet decoded, since a character may have two
    int standins = 0; // still to be skipped
    const auto add = [&](const QString& text) { words += FromAnsi(std::exchange(bytes, {})) + text; };
    for (const QRegularExpressionMatch& part : token.globalMatch(QString::fromLatin1(rtf))) {
        const QString word = part.captured(2), sign = part.captured(4), character = part.captured(5);
        const int number = part.captured(3).toInt();
        if (character == "{") {
            groups.push_back(groups.back());
        } else if (character == "}") {
            if (groups.size() > 1)
                groups.pop_back();
        } else if (sign == "*" || Hiding.contains(word)) {
            groups.back().Hidden = true;
        } else if (word == "uc") {
            groups.back().StandIns = number;
        } else if (groups.back().Hidden) {
            continue;
        } else if (word == "u") {
            add(QChar(char16_t(number)));
            standins = groups.back().StandIns;
        } else if (!word.isEmpty()) {
            add(Signs.value(word)); // other words only set the look
        } else if (standins > 0) {
            --standins;
        } else {
            const QString code = part.captured(1);
            bytes += code.isEmpty() ? (sign + character).toLatin1() : QByteArray::fromHex(code.toLatin1());
        }
    }
    add({});
    return words.trimmed();
}
