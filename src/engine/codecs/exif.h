#pragma once
// The metadata that cameras write into JPEG files, as a flat list of its items.

#include <QByteArray>

#include <cstdint>
#include <vector>

enum TExifId : uint16_t
{
    exBitsPerSample = 258,
    exPhotometric = 262,
    exOrientation = 274,
    exSamplesPerPixel = 277,
    exXResolution = 282,
    exYResolution = 283,
    exPlanarConfiguration = 284,
    exResolutionUnit = 296, // 2 inches, 3 centimetres
    exSoftware = 305,
    exExtraSamples = 338
};

struct TExifItem
{
    uint16_t Id = 0;
    uint16_t Type = 0;     // 1 bytes, 2 text, 3 16 bits, 4 32 bits, 5 fractions, 7 anything, 9 and 10 signed
    QByteArray Value = {}; // little-endian
};

// Parses a JPEG's APP1 segment, starting at "Exif". Damaged items are skipped.
std::vector<TExifItem> ReadExif(QByteArrayView app1);
// The same kind of list describes each page of a TIFF file.
std::vector<TExifItem> ReadTiffPage(QByteArrayView file, int page);
QByteArray WriteExif(const std::vector<TExifItem>& items);

// 1 to 8, 1 when the items name none.
int OrientationOf(const std::vector<TExifItem>& items);
// Dots per inch, 0 when the items name none.
int DpiOf(const std::vector<TExifItem>& items);
