#pragma once

#include <QString>

// The path of a file or folder in tests/data/.
QString TestData(const QString& name);
