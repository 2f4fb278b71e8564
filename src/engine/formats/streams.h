#pragma once
// The streams of a layered document: pictures as BMP files, in its newest version in compressed chunks.

#include "platform/bitmap.h"

#include <QByteArray>

#include <functional>
#include <span>
#include <vector>

// Bytes that are made piece by piece, so that no large picture is held twice.
struct TSource
{
    int64_t size = 0;
    std::function<void(int64_t from, std::span<char> to)> read;
};
TSource BytesSource(const QByteArray& bytes);
// A picture in its own format; no bytes for an empty one.
TSource PictureSource(const TBitmap& bitmap);
// Colours and alpha plane as one 32-bit picture.
TSource LayerSource(const TBitmap& colors, const TBitmap& alpha);

// A stream as it lies in the file, in pieces that follow each other.
struct TStream
{
    std::vector<QByteArray> pieces;
    int64_t Size() const;
};
TStream PlainStream(const TSource& source, int threads);
// Count of chunks, then each chunk's length and zlib stream. The chunks are 1 MiB long, the last one takes
// the rest. Any number of threads gives the same bytes.
TStream ChunkedStream(const TSource& source, int threads);

// The same form as one block of bytes.
bool CompressChunkedStream(const QByteArray& source, QByteArray& destination);
// Replaces the destination, whose memory is used again. Throws TBadFile when the source is no whole chunked
// stream.
void DecompressChunkedStream(const QByteArray& source, QByteArray& destination, int threads = 1);

// These read the picture in a stream. An empty stream gives an empty picture, a damaged one throws TBadFile.
TBitmap ReadPicture(const QByteArray& stream);
// An 8-bit plane whose bytes are its values.
TkvBitmapEx ReadGreyPlane(const QByteArray& stream);
void ReadLayerPixels(const QByteArray& stream, TkvBitmapEx& colors, TkvBitmapEx& alpha, int threads);
