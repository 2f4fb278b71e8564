#pragma once

#include "platform/bitmap.h"

#include <optional>

// Reads any picture file; of a .rex file the preview, if it has one. Null when the file cannot be read.
QImage ReadContentPicture(const QString& path);
std::optional<TBitmap> ReadContentBitmap(const QString& path);
