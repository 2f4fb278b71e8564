#pragma once
// Documents with layers at random, for tests of what must hold for all of them.

#include "model/document.h"

#include <random>

class TRandomLayers
{
public:
    explicit TRandomLayers(uint32_t seed) : dice(seed) {}

    // A canvas of 48 x 36 on a ground of this colour, with one to four layers.
    std::unique_ptr<TqzImageVcl> Picture(TColor ground);
    // A new top layer: any kind, opacity, mask and effects, and a blend mode that BlendsAlike.
    TqzLayer& Add(TqzImageVcl& img);

    int Below(int n) { return int(dice() % unsigned(n)); }
    bool Chance(int percent) { return Below(100) < percent; }

private:
    std::mt19937 dice;
    uint8_t Mode();
    TColor Color() { return TColor(dice() & 0xFFFFFF); }
    TBitmap Soft(int width, int height, int bits);
    void AddEffect(TqzImageVcl& img);
};

// Whether a mode gives the same in the window and in a flat picture. Dissolve scatters, and three modes have
// formulas of their own for each.
bool BlendsAlike(int mode);
// The same for all layers with their effects.
bool BlendsAlike(const TqzImageVcl& img);

// How far two pictures are apart: the mean of all channels, in levels. The same document flattened in two
// ways stays below MostRounding. Each way rounds by up to one level, which some modes and adjustments
// multiply: overlay and hard mix jump from one colour to another at a limit.
double Distance(const TBitmap& a, const TBitmap& b);
constexpr double MostRounding = 4;
