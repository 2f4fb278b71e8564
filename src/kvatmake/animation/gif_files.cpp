#include "animation/gif_files.h"

#include "animation/pictures.h"
#include "platform/files.h"

#include <QFile>

#include <algorithm>

namespace kvatmake
{
// The first pixel of a palette entry, column by column.
static std::optional<TPoint> FindEntry(const TBitmap& image, int entry)
{
    std::optional<TPoint> found;
    for (int y = 0; entry >= 0 && y < image.Height(); ++y) {
        const uint8_t *row = image.Row(y), *end = row + (found ? found->x : image.Width());
        if (const uint8_t* at = std::find(row, end, entry); at != end)
            found = TPoint{int(at - row), y};
    }
    return found;
}

// A frame is transparent by colour, so no visible pixel may have the colour of the transparent entry.
static void MakeUnique(TBitmap& image, int entry)
{
    const auto used = UsedEntries(image);
    TPalette palette = image.Palette();
    std::vector<TColor> visible;
    for (int i = 0; i < 256; ++i)
        if (used[i] && i != entry)
            visible.push_back(palette[i]);
    const TColor own = palette[entry];
    for (int n = 1; std::ranges::count(visible, palette[entry]) > 0; ++n)
        palette[entry] = own ^ ColorOf(0, 0, n);
    image.SetPalette(palette);
}

void AddGifFrames(TAnimation& amn, TGIFImage gif, std::optional<int> delay)
{
    for (TGIFFrame& source : gif.Frames) {
        const std::optional<TPoint> clear = FindEntry(source.Image, source.TransparentIndex);
        if (clear)
            MakeUnique(source.Image, source.TransparentIndex);
        const int stop =
            source.HasControl ? source.Delay : delay.value_or(amn.Frames.empty() ? 10 : amn.Selected().nStop);
        TAmnrcd& frame = amn.AddBehindSelected(std::move(source.Image), stop, clear.has_value());
        frame.nDisposal = TDisposalMethod(source.Disposal);
        frame.nBackColor = clear.value_or(TPoint());
        frame.MoveTo({source.Left, source.Top});
    }
}

TAnimation AnimationOf(TGIFImage gif)
{
    TAnimation amn{gif.Width, gif.Height};
    AddGifFrames(amn, std::move(gif));
    amn.Selid = 0;
    return amn;
}

TGIFImage GifOrError(const QString& filename, TTruncated truncated)
{
    QFile file(filename);
    auto gif = file.open(QIODevice::ReadOnly) ? ReadGif(file.readAll(), truncated) : std::nullopt;
    if (!gif)
        throw TAnimationError("载入动画失败！\n" + filename);
    return std::move(*gif);
}

int AddGIFFrame(TGIFImage& gif, TBitmap picture, bool transparent, TDisposalMethod disposal, int delay,
                uint16_t loops, int y, int x)
{
    if (gif.Frames.empty())
        gif.LoopCount = loops;
    const int entry = transparent ? picture.Row(y)[x] : -1;
    gif.Frames.push_back({.Image = std::move(picture),
                          .Delay = delay & 0xFFFF,
                          .Disposal = disposal,
                          .TransparentIndex = entry});
    return int(gif.Frames.size()) - 1;
}

void AddPreviewGifFrame(TGIFImage& gif, const TBitmap& frame, int delay)
{
    gif.Width = std::max(gif.Width, frame.Width());
    gif.Height = std::max(gif.Height, frame.Height());
    AddGIFFrame(gif, ReduceColors(frame, OptimizedPalette(frame), true), false, dmNone, delay, 0, 0, 0);
}

// Only pixels of the key colour take its grey.
static TBitmap InGreys(const TBitmap& picture, std::optional<TColor> key)
{
    const int clear = key ? LumaOf(PixelOf(*key)) : -1;
    TBitmap greys(picture.Width(), picture.Height(), 8);
    for (int y = 0; y < picture.Height(); ++y)
        std::transform(picture.Pixels(y), picture.Pixels(y) + picture.Width(), greys.Row(y),
                       [&](TPixel pixel) {
                           const uint8_t grey = LumaOf(pixel);
                           return grey == clear && ColorOf(pixel) != key ? grey ^ 1 : grey;
                       });
    return greys;
}

static TBitmap In8Bits(const TBitmap& picture, TPaletteKind kind, bool dither, std::optional<TColor> key)
{
    if (kind == palGrey)
        return InGreys(picture, key);
    if (kind == palSystem)
        return ReduceColors(picture, TBitmap::SystemPalette(), dither, 256, key);
    const TPalette palette = OptimizedPalette(picture, key ? 255 : 256, key);
    // Of the black entries at the end one stays. The key follows it, which keeps the table and the codes
    // short.
    int count = 256;
    while (count > 1 && palette[count - 1] == clBlack && palette[count - 2] == clBlack)
        --count;
    return ReduceColors(picture, palette, dither, count, key);
}

// The part of the frame that lies on the canvas, in 8 bits. One that lies outside keeps its time with a clear
// pixel.
static TAmnrcd AsWritten(TAmnrcd frame, const TRect& visible)
{
    if (visible.Empty()) {
        TBitmap pixel(1, 1, 8);
        pixel.Fill(0);
        return {.nStop = frame.nStop, .nDisposal = dmNoDisposal, .nTransparent = true, .nBmp = pixel};
    }
    const TColor key = frame.KeyColor();
    frame.nBmp = Cropped(*frame.nBmp, visible.Moved(-frame.nLeft, -frame.nTop));
    frame.MoveTo({visible.left, visible.top});
    frame.KeepKey(key);
    frame.nBmp =
        In8Bits(*frame.nBmp, frame.nPal, frame.nKSFS, frame.nTransparent ? std::optional(key) : std::nullopt);
    return frame;
}

void WriteAnimation(const TAnimation& amn, const QString& filename, const TWork& work)
{
    if (std::max(amn.AWidth, amn.AHeight) > 0xFFFF)
        throw TAnimationError("GIF 动画的宽度和高度不能超过 65535 像素。");
    const auto visible = [&](const TAmnrcd& frame) {
        return Intersection(frame.Box(), {0, 0, amn.AWidth, amn.AHeight});
    };
    std::vector<TAmnrcd> frames = amn.Frames;
    if (std::ranges::all_of(frames, [&](const TAmnrcd& frame) { return visible(frame).Empty(); }))
        throw TAnimationError("所有的帧都在画布之外，无法保存动画。");
    ForEachFrame(int(frames.size()), work,
                 [&](int i) { frames[i] = AsWritten(frames[i], visible(frames[i])); });

    TGIFImage gif;
    gif.Width = amn.AWidth;
    gif.Height = amn.AHeight;
    for (TAmnrcd& frame : frames) {
        const int i =
            AddGIFFrame(gif, *std::exchange(frame.nBmp, {}), frame.nTransparent, frame.nDisposal, frame.nStop,
                        uint16_t(amn.FrameLoopCnt), frame.nBackColor.y, frame.nBackColor.x);
        gif.Frames[i].Left = frame.nLeft;
        gif.Frames[i].Top = frame.nTop;
    }
    const QByteArray content = WriteGif(gif);
    if (content.isEmpty() || !ReplaceFile(filename, content))
        throw TAnimationError("无法保存文件 " + filename);
}
}
