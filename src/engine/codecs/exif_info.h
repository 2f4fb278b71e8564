#pragma once
// What a camera tells about a photo, by name. exif.h has the raw items that are kept when a photo is saved.

#include <QStringList>

#include <optional>

struct TExifRational
{
    QString RationalText; // "1/125"
    double Value = 0;     // 0 when the denominator is 0
};

struct TExifStringValue
{
    QString Text; // empty for a value without a name
    int32_t Value = 0;
};

enum TExifOrientation
{
    eoNone,
    eoTopLeft,
    eoTopRight,
    eoBottomRight,
    eoBottomLeft,
    eoLeftTop,
    eoRightTop,
    eoRightBottom,
    eoLeftBottom
};

// What the file lacks is empty or 0. Names that begin with Thm describe the thumbnail.
struct TExifInfo
{
    QString Copyright, DateTime, DateTimeDigitized, DateTimeOriginal, ExifVersion, FlashPixVersion,
        ImageDescription, Make, Model, RelatedSoundFile, Software, SubSecTime, SubSecTimeDigitized,
        SubSecTimeOriginal;
    TExifRational ApertureValue, Brightness, CompressBitsPerPixel, ExposureBias, ExposureTime, FNumber,
        FocalLength, FocalPlaneXResolution, FocalPlaneYResolution, MaxAperture, ShutterSpeed, ThmXResolution,
        ThmYResolution, XResolution, YResolution;
    TExifStringValue ColorSpace, Compression, ExposureProgram, Flash, FocalPlaneResolutionUnit, LightSource,
        MeteringMode, PhotometricInterpretation, ResolutionUnit, SensingMethod, ThmResolutionUnit;
    int32_t ImageHeight = 0, ImageWidth = 0, SubjectDistance = 0, ThmImageHeight = 0, ThmImageWidth = 0;
    uint16_t ISOSpeedRating = 0, PlanarConfiguration = 0, SamplesPerPixel = 0;
    uint32_t JpegInterchangeFormat = 0,
             JpegInterchangeLength = 0; // the thumbnail, counted from the TIFF header
    uint32_t MakerNotePosition = 0;     // in the file
    TExifOrientation Orientation = eoNone, ThmOrientation = eoNone;
    QStringList UserComment;
};

// Returns nothing unless the file is a JPEG whose EXIF block starts within its first SearchRange bytes.
std::optional<TExifInfo> ReadExifInfo(const QString& ImageFileName, int SearchRange = 32);
