/*
 * Finds the program's folders, keeps temporary and session files, looks up paths in any letter
 * case and replaces files in one step. Most functions that take a path from a user or a setting
 * pass it through FindFile first. Session folders rest on locks: a folder whose lock can be taken
 * belongs to no living process and may be deleted. Temporary files are noted in one shared list,
 * which is emptied when the application ends.
 */
#include "platform/files.h"

#include "platform/memory.h"
#include "platform/program_path.h"
#include "platform/settings.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDeadlineTimer>
#include <QDesktopServices>
#include <QFile>
#include <QFileInfo>
#include <QRandomGenerator>
#include <QScopeGuard>
#include <QStandardPaths>
#include <QThread>
#include <QUrl>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>

#include <dirent.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{
QString Folder(const QString& path)
{
    return path.endsWith('/') ? path : path + '/';
}

// Makes a folder that only this user can enter. Returns false when the name belongs to somebody else.
bool MakePrivate(const QString& path)
{
    // An existing folder is accepted too, so the checks after mkdir decide. lstat does not follow
    // links, which means that a link to a folder fails S_ISDIR even if its target belongs to the
    // user. Rights that are too wide or too narrow are set to 0700.
    const QByteArray name = QFile::encodeName(path);
    struct stat about;
    return (mkdir(name, 0700) == 0 || errno == EEXIST) && lstat(name, &about) == 0 &&
           S_ISDIR(about.st_mode) && about.st_uid == getuid() &&
           ((about.st_mode & 0777) == 0700 || chmod(name, 0700) == 0);
}

// The user's folder among those of others.
QString OwnName()
{
    return "/kvimage-" + QString::number(getuid());
}

// Returns the folder's handle, or -1. Follows a link only when the path ends with "/".
int OpenFolder(const QString& path)
{
    return open(QFile::encodeName(path), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
}

// Locks a folder and returns its handle, or -1 when another process holds the lock for longer than we wait.
// The system lifts the lock when the process ends, even after a crash.
int LockFolder(int folder, int milliseconds = 0)
{
    // Takes over the handle: on failure it is closed here, and -1 as input comes straight back.
    // With 0 milliseconds there is a single try.
    const QDeadlineTimer end(milliseconds);
    while (folder >= 0 && flock(folder, LOCK_EX | LOCK_NB) != 0) {
        if (errno == EWOULDBLOCK && !end.hasExpired()) {
            QThread::msleep(10);
            continue;
        }
        close(folder);
        return -1;
    }
    return folder;
}

constexpr char TempFilePrefix[] = "~kvimagetemp";

// Deletes a session folder and closes its handle, through which the files are reached: others may have put
// something else in its place.
void DeleteSessionFolder(const QString& path, int folder)
{
    struct stat about;
    // Folders of other users are left alone, and only files with the temporary prefix are deleted.
    // Anything else in the folder makes rmdir fail, so the folder stays.
    const bool own = fstat(folder, &about) == 0 && about.st_uid == getuid();
    DIR* const list = own ? fdopendir(folder) : nullptr;
    if (!list) {
        close(folder);
        return;
    }
    while (const dirent* const entry = readdir(list))
        if (QByteArrayView(entry->d_name).startsWith(TempFilePrefix))
            unlinkat(folder, entry->d_name, 0);
    // The handle, and so the lock, is held until closedir, which also closes the handle that
    // fdopendir took over.
    rmdir(QFile::encodeName(path));
    closedir(list);
}

QStringList& TempFiles()
{
    // The comma registers DeleteTempFiles once, when the list is first used. Qt runs it when the
    // application object is destroyed.
    static QStringList files = (qAddPostRoutine(DeleteTempFiles), QStringList());
    return files;
}

bool BeforeInList(const QString& a, const QString& b)
{
    // Names that differ only in case are ordered by their exact letters. Otherwise they would
    // count as equal, and their order after sorting would not be fixed.
    const int order = a.compare(b, Qt::CaseInsensitive);
    return order < 0 || (order == 0 && a < b);
}
}

QString ProgramPath()
{
    return Folder(FixedProgramPath.isEmpty() ? QCoreApplication::applicationDirPath() : FixedProgramPath);
}

QString ContentRootPath()
{
    const QString program = ProgramPath();
    // The first folder that contains "PenStyle" wins: the program's own, then two levels up, then
    // one.
    for (const char* folder : {"", "../../", "../"})
        if (QFileInfo(program + folder + "PenStyle").isDir())
            return Folder(QDir::cleanPath(program + folder));
    return program;
}

QString UserDataPath()
{
    const QString path = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/kvimage/";
    return QDir().mkpath(path) ? path : GetTempDir();
}

QString HistoryPath()
{
    // The default is an argument, so it is worked out, and its private parent folder made, even
    // when a setting exists.
    const QString path = Folder(RegReadStr("Path", "HistoryPath", DefaultHistoryPath()));
    return QDir().mkpath(path) ? path : GetTempDir();
}

QString DefaultHistoryPath()
{
    // Not the temporary folder, which may lie in memory.
    const QString own = "/var/tmp" + OwnName();
    return (MakePrivate(own) ? own + '/' : GetTempDir()) + "History/";
}

QString MakeSessionFolder(const QString& parent)
{
    constexpr int Patience = 1000;
    // The lock on the parent covers both the clean-up and the making of the new folder. Between
    // mkdtemp and its own lock a new folder looks abandoned, and another process could delete it.
    // If the lock does not come within a second, the clean-up is skipped but a folder is still
    // made.
    const int door = LockFolder(OpenFolder(parent), Patience); // one process at a time
    if (door >= 0)
        for (const QString& name : QDir(parent).entryList({"~kvimage??????"}, QDir::Dirs | QDir::NoSymLinks))
            if (const int left = LockFolder(OpenFolder(parent + name)); left >= 0)
                DeleteSessionFolder(parent + name, left);
    QByteArray name = QFile::encodeName(parent + "~kvimageXXXXXX");
    // The handle is left open on purpose of the lock, which lasts until the process ends. If this
    // step fails, the caller gets the parent itself.
    const bool made = mkdtemp(name.data()) && LockFolder(OpenFolder(QFile::decodeName(name))) >= 0;
    if (door >= 0)
        close(door);
    return made ? QFile::decodeName(name) + '/' : parent;
}

QString SnapshotPath()
{
    static const struct TSession
    {
        // The path is built from the parent, so the parent must be declared first. Both are set at
        // the first call and stay the same until exit.
        QString parent = HistoryPath(), path = MakeSessionFolder(parent);
        ~TSession()
        {
            // When no session folder could be made, path equals parent, which must not be deleted.
            // The final "/" is cut so that OpenFolder refuses a link.
            if (path != parent)
                DeleteSessionFolder(path.chopped(1), OpenFolder(path.chopped(1)));
        }
    } session;
    return session.path;
}

QString GetTempDir()
{
    const QString shared = QDir::tempPath() + OwnName();
    if (MakePrivate(shared))
        return shared + '/';
    // Somebody else has taken the name.
    const QString cache = QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation);
    QDir().mkpath(cache);
    MakePrivate(cache + "/kvimage");
    return cache + "/kvimage/";
}

QString GetSystemDir()
{
    return "/usr/bin/";
}

QString GetProgramFilesDir()
{
    const QString path =
        ReadSetting(TRoot::Machine, "Software\\Microsoft\\Windows\\CurrentVersion", "ProgramFilesDir")
            .value_or("");
    return path.isEmpty() ? "/opt/" : Folder(path);
}

QString kvGetTempFile(const QString& next, const QString& nph)
{
    const QString folder = nph.isEmpty() ? GetTempDir() : Folder(FindFile(nph));
    for (int i = 0; i < 1000000; ++i) {
        const QString path = folder + TempFilePrefix + QString::number(i) + next;
        // O_EXCL creates the file only if the name is free, in one step, so two processes cannot
        // get the same one. A taken name leads to the next number; another error ends the search,
        // since a new number would not help.
        const int file = open(QFile::encodeName(path), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
        if (file >= 0) {
            close(file);
            TempFiles() << path;
            return path;
        }
        if (errno != EEXIST)
            break;
    }
    return {};
}

void DeleteTempFile(const QString& path)
{
    QFile::remove(path);
    TempFiles().removeOne(path);
}

void DeleteTempFiles()
{
    for (const QString& file : std::exchange(TempFiles(), {}))
        QFile::remove(file);
}

QString FindFile(const QString& path)
{
    if (path.isEmpty() || QFileInfo::exists(path))
        return path;
    const QString native = QString(path).replace('\\', '/');
    if (QFileInfo::exists(native))
        return native;
    // Starting at -2 skips a final "/", so "a/b/" is cut before "b/". The folder part is looked up
    // by the same function: for "Mask\A.BMP" it finds "Mask", then compares its entries with
    // "A.BMP" and may return "Mask/a.bmp".
    const auto cut = native.lastIndexOf('/', native.endsWith('/') ? -2 : -1);
    const QString name = native.mid(cut + 1), plain = name.endsWith('/') ? name.chopped(1) : name;
    const QString folder = cut < 0 ? QString() : cut == 0 ? "/" : FindFile(native.left(cut)) + '/';
    for (const QString& entry :
         QDir(folder.isEmpty() ? "." : folder).entryList(QDir::AllEntries | QDir::Hidden, QDir::Name))
        if (entry.compare(plain, Qt::CaseInsensitive) == 0)
            return folder + entry + (name.endsWith('/') ? "/" : "");
    return folder + name;
}

QString TrimmedPath(const QString& path)
{
    return QFileInfo(FindFile(path)).isFile() ? path : path.trimmed();
}

bool OpenToRead(QFile& file)
{
    return QFileInfo(file).isFile() && file.open(QIODevice::ReadOnly);
}

QByteArray ReadWhole(QFile& file)
{
    RequireFree(double(file.size() - file.pos()));
    return file.readAll();
}

QStringList GetFileList(const QString& mask, QDir::Filters kind)
{
    const QString native = QString(mask).replace('\\', '/');
    // The cut lies behind the last separator: "Mask\*.bmp" gives "Mask/" and "*.bmp". Without a
    // separator it is 0 and the current folder is searched. "*.*" becomes "*" because Qt would
    // demand a dot in the name.
    const auto cut = native.lastIndexOf('/') + 1;
    const QString pattern = native.mid(cut);
    const QDir folder(cut == 0 ? "." : FindFile(native.left(cut)));
    QStringList names =
        folder.entryList({pattern == "*.*" ? "*" : pattern}, kind | QDir::NoDotAndDotDot, QDir::NoSort);
    std::sort(names.begin(), names.end(), BeforeInList);
    return names;
}

qint64 FileSizeOf(const QString& path)
{
    const QFileInfo file(FindFile(path));
    return file.isFile() ? file.size() : 0;
}

int32_t FileTimeOf(const QString& path)
{
    const QDateTime changed = QFileInfo(FindFile(path)).lastModified();
    const QDate day = changed.date();
    const QTime time = changed.time();
    // A missing file has no valid time; its year reads as 0, so it ends here too.
    if (day.year() < 1980)
        return 0;
    return (day.year() - 1980) << 25 | day.month() << 21 | day.day() << 16 | time.hour() << 11 |
           time.minute() << 5 | time.second() / 2;
}

qint64 DiskFreeOf(const QString& path)
{
    std::error_code error;
    const auto disk = std::filesystem::space(QFile::encodeName(FindFile(path)).constData(), error);
    return error ? -1 : qint64(disk.available);
}

bool ReplaceFile(const QString& path, const std::function<bool(QIODevice& file)>& write)
{
    const QFileInfo old(path);
    // A link is resolved first, so that the rename replaces the file behind it and not the link.
    const QString target = old.exists() ? old.canonicalFilePath() : old.absoluteFilePath();
    if (old.isDir())
        return false;
    // The new file must lie in the target's folder, because rename does not work across file
    // systems.
    const QByteArray folder = QFile::encodeName(QFileInfo(target).path());
    const QByteArray name = folder + "/.~" + QByteArray::number(QRandomGenerator::system()->generate64(), 36);
    // A file without a name vanishes even when the program is killed. It gets its name through /proc.
    int handle = access("/proc/self/fd", F_OK) == 0 ? open(folder, O_TMPFILE | O_RDWR | O_CLOEXEC, 0666) : -1;
    const bool unnamed = handle >= 0;
    if (!unnamed)
        handle = open(name, O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, 0666);
    if (handle < 0)
        return false;
    const auto cleanup = qScopeGuard([&] {
        close(handle);
        unlink(name); // has no effect once the file is renamed
    });
    QFile file;
    // All data must be on the disk before the rename, or a crash could leave an incomplete file
    // under the target's name. QFile does not close a handle it was given; the guard does, also
    // when the writer throws.
    if (!file.open(handle, QIODevice::ReadWrite) || !write(file) || !file.flush() ||
        file.error() != QFile::NoError || fsync(handle) != 0)
        return false;
    // The new file takes over the access rights of the old one, if there is one.
    if (struct stat about; stat(QFile::encodeName(target), &about) == 0)
        fchmod(handle, about.st_mode & 0777);
    // linkat cannot replace an existing file, so the nameless file first gets the spare name and
    // is then renamed over the target.
    const QByteArray link = "/proc/self/fd/" + QByteArray::number(handle);
    if (unnamed && linkat(AT_FDCWD, link, AT_FDCWD, name, AT_SYMLINK_FOLLOW) != 0)
        return false;
    return std::rename(name, QFile::encodeName(target)) == 0;
}

bool ReplaceFile(const QString& path, const QByteArray& content)
{
    return ReplaceFile(path, [&](QIODevice& file) { return file.write(content) == content.size(); });
}

bool OpenWithDesktop(const QString& pathOrUrl)
{
    // An existing file or folder goes before an address. Other schemes, such as ftp, are refused.
    const QString path = FindFile(pathOrUrl);
    if (QFileInfo::exists(path))
        return QDesktopServices::openUrl(QUrl::fromLocalFile(QFileInfo(path).absoluteFilePath()));
    const QUrl address(pathOrUrl, QUrl::StrictMode);
    return QStringList{"http", "https", "mailto"}.contains(address.scheme()) &&
           QDesktopServices::openUrl(address);
}
