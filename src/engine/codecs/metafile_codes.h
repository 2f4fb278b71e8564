/*
 * Names the raw numbers that the player compares with values read from a file. The two record
 * enums have the width of the field they are read from, 16 bits for WMF and 32 for EMF, so a cast
 * from a file can yield a type without a name here.
 */
#pragma once
// The numbers that the two metafile formats give their records and fields.

#include <cstdint>

namespace metafile
{
// The key opens an extra header of 22 bytes that may stand before the 18 bytes of the normal WMF
// header. The signature stands at byte 40 of an EMF file.
constexpr uint32_t PlaceableKey = 0x9AC6CDD7, EmfSignature = 0x464D4520;
constexpr int PlaceableSize = 22, WmfHeaderSize = 18, EmfHeaderSize = 88;

// Raster operations: how a bitmap or the brush is combined with the target.
enum TOperation : uint32_t
{
    CopyOver = 0xCC0020,
    CopyInverted = 0x330008,
    AndInto = 0x8800C6,
    OrInto = 0xEE0086,
    OrInverted = 0xBB0226,
    XorInto = 0x660046,
    InvertGround = 0x550009,
    FillBrush = 0xF00021,
    FillBlack = 0x000042,
    FillWhite = 0xFF0062
};

enum TTextAlign
{
    // AlignCentre contains the bit of AlignRight, and AlignBaseline that of AlignBottom, so test
    // the wider value first and compare its full mask.
    AtPosition = 1,
    AlignRight = 2,
    AlignCentre = 6,
    AlignBottom = 8,
    AlignBaseline = 24
};

enum TTextOption
{
    FilledBox = 2,
    ClippedBox = 4
};

enum TClipping
{
    ClipBoth = 1,
    ClipAnew = 5
};

constexpr int OpaqueGround = 2, WindingFill = 2;

// clang-format off
enum class Wmf : uint16_t
{
    End = 0, Save = 0x001E, Restore = 0x0127, ClipRect = 0x0416, WindowOrigin = 0x020B, WindowSize = 0x020C,
    GroundColor = 0x0201, GroundMode = 0x0102, TextColor = 0x0209, TextAlign = 0x012E, PenMode = 0x0104,
    FillRule = 0x0106, MoveTo = 0x0214, LineTo = 0x0213, Polyline = 0x0325, Polygon = 0x0324, Polygons = 0x0538,
    Rectangle = 0x041B, Ellipse = 0x0418, RoundRect = 0x061C, Arc = 0x0817, Chord = 0x0830, Pie = 0x081A,
    Pixel = 0x041F, Text = 0x0521, SpacedText = 0x0A32, NewPen = 0x02FA, NewBrush = 0x02FC, NewFont = 0x02FB,
    NewPictureBrush = 0x0142, NewPatternBrush = 0x01F9, NewPalette = 0x00F7, NewRegion = 0x06FF,
    Select = 0x012D, Delete = 0x01F0, FillBox = 0x061D, CopyPicture = 0x0940, StretchPicture = 0x0B41,
    StretchBitmap = 0x0F43
};

enum class Emf : uint32_t
{
    // Names without a number count on from the one before, so an insertion shifts those behind it.
    // The player relies on Curves16 to Polygons16 being the unbroken range 85 to 91.
    Header = 1, Curves, Polygon, Polyline, CurvesOnward, LinesOnward, Polylines, Polygons, WindowSize,
    WindowOrigin, ViewSize, ViewOrigin, End = 14, Pixel, MapMode = 17, GroundMode, FillRule, PenMode,
    TextAlign = 22, TextColor = 24, GroundColor, MoveTo = 27, ClipRect = 30, Save = 33, Restore, SetWorld,
    ChangeWorld, Select, NewPen, NewBrush, Delete, Ellipse = 42, Rectangle, RoundRect, Arc, Chord, Pie,
    LineTo = 54, BeginPath = 59, EndPath, CloseFigure, FillPath, PaintPath, StrokePath, ClipPath = 67,
    ClipRegion = 75, CopyPicture, StretchPicture, StretchBitmap = 81, NewFont, AnsiText, WideText,
    // The same as Curves to Polygons, with points of 16 bits.
    Curves16, Polygon16, Polyline16, CurvesOnward16, LinesOnward16, Polylines16, Polygons16,
    NewStyledPen = 95, BlendPicture = 114
};
// clang-format on
}
