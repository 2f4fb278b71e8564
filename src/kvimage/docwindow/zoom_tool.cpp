/*
 * Zooms by a click or by a dragged frame. Press stores the start, Move the other corner for Paint,
 * and Release decides between click and frame by comparing the points. View coordinates lose their
 * meaning once the zoom changes, so Release turns them into fractions of the picture for Center.
 */
#include "docwindow/document_window.h"
#include "docwindow/rubber_band.h"
#include "shell/navigator.h"
#include "ui/cursors.h"
#include "ui/picture_view.h"

namespace kvimage
{
namespace
{
// One side of the dragged frame, in picture pixels; at least one.
struct TSpread
{
    int low, high;
    // The order of the ends does not matter, and 7 with 7 gives 7 to 8. So the divisions by Length
    // in Release never meet a zero.
    TSpread(int a, int b) : low(std::min(a, b)), high(a == b ? b + 1 : std::max(a, b)) {}
    int Length() const { return high - low; }
    // In view coordinates.
    int Middle(const TqzImageVcl& img) const
    {
        return img.GetZoomX(low) + (img.GetZoomX(high) - img.GetZoomX(low)) / 2;
    }
};

// A click zooms in, with Alt out; a dragged frame fills the window.
class TZoomTool : public TTool
{
public:
    void Press(TForm2& document, const TToolEvent& event) override
    {
        if (event.Shift & Qt::AltModifier) {
            // `dn` stays false, so the release after this click does nothing.
            document.ZoomTo(ZoomedOut(document.qzImg->ZoomValue * 100));
            return;
        }
        dn = true;
        from = to = {event.X, event.Y};
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        document.View().viewport()->setCursor(NamedCursor(crZoom));
        to = {event.X, event.Y};
    }

    void Release(TForm2& document, const TToolEvent& event) override
    {
        if (!std::exchange(dn, false))
            return;
        const TqzImageVcl& img = *document.qzImg;
        // Copies, because ZoomTo changes the size of the view while `from` still counts in the old
        // one.
        const double width = img.View.width, height = img.View.height;
        if (from == TPoint{event.X, event.Y}) {
            document.ZoomTo(ZoomedIn(img.ZoomValue * 100));
            document.View().Center(from.x / width, from.y / height);
            return;
        }
        const TSpread x(img.GetRealX(from.x), img.GetRealX(event.X)),
            y(img.GetRealY(from.y), img.GetRealY(event.Y));
        // Must be worked out before ZoomTo, as Middle uses the present zoom.
        const double cx = x.Middle(img) / width, cy = y.Middle(img) / height;
        const QSize client = document.View().ClientSize();
        constexpr double MostPercent = 10000;
        // The smallest value wins so that the whole frame fits. A frame of 200 by 100 pixels in a
        // window of 800 by 600 allows 400 and 600 percent, and gets 400.
        document.ZoomTo(std::min(
            {MostPercent, 100.0 * client.width() / x.Length(), 100.0 * client.height() / y.Length()}));
        document.View().Center(cx, cy);
    }

    bool Busy() const override { return dn; }
    void Finish(TForm2&) override { dn = false; }

    void Paint(TForm2&, QPainter& painter) override
    {
        if (!dn)
            return;
        UseInvertingPen(painter);
        // Normalized because the frame may be dragged to the left or upwards.
        painter.drawRect(QRect(QPoint(from.x, from.y), QPoint(to.x, to.y)).normalized());
    }

private:
    bool dn = false;
    TPoint from, to; // view coordinates
};

const TToolRow zoom{tcZoom, [] { return std::make_unique<TZoomTool>(); }};
}
}
