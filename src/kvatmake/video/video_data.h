#pragma once
// What the family's two video formats are made of: JPEG pictures, and GIF pictures whose indexes are values.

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
    // An 8-bit plane of this size; `beyond` stands where the stored picture is smaller.
    std::optional<TBitmap> Plane(TFilePart part, TSize size, uint8_t beyond);

private:
    QFile file;
    qint64 length;
};
}
