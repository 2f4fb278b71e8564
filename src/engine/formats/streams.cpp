/*
 * Converts between bitmaps and the byte streams of the file formats. A TSource can deliver its
 * bytes from any offset, so several threads can each fetch a piece without the whole picture being
 * laid out in memory first. PlainStream cuts a source into pieces as they are, and ChunkedStream
 * packs each piece with zlib and puts its length in front. DecompressChunkedStream undoes the
 * packing, and the Read functions turn the bytes back into bitmaps.
 */
#include "formats/streams.h"

#include "codecs/bmp.h"
#include "formats/input.h"
#include "platform/canvas.h"
#include "platform/threads.h"
#include "raster/planes.h"

#include <libdeflate.h>

#include <atomic>
#include <cstring>
#include <numeric>

namespace
{
constexpr int64_t ChunkSize = 1 << 20;

// Pieces differ in the time they take, so each thread fetches the next one when it is ready.
void ForEach(int count, int threads, const std::function<void(int)>& work)
{
    std::atomic<int> next = 0;
    // At least one worker and no more than there are pieces. With a count of 0, the one worker
    // finds nothing to do.
    const int workers = std::clamp(threads, 1, std::max(count, 1));
    RunBands(workers, workers, [&](int, int) {
        for (int i = next++; i < count; i = next++)
            work(i);
    });
}

// The bytes of a picture file: its head, then its rows from the bottom up. row(y, to) writes one whole row.
TSource RowsSource(const QByteArray& head, int height, int64_t stride,
                   std::function<void(int y, char* row)> row)
{
    const int64_t size = head.size() + stride * height;
    return {size, [=](int64_t from, std::span<char> to) {
                QByteArray part;
                while (!to.empty()) {
                    int64_t count;
                    if (from < head.size()) {
                        count = std::min<int64_t>(head.size() - from, to.size());
                        std::memcpy(to.data(), head.data() + from, count);
                    } else {
                        const int64_t line = (from - head.size()) / stride,
                                      skip = (from - head.size()) % stride;
                        const int y = height - 1 - int(line);
                        count = std::min<int64_t>(stride - skip, to.size());
                        // A whole row goes straight to its target. A partial one is made in a
                        // buffer first, because row always writes the full stride.
                        if (count == stride) {
                            row(y, to.data());
                        } else {
                            part.resize(stride);
                            row(y, part.data());
                            std::memcpy(to.data(), part.data() + skip, count);
                        }
                    }
                    from += count;
                    to = to.subspan(count);
                }
            }};
}
}

TSource BytesSource(const QByteArray& bytes)
{
    // The lambda holds its own QByteArray, so this source may outlive the argument.
    return {bytes.size(), [bytes](int64_t from, std::span<char> to) {
                std::memcpy(to.data(), bytes.data() + from, to.size());
            }};
}

TSource PictureSource(const TBitmap& bitmap)
{
    if (bitmap.Empty())
        return {};
    const QByteArray head = BmpHead(bitmap.Width(), bitmap.Height(), bitmap.Bits(), bitmap.Palette());
    const std::size_t used = bitmap.RowBytes(), stride = bitmap.Stride();
    // The bitmap is captured by reference and has to live until the source has been read.
    return RowsSource(head, bitmap.Height(), stride, [&bitmap, used, stride](int y, char* row) {
        std::memcpy(row, bitmap.Row(y), used);
        // Clears the padding, so the bytes depend on the picture and not on what was left in
        // memory.
        std::memset(row + used, 0, stride - used);
    });
}

TSource LayerSource(const TBitmap& colors, const TBitmap& alpha)
{
    if (colors.Empty())
        return {};
    const int width = colors.Width(), height = colors.Height();
    // Joins colours and alpha into 32-bit rows, which need no padding. alpha must have at least
    // the size of colors, and both must live until the source has been read.
    return RowsSource(
        BmpHead(width, height, 32), height, int64_t(width) * 4, [&colors, &alpha](int y, char* row) {
            JoinRow(colors.Pixels(y), alpha.Row(y), reinterpret_cast<TPixel32*>(row), colors.Width());
        });
}

int64_t TStream::Size() const
{
    return std::accumulate(pieces.begin(), pieces.end(), int64_t(0),
                           [](int64_t sum, const QByteArray& piece) { return sum + piece.size(); });
}

TStream PlainStream(const TSource& source, int threads)
{
    // Rounds up: 2,500,000 bytes make 3 pieces, the last with 402,848 bytes.
    std::vector<QByteArray> pieces((source.size + ChunkSize - 1) / ChunkSize);
    ForEach(int(pieces.size()), threads, [&](int i) {
        const int64_t from = i * ChunkSize;
        pieces[i] = QByteArray(std::min(ChunkSize, source.size - from), Qt::Uninitialized);
        source.read(from, {pieces[i].data(), std::size_t(pieces[i].size())});
    });
    return {std::move(pieces)};
}

TStream ChunkedStream(const TSource& source, int threads)
{
    // Rounds down, and the last chunk takes the remainder: 2,500,000 bytes make 2 chunks of
    // 1,048,576 and 1,451,424 bytes. A source below ChunkSize makes one chunk, and an empty one
    // makes none, leaving just the count.
    const uint32_t count = source.size == 0 ? 0 : std::max<int64_t>(1, source.size / ChunkSize);
    std::vector<QByteArray> pieces(1 + count);
    pieces[0] = QByteArray(reinterpret_cast<const char*>(&count), sizeof count);
    ForEach(int(count), threads, [&](int i) {
        const int64_t from = i * ChunkSize, size = i + 1u < count ? ChunkSize : source.size - from;
        // Buffer and packer stay with the thread and serve its later chunks, which saves
        // allocating them each time.
        thread_local QByteArray chunk;
        thread_local const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)>
            packer(libdeflate_alloc_compressor(1), libdeflate_free_compressor);
        if (!packer)
            throw std::bad_alloc();
        chunk.resize(size);
        source.read(from, {chunk.data(), std::size_t(size)});
        // The bound is the most that packing can need, so the call below cannot fail for lack of
        // room. The piece is cut to its true length afterwards.
        const std::size_t room = libdeflate_zlib_compress_bound(packer.get(), size);
        QByteArray piece(sizeof(uint32_t) + room, Qt::Uninitialized);
        const uint32_t length =
            libdeflate_zlib_compress(packer.get(), chunk.data(), size, piece.data() + sizeof(uint32_t), room);
        std::memcpy(piece.data(), &length, sizeof length);
        piece.truncate(sizeof length + length);
        pieces[1 + i] = std::move(piece);
    });
    return {std::move(pieces)};
}

bool CompressChunkedStream(const QByteArray& source, QByteArray& destination)
{
    try {
        // Appends, so whatever destination held before stays in front.
        for (const QByteArray& piece : ChunkedStream(BytesSource(source), 1).pieces)
            destination += piece;
        return true;
    } catch (const std::bad_alloc&) {
        return false;
    }
}

// The remainder in the last chunk is below ChunkSize, so a chunk of ChunkedStream has at most
// 2,097,151 bytes.
constexpr int64_t LargestChunk = 2 * ChunkSize - 1;

// Unpacks a chunk and returns its size, or nothing when the chunk is damaged or needs more room.
static std::optional<int64_t> Inflate(QByteArrayView chunk, char* to, std::size_t room)
{
    thread_local const std::unique_ptr<libdeflate_decompressor, decltype(&libdeflate_free_decompressor)>
        unpacker(libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
    if (!unpacker)
        throw std::bad_alloc();
    std::size_t size;
    if (libdeflate_zlib_decompress(unpacker.get(), chunk.data(), chunk.size(), to, room, &size) !=
        LIBDEFLATE_SUCCESS)
        return {};
    return size;
}

// Unpacks all chunks on threads. False unless all but the last have ChunkSize, as our writer makes them.
static bool InflateRegular(const std::vector<QByteArrayView>& chunks, QByteArray& destination, int threads)
{
    // Where a chunk belongs is known in advance only if those before it have exactly ChunkSize
    // bytes. That assumption lets threads unpack straight into place; a chunk that breaks it makes
    // the result false.
    const int last = int(chunks.size()) - 1;
    SetLength(destination, last * ChunkSize + LargestChunk);
    char* const bytes = destination.data();
    std::atomic<bool> regular = true;
    // Needs no atomic: just the thread that fetches the last index writes it, and it is read after
    // ForEach.
    std::optional<int64_t> rest;
    ForEach(last + 1, threads, [&](int i) {
        if (i == last)
            rest = Inflate(chunks[i], bytes + i * ChunkSize, LargestChunk);
        else if (Inflate(chunks[i], bytes + i * ChunkSize, ChunkSize) != ChunkSize)
            regular = false;
    });
    destination.truncate(last * ChunkSize + rest.value_or(0));
    return regular && rest;
}

void DecompressChunkedStream(const QByteArray& source, QByteArray& destination, int threads)
{
    int64_t at = 0;
    const auto number = [&] {
        uint32_t value;
        Require(source.size() - at >= int64_t(sizeof value));
        std::memcpy(&value, source.data() + at, sizeof value);
        at += sizeof value;
        return value;
    };
    // The count comes from the stream, so no memory is reserved for it. The list grows only as
    // chunks are really found.
    const uint32_t count = number();
    std::vector<QByteArrayView> chunks;
    for (uint32_t i = 0; i < count; ++i) {
        const int64_t length = number();
        Require(length <= source.size() - at);
        chunks.push_back(QByteArrayView(source).sliced(at, length));
        at += length;
    }
    // Deflate packs 1032 to 1 at best: take no memory for whole chunks that the stream cannot hold.
    if (count > 0 && count <= 1 + source.size() / (ChunkSize / 1100) &&
        InflateRegular(chunks, destination, threads))
        return;
    // Drops what the attempt on threads left and unpacks one chunk after another, each up to
    // LargestChunk. This serves streams with chunks of other sizes, or with more chunks than the
    // limit: ChunkSize / 1100 is 953, so 9,530 bytes allow 11. A damaged chunk is refused here.
    destination.truncate(0);
    QByteArray plain(LargestChunk, Qt::Uninitialized);
    for (const QByteArrayView chunk : chunks) {
        const auto size = Inflate(chunk, plain.data(), LargestChunk);
        Require(size.has_value());
        destination.append(plain.data(), *size);
    }
}

TBitmap ReadPicture(const QByteArray& stream)
{
    // An empty stream stands for an empty bitmap, the counterpart of PictureSource.
    if (stream.isEmpty())
        return {};
    auto bitmap = ReadBmp(stream);
    Require(bitmap.has_value());
    return std::move(*bitmap);
}

TkvBitmapEx ReadGreyPlane(const QByteArray& stream)
{
    TBitmap bitmap = ReadPicture(stream);
    // Eight bits without an own palette can be used as they are. Other pictures are drawn onto a
    // new 8-bit plane.
    if (bitmap.Bits() == 8 && !bitmap.HasOwnPalette())
        return bitmap;
    TBitmap plane(bitmap.Width(), bitmap.Height(), 8);
    TCanvas(plane).Draw(0, 0, bitmap);
    return plane;
}

void ReadLayerPixels(const QByteArray& stream, TkvBitmapEx& colors, TkvBitmapEx& alpha, int threads)
{
    const TBitmap bitmap = ReadPicture(stream);
    // The reverse of LayerSource: SplitRow takes 32-bit rows, so another depth is refused. An
    // empty picture passes and gives two empty planes.
    Require(bitmap.Empty() || bitmap.Bits() == 32);
    colors = TBitmap::Raw(bitmap.Width(), bitmap.Height(), 24);
    alpha = TBitmap::Raw(bitmap.Width(), bitmap.Height(), 8);
    // Each band writes its own rows of both planes, so the threads need no lock.
    RunBands(bitmap.Height(), threads, [&](int first, int last) {
        for (int y = first; y < last; ++y)
            SplitRow(bitmap.Pixels32(y), colors.Pixels(y), alpha.Row(y), bitmap.Width());
    });
}
