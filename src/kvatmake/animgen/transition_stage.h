#pragma once
// What the transitions are made of. A motion lets one picture show on another, p percent of it. Played
// forwards with the target on top it opens; played backwards with the source on top it closes.

#include "platform/canvas.h"
#include "platform/numbers.h"

// Results are exact in this precision, in the order written.
using TReal = long double;

inline TRect Sized(int x, int y, int width, int height)
{
    return {x, y, x + width, y + height};
}

// So many parts of a side.
inline int Share(int side, int parts, int of = 100)
{
    return Round(TReal(parts) * side / of);
}

// One direction of a picture.
struct TWay
{
    bool Horizontal;
    int Side, Across; // the picture's size along it and across it
    int Part;         // p percent of the side

    // From `start` along the way, through the whole picture.
    TRect Band(int start, int length) const
    {
        return Horizontal ? Sized(start, 0, length, Across) : Sized(0, start, Across, length);
    }
    TRect Box(int start, int length, int offset, int width) const
    {
        return Horizontal ? Sized(start, offset, length, width) : Sized(offset, start, width, length);
    }
};

// One frame in the making. What lies outside the pictures is cut off; a box of negative size is empty.
class TStage
{
public:
    TStage(const TBitmap& base, const TBitmap& over, int p);

    const TBitmap &Base, &Over;
    TBitmap Work; // starts as the base
    const int p, W, H;
    const int X, Y; // p percent of W and H

    TWay Way(bool horizontal) const { return horizontal ? TWay{true, W, H, X} : TWay{false, H, W, Y}; }

    // Pixel for pixel, from a box of a picture to the top left of `to`.
    void Copy(const TBitmap& picture, const TRect& from, const TRect& to);
    // The upper picture in its place: all of it, a box, a region.
    void ShowAll() { Work = Over; }
    void Show(const TRect& box) { Copy(Over, box, box); }
    void Show(const TRegion& region);
    // A box of a picture, plainly stretched.
    void Stretch(const TBitmap& picture, const TRect& from, const TRect& to);
    void Stretch(const TRect& to) { Stretch(Over, Over.Box(), to); }
};

// The motions; variants count from 1.
namespace motion
{
// ---- transition_boxes.cpp
void Grow(TStage& stage, int variant);         // 9: the picture stretched from an edge, corner or centre
void Wipe(TStage& stage, int variant);         // 9
void Slide(TStage& stage, int variant);        // 8
void Push(TStage& stage, int variant);         // 4
void Swap(TStage& stage, int variant);         // 4: the pictures pass each other and turn back
void Fold(TStage& stage, int variant);         // 4: a wipe with a mirrored strip at its edge
void Squeeze(TStage& stage, int variant);      // 8: one picture slides, the other fills the rest
void Split(TStage& stage, int variant);        // 6: from the centre line
void Strips(TStage& stage, int variant);       // 20: thin strips, then a wipe
void Blinds(TStage& stage, int variant);       // 4
void Combs(TStage& stage, int variant);        // 2: strips from both sides
void Quarters(TStage& stage, int variant);     // 6
void GrowQuarters(TStage& stage, int variant); // 3

// ---- transition_shapes.cpp
void Ellipse(TStage& stage, int);
void Globe(TStage& stage, int); // the picture squeezed into an ellipse
void Diamond(TStage& stage, int);
void EdgeShapes(TStage& stage, int variant);     // 16: ellipses and triangles at an edge or a corner
void EdgeShapeLines(TStage& stage, int variant); // 16: the same drawn line by line, which rounds otherwise
void Trapezoid(TStage& stage, int variant);      // 5, the last a hexagon
void Pattern(TStage& stage, int variant);        // 12: ragged edges and grids

// ---- transition_pixels.cpp
void Fade(TStage& stage, int);
void Swing(TStage& stage, int variant); // 8: about a corner
}

// These two play from start to end in the one call with the value 1, and draw nothing in any other.
void DissolveCells(const TBitmap& source, const TBitmap& target, int value, int, TBitmap& dst);
void DissolveLines(const TBitmap& source, const TBitmap& target, int value, int variant, TBitmap& dst);
