#pragma once

#include "codecs/pictures.h"

// Turns the picture upright by the file's orientation, and makes it opaque if its alpha plane is unused.
TBitmap AsSeen(TPictureFile file);
// Any file that the editor opens, flattened. Only a picture of 32 bits has alpha.
std::optional<TPictureFile> ReadSource(const QString& path);
// ReadSource, then AsSeen.
std::optional<TBitmap> LoadSource(const QString& path);
