/*
 * Builds icon files of one picture, finds a stored picture in an icon file and repairs the pixels
 * decoded from one. WriteIco brings the picture to 32 bits, encodes it and puts the directory in
 * front. IcoPicture returns a view, so the file's bytes must outlive it. CorrectIco compares such
 * stored bytes with the decoded picture and changes that in place.
 */
#include "codecs/ico.h"

#include "codecs/bmp.h"
#include "codecs/bytes.h"
#include "codecs/pictures.h"

// Rows are padded to 4 bytes.
static int StrideOf(int width, int bits)
{
    // Rounds up to whole groups of 32 bits: a mask row of 33 pixels takes (33 + 31) / 32 * 4 = 8
    // bytes.
    return (width * bits + 31) / 32 * 4;
}

// A header of twice the height, the pixels, and a mask with a bit for each clear one.
static QByteArray PlainImage(const TBitmap& picture)
{
    const int width = picture.Width(), height = picture.Height(), maskstride = StrideOf(width, 1);
    QByteArray image;
    PutNumbers<quint32>(image, {40, width, 2 * height});
    PutNumbers<quint16>(image, {1, 32});
    PutNumbers<quint32>(image, {0, height * (4 * width + maskstride), 0, 0, 0, 0});
    // Rows are stored from the bottom up; at 4 bytes a pixel they need no padding.
    for (int y = height - 1; y >= 0; --y)
        image.append(picture.RowAs<char>(y), 4 * width);
    for (int y = height - 1; y >= 0; --y) {
        QByteArray mask(maskstride, '\0');
        for (int x = 0; x < width; ++x)
            if (picture.Pixels32(y)[x].a == 0)
                mask[x / 8] = char(mask[x / 8] | 128 >> x % 8);
        image.append(mask);
    }
    return image;
}

QByteArray WriteIco(const TBitmap& bitmap, std::optional<TColor> transparent)
{
    TBitmap picture = bitmap;
    if (picture.Bits() != 32) {
        picture.SetBits(32);
        OpaqueIfUnused(picture);
    }
    // Zeroes the alpha along with the colour, and PlainImage derives its mask from that alpha.
    for (int y = 0; transparent && y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x)
            if (picture.Color(x, y) == *transparent)
                picture.Pixels32(y)[x] = {};

    // Old programs read plain pixels only, so all icons of a size that they know are stored that way.
    const int width = picture.Width(), height = picture.Height();
    const QByteArray image = width > 256 || height > 256 ? WritePng(picture) : PlainImage(picture);
    if (image.isEmpty())
        return {};
    QByteArray file;
    PutNumbers<quint16>(file, {0, 1, 1}); // an icon of one picture
    // A side of 256 does not fit into a byte and is written as 0.
    PutNumbers<quint8>(file, {width >= 256 ? 0 : width, height >= 256 ? 0 : height, 0, 0});
    PutNumbers<quint16>(file, {1, 32});
    // The picture starts at 22, after 6 bytes of header and one entry of 16.
    PutNumbers<quint32>(file, {image.size(), 22});
    return file + image;
}

QByteArrayView IcoPicture(QByteArrayView file, int index)
{
    const TByteReader bytes(file);
    // The picture's offset is the last field of its entry, 12 bytes in: for index 0 it lies at 18.
    const qint64 at = bytes.Size(6 + 16 * qint64(index) + 12);
    return bytes.Part(at, file.size() - at);
}

void CorrectIco(QByteArrayView stored, TBitmap& picture)
{
    constexpr int HeaderSize = 40;
    const TByteReader bytes(stored);
    const int width = picture.Width(), height = picture.Height(), bits = bytes.Word(14);
    if (picture.Bits() != 32 || bytes.Int(0) != HeaderSize || bytes.Int(4) != width ||
        (bits != 24 && bits != 32))
        return;
    const qint64 stride = StrideOf(width, bits), maskstride = StrideOf(width, 1);
    const QByteArrayView colors = bytes.Part(HeaderSize, stride * height),
                         mask = bytes.Part(HeaderSize + stride * height, maskstride * height);
    bool visible = false;
    for (int y = 0; y < height && bits == 32 && !colors.isEmpty(); ++y) {
        const auto* const row = reinterpret_cast<const TPixel32*>(colors.data() + y * stride);
        TPixel32* const pixels = picture.Pixels32(height - 1 - y);
        for (int x = 0; x < width; ++x) {
            // Stored colours are taken over only where both alphas agree; other pixels stay as
            // decoded.
            if (row[x].a == pixels[x].a)
                pixels[x] = row[x];
            visible |= pixels[x].a != 0;
        }
    }
    // With 24 bits `visible` is still false here, so the mask alone decides. A set bit makes the
    // pixel clear.
    for (int y = 0; y < height && !visible && !mask.isEmpty(); ++y)
        for (int x = 0; x < width; ++x)
            picture.Pixels32(height - 1 - y)[x].a = mask[y * maskstride + x / 8] & 128 >> x % 8 ? 0 : 255;
}
