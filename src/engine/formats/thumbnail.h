#pragma once
// The thumbnail and canvas size in the header of a layered document.

#include "platform/bitmap.h"

#include <QString>

#include <optional>

struct TPreview
{
    TBitmap Picture; // small
    TSize Size;      // of the whole picture
};

// Returns nothing unless the file is a .kvl or .qzl file with a thumbnail.
std::optional<TPreview> ReadqzlZoom(const QString& filename);
