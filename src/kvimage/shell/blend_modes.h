#pragma once

#include <QStringList>

namespace kvimage
{
// The 33 blend modes as lists show them; the index is the mode.
const QStringList& BlendModeNames();
}
