/*
 * Checks the file helpers against real temporary folders: temporary files and session folders,
 * lookup without regard to letter case, opening, replacing and naming files, and the repeatable
 * random numbers. Links, pipes, locks and a file size limit set up the situations in which a
 * helper must refuse or leave things alone. Such tests look at the return value and also at what
 * remains on disk afterwards. Each QTemporaryDir removes its folder when the test ends.
 */
#include "platform/file_name.h"
#include "platform/files.h"
#include "platform/random.h"
#include "platform/result_files.h"
#include "support/test_data.h"

#include <gmock/gmock.h>

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>

#include <csignal>
#include <map>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/resource.h>

#include <stdexcept>

#include <sys/stat.h>

using testing::ElementsAre;

TEST(Files, TemporaryFilesArePrivateAndNeverShared)
{
    struct stat about;
    ASSERT_EQ(stat(QFile::encodeName(GetTempDir()), &about), 0);
    EXPECT_EQ(about.st_mode & 0777, 0700u);
    const QString first = kvGetTempFile(".tmp"), second = kvGetTempFile(".tmp");
    // kvGetTempFile creates the file it names, so the second call finds 0 taken and moves on to 1.
    // A folder that does not exist yields an empty name.
    EXPECT_EQ(first, GetTempDir() + "~kvimagetemp0.tmp");
    EXPECT_EQ(second, GetTempDir() + "~kvimagetemp1.tmp");
    EXPECT_EQ(kvGetTempFile(".tmp", "/no/such/folder"), "");
    DeleteTempFiles();
    EXPECT_FALSE(QFile::exists(first) || QFile::exists(second));
}

// Locks count for each opening, so one process can stand for several here.
TEST(Files, OfSessionsStayUntilTheirProcessEnds)
{
    const QTemporaryDir folder;
    // The first folder looks like one of a session that ended, as nobody holds its lock; the
    // second lacks the ~kvimage prefix and must stay.
    const QString parent = folder.path() + '/', crashed = parent + "~kvimageAbCdEf/",
                  other = parent + "~mine/";
    for (const QString& path : {crashed, other})
        ASSERT_TRUE(QDir().mkpath(path) && ReplaceFile(path + "~kvimagetemp0.tmp", QByteArray("x")));
    const QString first = MakeSessionFolder(parent), snapshot = kvGetTempFile(".tmp", first);
    // Making another session clears abandoned folders, but the first one is still locked and keeps
    // its snapshot.
    const QString second = MakeSessionFolder(parent);
    EXPECT_NE(first, second);
    EXPECT_TRUE(QFile::exists(snapshot) && QFile::exists(other + "~kvimagetemp0.tmp"));
    EXPECT_FALSE(QFile::exists(crashed));
    // A name that is free again may belong to somebody else.
    DeleteTempFile(snapshot);
    ASSERT_TRUE(ReplaceFile(snapshot, QByteArray("other")));
    // DeleteTempFile also forgets the name, so this call must pass over the file that now bears
    // it.
    DeleteTempFiles();
    EXPECT_TRUE(QFile::exists(snapshot));
}

// Others may write in the parent folder.
TEST(Files, OfSessionsAreDeletedOnlyWhereTheyAreOurs)
{
    const QTemporaryDir folder, others;
    const QString parent = folder.path() + '/', document = "~kvimageAAAAAA/letter.txt";
    ASSERT_TRUE(QDir(parent).mkpath("~kvimageAAAAAA/~kvimagetemp") && ReplaceFile(parent + document, "x"));
    // Two links lead into a foreign folder, one in place of a session folder and one in place of a
    // temporary file. Clearing up may remove the inner link itself but must not follow either of
    // them.
    ASSERT_TRUE(ReplaceFile(others.filePath("~kvimagetemp0.tmp"), "x") &&
                QFile::link(others.path(), parent + "~kvimageBBBBBB") &&
                QFile::link(others.path(), parent + "~kvimageAAAAAA/~kvimagetemp1.tmp"));
    MakeSessionFolder(parent);
    EXPECT_TRUE(QFile::exists(parent + document));
    EXPECT_TRUE(QFile::exists(others.filePath("~kvimagetemp0.tmp")));
    EXPECT_FALSE(QFileInfo(parent + "~kvimageAAAAAA/~kvimagetemp1.tmp").isSymLink());

    // Another program may never let go of the parent's lock.
    const QString left = parent + "~kvimageCCCCCC";
    ASSERT_TRUE(QDir().mkpath(left));
    const int held = open(QFile::encodeName(parent), O_RDONLY);
    // The lock belongs to this separate opening of the folder, so MakeSessionFolder meets it as if
    // another program held it. It must neither wait nor clear up: the new folder is made and the
    // abandoned one stays.
    ASSERT_EQ(flock(held, LOCK_EX), 0);
    EXPECT_TRUE(MakeSessionFolder(parent).startsWith(parent + "~kvimage"));
    EXPECT_TRUE(QFile::exists(left));
    close(held);
}

TEST(Files, AreFoundInAnyLetterCaseAndListedByName)
{
    const QTemporaryDir folder;
    ASSERT_TRUE(QDir(folder.path()).mkpath("Mask/Soft"));
    for (const char* name : {"Mask/b.BMP", "Mask/A.bmp", "Mask/100.bmp", "Mask/8.bmp", "Mask/x.txt"})
        ASSERT_TRUE(ReplaceFile(folder.filePath(name), QByteArray("x")));
    EXPECT_EQ(FindFile(folder.path() + "\\mask\\a.BMP"), folder.filePath("Mask/A.bmp"));
    EXPECT_EQ(FindFile(folder.path() + "\\MASK\\"), folder.filePath("Mask/"));
    // Parts of the path that exist take their spelling from the disk, and backslashes become
    // slashes; a last part that is not found stays as typed, so the result can name a new file.
    EXPECT_EQ(FindFile(folder.path() + "\\mask\\new.bmp"), folder.filePath("Mask/new.bmp"));
    // Sorting goes by characters and not by number, which puts 100 before 8.
    EXPECT_THAT(GetFileList(folder.path() + "\\mask\\*.bmp"),
                ElementsAre("100.bmp", "8.bmp", "A.bmp", "b.BMP"));
    // The pattern *.* also matches names without a dot, such as this folder's.
    EXPECT_THAT(GetFileList(folder.path() + "/mask/*.*", QDir::Dirs), ElementsAre("Soft"));
}

TEST(Files, AreReadOnlyWhenTheyAreFiles)
{
    const QTemporaryDir folder;
    // Opening a pipe for reading normally waits for a writer, and /dev/zero never ends. OpenToRead
    // has to refuse both without hanging, yet follow a link to an ordinary file.
    ASSERT_EQ(mkfifo(QFile::encodeName(folder.filePath("pipe.png")), 0600), 0);
    ASSERT_TRUE(QFile::link("/dev/zero", folder.filePath("zeros.png")));
    ASSERT_TRUE(ReplaceFile(folder.filePath("a.png"), "x") &&
                QFile::link(folder.filePath("a.png"), folder.filePath("link.png")));
    for (const auto& [name, readable] :
         std::map<const char*, bool>{{"pipe.png", false}, {"zeros.png", false}, {"link.png", true}}) {
        QFile file(folder.filePath(name));
        EXPECT_EQ(OpenToRead(file), readable) << name;
    }
}

TEST(Files, TellTheirFacts)
{
    const QTemporaryDir folder;
    QFile file(folder.filePath("A.bmp"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.resize(5));
    ASSERT_TRUE(file.setFileTime(QDateTime({2001, 2, 3}, {4, 5, 7}), QFile::FileModificationTime));
    EXPECT_EQ(FileSizeOf(folder.path() + "\\a.bmp"), 5);
    EXPECT_EQ(FileSizeOf(folder.path()), 0);
    // Date and time are packed in the DOS format: (2001 - 1980) << 9 | 2 << 5 | 3 makes 0x2A43,
    // and 4 << 11 | 5 << 5 | 7 / 2 makes 0x20A3. Seconds are halved, so odd ones are lost.
    EXPECT_EQ(FileTimeOf(file.fileName()), 0x2A4320A3);
    EXPECT_GT(DiskFreeOf(folder.path()), 0);
    EXPECT_EQ(DiskFreeOf("/no/such/disk"), -1);
}

TEST(Files, AreReplacedOnlyWhenComplete)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.bmp");
    ASSERT_TRUE(ReplaceFile(path, QByteArray("old")));
    // The write succeeds with 4 bytes, so the callback returns false. That alone must discard the
    // half-written file; an exception does the same and reaches the caller.
    EXPECT_FALSE(ReplaceFile(path, [](QIODevice& file) { return file.write("half") < 0; }));
    EXPECT_THROW(ReplaceFile(path, [](QIODevice&) -> bool { throw std::runtime_error("full"); }),
                 std::runtime_error);
    EXPECT_EQ(Content(path), "old");
    QFile::setPermissions(path, QFile::ReadOwner);
    const QFile::Permissions own = QFile::permissions(path);
    // A read-only file can still be replaced, and its successor takes over the permissions.
    EXPECT_TRUE(ReplaceFile(path, QByteArray("new")));
    EXPECT_EQ(Content(path), "new");
    EXPECT_EQ(QFile::permissions(path), own);
    EXPECT_FALSE(ReplaceFile(folder.filePath("none/a.bmp"), QByteArray("x")));
    EXPECT_FALSE(ReplaceFile(folder.path(), QByteArray("x")));
    // Hidden files are listed too, so a leftover from one of the failed attempts would show up.
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden), QStringList("a.bmp"));
}

TEST(Files, OfAMadeUpNameAreNotWrittenThroughLinks)
{
    const QTemporaryDir folder;
    const QString own = folder.filePath("own"), link = folder.filePath("link"),
                  away = folder.filePath("away");
    ASSERT_TRUE(ReplaceFile(own, QByteArray("old")) && QFile::link(own, link) && QDir().mkdir(away));
    // ReplaceFile writes through a link to its target, while WriteResultFile puts a new file in
    // place of the link and leaves the target as it was.
    EXPECT_TRUE(ReplaceFile(link, QByteArray("chosen")));
    EXPECT_EQ(Content(own), "chosen");
    EXPECT_TRUE(WriteResultFile(link, "made up"));
    EXPECT_EQ(Content(own), "chosen");
    EXPECT_EQ(Content(link), "made up");

    ASSERT_TRUE(QFile::remove(link) && QFile::link(away, link));
    for (const QString& path : {link, folder.filePath(".."), folder.filePath(".")})
        EXPECT_FALSE(MakeResultFolder(path)) << qPrintable(path);
    EXPECT_TRUE(MakeResultFolder(away) && MakeResultFolder(folder.filePath("new/one")));
    // The link now leads to a folder; it is still the link that gives way, and the folder stays.
    EXPECT_TRUE(WriteResultFile(link, "x"));
    EXPECT_TRUE(QFileInfo(away).isDir());
}

TEST(Random, RepeatsFromItsSeed)
{
    SeedRandom(7);
    const int first = Random(1000);
    SeedRandom(7);
    EXPECT_EQ(Random(1000), first);
    // Results lie below the argument, which leaves 0 for 1; an argument of 0 also gives 0.
    EXPECT_EQ(Random(0), 0);
    EXPECT_EQ(Random(1), 0);
}

TEST(Files, TypedNamesCannotLeaveTheirFolder)
{
    for (const char* name : {"自定义", " a b ", "a.b", "...a"})
        EXPECT_TRUE(IsPlainFileName(name)) << name;
    // Dots are refused only where the whole name, without outer spaces, is "." or "..", so "...a"
    // passes. Both kinds of slash, the colon, wildcards and line breaks are refused anywhere.
    for (const char* name :
         {"", "  ", ".", "..", " .. ", "../a", "a\\b", "c:", "*", "a?", "\"", "<", ">", "|", "a\nb"})
        EXPECT_FALSE(IsPlainFileName(name)) << name;
}

TEST(Files, AFailedSaveLeavesNoFileBehind)
{
    const QTemporaryDir folder;
    // Exceeding the size limit would otherwise end the process by this signal; ignored, it lets
    // the write fail with an error.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit old;
    getrlimit(RLIMIT_FSIZE, &old);
    // Only the soft limit drops to 10 bytes. With the hard limit kept, the old value can be set
    // again, which happens before the checks because the limit holds for the whole process.
    const rlimit small{10, old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const bool written = ReplaceFile(folder.filePath("a"), QByteArray(100, 'x')); // fails only at the flush
    setrlimit(RLIMIT_FSIZE, &old);
    EXPECT_FALSE(written);
    EXPECT_TRUE(QDir(folder.path()).isEmpty(QDir::Files | QDir::Hidden));
}
