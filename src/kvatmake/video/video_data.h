#pragma once
// Reads the parts of .kvv and .kvrtv videos: JPEG pictures, and GIF pictures whose colour indexes are the
// values of a mask or an alpha plane.

#include "platform/bitmap.h"

#include <QFile>

#include <optional>

namespace kvatmake
{
// A stretch of a file.
struct TFilePart
{
    qint64 at = 0, size = 0;

    qint64 End() const { return at + size; }
};

class TVideoData
{
public:
    explicit TVideoData(const QString& path);

    bool Holds(TFilePart part) const { return part.at >= 0 && part.size >= 0 && part.End() <= length; }
    QByteArray Bytes(TFilePart part); // empty unless the file holds all of them
    std::optional<TBitmap> Jpeg(TFilePart part);
    // An 8-bit plane of this size; `beyond` fills what the stored picture does not cover.
    std::optional<TBitmap> Plane(TFilePart part, TSize size, uint8_t beyond);

private:
    QFile file;
    qint64 length;
};
}
