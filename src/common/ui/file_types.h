#pragma once
// The kinds of picture files that the dialogs offer: the fixed ones, then those that Ext.ini adds.

#include <QStringList>

#include <array>
#include <vector>

struct TFileType
{
    QString Title;
    QStringList Extensions; // without dots; the first is the default

    QString Filter() const; // as a file dialog shows it
};
std::vector<TFileType> OpenTypes(); // the first one matches all the others
std::vector<TFileType> SaveTypes();

struct TExtraType
{
    QString Extension, Title;
    bool Load = false, Save = false; // offered in the dialogs
    bool AskDepth = false;
    std::array<bool, 6> Depths{}; // 1, 4, 8, 16, 24 and 32 bits may be chosen
};
std::vector<TExtraType> ExtraTypes();

// By its extension: a .kvl or .qzl file.
bool IsLayered(const QString& path);
// There are two pairs of reader and writer for .qzl files; qzimage.ini chooses one. True for the usual pair.
bool UsualQzlPair();

// Lower case, without the dot.
QString ExtensionOf(const QString& path);
QString WithExtension(const QString& path, const QString& extension);
