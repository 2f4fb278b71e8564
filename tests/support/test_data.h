#pragma once

#include <QStringList>

// The path of a file or folder in tests/data/.
QString TestData(const QString& name);

// What a file holds. One that cannot be read fails the test.
QByteArray Content(const QString& path);
QStringList LinesOf(const QString& path); // without the empty ones
