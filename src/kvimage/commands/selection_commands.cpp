// The Select menu: make, drop, invert, bring back and clear the selection.

#include "commands/selection_commands.h"

#include "docwindow/document_window.h"
#include "model/selection.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/mask_thumbnail.h"
#include "ui/message.h"

namespace kvimage
{
TForm2* SelectedDocument(TForm1& main)
{
    TForm2* const document = CommandDocument(main);
    return document && document->qzImg->SelRgn.nSeled ? document : nullptr;
}

void ChangeSelection(TForm1& main, const QString& step, const std::function<bool(TqzImageVcl&)>& make,
                     const TCommandRun& run)
{
    bool selects = false;
    const bool made = RunCommand(main, {chSelection, run.Failure, run.Status}, [&](TForm2& document) {
        if (!step.isEmpty())
            document.AddSelRgnChangeHistory(step);
        const bool done = make(*document.qzImg);
        selects = document.qzImg->SelRgn.nSeled;
        return done;
    });
    if (!made || !selects)
        return;
    const TSelRgn& sel = main.ActiveDocument()->qzImg->SelRgn;
    if (!sel.nSeled)
        ShowMessage(&main, "没有选中任何像素。", QMessageBox::Warning);
    else if (!HasOutline(sel))
        ShowMessage(&main, "提示：任何像素都不大于50%选择，选区边将不可见（但此时选区是存在的）。",
                    QMessageBox::Warning);
}

bool IsRectangle(const TSelRgn& sel)
{
    const auto& p = sel.nRgnPts;
    return sel.nType == skPolygon && p.size() == 4 && p[1].y == p[0].y && p[2].x == p[1].x &&
           p[3].y == p[2].y && p[3].x == p[0].x;
}

void MakeRoundRect(TSelRgn& sel, TSize corners)
{
    if (IsRectangle(sel)) { // its corners lie around what is selected
        const TPoint a = sel.nRgnPts[0], b = sel.nRgnPts[2];
        sel.nRgnPts = {{std::min(a.x, b.x) + 1, std::min(a.y, b.y) + 1},
                       {std::max(a.x, b.x), std::max(a.y, b.y)}};
    }
    sel.nType = skRoundRect;
    sel.nX1 = corners.width;
    sel.nY1 = corners.height;
}

// Selects by a mask that has the size and the place of the current layer.
static bool SelectOnLayer(TqzImageVcl& img, TBitmap mask)
{
    const TRect frame = LayerFrame(img, img.CurrID);
    TSelRgn made = ShapeOf(img.SelRgn);
    made.nType = skMask;
    made.Lx = frame.left;
    made.Ly = frame.top;
    made.nRgn = std::move(mask);
    Replace(img.SelRgn, std::move(made));
    return img.SelRgn.nSeled = true;
}

// Where the plane is smaller than the layer, as on an adjustment layer, it counts as white. With an alpha
// plane, clear pixels count as black: nobody sees the colour under them.
static bool SelectLuminance(TqzImageVcl& img, const TBitmap& colors, const TBitmap& alpha = {})
{
    TBitmap grey = TBitmap::Raw(colors.Width(), colors.Height(), 8);
    for (int y = 0; y < colors.Height(); ++y) {
        std::transform(colors.Pixels(y), colors.Pixels(y) + colors.Width(), grey.Row(y), LumaOf);
        if (!alpha.Empty())
            std::transform(grey.Row(y), grey.Row(y) + grey.Width(), alpha.Row(y), grey.Row(y),
                           [](uint8_t luma, uint8_t visible) { return visible ? luma : uint8_t(0); });
    }
    const TRect frame = LayerFrame(img, img.CurrID);
    grey.SetSize(frame.Width(), frame.Height());
    return SelectOnLayer(img, std::move(grey));
}

// Select > Deselect: the mask stays, for Reselect.
static void N113Click(TForm1& main)
{
    ChangeSelection(main, "调整选区", [](TqzImageVcl& img) {
        img.SelRgn.nSeled = false;
        return true;
    });
}

// Select > Invert selection
static void N112Click(TForm1& main)
{
    ChangeSelection(main, "反选", [](TqzImageVcl& img) { return img.NotSelRgnBmp(img.CurrID); });
}

// Select > Select all
static void A3Click(TForm1& main)
{
    const TForm2* const document = CommandDocument(main); // an open outline hides the old selection
    const bool existed = document && document->qzImg->SelRgn.nSeled;
    ChangeSelection(main, existed ? "全选" : "", [](TqzImageVcl& img) { return img.SelAll(img.CurrID); });
}

// Select > Reselect
static void N337Click(TForm1& main)
{
    ChangeSelection(main, {}, [](TqzImageVcl& img) {
        img.SelRgn.nSeled = !img.SelRgn.nRgn.Empty();
        return true;
    });
}

// Select > All visible pixels
static void N199Click(TForm1& main)
{
    ChangeSelection(main, "选择可见像素", [](TqzImageVcl& img) { return img.SelAllShowPixel(img.CurrID); });
}

// Select > From the layer's luminance
static void N283Click(TForm1& main)
{
    ChangeSelection(main, "根据图层亮度创建选区", [](TqzImageVcl& img) {
        return SelectLuminance(img, img.CurrentLayer().Data, img.CurrentLayer().mark8);
    });
}

// Select > From the mask
static void N267Click(TForm1& main)
{
    const TForm2* const document = main.ActiveDocument();
    if (document && document->qzImg->CurrentLayer().UseMark)
        ChangeSelection(main, "根据蒙板创建选区",
                        [](TqzImageVcl& img) { return SelectLuminance(img, img.CurrentLayer().Mark); });
}

// Select > From the alpha channel
static void Alpha6Click(TForm1& main)
{
    ChangeSelection(main, "根据Alpha通道创建选区",
                    [](TqzImageVcl& img) { return SelectOnLayer(img, img.CurrentLayer().mark8); });
}

// Edit > Clear selected area: an outline in progress loses its last point; else the layer becomes transparent
// there, or its mask black while that is edited.
static void D2Click(TForm1& main)
{
    TForm2* const document = main.ActiveDocument();
    if (!document)
        return;
    if (document->Busy()) {
        document->FormKeyDown(Qt::Key_Delete, {});
        return;
    }
    TqzImageVcl& img = *document->qzImg;
    if (!img.SelRgn.nSeled)
        return;
    const int layer = img.CurrID;
    const bool mask = img.Layers[layer].UseMark && main.MaskThumbnail().isVisible();
    if (!mask && !CanSetLayerEff(main, layer))
        return;
    RunCommand(main, {.Status = "正在清除选定区域..."}, [&](TForm2&) {
        if (mask) {
            document->AddLayerMaskChangeHistory("删除蒙板选中区域", layer);
            return img.ClearSelrgnInMask(layer);
        }
        document->AddLayerChangeHistory("删除选中区域", layer, lpAlpha);
        return img.ClearSelectRgn(layer, main.ToolOptions().BackColor);
    });
}

// Context menu of an open outline > Finish the selection, the curve or the polygon
static void FinishOutline(TForm1& main)
{
    if (TForm2* document = main.ActiveDocument(); document && document->Busy())
        document->qzImgDblClick();
}

// Context menu of an open outline > Continue: the menu closes and the outline goes on.
static void ContinueOutline(TForm1&) {}

static const TCommands commands{
    {"N113Click", N113Click},
    {"N112Click", N112Click},
    {"A3Click", A3Click},
    {"N337Click", N337Click},
    {"N199Click", N199Click},
    {"N283Click", N283Click},
    {"N267Click", N267Click},
    {"Alpha6Click", Alpha6Click},
    {"D2Click", D2Click},
    {"N380Click", FinishOutline},
    {"N382Click", FinishOutline},
    {"N383Click", FinishOutline},
    {"ContinueOutline", ContinueOutline},
};
}
