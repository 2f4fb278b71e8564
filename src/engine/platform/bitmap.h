#pragma once

#include "platform/colors.h"
#include "platform/geometry.h"

#include <QImage>

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>

using TPalette = std::array<TColor, 256>;

// A picture in memory: 1, 4 or 8 bits with a palette, 15, 16 (5-6-5), 24 (B, G, R) or 32 bits (B, G, R and a
// fourth byte of plain data). Row 0 is on top, rows are padded to 4 bytes. Copies are deep, moves are free.
// What cannot be allocated throws std::bad_alloc.
class TBitmap
{
public:
    TBitmap() = default;
    // Makes a white bitmap. The fourth byte of 32-bit pixels is 0; an 8-bit bitmap has the grey palette.
    TBitmap(int width, int height, int bits = 24);
    TBitmap(const TBitmap& other);
    TBitmap(TBitmap&& other) noexcept;
    TBitmap& operator=(const TBitmap& other);
    TBitmap& operator=(TBitmap&& other) noexcept;

    // The pixels are uninitialised.
    static TBitmap Raw(int width, int height, int bits = 24);

    int Width() const { return width; }
    int Height() const { return height; }
    int Bits() const { return bits; }
    std::size_t Stride() const { return stride; }
    // The bytes of a row without its padding.
    std::size_t RowBytes() const { return (std::size_t(width) * (bits == 15 ? 16 : bits) + 7) / 8; }
    bool Empty() const { return width == 0 || height == 0; }
    TRect Box() const { return {0, 0, width, height}; }
    bool SameSize(const TBitmap& other) const { return width == other.width && height == other.height; }

    uint8_t* Row(int y) { return data.get() + y * stride; }
    const uint8_t* Row(int y) const { return data.get() + y * stride; }
    template <class T> T* RowAs(int y) { return reinterpret_cast<T*>(Row(y)); }
    template <class T> const T* RowAs(int y) const { return reinterpret_cast<const T*>(Row(y)); }
    // Rows of a 24-bit and of a 32-bit bitmap.
    TPixel* Pixels(int y) { return RowAs<TPixel>(y); }
    const TPixel* Pixels(int y) const { return RowAs<TPixel>(y); }
    TPixel32* Pixels32(int y) { return RowAs<TPixel32>(y); }
    const TPixel32* Pixels32(int y) const { return RowAs<TPixel32>(y); }
    TPixel Pixel(int x, int y) const { return Pixels(y)[x]; }

    // The colour of any pixel of any format.
    TColor Color(int x, int y) const;

    // Keeps the top-left content; new area is white with fourth byte 0. An equal size changes nothing.
    void SetSize(int width, int height);
    // Converts the pixels without dithering; a new fourth byte is 0. 8 bits use the palette that the bitmap
    // had before, else the system palette; 4 bits use the 16 basic colours, 1 bit black and white.
    void SetBits(int bits);
    // An 8-, 24- or 32-bit bitmap after 1 to 3 quarter turns clockwise; 8 bits get the grey palette.
    TBitmap Turned(int quarters) const;

    // Sets every byte of the pixels.
    void Fill(uint8_t value);
    // Sets every pixel of an 8-, 24- or 32-bit bitmap; the fourth byte becomes 0, a grey plane takes the
    // nearest grey.
    void FillColor(TColor color);

    // The palette: the bitmap's own, else black and white, the 16 basic ones or the greys.
    const TPalette& Palette() const;
    bool HasOwnPalette() const { return palette != nullptr; }
    void SetPalette(const TPalette& colors);
    void SetGreyPalette() { palette = nullptr; }
    static const TPalette& GreyPalette();
    // The default palette for converting a colour picture to 8 bits: 216 cube colours, then greys.
    static const TPalette& SystemPalette();

    // A view onto the pixels for Qt's painter and codecs, valid while the bitmap lives and keeps its size.
    QImage View() const;
    static TBitmap FromImage(const QImage& image);

private:
    struct Recycle
    {
        std::size_t size;
        void operator()(uint8_t* block) const;
    };
    std::unique_ptr<uint8_t[], Recycle> data;
    std::shared_ptr<const TPalette> palette;
    int width = 0, height = 0, bits = 24;
    std::size_t stride = 0;

    static std::unique_ptr<uint8_t[], Recycle> Allocate(std::size_t size);
};

inline TSize SizeOf(const TBitmap& bmp)
{
    return {bmp.Width(), bmp.Height()};
}
// A copy of the pixels. The fourth byte of 32 bits is its alpha.
QImage ImageOf(const TBitmap& bitmap);

// Calls work with an empty pixel of the bitmap's type, so that a template can be chosen by it. Does nothing
// for other formats than 8, 24 and 32 bits.
template <class F> void WithPixelType(const TBitmap& bitmap, F work)
{
    if (bitmap.Bits() == 8)
        work(uint8_t());
    else if (bitmap.Bits() == 24)
        work(TPixel());
    else if (bitmap.Bits() == 32)
        work(TPixel32());
}

// Copies a part of a bitmap of 8, 24 or 32 bits. What lies outside the bitmap gets the colour `outside`.
TBitmap PartOf(const TBitmap& bitmap, const TRect& part, TColor outside = clWhite);

// The type of a document's planes. It always has the grey palette, so a byte of an 8-bit plane is its grey.
class TkvBitmapEx : public TBitmap
{
public:
    using TBitmap::TBitmap;
    TkvBitmapEx() = default;
    TkvBitmapEx(TBitmap other) : TBitmap(std::move(other)) { SetGreyPalette(); }
};
