/*
 * Decodes the bytes of a TGA file into a bitmap of 24 or 32 bits. ReadTga checks the header,
 * locates the palette and the pixels behind it and has Unpacked expand them when they are stored
 * as runs. It then walks the bitmap from the top left and fetches each pixel from wherever the
 * file's orientation puts it. ColorAt decodes colours from the pixel data and from the palette
 * alike.
 */
#include "codecs/tga.h"

#include "codecs/bytes.h"

namespace
{
constexpr int HeaderSize = 18;

// A colour of 15, 16, 24 or 32 bits.
TPixel32 ColorAt(QByteArrayView data, qsizetype at, int depth)
{
    if (depth > 16)
        return {uint8_t(data[at]), uint8_t(data[at + 1]), uint8_t(data[at + 2]),
                uint8_t(depth == 32 ? data[at + 3] : 255)};
    // Five bits per channel, scaled so that 31 becomes 255 and 16 becomes 131. The top bit is
    // ignored.
    const int value = TByteReader(data).Word(at);
    const auto channel = [&](int shift) { return uint8_t((value >> shift & 31) * 255 / 31); };
    return {channel(0), channel(5), channel(10), 255};
}

// Unpacks runs of pixels. A byte before each run holds its length and whether it repeats a single pixel.
std::optional<QByteArray> Unpacked(QByteArrayView data, qint64 size, int pixelbytes)
{
    // A run gives fewer than 128 bytes for each byte it takes, so a size beyond that cannot be
    // reached. Checking first avoids reserving memory for a false header.
    if (size / 128 > data.size())
        return {};
    QByteArray pixels;
    // The last run may go past `size`, hence the extra room.
    pixels.reserve(size + 128 * pixelbytes);
    while (pixels.size() < size) {
        if (data.isEmpty())
            return {};
        // 130 repeats the next pixel three times; 2 announces three separate pixels.
        const int count = (uint8_t(data[0]) & 127) + 1;
        const bool repeated = uint8_t(data[0]) & 128;
        const qsizetype used = repeated ? pixelbytes : count * pixelbytes;
        if (data.size() <= used)
            return {};
        for (int i = 0; i < (repeated ? count : 1); ++i)
            pixels.append(data.sliced(1, used));
        data = data.sliced(1 + used);
    }
    return pixels;
}
}

std::optional<TBitmap> ReadTga(QByteArrayView file)
{
    enum TKind
    {
        Indexed = 1,
        Colors,
        Greys
    };
    if (file.size() <= HeaderSize)
        return {};
    const TByteReader head(file);
    const int kind = head.Byte(2) & 7, depth = head.Byte(16), bytes = (depth + 7) / 8, flags = head.Byte(17);
    const bool packed = head.Byte(2) & 8, fromright = flags & 16, fromtop = flags & 32;
    const int width = head.Word(12), height = head.Word(14);
    const int first = head.Word(3), colors = head.Byte(1) ? head.Word(5) : 0, colordepth = head.Byte(7);
    const auto iscolor = [](int bits) { return bits == 15 || bits == 16 || bits == 24 || bits == 32; };
    if (width == 0 || height == 0 || head.Byte(2) > 11 || (colors > 0 && !iscolor(colordepth)) ||
        !(kind == Colors ? iscolor(depth) : (kind == Greys || (kind == Indexed && colors > 0)) && depth == 8))
        return {};

    const int colorbytes = (colordepth + 7) / 8;
    // The palette is skipped even where the pixels do not use it. As `start` must lie inside the
    // file, later palette lookups do too.
    const qint64 palette = HeaderSize + head.Byte(0), start = palette + qint64(colors) * colorbytes;
    const qint64 size = qint64(width) * height * bytes;
    if (start >= file.size())
        return {};
    QByteArrayView data = file.sliced(start);
    // Declared out here because `data` points into it until the last pixel is read.
    std::optional<QByteArray> unpacked;
    if (packed) {
        unpacked = Unpacked(data, size, bytes);
        data = unpacked ? QByteArrayView(*unpacked) : QByteArrayView();
    }
    if (data.size() < size)
        return {};

    const auto pixelat = [&](qint64 at) -> TPixel32 {
        if (kind == Colors)
            return ColorAt(data, at, depth);
        const int value = uint8_t(data[at]);
        if (kind == Greys)
            return {uint8_t(value), uint8_t(value), uint8_t(value), 255};
        // The palette may begin at an index above 0. Indices outside it become opaque black.
        const int entry = value - first;
        return entry >= 0 && entry < colors ? ColorAt(file, palette + entry * colorbytes, colordepth)
                                            : TPixel32{0, 0, 0, 255};
    };
    constexpr int AlphaBits = 15;
    const bool alpha = kind == Colors && depth == 32 && (flags & AlphaBits);
    TBitmap bitmap = TBitmap::Raw(width, height, alpha ? 32 : 24);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            // Rows run from the bottom unless flagged: with 100 rows, y = 0 reads row 99.
            const qint64 row = fromtop ? y : height - 1 - y, column = fromright ? width - 1 - x : x;
            const TPixel32 pixel = pixelat((row * width + column) * bytes);
            if (alpha)
                bitmap.Pixels32(y)[x] = pixel;
            else
                bitmap.Pixels(y)[x] = {pixel.b, pixel.g, pixel.r};
        }
    return bitmap;
}
