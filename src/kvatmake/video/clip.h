#pragma once
// A stretch of a video as an animation. Times are milliseconds.

#include "animation/animation.h"
#include "video/video_reader.h"

namespace kvatmake
{
struct TClip
{
    int Start, End, Fps;
    TSize Size;
};

// A video and its current frame.
class TClipSource
{
public:
    bool Open(const QString& path); // shows the first frame
    bool IsOpened() const { return tmpPlayer.IsOpened(); }
    const TVideo& Video() const { return tmpPlayer.Video(); }
    bool MoveTo(int time); // true when another frame shows now
    TAnimation Cut(const TClip& clip, const TWork& work = {});

    TBitmap VideoBmp;    // upright, 24 bits
    TSize Shape() const; // the size in which it looks right: the video's pixels need not be square

private:
    TkvVideoReader tmpPlayer;

    bool IsTurned() const { return std::abs(Video().Rotate) == 90; }
    void TurnUpright();
};

// "00:00.0", "01:01.500"
QString GetPostionString(int value);
}
