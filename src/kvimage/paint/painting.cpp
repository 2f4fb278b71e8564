/*
 * Carries a change by a painting tool through recording, drawing and showing. PaintLayer,
 * PaintPixels and DrawOnLayer all end in Paint, which records the history, hands the planes of the
 * layer or its mask to the callback and then refreshes the view. RecordPainting and ShowPainted do
 * the outer two steps alone. Areas are in layer coordinates when recorded and in picture
 * coordinates when shown, with LayerPlace as the offset between them.
 */
#include "paint/painting.h"

#include "docwindow/document_window.h"
#include "layerstyle/layer_style.h"
#include "model/compose.h"
#include "paint/marks.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/mask_thumbnail.h"
#include "ui/picture_view.h"

namespace kvimage
{
TPaintMemory& PaintMemory(TForm2& document)
{
    // As a child object of the document, the memory is deleted together with it. TOwned has no
    // Q_OBJECT, so it is looked up by its object name; nothing else among the direct children may
    // carry that name, or the cast below would be wrong.
    struct TOwned : QObject, TPaintMemory
    {
        using QObject::QObject;
    };
    auto* memory = document.findChild<QObject*>("PaintMemory", Qt::FindDirectChildrenOnly);
    if (!memory) {
        memory = new TOwned(&document);
        memory->setObjectName("PaintMemory");
    }
    return static_cast<TOwned&>(*memory);
}

static const TPressWatcher anchoring{[](TForm2& document, TPoint press, Qt::KeyboardModifiers shift) {
    // Alt without Shift picks the source of the clone tool, which is no stroke to continue from,
    // so the anchor stays.
    const bool source =
        document.ToolCode() == tcClone && shift & Qt::AltModifier && !(shift & Qt::ShiftModifier);
    if (!source)
        PaintMemory(document).anchor = press;
}};

bool PaintsOnMask(const TForm2& document)
{
    return document.qzImg->CurrentLayer().UseMark && document.Main.MaskThumbnail().isVisible();
}

bool CanPaint(TForm2& document)
{
    return PaintsOnMask(document) || CanPaintPixels(document);
}

bool CanPaintPixels(TForm2& document)
{
    return CanSetLayerEff(document.Main, document.qzImg->CurrID);
}

void CompleteMask(TForm2& document)
{
    TqzImageVcl& img = *document.qzImg;
    const TRect frame = LayerFrame(img, img.CurrID);
    TBitmap& mask = img.CurrentLayer().Mark;
    // Neither side shrinks: a mask of 80 x 120 on a layer of 100 x 100 becomes 100 x 120.
    mask.SetSize(std::max(mask.Width(), frame.Width()), std::max(mask.Height(), frame.Height()));
}

TPoint LayerPlace(const TForm2& document)
{
    const TRect frame = LayerFrame(*document.qzImg, document.qzImg->CurrID);
    return {frame.left, frame.top};
}

static void Record(TForm2& document, const QString& name, const QRegion& area, bool onmask)
{
    const int layer = document.qzImg->CurrID;
    if (!onmask) {
        document.AddLayerChangeHistory(name, layer, lpColors | lpAlpha, area);
        return;
    }
    // Completed before it is recorded, so that an area beyond the edge of a smaller mask has
    // pixels when the step is stored.
    CompleteMask(document);
    document.AddLayerMaskChangeHistory(name, layer, area);
}

static void Show(TForm2& document, const QRegion& area)
{
    TqzImageVcl& img = *document.qzImg;
    const int layer = img.CurrID;
    if (area.isEmpty() || HasEffects(img.Layers[layer])) { // effects reach beyond the area
        document.UpdateLayerChange(layer);
        return;
    }
    document.docchanged = true;
    // QRect::bottom() is the last row itself, hence the + 1: an area of rows 10 to 19 passes 10
    // and 20.
    UpdateShowBmpRows(img, area.boundingRect().top(), area.boundingRect().bottom() + 1);
    document.View().Refresh();
    document.Main.UpdateZoomBmp();
    document.Main.updateLayerZoom(layer);
    document.Main.updateLayerMarkZoom(layer);
    document.Main.updateLayerInfo(layer);
}

static void Paint(TForm2& document, const QString& name, const QRegion& area, bool onmask,
                  const std::function<void(const TPaintPlanes& planes)>& draw)
{
    const TWorking working(document.Main, "正在处理图像...");
    TqzImageVcl& img = *document.qzImg;
    TqzLayer& layer = img.CurrentLayer();
    const TSelRgn* const sel = img.SelRgn.nSeled ? &img.SelRgn : nullptr;
    const TPoint place = LayerPlace(document);
    // Must come before the drawing, while the planes still hold the old pixels.
    Record(document, name, area, onmask);
    if (onmask)
        draw({layer.Mark, nullptr, sel, place, img.Threads()});
    else
        draw({layer.Data, &layer.mark8, sel, place, img.Threads()});
    // An empty area stays empty when translated, so Show still takes it for the whole layer.
    Show(document, area.translated(place.x, place.y));
}

void PaintLayer(TForm2& document, const QString& name, const QRegion& area,
                const std::function<void(const TPaintPlanes& planes)>& draw)
{
    Paint(document, name, area, PaintsOnMask(document), draw);
}

void PaintPixels(TForm2& document, const QString& name, const QRegion& area,
                 const std::function<void(const TPaintPlanes& planes)>& draw)
{
    Paint(document, name, area, false, draw);
}

void DrawOnLayer(TForm2& document, const QString& name, const TMark& mark, const TToolOptions& options)
{
    // The mark goes from picture to layer coordinates: on a layer at (30, 20) the point (50, 50)
    // becomes (20, 30).
    const TPoint place = LayerPlace(document);
    const TMark drawn = mark.Moved(-place.x, -place.y);
    PaintLayer(document, name, QtRect(drawn.Area(options.LineWidth)),
               [&](const TPaintPlanes& planes) { DrawMark(planes, drawn, options); });
}

void RecordPainting(TForm2& document, const QString& name, const QRegion& area)
{
    Record(document, name, area, PaintsOnMask(document));
}

void ShowPainted(TForm2& document, const QRegion& area)
{
    Show(document, area);
}

void ShowPart(TForm2& document, const TRect& part)
{
    const TqzImageVcl& img = *document.qzImg;
    // The margin of 2 is added after zooming, so it is equally wide on screen at any zoom.
    document.View().Refresh({img.GetZoomX(part.left) - 2, img.GetZoomY(part.top) - 2,
                             img.GetZoomX(part.right) + 2, img.GetZoomY(part.bottom) + 2});
}
}
