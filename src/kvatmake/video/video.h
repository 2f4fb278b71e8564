#pragma once
// The kinds of moving-picture files behind TkvVideoReader. Times are milliseconds.

#include "platform/bitmap.h"

#include <QString>

#include <memory>

namespace kvatmake
{
class TVideo
{
public:
    virtual ~TVideo() = default;

    // FrameID is the number of the caller's frame and is updated. False when that is still the right one.
    virtual bool GetFrameByTime(int time, int& FrameID, TBitmap& bmp) = 0;
    virtual bool GetFrameID(int ID, TBitmap& bmp) = 0;

    int TimeLength = 0, AudioTimeLength = 0, FrameCount = 0;
    int Rotate = 0; // degrees, clockwise
    TPoint Aspect{1, 1};
    bool CanNotLoop = false;
};

// Each gives null when the file cannot be used.
std::unique_ptr<TVideo> OpenKvv(const QString& path);   // JPEG frames, perhaps with masks
std::unique_ptr<TVideo> OpenKvRtv(const QString& path); // a slideshow or a scrolling text
std::unique_ptr<TVideo> OpenGif(const QString& path);
std::unique_ptr<TVideo> OpenByModule(const QString& path); // common video files

// Whether the module over the video libraries can be loaded from the program folder.
bool HasVideoModule();
}
