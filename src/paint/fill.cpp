/*
 * Fills the area around a pressed point with the foreground colour. The press reaches Fill through
 * PaintLayer, which records the step, hands over the planes and shows the result. Fill then takes
 * one of two ways: one weighs each pixel by a mask and so allows tolerance and smooth edges, the
 * other leaves the work to the canvas's flood fill, which also takes brush patterns.
 */
#include "paint/fill.h"

#include "docwindow/selecting.h"
#include "docwindow/state.h"
#include "paint/painting.h"
#include "raster/masks.h"
#include "ui/cursors.h"

namespace kvimage
{
static void FillAlike(const TPaintPlanes& planes, TPoint seed, const TToolOptions& options)
{
    TBitmap area = ColorArea(planes.Pixels, seed, options.FillTolerance, planes.Threads);
    if (options.FillSmooth)
        kvMakeGoodBmp2(area, 255);
    const TPixel color = PixelOf(options.ForeColor);
    EachPixel(planes, area.Box(), [&](int x, int y, int selected) {
        const int filled = area.Row(y)[x];
        if (filled == 0)
            return;
        double share = filled / 255.0;
        if (planes.Alpha) {
            uint8_t& alpha = planes.Alpha->Row(y)[x];
            const int a = alpha;
            if (planes.Sel) {
                share *= selected / 255.0;
                alpha = uint8_t(std::min(255, Round(a * (1 - share) + filled * share)));
                // The less opaque the pixel was, the less of its old colour may show in the mix.
                // With a = 0, selected = 255 and filled = 128, share rises from 0.5 to 1 and the
                // pixel takes the pure colour; with a = 255 the added term is 0.
                share += (1 - share) * (1 - a / 255.0) * selected / (selected + a);
            } else {
                alpha = uint8_t(std::min(255, a + filled));
            }
        } else {
            share *= selected / 255.0;
        }
        TPixel& pixel = planes.Pixels.Pixels(y)[x];
        pixel = Mixed(pixel, color, share);
    });
}

static void FillExact(const TPaintPlanes& planes, TPoint seed, const TToolOptions& options)
{
    const auto fill = [&](TBitmap& plane, TColor color) {
        TCanvas canvas(plane);
        canvas.Brush = {color, options.FillToolStyle};
        canvas.FloodFill(seed.x, seed.y);
    };
    // The last function gives 1 for a wholly transparent pixel, whatever its selection, and the
    // selection itself for an opaque one; 0.5 and 0.5 give 0.75.
    DrawThrough(
        planes, planes.Pixels.Box(),
        [&](TBitmap& pixels, TBitmap* alpha) {
            fill(pixels, options.ForeColor);
            if (alpha) // an area of its own: that of equal alpha
                fill(*alpha, clWhite);
        },
        [](double selected, double alpha) { return selected + (1 - selected) * (1 - alpha); });
}

void Fill(const TPaintPlanes& planes, TPoint seed, const TToolOptions& options)
{
    if (!planes.Pixels.Box().Contains(seed.x, seed.y))
        return;
    // A pattern goes the exact way even with tolerance or smoothing set, as FillAlike knows one
    // colour only.
    if (options.FillToolStyle == bsSolid && (options.FillSmooth || options.FillTolerance != 0))
        FillAlike(planes, seed, options);
    else
        FillExact(planes, seed, options);
}

namespace
{
// Works at the press.
class TFillTool : public TTool
{
public:
    void Press(TForm2& document, const TToolEvent& event) override
    {
        const TPoint press = PressPoint(document, event);
        PaintLayer(document, "填充", {}, [&](const TPaintPlanes& planes) {
            // From image points to those of the planes: a press at x = 120 on a layer placed at
            // 100 gives 20.
            Fill(planes, {press.x - planes.Place.x, press.y - planes.Place.y}, event.Options);
        });
    }
    void Move(TForm2& document, const TToolEvent&) override
    {
        document.View().viewport()->setCursor(NamedCursor(crFill));
    }
    void Release(TForm2&, const TToolEvent&) override {}
};

const TToolRow fill{16, [] { return std::make_unique<TFillTool>(); }};
}
}
