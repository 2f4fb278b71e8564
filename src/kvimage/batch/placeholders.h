#pragma once

#include <QDateTime>
#include <QString>

namespace kvimage
{
// The text for one picture: placeholders such as "%序号%" or "%EXIFDate%" become its number in the list, its
// name, size and dates. What was put in is never searched for placeholders.
QString GetRealTxt(const QString& s, int id, const QString& filename, int nwidth, int nheight,
                   const QDateTime& now = QDateTime::currentDateTime());
}
