#pragma once

#include "platform/bitmap.h"

#include <QString>

#include <span>
#include <vector>

enum TPenStyle : uint8_t
{
    psSolid,
    psDash,
    psDot,
    psDashDot,
    psDashDotDot,
    psClear,
    psInsideFrame,
    psUserStyle,
    psAlternate
};

enum TBrushStyle : uint8_t
{
    bsSolid,
    bsClear,
    bsHorizontal,
    bsVertical,
    bsFDiagonal,
    bsBDiagonal,
    bsCross,
    bsDiagCross
};

// The bitwise operation that combines a pen or a brush with the target.
enum TPenMode : uint8_t
{
    pmBlack,
    pmWhite,
    pmNop,
    pmNot,
    pmCopy,
    pmNotCopy,
    pmMergePenNot,
    pmMaskPenNot,
    pmMergeNotPen,
    pmMaskNotPen,
    pmMerge,
    pmNotMerge,
    pmMask,
    pmNotMask,
    pmXor,
    pmNotXor
};

enum TFontStyles : uint8_t
{
    fsNone = 0,
    fsBold = 1,
    fsItalic = 2,
    fsUnderline = 4,
    fsStrikeOut = 8
};

struct TPen
{
    TColor Color = clBlack;
    int Width = 1;
    TPenStyle Style = psSolid;
    TPenMode Mode = pmCopy;
};

struct TBrush
{
    TColor Color = clWhite;
    TBrushStyle Style = bsSolid;
};

struct TFont
{
    QString Name = QStringLiteral("宋体");
    int Size = 9;           // points; negative: a height in pixels
    uint8_t Style = fsNone; // TFontStyles combined with |
    TColor Color = clBlack;
    int Angle = 0; // tenths of a degree, counter-clockwise
};

// The pixels of a region, row by row; right is exclusive.
struct TSpan
{
    int y, left, right;
};
using TRegion = std::vector<TSpan>;

TRegion RectRegion(const TRect& box);
TRegion RoundRectRegion(const TRect& box, int cornerwidth, int cornerheight);
TRegion EllipseRegion(const TRect& box);
TRegion PolygonRegion(std::span<const TPoint> points);

// Integer drawing on an 8-, 24- or 32-bit bitmap. Lines leave out their end pixel, boxes their right and
// bottom edge. What lies outside the bitmap is ignored.
class TCanvas
{
public:
    explicit TCanvas(TBitmap& bitmap) : target(bitmap) {}

    TPen Pen;
    TBrush Brush;
    TFont Font;

    void SetPixel(int x, int y, TColor color);
    void MoveTo(int x, int y) { position = {x, y}; }
    void LineTo(int x, int y);
    void Polyline(std::span<const TPoint> points);
    void Polygon(std::span<const TPoint> points);
    void Rectangle(const TRect& box);
    void RoundRect(const TRect& box, int cornerwidth, int cornerheight);
    void Ellipse(const TRect& box);
    void FillRect(const TRect& box);
    void FillRegion(const TRegion& region);
    // Fills the area of one colour around (x, y) with the brush. It does not spread diagonally.
    void FloodFill(int x, int y);

    // Opaque copies; the fourth byte of the source is ignored.
    void Draw(int x, int y, const TBitmap& source);
    void CopyRect(const TRect& to, const TBitmap& source, const TRect& from);

    // One line with its top left at (x, y); a solid brush fills the box behind it.
    void TextOut(int x, int y, const QString& text);
    TSize TextExtent(const QString& text) const;

private:
    TBitmap& target;
    TPoint position;
};

// Draws the rectangle `from` of the source into the rectangle `to` of the target. Swapped edges mirror. Plain
// takes the nearest source pixel; HalfTone averages when it shrinks and interpolates when it enlarges.
void StretchPlain(TBitmap& target, const TRect& to, const TBitmap& source, const TRect& from);
void StretchHalfTone(TBitmap& target, const TRect& to, const TBitmap& source, const TRect& from);
