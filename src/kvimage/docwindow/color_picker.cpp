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
        const TqzImageVcl& img = *document.qzImg;
        if (!TRect{0, 0, img.View.width, img.View.height}.Contains(event.X, event.Y))
            return;
        // Rounding puts the far half of an enlarged last pixel outside the picture.
        const TColor color = img.ShowBmp.Color(std::min(img.GetRealX(event.X), img.PicWidth - 1),
                                               std::min(img.GetRealY(event.Y), img.PicHeight - 1));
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

const TToolRow picker{tcPicker, [] { return std::make_unique<TColorPicker>(); }};
}
}
