/*
 * Replaces placeholders between percent signs in a text with facts about one picture. GetRealTxt
 * has Placeholders build a table of names and values, drops those that the text does not use, and
 * then cuts the text at the remaining ones. The pieces are kept in a list where typed text and
 * values alternate, and are joined at the end. The Exif data of the file is read only on demand.
 */
#include "batch/placeholders.h"

#include "codecs/exif_info.h"
#include "platform/texts.h"

#include <QFileInfo>
#include <QLocale>
#include <QRegularExpression>

namespace kvimage
{
namespace
{
struct TPlaceholder
{
    QString Name; // without its percent signs
    QString Value;
    // How the text is searched for it. Once it is found, all its spellings are replaced.
    Qt::CaseSensitivity Case = Qt::CaseSensitive;

    QString Written() const { return '%' + Name + '%'; }
};
constexpr auto AnyCase = Qt::CaseInsensitive;

// Falls back to the time of the last change when there is no usable date.
QDateTime GetExifDate(const QFileInfo& file)
{
    static const QRegularExpression date(
        R"(^\s*(\d{4})[:./-](\d\d?)[:./-](\d\d?)(?: +(\d\d?):(\d\d?)(?::(\d\d?))?)?\s*$)");
    const auto parts = date.match(ReadExifInfo(file.filePath()).value_or(TExifInfo()).DateTimeOriginal);
    // A group that did not take part is empty and gives 0. A date without a time thus means
    // midnight, and a text that does not match gives the date 0-0-0, which is invalid.
    const auto part = [&](int i) { return parts.captured(i).toInt(); };
    const QDate day(part(1), part(2), part(3));
    const QTime time(part(4), part(5), part(6));
    // The camera's time names no zone and is merely written out again. In UTC no hour is skipped
    // for daylight saving, so it comes out as it was read.
    return day.isValid() && time.isValid() ? QDateTime(day, time, Qt::UTC) : file.lastModified();
}

std::vector<TPlaceholder> Placeholders(int id, const QFileInfo& file, int width, int height,
                                       const QDateTime& now, const QDateTime& photo)
{
    const auto grouped = [](qint64 number) { return QLocale(QLocale::English).toString(number); };
    // English grouping whatever the system's language: 1,234,567. Kilobytes are rounded, but a
    // file that is not empty shows at least 1: 1536 bytes give 2, 100 bytes give 1, and 0 bytes
    // give 0.
    const QString bytes = grouped(file.size()),
                  kilobytes = grouped(std::max<qint64>((file.size() + 512) / 1024, file.size() > 0)),
                  megabytes = NumberText(file.size() / 1048576.0, 2),
                  modified = file.lastModified().toString("yyyy年MM月dd日 HH时mm分ss秒");
    // The order counts where two placeholders share a percent sign. The time stands before the
    // date, so "%date%time%" becomes "%date" followed by the time.
    std::vector<TPlaceholder> all{
        {"文件名", file.completeBaseName()},
        {"filename", file.completeBaseName(), AnyCase},
        {"长文件名", file.fileName()},
        {"longfilename", file.fileName(), AnyCase},
        {"时间", now.toString("H时m分s秒")},
        {"time", now.toString("H:m:s"), AnyCase},
        {"序号", QString::number(id)},
        {"number", QString::number(id)},
        {"日期", now.toString("yy年M月d日")},
        {"date", now.toString("yy-M-d")},
        {"长时间", now.toString("HH时mm分ss秒")},
        {"longtime", now.toString("HH:mm:ss")},
        {"长日期", now.toString("yyyy年MM月dd日")},
        {"longdate", now.toString("yyyy-MM-dd")},
        {"文件修改时间", modified},
        {"文件修改日期", modified},
        {"filedatetime", file.lastModified().toString("yyyy-MM-dd HH:mm:ss"), AnyCase},
        {"exif日期", photo.toString("yyyy年M月d日"), AnyCase},
        {"exifdate", photo.toString("yyyy-M-d"), AnyCase},
        {"exif长日期", photo.toString("yyyy年MM月dd日"), AnyCase},
        {"exiflongdate", photo.toString("yyyy-MM-dd"), AnyCase},
        {"exif时间", photo.toString("H时m分s秒"), AnyCase},
        {"exiftime", photo.toString("H:m:s"), AnyCase},
        {"exiflongtime", photo.toString("HH:mm:ss"), AnyCase},
        {"文件大小b", bytes, AnyCase},
        {"文件大小k", kilobytes, AnyCase},
        {"文件大小m", megabytes, AnyCase},
        {"filesizeb", bytes, AnyCase},
        {"filesizek", kilobytes, AnyCase},
        {"filesizem", megabytes, AnyCase},
        {"宽度", QString::number(width)},
        {"width", QString::number(width)},
        {"长度", QString::number(width)},
        {"高度", QString::number(height)},
        {"height", QString::number(height)},
    };
    // Names such as "longnumber3", which turns 7 into 007. A number with more digits than asked
    // for is not cut: 1234 stays 1234 with "longnumber2".
    for (int digits = 2; digits <= 20; ++digits)
        for (const char* name : {"长序号", "longnumber"})
            all.push_back({name + QString::number(digits), QString::number(id).rightJustified(digits, '0')});
    return all;
}
}

QString GetRealTxt(const QString& s, int id, const QString& filename, int nwidth, int nheight,
                   const QDateTime& now)
{
    const QFileInfo file(filename);
    // Capitals are needed here. Without them the file's Exif data is not read, and the photo date
    // is the time of the last change.
    const bool exif = s.contains("%EXIF");
    std::vector<TPlaceholder> found =
        Placeholders(id, file, nwidth, nheight, now, exif ? GetExifDate(file) : file.lastModified());
    // Each name is looked for by its own case rule, so "%Number%" alone does not count but
    // "%FileName%" does. If nothing is left, the condition below holds as well and the text goes
    // back unchanged.
    std::erase_if(found, [&](const TPlaceholder& one) { return !s.contains(one.Written(), one.Case); });
    // A photo date in lower case does not switch the replacing on by itself.
    if (!exif && !s.contains("%长序号") && !s.contains("%longnumber") &&
        std::ranges::all_of(found, [](const TPlaceholder& one) { return one.Name.startsWith("exif"); }))
        return s;

    // Typed texts and values take turns.
    QStringList parts{s};
    // Even places hold typed text, odd ones values, hence the step of 2. With number 7,
    // "a%number%b" becomes "a", "7", "b". The next step lands on "b", so a second use of the same
    // placeholder is found too.
    for (const TPlaceholder& placeholder : found)
        for (qsizetype i = 0; i < parts.size(); i += 2)
            if (const qsizetype at = parts[i].indexOf(placeholder.Written(), 0, AnyCase); at >= 0) {
                // The rest goes in first and the value is then pushed in before it. The piece
                // itself is cut last, because the rest is taken from it.
                parts.insert(i + 1, parts[i].mid(at + placeholder.Written().size()));
                parts.insert(i + 1, placeholder.Value);
                parts[i].truncate(at);
            }
    return parts.join(QString());
}
}
