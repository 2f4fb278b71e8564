// The pages themselves are in manual/.

#include "content.h"

#include "formats/tutorials.h"

#include <QFile>

#include <stdexcept>

void MakeTutorials(const QString& program)
{
    const QByteArray list = WriteTutorials({
        {"裁剪照片并调整大小", "Help/crop.htm"},
        {"修正太暗、发灰或偏色的照片", "Help/exposure.htm"},
        {"去除斑点、杂物和红眼", "Help/retouch.htm"},
        {"抠图换背景", "Help/cutout.htm"},
        {"用蒙板融合两张照片", "Help/blend.htm"},
        {"虚化背景，突出主体", "Help/depth.htm"},
        {"给照片加上边框和日历", "Help/frame.htm"},
        {"一次缩小许多照片并加上水印", "Help/batch.htm"},
        {"把几张照片做成 GIF 动画", "Help/slideshow.htm"},
        {"从视频截取 GIF 并加上字幕", "Help/videoclip.htm"},
    });
    QFile file(program + "tips.dat");
    // The list is complete in memory before the file is opened. A short write is an error like a
    // failed open: write returns the bytes it took, or -1, and this must match the size of the
    // list.
    if (!file.open(QIODevice::WriteOnly) || file.write(list) != list.size())
        throw std::runtime_error("cannot write tips.dat");
}
