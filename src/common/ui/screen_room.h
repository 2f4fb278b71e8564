#pragma once

#include <QSize>

class QDialog;

// Keeps a dialog within the work area of a screen: where its controls have no room they scroll, and its last
// row, with OK and Cancel, stays below them. Call it before the dialog is shown.
void KeepOnScreen(QDialog& dialog, QSize workarea);
