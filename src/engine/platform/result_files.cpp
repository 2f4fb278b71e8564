/*
 * Creates folders and writes files, refusing or replacing a symbolic link that has the given name.
 */
#include "platform/result_files.h"

#include "platform/files.h"

#include <QFileInfo>

bool MakeResultFolder(const QString& path)
{
    const QFileInfo folder(path);
    return !folder.isSymLink() && folder.fileName() != "." && folder.fileName() != ".." &&
           QDir().mkpath(path);
}

bool WriteResultFile(const QString& path, const QByteArray& content)
{
    // A link goes first, as ReplaceFile would follow it; if it cannot be removed, nothing is
    // written.
    return (!QFileInfo(path).isSymLink() || QFile::remove(path)) && ReplaceFile(path, content);
}
