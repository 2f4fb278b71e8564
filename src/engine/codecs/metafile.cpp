/*
 * Writes a bitmap as a WMF or EMF file that draws it with one or two stretch records. StepsFor
 * decides on the steps and supplies each one's pixels; the two writers wrap them in the records of
 * their format. Both collect the records first, because the header in front states their total
 * size.
 */
#include "codecs/metafile.h"

#include "codecs/bmp.h"
#include "codecs/bytes.h"
#include "codecs/metafile_codes.h"
#include "platform/numbers.h"

using namespace metafile;

namespace
{
struct TStep
{
    QByteArray dib;
    TOperation operation;
};

// A transparent colour takes two steps: a mask keeps the background where it is white and blackens the rest,
// then the picture is combined with the black.
std::vector<TStep> StepsFor(const TBitmap& bitmap, std::optional<TColor> transparent)
{
    // Cuts off the 14 bytes of the BMP file header, as the records hold the bitmap from its info
    // header on.
    const auto dib = [](const TBitmap& picture) { return WriteBmp(picture).mid(14); };
    TBitmap picture = bitmap;
    picture.SetBits(24);
    TBitmap mask(bitmap.Width(), bitmap.Height(), 1);
    mask.Fill(0);
    bool clear = false;
    for (int y = 0; transparent && y < picture.Height(); ++y) {
        for (int x = 0; x < picture.Width(); ++x) {
            if (ColorOf(picture.Pixel(x, y)) != *transparent)
                continue;
            // Black here makes the second step leave the background alone: 200 AND 255 OR 0 stays
            // 200. Elsewhere the mask is black, and 200 AND 0 OR 90 gives the picture's 90.
            picture.Pixels(y)[x] = {};
            mask.Row(y)[x / 8] |= 128 >> x % 8;
            clear = true;
        }
    }
    if (!clear)
        return {{dib(picture), CopyOver}};
    return {{dib(mask), AndInto}, {dib(picture), OrInto}};
}
}

QByteArray WriteWmf(const TBitmap& bitmap, std::optional<TColor> transparent)
{
    const int width = bitmap.Width(), height = bitmap.Height();
    // The format's coordinates are signed 16-bit numbers.
    if (bitmap.Empty() || width > 0x7FFF || height > 0x7FFF)
        return {};
    QByteArray records;
    qint64 longest = 0; // record, in words of 16 bits
    const auto record = [&](Wmf kind, std::initializer_list<qint64> words, const QByteArray& dib = {}) {
        // Sizes count words: two for the size itself, one for the kind, then the parameters. A
        // window origin takes 3 + 2 = 5.
        const qint64 size = 3 + std::ssize(words) + dib.size() / 2;
        longest = std::max(longest, size);
        PutNumbers<quint32>(records, {size});
        PutNumbers<quint16>(records, {qint64(kind)});
        PutNumbers<quint16>(records, words);
        records.append(dib);
    };
    record(Wmf::WindowOrigin, {0, 0});
    // WMF stores parameters in reverse order, so height precedes width and y precedes x.
    record(Wmf::WindowSize, {height, width});
    for (const auto& [dib, how] : StepsFor(bitmap, transparent))
        record(Wmf::StretchBitmap, {how, how >> 16, 0, height, width, 0, 0, height, width, 0, 0}, dib);
    record(Wmf::End, {});

    constexpr int Dpi = 96, HeaderWords = WmfHeaderSize / 2;
    // The XOR of the header's preceding words; those that are 0 change nothing and are left out.
    const qint64 check = PlaceableKey ^ PlaceableKey >> 16 ^ width ^ height ^ Dpi;
    QByteArray file;
    PutNumbers<quint32>(file, {PlaceableKey});
    PutNumbers<quint16>(file, {0, 0, 0, width, height, Dpi, 0, 0, check});
    PutNumbers<quint16>(file, {1, HeaderWords, 0x300}); // in memory, version 3
    PutNumbers<quint32>(file, {HeaderWords + records.size() / 2});
    PutNumbers<quint16>(file, {0, longest, longest >> 16, 0});
    return file + records;
}

QByteArray WriteEmf(const TBitmap& bitmap, std::optional<TColor> transparent)
{
    const int width = bitmap.Width(), height = bitmap.Height();
    if (bitmap.Empty())
        return {};
    const std::vector<TStep> steps = StepsFor(bitmap, transparent);
    QByteArray records;
    const auto put = [](QByteArray& out, std::initializer_list<qint64> fields) {
        PutNumbers<quint32>(out, fields);
    };
    for (const auto& [dib, how] : steps) {
        constexpr int Fixed = 80;
        // The header's field at 32 counts the colours, 4 bytes each: a count of 2 gives 40 + 8 =
        // 48.
        const int info = 40 + 4 * TByteReader(dib).Int(32); // the header and its colours
        // The three calls write 6 + 6 + 8 fields of 4 bytes, which are the 80 of `Fixed`. Bounds
        // include the last pixel, hence the - 1.
        put(records, {qint64(Emf::StretchBitmap), Fixed + dib.size(), 0, 0, width - 1, height - 1});
        put(records, {0, 0, 0, 0, width, height}); // the target's corner, the source
        // Offsets count from the start of the record: with 48 bytes of info, the pixels begin at
        // 128.
        put(records, {Fixed, info, Fixed + info, dib.size() - info, 0, how, width, height});
        records.append(dib);
    }
    put(records, {qint64(Emf::End), 20, 0, 16, 20});

    // A device of 96 dots per inch, so that the size in hundredths of a millimetre gives the pixels back.
    const auto hundredths = [](int pixels) { return Round(pixels * 2540.0 / 96); };
    QByteArray file;
    put(file, {qint64(Emf::Header), EmfHeaderSize, 0, 0, width - 1, height - 1});
    put(file, {0, 0, hundredths(width), hundredths(height)});
    // The record count includes the header and the end record, hence + 2.
    put(file, {EmfSignature, 0x10000, EmfHeaderSize + records.size(), std::ssize(steps) + 2, 1, 0, 0, 0});
    // 1016 mm are 40 inches and 3840 / 40 = 96; 635 mm are 25 inches and 2400 / 25 = 96. Both
    // pairs must keep to the 96 used for the size above.
    put(file, {3840, 2400, 1016, 635}); // the device in pixels and in millimetres
    return file + records;
}
