/*
 * Wraps a bitmap as a Windows metafile, in the old 16-bit form or the enhanced one. StepsFor turns
 * the bitmap into one or two drawing steps, and each writer makes a record of every step. The
 * records are built first because the file headers in front of them state their total size, and
 * the longest record or their number.
 */
#include "platform/metafile.h"

#include "platform/bmp.h"
#include "platform/numbers.h"

#include <QtEndian>

namespace
{
constexpr quint32 CopyOver = 0xCC0020, AndInto = 0x8800C6, OrInto = 0xEE0086;

template <class T> void Put(QByteArray& out, T value)
{
    value = qToLittleEndian(value);
    out.append(reinterpret_cast<const char*>(&value), sizeof value);
}

struct TStep
{
    QByteArray dib;
    quint32 operation;
};

// A transparent colour takes two steps: a mask leaves the ground where it is white, then the picture is laid
// into the black rest.
std::vector<TStep> StepsFor(const TBitmap& bitmap, std::optional<TColor> transparent)
{
    // A BMP without its file header of 14 bytes is the form that the records hold.
    const auto dib = [](const TBitmap& picture) { return WriteBmp(picture).mid(14); };
    TBitmap picture = bitmap;
    // Comes before the comparison, so the transparent colour is matched against 24-bit colours.
    picture.SetBits(24);
    TBitmap mask(bitmap.Width(), bitmap.Height(), 1);
    mask.Fill(0);
    bool clear = false;
    for (int y = 0; transparent && y < picture.Height(); ++y) {
        for (int x = 0; x < picture.Width(); ++x) {
            if (ColorOf(picture.Pixel(x, y)) != *transparent)
                continue;
            picture.Pixels(y)[x] = {};
            // Where the bit is set, ground AND white OR black leaves the ground; elsewhere ground
            // AND black OR picture gives the picture.
            mask.Row(y)[x / 8] |= 128 >> x % 8;
            clear = true;
        }
    }
    // A colour that doesn't occur costs no second step.
    if (!clear)
        return {{dib(picture), CopyOver}};
    return {{dib(mask), AndInto}, {dib(picture), OrInto}};
}
}

QByteArray WriteWmf(const TBitmap& bitmap, std::optional<TColor> transparent)
{
    const int width = bitmap.Width(), height = bitmap.Height();
    // The format keeps sizes in signed words of 16 bits.
    if (bitmap.Empty() || width > 0x7FFF || height > 0x7FFF)
        return {};
    QByteArray records;
    quint32 longest = 0;
    const auto record = [&](quint16 function, std::initializer_list<int> words, const QByteArray& data = {}) {
        // Sizes count words of 16 bits: three for the size and the function, then the parameters
        // and the data, rounded up. Two parameters and 5 bytes make 3 + 2 + 3 = 8.
        const auto size = quint32(3 + words.size() + (data.size() + 1) / 2);
        longest = std::max(longest, size);
        Put(records, size);
        Put(records, function);
        for (const int word : words)
            Put(records, quint16(word));
        records.append(data);
        if (data.size() % 2)
            records.append('\0');
    };
    record(0x020B, {0, 0});
    // Parameters stand in reverse order of the GDI call, so height comes before width, here and in
    // the record of the picture.
    record(0x020C, {height, width});
    for (const TStep& step : StepsFor(bitmap, transparent))
        record(0x0F43,
               {int(step.operation & 0xFFFF), int(step.operation >> 16), 0, height, width, 0, 0, height,
                width, 0, 0},
               step.dib);
    // A record without function or parameters ends the file.
    record(0, {});

    QByteArray file;
    quint16 check = 0;
    for (const quint16 word : {0xCDD7, 0x9AC6, 0, 0, 0, width, height, 96, 0, 0}) {
        Put(file, word);
        // The checksum is the XOR of the ten words before it, so it must be put right after them.
        check ^= word;
    }
    Put(file, check);
    for (const quint16 word : {1, 9, 0x300})
        Put(file, word);
    // Again in words, without the 22 bytes of the placeable header before: 1000 bytes of records
    // give 9 + 500 = 509.
    Put(file, quint32(9 + records.size() / 2));
    Put(file, quint16(0));
    Put(file, longest);
    Put(file, quint16(0));
    return file + records;
}

QByteArray WriteEmf(const TBitmap& bitmap, std::optional<TColor> transparent)
{
    const int width = bitmap.Width(), height = bitmap.Height();
    if (bitmap.Empty())
        return {};
    QByteArray records;
    // The header and the end record count too: a plain picture gives 3, one with a transparent
    // colour 4.
    quint32 count = 2;
    for (const TStep& step : StepsFor(bitmap, transparent)) {
        constexpr quint32 Fixed = 80;
        // The number of palette entries as the DIB states it. Two entries make info 48 and let the
        // pixels start at 128; none make it 40 and 120.
        const int colors = qFromLittleEndian<qint32>(step.dib.data() + 32);
        const quint32 info = 40 + 4 * colors, bits = quint32(step.dib.size()) - info;
        for (const quint32 field : {81u,
                                    Fixed + info + bits,
                                    0u,
                                    0u,
                                    quint32(width - 1),
                                    quint32(height - 1),
                                    0u,
                                    0u,
                                    0u,
                                    0u,
                                    quint32(width),
                                    quint32(height),
                                    Fixed,
                                    info,
                                    Fixed + info,
                                    bits,
                                    0u,
                                    step.operation,
                                    quint32(width),
                                    quint32(height)})
            Put(records, field);
        records.append(step.dib);
        ++count;
    }
    for (const quint32 field : {14u, 20u, 0u, 16u, 20u})
        Put(records, field);

    // A device of 96 dots per inch, so that the size in hundredths of a millimetre gives the pixels back.
    constexpr quint32 Header = 88;
    // 96 pixels are an inch, thus 2540.
    const auto hundredths = [](int pixels) { return quint32(Round(pixels * 2540.0 / 96)); };
    QByteArray file;
    // These 22 fields make up the 88 bytes of Header. The device of 3840 by 2400 pixels measures
    // 1016 by 635 millimetres, which is 96 dots per inch both ways.
    for (const quint32 field : {1u,
                                Header,
                                0u,
                                0u,
                                quint32(width - 1),
                                quint32(height - 1),
                                0u,
                                0u,
                                hundredths(width),
                                hundredths(height),
                                0x464D4520u,
                                0x10000u,
                                quint32(Header + records.size()),
                                count,
                                1u,
                                0u,
                                0u,
                                0u,
                                3840u,
                                2400u,
                                1016u,
                                635u})
        Put(file, field);
    return file + records;
}
