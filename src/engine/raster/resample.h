#pragma once
// Pictures in other sizes. The target takes the format that the name says and the size Nw x Nh; the source is
// read only. False when it is empty, of another depth, or memory runs out.

#include "platform/bitmap.h"
#include "raster/work.h"

// Fast: bilinear enlarging, area averages for reducing.
bool qzZoomBmp(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh, const TWork& work = {});
bool qzZoomBmp8(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh, const TWork& work = {});
bool qzReduceBmp(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh);
bool qzReduceBmp8(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh);

// The system's half-tone stretch of a source of any depth, in greys.
bool WinZoomBmp8Bit(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh);

// High quality, in bands of rows on work.Threads threads.
bool qzZoomBmpBest(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh, const TWork& work = {});
bool qzZoomBmpBest8(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh, const TWork& work = {});
bool qzReduceBmpBest(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh, const TWork& work = {});
bool qzReduceBmpBest8(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh, const TWork& work = {});

// The mean of bicubic samples in double precision, also for enlarging: for prints, batches and animations.
// A source of another depth is converted first. Alpha is treated as a colour.
bool ReduceBmpBest(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh, const TWork& work = {});
bool ReduceBmpBest32Bit(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh, const TWork& work = {});

// Plain resamplers, used for files and thumbnails.
bool ResampleBicubic24(const TBitmap& Source, TBitmap& Target, int a, int b);
bool ResampleBilinear24(const TBitmap& Source, TBitmap& Target, int a, int b);
bool ResampleBilinear8(const TBitmap& Source, TBitmap& Target, int a, int b);
bool Resample32(const TBitmap& Source, TBitmap& Target, int a, int b);
// These resample the source to the rectangle `whole` but compute only the part in the target's box, which
// must lie within `whole`.
void ResamplePartBicubic24(TBitmap& target, const TRect& whole, const TBitmap& source);
void ResamplePartBilinear24(TBitmap& target, const TRect& whole, const TBitmap& source);
