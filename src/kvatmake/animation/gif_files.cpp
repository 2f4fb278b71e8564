/*
 * Moves animations between GIF files and TAnimation. On reading, GifOrError decodes the file and
 * AddGifFrames turns the transparent palette entry of a stored frame into a key colour with a
 * sample point. Writing goes the other way: AsWritten crops a frame to the canvas, In8Bits reduces
 * it to a palette, and the entry under the sample point becomes the transparent one.
 * WriteAnimation packs the frames and replaces the file last.
 */
#include "animation/gif_files.h"

#include "animation/pictures.h"
#include "platform/files.h"
#include "platform/palette.h"

#include <QFile>

#include <algorithm>

namespace kvatmake
{
// The first pixel of a palette entry, column by column.
static std::optional<TPoint> FindEntry(const TBitmap& image, int entry)
{
    std::optional<TPoint> found;
    // A later row is searched only to the left of the hit so far, so the leftmost column wins, and
    // in it the topmost pixel. After a hit at x = 5 in row 0, row 1 is searched from 0 to 4. A
    // negative entry finds nothing.
    for (int y = 0; entry >= 0 && y < image.Height(); ++y) {
        const uint8_t *row = image.Row(y), *end = row + (found ? found->x : image.Width());
        if (const uint8_t* at = std::find(row, end, entry); at != end)
            found = TPoint{int(at - row), y};
    }
    return found;
}

// Gives the transparent entry a colour that no visible pixel has, since our frames are transparent by colour.
static void MakeUnique(TBitmap& image, int entry)
{
    const auto used = UsedEntries(image);
    TPalette palette = image.Palette();
    std::vector<TColor> visible;
    for (int i = 0; i < 256; ++i)
        if (used[i] && i != entry)
            visible.push_back(palette[i]);
    const TColor own = palette[entry];
    // At most 255 other entries are visible, and n from 0 to 255 gives 256 different colours, so a
    // free one turns up.
    for (int n = 1; std::ranges::count(visible, palette[entry]) > 0; ++n)
        palette[entry] = own ^ ColorOf(0, 0, n);
    image.SetPalette(palette);
}

void AddGifFrames(TAnimation& amn, TGIFImage gif, std::optional<int> delay)
{
    // Asked before the loop, which fills Frames.
    const bool joins = !amn.Frames.empty();
    for (TGIFFrame& source : gif.Frames) {
        const std::optional<TPoint> clear = FindEntry(source.Image, source.TransparentIndex);
        if (clear)
            MakeUnique(source.Image, source.TransparentIndex);
        // AddBehindSelected selects what it adds, so from the second round on Selected() is the
        // frame before this one. With no delay from anywhere, the first frame of an empty
        // animation gets 10.
        const int stop =
            source.HasControl ? source.Delay : delay.value_or(amn.Frames.empty() ? 10 : amn.Selected().nStop);
        TAmnrcd& frame = amn.AddBehindSelected(std::move(source.Image), stop, clear.has_value());
        frame.nDisposal = TDisposalMethod(source.Disposal);
        frame.nBackColor = clear.value_or(TPoint());
        frame.MoveTo({source.Left, source.Top});
        frame.Alone = joins && &source == &gif.Frames.front();
        if (frame.Alone && frame.nDisposal == dmPrevious) // the canvas before it was clear in its file
            frame.nDisposal = dmBackground;
    }
}

TAnimation AnimationOf(TGIFImage gif)
{
    TAnimation amn{gif.Width, gif.Height};
    AddGifFrames(amn, std::move(gif));
    amn.Selid = 0;
    return amn;
}

TGIFImage GifOrError(const QString& filename, TTruncated truncated, const TWork& work)
{
    QFile file(filename);
    auto gif = OpenToRead(file) ? ReadGif(ReadWhole(file), truncated, work) : std::nullopt;
    if (!gif)
        throw TAnimationError("载入动画失败！\n" + filename);
    return std::move(*gif);
}

TAnimation OpenAnimation(const QString& filename, const TWork& work)
{
    TGIFImage gif = GifOrError(filename, TTruncated::KeepFrames, work);
    // A single frame without a count gets 0, which is endless; several without one keep -1. This
    // must be read before gif is moved away.
    const int loops = gif.LoopCount < 0 && gif.Frames.size() == 1 ? 0 : gif.LoopCount;
    TAnimation amn = AnimationOf(std::move(gif));
    amn.FrameLoopCnt = loops;
    return amn;
}

int AddGIFFrame(TGIFImage& gif, TBitmap picture, bool transparent, TDisposalMethod disposal, int delay,
                uint16_t loops, int y, int x)
{
    if (gif.Frames.empty())
        gif.LoopCount = loops;
    // Looked up before the picture is moved into the frame.
    const int entry = transparent ? picture.Row(y)[x] : -1;
    gif.Frames.push_back(
        {.Image = std::move(picture), .Delay = delay, .Disposal = disposal, .TransparentIndex = entry});
    return int(gif.Frames.size()) - 1;
}

void AddPreviewGifFrame(TGIFImage& gif, const TBitmap& frame, int delay)
{
    gif.Width = std::max(gif.Width, frame.Width());
    gif.Height = std::max(gif.Height, frame.Height());
    AddGIFFrame(gif, ReduceColors(frame, OptimizedPalette(frame), true), false, dmNone, delay, 0, 0, 0);
}

// Converts a picture to greys. Only pixels of the key colour get the grey of that colour.
static TBitmap InGreys(const TBitmap& picture, std::optional<TColor> key)
{
    // -1 equals no grey, so without a key no pixel is shifted.
    const int clear = key ? LumaOf(PixelOf(*key)) : -1;
    TBitmap greys(picture.Width(), picture.Height(), 8);
    for (int y = 0; y < picture.Height(); ++y)
        std::transform(picture.Pixels(y), picture.Pixels(y) + picture.Width(), greys.Row(y),
                       [&](TPixel pixel) {
                           // If the key has luma 76, a pixel of another colour with luma 76
                           // becomes 77. Flipping the lowest bit changes a grey by one step and
                           // stays within 0 to 255.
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
    // With a key only 255 colours are asked for, which leaves an entry for the key.
    const TPalette palette = OptimizedPalette(picture, key ? 255 : 256, key);
    // Of the black entries at the end one stays. The key follows it, which keeps the table and the codes
    // short.
    int count = 256;
    // With colours in entries 0 to 9 and black in all after them, count stops at 11.
    while (count > 1 && palette[count - 1] == clBlack && palette[count - 2] == clBlack)
        --count;
    return ReduceColors(picture, palette, dither, count, key);
}

// The part of the frame that lies on the canvas. One that lies outside keeps its time with a clear pixel.
static TGIFFrame AsWritten(TAmnrcd frame, const TRect& visible)
{
    if (visible.Empty()) {
        TBitmap pixel(1, 1, 8);
        pixel.Fill(0);
        return {
            .Image = std::move(pixel), .Delay = frame.nStop, .Disposal = dmNoDisposal, .TransparentIndex = 0};
    }
    // Taken before the crop, which can cut off the sample point. KeepKey then moves the point to a
    // remaining pixel of this colour or makes the frame opaque, so nTransparent is tested after
    // it.
    const TColor key = frame.KeyColor();
    // The visible box is in canvas coordinates. With nLeft = -10 and a width of 50, it spans 0 to
    // 40 on the canvas and 10 to 50 in the picture.
    frame.nBmp = Cropped(*frame.nBmp, visible.Moved(-frame.nLeft, -frame.nTop));
    frame.KeepKey(key);
    TBitmap picture =
        In8Bits(*frame.nBmp, frame.nPal, frame.nKSFS, frame.nTransparent ? std::optional(key) : std::nullopt);
    const auto [x, y] = frame.nBackColor;
    const int entry = frame.nTransparent ? picture.Row(y)[x] : -1;
    return {.Image = std::move(picture),
            .Left = visible.left,
            .Top = visible.top,
            .Delay = frame.nStop,
            .Disposal = frame.nDisposal,
            .TransparentIndex = entry};
}

void WriteAnimation(const TAnimation& amn, const QString& filename, const TWork& work)
{
    if (std::max(amn.AWidth, amn.AHeight) > 0xFFFF)
        throw TAnimationError("GIF 动画的宽度和高度不能超过 65535 像素。");
    const auto visible = [&](const TAmnrcd& frame) {
        return Intersection(frame.Box(), {0, 0, amn.AWidth, amn.AHeight});
    };
    const std::vector<TAmnrcd>& frames = amn.Frames;
    // Also true when there are no frames, so an empty animation is refused here too.
    if (std::ranges::all_of(frames, [&](const TAmnrcd& frame) { return visible(frame).Empty(); }))
        throw TAnimationError("所有的帧都在画布之外，无法保存动画。");
    std::vector<QByteArray> packed(frames.size());
    // Each call fills the slot of its own frame, so the order of the frames holds in whatever
    // order the work gets done.
    ForEachFrame(int(frames.size()), work,
                 [&](int i) { packed[i] = PackFrame(AsWritten(frames[i], visible(frames[i]))); });
    const int loops = amn.FrameLoopCnt < 0 ? -1 : amn.FrameLoopCnt & 0xFFFF;
    const QByteArray content =
        WriteGif({.Width = amn.AWidth, .Height = amn.AHeight, .LoopCount = loops, .Frames = {}}, packed);
    if (content.isEmpty())
        throw TAnimationError("画布太大，无法保存为 GIF 动画。");
    // Comes last, so that an error in any step before it leaves the old file untouched.
    if (!ReplaceFile(filename, content))
        throw TAnimationError("无法保存文件 " + filename);
}
}
