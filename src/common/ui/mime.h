#pragma once

#include <QFileInfo>
#include <QMimeData>
#include <QUrl>

// The files among what was dropped or copied.
inline QStringList ExistingFiles(const QMimeData& data)
{
    QStringList files;
    for (const QUrl& url : data.urls())
        if (QFileInfo(url.toLocalFile()).isFile())
            files << url.toLocalFile();
    return files;
}
