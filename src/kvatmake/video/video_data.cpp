/*
 * Reads stretches of one file and decodes them as pictures or planes. Each read goes through
 * Bytes, which checks the stretch and seeks anew, so parts can be asked for in any order.
 */
#include "video/video_data.h"

#include "codecs/gif.h"
#include "codecs/jpeg.h"

namespace kvatmake
{
// `file` must be declared before `length`, whose initializer opens it. A file that fails to open
// has length 0.
TVideoData::TVideoData(const QString& path)
    : file(path), length(file.open(QIODevice::ReadOnly) ? file.size() : 0)
{
}

QByteArray TVideoData::Bytes(TFilePart part)
{
    return Holds(part) && file.isOpen() && file.seek(part.at) ? file.read(part.size) : QByteArray();
}

std::optional<TBitmap> TVideoData::Jpeg(TFilePart part)
{
    auto jpeg = ReadJpeg(Bytes(part));
    return jpeg ? std::optional(std::move(jpeg->Bitmap)) : std::nullopt;
}

std::optional<TBitmap> TVideoData::Plane(TFilePart part, TSize size, uint8_t beyond)
{
    const auto gif = ReadGif(Bytes(part));
    if (!gif || gif->Frames.empty())
        return {};
    const TBitmap& indexes = gif->Frames.front().Image;
    TBitmap plane = TBitmap::Raw(size.width, size.height, 8);
    plane.Fill(beyond);
    const TRect both = Intersection(plane.Box(), indexes.Box());
    // Both boxes begin at the origin, so `right` and `bottom` serve as width and height.
    for (int y = 0; y < both.bottom; ++y)
        std::copy_n(indexes.Row(y), both.right, plane.Row(y));
    return plane;
}
}
