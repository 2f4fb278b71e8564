#pragma once

#include <QString>

namespace kvimage
{
class TForm1;

// Puts a file at the top of the File menu's list of the last ten.
void AddFileHistory(TForm1& main, const QString& filename);
}
