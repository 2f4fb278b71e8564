/*
 * Reads the pixel under a press from the picture's ShowBmp and passes its colour to the toolbox. A
 * foreground colour is also selected in the colour table, a background one is not. The row at the
 * end pairs the tool's number with a function that makes a new tool on each call.
 */
#include "docwindow/document_window.h"
#include "shell/color_table.h"
#include "shell/main_window.h"
#include "shell/toolbox.h"
#include "ui/cursors.h"
#include "ui/picture_view.h"

namespace kvimage
{
namespace
{
// Takes the colour of the picture; with Alt for the background.
class TColorPicker : public TTool
{
public:
    void Press(TForm2& document, const TToolEvent& event) override
    {
        const TBitmap& picture = document.qzImg->ShowBmp;
        const int x = document.qzImg->GetRealX(event.X), y = document.qzImg->GetRealY(event.Y);
        // The event's position has been converted to picture coordinates. A press beside the
        // picture ends here, before a pixel is read, and leaves both colours alone.
        if (!picture.Box().Contains(x, y))
            return;
        const TColor color = picture.Color(x, y);
        if (event.Shift & Qt::AltModifier) {
            document.Main.Tools().SetBackColor(color);
            return;
        }
        document.Main.ColorTable().Select(color);
        document.Main.Tools().SetForeColor(color);
    }
    void Move(TForm2& document, const TToolEvent&) override
    {
        document.View().viewport()->setCursor(NamedCursor(crPoint));
    }
    void Release(TForm2&, const TToolEvent&) override {}
};

const TToolRow picker{18, [] { return std::make_unique<TColorPicker>(); }};
}
}
