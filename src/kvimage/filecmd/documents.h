#pragma once
// Document windows for new, opened and captured pictures.

#include "platform/bitmap.h"

#include <functional>

class TqzImageVcl;

namespace kvimage
{
class TForm1;
class TForm2;

// Creates a window and lets `fill` build its document. Deletes it and returns null when that fails or throws.
TForm2* MakeDocument(TForm1& main, const std::function<bool(TForm2& document)>& fill);
// The same for a finished design: unnamed, not yet saved, and zoomed out until all of it shows.
bool MakeDesign(TForm1& main, const std::function<bool(TqzImageVcl& img)>& fill);
// "未命名 " and its number.
QString UnnamedCaption(const TForm2& document);

// Opens a file without listing it among the recent ones. Null after a failure, which the user is told.
TForm2* qzLoadPicturefile(TForm1& main, const QString& filename);
// Opens a bitmap as a new unnamed document.
bool qzLoadBitmap(TForm1& main, const TBitmap& bmp);
// The same for a bitmap handle from a camera. An empty bitmap is ignored.
bool CaptureBitmapProc(int64_t handle);

// What layer, composite and view of a document take.
constexpr double BytesToWorkOn(int width, int height)
{
    constexpr double BytesPerPixel = 8;
    return BytesPerPixel * width * height;
}
// Throws std::bad_alloc unless there is memory to work on any open picture and save it, also after a file is
// added.
void RequireRoomToWork(const TForm1& main, const QString& added = {});

int ScreenDpi();
}
