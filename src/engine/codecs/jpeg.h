#pragma once
// JPEG files.

#include "platform/bitmap.h"

#include <QByteArray>

#include <optional>

struct TJpeg
{
    TBitmap Bitmap;       // 24-bit, as stored: not turned
    int Dpi = 0;          // 0 when the file names none
    QByteArray App1 = {}; // the metadata of the camera, from "Exif" on
};

// Returns nothing for an invalid or truncated file. Lack of memory throws std::bad_alloc.
std::optional<TJpeg> ReadJpeg(QByteArrayView file);

struct TJpegOptions
{
    int Quality = 90; // 1 to 100
    int Dpi = 96;
    bool Subsampling = true; // colours at half the resolution
    QByteArray App1 = {};    // written when it fits into its segment of 64 KB
};

QByteArray WriteJpeg(const TBitmap& bitmap, const TJpegOptions& options = {});
