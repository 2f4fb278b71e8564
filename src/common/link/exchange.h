#pragma once
// What the two programs know of each other, and the files in the temporary folder in which a frame travels.

#include "platform/files.h"

#include <algorithm>

// The editor's window has this in its caption, and its process keeps this marker.
inline const QString EditorCaptionPart = "Korvane图像处理系统 7.";
constexpr const char* EditorMarker = "korvanesoft image manage system is run";
// The answer to a message that has been obeyed.
constexpr int MessageDone = 100;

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
