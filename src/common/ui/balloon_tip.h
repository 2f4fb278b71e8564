#pragma once
// One hint at a time, pointing at a control.

#include <QString>

class QWidget;

// The user has switched the hints off: no hint or frame appears.
extern bool ToolTipHidden;

// Points at the centre of the target, moved by dx and dy. A click on the hint closes it and reaches what
// lies below.
void ShowBalloonTip(QWidget* target, const QString& title, const QString& text, int dx = 0, int dy = 0);
void CloseBalloonTip();
// Flashes a frame around the target three times.
void FlashWindowFrame(QWidget* target);

// True while the hint with this counter has been shown fewer than `times` times. Counts the call as shown; a
// hint whose counter cannot be saved is not due.
bool IsDue(const QString& counter, int times = 3);
// Shows a balloon titled "提示信息" while hints are on, the user is here and this one is due. True when it is
// shown.
bool ShowBalloonIfDue(const QString& counter, QWidget* target, const QString& text, int dx = 0, int dy = 0);
