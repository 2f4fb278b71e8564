/*
 * Writes one bitmap as an icon file with a single picture of 32 bits. Sizes up to 256 are stored
 * as plain rows with a mask of one bit per pixel, larger ones as PNG. A failing PNG gives an empty
 * result.
 */
#include "platform/ico.h"

#include "platform/bmp.h"
#include "platform/pictures.h"

#include <QtEndian>

QByteArray WriteIco(const TBitmap& bitmap, std::optional<TColor> transparent)
{
    TBitmap picture = bitmap;
    if (picture.Bits() != 32) {
        picture.SetBits(32);
        OpaqueIfUnused(picture);
    }
    // Clears the alpha too, from which the mask below is made.
    for (int y = 0; transparent && y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x)
            if (picture.Color(x, y) == *transparent)
                picture.Pixels32(y)[x] = {};

    // Old readers take plain pixels only; the size that fits them is stored so.
    QByteArray image;
    const int width = picture.Width(), height = picture.Height();
    // The type of the value decides how many bytes are written, hence the casts at the calls.
    const auto put = [](QByteArray& out, auto value) {
        value = qToLittleEndian(value);
        out.append(reinterpret_cast<const char*>(&value), sizeof value);
    };
    if (width > 256 || height > 256) {
        image = WritePng(picture);
        if (image.isEmpty())
            return {};
    } else {
        // Mask rows fill whole groups of four bytes: 48 pixels need 6 bytes and take 8.
        const int maskstride = (width + 31) / 32 * 4;
        // The height is doubled because it counts the rows of the mask too.
        for (const quint32 field : {40u, quint32(width), quint32(2 * height), 1u | 32u << 16, 0u,
                                    quint32(height * (4 * width + maskstride)), 0u, 0u, 0u, 0u})
            put(image, field);
        for (int y = height - 1; y >= 0; --y)
            image.append(reinterpret_cast<const char*>(picture.Row(y)), 4 * width);
        for (int y = height - 1; y >= 0; --y) {
            QByteArray mask(maskstride, '\0');
            // A set bit means transparent. Pixel 10 is in byte 1, as 128 >> 2 = 32.
            for (int x = 0; x < width; ++x)
                if (picture.Pixels32(y)[x].a == 0)
                    mask[x / 8] = char(mask[x / 8] | 128 >> x % 8);
            image.append(mask);
        }
    }
    QByteArray file;
    for (const quint16 field : {0, 1, 1})
        put(file, field);
    // One byte can't hold 256, so 0 stands for it and for larger sizes.
    put(file, quint8(width >= 256 ? 0 : width));
    put(file, quint8(height >= 256 ? 0 : height));
    put(file, quint16(0));
    put(file, quint16(1));
    put(file, quint16(32));
    put(file, quint32(image.size()));
    // The picture starts after 6 bytes of header and 16 of its one entry.
    put(file, quint32(22));
    return file + image;
}
