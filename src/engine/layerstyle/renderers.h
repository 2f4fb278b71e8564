/*
 * Gives the effects callable names on top of the one DrawEffect routine. The effect and the colour
 * depth are template arguments, so a name such as DrawShadeToBmp fixes both. A call goes through
 * OntoPicture, which fills in the whole target as the rectangle, or straight to IntoRectangle,
 * which checks the depth and then draws. Nothing is kept between calls.
 */
#pragma once
// The effects one by one, under their own names: onto a 24-bit picture, onto a 32-bit picture with alpha, and
// into a rectangle of a 24-bit picture. A target of another depth is refused.

#include "layerstyle/effects.h"

template <TEffect effect, int bits = 24>
bool IntoRectangle(const TqzImageVcl& img, TBitmap& dstBmp, int Index, const TRect& rct)
{
    // The depth is compared before drawing starts, so a refused target stays as it was: a 32-bit
    // bitmap given to DrawColorToBmp yields false. The result tells only whether the depth
    // matched, not whether the effect is on.
    if (dstBmp.Bits() != bits)
        return false;
    DrawEffect(effect, img, dstBmp, Index, rct);
    return true;
}

template <TEffect effect, int bits = 24> bool OntoPicture(const TqzImageVcl& img, TBitmap& dstBmp, int Index)
{
    return IntoRectangle<effect, bits>(img, dstBmp, Index, dstBmp.Box());
}

// These are pointers to template instances; the omitted second argument falls back to 24 bits.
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

// The explicit 32 changes only which depth is accepted; the drawing call is the same.
constexpr auto DrawProjectionToBmpWithAlpha = OntoPicture<efProjection, 32>;
constexpr auto DrawOutLightToBmpWithAlpha = OntoPicture<efOutLight, 32>;
constexpr auto DrawDrawFrameToBmpWithAlpha = OntoPicture<efDrawFrame, 32>;
constexpr auto DrawShadeFrameToBmpWithAlpha = OntoPicture<efShadeFrame, 32>;
constexpr auto DrawOutBevelToBmpWithAlpha = OntoPicture<efOutBevel, 32>;
constexpr auto DrawColorToBmpWithAlpha = OntoPicture<efColor, 32>;
constexpr auto DrawShadeToBmpWithAlpha = OntoPicture<efShade, 32>;
constexpr auto DrawDesignToBmpWithAlpha = OntoPicture<efDesign, 32>;
constexpr auto DrawInnerProjectionToBmpWithAlpha = OntoPicture<efInnerProjection, 32>;
constexpr auto DrawInnerLightToBmpWithAlpha = OntoPicture<efInnerLight, 32>;
constexpr auto DrawInnerFrameToBmpWithAlpha = OntoPicture<efInnerFrame, 32>;
constexpr auto DrawShadeInnerFrameToBmpWithAlpha = OntoPicture<efShadeInnerFrame, 32>;
constexpr auto DrawInnerBevelToBmpWithAlpha = OntoPicture<efInnerBevel, 32>;

// These take rct as a last argument and accept 24 bits only. A rectangle of a 32-bit picture needs
// IntoRectangle with 32 written out.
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
