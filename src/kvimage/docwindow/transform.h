#pragma once
// Handles over the picture that change the selection or layers when they are dragged.

#include "docwindow/tool.h"
#include "model/document.h"

namespace kvimage
{
struct THandle
{
    TPoint place; // picture coordinates
    Qt::CursorShape cursor = Qt::SizeAllCursor;
    bool turns = false; // a rotation handle: round, and drawn beside its place
};

// A box by two opposite corners. A side that is dragged over the other one makes `to` less than `from`.
struct TFrame
{
    TPoint from, to;

    std::vector<THandle> Handles() const; // clockwise from the top left corner
    TFrame With(int handle, TPoint at) const;
};

// Which sides of the box a handle moves: 0 left or top, 1 none, 2 right or bottom.
constexpr struct
{
    int column, row;
} HandleSides[] = {{0, 0}, {1, 0}, {2, 0}, {2, 1}, {2, 2}, {1, 2}, {0, 2}, {0, 1}};

class THandles : public TTool
{
public:
    // The handle under a point in view coordinates; -1 without one.
    int At(const TForm2& document, TPoint point);

    void Press(TForm2& document, const TToolEvent& event) override;
    void Move(TForm2& document, const TToolEvent& event) override;
    void Release(TForm2& document, const TToolEvent& event) override;
    bool Busy() const override { return dragged >= 0; }
    void Finish(TForm2&) override { dragged = -1; }
    void Paint(TForm2& document, QPainter& painter) override;

protected:
    virtual void Follow(const TForm2&) {} // updates the handles after their object has moved
    virtual void Preview(TForm2& document, QPainter& painter) = 0; // outlines the result of the drag
    virtual void Drop(TForm2& document) = 0;

    std::vector<THandle> handles;
    bool box = false; // with Shift the corners keep its proportions
    int dragged = -1;
    TPoint target; // where the dragged handle would be, in picture coordinates

private:
    TPoint press, grab; // view coordinates
    bool moved = false;
};

// For a polygon or a curve one handle for each point, else eight around the selection. With its content they
// change the selected pixels too.
std::unique_ptr<THandles> SelectionHandles(TForm2& document, bool content);
// Around the current layer; those that move with it change their size in the same way.
std::unique_ptr<THandles> LayerHandles();

// Whether the points of a polygon or curve selection show their handles. Only then can a point be added.
bool HasSelPoints(const TForm2& document);
bool AndSelPoint(TForm2& document, TPoint point); // picture coordinates

// The current layer first, then those that are linked with it or selected in the palette.
std::vector<int> LayersWithCurrent(const TForm2& document, bool linked, bool selected);
}
