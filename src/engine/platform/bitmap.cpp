/*
 * Holds pictures of 1 to 32 bits per pixel and converts, resizes, turns and cuts them, with a
 * bridge to QImage. New pixel memory is set up by Raw, which leaves it undefined from 8 bits
 * upwards, so whoever calls it must write every pixel. SetSize and SetBits build a second bitmap
 * and move it into place, which keeps the old one intact if memory runs out. Below 8 bits several
 * pixels share a byte, and PutEntry and Color pick them out one at a time.
 */
#include "platform/bitmap.h"

#include "platform/memory.h"
#include "platform/palette.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace
{
const TPalette& BasicPalette()
{
    static const TPalette palette = {0x000000, 0x000080, 0x008000, 0x008080, 0x800000, 0x800080,
                                     0x808000, 0xC0C0C0, 0x808080, 0x0000FF, 0x00FF00, 0x00FFFF,
                                     0xFF0000, 0xFF00FF, 0xFFFF00, 0xFFFFFF};
    return palette;
}

const TPalette& MonoPalette()
{
    // The other 254 entries are 0. Searches in this palette must therefore be limited to 1 << bits
    // entries.
    static const TPalette palette = {clBlack, clWhite};
    return palette;
}

constexpr int Expand(int value, int bits)
{
    // Scales so that the largest value gives exactly 255: of 5 bits, 31 becomes 255 and 16 becomes
    // 131.
    return value * 255 / ((1 << bits) - 1);
}

// Sets a pixel of a 1-, 4- or 8-bit bitmap to a palette entry.
void PutEntry(TBitmap& bitmap, int x, int y, int entry)
{
    // The leftmost pixel sits in the highest bits. At 4 bits, x = 3 gives each = 2, byte 1 and
    // shift 0, the low half of the byte.
    const int bits = bitmap.Bits(), each = 8 / bits, shift = (each - 1 - x % each) * bits;
    uint8_t& byte = bitmap.Row(y)[x / each];
    // Clears the old bits of this pixel only, then sets the new ones. An entry that needs more
    // than `bits` bits would spill into its neighbours.
    byte = (byte & ~(((1 << bits) - 1) << shift)) | entry << shift;
}

// Sets a pixel of a bitmap of more than 8 bits.
void PutColor(TBitmap& bitmap, int x, int y, TColor color)
{
    const auto [b, g, r] = PixelOf(color);
    // The low bits of each channel are dropped: 5 bits remain for each at 15 bits, while at 16
    // bits green keeps 6.
    if (bitmap.Bits() == 15)
        bitmap.RowAs<uint16_t>(y)[x] = r >> 3 << 10 | g >> 3 << 5 | b >> 3;
    else if (bitmap.Bits() == 16)
        bitmap.RowAs<uint16_t>(y)[x] = r >> 3 << 11 | g >> 2 << 5 | b >> 3;
    else if (bitmap.Bits() == 24)
        bitmap.Pixels(y)[x] = {b, g, r};
    else
        bitmap.Pixels32(y)[x] = {b, g, r, 0};
}

void ToEntries(const TBitmap& source, TBitmap& target, const TPalette& palette)
{
    // The search covers only as many entries as the target can store, 2, 16 or 256.
    TNearestEntries nearest(palette, 1 << target.Bits());
    for (int y = 0; y < source.Height(); ++y)
        for (int x = 0; x < source.Width(); ++x)
            PutEntry(target, x, y, nearest(source.Color(x, y)));
}

void ToColors(const TBitmap& source, TBitmap& target)
{
    const int width = source.Width(), from = source.Bits(), to = target.Bits();
    const TPalette& palette = source.Palette();
    for (int y = 0; y < source.Height(); ++y) {
        // These three pairs are converted by row; the others go through Color and PutColor for
        // each pixel.
        if (from == 24 && to == 32)
            std::transform(source.Pixels(y), source.Pixels(y) + width, target.Pixels32(y), [](TPixel p) {
                return TPixel32{p.b, p.g, p.r, 0};
            });
        else if (from == 32 && to == 24)
            std::transform(source.Pixels32(y), source.Pixels32(y) + width, target.Pixels(y), [](TPixel32 p) {
                return TPixel{p.b, p.g, p.r};
            });
        else if (from == 8 && to == 24)
            std::transform(source.Row(y), source.Row(y) + width, target.Pixels(y),
                           [&](uint8_t entry) { return PixelOf(palette[entry]); });
        else
            for (int x = 0; x < width; ++x)
                PutColor(target, x, y, source.Color(x, y));
    }
}

// Works in tiles, so that the rows of both bitmaps stay in the cache.
template <class T> void Turn(const TBitmap& source, TBitmap& target, int quarters)
{
    constexpr int Tile = 32;
    const int right = source.Width() - 1, bottom = source.Height() - 1;
    for (int top = 0; top <= bottom; top += Tile) {
        for (int left = 0; left <= right; left += Tile) {
            for (int y = top; y <= std::min(top + Tile - 1, bottom); ++y) {
                const T* const row = source.RowAs<T>(y);
                for (int x = left; x <= std::min(left + Tile - 1, right); ++x) {
                    // In a picture of 4x3 pixels, right is 3 and bottom is 2. One quarter takes
                    // (0, 0) to (2, 0), the top right corner of the 3x4 result, and three quarters
                    // take it to (0, 3), the bottom left one.
                    const TPoint to = quarters == 1   ? TPoint{bottom - y, x}
                                      : quarters == 2 ? TPoint{right - x, bottom - y}
                                                      : TPoint{y, right - x};
                    target.RowAs<T>(to.y)[to.x] = row[x];
                }
            }
        }
    }
}
}

// GiveBlock needs the size of the block, which is why the deleter carries it.
void TBitmap::Recycle::operator()(uint8_t* block) const
{
    GiveBlock(block, size);
}

std::unique_ptr<uint8_t[], TBitmap::Recycle> TBitmap::Allocate(std::size_t size)
{
    // A bitmap without pixels owns no block, so `data` is null and must be checked before use.
    if (size == 0)
        return {};
    uint8_t* const block = TakeBlock(size);
    return {block, Recycle{size}};
}

TBitmap TBitmap::Raw(int width, int height, int bits)
{
    TBitmap bitmap;
    // Negative sizes become 0 and give an empty bitmap.
    bitmap.width = std::max(width, 0);
    bitmap.height = std::max(height, 0);
    bitmap.bits = bits;
    // Rounds up to a multiple of 4: five 24-bit pixels take 15 bytes and get a stride of 16.
    bitmap.stride = (bitmap.RowBytes() + 3) / 4 * 4;
    bitmap.data = Allocate(bitmap.stride * bitmap.height);
    if (bits < 8) // PutEntry reads the byte that a pixel shares with others
        bitmap.Fill(0);
    return bitmap;
}

TBitmap::TBitmap(int width, int height, int bits) : TBitmap(Raw(width, height, bits))
{
    FillColor(clWhite);
}

TBitmap::TBitmap(const TBitmap& other) : TBitmap(Raw(other.width, other.height, other.bits))
{
    // Both bitmaps may share the palette, since it is const and SetPalette puts another in its
    // place instead of changing it.
    palette = other.palette;
    if (data)
        std::memcpy(data.get(), other.data.get(), stride * height);
}

// The source is left empty with all sizes 0, so that its size agrees with its missing block.
TBitmap::TBitmap(TBitmap&& other) noexcept
    : data(std::move(other.data)), palette(std::move(other.palette)), width(std::exchange(other.width, 0)),
      height(std::exchange(other.height, 0)), bits(other.bits), stride(std::exchange(other.stride, 0))
{
}

TBitmap& TBitmap::operator=(const TBitmap& other)
{
    if (this == &other)
        return *this;
    // With equal size and format the block is reused: nothing is allocated, and pointers to its
    // rows stay valid.
    if (data && SameSize(other) && bits == other.bits) {
        std::memcpy(data.get(), other.data.get(), stride * height);
        palette = other.palette;
        return *this;
    }
    // The copy is finished before the move starts, so a failed allocation leaves this bitmap
    // unchanged.
    return *this = TBitmap(other);
}

TBitmap& TBitmap::operator=(TBitmap&& other) noexcept
{
    if (this != &other) {
        data = std::move(other.data);
        palette = std::move(other.palette);
        width = std::exchange(other.width, 0);
        height = std::exchange(other.height, 0);
        bits = other.bits;
        stride = std::exchange(other.stride, 0);
    }
    return *this;
}

TColor TBitmap::Color(int x, int y) const
{
    const uint8_t* const row = Row(y);
    const int word = bits == 15 || bits == 16 ? RowAs<uint16_t>(y)[x] : 0;
    switch (bits) {
    case 1:
        // Pixel 9 is in byte 1 and is shifted down by 6, as the highest bit comes first.
        return Palette()[row[x / 8] >> (7 - x % 8) & 1];
    case 4:
        return Palette()[row[x / 2] >> (x % 2 ? 0 : 4) & 15];
    case 8:
        return Palette()[row[x]];
    case 15:
        return ColorOf(Expand(word >> 10 & 31, 5), Expand(word >> 5 & 31, 5), Expand(word & 31, 5));
    case 16:
        return ColorOf(Expand(word >> 11 & 31, 5), Expand(word >> 5 & 63, 6), Expand(word & 31, 5));
    case 24:
        return ColorOf(Pixels(y)[x]);
    default:
        return ColorOf(Pixels32(y)[x].r, Pixels32(y)[x].g, Pixels32(y)[x].b);
    }
}

void TBitmap::SetSize(int newwidth, int newheight)
{
    if (newwidth == width && newheight == height)
        return;
    TBitmap grown = Raw(newwidth, newheight, bits);
    // Set before FillColor, which looks for white in the palette at 8 bits and less.
    grown.palette = palette;
    if (newwidth > width || newheight > height)
        grown.FillColor(clWhite);
    const int columns = std::min(grown.width, width);
    // Counts only bytes filled completely by kept pixels. For 13 columns of 1 bit that is one
    // byte; the loop below sets pixels 8 to 12 singly, because their byte also holds new white
    // pixels.
    const std::size_t whole = std::size_t(columns) * (bits == 15 ? 16 : bits) / 8;
    for (int y = 0; y < std::min(grown.height, height); ++y) {
        std::memcpy(grown.Row(y), Row(y), whole);
        for (int x = whole * 8 / bits; bits < 8 && x < columns; ++x)
            PutEntry(grown, x, y, NearestEntry(Palette(), 1 << bits, Color(x, y)));
    }
    *this = std::move(grown);
}

void TBitmap::SetBits(int newbits)
{
    if (newbits == bits)
        return;
    TBitmap other = Raw(width, height, newbits);
    // An 8-bit bitmap that passes through another format comes back with its old palette.
    const auto former = bits == 8 && !palette ? std::make_shared<const TPalette>(GreyPalette()) : palette;
    // `target` may refer to the palette held by `former`, which therefore has to live until the
    // end of the conversion.
    const TPalette& target = newbits == 1   ? MonoPalette()
                             : newbits == 4 ? BasicPalette()
                             : former       ? *former
                                            : SystemPalette();
    if (newbits <= 8)
        ToEntries(*this, other, target);
    else
        ToColors(*this, other);
    // A missing palette stands for the greys, so an equal one is not stored. This keeps
    // HasOwnPalette false and lets View use the greyscale format.
    if (newbits == 8)
        other.palette = target == GreyPalette() ? nullptr : std::make_shared<const TPalette>(target);
    else if (newbits > 8)
        other.palette = former;
    *this = std::move(other);
}

TBitmap TBitmap::Turned(int quarters) const
{
    // A half turn keeps width and height; the other turns swap them.
    TBitmap turned = quarters == 2 ? Raw(width, height, bits) : Raw(height, width, bits);
    WithPixelType(*this, [&](auto type) { Turn<decltype(type)>(*this, turned, quarters); });
    return turned;
}

void TBitmap::Fill(uint8_t value)
{
    if (data)
        std::memset(data.get(), value, stride * height);
}

void TBitmap::FillColor(TColor color)
{
    if (Empty())
        return;
    const TPixel pixel = PixelOf(color);
    // A grey has three equal bytes, so the whole block can be set at once.
    if (bits == 24 && pixel.b == pixel.g && pixel.g == pixel.r)
        return Fill(pixel.b);
    // At 4 bits the factor is 255 / 15 = 17, and entry 5 becomes 85, which is 5 in both halves. At
    // 1 bit the factor is 255, at 8 bits 1.
    if (bits <= 8) // a byte that repeats the entry for each of its pixels
        return Fill(NearestEntry(Palette(), 1 << bits, color) * (255 / ((1 << bits) - 1)));
    // Only the first row is made pixel by pixel; the others are copies of it, padding included.
    for (int x = 0; x < width; ++x)
        PutColor(*this, x, 0, color);
    for (int y = 1; y < height; ++y)
        std::memcpy(Row(y), Row(0), stride);
}

const TPalette& TBitmap::Palette() const
{
    return palette ? *palette : bits == 1 ? MonoPalette() : bits == 4 ? BasicPalette() : GreyPalette();
}

void TBitmap::SetPalette(const TPalette& colors)
{
    palette = std::make_shared<const TPalette>(colors);
}

const TPalette& TBitmap::GreyPalette()
{
    static const TPalette palette = [] {
        TPalette colors{};
        for (int i = 0; i < 256; ++i)
            colors[i] = ColorOf(i, i, i);
        return colors;
    }();
    return palette;
}

const TPalette& TBitmap::SystemPalette()
{
    static const TPalette palette = [] {
        TPalette colors{};
        // Six steps of 51 for each channel: entry 100 has the digits 2, 4 and 4 and becomes 102,
        // 204, 204.
        for (int i = 0; i < 216; ++i)
            colors[i] = ColorOf(i / 36 * 51, i / 6 % 6 * 51, i % 6 * 51);
        for (int i = 216; i < 256; ++i) {
            // Runs from 6 to 248. Black and white are left out, as entries 0 and 215 of the cube
            // hold them already.
            const int grey = (i - 215) * 255 / 41;
            colors[i] = ColorOf(grey, grey, grey);
        }
        return colors;
    }();
    return palette;
}

QImage TBitmap::View() const
{
    if (Empty())
        return {};
    const auto image = [&](QImage::Format format) {
        // This QImage uses the bitmap's own block and copies nothing.
        return QImage(data.get(), width, height, qsizetype(stride), format);
    };
    switch (bits) {
    case 8: {
        if (!palette)
            return image(QImage::Format_Grayscale8);
        QImage indexed = image(QImage::Format_Indexed8);
        QList<QRgb> colors;
        for (const TColor color : *palette)
            colors.append(qRgb(RedOf(color), GreenOf(color), BlueOf(color)));
        indexed.setColorTable(colors);
        return indexed;
    }
    case 15:
        return image(QImage::Format_RGB555);
    case 16:
        return image(QImage::Format_RGB16);
    case 24:
        return image(QImage::Format_BGR888);
    case 32:
        return image(QImage::Format_RGB32);
    default: {
        // Other depths are converted in a temporary bitmap. The final copy() takes the pixels out
        // of it before it is destroyed.
        TBitmap colors = *this;
        colors.SetBits(24);
        return colors.View().copy();
    }
    }
}

TBitmap TBitmap::FromImage(const QImage& image)
{
    if (image.isNull())
        return {};
    const int bits = image.format() == QImage::Format_Grayscale8 ? 8 : image.hasAlphaChannel() ? 32 : 24;
    const QImage source = image.convertToFormat(bits == 8    ? QImage::Format_Grayscale8
                                                : bits == 24 ? QImage::Format_BGR888
                                                             : QImage::Format_ARGB32);
    // The input was not null, so a null result means that the conversion got no memory.
    if (source.isNull())
        throw std::bad_alloc();
    TBitmap bitmap = Raw(image.width(), image.height(), bits);
    // Copied by rows, as the two strides need not be equal.
    for (int y = 0; y < bitmap.height; ++y)
        std::memcpy(bitmap.Row(y), source.constScanLine(y), std::size_t(bitmap.width) * bits / 8);
    return bitmap;
}

QImage ImageOf(const TBitmap& bitmap)
{
    if (bitmap.Bits() != 32)
        return bitmap.View().copy();
    // View would give RGB32, which ignores the fourth byte, so 32 bits are wrapped here as ARGB32.
    return QImage(bitmap.Row(0), bitmap.Width(), bitmap.Height(), qsizetype(bitmap.Stride()),
                  QImage::Format_ARGB32)
        .copy();
}

TBitmap PartOf(const TBitmap& bitmap, const TRect& part, TColor outside)
{
    TBitmap result = TBitmap::Raw(part.Width(), part.Height(), bitmap.Bits());
    // The palette has to be in place before FillColor looks up the nearest entry for `outside`.
    if (bitmap.HasOwnPalette())
        result.SetPalette(bitmap.Palette());
    const TRect seen = Intersection(part, bitmap.Box());
    // When the part lies wholly inside the bitmap, the copy below writes every pixel and the fill
    // is spared.
    if (seen != part)
        result.FillColor(outside);
    if (seen.Empty())
        return result;
    const int bytes = bitmap.Bits() / 8;
    // For a part that starts at -20, `seen` starts at 0, and the copy goes to column 20 of the
    // result.
    for (int y = seen.top; y < seen.bottom; ++y)
        std::memcpy(result.Row(y - part.top) + (seen.left - part.left) * bytes,
                    bitmap.Row(y) + seen.left * bytes, std::size_t(seen.Width()) * bytes);
    return result;
}
