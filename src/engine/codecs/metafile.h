#pragma once
// Windows metafiles: drawings stored as a list of commands.

#include "platform/bitmap.h"

#include <QByteArray>

#include <optional>

// The drawing on white, in 24 bits. Nothing when the bytes are neither a WMF nor an EMF file. A drawing for a
// printer can be too large and is then reduced: dpi is the resolution that keeps its size on paper, else 0.
std::optional<TBitmap> ReadMetafile(QByteArrayView file, int* dpi = nullptr);
bool IsWmf(QByteArrayView file);
bool IsEmf(QByteArrayView file);

// These write one bitmap; pixels of the transparent colour are not painted.
QByteArray WriteWmf(const TBitmap& bitmap, std::optional<TColor> transparent = {});
QByteArray WriteEmf(const TBitmap& bitmap, std::optional<TColor> transparent = {});
