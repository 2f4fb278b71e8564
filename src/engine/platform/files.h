#pragma once
// Folders and files. Paths may come with both separators and in any letter case; folders end with "/".

#include <QDir>
#include <QString>
#include <QStringList>

#include <functional>
#include <utility>

class QFile;
class QIODevice;

QString ProgramPath();
// The folder that holds the shipped content: the program's, or the one that is one or two levels above it.
QString ContentRootPath();
// The folder for the user's own content.
QString UserDataPath();
// The folder for undo files, taken from the settings, and the one that is used without a setting.
QString HistoryPath();
QString DefaultHistoryPath();
// This process's own subfolder of HistoryPath. It is deleted at exit, or after a crash at the next start.
QString SnapshotPath();
// The temporary folder: private to the user and shared by both programs.
QString GetTempDir();
// Where the system's own programs lie, and where others are installed (a setting of the machine).
QString GetSystemDir();
QString GetProgramFilesDir();

// Creates an empty file "~kvimagetemp" + number + `next` in the folder `nph`, by default the temporary one.
// Nobody else gets the same name. It is deleted when the program ends. Returns an empty path on failure.
QString kvGetTempFile(const QString& next, const QString& nph = {});
void DeleteTempFile(const QString& path);
void DeleteTempFiles();

// A temporary file that its destructor deletes. The path is empty when it could not be created.
class TTempFile
{
public:
    TTempFile() = default;
    TTempFile(const QString& next, const QString& nph) : path(kvGetTempFile(next, nph)) {}
    TTempFile(TTempFile&& other) noexcept : path(std::exchange(other.path, {})) {}
    TTempFile& operator=(TTempFile&& other) noexcept
    {
        path.swap(other.path);
        return *this;
    }
    ~TTempFile()
    {
        if (!path.isEmpty())
            DeleteTempFile(path);
    }
    const QString& Path() const { return path; }

private:
    QString path;
};

// Makes a folder that stays locked while this process lives. Deletes those that ended processes of the user
// have left. Others may write in the parent folder too.
QString MakeSessionFolder(const QString& parent);

// Finds the file or folder in any letter case and with either separator. If there is none, returns the path
// with "/".
QString FindFile(const QString& path);
// Cuts the blanks around a path, unless a file has them in its name.
QString TrimmedPath(const QString& path);
// Opens a file for reading. Refuses pipes and devices, which may block the program for good, also behind a
// link.
bool OpenToRead(QFile& file);
// Reads the rest of an open file. Throws std::bad_alloc when there is no room for it.
QByteArray ReadWhole(QFile& file);
// The names that match a path with a mask such as "Mask\*.bmp", in name order.
QStringList GetFileList(const QString& mask, QDir::Filters kind = QDir::Files);

// Returns 0 when the path is not a file.
qint64 FileSizeOf(const QString& path);
// The last change in local time: years since 1980, month, day, hour, minute and half the seconds in 7, 4, 5,
// 5, 6 and 5 bits.
int32_t FileTimeOf(const QString& path);
// The bytes that the user may still write on the disk of a path; -1 when the path does not exist.
qint64 DiskFreeOf(const QString& path);

// Writes a file beside the target and puts it in its place when it is complete and safe on the disk. On
// failure (also when the writer answers false or throws) the old file stays as it was.
bool ReplaceFile(const QString& path, const std::function<bool(QIODevice& file)>& write);
bool ReplaceFile(const QString& path, const QByteArray& content);

// Opens a file, a folder or an http, https or mailto address with the program that the desktop has for it.
bool OpenWithDesktop(const QString& pathOrUrl);
