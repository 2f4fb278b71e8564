#pragma once

#include <QString>

namespace kvimage
{
// The whole program, from the command line to its end.
int RunEditor(int argc, char** argv);

// One character each for .bmp, .jpg, .gif and .png: 1 associates the type with this program, anything else
// removes the association.
bool ApplyAssociationFlags(const QString& flags);
QString AssociationFlags(); // the present associations in that form
// Quotes a program's path for a desktop entry.
QString QuotedCommand(const QString& program);
}
