#pragma once
// Turned pictures. Angles are in degrees, in the Ex forms in tenths; positive turns clockwise on screen. The
// target is as large as the turned picture; what it does not cover takes bkcor.

#include "platform/bitmap.h"
#include "raster/work.h"

bool Revolvebmp(const TBitmap& srcbmp, TBitmap& dstbmp, int value, TColor bkcor, const TWork& work = {});
bool RevolvebmpEx(const TBitmap& srcbmp, TBitmap& dstbmp, int value, TColor bkcor, const TWork& work = {});
bool Revolvebmp8bit(const TBitmap& srcbmp, TBitmap& dstbmp, int value, TColor bkcor, const TWork& work = {});
bool Revolvebmp8bitEx(const TBitmap& srcbmp, TBitmap& dstbmp, int value, TColor bkcor,
                      const TWork& work = {});
bool Revolvebmp32Bit(const TBitmap& srcbmp, TBitmap& dstbmp, int value, TColor bkcor, const TWork& work = {});

// Exact quarter turns, clockwise, in place, for 8, 24 and 32 bits.
bool Revolvebmp90(TBitmap& bitmap);
bool Revolvebmp180(TBitmap& bitmap);
bool Revolvebmp270(TBitmap& bitmap);

// The size that a rotation gives.
void AcRevolveWidth(int oldW, int oldH, int value, int& newwidth, int& newheight);
void AcRevolveWidthEx(int oldW, int oldH, int value, int& newwidth, int& newheight);
// The box of a w x h rectangle turned about (cx, cy).
void AcRevolveRect(int w, int h, int angle, int cx, int cy, int& minX, int& minY, int& maxX, int& maxY,
                   bool tenths);
