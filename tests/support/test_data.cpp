/*
 * Finds and reads test files; LinesOf builds on Content, so it reports unreadable files too.
 */
#include "support/test_data.h"

#include <gtest/gtest.h>

#include <QFile>

QString TestData(const QString& name)
{
    return TEST_DATA + name;
}

QByteArray Content(const QString& path)
{
    QFile file(path);
    // The test goes on after this failure, with empty content.
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << path.toStdString();
    return file.readAll();
}

QStringList LinesOf(const QString& path)
{
    return QString::fromUtf8(Content(path)).split('\n', Qt::SkipEmptyParts);
}
