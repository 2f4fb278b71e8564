#pragma once
// Text and shape layers: their pixels follow from their records.

#include "model/document.h"

// While it is on, text layers are cut to what shows of them.
inline bool TrimTextLayer = false;

// Appends a layer and makes it the current one.
bool CreateTextLayer(TqzImageVcl& img, int x, int y, const TkvFont& txtFont);
// The layer reaches PenW beyond the shape on each side.
bool CreateLineLayer(TqzImageVcl& img, int x1, int y1, int x2, int y2, TColor Cor, int PenW, TPenStyle nTy);
bool CreateRoundRectLayer(TqzImageVcl& img, int x1, int y1, int x2, int y2, int x3, int y3, int PenW,
                          TColor Cor, TColor FillCor, TPenStyle nPenTy, TBrushStyle nFillMd);

// Draws a text, line or rounded-rectangle layer anew; the layer takes the size of what was drawn. On failure
// it stays as it was.
bool ReDrawTextLayer(TqzImageVcl& img, int index);
bool ReDrawShapeLayer(TqzImageVcl& img, int index);

// The same without a layer. What is too large throws std::bad_alloc.
struct TDrawn
{
    TkvBitmapEx colors, alpha;
};
TDrawn DrawText(const TkvFont& font, const TqzGraphic& graphic);

// nStyle of a text, and what RCValue holds in plain text of that style. All angles are degrees, clockwise.
enum TTextStyle : int16_t
{
    tsLines,         // letter spacing in the lower half, line spacing in the upper one
    tsTurnedLine,    // the line's angle
    tsTurnedLetters, // the angle of each letter
    tsCircle,        // where the text starts, from the top
    tsWrapAround,    // the start in the lower half, the radius in the upper one
    tsFree,
    tsColumns, // as tsLines
    ts3D
};

// The field that holds the angle by which the finished text is turned.
int32_t TkvFont::*AngleOf(const TkvFont& font);

// Free text keeps the place of each letter's top left corner behind the text.
constexpr int MaxFreeLetters = 100, FreeLettersAt = 600;
struct TFreeLetter
{
    TPoint place;
    int angle = 0;
};
TFreeLetter FreeLetter(const TkvFont& font, int number);
void SetFreeLetter(TkvFont& font, int number, const TFreeLetter& letter);

struct Ttxt3DSet
{
    int ZV = 0; // thickness in per cent of the letters' height
    int Rx = 0, Ry = 0, Rz = 0;
    bool UseTex = false, UseLight = false; // polished metal; a lamp at the top left
};
Ttxt3DSet txt3DSetOf(const TqzGraphic& graphic);
void Settxt3DSet(TqzGraphic& graphic, const Ttxt3DSet& set);
