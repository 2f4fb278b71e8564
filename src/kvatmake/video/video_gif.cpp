/*
 * Plays an animated GIF as a video. The constructor adds up the delays into `ends`, GetFrameByTime
 * searches that list for the frame of a time, and GetFrameID has the player compose the frame.
 */
#include "animation/gif_files.h"
#include "animation/playing.h"
#include "codecs/pictures.h"
#include "video/video.h"

#include <climits>

namespace kvatmake
{
namespace
{
// An animated GIF as a video. A frame with clear pixels has 32 bits.
class TGifVideo : public TVideo
{
public:
    explicit TGifVideo(const TGIFImage& gif) : amn(AnimationOf(gif))
    {
        qint64 time = 0;
        // Delays are hundredths of a second and count as at least one: 5 and 0 give the ends 50
        // and 60.
        for (const TGIFFrame& frame : gif.Frames)
            ends.push_back(time += frame.HasControl ? std::max(frame.Delay, 1) * 10 : 100);
        FrameCount = int(ends.size());
        TimeLength = int(std::min<qint64>(time, INT_MAX));
    }

    bool GetFrameByTime(int time, int& FrameID, TBitmap& bmp) override
    {
        // With the ends 50 and 60, time 50 still finds frame 0 and 51 finds frame 1; 70 wraps
        // round to 10.
        const int ID =
            int(std::ranges::lower_bound(ends, time > TimeLength ? time % TimeLength : time) - ends.begin());
        // FrameID is updated first; if it was the same, `bmp` stays untouched.
        return std::exchange(FrameID, ID) != ID && GetFrameID(ID, bmp);
    }

    bool GetFrameID(int ID, TBitmap& bmp) override
    {
        TShown shown = player.Play(amn, ID % FrameCount);
        bmp = std::move(shown.Colors);
        if (shown.Clear.Empty())
            return true;
        bmp.SetBits(32);
        for (int y = 0; y < bmp.Height(); ++y)
            for (int x = 0; x < bmp.Width(); ++x)
                bmp.Pixels32(y)[x].a = shown.Clear.Row(y)[x] ? 0 : 255;
        return true;
    }

private:
    const TAnimation amn;
    TPlayer player;
    std::vector<qint64> ends; // the last millisecond of each frame
};
}

std::unique_ptr<TVideo> OpenGif(const QString& path)
{
    const auto gif = ReadGifFile(path);
    return gif ? std::make_unique<TGifVideo>(*gif) : nullptr;
}
}
