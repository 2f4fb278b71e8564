#pragma once
// The content to choose from (brushes, masks, patterns, curves ...): files of a shipped folder and of the
// user's folder of the same name. A folder is given as "Mask", or with a category as "Mask/柔边".

#include <QStringList>

#include <vector>

struct TContentFile
{
    QString Path;
    bool Own = false; // from the user's folder

    // The captions in lists, without and with the extension. The user's files are marked with ">".
    QString Title() const;
    QString Name() const;
};

// Both end with "/" and need not exist. The settings of the section Path may name other places.
QString ShippedFolder(const QString& folder);
QString UserFolder(const QString& folder);

enum class TContentOf
{
    ProgramAndUser,
    Program
};

// The files that match masks such as "*.bmp" in any letter case, sorted by caption; 8 comes before 13.
std::vector<TContentFile> ListContent(const QString& folder, const QStringList& masks,
                                      TContentOf whose = TContentOf::ProgramAndUser);
// The names of the subfolders, sorted in the same way, each once.
QStringList ListCategories(const QString& folder, TContentOf whose = TContentOf::ProgramAndUser);
