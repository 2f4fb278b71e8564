#pragma once

#include "animator/document_window.h"

namespace kvatmake
{
// The last frame has been on the screen for so many more milliseconds, and now the capture is. It becomes a
// frame only when it looks different.
void AddCapture(TForm2& document, TBitmap capture, int elapsed);
// Below the outline, or wherever it stays out of the recording, if need be smaller. Without any room it lies
// inside.
QRect StopButtonOf(const QRect& outline, const QRect& screen);
}
