#pragma once
// The picture container of the shipped content (.rex): a picture, perhaps its alpha, and a small preview.

#include "codecs/gif.h"
#include "platform/bitmap.h"

#include <QString>

#include <optional>

// Nothing when the file is no container or holds no such picture.
std::optional<TBitmap> ReadRex(const QString& path); // 32 bits when the container has an alpha
std::optional<TBitmap> ReadRexPicture(const QString& path);
std::optional<TBitmap> ReadRexPreview(const QString& path);
bool HasRexAlpha(const QString& path);
// The picture of a container without alpha, when it is a GIF.
std::optional<TGIFImage> ReadRexGif(const QString& path);

// An 8-bit picture keeps its bytes, others become a JPEG; the fourth byte of 32 bits is stored as the alpha.
QByteArray WriteRex(const TBitmap& picture, const TBitmap& preview);
