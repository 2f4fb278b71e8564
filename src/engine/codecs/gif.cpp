#include "codecs/gif.h"

#include "platform/numbers.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <new>

#include <gif_lib.h>

namespace
{
constexpr int LoopBlock = 1;

// The rows of an interlaced picture come in four passes.
template <class F> bool ForRows(int height, bool interlaced, F row)
{
    if (!interlaced) {
        for (int y = 0; y < height; ++y)
            if (!row(y))
                return false;
        return true;
    }
    constexpr int first[] = {0, 4, 2, 1}, step[] = {8, 8, 4, 2};
    for (int pass = 0; pass < 4; ++pass)
        for (int y = first[pass]; y < height; y += step[pass])
            if (!row(y))
                return false;
    return true;
}

TPalette PaletteOf(const ColorMapObject* map)
{
    TPalette palette{};
    for (int i = 0; map && i < map->ColorCount; ++i)
        palette[i] = ColorOf(map->Colors[i].Red, map->Colors[i].Green, map->Colors[i].Blue);
    return palette;
}

struct CloseReader
{
    void operator()(GifFileType* gif) const { DGifCloseFile(gif, nullptr); }
};

// The blocks before a frame: its control block and the loop count.
bool ReadExtension(GifFileType* gif, TGIFFrame& frame, int& loops)
{
    int code;
    GifByteType* block; // the first byte is its length
    if (DGifGetExtension(gif, &code, &block) == GIF_ERROR)
        return false;
    bool loopblocks = false;
    while (block) {
        GraphicsControlBlock control;
        if (code == GRAPHICS_EXT_FUNC_CODE && DGifExtensionToGCB(block[0], block + 1, &control) == GIF_OK) {
            frame.HasControl = true;
            frame.Delay = control.DelayTime;
            frame.Disposal = control.DisposalMode <= 3 ? control.DisposalMode : 0;
            frame.TransparentIndex = control.TransparentColor;
        } else if (code == APPLICATION_EXT_FUNC_CODE && block[0] == 11) {
            loopblocks =
                !std::memcmp(block + 1, "NETSCAPE2.0", 11) || !std::memcmp(block + 1, "ANIMEXTS1.0", 11);
        } else if (loopblocks && block[0] == 3 && block[1] == LoopBlock) {
            loops = block[2] | block[3] << 8;
        }
        if (DGifGetExtensionNext(gif, &block) == GIF_ERROR)
            return false;
    }
    return true;
}

bool ReadFrame(GifFileType* gif, qint64 filesize, TGIFFrame& frame)
{
    if (DGifGetImageDesc(gif) == GIF_ERROR)
        return false;
    const GifImageDesc& place = gif->Image;
    // A code of 12 bits stands for 4096 pixels at the most.
    if (place.Width <= 0 || place.Height <= 0 || qint64(place.Width) * place.Height / 4096 > filesize)
        return false;
    frame.Left = place.Left;
    frame.Top = place.Top;
    frame.Interlaced = place.Interlace;
    frame.Image = TBitmap::Raw(place.Width, place.Height, 8);
    frame.Image.SetPalette(PaletteOf(place.ColorMap ? place.ColorMap : gif->SColorMap));
    return ForRows(place.Height, place.Interlace,
                   [&](int y) { return DGifGetLine(gif, frame.Image.Row(y), place.Width) != GIF_ERROR; });
}

struct TWriter
{
    QByteArray file;
    GifFileType* gif;

    TWriter()
    {
        const auto put = [](GifFileType* gif, const GifByteType* bytes, int count) {
            static_cast<QByteArray*>(gif->UserData)->append(reinterpret_cast<const char*>(bytes), count);
            return count;
        };
        gif = EGifOpen(&file, put, nullptr);
        if (!gif)
            throw std::bad_alloc();
        EGifSetGifVersion(gif, true);
    }
    ~TWriter()
    {
        if (gif)
            EGifCloseFile(gif, nullptr);
    }
    QByteArray Close()
    {
        EGifCloseFile(gif, nullptr);
        gif = nullptr;
        return std::move(file);
    }
};

using TColorMap = std::unique_ptr<ColorMapObject, decltype(&GifFreeMapObject)>;

TColorMap MapOf(const TPalette& palette, int used)
{
    int size = 2;
    while (size < used)
        size *= 2;
    TColorMap map(GifMakeMapObject(size, nullptr), GifFreeMapObject);
    if (!map)
        throw std::bad_alloc();
    for (int i = 0; i < size; ++i)
        map->Colors[i] = {RedOf(palette[i]), GreenOf(palette[i]), BlueOf(palette[i])};
    return map;
}

int UsedColors(const TGIFFrame& frame)
{
    const TPalette& palette = frame.Image.Palette();
    int last = std::max(frame.TransparentIndex, 0);
    for (int i = last + 1; i < 256; ++i)
        if (palette[i] != clBlack)
            last = i;
    for (int y = 0; y < frame.Image.Height(); ++y)
        last = std::max<int>(last,
                             *std::max_element(frame.Image.Row(y), frame.Image.Row(y) + frame.Image.Width()));
    return last + 1;
}

bool WriteFrame(GifFileType* gif, const TGIFFrame& frame)
{
    const GraphicsControlBlock control{Clamp(frame.Disposal, 0, 3), false, frame.Delay & 0xFFFF,
                                       frame.TransparentIndex};
    GifByteType block[4];
    const int length = int(EGifGCBToExtension(&control, block));
    const TBitmap& image = frame.Image;
    const auto map = MapOf(image.Palette(), UsedColors(frame));
    if (image.Empty() || image.Width() > 0xFFFF || image.Height() > 0xFFFF ||
        EGifPutExtension(gif, GRAPHICS_EXT_FUNC_CODE, length, block) == GIF_ERROR ||
        EGifPutImageDesc(gif, Clamp(frame.Left, 0, 0xFFFF), Clamp(frame.Top, 0, 0xFFFF), image.Width(),
                         image.Height(), frame.Interlaced, map.get()) == GIF_ERROR)
        return false;
    std::vector<GifByteType> row(image.Width());
    return ForRows(image.Height(), frame.Interlaced, [&](int y) {
        std::copy_n(image.Row(y), row.size(), row.data()); // the library writes into its input
        return EGifPutLine(gif, row.data(), int(row.size())) == GIF_OK;
    });
}
}

bool TGIFImage::IsTransparent() const
{
    return std::any_of(Frames.begin(), Frames.end(),
                       [](const auto& frame) { return frame.TransparentIndex >= 0; });
}

void TGIFImage::Draw(TBitmap& target, int x, int y, std::size_t index) const
{
    if (index >= Frames.size())
        return;
    const TGIFFrame& frame = Frames[index];
    const int left = x + frame.Left, top = y + frame.Top;
    const TRect box = Intersection(frame.Image.Box().Moved(left, top), target.Box());
    const TPalette& palette = frame.Image.Palette();
    for (int ty = box.top; ty < box.bottom; ++ty) {
        const uint8_t* const row = frame.Image.Row(ty - top);
        for (int tx = box.left; tx < box.right; ++tx)
            if (row[tx - left] != frame.TransparentIndex)
                target.Pixels(ty)[tx] = PixelOf(palette[row[tx - left]]);
    }
}

std::optional<TGIFImage> ReadGif(QByteArrayView file, TTruncated truncated)
try {
    const auto get = [](GifFileType* gif, GifByteType* bytes, int count) {
        auto& rest = *static_cast<QByteArrayView*>(gif->UserData);
        const int length = int(std::min<qsizetype>(count, rest.size()));
        std::copy_n(rest.data(), length, reinterpret_cast<char*>(bytes));
        rest = rest.sliced(length);
        return length;
    };
    QByteArrayView rest = file;
    const std::unique_ptr<GifFileType, CloseReader> reader(DGifOpen(&rest, get, nullptr));
    if (!reader)
        return {};

    TGIFImage gif;
    if (reader->SColorMap && reader->SBackGroundColor < reader->SColorMap->ColorCount)
        gif.BackgroundColor = PaletteOf(reader->SColorMap)[reader->SBackGroundColor];
    TGIFFrame frame;
    bool sound = true;
    // Some programs leave the end mark out.
    while (sound && !rest.isEmpty()) {
        GifRecordType record = UNDEFINED_RECORD_TYPE;
        sound = DGifGetRecordType(reader.get(), &record) != GIF_ERROR;
        if (record == TERMINATE_RECORD_TYPE)
            break;
        if (record == EXTENSION_RECORD_TYPE)
            sound = ReadExtension(reader.get(), frame, gif.LoopCount);
        if (record == IMAGE_DESC_RECORD_TYPE && (sound = ReadFrame(reader.get(), file.size(), frame)))
            gif.Frames.push_back(std::exchange(frame, {}));
    }
    if (!sound && truncated == TTruncated::Refuse)
        return {};
    gif.Width = reader->SWidth;
    gif.Height = reader->SHeight;
    if (gif.Frames.empty())
        return {};
    if (gif.Width == 0 || gif.Height == 0) {
        gif.Width = gif.Frames[0].Left + gif.Frames[0].Image.Width();
        gif.Height = gif.Frames[0].Top + gif.Frames[0].Image.Height();
    }
    if (qint64(gif.Width) * gif.Height / 4096 > file.size())
        return {};
    return gif;
} catch (const std::bad_alloc&) {
    return {};
}

QByteArray WriteGif(const TGIFImage& gif)
{
    if (gif.Frames.empty())
        return {};
    TWriter writer;
    // The common table only names the background; each frame brings its own colours.
    const auto map = MapOf({gif.BackgroundColor}, 2);
    EGifPutScreenDesc(writer.gif, gif.Width, gif.Height, 8, 0, map.get());
    if (gif.LoopCount >= 0) {
        const GifByteType loops[] = {LoopBlock, GifByteType(gif.LoopCount & 255),
                                     GifByteType(gif.LoopCount >> 8 & 255)};
        EGifPutExtensionLeader(writer.gif, APPLICATION_EXT_FUNC_CODE);
        EGifPutExtensionBlock(writer.gif, 11, "NETSCAPE2.0");
        EGifPutExtensionBlock(writer.gif, sizeof loops, loops);
        EGifPutExtensionTrailer(writer.gif);
    }
    for (const TGIFFrame& frame : gif.Frames)
        if (!WriteFrame(writer.gif, frame))
            return {};
    return writer.Close();
}
