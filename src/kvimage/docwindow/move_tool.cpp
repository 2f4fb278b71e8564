/*
 * Drags the selection, a group of layers or the layer of a text that is being edited. A press
 * notes the pointer and the places of what is to move; each movement works out the new place from
 * these and not from the previous step, so deviations do not add up. The undo step is recorded at
 * the first real movement, which means that a mere click leaves none. Finish ends a drag and may
 * be called again without effect.
 */
#include "docwindow/document_window.h"
#include "docwindow/rubber_band.h"
#include "docwindow/selecting.h"
#include "docwindow/transform.h"
#include "model/selection.h"
#include "platform/settings.h"
#include "shell/layers_palette.h"
#include "shell/main_window.h"
#include "shell/mask_thumbnail.h"
#include "ui/message.h"
#include "ui/picture_view.h"

#include <QScopedValueRollback>

namespace kvimage
{
namespace
{
bool IsSelected(const TSelRgn& sel, TPoint point)
{
    // The frame is tested before the row is read, as a point outside has no mask value. A pixel
    // counts as selected from half strength: 128 does, 127 does not.
    return sel.nSeled && MaskFrame(sel).Contains(point.x, point.y) &&
           sel.nRgn.Row(point.y - sel.Ly)[point.x - sel.Lx] >= 128;
}

// Whether the layer shows anything of itself at this point.
bool IsSeen(const TqzLayer& layer, TPoint point)
{
    const int x = point.x - layer.lx, y = point.y - layer.ly;
    // Only pure black in an active mask hides the point; a dark grey still lets something through.
    // Outside the mask's box nothing is hidden.
    const bool masked =
        layer.UseMark && layer.Mark.Box().Contains(x, y) && layer.Mark.Pixel(x, y) == PixelOf(clBlack);
    // The box is tested before the row is read. Any opacity other than zero is enough, so a faint
    // pixel can be picked too.
    return layer.nShow && !layer.IsAdjustment() && layer.mark8.Box().Contains(x, y) &&
           layer.mark8.Row(y)[x] != 0 && !masked;
}

// The topmost layer that is seen at this point, or else the background. The current layer stays when that is
// hidden.
int LayerAt(const TqzImageVcl& img, TPoint point)
{
    for (int i = img.LayerCount - 1; i > 0; --i)
        if (IsSeen(img.Layers[i], point))
            return i;
    return img.Layers[0].nShow ? 0 : img.CurrID;
}

void SelectLayer(TForm2& document, int layer)
{
    if (layer == document.qzImg->CurrID)
        return;
    document.qzImg->CurrID = layer;
    document.Main.LayersPalette().SelectLayer(layer);
    document.Main.updateLayerInfo(layer);
    document.Main.MaskThumbnail().ShowFor(nullptr); // the tools paint on the layer again
}

// This also shows the message, so it is asked once for each press and not at each movement.
bool IsLocked(TForm2& document)
{
    if (document.qzImg->CurrentLayer().nState != 1)
        return false;
    ShowMessage(
        &document,
        "图层位置已经被锁定，无法被移动。\r\n\r\n如果您要移动图层，可以使用菜单命令：“图层”——“锁定图层位置”"
        "解除位置锁定。",
        QMessageBox::Warning);
    return true;
}

// Drags the selection when the press is inside it, else the layers that move together.
class TMoveTool : public TTool
{
public:
    void Press(TForm2& document, const TToolEvent& event) override
    {
        const TqzImageVcl& img = *document.qzImg;
        press = RealPoint(document, event);
        // When AndSelPoint returns true the press is used up and no drag begins.
        if (event.Shift & Qt::ControlModifier && AndSelPoint(document, press))
            return;
        moved = outlines = false;
        most = Setting("Application", "MaxMoveAreaValue", 1000000);
        selection = IsSelected(img.SelRgn, press);
        start = {img.SelRgn.Lx, img.SelRgn.Ly};
        // TakeLayers is not called for a press inside the selection, so there the current layer
        // does not change and its lock does not matter. Otherwise it replaces `start` with the
        // place of the layer.
        dn = selection || TakeLayers(document, event);
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        document.View().viewport()->setCursor(Qt::SizeAllCursor);
        const TPoint point = RealPoint(document, event);
        // Nothing happens until the pointer leaves the pressed pixel. After that, the same pixel
        // must be accepted again, or the object could not be dragged back to where it was.
        if (!dn || (!moved && point == press))
            return;
        if (!moved && document.Main.ToolCode() != tcTransform)
            document.clearmvsh(); // the handles of a selection would stay behind
        // With the object at 10, the press at 100 and the pointer at 130, the new place is 40.
        const TPoint place{start.x + point.x - press.x, start.y + point.y - press.y};
        if (selection)
            MoveSelection(document, place, event.Shift);
        else
            MoveLayers(document, place, event.Shift);
        // Set last, because MoveSelection and MoveLayers take an unset flag as the first step,
        // where they record the undo step.
        moved = true;
    }

    void Release(TForm2& document, const TToolEvent&) override
    {
        if (!dn)
            return;
        Finish(document);
        if (document.ToolCode() == tcTransform)
            document.ReSetLayerSizeV();
    }

    bool Busy() const override { return dn; }
    void Finish(TForm2& document) override
    {
        // The flag is cleared first, so a second call does nothing. Layers are reported once for
        // the whole drag, and not at all after a click or when the selection was moved.
        if (std::exchange(dn, false) && moved && !selection)
            document.LayersMoved(Layers());
    }

    void Paint(TForm2& document, QPainter& painter) override
    {
        if (!dn || !outlines)
            return;
        const TqzImageVcl& img = *document.qzImg;
        UseInvertingPen(painter);
        painter.setPen(QPen(Qt::white, 2));
        for (const auto& [layer, from] : layers) {
            const TRect box = LayerFrame(img, layer);
            painter.drawRect(InView(img, {box.left, box.top}, {box.right, box.bottom}));
        }
    }

private:
    struct TMoved
    {
        int layer;
        TPoint from;
    };

    bool TakeLayers(TForm2& document, const TToolEvent& event)
    {
        const TqzImageVcl& img = *document.qzImg;
        // The layer is chosen before the lock is checked and the list is made, since both depend
        // on the current layer.
        if (event.Options.AutoSelectLayer || event.Shift & Qt::ControlModifier)
            SelectLayer(document, LayerAt(img, press));
        if (IsLocked(document))
            return false;
        const TqzLayer& current = img.CurrentLayer();
        start = {current.lx, current.ly};
        layers.clear();
        for (const int layer : document.GetLayerIDS())
            layers.push_back({layer, {img.Layers[layer].lx, img.Layers[layer].ly}});
        // An adjustment layer cannot be dragged by itself, though it may be in the list and then
        // moves along with another current layer.
        return !current.IsAdjustment();
    }

    void MoveSelection(TForm2& document, TPoint place, Qt::KeyboardModifiers shift)
    {
        if (!moved)
            document.AddSelrgnMoveHistory("移动选区");
        document.ApplyCKLineSel(place.x, place.y, shift);
        TqzImageVcl& img = *document.qzImg;
        img.SelRgn.Lx = place.x;
        img.SelRgn.Ly = place.y;
        // The view without the outline is kept from the first step on and made again only when the
        // view has scrolled or changed its size. The other steps copy it back and draw the outline
        // on it, which avoids composing the layers each time.
        if (!moved || ground.origin != img.View.origin || !ground.bitmap.SameSize(img.View.bitmap)) {
            // Hides the selection just for this refresh. The flag is restored at the end of the
            // block, also after an exception, and therefore before ReDrawSelRgn below.
            const QScopedValueRollback hidden(img.SelRgn.nSeled, false);
            document.View().Refresh();
            ground = img.View;
        }
        img.View.bitmap = ground.bitmap;
        img.ReDrawSelRgn();
    }

    void MoveLayers(TForm2& document, TPoint place, Qt::KeyboardModifiers shift)
    {
        TqzImageVcl& img = *document.qzImg;
        if (!moved)
            Record(document);
        document.ApplyCKLineLayer(place.x, place.y, shift);
        // All layers get the same shift, so their distances stay. If the current one goes from 10
        // to 40, another that began at 200 comes to 230.
        for (const auto& [layer, from] : layers) { // also locked ones: they follow the current layer
            img.SetLayerLeft(layer, from.x + place.x - start.x, false);
            img.SetLayerTop(layer, from.y + place.y - start.y, false);
        }
        const TRect seen = img.GetRefRect();
        // With the default limit of 1000000, a visible area of 1200 by 1000 pixels is too large:
        // Paint then draws only frames at the new places. This is decided at each step, so it can
        // change during a drag. The product is taken in 64 bits against overflow.
        outlines = int64_t(seen.Width()) * seen.Height() > most;
        if (!outlines)
            document.RefreshVisible();
    }

    void Record(TForm2& document) const
    {
        // Called before the layers are moved, so that the undo step can hold their old places.
        if (layers.size() == 1)
            document.AddLayerMoveHistory("移动图层", layers[0].layer, false);
        else
            document.AddLayerGroupMoveHistory("移动图层", Layers());
    }

    std::vector<int> Layers() const
    {
        std::vector<int> indexes;
        for (const TMoved& one : layers)
            indexes.push_back(one.layer);
        return indexes;
    }

    bool dn = false, moved = false;
    bool selection = false; // the selection moves, not the layers
    int most = 0;           // the largest visible area that is composed at each step, in pixels
    bool outlines = false;  // too much is visible to be composed at each step
    TPoint press, start;    // picture coordinates; `start` is where the moved object was
    std::vector<TMoved> layers;
    TView ground; // the view without the outline of the selection
};

const TToolRow move{{tcMove, tcTransform}, [] { return std::make_unique<TMoveTool>(); }};

// Drags a text while its dialog is open, without an undo step or snapping.
class TTextMover : public TTool
{
public:
    void Press(TForm2& document, const TToolEvent& event) override
    {
        const TqzLayer& layer = document.qzImg->CurrentLayer();
        press = RealPoint(document, event);
        start = {layer.lx, layer.ly};
        // A locked layer shows its message here, and the movements that follow change nothing but
        // the cursor.
        dn = !IsLocked(document);
    }

    void Move(TForm2& document, const TToolEvent& event) override
    {
        document.View().viewport()->setCursor(Qt::SizeAllCursor);
        if (!dn)
            return;
        const TPoint point = RealPoint(document, event);
        // The place is counted from the start of the drag, as in the tool above. The option
        // MoveLinked is read at each step and passed on to MoveLayer.
        document.qzImg->MoveLayer(document.qzImg->CurrID, start.x + point.x - press.x,
                                  start.y + point.y - press.y, event.Options.MoveLinked);
        document.RefreshVisible();
    }

    void Release(TForm2& document, const TToolEvent&) override { Finish(document); }
    void Finish(TForm2& document) override
    {
        // The visible part is refreshed at each step and everything once at the end. Clearing the
        // flag here keeps a further call from doing that again.
        if (std::exchange(dn, false))
            document.RefreshAll();
    }
    bool Busy() const override { return dn; }

private:
    bool dn = false;
    TPoint press, start; // picture coordinates
};

const TToolRow textmover{tcTextMover, [] { return std::make_unique<TTextMover>(); }};
}
}
