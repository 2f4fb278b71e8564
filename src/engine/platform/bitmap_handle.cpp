/*
 * Maps numbers to bitmaps for as long as their handle objects live; it stores pointers, not
 * copies.
 */
#include "platform/bitmap_handle.h"

#include <QHash>

static QHash<int64_t, const TBitmap*> lent;
static int64_t last = 0;

TBitmapHandle::TBitmapHandle(const TBitmap& bitmap) : Number(++last)
{
    lent.insert(Number, &bitmap);
}

TBitmapHandle::~TBitmapHandle()
{
    lent.remove(Number);
}

const TBitmap* BitmapOfHandle(int64_t number)
{
    return lent.value(number);
}
