#pragma once
// The effects one by one, under their own names: onto a 24-bit picture, onto a 32-bit picture with alpha, and
// into a rectangle of either.

#include "layerstyle/effects.h"

template <TEffect effect> bool OntoPicture(const TqzImageVcl& img, TBitmap& dstBmp, int Index)
{
    return DrawEffect(effect, img, dstBmp, Index, dstBmp.Box());
}

template <TEffect effect>
bool IntoRectangle(const TqzImageVcl& img, TBitmap& dstBmp, int Index, const TRect& rct)
{
    return DrawEffect(effect, img, dstBmp, Index, rct);
}

// clang-format off
constexpr auto DrawProjectionToBmp = OntoPicture<efProjection>;
constexpr auto DrawOutLightToBmp = OntoPicture<efOutLight>;
constexpr auto DrawDrawFrameToBmp = OntoPicture<efDrawFrame>;
constexpr auto DrawShadeFrameToBmp = OntoPicture<efShadeFrame>;
constexpr auto DrawOutBevelToBmp = OntoPicture<efOutBevel>;
constexpr auto DrawColorToBmp = OntoPicture<efColor>;
constexpr auto DrawShadeToBmp = OntoPicture<efShade>;
constexpr auto DrawDesignToBmp = OntoPicture<efDesign>;
constexpr auto DrawInnerProjectionToBmp = OntoPicture<efInnerProjection>;
constexpr auto DrawInnerLightToBmp = OntoPicture<efInnerLight>;
constexpr auto DrawInnerFrameToBmp = OntoPicture<efInnerFrame>;
constexpr auto DrawShadeInnerFrameToBmp = OntoPicture<efShadeInnerFrame>;
constexpr auto DrawInnerBevelToBmp = OntoPicture<efInnerBevel>;

constexpr auto DrawProjectionToBmpWithAlpha = OntoPicture<efProjection>;
constexpr auto DrawOutLightToBmpWithAlpha = OntoPicture<efOutLight>;
constexpr auto DrawDrawFrameToBmpWithAlpha = OntoPicture<efDrawFrame>;
constexpr auto DrawShadeFrameToBmpWithAlpha = OntoPicture<efShadeFrame>;
constexpr auto DrawOutBevelToBmpWithAlpha = OntoPicture<efOutBevel>;
constexpr auto DrawColorToBmpWithAlpha = OntoPicture<efColor>;
constexpr auto DrawShadeToBmpWithAlpha = OntoPicture<efShade>;
constexpr auto DrawDesignToBmpWithAlpha = OntoPicture<efDesign>;
constexpr auto DrawInnerProjectionToBmpWithAlpha = OntoPicture<efInnerProjection>;
constexpr auto DrawInnerLightToBmpWithAlpha = OntoPicture<efInnerLight>;
constexpr auto DrawInnerFrameToBmpWithAlpha = OntoPicture<efInnerFrame>;
constexpr auto DrawShadeInnerFrameToBmpWithAlpha = OntoPicture<efShadeInnerFrame>;
constexpr auto DrawInnerBevelToBmpWithAlpha = OntoPicture<efInnerBevel>;

constexpr auto DrawProjectionToBmpRct = IntoRectangle<efProjection>;
constexpr auto DrawOutLightToBmpRct = IntoRectangle<efOutLight>;
constexpr auto DrawDrawFrameToBmpRct = IntoRectangle<efDrawFrame>;
constexpr auto DrawShadeFrameToBmpRct = IntoRectangle<efShadeFrame>;
constexpr auto DrawOutBevelToBmpRct = IntoRectangle<efOutBevel>;
constexpr auto DrawColorToBmpRct = IntoRectangle<efColor>;
constexpr auto DrawShadeToBmpRct = IntoRectangle<efShade>;
constexpr auto DrawDesignToBmpRct = IntoRectangle<efDesign>;
constexpr auto DrawInnerProjectionToBmpRct = IntoRectangle<efInnerProjection>;
constexpr auto DrawInnerLightToBmpRct = IntoRectangle<efInnerLight>;
constexpr auto DrawInnerFrameToBmpRct = IntoRectangle<efInnerFrame>;
constexpr auto DrawShadeInnerFrameToBmpRct = IntoRectangle<efShadeInnerFrame>;
constexpr auto DrawInnerBevelToBmpRct = IntoRectangle<efInnerBevel>;
// clang-format on
