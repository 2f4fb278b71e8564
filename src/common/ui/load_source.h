#pragma once

#include "codecs/pictures.h"

// The picture of a file upright, and opaque where its alpha means nothing.
TBitmap AsSeen(TPictureFile file);
// Any file that the editor opens, flattened. Only a picture of 32 bits has alpha.
std::optional<TPictureFile> ReadSource(const QString& path);
// Its picture as seen.
std::optional<TBitmap> LoadSource(const QString& path);
