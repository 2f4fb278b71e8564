#pragma once
// What the file dialogs show of a file before it is opened.

#include "platform/bitmap.h"

#include <optional>

namespace kvimage
{
struct TPreview
{
    TBitmap Picture; // at most as large as the box
    TSize Size;      // of the whole picture
};
// Nothing when the file cannot be read or has no preview.
std::optional<TPreview> PreviewOf(const QString& path, TSize box);

// The small picture that a layered document carries, and the size of its canvas.
std::optional<TPreview> ReadqzlZoom(const QString& path);

// The size that fits into the box and keeps the proportions.
TSize Fitted(TSize picture, TSize box);
}
