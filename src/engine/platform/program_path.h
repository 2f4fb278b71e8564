#pragma once

#include <QString>

// A test's folder in place of the program's; empty outside tests.
inline QString FixedProgramPath;
