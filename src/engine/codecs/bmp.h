#pragma once
// BMP files. The fourth byte of 32-bit pixels survives both ways: layers keep their alpha there.

#include "platform/bitmap.h"

#include <QByteArray>

#include <optional>

// Returns nothing for an invalid or truncated file. dpi is 0 when the file gives no resolution.
std::optional<TBitmap> ReadBmp(QByteArrayView file, int* dpi = nullptr);

QByteArray WriteBmp(const TBitmap& bitmap, int dpi = 96);
// For programs that ignore alpha: the clear pixels of a 32-bit picture get this colour.
TBitmap WithClearIn(TColor color, TBitmap picture);
// The file header and palette, for writing a picture row by row. Rows follow bottom-up, padded to 4 bytes.
QByteArray BmpHead(int width, int height, int bits, const TPalette& palette = TBitmap::GreyPalette(),
                   int dpi = 96);

// Other programs leave the fourth byte at 0 or 1 when it means nothing: such a 32-bit picture becomes opaque.
void OpaqueIfUnused(TBitmap& bitmap);
