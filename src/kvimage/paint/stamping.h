#pragma once
// Painting with a tip: one picture of paint that is set down again and again along a stroke.

#include "paint/planes.h"

namespace kvimage
{
// How the stamps of one stroke differ, as the brush style says.
struct TPenVariation
{
    bool nPenRndBrush = false; // cells of a sheet at random, not in turn
    bool nPenRndColor = false; // each stamp has a colour near the foreground colour
    int nPenRndRed = 255, nPenRndGreen = 255, nPenRndBlue = 255;
    int nPenRndX = 0, nPenRndY = 0; // largest offset
    int nPenRevSpace = 0;           // degrees from one stamp to the next; 0 turns none
    enum : uint8_t
    {
        InSteps,
        AtRandom,
        FromPress // by the line from the press to the stamp
    } nPenRevOrder = InSteps;
};

class TStamper
{
public:
    TBitmap penbmp;     // 32 bits: the paint and its coverage
    TBitmap nOldPenBmp; // a sheet of several tips, else empty
    int nPenWidth = 0, nPenHeight = 0;
    TPenVariation Variation;
    TColor Color = clBlack; // what nPenRndColor varies
    TPoint Press;           // in the picture

    void Resize(int width, int height); // the tip, and a sheet by the same factors
    void Paint(TPixel color);           // recolours the tip; its coverage stays
    void Restart();                     // starts again with the first cell and the first angle
    TPoint Spacing(int percent) const;  // between two stamps, by the size of the tip; 0 leaves it free
    // All that a stamp centred there may touch.
    TRect Reach(TPoint centre) const;

    // One stamp in a blend mode, with an opacity in per cent.
    void DrawBmpToBmp(const TPaintPlanes& planes, TPoint centre, int TMD, uint8_t mode);
    // Erases: lowers the alpha plane where the tip covers it.
    void ErasureToBmp(const TPaintPlanes& planes, TPoint centre, int TMD) const;
    // The tip's coverage, added to an 8-bit plane.
    void DrawPenBmpTotmpBmp(TBitmap& plane, TPoint centre) const;

private:
    int nPenIdx = 0, nPenOldRev = 0, stamps = 0;

    // What a stamp's coverage makes of a pixel's alpha: the share of the paint, and the new alpha.
    struct TWeight
    {
        float share;
        uint8_t paint, alpha; // the share as a byte
    };
    std::vector<TWeight> weights; // 256 for each alpha
    int opacity = -1;
    bool exact = false; // within a selection the steps keep double precision

    void MakeWeights();
    void TakeCell();
    void TakeColor();
    int NextAngle(TPoint from, TPoint to);
};
}
