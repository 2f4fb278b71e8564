#pragma once
// Icon files of one picture.

#include "platform/bitmap.h"

#include <QByteArray>

#include <optional>

// In the picture's own size. The fourth byte of 32 bits is the alpha; pixels of the transparent colour are
// clear.
QByteArray WriteIco(const TBitmap& bitmap, std::optional<TColor> transparent = {});

// Takes the exact colours of picture `index` from the file when it is stored as plain 32-bit pixels. Qt's
// reader premultiplies them, which changes those that are partly transparent.
void RestoreIcoColors(QByteArrayView file, int index, TBitmap& picture);
