#pragma once
// The screen, the pointer and the keys, whichever program has the focus. Places and sizes are device pixels
// of the whole desktop. All of it needs an X11 session; without one the answers are empty or false.

#include "platform/bitmap.h"

class QWidget;

bool CanCaptureScreen();
bool MayCaptureScreen(QWidget* parent); // tells the user when it cannot

TRect PrimaryScreenRect();
// The top-level window with its frame; the primary screen when the pointer is over none.
TRect WindowUnderPointer();

// 24 bits, black where no screen is. Empty on failure.
TBitmap CaptureScreen(const TRect& area);
// Into a 24-bit capture whose top left corner lies at (x0, y0).
void DrawMouseCursor(TBitmap& picture, int x0, int y0);

// Qt::Key_F1 to Qt::Key_F12, or Qt::Key_Control for either Ctrl key.
bool IsKeyDown(Qt::Key key);
