#pragma once
// TGA files. They have no signature; only the extension of the file name tells that a file is one.

#include "platform/bitmap.h"

#include <QByteArray>

#include <optional>

// 32 bits for an alpha, else 24. Nothing when the bytes are no TGA file or end too early.
std::optional<TBitmap> ReadTga(QByteArrayView file);
