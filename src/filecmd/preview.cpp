/*
 * Gets a small picture and the full size of a file for display before opening. Layered documents
 * carry a ready picture, which ReadqzlZoom finds through their header; other files are read whole,
 * put on white, turned upright and scaled by PreviewOf. A failure on either way gives an empty
 * result.
 */
#include "filecmd/preview.h"

#include "filecmd/file_types.h"
#include "platform/bmp.h"
#include "platform/canvas.h"
#include "platform/files.h"
#include "platform/jpeg.h"
#include "platform/metafile.h"
#include "platform/numbers.h"
#include "platform/pictures.h"

#include <QFile>
#include <QtEndian>

namespace kvimage
{
TSize Fitted(TSize picture, TSize box)
{
    // The tighter side decides: 4000 by 1000 in a box of 200 by 200 gives the ratios 20 and 5,
    // hence 200 by 50. Smaller pictures are enlarged, and no side falls below 1. The box must not
    // have a zero side.
    const double across = double(picture.width) / box.width, down = double(picture.height) / box.height;
    return across > down ? TSize{box.width, std::max(1, Round(picture.height / across))}
                         : TSize{std::max(1, Round(picture.width / down)), box.height};
}

static std::optional<TBitmap> Decoded(int kind, const QByteArray& data)
{
    switch (kind) {
    case 1:
        return ReadBmp(data);
    case 2:
        if (auto jpeg = ReadJpeg(data))
            return std::move(jpeg->Bitmap);
        return {};
    case 3:
    case 4:
        return ReadMetafile(data);
    case 5:
        if (const QImage icon = QImage::fromData(data); !icon.isNull())
            return OnWhite(TBitmap::FromImage(icon));
        return {};
    default:
        return {};
    }
}

std::optional<TPreview> ReadqzlZoom(const QString& path)
{
    constexpr int HeadSize = 1044;
    QFile file(FindFile(path));
    if (!file.open(QIODevice::ReadOnly))
        return {};
    const QByteArray head = file.read(HeadSize);
    // A file shorter than the header is refused here, so the fixed offsets below stay inside head.
    if (head.size() < HeadSize || !(head.startsWith("KVL") || head.startsWith("QZL")))
        return {};
    const auto number = [&](int at) { return qFromLittleEndian<qint32>(head.data() + at); };
    // Held in 64 bits, so that start + size cannot overflow before it is compared with the file
    // size.
    const qint64 start = number(28), size = number(32);
    if (start < 0 || size <= 0 || start + size > file.size() || !file.seek(start))
        return {};
    auto picture = Decoded(head[26], file.read(size));
    if (!picture)
        return {};
    return TPreview{std::move(*picture), {number(8), number(12)}};
}

std::optional<TPreview> PreviewOf(const QString& path, TSize box)
{
    const QString extension = ExtensionOf(path);
    if (extension == "kvl" || extension == "qzl")
        return ReadqzlZoom(path);
    auto file = ReadPicture(path);
    if (!file || file->Bitmap.Empty())
        return {};
    // Turned before it is measured, so that the size and the proportions are those of the upright
    // picture.
    const TBitmap picture = Upright(OnWhite(std::move(file->Bitmap)), file->Orientation);
    const TSize size{picture.Width(), picture.Height()}, fitted = Fitted(size, box);
    TBitmap small(fitted.width, fitted.height);
    StretchHalfTone(small, small.Box(), picture, picture.Box());
    return TPreview{std::move(small), size};
}
}
