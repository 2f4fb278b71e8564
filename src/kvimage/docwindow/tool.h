#pragma once
// A tool is a class with press, move and release and a state of its own. A table maps the tool code to it:
//     static const TToolRow pencil{tcPencil, [] { return std::make_unique<TPencil>(); }};

#include "docwindow/tool_codes.h"
#include "docwindow/tool_options.h"
#include "platform/geometry.h"

#include <Qt>

#include <functional>
#include <memory>
#include <vector>

class QPainter;

namespace kvimage
{
class TForm2;

struct TToolEvent
{
    int X = 0, Y = 0; // view coordinates, snapped to guides; may lie outside the picture
    TPoint Exact;     // the same without snapping
    Qt::KeyboardModifiers Shift;
    Qt::MouseButton Button = Qt::NoButton;
    const TToolOptions& Options; // the option bar at this moment
};

class TTool
{
public:
    virtual ~TTool() = default;
    virtual void Press(TForm2& document, const TToolEvent& event) = 0;
    virtual void Move(TForm2& document, const TToolEvent& event) = 0;
    virtual void Release(TForm2& document, const TToolEvent& event) = 0;
    virtual void DoubleClick(TForm2&, const TToolEvent&) {}

    // A drag or an open outline is in progress. The tool that began a stroke gets every event until it ends.
    virtual bool Busy() const { return false; }
    // While this is true, no key chooses another tool and the wheel does not zoom. `pressed` tells that the
    // left button was pressed for the tool.
    virtual bool Engaged(bool /*pressed*/) const { return Busy(); }
    // Called before the popup menu opens; false lets it open. View coordinates.
    virtual bool RightClick(TForm2&, TPoint) { return false; }
    // Another tool is chosen, or a command begins: complete or drop what is open.
    virtual void Finish(TForm2&) {}
    // Delete or Backspace while busy: the last point goes.
    virtual void RemovePoint(TForm2&) {}
    // Rubber bands and handles over the picture, in view coordinates, at every repaint.
    virtual void Paint(TForm2&, QPainter&) {}
};

struct TToolRow
{
    TToolRow(int code, std::function<std::unique_ptr<TTool>()> make);
    TToolRow(std::initializer_list<int> codes, std::function<std::unique_ptr<TTool>()> make);
};

// Called for every press with any tool, after the tool. The point is snapped and in picture coordinates.
struct TPressWatcher
{
    using THear = void (*)(TForm2& document, TPoint press, Qt::KeyboardModifiers shift);
    TPressWatcher(THear hear) { All.push_back(hear); }
    static inline constinit std::vector<THear> All;
};

// A new tool for the code; null for a code without a tool.
std::unique_ptr<TTool> MakeTool(int code);
bool HasTool(int code);
}
