#pragma once

#include "platform/canvas.h"

class QWidget;

// Lets the user choose family, size in points, colour and style. False when it is cancelled.
bool ChooseFont(QWidget* parent, TFont& font);
