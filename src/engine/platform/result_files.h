#pragma once
// Files and folders whose names the program makes up, such as batch results. In a folder from an archive such
// a name may belong to a link, which could lead to any file of the user. No link is followed here;
// ReplaceFile follows those that the user chose.

#include <QByteArray>
#include <QString>

// Makes sure that there is a folder of this name. Answers false for a link, "." and "..".
bool MakeResultFolder(const QString& path);
// Like ReplaceFile, but replaces a link instead of the file that it points to.
bool WriteResultFile(const QString& path, const QByteArray& content);
