#pragma once
// Pictures on the clipboard: a flat one for other programs, and our own format, which keeps the alpha.

#include "platform/bitmap.h"

#include <QStringList>

#include <optional>

// A 32-bit picture. Other programs get `flat`, or without one the picture over the background colour.
void CopyBmpToClipboard1(TBitmap bmp, TColor backColor, TBitmap flat = {});
// A picture without alpha, only in the common format. An empty one empties the clipboard. The note beside it
// is for our own programs.
void CopyPlainPicture(const TBitmap& bmp, const QByteArray& note = {});
std::optional<TBitmap> GetBmpFromClipboard1();
QByteArray NoteOnClipboard();
// The copied files that exist.
QStringList ClipboardFiles();

// These two are cheap: they ask the clipboard's owner once after each change.
bool ClipboardHasPicture();
bool ClipboardHasFiles();
