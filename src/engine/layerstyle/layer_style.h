#pragma once
// The settings of a layer's effects, and the bitmaps they are drawn from. SetLayer... stores new settings and
// switches the effect on; RefLayer... builds its bitmap anew after the layer's pixels, alpha or size changed.
// On failure the layer is as before.

#include "model/document.h"

#include <span>

// Bends the strength of an effect by a table of 256 values; the points are those it was made from.
struct TContour
{
    bool UseCurve = false;
    std::span<const TPoint> CurvePts;
    std::span<const uint8_t> NewRGBV;
};

// Shadows and glows. Opacities are in per cent; offsets go to the right and down.
bool SetLayerProjection1(TqzImageVcl& img, int index, uint8_t nMode, uint8_t Tm, int x1, int y1, int nExtend,
                         int nsize, TColor PjCor, const TContour& contour);
bool SetLayerInnerProjection(TqzImageVcl& img, int index, uint8_t nMode, uint8_t Tm, int nlx, int nly,
                             int nExtend, int nsize, TColor PjCor, const TContour& contour);
bool SetLayerOutLight(TqzImageVcl& img, int index, uint8_t nMode, uint8_t Tm, int nExtend, int nsize,
                      TColor PjCor, const TContour& contour);
bool SetLayerInnerLight(TqzImageVcl& img, int index, uint8_t nMode, uint8_t Tm, int nExtend, int nsize,
                        TColor PjCor, const TContour& contour);
bool RefLayerProjection(TqzImageVcl& img, int index);
bool RefLayerInnerProjection(TqzImageVcl& img, int index);
bool RefLayerOutLight(TqzImageVcl& img, int index);
bool RefLayerInnerLight(TqzImageVcl& img, int index);

// The bevel, lit from (nlx, nly). The caller writes nInnerBevelSet.nStyle.
bool SetLayerInnerBevel(TqzImageVcl& img, int index, uint8_t nHighMode, uint8_t nDarkMode, uint8_t HighTm,
                        uint8_t DarkTm, int nlx, int nly, int nExtend, int nsize, TColor nHighCor,
                        TColor nDarkCor, const TContour& contour);
bool RefLayerInnerBevel(TqzImageVcl& img, int index);

// The stroke, and the gradient that fills it. Set and rebuild them in this order. The caller writes
// nDrawFrameSet.nFillStyle.
bool SetLayerDrawFrame(TqzImageVcl& img, int index, uint8_t nMode, uint8_t Tm, int nExtend, int nsize,
                       TColor PjCor, const TContour& contour);
bool SetLayerShadeFrameBmp(TqzImageVcl& img, int index, uint8_t nStyle, std::span<const TColorListRcd> ncors,
                           bool nRecor, int nAngle);
bool RefLayerDrawFrame(TqzImageVcl& img, int index);
bool RefLayerShadeFramebmp(TqzImageVcl& img, int index);

// Gradient and pattern over the layer. nStyle 0 to 4: across, down, rectangles, ellipses, at an angle.
bool SetLayerShade(TqzImageVcl& img, int index, uint8_t nMode, uint8_t Tm, uint8_t nStyle,
                   std::span<const TColorListRcd> ncors, bool nRecor, int nAngle);
bool RefLayerShade(TqzImageVcl& img, int index);
bool SetLayerDesign(TqzImageVcl& img, int index, uint8_t nMode, uint8_t Tm, const TBitmap& srcbmp);

// Rebuilds every effect that is on. Call it after changing a layer's pixels, alpha or size.
bool RefLayerStyle(TqzImageVcl& img, int index);
void RefAllLayerStyles(TqzImageVcl& img);
// Sizes, distances and pattern tiles for a picture that is enlarged or reduced by a factor. Rebuild the
// effects afterwards.
void ScaleAllLayerStyles(TqzImageVcl& img, double factor);

// False when an effect that is on has a negative size or spread, or its bitmap would be too large.
bool CanRebuildStyle(const TqzLayer& layer);
// Whether the effects have the size that rebuilding gives them. Those of a file may have been made otherwise.
bool HasFittingStyle(const TqzLayer& layer);

constexpr int LargestStoredEffect = 1000; // size or spread in pixels
constexpr double MostTilePixels = 100e6;  // of a scaled pattern
// Clamps settings from a file to their valid ranges.
void HoldStyle(TLayerStyleSet& style);

// Whether any effect is switched on.
bool HasEffects(const TLayerStyleSet& style);
