#pragma once
// One hint at a time, pointing at a control.

#include <QString>

class QWidget;

// The user has switched the hints off: nothing below does anything.
extern bool ToolTipHidden;

// Points at the centre of the target, moved by dx and dy. A click on the hint closes it.
void ShowBalloonTip(QWidget* target, const QString& title, const QString& text, int dx = 0, int dy = 0);
void CloseBalloonTip();
// A frame around the target that appears three times.
void FlashWindowFrame(QWidget* target);
