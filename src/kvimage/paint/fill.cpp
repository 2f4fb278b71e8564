#include "paint/fill.h"

#include "docwindow/document_window.h"
#include "docwindow/selecting.h"
#include "paint/painting.h"
#include "raster/masks.h"
#include "ui/cursors.h"
#include "ui/picture_view.h"

#include <cstring>

namespace kvimage
{
static bool IsClear(const TPaintPlanes& planes, int x, int y)
{
    return planes.Alpha && planes.Alpha->Row(y)[x] == 0;
}

// The pixels that touch the seed and look like it. Clear ones look alike, whatever colours they hide, and
// like nothing that is visible.
static TBitmap AreaAlike(const TPaintPlanes& planes, TPoint seed, int tolerance)
{
    const bool clear = IsClear(planes, seed.x, seed.y);
    const TPixel color = planes.Pixels.Pixel(seed.x, seed.y);
    const auto farthest = [](uint8_t value) { return uint8_t(value < 128 ? 255 : 0); };
    const TPixel other{farthest(color.b), farthest(color.g), farthest(color.r)};
    TBitmap seen;
    for (int y = 0; planes.Alpha && y < planes.Alpha->Height(); ++y) {
        if (!clear && !std::memchr(planes.Alpha->Row(y), 0, planes.Alpha->Width()))
            continue;
        if (seen.Empty())
            seen = planes.Pixels;
        for (int x = 0; x < seen.Width(); ++x)
            if (IsClear(planes, x, y) != clear)
                seen.Pixels(y)[x] = other;
            else if (clear)
                seen.Pixels(y)[x] = color;
    }
    return ColorArea(seen.Empty() ? planes.Pixels : seen, seed, clear ? 0 : tolerance, planes.Threads);
}

static void FillAlike(const TPaintPlanes& planes, TPoint seed, const TToolOptions& options)
{
    TBitmap area = AreaAlike(planes, seed, options.FillTolerance);
    if (options.FillSmooth)
        kvMakeGoodBmp2(area, 255);
    const TPixel color = PixelOf(options.ForeColor);
    EachPixel(planes, area.Box(), [&](int x, int y, int selected) {
        const int filled = area.Row(y)[x];
        if (filled == 0)
            return;
        double share = filled / 255.0 * (selected / 255.0);
        uint8_t* const alpha = planes.Alpha ? planes.Alpha->Row(y) + x : nullptr;
        if (alpha && planes.Sel) {
            const int old = *alpha;
            *alpha = Clamp255(std::max(old, Round(old * (1 - share) + filled * share)));
            share = ShareOver(share, selected, old);
        } else if (alpha) {
            if (*alpha == 0) // the colour that it hides is not mixed in
                share = 1;
            *alpha = Clamp255(*alpha + filled);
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
    DrawThrough(
        planes,
        [&](TBitmap& pixels, TBitmap* alpha) {
            if (!IsClear(planes, seed.x, seed.y)) {
                fill(pixels, options.ForeColor);
                if (alpha) // fills an area of its own, that of equal alpha
                    fill(*alpha, clWhite);
                return;
            }
            const TBitmap old = *alpha;
            fill(*alpha, clWhite);
            for (int y = 0; y < old.Height(); ++y)
                for (int x = 0; x < old.Width(); ++x)
                    if (old.Row(y)[x] != alpha->Row(y)[x])
                        pixels.Pixels(y)[x] = PixelOf(options.ForeColor);
        },
        [](int selected, int alpha) {
            return selected / 255.0 + (1 - selected / 255.0) * (1 - alpha / 255.0);
        });
}

void Fill(const TPaintPlanes& planes, TPoint seed, const TToolOptions& options)
{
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
