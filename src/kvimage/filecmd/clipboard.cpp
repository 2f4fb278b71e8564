#include "ui/clipboard.h"
#include "docwindow/document_window.h"
#include "docwindow/tool.h"
#include "filecmd/add_layers.h"
#include "filecmd/documents.h"
#include "filecmd/flat_picture.h"
#include "formats/export_bitmaps.h"
#include "model/selection.h"
#include "platform/memory.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/tips.h"
#include "ui/message.h"

namespace kvimage
{
namespace
{
// ---- Copying

// These take the picture to be copied. False when there is none: the selection covers nothing, or a file
// brought a layer without pixels. May throw std::bad_alloc.
using TTake = bool (*)(TqzImageVcl& img, TBitmap& bmp);

bool Taken(bool done)
{
    RequireMemory(done);
    return true;
}

bool WholeLayer(TqzImageVcl& img, TBitmap& bmp)
{
    return Taken(OutLayerBitmap(img, img.CurrID, img.backColor, bmp)) && !bmp.Empty();
}

bool OfLayer(TqzImageVcl& img, TBitmap& bmp)
{
    const TSelRgn& sel = img.SelRgn;
    const TqzLayer& layer = img.CurrentLayer();
    if (!sel.nSeled)
        return WholeLayer(img, bmp);
    return !Intersection(SelectedBox(sel.nRgn).Moved(sel.Lx - layer.lx, sel.Ly - layer.ly), layer.Data.Box())
                .Empty() &&
           Taken(outLayerSelBitmap(img, img.CurrID, bmp));
}

bool Merged(TqzImageVcl& img, TBitmap& bmp)
{
    if (!img.SelRgn.nSeled)
        return Taken(img.OutBitmap(bmp, false));
    return !SelectedBox(MaskIn(img.SelRgn, CanvasFrame(img))).Empty() && Taken(outSelBitmap(img, bmp));
}

// Edit > Copy, Copy merged; Copy layer
template <TTake Take> bool Copy(TForm1& main)
try {
    TForm2* const document = CommandDocument(main);
    if (!document)
        return false;
    if (Take != Merged && document->qzImg->CurrentLayer().IsAdjustment()) {
        ShowError(&main, "当前图层是“调整图层”，不能复制。");
        return false;
    }
    const TBusyCursor busy;
    TqzImageVcl& img = *document->qzImg;
    TBitmap bmp, flat;
    if (!Take(img, bmp))
        return false;
    // On a clear ground the layers do not blend with the background colour, but in a flat picture they do.
    if (Take == Merged && img.BackType == 0)
        flat = OnBackground(img, img.SelRgn.nSeled);
    CopyBmpToClipboard1(std::move(bmp), img.backColor, std::move(flat));
    return true;
} catch (const std::bad_alloc&) {
    ShowError(&main, "内存不足");
    return false;
}

// Edit > Cut
void Cut(TForm1& main)
{
    if (IsMet(main, "selection") && Copy<OfLayer>(main))
        main.RunItem("D2");
}

// ---- Pasting

bool CanPaste(TForm1&)
{
    return ClipboardHasPicture() || ClipboardHasFiles();
}

bool PasteFiles(TForm1& main)
{
    bool added = false;
    main.WithEach(ClipboardFiles(), [&](const QString& path) {
        if (AddFileLayers(main, path, "粘贴文件"))
            added = true;
        else
            ShowError(&main, "粘贴文件 " + path + " 失败！");
    });
    if (added)
        main.SetToolCode(tcMove);
    return added;
}

// Places the layer in the middle of the selection, but inside the canvas if it fits.
void CentreOnSelection(const TqzImageVcl& img, TqzLayer& layer)
{
    const auto middle = [](int size, int canvas, int origin, int first, int last) {
        return std::max(0, std::min(origin + first + (last - first - size) / 2, canvas - size));
    };
    TPoint max, min;
    img.FindSelrgnMaxandMinPoint(max, min);
    layer.lx = middle(layer.Width(), img.PicWidth, img.SelRgn.Lx, min.x, max.x);
    layer.ly = middle(layer.Height(), img.PicHeight, img.SelRgn.Ly, min.y, max.y);
}

// Edit > Paste
void Paste(TForm1& main)
{
    TForm2* const document = CommandDocument(main);
    if (!document || PasteFiles(main))
        return;
    TqzImageVcl& img = *document->qzImg;
    const std::optional<TBitmap> picture = GetBmpFromClipboard1();
    if (!picture)
        return;
    if (!img.InsertLayer1(img.CurrID, *picture)) {
        ShowError(&main, "粘贴图片失败！");
        return;
    }
    if (img.SelRgn.nSeled) {
        CentreOnSelection(img, img.CurrentLayer());
        main.RunItem("N113");
    } else {
        CentreOnView(img, img.CurrentLayer());
    }
    LayersAdded(*document, img.CurrID, 1, "粘贴图片");
    ShowMoveToolTip(main, "粘贴过来的图片");
}

// Edit > Paste as new image
void PasteAsDocument(TForm1& main)
{
    const QStringList files = ClipboardFiles();
    main.OpenFiles(files);
    if (const auto picture = files.isEmpty() ? GetBmpFromClipboard1() : std::nullopt)
        qzLoadBitmap(main, *picture);
}

// Tool bar > Paste: from a file when the clipboard is empty, as a new image without a document.
void ToolButton10Click(TForm1& main)
{
    main.RunItem(!CanPaste(main) ? "F1" : main.ActiveDocument() ? "P2" : "N8");
}

const TNeeds needs{{"clipboard", CanPaste}};

const TCommands commands{
    {"T1Click", Cut},
    {"ToolButton8Click", Cut},
    {"C3Click", Copy<OfLayer>},
    {"ToolButton9Click", Copy<OfLayer>},
    {"N116Click", Copy<OfLayer>},
    {"N117Click", Copy<WholeLayer>},
    {"Y1Click", Copy<Merged>},
    {"P2Click", Paste},
    {"N118Click", Paste},
    {"N8Click", PasteAsDocument},
    {"N119Click", PasteAsDocument},
    {"ToolButton10Click", ToolButton10Click},
};
}
}
