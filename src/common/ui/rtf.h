#pragma once

#include <QString>

bool IsRtf(const QByteArray& file);
// The words of a rich-text file, without their look.
QString PlainWords(const QByteArray& rtf);
