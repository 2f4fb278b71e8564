#pragma once

#include "platform/bitmap.h"

#include <optional>

// Any picture file; of a container the preview, else the picture. Null when the file cannot be read.
QImage ReadContentPicture(const QString& path);
std::optional<TBitmap> ReadContentBitmap(const QString& path);
