#pragma once

#include "platform/bitmap.h"
#include "platform/threads.h"

#include <QByteArray>

// 32 bits are written with their alpha, 1 to 8 bits with their palette. The bytes are the same on any number
// of threads. Empty for an empty bitmap.
QByteArray WritePng(const TBitmap& bitmap, int dpi = 96, int threads = MachineThreads());
