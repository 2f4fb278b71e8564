#pragma once
// BMP files. The fourth byte of 32-bit pixels survives both ways: layers keep their alpha there.

#include "platform/bitmap.h"

#include <QByteArray>

#include <optional>

// Nothing when the bytes are no BMP file or end too early. dpi: 0 when the file names none.
std::optional<TBitmap> ReadBmp(QByteArrayView file, int* dpi = nullptr);

QByteArray WriteBmp(const TBitmap& bitmap, int dpi = 96);
// What comes before the rows, for pictures that are written row by row: from the bottom up, padded to 4
// bytes.
QByteArray BmpHead(int width, int height, int bits, const TPalette& palette = TBitmap::GreyPalette(),
                   int dpi = 96);

// Other programs leave the fourth byte at 0 or 1 when it means nothing: such a 32-bit picture becomes opaque.
void OpaqueIfUnused(TBitmap& bitmap);
