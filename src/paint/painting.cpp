/*
 * Carries a painting step from the tool to the document. PaintLayer is the frame for it: it
 * records the step, gives the drawing function either the mask or the colours with their alpha,
 * and then refreshes what shows them. Record and ShowPainted ask PaintsOnMask for themselves, so
 * its answer must stay the same from the record to the refresh. Areas to record are in points of
 * the layer.
 */
#include "paint/painting.h"

#include "docwindow/document_window.h"
#include "docwindow/selecting.h"
#include "model/selection.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/mask_thumbnail.h"
#include "ui/picture_view.h"

namespace kvimage
{
// Having a mask is not enough: its thumbnail must be visible as well, else the strokes go to the
// colours.
bool PaintsOnMask(const TForm2& document)
{
    return document.qzImg->Layers[document.qzImg->CurrID].UseMark &&
           document.Main.MaskThumbnail().isVisible();
}

TPoint LayerPlace(const TForm2& document)
{
    const TRect frame = LayerFrame(*document.qzImg, document.qzImg->CurrID);
    return {frame.left, frame.top};
}

TPoint LayerPoint(const TForm2& document, const TToolEvent& event)
{
    const TPoint point = RealPoint(document, event), place = LayerPlace(document);
    return {point.x - place.x, point.y - place.y};
}

void Record(TForm2& document, const QString& name, const TRect& area)
{
    const int layer = document.qzImg->CurrID;
    const TRect frame = LayerFrame(*document.qzImg, layer);
    if (PaintsOnMask(document)) { // a smaller one reads as white beyond its edge
        TBitmap& mask = document.qzImg->Layers[layer].Mark;
        // It only grows, and before PaintLayer hands it out, so that drawing finds a mask at least
        // as large as the layer.
        mask.SetSize(std::max(mask.Width(), frame.Width()), std::max(mask.Height(), frame.Height()));
    }
    // Right and bottom are exclusive here. An area from 10 to 30 on a layer 20 wide gives 10 to
    // 20, and 10 to 19 is recorded.
    const TRect part = Intersection(area, {0, 0, frame.Width(), frame.Height()});
    // The last pixel belongs to it; what misses the layer leaves a step of one pixel.
    const TRect last = part.Empty() ? TRect{} : TRect{part.left, part.top, part.right - 1, part.bottom - 1};
    if (PaintsOnMask(document))
        document.AddLayerMaskChangeHistory(name, layer, last, !area.Empty());
    else
        document.AddLayerChangeHistory(name, layer, last, !area.Empty(), true, true, false);
}

void ShowPainted(TForm2& document)
{
    const int layer = document.qzImg->CurrID;
    document.docchanged = true;
    if (!PaintsOnMask(document)) {
        document.UpdateLayerChange(layer);
        return;
    }
    document.RefreshAll();
    document.Main.updateLayerZoom(layer);
    document.Main.updateLayerMarkZoom(layer);
    document.Main.updateLayerInfo(layer);
    document.Main.MaskThumbnail().FormShow();
}

void PaintLayer(TForm2& document, const QString& name, const TRect& area,
                const std::function<void(const TPaintPlanes& planes)>& draw)
{
    const TWorking working(document.Main, "正在处理图像...");
    TqzImageVcl& img = *document.qzImg;
    TqzLayer& layer = img.Layers[img.CurrID];
    // Null when nothing is selected, so drawing functions can tell that from a selection.
    const TSelRgn* const sel = img.SelRgn.nSeled ? &img.SelRgn : nullptr;
    Record(document, name, area);
    if (PaintsOnMask(document))
        draw({layer.Mark, nullptr, sel, LayerPlace(document)});
    else
        draw({layer.Data, &layer.mark8, sel, LayerPlace(document)});
    ShowPainted(document);
}

void ShowPart(TForm2& document, const TRect& part)
{
    const TqzImageVcl& img = *document.qzImg;
    // Two pixels of the view are added on each side, after the zoom.
    document.View().Refresh({img.GetZoomX(part.left) - 2, img.GetZoomY(part.top) - 2,
                             img.GetZoomX(part.right) + 2, img.GetZoomY(part.bottom) + 2});
}
}
