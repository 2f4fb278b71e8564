/*
 * Joins new shapes to the picture's selection and shows or hides the old one during a drag. A drag
 * runs from Begin through Follow to Join, JoinMask or Deselect, or is dropped by Finish, with dn
 * and existed carrying its state. Record has to come before the selection changes, since undo
 * returns to what it finds. Among the modes, Alt outranks the subtract option, which in
 * ModeByOption outranks Ctrl.
 */
#include "docwindow/selecting.h"

#include "docwindow/document_window.h"
#include "model/selection.h"
#include "platform/memory.h"
#include "ui/cursors.h"
#include "ui/picture_view.h"

namespace kvimage
{
TPoint RealPoint(const TForm2& document, const TToolEvent& event)
{
    return {document.qzImg->GetRealX(event.X), document.qzImg->GetRealY(event.Y)};
}

TSelMode ModeByCtrl(const TToolEvent& event)
{
    return event.Shift & Qt::ControlModifier ? smAdd : event.Options.SelMode;
}

TSelMode ModeByOption(const TToolEvent& event)
{
    return event.Options.SelMode == smSubtract ? smSubtract : ModeByCtrl(event);
}

TSelMode ModeByAltCtrl(const TToolEvent& event)
{
    return event.Shift & Qt::AltModifier ? smSubtract : ModeByOption(event);
}

// Replaces the outline only. The mask and nSeled stay, because the operation that follows may
// combine the shape with them.
static void SetShape(TSelRgn& sel, TSelRgn shape)
{
    sel.nType = shape.nType;
    sel.nRgnPts = std::move(shape.nRgnPts);
    sel.nX1 = shape.nX1;
    sel.nY1 = shape.nY1;
}

void Select(TForm2& document, TSelMode mode, TSelRgn shape, bool smooth, int tolerance)
{
    // The mode is the index, so the order must match TSelMode.
    constexpr bool (TqzImageVcl::*Operations[])(int, int, int, uint8_t, bool) = {
        &TqzImageVcl::CreateRgnBmp, &TqzImageVcl::AddRgnBmp, &TqzImageVcl::DelRgnBmp,
        &TqzImageVcl::OverLopRgnBmp, &TqzImageVcl::DelOverLopRgnBmp};
    TqzImageVcl& img = *document.qzImg;
    const TRect layer = LayerFrame(img, img.CurrID);
    // The operations work in the layer's coordinates: with its left edge at 20, picture column 50
    // becomes 30.
    MovePoints(shape, -layer.left, -layer.top);
    const TPoint seed = shape.nType == skMask ? shape.nRgnPts[0] : TPoint{};
    const TSelRgn before = ShapeOf(img.SelRgn);
    SetShape(img.SelRgn, std::move(shape));
    if (!(img.*Operations[mode])(img.CurrID, seed.x, seed.y, uint8_t(tolerance), smooth)) {
        // The outline was already replaced, so the old one goes back before the exception leaves.
        SetShape(img.SelRgn, before);
        throw std::bad_alloc();
    }
    img.SelRgn.nSeled = true;
    document.SelectionChanged();
}

void TSelectTool::ShowOld(TForm2& document, bool on)
{
    if (std::exchange(document.qzImg->SelRgn.nSeled, on) != on)
        document.View().Refresh();
}

void TSelectTool::Begin(TForm2& document, const TToolEvent& press, const QString& name, TSelMode mode)
{
    step = name;
    ctrl = press.Shift & Qt::ControlModifier;
    // This must be read before ShowOld, which may clear nSeled to hide the old selection.
    existed = document.qzImg->SelRgn.nSeled;
    dn = true;
    ShowOld(document, existed && mode != smNew);
}

void TSelectTool::Follow(TForm2& document, TSelMode mode)
{
    document.View().viewport()->setCursor(mode == smSubtract ? NamedCursor(crSelDel)
                                          : mode == smAdd    ? NamedCursor(crSelAnd)
                                                             : QCursor(Qt::CrossCursor));
    if (dn)
        ShowOld(document, existed && mode != smNew);
}

void TSelectTool::Join(TForm2& document, TSelMode mode, TSelRgn shape, bool smooth)
{
    Record(document);
    Select(document, mode, std::move(shape), smooth);
}

void TSelectTool::JoinMask(TForm2& document, TSelMode mode, TSelRgn made)
{
    // The empty first entry is not reached, since combines is false for smNew.
    constexpr bool (TqzImageVcl::*Operations[])(const TBitmap&) = {
        nullptr, &TqzImageVcl::AddBitmapToSel, &TqzImageVcl::DelBitmapToSel, &TqzImageVcl::OverLopToSel,
        &TqzImageVcl::DelOldBitmapToSel};
    TqzImageVcl& img = *document.qzImg;
    const bool combines = existed && mode != smNew;
    // The copy is taken before Replace overwrites the selection, and only if it will be needed.
    const TSelRgn before = combines ? img.SelRgn : TSelRgn();
    Record(document);
    Replace(img.SelRgn, std::move(made));
    img.SelRgn.nSeled = true;
    if (combines)
        RequireMemory((img.*Operations[mode])(MaskIn(before, MaskFrame(img.SelRgn))));
    if (combines && (mode == smAdd || mode == smSubtract))
        RequireMemory(KeepBeside(img, before));
    document.SelectionChanged();
}

void TSelectTool::Deselect(TForm2& document)
{
    // A click with Ctrl held at the press was meant to add, so the old selection stays and no step
    // is made.
    if (ctrl) {
        TSelectTool::Finish(document);
        return;
    }
    Record(document);
    ShowOld(document, false);
}

// Called at the release: a drag on a large picture begins at once, and a dropped outline leaves no step.
void TSelectTool::Record(TForm2& document)
{
    dn = false;
    // The drag may have hidden the old selection; its true state returns first, so that the step
    // keeps that one.
    document.qzImg->SelRgn.nSeled = existed;
    document.AddSelRgnChangeHistory(step);
}

void TSelectTool::Finish(TForm2& document)
{
    // Clearing dn here makes a second call harmless.
    if (std::exchange(dn, false))
        ShowOld(document, existed);
}
}
