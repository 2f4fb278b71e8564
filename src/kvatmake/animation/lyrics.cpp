/*
 * Reads lyrics and subtitles into one sorted list of timed lines. LoadLyricsFile decodes the file
 * and splits it; ParseLRCLines takes the bracket tags off each line and TakeTag files them as a
 * text, the offset or a time. ParseSubtitles rewrites subtitles as LRC lines and passes them to
 * ParseLRCLines, so both formats share the reading of times and the sort.
 */
#include "animation/lyrics.h"

#include "platform/files.h"
#include "platform/texts.h"
#include "raster/text_drawing.h"

#include <QFile>
#include <QRegularExpression>

namespace kvatmake
{
namespace
{
// The number that two digits of a text make; any other character counts as 0.
int TwoDigits(const QString& text, int at)
{
    return LenientInt(text[at]) * 10 + LenientInt(text[at + 1]);
}

// "mm:ss.fraction", "hh:mm:ss" or "mm:ss".
std::optional<uint32_t> TimeOf(const QString& tag)
{
    // The caller passes at least four characters, so tag[0] exists; the digits read below need
    // five.
    if (tag[0] < '0' || tag[0] > '9' || tag.contains('-') || tag.indexOf(':') != 2 || tag.size() < 5)
        return {};
    const int pair = TwoDigits(tag, 0) * 60 + TwoDigits(tag, 3);
    // The fraction is padded on the right: "01:02.5" gives 62 * 1000 + 500 = 62500. Digits after
    // the third are dropped.
    if (tag.indexOf('.') == 5) {
        static const QRegularExpression fraction("^[0-9]{0,3}");
        return pair * 1000 + fraction.match(tag.mid(6)).captured().leftJustified(3, '0').toInt();
    }
    // Here the first pair is hours and minutes: "01:02:03" gives (62 * 60 + 3) * 1000 = 3723000.
    if (tag.size() == 8)
        return (pair * 60 + TwoDigits(tag, 6)) * 1000;
    return tag.size() == 5 ? std::optional(pair * 1000) : std::nullopt;
}

QString RemoveBracketTags(QString text)
{
    // Also takes an unclosed "[" with all that follows it, and a lone "]".
    static const QRegularExpression tags(R"(\[[^\]]*\]?|\])");
    return text.remove(tags);
}

void TakeTag(TLRCList& list, const QString& tag, const QString& rest)
{
    static const std::map<QString, QString TLRCList::*> texts{
        {"ar:", &TLRCList::nAr}, {"ti:", &TLRCList::nTi}, {"al:", &TLRCList::nAl},
        {"by:", &TLRCList::nBy}, {"la:", &TLRCList::nLa}, {"key:", &TLRCList::nKey}};
    // The name keeps its colon and is compared in lower case. Without a colon it is empty and
    // matches no entry.
    const QString name = tag.left(tag.indexOf(':') + 1).toLower(), value = tag.mid(name.size());
    if (const auto text = texts.find(name); text != texts.end())
        list.*text->second = value;
    else if (name == "offset:")
        list.nOffset = LenientInt(value);
    else if (const auto time = TimeOf(tag))
        list.LRCs.push_back({*time, RemoveBracketTags(rest)});
}

// The order of lines with the same time follows from these exchanges; another sort would change it.
void Sort(std::vector<TLRCRcd>& lines)
{
    for (TLRCRcd& a : lines)
        for (TLRCRcd& b : lines)
            if (a.nTm < b.nTm)
                std::swap(a, b);
    // The empty entry that ends a line comes before a line that starts at the same time.
    for (std::size_t i = 1; i < lines.size(); ++i)
        if (lines[i].nTm == lines[i - 1].nTm &&
            TextCharCount(lines[i].nWord) < TextCharCount(lines[i - 1].nWord))
            std::swap(lines[i], lines[i - 1]);
}

TLRCList ParseLRCLines(const QStringList& lines)
{
    TLRCList list;
    for (QString rest : lines)
        while (rest.contains('[') && rest.contains(']')) {
            const qsizetype open = rest.indexOf('['), close = rest.indexOf(']');
            // If "]" comes before "[", the tag is empty and only the text up to "]" is dropped.
            // Each round shortens the rest, so the loop ends. "[00:01.00][00:09.00]La" gives two
            // entries with the text "La".
            const QString tag = rest.left(close).mid(open + 1);
            rest = rest.mid(close + 1);
            if (tag.size() >= 4)
                TakeTag(list, tag, rest);
        }
    Sort(list.LRCs);
    return list;
}

// "01:02:03,456" becomes "62:03.456".
QString SrtTimeToLrcTime(QString time)
{
    if (time.size() != 12)
        return time.replace(',', '.');
    const QString minutes = QString::number(TwoDigits(time, 0) * 60 + TwoDigits(time, 3));
    return minutes.rightJustified(2, '0') + ':' + time.mid(6, 2) + '.' + time.mid(9);
}

// Only the first line of each subtitle counts.
TLRCList ParseSubtitles(const QStringList& lines)
{
    QStringList lrc;
    for (qsizetype i = 0; i < lines.size(); ++i)
        if (const qsizetype arrow = lines[i].indexOf("-->"); arrow >= 0) {
            // Brackets in the text would be taken for tags. An arrow in the last line gets an
            // empty text.
            const QString text = lines.value(i + 1).replace('[', '<').replace(']', '>');
            // The end time becomes a tag without text, the empty entry that ends the line. The 4
            // skips the arrow and the blank after it.
            lrc << '[' + SrtTimeToLrcTime(lines[i].left(arrow).trimmed()) + ']' + text
                << '[' + SrtTimeToLrcTime(lines[i].mid(arrow + 4).trimmed()) + ']';
        }
    return ParseLRCLines(lrc);
}
}

TLRCList LoadLyricsFile(const QString& filename)
{
    QFile file(filename);
    if (!file.exists())
        return {};
    if (!OpenToRead(file))
        throw std::runtime_error(QString("无法读取文件 %1。").arg(filename).toStdString());
    static const QRegularExpression lineEnd("\r\n|\r|\n");
    // Text after a null character is dropped. The pattern tries "\r\n" first, as an extra empty
    // line would part a subtitle's time from its text.
    const QStringList lines = DecodeText(file.readAll()).section(QChar(0), 0, 0).split(lineEnd);
    // Other files count as LRC if they hold at least one timed line, else they are read as
    // subtitles.
    if (!filename.endsWith(".srt", Qt::CaseInsensitive))
        if (TLRCList list = ParseLRCLines(lines); !list.LRCs.empty())
            return list;
    return ParseSubtitles(lines);
}
}
