#pragma once

#include "animator/document_window.h"

namespace kvatmake
{
// Shows the last frame for `elapsed` more milliseconds, and adds the capture only if it looks different.
void AddCapture(TForm2& document, TBitmap capture, int elapsed);
// The place of the stop button: below the outline, else wherever it is not recorded, if need be smaller.
// Without any room it lies inside.
QRect StopButtonOf(const QRect& outline, const QRect& screen);
}
