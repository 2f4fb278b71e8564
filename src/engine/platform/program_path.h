#pragma once

#include <QString>

// Tests set this to use another folder in place of the program's.
inline QString FixedProgramPath;
