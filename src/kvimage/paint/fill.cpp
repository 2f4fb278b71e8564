/*
 * Fills the area of like colour around a pressed point, in one of two ways. The tool's press has
 * PaintLayer supply the planes, moves the point into their coordinates and calls Fill. Fill sends
 * solid fills with a tolerance or smooth edges to a pixel by pixel blend, and the others to a
 * drawing through DrawThrough that can carry a hatch. Both start from the mask that ColorArea
 * finds around the seed.
 */
#include "paint/fill.h"

#include "docwindow/document_window.h"
#include "docwindow/selecting.h"
#include "paint/painting.h"
#include "raster/masks.h"
#include "ui/cursors.h"
#include "ui/picture_view.h"

namespace kvimage
{
static void FillAlike(const TPaintPlanes& planes, TPoint seed, const TToolOptions& options)
{
    TBitmap area = ColorArea(planes.Pixels, seed, options.FillTolerance, planes.Threads, planes.Alpha);
    if (options.FillSmooth)
        kvMakeGoodBmp2(area, 255);
    const TPixel color = PixelOf(options.ForeColor);
    EachPixel(planes, area.Box(), [&](int x, int y, int selected) {
        const int filled = area.Row(y)[x];
        if (filled == 0)
            return;
        // Both masks weigh in: filled 128 and selected 128 give about 0.25.
        double share = filled / 255.0 * (selected / 255.0);
        if (uint8_t* const alpha = planes.Alpha ? planes.Alpha->Row(y) + x : nullptr) {
            // Within a selection alpha moves towards the mask but never falls: old 100, filled 255
            // and selected 128 give 178. Without a selection the two are added, up to 255.
            const int old = *alpha;
            *alpha = Clamp255(planes.Sel ? std::max(old, Round(old * (1 - share) + filled * share))
                                         : old + filled);
            // Needs the alpha from before the change, hence old and not *alpha.
            share = ShareOver(share, planes.Sel ? selected : filled, old);
        }
        TPixel& pixel = planes.Pixels.Pixels(y)[x];
        pixel = Mixed(pixel, color, share);
    });
}

static void FillExact(const TPaintPlanes& planes, TPoint seed, const TToolOptions& options)
{
    const TBitmap area = ColorArea(planes.Pixels, seed, 0, planes.Threads, planes.Alpha);
    const TPixel color = PixelOf(options.ForeColor);
    constexpr int Period = 8; // of the hatches
    // One tile of the brush, repeated below. It is aligned to the corner of the planes and not to
    // the seed: x = 13 takes column 5. A solid brush inks the whole tile.
    TBitmap ink(Period, Period, 8);
    ink.Fill(0);
    TCanvas inked(ink);
    inked.Brush = {clWhite, options.FillToolStyle};
    inked.FillRect(ink.Box());
    DrawThrough(
        planes,
        [&](TBitmap& pixels, TBitmap* alpha) {
            for (int y = 0; y < area.Height(); ++y)
                for (int x = 0; x < area.Width(); ++x)
                    if (area.Row(y)[x] & ink.Row(y % Period)[x % Period])
                        pixels.Pixels(y)[x] = color;
            if (alpha) { // fills an area of its own, that of equal alpha
                TCanvas canvas(*alpha);
                canvas.Brush = inked.Brush;
                canvas.FloodFill(seed.x, seed.y);
            }
        },
        [](int selected, int alpha) {
            // The more transparent a pixel was, the more of the new colour it takes: with selected
            // 128 the share is 0.5 at alpha 255, 0.75 at 128 and 1 at 0.
            return selected / 255.0 + (1 - selected / 255.0) * (1 - alpha / 255.0);
        });
}

void Fill(const TPaintPlanes& planes, TPoint seed, const TToolOptions& options)
{
    // A press beside the layer has no pixel to start from and changes nothing.
    if (!planes.Pixels.Box().Contains(seed.x, seed.y))
        return;
    if (options.FillToolStyle == bsSolid && (options.FillSmooth || options.FillTolerance != 0))
        FillAlike(planes, seed, options);
    else
        FillExact(planes, seed, options);
}

namespace
{
// Fills at the press.
class TFillTool : public TTool
{
public:
    void Press(TForm2& document, const TToolEvent& event) override
    {
        if (!CanPaint(document))
            return;
        const TPoint press = RealPoint(document, event);
        PaintLayer(document, "填充", {}, [&](const TPaintPlanes& planes) {
            Fill(planes, planes.FromPicture(press), event.Options);
        });
    }
    void Move(TForm2& document, const TToolEvent&) override
    {
        document.View().viewport()->setCursor(NamedCursor(crFill));
    }
    void Release(TForm2&, const TToolEvent&) override {}
};

const TToolRow fill{tcFill, [] { return std::make_unique<TFillTool>(); }};
}
}
