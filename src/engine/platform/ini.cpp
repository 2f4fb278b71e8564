/*
 * Reads an INI file into a list of lines and changes it there, so that comments, blank lines and
 * order survive a rewrite. The constructor decodes the text and notes its encoding and line end,
 * and Save uses both to write it back. Nearly all access by section goes through Range, which
 * turns a name into line numbers; these hold only until the list changes. Changes stay in memory
 * until Save. The four free functions build a new TIni for each call, so they read the file every
 * time.
 */
#include "platform/files.h"
#include "platform/settings.h"
#include "platform/texts.h"

#include <QFile>
#include <QRegularExpression>

namespace
{
QString Unquoted(const QString& text)
{
    // Both ends must have the same quote, and a single quote character is left alone. One pair
    // comes off: ""a"" becomes "a" with its inner quotes.
    const bool quoted =
        text.size() >= 2 && text.front() == text.back() && (text.front() == '"' || text.front() == '\'');
    return quoted ? text.mid(1, text.size() - 2) : text;
}

// The section that a line opens; null for every other line.
QString HeadOf(const QString& line)
{
    const QString text = line.trimmed();
    // Text after the first closing bracket is ignored: "[ a ] b" opens section "a".
    return text.startsWith('[') && text.contains(']') ? text.mid(1, text.indexOf(']') - 1).trimmed()
                                                      : QString();
}

// The key of a line; null without one.
QString KeyOf(const QString& line)
{
    // The first equals sign divides the line, so a value may contain more of them. A line that
    // begins with a semicolon is a comment even if it has one.
    const auto equals = line.indexOf('=');
    return equals < 0 || line.trimmed().startsWith(';') ? QString() : line.left(equals).trimmed();
}

bool Same(const QString& a, const QString& b)
{
    // Null means that the line has no such name. Without the test it would equal an empty name
    // that is searched for, as compare treats null and empty alike.
    return !a.isNull() && a.compare(b, Qt::CaseInsensitive) == 0;
}
}

TIni::TIni(const QString& path) : file(FindFile(path))
{
    QFile source(file);
    if (!OpenToRead(source))
        return;
    const QByteArray bytes = source.readAll();
    const QString text = DecodeText(bytes);
    // True only for text that is GBK and not also UTF-8. Plain ASCII is the same in both and
    // counts as UTF-8, so characters added later are written as UTF-8.
    ansi = text.toUtf8() != bytes && ToAnsi(text) == bytes;
    // One such line end is enough: Save then writes it after every line.
    if (text.contains("\r\n"))
        lineEnd = "\r\n";
    static const QRegularExpression anyEnd("\r\n|\r|\n");
    lines = text.split(anyEnd);
    // The line end of the last line leaves an empty piece behind it. Save adds that line end
    // again, so keeping the piece would make the file grow by a line each time.
    if (lines.last().isEmpty())
        lines.removeLast();
}

QStringList TIni::Sections() const
{
    QStringList sections;
    for (const QString& line : lines)
        if (const QString head = HeadOf(line); !head.isNull())
            sections << head;
    return sections;
}

std::pair<qsizetype, qsizetype> TIni::Range(const QString& section) const
{
    for (qsizetype i = 0; i < lines.size(); ++i) {
        // The first section of a name wins; a later one with the same name is not reached.
        if (!Same(HeadOf(lines[i]), section.trimmed()))
            continue;
        qsizetype end = i + 1;
        while (end < lines.size() && HeadOf(lines[end]).isNull())
            ++end;
        return {i + 1, end};
    }
    // Equal numbers let the loops of the callers run zero times, so they need no test of their
    // own.
    return {-1, -1};
}

QStringList TIni::Keys(const QString& section) const
{
    QStringList keys;
    const auto [first, end] = Range(section);
    for (qsizetype i = first; i < end; ++i)
        if (const QString key = KeyOf(lines[i]); !key.isNull())
            keys << key;
    return keys;
}

std::optional<QString> TIni::Value(const QString& section, const QString& key) const
{
    const auto [first, end] = Range(section);
    for (qsizetype i = first; i < end; ++i)
        if (Same(KeyOf(lines[i]), key.trimmed()))
            return Unquoted(lines[i].mid(lines[i].indexOf('=') + 1).trimmed());
    return {};
}

void TIni::SetValue(const QString& section, const QString& key, const QString& value)
{
    QString text = value;
    // A line break in a value would split it into two lines, and the second could pass for a key
    // or a head.
    text.replace('\r', ' ').replace('\n', ' ');
    if (text != Unquoted(text.trimmed()))
        text = '"' + text + '"'; // reading takes off the blanks and one pair of quotes
    const auto [first, end] = Range(section);
    // The new section goes to the end of the file, with the key as its first line.
    if (first < 0) {
        lines << '[' + section.trimmed() + ']' << key.trimmed() + '=' + text;
        return;
    }
    for (qsizetype i = first; i < end; ++i)
        if (Same(KeyOf(lines[i]), key.trimmed())) {
            // The key keeps the spelling it has in the file; blanks around the equals sign are
            // dropped.
            lines[i] = KeyOf(lines[i]) + '=' + text;
            return;
        }
    // Steps back over the blank lines at the section's end, so that the new key stands with the
    // others and the gap before the next head remains.
    qsizetype place = end;
    while (place > first && lines[place - 1].trimmed().isEmpty())
        --place;
    lines.insert(place, key.trimmed() + '=' + text);
}

void TIni::RenameSection(const QString& section, const QString& name)
{
    // A section that was found has first >= 1, because its head stands before it.
    if (const auto [first, end] = Range(section); first > 0)
        lines[first - 1] = '[' + name + ']';
}

void TIni::RemoveSection(const QString& section)
{
    // Counts the head as well: for {4, 6} it removes the three lines from 3 to 5.
    if (const auto [first, end] = Range(section); first > 0)
        lines.remove(first - 1, end - first + 1);
}

bool TIni::Save() const
{
    const QString text = lines.join(lineEnd) + lineEnd;
    // New values may have characters that GBK lacks. Decoding the bytes again shows such a loss,
    // and then the whole file becomes UTF-8.
    const QByteArray bytes = ToAnsi(text);
    return ReplaceFile(file, ansi && FromAnsi(bytes) == text ? bytes : text.toUtf8());
}

QString IniReadStr(const QString& section, const QString& key, const QString& defaultValue,
                   const QString& file)
{
    // The limit of 255 characters applies to the default too.
    return TIni(file).Value(section, key).value_or(defaultValue).left(255);
}

int IniReadInt(const QString& section, const QString& key, int defaultValue, const QString& file)
{
    // The default travels as text and comes back unchanged. A value such as "12abc" gives 12.
    return LenientInt(IniReadStr(section, key, QString::number(defaultValue), file));
}

bool IniWriteStr(const QString& section, const QString& key, const QString& value, const QString& file)
{
    TIni ini(file);
    ini.SetValue(section, key, value);
    return ini.Save();
}

bool IniWriteInt(const QString& section, const QString& key, int value, const QString& file)
{
    return IniWriteStr(section, key, QString::number(value), file);
}
