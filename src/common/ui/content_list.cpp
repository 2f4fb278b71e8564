/*
 * Finds the shipped and the user's folder for a kind of content and lists their files or
 * subfolders as one sorted series. The first part of a folder name selects the root, which a
 * setting may replace, and the rest is a path below that root. Both lists are built by asking the
 * two folder functions anew on each call, so a changed setting takes effect at the next listing.
 */
#include "ui/content_list.h"

#include "platform/files.h"
#include "platform/settings.h"

#include <QCollator>
#include <QFileInfo>

#include <algorithm>

QString TContentFile::Title() const
{
    return (Own ? ">" : "") + QFileInfo(Path).completeBaseName();
}

QString TContentFile::Name() const
{
    return (Own ? ">" : "") + QFileInfo(Path).fileName();
}

static QString WithSlash(const QString& folder)
{
    return folder.endsWith('/') ? folder : folder + '/';
}

// For "Mask/柔边" the part after the first slash, "柔边", goes below the root. For "Mask" that part is
// empty and the root itself results, with one slash at its end.
static QString InCategory(const QString& root, const QString& folder)
{
    return FindFile(WithSlash(WithSlash(root) + folder.section('/', 1)));
}

QString ShippedFolder(const QString& folder)
{
    const QString name = folder.section('/', 0, 0);
    const QString chosen = FindFile(RegReadStr("Path", name, {}));
    // As first written, the setting names a folder beside the program, but the content may lie elsewhere.
    return InCategory(QFileInfo(chosen).isDir() ? chosen : ContentRootPath() + name, folder);
}

QString UserFolder(const QString& folder)
{
    const QString name = folder.section('/', 0, 0);
    // The user's place is stored under the name with 1 added, such as "Mask1" beside "Mask" for
    // the shipped one.
    return InCategory(FindFile(RegReadStr("Path", name + '1', UserDataPath() + name)), folder);
}

static QCollator NameOrder()
{
    QCollator order{QLocale(QLocale::Chinese)};
    order.setNumericMode(true);
    return order;
}

std::vector<TContentFile> ListContent(const QString& folder, const QStringList& masks, TContentOf whose)
{
    std::vector<TContentFile> files;
    const auto add = [&](const QString& path, bool own) {
        for (const QString& name : QDir(path).entryList(masks, QDir::Files | QDir::Hidden, QDir::Name))
            files.push_back({path + name, own});
    };
    add(ShippedFolder(folder), false);
    if (whose == TContentOf::ProgramAndUser)
        add(UserFolder(folder), true);
    std::ranges::stable_sort(files, NameOrder(), &TContentFile::Title);
    return files;
}

QStringList ListCategories(const QString& folder, TContentOf whose)
{
    QStringList names = GetFileList(ShippedFolder(folder) + '*', QDir::Dirs);
    if (whose == TContentOf::ProgramAndUser)
        names += GetFileList(UserFolder(folder) + '*', QDir::Dirs);
    names.removeDuplicates();
    std::ranges::stable_sort(names, NameOrder());
    return names;
}
