#pragma once

#include "platform/canvas.h"

#include <QFont>
#include <QStringList>

// The classic Chinese family names and all installed families, sorted without regard to case.
QStringList FontNames();
bool FontInstalled(const QString& name);

// The installed family that stands for a name: the classic Chinese and system names map to free fonts, a
// missing family to the substitute.
QString FontFamily(const QString& name);

// The Qt font, which has no colour and no angle.
QFont FontOf(const TFont& font);
