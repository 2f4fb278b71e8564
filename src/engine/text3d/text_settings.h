#pragma once
// What a text is set to. Many settings lie in fields of the records that were made for something else; only
// text_settings.cpp knows in which. All angles are degrees, clockwise.

#include "model/records.h"

// nStyle of a text: how its letters are arranged.
enum TTextStyle : int16_t
{
    tsLines,
    tsTurnedLine,
    tsTurnedLetters,
    tsCircle,
    tsWrapAround,
    tsFree,
    tsColumns,
    ts3D
};

// The finished text is turned by this angle.
int LayerAngle(const TkvFont& font);
void SetLayerAngle(TkvFont& font, int degrees);

// The angle of plain text in a style that has one: that of the line, that of each letter, or where the circle
// starts, counted from its top.
int StyleAngle(const TkvFont& font);
void SetStyleAngle(TkvFont& font, int degrees);

// What is added between letters and between lines, in pixels.
struct TTextSpacing
{
    int letter = 0, line = 0;
};
TTextSpacing SpacingOf(const TkvFont& font, const TqzGraphic& graphic);
void SetSpacing(TkvFont& font, TqzGraphic& graphic, TTextSpacing spacing);

// Text on a part of a circle.
struct TWrapAround
{
    static constexpr int OnTop = -1, FullCircle = -2, AtBottom = -3; // in place of an angle
    int start = FullCircle;                                          // counted from the top
    int radius = 0;                                                  // 0 is a full circle, too
    bool inside = false;                                             // is read from inside
};
TWrapAround WrapAroundOf(const TkvFont& font);
void SetWrapAround(TkvFont& font, const TWrapAround& around);

// How the letters are drawn. By default they are simply filled with their colour.
struct TTextEdge
{
    TPenStyle pen = psSolid;
    int width = 1;
    TBrushStyle fill = bsSolid;
    TColor fillcolor = clWhite; // of a solid filling inside an edge; patterns take the letters' colour
    bool opaque = false;        // the text stands on white ground; plain text only
};
TTextEdge EdgeOf(const TkvFont& font, const TqzGraphic& graphic);
void SetEdge(TkvFont& font, TqzGraphic& graphic, const TTextEdge& edge);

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
