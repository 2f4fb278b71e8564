#include "support/golden.h"
#include "support/test_data.h"

#include <gmock/gmock.h>

#include <QDir>

// Runs after all other test programs, which have left their claims in a folder.
TEST(Tables, HaveNoRowThatNoTestRuns)
{
    const QDir folder(qEnvironmentVariable("TABLE_CLAIMS"));
    QStringList claimed;
    for (const QFileInfo& claims : folder.entryInfoList({"*.claims"}))
        claimed += LinesOf(claims.filePath());
    for (const QString& table : QDir(TestData("")).entryList({"*.tsv"}))
        for (const TTableRow& row : RowsOf(table))
            EXPECT_TRUE(claimed.contains(table + ' ' + row.Operation))
                << "No test runs " << row.Case.toStdString() << " of " << table.toStdString();
}
