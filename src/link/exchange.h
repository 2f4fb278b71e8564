#pragma once
// The files in the temporary folder in which a frame travels between the two programs.

#include "platform/files.h"

#include <algorithm>

// In the order in which the editor looks for them.
constexpr const char* ExchangeNames[] = {"IMAGE_EDIT.bmpt", "IMG_EDIT.bmpt", "IMG_EDIT.bmp",
                                         "IMAGE_EDIT.bmp"};

inline bool HasExchangeName(const QString& path)
{
    const QString own = QFileInfo(path).fileName();
    return std::ranges::any_of(ExchangeNames,
                               [&](const char* name) { return own.compare(name, Qt::CaseInsensitive) == 0; });
}

inline bool IsExchangeFile(const QString& path)
{
    return HasExchangeName(path) && QFileInfo(path).dir() == QDir(GetTempDir());
}
