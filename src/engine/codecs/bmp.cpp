/*
 * Reads BMP files into bitmaps and writes bitmaps as BMP files. ReadBmp first has ReadHeader check
 * and normalise the header, then takes one of three ways: Unpack for run-length data, a plain copy
 * of rows whose layout the bitmap shares, or ReadFields for other channel masks. WriteBmp puts the
 * rows behind the head that BmpHead builds, so both must agree on the row size. Two further
 * helpers tidy the colour or alpha of 32-bit pictures.
 */
#include "codecs/bmp.h"

#include "codecs/bytes.h"
#include "platform/numbers.h"

#include <bit>
#include <cstring>
#include <span>

namespace
{
constexpr int FileHeader = 14, OldHeader = 12, InfoHeader = 40;
enum
{
    Uncompressed = 0,
    Rle8 = 1,
    Rle4 = 2,
    BitFields = 3,
    AlphaBitFields = 6
};

// The fields palette and pixels are offsets from the start of the file, and entry is the size of
// one palette colour in bytes. ReadHeader makes width and height positive and moves the sign of
// the height into topdown.
struct THeader
{
    int width, height, bits, compression = Uncompressed, dpi = 0;
    bool topdown = false;
    int masks[4] = {}; // red, green, blue, alpha
    qint64 palette, colors, entry, pixels;
};

std::optional<THeader> ReadHeader(QByteArrayView file)
{
    if (file.size() < FileHeader + OldHeader || !file.startsWith("BM"))
        return {};
    const TByteReader bytes(file);
    const qint64 size = bytes.Size(FileHeader);
    THeader header;
    // These are 64 bits wide so that std::abs also works for the smallest 32-bit height.
    qint64 width, height;
    if (size == OldHeader) {
        width = bytes.Word(18);
        height = bytes.Word(20);
        header.bits = bytes.Word(24);
        header.colors = 0;
    } else {
        if (size < InfoHeader || FileHeader + size > file.size())
            return {};
        width = bytes.Int(18);
        height = bytes.Int(22);
        header.bits = bytes.Word(28);
        header.compression = bytes.Int(30);
        // The file counts dots per metre: 2835 * 0.0254 gives 72 dpi.
        header.dpi = Round(bytes.Int(38) * 0.0254);
        header.colors = bytes.Size(46);
    }
    header.topdown = height < 0;
    height = std::abs(height);
    if (width <= 0 || height == 0 || width > 0x7FFFFFF || height > 0x7FFFFFF)
        return {};
    header.width = int(width);
    header.height = int(height);

    header.palette = FileHeader + size;
    if (header.compression == BitFields || header.compression == AlphaBitFields) {
        // A fourth mask, for alpha, is read only if the header is long enough to hold it or the
        // compression promises it.
        const int count = size > InfoHeader + 12 || header.compression == AlphaBitFields ? 4 : 3;
        for (int i = 0; i < count; ++i)
            header.masks[i] = bytes.Int(FileHeader + InfoHeader + 4 * i);
        // Behind a header of 40 bytes the masks are extra data that pushes the palette back, by 12
        // bytes for three masks. In longer headers they lie inside the header.
        if (size == InfoHeader)
            header.palette += 4 * count;
    }
    header.entry = size == OldHeader ? 3 : 4;
    const int most = header.bits <= 8 ? 1 << header.bits : 0;
    // A count of 0 stands for the full palette. The upper limit also keeps ReadPalette within its
    // table.
    if (header.colors == 0 || header.colors > most)
        header.colors = most;
    header.pixels = bytes.Size(10);
    // An offset that points into the headers is replaced by the place right behind the palette.
    if (header.pixels < header.palette)
        header.pixels = header.palette + header.colors * header.entry;
    // The palette must end where the pixels begin. If it starts at 54 and the pixels at 118, only
    // 16 colours of 4 bytes fit, whatever the file claims.
    header.colors = std::min(header.colors, (header.pixels - header.palette) / header.entry);
    return header;
}

TPalette ReadPalette(TByteReader bytes, const THeader& header)
{
    TPalette palette{};
    for (int i = 0; i < header.colors; ++i) {
        const qint64 at = header.palette + i * header.entry;
        // The file stores blue, green, red. Colours the file doesn't supply stay zero.
        palette[i] = ColorOf(bytes.Byte(at + 2), bytes.Byte(at + 1), bytes.Byte(at));
    }
    return palette;
}

// Unpacks run-length encoded pixels. Returns false when the data ends before the picture is complete.
bool Unpack(QByteArrayView data, bool nibbles, TBitmap& bitmap)
{
    qsizetype at = 0;
    int x = 0, y = 0; // x never exceeds the width
    const auto put = [&](uint8_t value) {
        // Rows arrive from the bottom up. Pixels beyond the right edge or the last row are
        // dropped, so a run that is too long can't write outside the bitmap.
        if (x < bitmap.Width() && y < bitmap.Height())
            bitmap.Row(bitmap.Height() - 1 - y)[x++] = value;
    };
    const auto index = [&](uint8_t value, int i) {
        // With nibbles, the upper half of a byte comes first: a run of 5 with code 0x12 gives 1,
        // 2, 1, 2, 1.
        return uint8_t(!nibbles ? value : i % 2 ? value & 15 : value >> 4);
    };
    while (at + 1 < data.size()) {
        const int count = uint8_t(data[at]), code = uint8_t(data[at + 1]);
        at += 2;
        if (count > 0) {
            for (int i = 0; i < count; ++i)
                put(index(code, i));
        } else if (code == 0) {
            x = 0;
            ++y;
        } else if (code == 1) {
            return true;
        } else if (code == 2) {
            if (at + 1 >= data.size())
                return false;
            // A jump leaves the pixels it passes untouched, which is why ReadBmp fills the bitmap
            // before unpacking.
            x = std::min(x + uint8_t(data[at]), bitmap.Width());
            y += uint8_t(data[at + 1]);
            at += 2;
        } else {
            const int bytes = nibbles ? (code + 1) / 2 : code;
            if (at + bytes > data.size())
                return false;
            for (int i = 0; i < code; ++i)
                put(index(data[at + (nibbles ? i / 2 : i)], i));
            // Literal pixels are padded to an even number of bytes: 5 nibbles take 3 bytes and one
            // of padding. Only the pixels themselves were checked against the end, so absent
            // padding at the very end just ends the loop.
            at += bytes + bytes % 2;
        }
        if (y > bitmap.Height())
            return true;
    }
    // Without an end mark, the picture still counts as complete if its last row was filled.
    return y >= bitmap.Height() || (y == bitmap.Height() - 1 && x >= bitmap.Width());
}

uint8_t Field(uint32_t pixel, uint32_t mask)
{
    // An empty mask would lead to a division by zero below.
    if (mask == 0)
        return 0;
    // Stretches the field to 0 .. 255. For mask 0x7C00 the largest value is 31, so 16 becomes 16 *
    // 255 / 31 = 131. A mask of 32 bits needs the 64-bit product.
    const uint64_t most = mask >> std::countr_zero(mask);
    return uint8_t(uint64_t((pixel & mask) >> std::countr_zero(mask)) * 255 / most);
}

// Rows of 16 or 32 bits whose channels lie elsewhere than usual.
void ReadFields(const char* row, const THeader& header, TBitmap& bitmap, int y)
{
    const auto& masks = header.masks;
    for (int x = 0; x < header.width; ++x) {
        const uint32_t pixel = header.bits == 16 ? qFromLittleEndian<quint16>(row + 2 * x)
                                                 : qFromLittleEndian<quint32>(row + 4 * x);
        const TPixel color{Field(pixel, masks[2]), Field(pixel, masks[1]), Field(pixel, masks[0])};
        if (bitmap.Bits() == 24)
            bitmap.Pixels(y)[x] = color;
        else
            bitmap.Pixels32(y)[x] = {color.b, color.g, color.r, Field(pixel, masks[3])};
    }
}
}

std::optional<TBitmap> ReadBmp(QByteArrayView file, int* dpi)
{
    const auto header = ReadHeader(file);
    if (!header || header->pixels >= file.size())
        return {};
    // The resolution is set before the pixels are checked, so it may change even if no bitmap is
    // returned.
    if (dpi)
        *dpi = header->dpi;
    const auto [width, height, bits] = std::tuple(header->width, header->height, header->bits);
    const QByteArrayView data = file.sliced(header->pixels);

    if (header->compression == Rle8 || header->compression == Rle4) {
        // Refuses sizes out of proportion to the data before memory is taken for them: 4096 x 4096
        // pixels need at least 65536 bytes.
        if (bits != (header->compression == Rle8 ? 8 : 4) || qint64(width) * height / 256 > data.size())
            return {};
        TBitmap bitmap(width, height, 8);
        bitmap.Fill(0);
        bitmap.SetPalette(ReadPalette(file, *header));
        if (!Unpack(data, bits == 4, bitmap))
            return {};
        return bitmap;
    }

    const bool fields = header->compression == BitFields || header->compression == AlphaBitFields;
    const auto masked = [&](int red, int green, int blue) {
        return fields && header->masks[0] == red && header->masks[1] == green && header->masks[2] == blue;
    };
    int kept = bits;      // the bits per pixel of the bitmap
    bool straight = true; // rows can be copied as they are
    if (bits == 16) {
        // A bitmap of 15 bits holds 5-5-5 and one of 16 bits holds 5-6-5. Other masks are
        // converted to 24 bits.
        kept = !fields || masked(0x7C00, 0x3E0, 0x1F) ? 15 : masked(0xF800, 0x7E0, 0x1F) ? 16 : 24;
        straight = kept != 24;
    } else if (bits == 32) {
        straight = !fields || masked(0xFF0000, 0xFF00, 0xFF);
    } else if ((bits != 1 && bits != 4 && bits != 8 && bits != 24) || fields) {
        return {};
    }
    if (!fields && header->compression != Uncompressed)
        return {};

    // Rows are padded to multiples of 4 bytes: 3 pixels of 24 bits use 9 bytes and take 12.
    const qint64 used = (qint64(width) * bits + 7) / 8, stride = (used + 3) / 4 * 4;
    // The last row may lack its padding, so only its used bytes are required.
    if (stride * (height - 1) + used > data.size())
        return {};
    TBitmap bitmap = TBitmap::Raw(width, height, kept);
    for (int y = 0; y < height; ++y) {
        const char* const row = data.data() + stride * (header->topdown ? y : height - 1 - y);
        if (straight)
            std::memcpy(bitmap.Row(y), row, used);
        else
            ReadFields(row, *header, bitmap, y);
    }
    if (bits <= 8) {
        const TPalette palette = ReadPalette(file, *header);
        if (bits < 8 || palette != TBitmap::GreyPalette())
            bitmap.SetPalette(palette);
    }
    return bitmap;
}

QByteArray BmpHead(int width, int height, int bits, const TPalette& palette, int dpi)
{
    const int colors = bits <= 8 ? 1 << bits : 0, masks = bits == 16 ? 3 : 0;
    // The pixels start behind the palette or masks: at 54 + 4 * 256 = 1078 for 8 bits, and at 54 +
    // 12 = 66 for 16 bits.
    const int start = FileHeader + InfoHeader + 4 * (colors + masks);
    // Depth 15 is written as 16 without masks, which ReadBmp takes for 5-5-5. Real 16 bits carry
    // masks to tell them apart.
    const int depth = bits == 15 ? 16 : bits;
    const qint64 rows = (qint64(width) * depth + 31) / 32 * 4 * height;
    const int permetre = HalfUp(dpi / 2.54 * 100);
    QByteArray head("BM");
    PutNumbers<quint32>(head, {start + rows, 0, start, InfoHeader, width, height});
    PutNumbers<quint16>(head, {1, depth});
    PutNumbers<quint32>(head, {masks ? BitFields : Uncompressed, rows, permetre, permetre, colors, 0});
    if (masks)
        PutNumbers<quint32>(head, {0xF800, 0x7E0, 0x1F});
    for (int i = 0; i < colors; ++i)
        PutNumbers<quint8>(head, {BlueOf(palette[i]), GreenOf(palette[i]), RedOf(palette[i]), 0});
    return head;
}

// Gives fully clear pixels the colour but leaves them clear. Half-clear pixels and bitmaps of
// other depths stay as they are.
TBitmap WithClearIn(TColor color, TBitmap picture)
{
    for (int y = 0; picture.Bits() == 32 && y < picture.Height(); ++y)
        for (TPixel32& pixel : std::span(picture.Pixels32(y), picture.Width()))
            if (pixel.a == 0)
                pixel = WithAlpha(PixelOf(color), 0);
    return picture;
}

QByteArray WriteBmp(const TBitmap& bitmap, int dpi)
{
    const QByteArray head = BmpHead(bitmap.Width(), bitmap.Height(), bitmap.Bits(), bitmap.Palette(), dpi);
    const qsizetype stride = bitmap.Stride(), used = bitmap.RowBytes();
    QByteArray file(head.size() + stride * bitmap.Height(), Qt::Uninitialized);
    char* at = std::copy(head.begin(), head.end(), file.data());
    // Starts with the bottom row, as the positive height in the head demands. The padding is
    // zeroed because the array was created uninitialized.
    for (int y = bitmap.Height() - 1; y >= 0; --y, at += stride) {
        std::memcpy(at, bitmap.Row(y), used);
        std::memset(at + used, 0, stride - used);
    }
    return file;
}

// Makes a 32-bit picture opaque if no pixel has an alpha above 1. A single higher alpha leaves the
// whole picture unchanged, so the search must finish before anything is written.
void OpaqueIfUnused(TBitmap& bitmap)
{
    if (bitmap.Bits() != 32)
        return;
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x)
            if (bitmap.Pixels32(y)[x].a > 1)
                return;
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x)
            bitmap.Pixels32(y)[x].a = 255;
}
