#pragma once

#include "codecs/pictures.h"

// Turns the picture upright by the file's orientation, and makes it opaque if its alpha plane is unused.
TBitmap AsSeen(TPictureFile file);
// What lies behind the layers of a flattened document.
enum class TGround
{
    Clear,
    AsShown, // clear, or the background colour where the user sees that
    Colored  // the background colour, as in a format without alpha
};
// Any file that the editor opens, flattened. Only a picture of 32 bits has alpha.
std::optional<TPictureFile> ReadSource(const QString& path, TGround ground = TGround::Clear);
// ReadSource, then AsSeen.
std::optional<TBitmap> LoadSource(const QString& path);
