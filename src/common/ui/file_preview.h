#pragma once
// What the file dialogs show of a file before it is opened.

#include "formats/thumbnail.h"

// At most as large as the box. Nothing when the file cannot be read or has no preview. A very large picture
// may have only its size.
std::optional<TPreview> PreviewOf(const QString& path, TSize box);
