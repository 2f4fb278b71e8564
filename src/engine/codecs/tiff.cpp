/*
 * Checks and repairs the picture that Qt's reader made of a TIFF page, above all its alpha.
 * CorrectTiff looks at the page's tags through TPage and decides whether the picture can stay as
 * it is. Where it needs the stored samples, TPage puts a small TIFF header in front of the file
 * that describes the same strips or tiles as a wide grey picture. Qt's reader then does the
 * unpacking, and the alpha is picked from the raw bytes.
 */
#include "codecs/tiff.h"

#include "codecs/bytes.h"
#include "codecs/exif.h"

#include <QBuffer>
#include <QImageReader>

#include <algorithm>
#include <span>

namespace
{
// These are values of several different tags, which is why one number has several names.
enum
{
    BlackIsZero = 1, // 0 when white is
    Rgb = 2,
    Palette = 3,
    Inks = 5,
    Associated = 1,
    SeparatePlanes = 2,
    Unpacked = 1,
    PackBits = 32773,
    Differences = 2 // but not with these two
};

// The tags that say how the bytes of a page are stored.
constexpr int Width = 256, Height = 257, Compression = 259, BitOrder = 266, Strips = 273, StripHeight = 278,
              StripSizes = 279, TileWidth = 322, TileHeight = 323, Tiles = 324, TileSizes = 325;
constexpr int Storage[] = {Width,      Height,    Compression, BitOrder, Strips,   StripHeight,
                           StripSizes, TileWidth, TileHeight,  Tiles,    TileSizes};
// Kept out of Storage: on the grey page, differences would be undone between neighbouring bytes
// instead of between equal samples of neighbouring pixels. Samples undoes them itself.
constexpr int Predictor = 317;

std::vector<quint32> Numbers(const TExifItem& item)
{
    std::vector<quint32> numbers;
    const TByteReader value(item.Value);
    const int size = item.Type == 3 ? 2 : 4;
    for (qint64 at = 0; at + size <= value.Length(); at += size)
        numbers.push_back(size == 2 ? value.Word(at) : value.Size(at));
    return numbers;
}

// Type 4 has 32 bits for each number, which leaves room for widths and offsets that Described
// enlarges.
TExifItem Item(int id, const std::vector<quint32>& numbers)
{
    TExifItem item{uint16_t(id), 4};
    for (const quint32 number : numbers)
        PutNumbers<quint32>(item.Value, {number});
    return item;
}

class TPage
{
    const QByteArrayView file;
    const std::vector<TExifItem> items;

public:
    TPage(QByteArrayView file, int page) : file(file), items(ReadTiffPage(file, page)) {}

    // The first number under a tag.
    int Value(int id, int otherwise) const
    {
        const auto item = std::ranges::find(items, id, &TExifItem::Id);
        const auto numbers = item == items.end() ? std::vector<quint32>() : Numbers(*item);
        return numbers.empty() ? otherwise : int(numbers.front());
    }

    // These initialisers call Value, which searches `items`, so they must stay declared after it.
    const int samples = Value(exSamplesPerPixel, 1), depth = Value(exBitsPerSample, 1);
    const bool apart = samples > 1 && Value(exPlanarConfiguration, 1) == SeparatePlanes;

    // Each row holds all samples of its pixels, cut to 8 bits. Null when Qt's reader cannot unpack the bytes.
    QImage Samples(QSize size) const
    {
        if (apart || samples > 0xFFFF || (depth != 8 && depth != 16))
            return {};
        const int bytes = depth / 8;
        QImage stored = Stored(bytes * samples);
        // Compared in 64 bits so that the product cannot overflow. The loops below rely on rows of
        // exactly this length.
        if (stored.height() != size.height() || stored.width() != qint64(bytes) * samples * size.width())
            return {};
        const int packing = Value(Compression, Unpacked);
        const bool differences =
            Value(Predictor, 1) == Differences && packing != Unpacked && packing != PackBits;
        // The grey page has 8-bit samples, so the two bytes of a 16-bit sample arrive in the
        // file's own order and are joined here.
        const bool big = file.startsWith("MM");
        // Differences start afresh at the left edge of each tile; strips span the whole width.
        const int run = std::max(1, Value(TileWidth, size.width()));
        std::vector<quint16> values(samples);
        for (int y = 0; y < size.height(); ++y) {
            uchar* const row = stored.scanLine(y);
            // The row is rewritten in place. This works because `to` never overtakes `from`: each
            // sample is read before its single byte is written.
            const uchar* from = row;
            uchar* to = row;
            for (int x = 0; x < size.width(); ++x)
                for (quint16& value : values) {
                    const quint16 read = bytes == 1 ? *from
                                         : big      ? qFromBigEndian<quint16>(from)
                                                    : qFromLittleEndian<quint16>(from);
                    // Sums wrap around as the differences require: with 8 bits, 250 + 10 gives
                    // 260, of which 4 is kept.
                    value = differences && x % run > 0 ? value + read : read;
                    *to++ = uchar(value >> (depth - 8));
                    from += bytes;
                }
        }
        return stored;
    }

private:
    // Lets Qt's reader unpack the page as a grey picture that has `step` pixels for each of its own.
    QImage Stored(int step) const
    {
        // The first call only measures the description. Its length does not depend on the shift,
        // since each number takes four bytes, so the second call can use it. After 200 bytes of
        // description, a strip at 8 is found at 208.
        QByteArray grey = Described(step, 0);
        grey = Described(step, quint32(grey.size())).append(file);
        QBuffer buffer(&grey);
        return QImageReader(&buffer, "tiff").read();
    }

    // The file itself starts `shift` bytes further on.
    QByteArray Described(int step, quint32 shift) const
    {
        constexpr int Prefix = 6; // behind its name, an EXIF block is a TIFF file
        std::vector<TExifItem> grey{Item(exBitsPerSample, {8}), Item(exPhotometric, {BlackIsZero})};
        for (const TExifItem& item : items) {
            if (!std::ranges::count(Storage, item.Id))
                continue;
            // A page of 100 pixels with three 16-bit samples has step 6 and becomes 600 grey
            // pixels wide. Heights and byte counts stay.
            std::vector<quint32> numbers = Numbers(item);
            for (quint32& number : numbers)
                if (item.Id == Width || item.Id == TileWidth)
                    number *= step;
                else if (item.Id == Strips || item.Id == Tiles)
                    number += shift;
            grey.push_back(Item(item.Id, numbers));
        }
        return WriteExif(grey).mid(Prefix);
    }
};
}

bool CorrectTiff(QByteArrayView file, int number, QImage& image)
{
    const TPage page(file, number);
    const int colors = page.Value(exPhotometric, 0), kind = page.Value(exExtraSamples, 0);
    const bool grey = colors <= BlackIsZero, premultiplied = kind == Associated;
    if (page.apart && (page.depth > 8 || grey))
        return false;
    // The reader mixes up grey and indexed pixels with more samples in tiles that reach beyond the picture.
    const bool mixed = page.samples > 1 && image.width() % std::max(1, page.Value(TileWidth, 1)) > 0;
    if (mixed && (colors == Palette || (grey && kind == 0)))
        return false;
    if (kind == 0 || colors == Rgb)
        return true;
    const auto format = premultiplied ? QImage::Format_ARGB32_Premultiplied : QImage::Format_ARGB32;
    // The alpha follows the four inks, or the single grey or index sample.
    const int alphaat = colors == Inks ? 4 : 1;
    const QImage samples = page.samples > alphaat ? page.Samples(image.size()) : QImage();
    // The alpha of grey pixels with 8 bits also stands in the byte that this format leaves unused.
    if (samples.isNull())
        return page.depth <= 8 && page.samples == 2 && (!premultiplied || colors == BlackIsZero) &&
               image.format() == QImage::Format_RGB32 && image.reinterpretAsFormat(format);
    bool opaque = true;
    image.convertTo(QImage::Format_ARGB32);
    for (int y = 0; y < image.height(); ++y) {
        const uchar* from = samples.constScanLine(y);
        for (QRgb& pixel : std::span(reinterpret_cast<QRgb*>(image.scanLine(y)), image.width())) {
            const int light = colors == BlackIsZero ? from[0] : 255 - from[0], alpha = from[alphaat];
            // Grey is rebuilt from the samples; other pixels keep the colour the reader found and
            // only get the alpha.
            pixel = grey ? qRgba(light, light, light, alpha) : (pixel & RGB_MASK) | QRgb(alpha) << 24;
            opaque = opaque && alpha == 255;
            from += page.samples;
        }
    }
    // Without transparency, premultiplied and plain colours are the same. Otherwise premultiplied
    // light from BlackIsZero is already in the form the format wants, so only the label changes.
    return opaque || !premultiplied || (colors == BlackIsZero && image.reinterpretAsFormat(format));
}
