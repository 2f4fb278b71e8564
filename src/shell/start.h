#pragma once

#include <QString>

namespace kvimage
{
// The whole program, from the command line to its end.
int RunEditor(int argc, char** argv);

// A sign for each of .bmp, .jpg, .gif and .png: 1 offers this program for the user's files of that type,
// anything else takes the offer back.
bool ApplyAssociationFlags(const QString& flags);
QString AssociationFlags(); // as they are now
// How a desktop entry has to write the path of a program.
QString QuotedCommand(const QString& program);
}
