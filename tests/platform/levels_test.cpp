/*
 * Walks the source folders and checks that an include goes only to the same level or a lower one.
 * Ranks turns rows of folder names into numbers, and the test compares the number of the including
 * folder with that of the included one. A folder that neither table lists stops the test, so a new
 * folder has to be entered in a row here first.
 */
#include "support/test_data.h"

#include <gmock/gmock.h>

#include <QDirIterator>
#include <QHash>
#include <QRegularExpression>

// Folders in one row may include each other and all rows before theirs.
static QHash<QString, int> Ranks(const QStringList& rows)
{
    QHash<QString, int> ranks;
    for (int rank = 0; rank < rows.size(); ++rank)
        for (const QString& folder : rows[rank].split(' '))
            ranks[folder] = rank;
    return ranks;
}

TEST(Levels, NoIncludePointsUpOrIntoPrivateState)
{
    const QStringList shared{
        "platform", "link", "codecs raster", "model layerstyle text3d", "formats transform adjust", "ui"};
    const auto editor =
        Ranks(shared + QStringList{"shell docwindow", "filecmd", "paint", "filters", "commands",
                                   "styledialog", "texttools", "calendar", "batch"});
    const auto animator = Ranks(shared + QStringList{"animation video", "animator", "animgen"});
    const QRegularExpression include(R"re(#include "(\w+)/([^"]+)")re");
    int checked = 0;
    for (QDirIterator files(TestData("../../src"), {"*.h", "*.cpp"}, QDir::Files,
                            QDirIterator::Subdirectories);
         files.hasNext();) {
        QFile file(files.next());
        const QString folder = files.fileInfo().dir().dirName();
        if (files.fileName() == "main.cpp")
            continue;
        // Shared folders have the same ranks in both tables. Seen from an animator folder, "paint"
        // is unknown, counts as INT_MAX and is refused.
        const auto& ranks = editor.contains(folder) ? editor : animator;
        ASSERT_TRUE(ranks.contains(folder) && file.open(QIODevice::ReadOnly)) << qPrintable(file.fileName());
        for (const auto& match : include.globalMatch(QString::fromUtf8(file.readAll()))) {
            const QString used = match.captured(1);
            // A state.h belongs to its own folder, whatever the ranks say.
            const bool allowed =
                match.captured(2) == "state.h" ? used == folder : ranks.value(used, INT_MAX) <= ranks[folder];
            EXPECT_TRUE(allowed) << qPrintable(folder + '/' + files.fileName() + ": " + match.captured());
            ++checked;
        }
    }
    // With a wrong path the loop would check nothing and pass.
    EXPECT_GT(checked, 0);
}
