// Selections that begin as masks: a stored shape in a dragged box, and a single row or column.

#include "codecs/pictures.h"
#include "codecs/rex.h"
#include "docwindow/document_window.h"
#include "docwindow/measure.h"
#include "docwindow/rubber_band.h"
#include "docwindow/selecting.h"
#include "model/selection.h"
#include "model/selection_outline.h"
#include "platform/numbers.h"
#include "raster/masks.h"
#include "raster/resample.h"
#include "ui/message.h"
#include "ui/picture_view.h"

namespace kvimage
{
namespace
{
// Reads a shape as an 8-bit mask; empty when the file cannot be read.
TBitmap LoadSelBitmap(const QString& file)
{
    const bool rex = file.endsWith(".rex", Qt::CaseInsensitive);
    TBitmap picture = (rex ? ReadRexPicture(file) : LoadPicture(file)).value_or(TBitmap());
    // The values of an 8-bit picture are the mask as they stand, and only its palette is replaced.
    // Other depths are brought to 24 bits first, so that each pixel can be reduced to its
    // brightness.
    if (picture.Bits() == 8) {
        picture.SetGreyPalette();
        return picture;
    }
    picture.SetBits(24);
    TBitmap grey(picture.Width(), picture.Height(), 8);
    for (int y = 0; y < grey.Height(); ++y)
        std::transform(picture.Pixels(y), picture.Pixels(y) + grey.Width(), grey.Row(y), LumaOf);
    return grey;
}

// Press loads the shape and traces its outline once; Span then works out the box anew at each
// movement. Paint only scales the outline points, and the mask itself is stretched once, at the
// release.
class TShapeSelection : public TSelectTool
{
public:
    void Press(TForm2& document, const TToolEvent& event) override
    {
        penbmp = LoadSelBitmap(event.Options.ShapeFile);
        // This leaves before Begin, so the tool does not become busy and the following Move and
        // Release change nothing.
        if (penbmp.Empty()) {
            ShowError(&document, "形状的图像无法读取。");
            return;
        }
        outline = TraceOutline(penbmp);
        from = to = press = RealPoint(document, event);
        Begin(document, event, QStringLiteral("选择"), ModeByCtrl(event));
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        Follow(document, ModeByOption(event));
        if (Busy())
            Span(RealPoint(document, event), event, document.qzImg->PicDPI);
    }

    void Release(TForm2& document, const TToolEvent& event) override
    {
        if (!Busy())
            return;
        // Brings the box up to the place and the keys of the release, which may differ from those
        // of the last movement.
        Move(document, event);
        // A box without width or height has nothing to stretch, so a plain click removes the
        // selection. With a fixed size of 100 by 100 pixels, a click already gives a box and
        // selects.
        if (from.x == to.x || from.y == to.y)
            Deselect(document);
        else
            JoinMask(document, ModeByCtrl(event), Stretched(*document.qzImg));
    }

    void Paint(TForm2& document, QPainter& painter) override
    {
        if (!Busy())
            return;
        const QPoint start = InView(*document.qzImg, from), way = InView(*document.qzImg, to) - start;
        // The factors keep their sign, so the outline is mirrored just as Stretched mirrors the
        // mask. A shape 100 wide in a box dragged 50 to the left has sx = -0.5, and its point at
        // 100 is drawn 50 left of the start.
        const double sx = double(way.x()) / penbmp.Width(), sy = double(way.y()) / penbmp.Height();
        QPolygon dots[2];
        for (const TPoint point : outline) {
            const QPoint at(Round(point.x * sx + start.x()), Round(point.y * sy + start.y()));
            // The colour comes from the position on the screen, not from the order of the points.
            dots[CheckerParity4(at.x(), at.y())].append(at);
        }
        for (const bool white : {false, true}) {
            painter.setPen(white ? Qt::white : Qt::black);
            painter.drawPoints(dots[white]);
        }
    }

private:
    // The size panel decides before the pointer, Shift keeps the proportions, Alt draws from the centre.
    void Span(TPoint pointer, const TToolEvent& event, int dpi)
    {
        const TToolOptions& options = event.Options;
        // Alt moves `from` further down, so it has to begin at the pressed point each time;
        // otherwise the box would wander with every movement.
        from = press;
        to = pointer;
        // Tells whether height and width have the same sign, so that a height derived from the
        // width points the way the pointer went. Dragged 40 left and some way up at a ratio of
        // 0.5, side is 1 and the height -20, which is upwards. The product is taken in 64 bits
        // against overflow.
        const auto side = [&] { return int64_t(to.x - from.x) * (to.y - from.y) > 0 ? 1 : -1; };
        const bool given = options.SelWidth > 0 && options.SelHeight > 0;
        if (given && options.SelSize == TToolOptions::FixedRatio)
            to.y = from.y + side() * Round((to.x - from.x) * (options.SelHeight / options.SelWidth));
        if (given && options.SelSize == TToolOptions::FixedSize)
            to = {from.x + PixelsOf(options.SelWidth, options.SelUnit, dpi) - 1,
                  from.y + PixelsOf(options.SelHeight, options.SelUnit, dpi) - 1};
        // Comes after the size panel and so replaces its height, while the width stays. A shape of
        // 200 by 100 dragged 60 wide becomes 30 high.
        if (event.Shift & Qt::ShiftModifier)
            to.y = Round(from.y + side() * (to.x - from.x) / (double(penbmp.Width()) / penbmp.Height()));
        // The pressed point becomes the centre: pressed at 50 with the end at 80, the box starts
        // at 20. This must be last, as the steps above measure from the pressed point.
        if (event.Shift & Qt::AltModifier)
            from = {2 * from.x - to.x, 2 * from.y - to.y};
    }

    // The shape in its box, on the whole canvas.
    TSelRgn Stretched(const TqzImageVcl& img) const
    {
        TBitmap shape;
        // Scaling takes lengths without a sign, so the direction of the drag is restored by
        // mirroring afterwards. The order of the conditions matters, since the mirroring works on
        // the scaled shape.
        if (!qzZoomBmp8(penbmp, shape, std::abs(to.x - from.x), std::abs(to.y - from.y)) ||
            (to.x < from.x && !MirrorBmp8H(shape)) || (to.y < from.y && !MirrorBmp8V(shape)))
            throw std::bad_alloc();
        TSelRgn made;
        made.nType = skMask;
        made.nRgn = EmptyMask(CanvasFrame(img));
        // The smaller coordinate is the left or top edge, whichever way the box was dragged.
        TCanvas(made.nRgn).Draw(std::min(from.x, to.x), std::min(from.y, to.y), shape);
        return made;
    }

    TBitmap penbmp;
    std::vector<TPoint> outline; // of penbmp
    TPoint press, from, to;      // picture coordinates
};

const TToolRow shape{tcShapeSelection, [] { return std::make_unique<TShapeSelection>(); }};

// Selects the row, the column or both through the clicked pixel of the current layer.
class TRowSelection : public TSelectTool
{
public:
    void Press(TForm2& document, const TToolEvent& event) override
    {
        TSelRgn made = EmptySelection(*document.qzImg, document.qzImg->CurrID);
        const TPoint press = RealPoint(document, event);
        // The mask has its own origin at Lx, Ly, so the press is converted from picture to mask
        // coordinates.
        const int x = press.x - made.Lx, y = press.y - made.Ly;
        TCanvas canvas(made.nRgn);
        // 0 selects the row only and 1 the column only; with another value both conditions hold
        // and a cross is selected.
        if (event.Options.RowOrColumn != 1)
            canvas.FillRect({0, y, made.nRgn.Width(), y + 1});
        if (event.Options.RowOrColumn != 0)
            canvas.FillRect({x, 0, x + 1, made.nRgn.Height()});
        // The selection is complete at the press, so it is begun and joined at once and Release
        // has nothing to do.
        Begin(document, event, QStringLiteral("选择"), Mode(event));
        JoinMask(document, Mode(event), std::move(made));
    }
    void Move(TForm2& document, const TToolEvent& event) override { Follow(document, Mode(event)); }
    void Release(TForm2&, const TToolEvent&) override {}

private:
    // Here adding takes precedence over subtracting.
    static TSelMode Mode(const TToolEvent& event)
    {
        return ModeByCtrl(event) == smAdd ? smAdd : ModeByAltCtrl(event);
    }
};

const TToolRow row{tcRowSelection, [] { return std::make_unique<TRowSelection>(); }};
}
}
