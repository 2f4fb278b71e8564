#pragma once
// Transitions: 228 numbered ways from one picture to another, drawn at a progress from 0 (the source) to 100
// (the target). Both pictures have 24 bits and one size; the result goes to the top left of `dst`.

#include "platform/bitmap.h"

// Holds the two pictures of a transition.
class TqzPicMovieunit
{
public:
    TBitmap srcbitmap, dstbitmap;
    const TBitmap* bkbmp = nullptr; // the pattern for usebkbmp
    TColor bkcor = clBlack;

    // Puts each picture on a background of width x height. Stretch fits it with its aspect kept: `optimize`
    // 0 plainly, 1 bilinear, 2 bicubic.
    void qzSetPic(const TBitmap& Srcbmp, const TBitmap& dstbmp, int width, int height, bool Center,
                  bool Stretch, bool tile, bool usebkbmp, int optimize);
    void qzShowPic(int value, TBitmap& dst, int xgid) const;
};

// A number outside the catalogue draws nothing.
void qzrunxg(const TBitmap& srcbmp, const TBitmap& dstbmp, int value, TBitmap& dst, int xgID);

// The user chooses from a list of entries counted from 1. TransitionOf gives the number of the transition.
constexpr int TransitionEntries = 225;
constexpr int TransitionOf(int entry)
{
    return entry == 19 ? 20 : entry > 217 ? entry + 3 : entry;
}

// The routines behind the numbers; `param` is the variant. Up to qzxg29 they take the target first, from
// qzxg30 on the source.
using TRoutine = void (*)(const TBitmap& srcbmp, const TBitmap& dstbmp, int value, int param, TBitmap& dst);
extern const TRoutine qzxg1, qzxg2, qzxg3, qzxg4, qzxg5, qzxg6, qzxg7, qzxg8, qzxg9, qzxg10, qzxg11, qzxg12,
    qzxg13, qzxg14, qzxg15, qzxg16, qzxg17, qzxg18, qzxg19, qzxg20, qzxg21, qzxg22, qzxg23, qzxg24, qzxg25,
    qzxg26, qzxg27, qzxg28, qzxg29, qzxg30, qzxg31, qzxg32, qzxg33, qzxg34, qzxg35, qzxg36;

// Draws Source on Dest, turned counterclockwise about (cx, cy). The angle is in radians.
void RotateBmpOnto(TBitmap& Dest, const TBitmap& Source, int cx, int cy, long double angle);

// Resamples a picture of any depth as the mean of bilinear samples. ReduceBmpBest uses bicubic ones.
bool ZoomBmpBilinear(TBitmap Source, TBitmap& Target, int NewWidth, int NewHeight);
