#pragma once
// Any picture file, recognised by its content.

#include "codecs/gif.h"
#include "codecs/png.h"
#include "platform/bitmap.h"

#include <QByteArray>
#include <QString>

#include <functional>
#include <optional>

struct TPictureFile
{
    TBitmap Bitmap;       // as stored, not turned; 32 bits, not premultiplied, when the file has an alpha
    QByteArray Format;    // "bmp", "jpg", "gif", "wmf", "emf", "png", "tiff", ...
    bool Indexed = false; // stored with a palette of up to 256 colours
    int Dpi = 0;          // when the file names none: 0 or the screen's
    int Orientation = 1;  // by EXIF, 1 to 8
    int FrameCount = 1;
    QByteArray App1 = {}; // a JPEG's camera data: see exif.h
};

// Lack of memory throws std::bad_alloc.
std::optional<TPictureFile> ReadPicture(const QString& path, int frame = 0);
// The same for the bytes of a file.
std::optional<TBitmap> PictureFrom(const QByteArray& content);
// Passes the first `count` frames to `take`, decoding an animation only once. An unreadable frame is empty.
void ReadPictures(const QString& path, int count, const std::function<void(const TBitmap&)>& take);

// As its head tells, without reading the pixels. Not valid for what Qt does not read.
QSize SizeOfPicture(const QString& path);

// A JPEG file, shrunk to a square of this side. A large one takes a fraction of the time.
std::optional<TPictureFile> ReadSmallJpeg(const QString& path, int side);

std::optional<TGIFImage> ReadGifFile(const QString& path);

// Turns a picture upright whose EXIF orientation is 3, 6 or 8. The mirrored orientations change nothing.
TBitmap Upright(TBitmap bitmap, int orientation);

// Composites the picture over white and returns 24 bits.
TBitmap OnWhite(TBitmap bitmap);

// Reads a PNG, TIFF or JPEG file for a layer: upright, 32 bits for an alpha or a palette, else 24. The
// bitmap stays as it is on failure, also for lack of memory.
bool LoadImageFile(const QString& FileName, TBitmap& Bitmap);

// Reads any picture file without turning or converting it. Nothing when memory runs out.
std::optional<TBitmap> LoadPicture(const QString& path);

// These check the file's signature.
bool isBmpfile(const QString& filename);
bool isGiffile(const QString& filename);
bool isjpgfile(const QString& filename);
bool isPngfile(const QString& filename);
bool isAnimatedPngfile(const QString& filename);
// The bits per pixel that a BMP file's header names; 0 when the file is missing or too short.
int GetBitmapfileBit(const QString& filename);
