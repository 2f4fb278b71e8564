#pragma once
// What the animation maker does to single pictures. What fails throws std::bad_alloc.

#include "platform/bitmap.h"

#include <QStringList>

#include <optional>

namespace kvatmake
{
inline bool Exceeds(TSize picture, TSize canvas)
{
    return picture.width > canvas.width || picture.height > canvas.height;
}
// A fourth byte is dropped.
TBitmap In24Bits(TBitmap bmp);
// A part of a picture of 8, 24 or 32 bits, in 24 bits.
TBitmap Cropped(const TBitmap& bmp, const TRect& box);
// Bicubic, from any depth to 24 bits. `Fitted` of raster/fitted.h gives a size that keeps the proportions.
TBitmap Resampled(const TBitmap& src, TSize size, int threads = 1);
// Reads a picture upright and on white, in 24 bits. Returns nothing when the file cannot be read.
std::optional<TBitmap> LoadPictureFile(const QString& path);

// Whether the picture has so many colours that it should be dithered.
bool GetKSFS(const TBitmap& src);
// The first pixel of the colour, row by row; (-1, -1) for none.
TPoint FindCor(const TBitmap& bmp, TColor color);
// The first of some plain key colours that no pixel has.
std::optional<TColor> UnusedKeyColor(const TBitmap& bmp);
// The nearest colour to the wanted one that no pixel has.
TColor UnusedColor(const TBitmap& bmp, TColor wanted);
// The target has 24 bits.
void CopyBmpExceptColor(const TBitmap& src, TBitmap& dst, TColor key, int left, int top);

// The centre, then the corners and sides counter-clockwise from the top left.
QStringList PlacementNames();
// Where the top left of a picture lies on the canvas; `placement` counts in that list.
TPoint Placed(int placement, TSize picture, TSize canvas);
}
