#pragma once

#include <QString>

bool IsRtf(const QByteArray& file);
// The plain text of a rich-text file.
QString PlainWords(const QByteArray& rtf);
