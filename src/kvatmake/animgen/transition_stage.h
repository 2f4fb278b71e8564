#pragma once
// The building blocks of the transitions. A motion uncovers p percent of one picture on top of another. An
// opening uncovers the target on the source; a closing runs backwards and covers the target less and less.

#include "platform/canvas.h"
#include "platform/numbers.h"

// Calculations keep this precision and their order, because others would round differently.
using TReal = long double;

inline TRect Sized(int x, int y, int width, int height)
{
    return {x, y, x + width, y + height};
}

// `parts` / `of` of a side, by default a percentage.
inline int Share(int side, int parts, int of = 100)
{
    return Round(TReal(parts) * side / of);
}

// The horizontal or vertical direction of a picture.
struct TWay
{
    bool Horizontal;
    int Side, Across; // the picture's size along it and across it
    int Part;         // p percent of the side

    // A strip across the whole picture. It begins at `start`, measured along the direction.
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

    // Copies a box of a picture to the top left of `to`, without scaling.
    void Copy(const TBitmap& picture, const TRect& from, const TRect& to);
    // Show the upper picture in its place: all of it, a box or a region.
    void ShowAll() { Work = Over; }
    void Show(const TRect& box) { Copy(Over, box, box); }
    void Show(const TRegion& region);
    // Stretch a box of a picture, or all of the upper one, to the box `to`.
    void Stretch(const TBitmap& picture, const TRect& from, const TRect& to);
    void Stretch(const TRect& to) { Stretch(Over, Over.Box(), to); }
};

// The motions. Variants count from 1; a number in a comment tells how many there are.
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
void EdgeShapeLines(TStage& stage, int variant); // 16: the same drawn line by line, rounded differently
void Trapezoid(TStage& stage, int variant);      // 5, the last a hexagon
void Pattern(TStage& stage, int variant);        // 12: ragged edges and grids

// ---- transition_pixels.cpp
void Fade(TStage& stage, int);
void Swing(TStage& stage, int variant); // 8: about a corner
}

// With the value 1, these two play the whole transition in a single call. With any other they draw nothing.
void DissolveCells(const TBitmap& source, const TBitmap& target, int value, int, TBitmap& dst);
void DissolveLines(const TBitmap& source, const TBitmap& target, int value, int variant, TBitmap& dst);
