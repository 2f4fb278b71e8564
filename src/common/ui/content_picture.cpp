/*
 * Reads a picture file for display, with a separate way for .rex files.
 */
#include "ui/content_picture.h"

#include "codecs/pictures.h"
#include "codecs/rex.h"

std::optional<TBitmap> ReadContentBitmap(const QString& path)
{
    if (!path.endsWith(".rex", Qt::CaseInsensitive))
        return LoadPicture(path);
    // The whole .rex file is read only when it yields no preview.
    std::optional<TBitmap> preview = ReadRexPreview(path);
    return preview ? std::move(preview) : ReadRex(path);
}

QImage ReadContentPicture(const QString& path)
{
    const std::optional<TBitmap> picture = ReadContentBitmap(path);
    return picture ? ImageOf(*picture) : QImage();
}
