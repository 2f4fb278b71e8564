#pragma once

#include "platform/bitmap.h"
#include "platform/threads.h"

#include <QByteArray>
#include <QImage>

#include <optional>

// 32 bits are written with their alpha, 1 to 8 bits with their palette. The bytes are the same on any number
// of threads. Empty for an empty bitmap.
QByteArray WritePng(const TBitmap& bitmap, int dpi = 96, int threads = MachineThreads());

// An animation looks like a picture: its first frame.
bool IsAnimatedPng(QByteArrayView file);

// Qt's reader mixes up colours of 16 bits when one of them stands for clear pixels. Takes that colour out of
// the file; after reading, ClearColor applies it.
std::optional<QRgba64> TakeDeepKey(QByteArray& file);
void ClearColor(QImage& image, QRgba64 key);
