/*
 * Pulls the embedded preview out of a layered document by jumping straight to it: the header gives
 * the offset, length and kind of the thumbnail, and the kind picks the decoder for its bytes.
 */
#include "formats/thumbnail.h"

#include "codecs/bmp.h"
#include "codecs/ico.h"
#include "codecs/jpeg.h"
#include "codecs/metafile.h"
#include "codecs/pictures.h"
#include "formats/input.h"
#include "formats/layer_record.h"

#include <QImage>

static std::optional<TBitmap> Decoded(TThumbnailKind kind, const QByteArray& bytes)
{
    switch (kind) {
    case tkBmp:
        return ReadBmp(bytes);
    case tkJpeg:
        if (auto jpeg = ReadJpeg(bytes))
            return std::move(jpeg->Bitmap);
        return {};
    case tkWmf:
    case tkEmf:
        return ReadMetafile(bytes);
    case tkIcon:
        if (!HoldsItsChunks(IcoPicture(bytes, 0)))
            return {};
        return OnWhite(TBitmap::FromImage(QImage::fromData(bytes, "ICO")));
    default:
        return {};
    }
}

std::optional<TPreview> ReadqzlZoom(const QString& filename)
{
    // Filled only in the last step of the lambda, after both Require checks, so a wrong signature
    // or a picture that cannot be decoded leaves it empty.
    std::optional<TPreview> preview;
    Readable([&] {
        TInput file(filename);
        const auto header = file.Read<TFileHeader>();
        Require(header.Is("KVL") || header.Is("QZL"));
        file.Seek(header.thumboffset);
        auto picture = Decoded(header.thumbkind, file.Read(header.thumblength));
        Require(picture && !picture->Empty());
        preview = {std::move(*picture), {header.PicWidth, header.PicHeight}};
        return true;
    });
    return preview;
}
