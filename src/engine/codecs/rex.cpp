/*
 * Reads and writes a container made of a 40-byte header and up to three encoded pictures behind
 * it: preview, picture and alpha. TContainer parses the header while it is constructed and keeps
 * the file open, so that a part is read and decoded only when asked for. A header that fails the
 * check leaves the parts marked as absent, and Bytes then gives an empty array. ReadRex joins the
 * alpha to the picture; WriteRex lays the parts out in the order in which the header describes
 * them.
 */
#include "codecs/rex.h"

#include "codecs/bmp.h"
#include "codecs/bytes.h"
#include "codecs/jpeg.h"
#include "platform/files.h"

#include <QFile>

namespace
{
constexpr int HeaderSize = 40;
// The length is given because the zero byte would end a plain C string.
constexpr QByteArrayView Signature("XR\0\1", 4); // with the version, 256
enum TKind : quint8
{
    pkBmp,
    pkJpeg,
    pkGif
};

// One of the three pictures in the file.
struct TPart
{
    bool present;
    int kind;
    qint64 offset, size;
};

class TContainer
{
public:
    TPart preview{}, picture{}, alpha{};

    explicit TContainer(const QString& path) : file(FindFile(path))
    {
        if (!OpenToRead(file))
            return;
        const QByteArray bytes = file.read(HeaderSize);
        if (bytes.size() != HeaderSize || !bytes.startsWith(Signature))
            return;
        const TByteReader header(bytes);
        // The preview has no offset in the header, as it starts right behind it. The picture has
        // no flag and counts as present.
        preview = {header.Byte(4) != 0, header.Byte(5), HeaderSize, header.Size(8)};
        picture = {true, header.Byte(13), header.Size(16), header.Size(20)};
        alpha = {header.Byte(12) != 0, header.Byte(14), header.Size(24), header.Size(28)};
    }

    QByteArray Bytes(const TPart& part)
    {
        // A part that reaches beyond the end gives nothing rather than a shortened block. The sum
        // is taken in 64 bits, so two large 32-bit fields cannot wrap around.
        return part.present && part.offset + part.size <= file.size() && file.seek(part.offset)
                   ? file.read(part.size)
                   : QByteArray();
    }
    std::optional<TBitmap> Bitmap(const TPart& part)
    {
        const QByteArray bytes = Bytes(part);
        if (part.kind == pkBmp) {
            auto bitmap = ReadBmp(bytes);
            if (bitmap)
                OpaqueIfUnused(*bitmap);
            return bitmap;
        }
        if (part.kind == pkJpeg) {
            auto jpeg = ReadJpeg(bytes);
            return jpeg ? std::optional(std::move(jpeg->Bitmap)) : std::nullopt;
        }
        auto gif = part.kind == pkGif ? ReadGif(bytes) : std::nullopt;
        return gif ? std::optional(std::move(gif->Frames[0].Image)) : std::nullopt;
    }

private:
    QFile file;
};

QByteArray GifOf(const TBitmap& picture)
{
    TGIFImage gif;
    gif.Width = picture.Width();
    gif.Height = picture.Height();
    gif.Frames.push_back({.Image = picture});
    return WriteGif(gif);
}
}

std::optional<TBitmap> ReadRex(const QString& path)
{
    TContainer container(path);
    auto picture = container.Bitmap(container.picture);
    if (!picture || !container.alpha.present)
        return picture;
    auto alpha = container.Bitmap(container.alpha);
    // A larger alpha is accepted and its surplus ignored; a smaller one would be read past its
    // rows.
    if (!alpha || alpha->Width() < picture->Width() || alpha->Height() < picture->Height())
        return {};
    picture->SetBits(32);
    // With 8 bits the stored byte itself is the alpha, whatever the palette says, just as WriteRex
    // stores it. Other depths give their red channel.
    if (alpha->Bits() != 8)
        alpha->SetBits(24);
    for (int y = 0; y < picture->Height(); ++y)
        for (int x = 0; x < picture->Width(); ++x)
            picture->Pixels32(y)[x].a = alpha->Bits() == 8 ? alpha->Row(y)[x] : alpha->Pixel(x, y).r;
    return picture;
}

std::optional<TBitmap> ReadRexPicture(const QString& path)
{
    TContainer container(path);
    return container.Bitmap(container.picture);
}

std::optional<TBitmap> ReadRexPreview(const QString& path)
{
    TContainer container(path);
    return container.Bitmap(container.preview);
}

bool HasRexAlpha(const QString& path)
{
    return TContainer(path).alpha.present;
}

std::optional<TGIFImage> ReadRexGif(const QString& path)
{
    TContainer container(path);
    if (container.alpha.present || container.picture.kind != pkGif)
        return {};
    return ReadGif(container.Bytes(container.picture));
}

QByteArray WriteRex(const TBitmap& picture, const TBitmap& preview)
{
    const TJpegOptions fine{.Quality = 95, .Subsampling = false};
    const bool indexed = picture.Bits() == 8;
    const QByteArray small = WriteJpeg(preview, fine),
                     image = indexed ? GifOf(picture) : WriteJpeg(picture, fine);
    QByteArray alpha;
    if (picture.Bits() == 32) {
        // The alpha becomes a GIF because that keeps each byte exactly, which a JPEG would not.
        TBitmap plane = TBitmap::Raw(picture.Width(), picture.Height(), 8);
        for (int y = 0; y < picture.Height(); ++y)
            for (int x = 0; x < picture.Width(); ++x)
                plane.Row(y)[x] = picture.Pixels32(y)[x].a;
        alpha = GifOf(plane);
    }
    // With a preview of 1000 bytes and a picture of 5000, the picture starts at 1040 and the alpha
    // at 6040.
    const qint64 start = HeaderSize + small.size();
    QByteArray header = Signature.toByteArray();
    PutNumbers<quint8>(header, {true, pkJpeg, 0, 0});
    PutNumbers<quint32>(header, {small.size()});
    PutNumbers<quint8>(header, {!alpha.isEmpty(), indexed ? pkGif : pkJpeg, pkGif, 0});
    // The two zeros at the end fill the header to HeaderSize: 4 + 4 + 4 + 4 + 24 = 40.
    PutNumbers<quint32>(header, {start, image.size(), start + image.size(), alpha.size(), 0, 0});
    return header + small + image + alpha;
}
