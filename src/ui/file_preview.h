#pragma once
// What the file dialogs show of a file before it is opened.

#include "codecs/pictures.h"
#include "formats/thumbnail.h"

// At most as large as the box. Nothing when the file cannot be read or has no preview.
std::optional<TPreview> PreviewOf(const QString& path, TSize box);

// The picture of a file upright, and opaque where its alpha means nothing.
TBitmap AsSeen(TPictureFile file);
// Any file that the editor opens, upright and flattened. Only a picture of 32 bits has alpha.
std::optional<TBitmap> LoadSource(const QString& path);
// The size that fills the box and keeps the proportions, and a picture brought to it.
TSize Fitted(TSize picture, TSize box);
TBitmap FittedOnWhite(TBitmap picture, TSize box);
