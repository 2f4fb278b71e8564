#pragma once
// How the two programs recognise each other, and the temporary files in which they pass a frame.

#include "platform/files.h"

#include <algorithm>

// Parts of the captions of the main windows, and the marker that exists while the editor runs.
inline const QString EditorCaptionPart = "Korvane图像处理系统 7.";
inline const QString MakerCaptionPart = "Korvane动画制作 7.";
constexpr const char* EditorMarker = "korvanesoft image manage system is run";
// The answer to a message that has been carried out.
constexpr int MessageDone = 100;

// The files that can hold a frame, in the order in which the editor looks for them.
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
