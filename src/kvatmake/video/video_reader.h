#pragma once

#include "video/video.h"

namespace kvatmake
{
// Frames of any moving-picture file by time (milliseconds) or by number, at most 4096 pixels on a side. A
// request that gives false leaves the picture as it is.
class TkvVideoReader
{
public:
    bool OpenFile(const QString& filename); // the extension tells the kind
    void CloseFile() { video.reset(); }
    bool IsOpened() const { return video != nullptr; }
    const TVideo& Video() const { return *video; } // the length and the other facts of the open file

    // False also when the time falls on the frame delivered last.
    bool GetFrameByTime(int nTime, TBitmap& bmp);
    bool GetFrameID(int ID, TBitmap& bmp);
    // Requests beyond the end get the last frame instead of starting over.
    void SetCanNotLoop(bool Value);

private:
    std::unique_ptr<TVideo> video;
    int fOldFrameID = -1;
};
}
