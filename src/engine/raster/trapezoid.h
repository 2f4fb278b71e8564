#pragma once
// Warps a picture into a trapezoid of its own size: the named side becomes HighLn long, the opposite one
// stays.

#include "raster/remap.h"

// HighLn is the length of the short side. The target keeps what it holds outside the trapezoid.
enum TTrapezoidSide
{
    ShortRight,
    ShortBottom,
    ShortLeft,
    ShortTop
};
void WarpTrapezoid(const TGrid& source, const TTarget& target, TTrapezoidSide side, int HighLn, int threads);

void TiXingWarp8Right(const TBitmap& Src, TBitmap& Dst, TColor Background, int HighLn, int threads = 1);
void TiXingWarp8Bottom(const TBitmap& Src, TBitmap& Dst, TColor Background, int HighLn, int threads = 1);
void TiXingWarp8Left(const TBitmap& Src, TBitmap& Dst, TColor Background, int HighLn, int threads = 1);
void TiXingWarp8Top(const TBitmap& Src, TBitmap& Dst, TColor Background, int HighLn, int threads = 1);

// Without Cls the target keeps what it held outside the trapezoid.
void TiXingWarp24Right(const TBitmap& Src, TBitmap& Dst, TColor BkColor, int HighLn, bool Cls,
                       int threads = 1);
void TiXingWarp24Bottom(const TBitmap& Src, TBitmap& Dst, TColor BkColor, int HighLn, bool Cls,
                        int threads = 1);
void TiXingWarp24Left(const TBitmap& Src, TBitmap& Dst, TColor BkColor, int HighLn, bool Cls,
                      int threads = 1);
void TiXingWarp24Top(const TBitmap& Src, TBitmap& Dst, TColor BkColor, int HighLn, bool Cls, int threads = 1);
