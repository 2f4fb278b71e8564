#include "codecs/gif.h"

#include "platform/numbers.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <memory>
#include <new>
#include <numeric>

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
using TReader = std::unique_ptr<GifFileType, CloseReader>;

// Opens a reader, which reads the head of the file at once. All that it reads is removed from the front of
// `rest`, which must outlive the reader.
TReader OpenReader(QByteArrayView& rest)
{
    const auto get = [](GifFileType* gif, GifByteType* bytes, int count) {
        auto& rest = *static_cast<QByteArrayView*>(gif->UserData);
        const int length = int(std::min<qsizetype>(count, rest.size()));
        std::copy_n(rest.data(), length, reinterpret_cast<char*>(bytes));
        rest = rest.sliced(length);
        return length;
    };
    return TReader(DGifOpen(&rest, get, nullptr));
}

// Reads what may stand before a frame: its control block or the loop count.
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

// Whether so many packed bytes can hold a picture of this size. No code stands for more than 4096 pixels.
bool CanHold(qint64 bytes, int width, int height)
{
    return qint64(width) * height / 4096 <= bytes;
}

// Takes a frame with its position and size from the file, still packed. Returns false when the file ends too
// early; a block that is cut off there gets the length of what is left of it.
bool TakePacked(GifFileType* gif, QByteArrayView& rest, QByteArray& packed)
{
    const QByteArrayView start = rest;
    const bool placed = DGifGetImageDesc(gif) != GIF_ERROR;
    QByteArrayView last = rest;
    int bits;
    GifByteType* block = nullptr;
    bool whole = placed && DGifGetCode(gif, &bits, &block) != GIF_ERROR;
    while (whole && block) {
        last = rest;
        whole = DGifGetCodeNext(gif, &block) != GIF_ERROR;
    }
    packed = start.first(start.size() - rest.size()).toByteArray();
    if (placed && !whole) {
        if (!last.isEmpty())
            packed[packed.size() - last.size()] = char(last.size() - 1);
        packed += '\0';
    }
    return whole;
}

// Decodes a frame as if it were the only one of its file, so that each thread can decode another frame.
bool Unpack(QByteArrayView head, const QByteArray& packed, TGIFFrame& frame)
{
    const QByteArray file = head.toByteArray() + packed;
    QByteArrayView rest = file;
    const TReader gif = OpenReader(rest);
    if (!gif || DGifGetImageDesc(gif.get()) == GIF_ERROR)
        return false;
    const GifImageDesc& place = gif->Image;
    if (place.Width <= 0 || place.Height <= 0 || !CanHold(packed.size(), place.Width, place.Height))
        return false;
    frame.Left = place.Left;
    frame.Top = place.Top;
    frame.Interlaced = place.Interlace;
    frame.Image = TBitmap::Raw(place.Width, place.Height, 8);
    frame.Image.SetPalette(PaletteOf(place.ColorMap ? place.ColorMap : gif->SColorMap));
    return ForRows(place.Height, place.Interlace, [&](int y) {
        return DGifGetLine(gif.get(), frame.Image.Row(y), place.Width) != GIF_ERROR;
    });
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
    ~TWriter() { EGifCloseFile(gif, nullptr); } // writes an end mark, but `file` was taken before
    Q_DISABLE_COPY_MOVE(TWriter)
};

// Whether the size of the screen can be true: a very large one needs a file that is large enough to fill it.
bool IsPlausible(const TGIFImage& gif, qint64 filesize)
{
    return qint64(gif.Width) * gif.Height <= 64'000'000 || CanHold(filesize, gif.Width, gif.Height);
}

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
    const GraphicsControlBlock control{Clamp(frame.Disposal, 0, 3), false, Clamp(frame.Delay, 0, 0xFFFF),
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

std::optional<TGIFImage> ReadGif(QByteArrayView file, TTruncated truncated, const TWork& work)
{
    QByteArrayView rest = file;
    const TReader reader = OpenReader(rest);
    if (!reader)
        return {};
    const QByteArrayView head = file.first(file.size() - rest.size());
    TGIFImage gif;
    if (reader->SColorMap && reader->SBackGroundColor < reader->SColorMap->ColorCount)
        gif.BackgroundColor = PaletteOf(reader->SColorMap)[reader->SBackGroundColor];
    std::vector<QByteArray> packed;
    TGIFFrame frame;
    // Some programs leave the end mark out or write something else there.
    for (bool more = true; more && !rest.isEmpty();) {
        GifRecordType record = UNDEFINED_RECORD_TYPE;
        more = DGifGetRecordType(reader.get(), &record) != GIF_ERROR;
        if (record == TERMINATE_RECORD_TYPE)
            rest = {}; // what follows the end mark does not count
        if (record == EXTENSION_RECORD_TYPE)
            more = ReadExtension(reader.get(), frame, gif.LoopCount);
        if (record == IMAGE_DESC_RECORD_TYPE) {
            more = TakePacked(reader.get(), rest, packed.emplace_back());
            gif.Frames.push_back(std::exchange(frame, {}));
        }
    }
    const int count = int(packed.size());
    const bool ended = !rest.contains(','); // else another frame may follow
    std::atomic<int> sound = count;         // number of frames before the first damaged one
    ForEachFrame(count, work, [&](int i) {
        if (i < sound && !Unpack(head, packed[i], gif.Frames[i]))
            for (int first = sound; i < first && !sound.compare_exchange_weak(first, i);) {
            }
    });
    if (sound == 0 || ((sound < count || !ended) && truncated == TTruncated::Refuse))
        return {};
    gif.Frames.resize(sound);
    gif.Width = reader->SWidth;
    gif.Height = reader->SHeight;
    if (gif.Width == 0 || gif.Height == 0) {
        gif.Width = gif.Frames[0].Left + gif.Frames[0].Image.Width();
        gif.Height = gif.Frames[0].Top + gif.Frames[0].Image.Height();
    }
    return IsPlausible(gif, file.size()) ? std::optional(std::move(gif)) : std::nullopt;
}

QByteArray PackFrame(const TGIFFrame& frame)
{
    TWriter writer;
    return WriteFrame(writer.gif, frame) ? std::move(writer.file) : QByteArray();
}

QByteArray WriteGif(const TGIFImage& gif)
{
    std::vector<QByteArray> packed;
    std::ranges::transform(gif.Frames, std::back_inserter(packed), PackFrame);
    return WriteGif(gif, packed);
}

QByteArray WriteGif(const TGIFImage& gif, const std::vector<QByteArray>& packed)
{
    TWriter writer;
    // The colour table of the file only holds the background colour; each frame has a table of its own.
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
    writer.file.reserve(
        std::accumulate(packed.begin(), packed.end(), writer.file.size() + 1,
                        [](qsizetype sum, const QByteArray& frame) { return sum + frame.size(); }));
    for (const QByteArray& frame : packed) {
        if (frame.isEmpty())
            return {};
        writer.file += frame;
    }
    writer.file += ';';
    return !packed.empty() && IsPlausible(gif, writer.file.size()) ? std::move(writer.file) : QByteArray();
}
