#pragma once
// PNG files.

#include "platform/bitmap.h"
#include "platform/threads.h"

#include <QByteArray>
#include <QImage>

#include <optional>

// 32 bits are written with their alpha, 1 to 8 bits with their palette. The bytes are the same on any number
// of threads. Empty for an empty bitmap.
QByteArray WritePng(const TBitmap& bitmap, int dpi = 96, int threads = MachineThreads());

// False when a chunk reaches beyond the end. Qt's reader takes the memory for it before it notices.
bool HoldsItsChunks(QByteArrayView file);

// Whether the file is an animation. Programs that know only pictures show its first frame.
bool IsAnimatedPng(QByteArrayView file);

// Qt's reader damages pictures with 16 bits per channel in which one colour stands for transparent pixels.
// TakeDeepKey removes that colour from the file and returns it; ClearColor applies it after reading. A colour
// of another length is only removed.
std::optional<QRgba64> TakeDeepKey(QByteArray& file);
void ClearColor(QImage& image, QRgba64 key);
