// Strips of rows are filtered and deflated side by side. Each ends on a byte, so they join into one stream.

#include "codecs/png.h"

#include "platform/numbers.h"

#include <QScopeGuard>
#include <QtEndian>

#include <algorithm>
#include <span>
#include <vector>
#include <zlib.h>

namespace
{
using TBytes = std::vector<uint8_t>;

// The values are those that PNG stores in its IHDR chunk, so they must not be renumbered.
enum TColorType : uint8_t
{
    ctGrey = 0,
    ctColor = 2,
    ctIndexed = 3,
    ctColorAndAlpha = 6
};

// PNG's own numbers, written as the first byte of each row.
enum TFilter : uint8_t
{
    ftNone = 0,
    ftPaeth = 4
};

QByteArray BigEndian(uint32_t value)
{
    const quint32_be stored(value);
    return {reinterpret_cast<const char*>(&stored), 4};
}

QByteArray Chunk(const char* type, const QByteArray& data)
{
    // The checksum covers type and data, but the length counts the data alone. An empty chunk
    // therefore takes 12 bytes.
    const QByteArray body = type + data;
    return BigEndian(data.size()) + body +
           BigEndian(crc32_z(0, reinterpret_cast<const Bytef*>(body.data()), body.size()));
}

TColorType ColorType(const TBitmap& bitmap)
{
    // Depths of 15 and 16 never get here, as WritePng widens them first. An 8-bit bitmap with the
    // grey palette is stored as grey and needs no PLTE chunk.
    if (bitmap.Bits() > 8)
        return bitmap.Bits() == 32 ? ctColorAndAlpha : ctColor;
    return bitmap.Bits() == 8 && bitmap.Palette() == TBitmap::GreyPalette() ? ctGrey : ctIndexed;
}

// Swaps blue and red and leaves a fourth byte in place. `size` must be a multiple of Step, or the
// last round would run past the row.
template <int Step> [[gnu::always_inline]] inline void RedFirst(uint8_t* to, const uint8_t* from, size_t size)
{
    for (size_t i = 0; i < size; i += Step)
        for (int c = 0; c < Step; ++c)
            to[i + c] = from[i + (c < 3 ? 2 - c : c)];
}

// A row with its channels in the file's order.
KV_FAST void StoreRow(uint8_t* __restrict to, const uint8_t* __restrict from, size_t size, int bits)
{
    if (bits == 24)
        RedFirst<3>(to, from, size);
    else if (bits == 32)
        RedFirst<4>(to, from, size);
    else
        std::copy_n(from, size, to);
}

// Both rows have `step` zeros before their first byte.
KV_FAST void Paeth(uint8_t* __restrict to, const uint8_t* row, const uint8_t* above, size_t size, int step)
{
    for (size_t i = 0; i < size; ++i) {
        // The neighbours are a to the left, b above and c above left. The one closest to a + b - c
        // is subtracted, with ties going to a, then b. For a = 10, b = 20, c = 12 the distances
        // are 8, 2 and 6, so b is taken and a byte of 23 is stored as 3; negative differences wrap
        // to 8 bits.
        const int16_t a = row[i - step], b = above[i], c = above[i - step];
        const int16_t pa = std::abs(b - c), pb = std::abs(a - c), pc = std::abs(a + b - 2 * c);
        to[i] = row[i] - (pa <= pb && pa <= pc ? a : pb <= pc ? b : c);
    }
}

// Gives the rows from `first` up to but not including `last`, each led by its filter byte. ftPaeth
// needs at least 8 bits a pixel, which BestPacking ensures by leaving indexed pictures unfiltered.
TBytes Filtered(const TBitmap& bitmap, int first, int last, TFilter filter)
{
    // As wide as the largest pixel, so that the first pixel of a row finds zeros to its left.
    constexpr int Margin = 4;
    const size_t size = bitmap.RowBytes();
    TBytes result((size + 1) * (last - first)), row(Margin + size), above(Margin + size);
    // The row above comes from the bitmap and not from the previous strip's result, which lets
    // strips be filtered in any order. Above the top row it stays all zeros, as PNG demands.
    if (first > 0)
        StoreRow(&above[Margin], bitmap.Row(first - 1), size, bitmap.Bits());
    for (int y = first; y < last; ++y) {
        uint8_t* const line = &result[(size + 1) * (y - first)];
        line[0] = filter;
        StoreRow(filter == ftNone ? line + 1 : &row[Margin], bitmap.Row(y), size, bitmap.Bits());
        if (filter == ftPaeth)
            Paeth(line + 1, &row[Margin], &above[Margin], size, bitmap.Bits() / 8);
        // The row just read becomes the one above the next, and the older buffer is reused.
        row.swap(above);
    }
    return result;
}

// Raw deflate blocks that leave the stream open.
QByteArray Deflated(const TBytes& bytes, int strategy)
{
    z_stream stream{};
    // Negative window bits leave out zlib's header and checksum, which WritePng adds once for the
    // joined stream.
    if (deflateInit2(&stream, 4, Z_DEFLATED, -MAX_WBITS, 8, strategy) != Z_OK)
        throw std::bad_alloc();
    const QScopeGuard end([&] { deflateEnd(&stream); });
    constexpr int FlushMark = 16;
    // deflateBound doesn't reckon with the flush, hence the extra bytes. With room for everything,
    // a single call to deflate is enough.
    QByteArray packed(deflateBound(&stream, bytes.size()) + FlushMark, Qt::Uninitialized);
    stream.next_in = const_cast<Bytef*>(bytes.data());
    stream.avail_in = bytes.size();
    stream.next_out = reinterpret_cast<Bytef*>(packed.data());
    stream.avail_out = packed.size();
    // The flush ends on a whole byte without marking a last block, so the next strip can follow
    // directly.
    deflate(&stream, Z_SYNC_FLUSH);
    packed.truncate(stream.total_out);
    return packed;
}

struct TPacking
{
    TFilter Filter;
    int Strategy;
};

// Chooses by a few rows from the middle of the strip. Photos do best when only runs are packed (Z_RLE), which
// is also fastest; drawings and texts gain from the search for repeated patterns.
TPacking BestPacking(const TBitmap& bitmap, int first, int last)
{
    // Palette indices are no amounts, so differences between neighbours would gain little.
    if (ColorType(bitmap) == ctIndexed)
        return {ftNone, Z_DEFAULT_STRATEGY};
    // A strip of 160 rows from 0 gives 10 rows starting at 75.
    const int rows = std::max(1, (last - first) / 16), top = (first + last - rows) / 2;
    const TBytes plain = Filtered(bitmap, top, top + rows, ftNone),
                 paeth = Filtered(bitmap, top, top + rows, ftPaeth);
    const auto runs = Deflated(paeth, Z_RLE).size(), matches = Deflated(paeth, Z_FILTERED).size();
    if (Deflated(plain, Z_DEFAULT_STRATEGY).size() < std::min(runs, matches))
        return {ftNone, Z_DEFAULT_STRATEGY};
    // A nearly uniform sample says little about the rest, and the search is fast on such rows.
    const bool busy = size_t(runs) * 8 > paeth.size();
    // Runs are accepted when up to 2 percent larger: against 1000 bytes for matches, 1020 still
    // choose Z_RLE and 1021 don't. The sample must also keep more than an eighth of its size.
    return {ftPaeth, busy && runs * 100 <= matches * 102 ? Z_RLE : Z_FILTERED};
}

// What a thread leaves behind for one strip. Size counts the filtered bytes, not the packed ones,
// because joining the checksums needs it.
struct TStrip
{
    QByteArray Chunk;
    uLong Adler = 0; // of the filtered bytes
    size_t Size = 0;
};

constexpr qsizetype FirstChunk = 8;

// Adds length, type and checksum, 4 bytes each, to the data: an IHDR at 8 with 13 bytes leads to
// 33. The four length bytes must lie inside the file, but the result may lie beyond its end.
qsizetype BehindChunk(QByteArrayView file, qsizetype at)
{
    return at + 12 + qsizetype(qFromBigEndian<quint32>(file.data() + at));
}

// The offset of a chunk that stands before the pixels; -1 when there is none.
qsizetype FindChunk(QByteArrayView file, QByteArrayView type)
{
    // Each step advances by at least 12, so the walk ends. Only the first 12 bytes of a found
    // chunk are sure to be there; its data may be cut off.
    qsizetype at = FirstChunk;
    while (file.startsWith("\x89PNG") && at + 12 <= file.size() && file.sliced(at + 4, 4) != "IDAT") {
        if (file.sliced(at + 4, 4) == type)
            return at;
        at = BehindChunk(file, at);
    }
    return -1;
}

QByteArray Head(const TBitmap& bitmap, int dpi)
{
    // Bits per channel and colour type, then zeros for compression, filter method and no
    // interlacing. Both 24 and 32 bits store a depth of 8.
    const char format[] = {char(std::min(bitmap.Bits(), 8)), char(ColorType(bitmap)), 0, 0, 0};
    QByteArray head =
        "\x89PNG\r\n\x1A\n" + Chunk("IHDR", BigEndian(bitmap.Width()) + BigEndian(bitmap.Height()) +
                                                QByteArray(format, sizeof format));
    if (ColorType(bitmap) == ctIndexed) {
        QByteArray colors;
        for (int i = 0; i < 1 << bitmap.Bits(); ++i) {
            const TPixel color = PixelOf(bitmap.Palette()[i]);
            colors.append(color.r).append(color.g).append(color.b);
        }
        head += Chunk("PLTE", colors);
    }
    // 96 dpi gives 3779.5 and is stored as 3780; the closing 1 names the metre as unit. A dpi of 0
    // writes no chunk.
    if (const int permetre = HalfUp(dpi / 0.0254); permetre > 0)
        head += Chunk("pHYs", BigEndian(permetre) + BigEndian(permetre) + '\1');
    return head;
}
}

QByteArray WritePng(const TBitmap& bitmap, int dpi, int threads)
{
    if (bitmap.Empty())
        return {};
    // PNG has no such depths, so a widened copy is written instead.
    if (bitmap.Bits() == 15 || bitmap.Bits() == 16) {
        TBitmap wide = bitmap;
        wide.SetBits(24);
        return WritePng(wide, dpi, threads);
    }
    constexpr size_t StripBytes = 1 << 20;
    // At 5760 bytes a row this gives 183 rows, and 1080 rows make 6 strips. The added 1 keeps at
    // least one row where a row exceeds a strip.
    const int height = int(StripBytes / bitmap.RowBytes()) + 1;
    std::vector<TStrip> strips((bitmap.Height() - 1) / height + 1);
    // Each index is written by one thread only, so the strips need no lock.
    RunStrips(int(strips.size()), 1, threads, [&](int from, int to) {
        for (int i = from; i < to; ++i) {
            const int first = i * height, last = std::min(first + height, bitmap.Height());
            const TPacking packing = BestPacking(bitmap, first, last);
            const TBytes bytes = Filtered(bitmap, first, last, packing.Filter);
            // The zlib header belongs to the stream as a whole, so only the first strip carries
            // it.
            const char* const opening = i == 0 ? "\x78\x5E" : "";
            strips[i] = {Chunk("IDAT", opening + Deflated(bytes, packing.Strategy)),
                         adler32_z(1, bytes.data(), bytes.size()), bytes.size()};
        }
    });

    uLong adler = 1;
    qsizetype size = 0;
    for (const TStrip& strip : strips) {
        // Strips must be joined in picture order, starting from 1, the checksum of no bytes.
        adler = adler32_combine(adler, strip.Adler, strip.Size);
        size += strip.Chunk.size();
    }
    // An empty last block that closes the stream the strips left open. The length is given because
    // the second byte is zero.
    const QByteArray lastblock("\3\0", 2);
    const QByteArray tail = Chunk("IDAT", lastblock + BigEndian(adler)) + Chunk("IEND", {});
    QByteArray file = Head(bitmap, dpi);
    file.reserve(file.size() + size + tail.size());
    // Each strip is released once appended, which keeps the peak of memory down.
    for (TStrip& strip : strips)
        file += std::exchange(strip.Chunk, {});
    file += tail;
    return file;
}

// Follows the stated lengths up to IEND; a chunk that claims more than the file holds leaves `at`
// behind the end. Content without the PNG signature passes if it has at least 8 bytes.
bool HoldsItsChunks(QByteArrayView file)
{
    qsizetype at = FirstChunk;
    while (file.startsWith("\x89PNG") && at + 12 <= file.size() && file.sliced(at + 4, 4) != "IEND")
        at = BehindChunk(file, at);
    return at <= file.size();
}

bool IsAnimatedPng(QByteArrayView file)
{
    return FindChunk(file, "acTL") >= 0;
}

std::optional<QRgba64> TakeDeepKey(QByteArray& file)
{
    // Signature, chunk head, width and height take 8 bytes each, which puts the depth at 24.
    constexpr int DepthAt = 24, ColorTypeAt = 25, KeySize = 6;
    const qsizetype at = FindChunk(file, "tRNS"), end = at < 0 ? -1 : BehindChunk(file, at);
    // Testing `at` first also ensures that the two header bytes exist. Other depths and colour
    // types keep their chunk for Qt to handle.
    if (at <= ColorTypeAt || end > file.size() || file[DepthAt] != 16 || file[ColorTypeAt] != ctColor)
        return {};
    const QByteArray chunk = file.sliced(at, end - at);
    // Removed even when its size is wrong, in which case no key is returned.
    file.remove(at, chunk.size());
    if (chunk.size() != 12 + KeySize)
        return {};
    const auto value = [&](int channel) { return qFromBigEndian<quint16>(chunk.data() + 8 + 2 * channel); };
    return qRgba64(value(0), value(1), value(2), 0xFFFF);
}

void ClearColor(QImage& image, QRgba64 key)
{
    // This format isn't premultiplied, so a cleared pixel keeps its colour. The key carries full
    // alpha, so only opaque pixels match.
    image.convertTo(QImage::Format_RGBA64);
    for (int y = 0; y < image.height(); ++y)
        for (QRgba64& pixel : std::span(reinterpret_cast<QRgba64*>(image.scanLine(y)), image.width()))
            if (pixel == key)
                pixel.setAlpha(0);
}
