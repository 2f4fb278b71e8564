#pragma once
// What a layered document tells of itself before it is read.

#include "platform/bitmap.h"

#include <QString>

#include <optional>

struct TPreview
{
    TBitmap Picture; // small
    TSize Size;      // of the whole picture
};

// Of a .kvl or .qzl file. Nothing when it is none or carries no picture.
std::optional<TPreview> ReadqzlZoom(const QString& filename);
