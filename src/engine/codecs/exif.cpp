/*
 * Turns the directories of a JPEG's EXIF block or a TIFF page into a flat list of items, and
 * builds an EXIF block from such a list. Reading walks the entries of a directory by their offsets
 * and copies the values out in little-endian order, so users of the list need not know the byte
 * order of the source. Links between directories do not enter the list; writing sorts the items
 * into three directories by their number and works out new offsets.
 */
#include "codecs/exif.h"

#include "codecs/bytes.h"
#include "platform/numbers.h"

#include <algorithm>

namespace
{
constexpr int Prefix = 6; // "Exif" and two zeros; offsets count from behind it
constexpr uint16_t DetailsLink = 0x8769, PositionLink = 0x8825, Interoperability = 0xA005;

// The bytes of one value, 0 for a type outside 1 to 12. That 0 makes the reader skip an item, and
// the writer must drop such items before it divides by the unit.
int UnitOf(int type)
{
    constexpr int sizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};
    return type > 0 && type < int(std::size(sizes)) ? sizes[type] : 0;
}

// The size of the numbers in a value. Fractions are two numbers of 4 bytes.
int WordOf(int type)
{
    return type == 5 || type == 10 ? 4 : UnitOf(type);
}

class TReader
{
public:
    // Number(2, 2) already needs data and big, so both must stay declared before link.
    explicit TReader(QByteArrayView tiff)
        : data(tiff), big(tiff.startsWith("MM")), link(Number(2, 2) == HugeFile ? 8 : 4), left(tiff.size())
    {
    }

    std::vector<TExifItem> items;

    // The header keeps this offset at byte 4 in 4 bytes, in a huge file at byte 8 in 8 bytes, so
    // link is both place and size.
    qint64 First() const { return Number(link, link); }
    qint64 Next(qint64 at) const { return Number(EntryAt(at, CountAt(at)), link); }

    void Directory(qint64 at, bool withlinked)
    {
        const qint64 count = CountAt(at);
        for (qint64 i = 0; i < count && EntryAt(at, i + 1) <= data.size(); ++i) {
            const qint64 entry = EntryAt(at, i), last = entry + 4 + link;
            const auto id = uint16_t(Number(entry, 2)), type = uint16_t(Number(entry + 2, 2));
            if (id == DetailsLink || id == PositionLink) {
                // The nested call follows no links, so directories that point at each other cannot
                // recurse without end.
                if (withlinked)
                    Directory(Number(last, link), false);
                continue;
            }
            const qint64 size = Number(entry + 4, link) * UnitOf(type);
            // A value that fits the field stands in the entry itself; otherwise the field holds
            // its offset. With 4-byte offsets a 16-bit number stays inside, while a fraction of 8
            // bytes lies elsewhere.
            const qint64 value = size <= link ? last : Number(last, link);
            if (size > 0 && size <= left && value + size <= data.size() && id != Interoperability) {
                items.push_back({id, type, Ordered(data.sliced(value, size).toByteArray(), WordOf(type))});
                left -= size;
            }
        }
    }

private:
    static constexpr int HugeFile = 43; // a TIFF file whose counts and offsets have 8 bytes

    QByteArrayView data;
    bool big;
    int link;    // the bytes of a count and of an offset
    qint64 left; // no two values share their bytes, so there are never more than the data has

    // A number behind the end of the file is 0; one that is larger than any file is cut.
    qint64 Number(qint64 at, int bytes) const
    {
        if (at < 0 || at + bytes > data.size())
            return 0;
        const auto read = [&]<class T>(T) {
            const char* const from = data.data() + at;
            return big ? qFromBigEndian<T>(from) : qFromLittleEndian<T>(from);
        };
        return bytes == 2   ? read(quint16())
               : bytes == 4 ? read(quint32())
                            : qint64(std::min<quint64>(read(quint64()), 1LL << 48));
    }
    // A directory is its count, the entries and a link to the next one.
    qint64 CountAt(qint64 at) const { return Number(at, link == 8 ? 8 : 2); }
    qint64 EntryAt(qint64 at, qint64 index) const
    {
        // With 4-byte offsets, entry 3 of a directory at 8 starts at 8 + 2 + 12 * 3 = 46.
        return at + (link == 8 ? 8 : 2) + (4 + 2 * link) * index;
    }

    QByteArray Ordered(QByteArray value, int word) const
    {
        // Each number is turned by itself: a fraction is two turns of 4 bytes, so numerator and
        // denominator keep their places.
        for (qsizetype at = 0; big && word > 1 && at + word <= value.size(); at += word)
            std::reverse(value.begin() + at, value.begin() + at + word);
        return value;
    }
};

// The directory that an item belongs to.
enum TDirectory
{
    Main,
    Details,
    Position
};

// Items do not say where they came from, so the number decides: 274 goes to Main, 0x829A to
// Details and 2 to Position.
TDirectory DirectoryOf(uint16_t id)
{
    const bool title = id >= 0x9C9B && id <= 0x9C9F;
    return id < 32 ? Position : id >= 0x829A && id < 0xC000 && !title ? Details : Main;
}
}

std::vector<TExifItem> ReadExif(QByteArrayView app1)
{
    if (app1.size() < Prefix + 8 || !app1.startsWith("Exif"))
        return {};
    TReader reader(app1.sliced(Prefix));
    reader.Directory(reader.First(), true);
    return std::move(reader.items);
}

std::vector<TExifItem> ReadTiffPage(QByteArrayView file, int page)
{
    TReader reader(file);
    qint64 at = reader.First();
    for (; page > 0; --page)
        at = reader.Next(at);
    reader.Directory(at, false); // a file may link the others thousands of times
    return std::move(reader.items);
}

QByteArray WriteExif(const std::vector<TExifItem>& items)
{
    std::vector<TExifItem> parts[3];
    for (const TExifItem& item : items)
        if (UnitOf(item.Type) > 0 && !item.Value.isEmpty())
            parts[DirectoryOf(item.Id)].push_back(item);
    QByteArray out("Exif\0\0II*\0\x08\0\0\0", Prefix + 8);

    // The main directory comes first and points at the two others, which are laid out behind it.
    const auto sizeOf = [](const std::vector<TExifItem>& part, int links) {
        // This must agree with what the loop at the end writes, or the links point astray. A main
        // directory with one fraction and one link takes 2 + 24 + 4 + 8 = 38 bytes, so the next
        // one starts at 8 + 38 = 46.
        qsizetype size = 2 + 12 * (part.size() + links) + 4;
        for (const TExifItem& item : part)
            size += item.Value.size() > 4 ? (item.Value.size() + 1) / 2 * 2 : 0;
        return size;
    };
    const int links = !parts[Details].empty() + !parts[Position].empty();
    quint32 next = quint32(8 + sizeOf(parts[Main], links));
    for (const TDirectory part : {Details, Position}) {
        if (parts[part].empty())
            continue;
        QByteArray link;
        PutNumbers<quint32>(link, {next});
        parts[Main].push_back({part == Details ? DetailsLink : PositionLink, 4, link});
        next += quint32(sizeOf(parts[part], 0));
    }
    for (auto& part : parts) {
        // The main directory is written even when empty because the header points at it.
        if (part.empty() && &part != parts)
            continue;
        // TIFF wants the entries in ascending order, and the links were added at the end.
        std::stable_sort(part.begin(), part.end(), [](const auto& a, const auto& b) { return a.Id < b.Id; });
        QByteArray values;
        // Where the long values start, counted from behind the prefix. It rests on the present
        // length of `out`, so it must be taken before the count is appended.
        const qsizetype behind = out.size() - Prefix + 2 + 12 * qsizetype(part.size()) + 4;
        PutNumbers<quint16>(out, {std::ssize(part)});
        for (const TExifItem& item : part) {
            PutNumbers<quint16>(out, {item.Id, item.Type});
            PutNumbers<quint32>(out, {item.Value.size() / UnitOf(item.Type)});
            if (item.Value.size() <= 4) {
                out.append(item.Value.leftJustified(4, '\0'));
                continue;
            }
            PutNumbers<quint32>(out, {behind + values.size()});
            values.append(item.Value);
            if (values.size() % 2)
                values.append('\0');
        }
        PutNumbers<quint32>(out, {0});
        out.append(values);
    }
    return out;
}

// The low byte comes first, so one byte is enough for a number of any width. Values must not be
// empty, which holds for the lists read above.
int OrientationOf(const std::vector<TExifItem>& items)
{
    for (const TExifItem& item : items)
        if (item.Id == exOrientation && item.Value[0] >= 1 && item.Value[0] <= 8)
            return item.Value[0];
    return 1;
}

int DpiOf(const std::vector<TExifItem>& items)
{
    // The unit may come before or after the resolution, so they meet only at the end: 118 dots per
    // centimetre give 118 * 2.54 = 299.72 before rounding.
    double dots = 0, perinch = 1;
    for (const TExifItem& item : items)
        if (item.Id == exXResolution && item.Type == 5 && item.Value.size() == 8)
            dots = double(qFromLittleEndian<quint32>(item.Value.data())) /
                   qFromLittleEndian<quint32>(item.Value.data() + 4);
        else if (item.Id == exResolutionUnit && item.Value[0] == 3)
            perinch = 2.54;
    return Round(dots * perinch);
}
