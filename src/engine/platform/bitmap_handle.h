#pragma once
// Integer handles for bitmaps, for interfaces that pass only numbers. Use them on the GUI thread only.

#include "platform/bitmap.h"

// Registers a bitmap under a handle that is never reused.
class TBitmapHandle
{
public:
    explicit TBitmapHandle(const TBitmap& bitmap);
    ~TBitmapHandle();
    TBitmapHandle(const TBitmapHandle&) = delete;
    TBitmapHandle& operator=(const TBitmapHandle&) = delete;

    const int64_t Number;
};

// Returns null for a handle that is not registered.
const TBitmap* BitmapOfHandle(int64_t number);
