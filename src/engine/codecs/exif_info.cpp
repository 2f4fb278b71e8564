/*
 * Finds the EXIF block near the start of a JPEG and sorts what it says into the named fields of
 * one structure. The directories to read form a list that grows while it is walked, because
 * entries and the end of a directory can name further ones. Each entry is first decoded by its
 * type into a neutral record, then stored by its tag, either through tables of member pointers or
 * through a switch. The first directory describes the photo; resolution, unit and orientation from
 * any later one go to the thumbnail's fields. Offsets in the block count from its TIFF header, not
 * from the start of the file.
 */
#include "codecs/exif_info.h"

#include "codecs/bytes.h"
#include "platform/files.h"
#include "platform/numbers.h"
#include "platform/texts.h"

#include <QFile>

#include <map>

namespace
{
// The first value of an entry, in the fields that its type fills.
struct TDatas
{
    // A fraction fills this with its quotient and Text with its two numbers.
    double FloatValue = 0;
    int32_t SignedInt = 0;
    QString Text; // bytes of an undefined type as hexadecimal digits
    uint32_t UnsignedInt = 0;
};

// The numbers are those stored in the file and also index Sizes in ReadTagValue, so the order is
// fixed.
enum TType
{
    tyByte = 1,
    tyAscii,
    tyShort,
    tyLong,
    tyRational,
    tySignedByte,
    tyUndefined,
    tySignedShort,
    tySignedLong,
    tySignedRational,
    tyFloat,
    tyDouble
};

using TNames = std::map<int, const char*>;
// Must stay above Named, which copies it during static initialisation.
const TNames Units{{2, "inch"}, {3, "cm"}};

// The tags of these three tables do not overlap with each other or with the switch in Apply, so
// the order of the lookups there does not matter.
const std::map<int, QString TExifInfo::*> Texts{{270, &TExifInfo::ImageDescription},
                                                {271, &TExifInfo::Make},
                                                {272, &TExifInfo::Model},
                                                {305, &TExifInfo::Software},
                                                {306, &TExifInfo::DateTime},
                                                {33432, &TExifInfo::Copyright},
                                                {36867, &TExifInfo::DateTimeOriginal},
                                                {36868, &TExifInfo::DateTimeDigitized},
                                                {37520, &TExifInfo::SubSecTime},
                                                {37521, &TExifInfo::SubSecTimeOriginal},
                                                {37522, &TExifInfo::SubSecTimeDigitized},
                                                {40964, &TExifInfo::RelatedSoundFile}};

const std::map<int, TExifRational TExifInfo::*> Rationals{
    {33434, &TExifInfo::ExposureTime},         {33437, &TExifInfo::FNumber},
    {37122, &TExifInfo::CompressBitsPerPixel}, {37377, &TExifInfo::ShutterSpeed},
    {37378, &TExifInfo::ApertureValue},        {37379, &TExifInfo::Brightness},
    {37380, &TExifInfo::ExposureBias},         {37381, &TExifInfo::MaxAperture},
    {37386, &TExifInfo::FocalLength},          {41486, &TExifInfo::FocalPlaneXResolution},
    {41487, &TExifInfo::FocalPlaneYResolution}};

// A value that is missing from its list keeps its number and gets an empty name.
const std::map<int, std::pair<TExifStringValue TExifInfo::*, TNames>> Named{
    {259, {&TExifInfo::Compression, {{1, "未压缩"}, {6, "JPEG"}}}},
    {262, {&TExifInfo::PhotometricInterpretation, {{2, "RGB"}, {6, "YCbCr"}}}},
    {34850,
     {&TExifInfo::ExposureProgram,
      {{1, "手动"},
       {2, "常规"},
       {3, "孔径优先级"},
       {4, "快门优先级"},
       {5, "Creative program"},
       {6, "Action program"},
       {7, "人像模式"},
       {8, "风景模式"}}}},
    {37383,
     {&TExifInfo::MeteringMode,
      {{0, "未知"},
       {1, "平均"},
       {2, "偏中心平均"},
       {3, "点"},
       {4, "多点"},
       {5, "图案"},
       {6, "部分"},
       {255, "其它"}}}},
    {37384,
     {&TExifInfo::LightSource,
      {{0, "未知"},
       {1, "日光"},
       {2, "荧光"},
       {3, "白炽光"},
       {4, "闪光"},
       {9, "晴天"},
       {10, "多云"},
       {11, "阴天"},
       {12, "日光灯(D5700-7100K)"},
       {13, "白昼日光灯(N4600-5400K)"},
       {14, "冷却的白色日光灯(W3900-4500K)"},
       {15, "白色日光灯(WW3200-3700K)"},
       {17, "标准光A"},
       {18, "标准光B"},
       {19, "标准光C"},
       {20, "D55"},
       {21, "D65"},
       {22, "D75"},
       {255, "其它光源"}}}},
    {37385,
     {&TExifInfo::Flash,
      {{0, "无闪光"},
       {1, "有闪光"},
       {5, "Strobe return light not detected."},
       {7, "Strobe return light detected."}}}},
    {40961, {&TExifInfo::ColorSpace, {{1, "sRGB"}, {65535, "Uncalibrated"}}}},
    {41488, {&TExifInfo::FocalPlaneResolutionUnit, Units}},
    {41495,
     {&TExifInfo::SensingMethod,
      {{2, "One-chip color area sensor"},
       {3, "Two-chip color area sensor"},
       {4, "Three-chip color area sensor"},
       {5, "Color sequential area sensor"},
       {7, "Trilinear sensor"},
       {8, "Color sequential linear sensor"}}}}};

QString NameOf(int value, const TNames& names, const QString& otherwise = {})
{
    return names.contains(value) ? names.at(value) : otherwise;
}

// Drops all zeros, not just the one at the end, and makes one character of each remaining byte.
QString WithoutZeros(QByteArray bytes)
{
    return QString::fromLatin1(bytes.replace('\0', QByteArrayView()));
}

// Undoes the hexadecimal form that ReadTagValue gives to undefined bytes: "30323230" becomes
// "0220".
QString HexToText(const QString& digits)
{
    return WithoutZeros(QByteArray::fromHex(digits.toLatin1()));
}

// Decodes a comment in JIS. A two-byte character becomes two characters: the bytes of its Shift-JIS code.
QString JisText(const QByteArray& bytes)
{
    constexpr int Escape = 27, ShiftOut = 14, ShiftIn = 15;
    const TByteReader reader(bytes);
    QString text;
    bool wide = false;
    for (qint64 at = 0; at < reader.Length();) {
        const auto next = [&] { return reader.Byte(at++); };
        int b1 = next();
        if (b1 == ShiftOut || b1 == ShiftIn) {
            wide = (b1 = next()) == ShiftIn;
        } else if (b1 == Escape && QByteArrayView("$&(").contains(char(b1 = next()))) {
            wide = b1 != '(';
            // Skips the rest of the escape sequence: one byte for ESC $ B, two for ESC $ ( D and
            // four for ESC & @ ESC $ B. The test for '(' looks at the byte behind the '$' without
            // consuming it.
            at += b1 == '&' ? 4 : b1 == '$' && reader.Byte(at) == '(' ? 2 : 1;
            b1 = next();
        }
        // Past the end the reader only returns zeros, so a sequence that is cut off there must not
        // add a character.
        if (at > reader.Length())
            break;
        if (wide) {
            // Two JIS rows share one first byte in Shift-JIS, and odd rows take the upper part of
            // the second byte. For 0x24 0x22, row is 3, the second byte is 34 + 126 = 0xA0 and the
            // first is 1 + 129 = 0x82.
            const uint8_t row = b1 - 33, b2 = next() + (row % 2 ? 126 : 31);
            // First bytes run from 129 to 159 and go on at 224, hence the other base from 31 on.
            text += QChar(uint8_t(row / 2 + (row / 2 >= 31 ? 193 : 129)));
            // Shift-JIS leaves out 127 as a second byte, so the values from there to 157 move up
            // by one. Odd rows start at 159 and are not affected.
            b1 = b2 + (b2 >= 127 && b2 <= 157);
        }
        text += QChar(b1);
    }
    return text;
}

// The TIFF structure that starts at P.
class TDirectories
{
public:
    TDirectories(QByteArrayView bytes, qint64 P) : file(bytes), P(P), motorola(file.Part(P, 2) == "MM") {}

    TExifInfo Read()
    {
        // The header names the first directory at its byte 4.
        Join(Number(P + 4, 4));
        // Apply and Join append to the list inside this loop, so it needs an index; iterators
        // would become invalid. Directories linked from entries are queued before the next one in
        // the chain, and for most fields the entry read last wins.
        for (std::size_t i = 0; i < directories.size() && directories[i] + 2 <= file.Length(); ++i) {
            qint64 at = directories[i] + 2;
            // The count may promise more entries than the file has, so the end of the file stops
            // the loop too. Afterwards `at` stands on the link to the next directory, where 0
            // means none.
            for (int left = int(Number(at - 2, 2)); left > 0 && at < file.Length(); --left, at += 12)
                Apply(at, i == 0);
            if (const uint32_t next = Number(at, 4))
                Join(next);
        }
        return info;
    }

private:
    // Builds the number from its highest byte down. The bytes 01 02 give 258 in a big-endian file
    // and 513 in a little-endian one; bytes behind the end count as 0.
    uint64_t Number(qint64 at, int size) const
    {
        uint64_t value = 0;
        for (int i = 0; i < size; ++i)
            value = value << 8 | file.Byte(at + (motorola ? i : size - 1 - i));
        return value;
    }

    // Adds a directory to read. The limit ends a chain of directories that runs in a circle.
    void Join(uint32_t offset)
    {
        if (directories.size() < 13)
            directories.push_back(P + offset);
    }

    TDatas ReadTagValue(qint64 entry, int type) const
    {
        constexpr int Sizes[] = {8, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};
        const int size = Sizes[type <= tyDouble ? type : 0];
        // Up to 4 bytes stand in the entry itself, more lie at an offset from P. One 16-bit number
        // is inside, a fraction of 8 bytes is not.
        const qint64 count = Number(entry + 4, 4),
                     at = count * size > 4 ? P + Number(entry + 8, 4) : entry + 8;
        const auto fraction = [](qint64 n, qint64 d) {
            return TDatas{d ? double(n) / d : 0, 0, QString("%1/%2").arg(n).arg(d)};
        };
        QByteArray bytes;
        // Only types of single bytes are collected. The limit of 255 keeps a damaged count from
        // running for billions of rounds, and it also cuts longer texts.
        for (int i = 0; size == 1 && i < std::min<qint64>(count, 255); ++i)
            bytes += char(file.Byte(at + i));
        const uint64_t value = Number(at, size);
        switch (type) {
        case tyByte:
        case tyShort:
        case tyLong:
            return {0, 0, {}, uint32_t(value)};
        case tyAscii:
            return {0, 0, WithoutZeros(bytes)};
        case tyUndefined:
            // Such bytes may contain zeros and binary data, which a plain text would lose; the
            // users of Text decode the digits again.
            return {0, 0, bytes.toHex().toUpper()};
        case tyRational:
            return fraction(Number(at, 4), Number(at + 4, 4));
        case tySignedRational:
            // The casts bring back the sign: 0xFFFFFFFF becomes -1.
            return fraction(int32_t(Number(at, 4)), int32_t(Number(at + 4, 4)));
        case tySignedByte:
        case tySignedLong:
            return {0, int32_t(value), {}};
        case tySignedShort:
            return {0, int16_t(value), {}};
        case tyFloat:
            return {std::bit_cast<float>(uint32_t(value)), 0, {}};
        case tyDouble:
            return {std::bit_cast<double>(value), 0, {}};
        }
        return {};
    }

    // The first 8 bytes, 16 digits, name the encoding and are padded with zeros. An unknown name
    // gives an empty text, which AddComment leaves out.
    QString DecodeUserComment(const QString& digits) const
    {
        const QString code = HexToText(digits.left(16)).toLower();
        const QByteArray bytes = QByteArray::fromHex(digits.mid(16).toLatin1());
        if (code != "unicode")
            return code == "ascii" ? WithoutZeros(bytes) : code == "jis" ? JisText(bytes) : QString();
        // The two bytes of a character stand in the opposite order to those of the file's numbers.
        QString text;
        // The bytes 41 00 in a big-endian file, or 00 41 in a little-endian one, give "A". An odd
        // last byte is dropped.
        for (qsizetype i = 0; i + 1 < bytes.size(); i += 2)
            text += QChar(uint8_t(bytes[i + !motorola]), uint8_t(bytes[i + motorola]));
        return text;
    }

    // Each entry adds a line of its own. Only undefined bytes carry the name of an encoding;
    // numbers are written out and other texts are taken as they are.
    void AddComment(const TDatas& data, int type)
    {
        if (type == tyByte || type == tyShort || type == tyLong)
            info.UserComment << QString::number(data.UnsignedInt);
        else if (type == tySignedByte || type == tySignedShort || type == tySignedLong)
            info.UserComment << QString::number(data.SignedInt);
        else if (type == tyFloat || type == tyDouble)
            info.UserComment << NumberText(data.FloatValue);
        else if (type != tyUndefined)
            info.UserComment << data.Text;
        else if (const QString line = DecodeUserComment(data.Text); !line.isEmpty())
            info.UserComment << line;
    }

    // `main`: the entry stands in the first directory.
    void Apply(qint64 entry, bool main)
    {
        const int tag = int(Number(entry, 2)), type = int(Number(entry + 2, 2));
        const TDatas data = ReadTagValue(entry, type);
        // Stays 0 for types that do not fill UnsignedInt, such as texts and fractions.
        const int32_t number = int32_t(data.UnsignedInt);
        const TExifRational rational{data.Text, data.FloatValue};
        if (Texts.contains(tag))
            info.*Texts.at(tag) = data.Text;
        if (Rationals.contains(tag))
            info.*Rationals.at(tag) = rational;
        if (Named.contains(tag))
            info.*Named.at(tag).first = {NameOf(number, Named.at(tag).second), number};
        // Fills a field only while it is 0, so 4097 and 4098 do not replace a size from 40962 and
        // 40963, which overwrite.
        const auto once = [=](int32_t& field) { field = field ? field : number; };
        TExifStringValue& unit = main ? info.ResolutionUnit : info.ThmResolutionUnit;
        // clang-format off
        switch (tag) {
        // Decides where 4097 and 4098 go, so this entry has to come before them. The flag stays
        // set for later directories until another entry with tag 1 changes it.
        case 1: thumbnail = data.Text.toUpper() == "THM"; break;
        case 256: info.ThmImageWidth = number; break;
        case 257: info.ThmImageHeight = number; break;
        case 274:
            // Larger numbers have no name in the enumeration and leave the field as it was.
            if (data.UnsignedInt <= eoLeftBottom)
                (main ? info.Orientation : info.ThmOrientation) = TExifOrientation(number);
            break;
        case 277: info.SamplesPerPixel = uint16_t(number); break;
        case 282: (main ? info.XResolution : info.ThmXResolution) = rational; break;
        case 283: (main ? info.YResolution : info.ThmYResolution) = rational; break;
        case 284: info.PlanarConfiguration = uint16_t(number); break;
        // An unknown unit replaces the number but keeps the name found earlier.
        case 296: unit = {NameOf(number, Units, unit.Text), number}; break;
        case 513: info.JpegInterchangeFormat = data.UnsignedInt; break;
        case 514: info.JpegInterchangeLength = data.UnsignedInt; break;
        case 4097: once(thumbnail ? info.ThmImageWidth : info.ImageWidth); break;
        case 4098: once(thumbnail ? info.ThmImageHeight : info.ImageHeight); break;
        case 34665:
        // The value is the offset of another directory, which Read reaches after this one.
        case 40965: Join(data.UnsignedInt); break;
        case 34855: info.ISOSpeedRating = uint16_t(number); break;
        case 36864: info.ExifVersion = HexToText(data.Text); break;
        case 37382: info.SubjectDistance = data.SignedInt; break;
        // Takes the offset from the entry because `data` only has the bytes it leads to; adding P
        // makes it a position in the file.
        case 37500: info.MakerNotePosition = uint32_t(P + Number(entry + 8, 4)); break;
        case 37510: AddComment(data, type); break;
        case 40960: info.FlashPixVersion = HexToText(data.Text); break;
        case 40962: info.ImageWidth = number; break;
        case 40963: info.ImageHeight = number; break;
        // Shares its field with 34855; the entry read later decides.
        case 41493: info.ISOSpeedRating = uint16_t(Round(data.FloatValue)); break;
        }
        // clang-format on
    }

    // Only a view: the bytes must outlive this object.
    const TByteReader file;
    const qint64 P;
    const bool motorola; // big-endian
    // Positions in the file, with P already added.
    std::vector<qint64> directories;
    bool thumbnail = false;
    TExifInfo info;
};
}

std::optional<TExifInfo> ReadExifInfo(const QString& ImageFileName, int SearchRange)
{
    QFile file(ImageFileName);
    const QByteArray bytes = OpenToRead(file) && file.peek(2) == "\xFF\xD8" ? ReadWhole(file) : QByteArray();
    // The search begins behind the two bytes that open a JPEG. The extra byte lets a marker start
    // at the last place in range. A plain JFIF segment of 18 bytes in front puts the marker at 20,
    // within the default range of 32.
    const qsizetype marker = bytes.left(qsizetype(SearchRange) + 1).indexOf("\xFF\xE1", 2);
    // Behind the marker and the length, 2 bytes each, stands "Exif" with two zeros. The comparison
    // ends at the first zero and ignores case.
    if (marker < 0 || qstricmp(bytes.mid(marker + 4, 6).constData(), "exif") != 0)
        return {};
    // Skips marker, length and name, 2 + 2 + 6 bytes, to the TIFF header: a marker at 20 gives P =
    // 30.
    return TDirectories(bytes, marker + 10).Read();
}
