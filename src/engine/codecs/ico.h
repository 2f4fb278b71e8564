#pragma once
// Icon files of one picture.

#include "platform/bitmap.h"

#include <QByteArray>

#include <optional>

// The fourth byte of 32 bits is the alpha. Pixels of the transparent colour become clear.
QByteArray WriteIco(const TBitmap& bitmap, std::optional<TColor> transparent = {});

// One of the pictures that an icon file holds, as it is stored: plain pixels behind a header, or a PNG file.
QByteArrayView IcoPicture(QByteArrayView file, int index);

// Mends what Qt's reader makes of a stored picture with plain pixels of 24 or 32 bits. It premultiplies them,
// which changes the colours of partly transparent ones, and ignores the mask, which counts when no pixel has
// an alpha.
void CorrectIco(QByteArrayView stored, TBitmap& picture);
