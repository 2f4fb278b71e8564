#pragma once
// Grey masks: 8-bit bitmaps, 0 outside and 255 inside. Soft edges replace what was there, without mixing.

#include "platform/bitmap.h"

// The mean of each block of 2, 3 or 4 pixels square, rounded down. Incomplete blocks are dropped.
void BoxReduce8x2(TBitmap& Bitmap);
void BoxReduce8x3(TBitmap& Bitmap);
void BoxReduce8x4(TBitmap& Bitmap);
void BoxReduce32x2(TBitmap& Bitmap);
void BoxReduce32x3(TBitmap& Bitmap);
void BoxReduce32x4(TBitmap& Bitmap);

// A parallelogram: the target grows by |HValue| and |VValue|. The mask fades into the background at its edge,
// the picture repeats its border. Without Clear the target keeps what it held outside.
bool ShearBitmap8(const TBitmap& Source, TBitmap& Target, TColor BkColor, int HValue, int VValue,
                  int threads = 1);
bool ShearBitmap24(const TBitmap& Source, TBitmap& Target, TColor BkColor, int HValue, int VValue, bool Clear,
                   int threads = 1);

// An anti-aliased line. The pixels at its ends are weighted by the part that it covers.
void DrawGoodLine(double X1, double Y1, double X2, double Y2, TBitmap& Mask);

// Shapes that fill the whole bitmap, which becomes 8-bit: ellipse, rhombus, trapezoids, rounded rectangle.
bool DrawEllipseMask8(TBitmap& Bitmap);
bool DrawLingXingMask8(TBitmap& Bitmap);
// Kind 0 to 3: a symmetric trapezoid whose top, left, bottom or right side is HighLn long. Kind 4 to 11: a
// trapezoid with only one slanted side.
void DrawTiXingMask8(int HighLn, TColor Background, TBitmap& Bitmap, int Kind);
void CreateRoundRectBmp(int RWidth, int RHeight, TBitmap& OutBitmap);

// Draws the shape into a box of a larger mask. All pixels of the box are replaced.
void DrawGoodEllipseToBitmap(TBitmap& OutBitmap, int X1, int Y1, int X2, int Y2);
void DrawGoodRoundRectToBitmap(TBitmap& OutBitmap, int X1, int Y1, int X2, int Y2, int X3, int Y3);

// Softens the stair steps around an area of the value CorV.
void kvMakeGoodBmp2(TBitmap& SrcBmp, uint8_t CorV);

// Mirror the whole mask: H swaps left and right, V swaps top and bottom.
bool MirrorBmp8H(TBitmap& Bitmap);
bool MirrorBmp8V(TBitmap& Bitmap);
// These overwrite one half with the mirror image of the other.
bool MirrorLeftHalf8(TBitmap& Bitmap);
bool MirrorTopHalf8(TBitmap& Bitmap);
bool InvertBmp8(TBitmap& Bitmap);
constexpr auto InvertBmp8Bit = InvertBmp8; // other depths stay as they are

// Whether a pixel of the marching ants is black or white. The ants are 4 or 16 pixels long.
bool CheckerParity4(int x, int y);
bool CheckerParity16(int x, int y);
