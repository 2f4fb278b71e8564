#pragma once
// What the tools that make a selection have in common.

#include "docwindow/tool.h"
#include "model/document.h"

namespace kvimage
{
// Where an event lies in the picture.
TPoint RealPoint(const TForm2& document, const TToolEvent& event);

// How the new shape joins the selection: the mode of the option bar, unless a key says otherwise.
TSelMode ModeByCtrl(const TToolEvent& event);    // Ctrl adds
TSelMode ModeByOption(const TToolEvent& event);  // the same, unless the option bar says subtract
TSelMode ModeByAltCtrl(const TToolEvent& event); // and Alt subtracts

// Combines a shape with the selection and shows the result. Its points are in picture coordinates; a mask is
// the area around its one point that differs by at most the tolerance.
void Select(TForm2& document, TSelMode mode, TSelRgn shape, bool smooth, int tolerance = 0);

// A drag or an outline that becomes a selection. The old selection is out of sight while a new one will take
// its place, and comes back when the outline is dropped.
class TSelectTool : public TTool
{
public:
    bool Busy() const override { return dn; }
    void Finish(TForm2& document) override;

protected:
    void Begin(TForm2& document, const TToolEvent& press, const QString& name, TSelMode mode);
    void Follow(TForm2& document, TSelMode mode); // the pointer and the old selection show the mode
    void Join(TForm2& document, TSelMode mode, TSelRgn shape, bool smooth);
    void JoinMask(TForm2& document, TSelMode mode, TSelRgn made); // the result has the frame of this mask
    void Deselect(TForm2& document); // after a click; one with Ctrl changes nothing

private:
    void ShowOld(TForm2& document, bool on);
    void Record(TForm2& document);

    QString step;
    bool dn = false;
    bool existed = false; // there was a selection before the drag
    bool ctrl = false;    // was held at the press
};
}
