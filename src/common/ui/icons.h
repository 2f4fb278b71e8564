#pragma once

#include <QIcon>

// The drawing icons/NAME.svg; an empty icon for an empty name.
QIcon Icon(const QString& name);
// The file of that drawing; it needs no window.
QByteArray IconDrawing(const QString& name);
