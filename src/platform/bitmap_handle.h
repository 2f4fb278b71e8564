#pragma once
// Numbers that stand for bitmaps where only a number can be handed over. The interface thread's alone.

#include "platform/bitmap.h"

// Lends a bitmap out under a number that never comes again.
class TBitmapHandle
{
public:
    explicit TBitmapHandle(const TBitmap& bitmap);
    ~TBitmapHandle();
    TBitmapHandle(const TBitmapHandle&) = delete;
    TBitmapHandle& operator=(const TBitmapHandle&) = delete;

    const int64_t Number;
};

// Null for a number that is not lent out.
const TBitmap* BitmapOfHandle(int64_t number);
