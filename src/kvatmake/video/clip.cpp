/*
 * Holds one video with its current frame and cuts a stretch of it into an animation. Open and
 * MoveTo let the reader fill VideoBmp, and TurnUpright then brings that bitmap to 24 bits and
 * upright for Shape and Cut. Cut moves the same VideoBmp, so another frame may show afterwards.
 */
#include "video/clip.h"

#include "platform/canvas.h"
#include "platform/numbers.h"

namespace kvatmake
{
bool TClipSource::Open(const QString& path)
{
    VideoBmp = {};
    if (tmpPlayer.OpenFile(path) && tmpPlayer.GetFrameID(0, VideoBmp))
        TurnUpright();
    else
        tmpPlayer.CloseFile();
    return IsOpened();
}

bool TClipSource::MoveTo(int time)
{
    const bool delivered = tmpPlayer.GetFrameByTime(time, VideoBmp);
    if (delivered)
        TurnUpright();
    return delivered;
}

TSize TClipSource::Shape() const
{
    TSize size = SizeOf(VideoBmp);
    int& side = IsTurned() ? size.height : size.width; // the width as it was stored
    // Stored 720 wide with pixels of 16:15, a video should look 768 wide.
    side = Clamp(Round(double(side) * Video().Aspect.x / Video().Aspect.y), 1, 0xFFFF);
    return size;
}

void TClipSource::TurnUpright()
{
    VideoBmp.SetBits(24);
    if (IsTurned())
        VideoBmp = VideoBmp.Turned(Video().Rotate > 0 ? 1 : 3);
}

TAnimation TClipSource::Cut(const TClip& clip, const TWork& work)
{
    const auto frameAt = [&](int time) {
        // False means that the frame in VideoBmp still fits, so a clip faster than its video
        // repeats frames.
        MoveTo(time);
        TBitmap frame = TBitmap::Raw(clip.Size.width, clip.Size.height);
        StretchHalfTone(frame, frame.Box(), VideoBmp, VideoBmp.Box());
        return frame;
    };
    MoveTo(std::max(0, clip.Start - 4000)); // a slideshow draws nothing new for a time close to the last
    TAnimation amn = AnimationOf(frameAt(clip.Start));
    amn.Selected().nKSFS = true;
    // From 0 to 1000 at 10 a second gives 10 frames, the last at 900.
    const int count = Trunc(double(clip.Fps) * (clip.End - clip.Start) / 1000);
    for (int k = 1, previous = clip.Start; k < count; ++k) {
        const int time = Round(1000.0 / clip.Fps * k + clip.Start);
        const int delay = amn.Selected().nStop = Round((time - std::exchange(previous, time)) / 10.0);
        amn.AddBmp(frameAt(time), delay);
        if (work.OnProgress)
            work.OnProgress(count, k + 1);
    }
    return amn;
}

QString GetPostionString(int value)
{
    // Three padded digits keep 5 milliseconds from reading as half a second: .005, not .5.
    return QString::asprintf("%02d:%02d.%0*d", value / 60000, value % 60000 / 1000, value % 1000 ? 3 : 1,
                             value % 1000);
}
}
