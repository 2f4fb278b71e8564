// An animated GIF as a video. All its frames are composed once, side by side in one strip.

#include "codecs/pictures.h"
#include "platform/canvas.h"
#include "video/video.h"

#include <climits>

namespace kvatmake
{
namespace
{
std::optional<TColor> KeyOf(const TGIFFrame& frame)
{
    return frame.TransparentIndex < 0 ? std::nullopt
                                      : std::optional(frame.Image.Palette()[frame.TransparentIndex]);
}

// Pixels of the transparent colour are left out, whatever their index.
void DrawFrame(TBitmap& cell, const TGIFFrame& frame)
{
    const auto key = KeyOf(frame);
    const TPalette& palette = frame.Image.Palette();
    const TRect shown = Intersection(frame.Image.Box().Moved(frame.Left, frame.Top), cell.Box());
    for (int y = shown.top; y < shown.bottom; ++y)
        for (int x = shown.left; x < shown.right; ++x)
            if (const TColor color = palette[frame.Image.Row(y - frame.Top)[x - frame.Left]]; color != key)
                cell.Pixels(y)[x] = PixelOf(color);
}

// 32 bits when the first frame has a transparent colour: that colour is clear in all frames that have one.
TBitmap LoadGifToBitmap(const TGIFImage& gif)
{
    if (qint64(gif.Width) * std::ssize(gif.Frames) > INT_MAX)
        throw std::bad_alloc();
    const auto clear = KeyOf(gif.Frames.front());
    TBitmap strip = TBitmap::Raw(gif.Width * int(gif.Frames.size()), gif.Height, clear ? 32 : 24);
    TBitmap cell(gif.Width, gif.Height);
    for (int left = 0; const TGIFFrame& frame : gif.Frames) {
        const auto key = KeyOf(frame);
        if (left == 0 || frame.Disposal == 2)
            cell.FillColor(key.value_or(clWhite));
        DrawFrame(cell, frame);
        for (int y = 0; y < gif.Height; ++y)
            if (clear)
                std::transform(cell.Pixels(y), cell.Pixels(y) + gif.Width, strip.Pixels32(y) + left,
                               [&](TPixel p) { return WithAlpha(p, key && ColorOf(p) == clear ? 0 : 255); });
            else
                std::copy_n(cell.Pixels(y), gif.Width, strip.Pixels(y) + left);
        left += gif.Width;
    }
    return strip;
}

class TGifVideo : public TVideo
{
public:
    explicit TGifVideo(const TGIFImage& gif) : strip(LoadGifToBitmap(gif))
    {
        qint64 time = 0;
        for (const TGIFFrame& frame : gif.Frames)
            ends.push_back(time += frame.HasControl ? std::max(frame.Delay, 1) * 10 : 100);
        FrameCount = int(ends.size());
        TimeLength = int(std::min<qint64>(time, INT_MAX));
    }

    bool GetFrameByTime(int time, int& FrameID, TBitmap& bmp) override
    {
        const int ID =
            int(std::ranges::lower_bound(ends, time > TimeLength ? time % TimeLength : time) - ends.begin());
        return std::exchange(FrameID, ID) != ID && GetFrameID(ID, bmp);
    }

    bool GetFrameID(int ID, TBitmap& bmp) override
    {
        bmp = TBitmap::Raw(strip.Width() / FrameCount, strip.Height(), strip.Bits());
        for (int y = 0; y < bmp.Height(); ++y)
            std::copy_n(strip.Row(y) + ID % FrameCount * bmp.RowBytes(), bmp.RowBytes(), bmp.Row(y));
        return true;
    }

private:
    const TBitmap strip;
    std::vector<qint64> ends; // the last millisecond of each frame
};
}

std::unique_ptr<TVideo> OpenGif(const QString& path)
{
    const auto gif = ReadGifFile(path);
    return gif && !gif->Frames.empty() && gif->Width > 0 && gif->Height > 0
               ? std::make_unique<TGifVideo>(*gif)
               : nullptr;
}
}
