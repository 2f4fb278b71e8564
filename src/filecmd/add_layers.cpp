/*
 * Puts new layers into the open document, from a file or from a bitmap. AddFileLayers sends kvl
 * and qzl files to AddLayered and other files to AddPicture, while InsertLayerFromBitmap takes
 * pictures that are already in memory. The adding steps leave the new layer, or the last of
 * several, in CurrID, and the code after them finds it there. Successful additions end in
 * LayersAdded, which refreshes the window and writes the history, so layers must have their final
 * content before it runs.
 */
#include "filecmd/add_layers.h"

#include "docwindow/document_window.h"
#include "filecmd/choices.h"
#include "filecmd/documents.h"
#include "filecmd/file_dialog.h"
#include "filecmd/preview.h"
#include "formats/layered_files.h"
#include "platform/bmp.h"
#include "shell/commands.h"
#include "shell/main_window.h"

#include <QFileInfo>

namespace kvimage
{
constexpr int MoveTool = 4;
static const QString AddStep = "添加图层";

void LayersAdded(TForm2& document, int first, int count, const QString& step)
{
    // History gets one entry per layer: first 3 and count 2 record the layers 3 and 4. An empty
    // step skips the history, yet the document still counts as changed and is redrawn.
    document.docchanged = true;
    document.RefreshAll();
    document.Main.UpdateLayerList();
    for (int i = first; i < first + count && !step.isEmpty(); ++i)
        document.AddLayerAddHistory(step, i);
}

bool TForm1::InsertLayerFromBitmap(int index, const TBitmap& Srcbmp, const QString& nLayerName,
                                   bool nAddHistory)
{
    TForm2* const document = ActiveDocument();
    if (!document || !document->qzImg->InsertLayer1(index, Srcbmp))
        return false;
    // The insertion makes the new layer current, so its index is read from CurrID and not taken
    // from the parameter.
    const int layer = document->qzImg->CurrID;
    if (!nLayerName.isEmpty())
        document->qzImg->Layers[layer].nName = nLayerName;
    LayersAdded(*document, layer, 1, nAddHistory ? AddStep : QString());
    return true;
}

// Layers from another document keep what they show, not how they were hidden, locked or grouped there.
static void TakeLayers(TqzImageVcl& img, TqzImageVcl& source)
{
    // Layers are moved, not copied, so the source is of no further use afterwards. No limit is
    // checked here: the caller must make sure that both counts together stay within MaxLayers.
    for (int i = 0; i < source.LayerCount; ++i) {
        TqzLayer& layer = img.Layers[img.LayerCount];
        layer = std::move(source.Layers[i]);
        layer.nShow = true;
        layer.nState = 0;
        layer.nLayerGroup = 0;
        // The old count is the index of the new layer: with 3 layers CurrID becomes 3 and
        // LayerCount 4. This precedes ZoomLayer, which is given CurrID.
        img.CurrID = img.LayerCount++;
        if (layer.IsAdjustment()) {
            img.ZoomLayer(img.CurrID, img.PicWidth, img.PicHeight, 1); // its mask covers the canvas
        } else if (layer.nType != lkText) {
            // Text keeps its type and stays text; what is neither text nor adjustment goes on as a
            // plain raster layer.
            layer.nType = lkRaster;
            layer.nRiLiInfo = {};
        }
    }
}

// A qzl file goes straight into the image. A kvl file is read into an image of its own first, so a
// failed reading or too many layers adds nothing to the open one. Exactly MaxLayers in total is
// still accepted.
static bool AddLayered(TqzImageVcl& img, const QString& path)
{
    if (ExtensionOf(path) == "qzl") {
        const bool added = AddLayerFromqzlFile(img, path);
        img.CurrID = added ? img.LayerCount - 1 : img.CurrID;
        return added;
    }
    const auto source = std::make_unique<TqzImageVcl>();
    // Whatever the loading has to ask or report goes through the same handler as for the open
    // document.
    source->OnCallMessageBox = img.OnCallMessageBox;
    if (!LoadkvlFile(*source, path) || img.LayerCount + source->LayerCount > MaxLayers)
        return false;
    TakeLayers(img, *source);
    return true;
}

// In the middle of the canvas, or of its visible part. A layer that fills the canvas stays at its edge.
static int Middle(int size, int canvas, int from, int to, double zoom)
{
    if (size >= canvas)
        return 0;
    // Up to 10 zoomed pixels may be hidden at the far end and the canvas still counts as wholly
    // visible: canvas 1000, to 996 and zoom 2 give 8.
    const bool whole = from <= 0 && (canvas - to) * zoom <= 10;
    // A layer of 100 on a canvas of 400 lands at 150 when all is visible, and at 250 when only 200
    // to 400 is. An empty visible range falls back to the middle of the canvas.
    return whole || from >= to ? (canvas - size) / 2 : std::max(0, (from + to) / 2 - size / 2);
}

// A picture that is too large may be shrunk first.
static void PlacePicture(TForm2& document, int index)
{
    constexpr uint8_t HighQuality = 2;
    TqzImageVcl& img = *document.qzImg;
    TqzLayer& layer = img.Layers[index];
    const TSize size{layer.Width(), layer.Height()}, canvas{img.PicWidth, img.PicHeight};
    if (size.width > canvas.width || size.height > canvas.height) {
        TFormZoomToDocWH question(&document.Main, size, canvas);
        // A picture of 4000 by 1000 on a canvas of 800 by 600 would become 800 by 200. If the user
        // declines, the layer keeps its size and starts at 0 on each axis where it is too large.
        const TSize fitted = Fitted(size, canvas);
        if (ShowDialog(question) == QDialog::Accepted)
            img.ZoomLayer(index, fitted.width, fitted.height, HighQuality);
    }
    const TRect seen = img.GetRefRect();
    // Width and height are asked again, because ZoomLayer may have changed them since size was
    // taken.
    layer.lx = Middle(layer.Width(), canvas.width, seen.left, seen.right, img.ZoomValue);
    layer.ly = Middle(layer.Height(), canvas.height, seen.top, seen.bottom, img.ZoomValue);
}

static bool AddPicture(TForm2& document, const QString& path)
{
    TqzImageVcl& img = *document.qzImg;
    const QString kind = ExtensionOf(path);
    if (QStringList{"jpg", "jpeg", "tif", "tiff", "png", "gif", "bmp"}.contains(kind)) {
        auto chosen = ReadChosenPicture(&document.Main, path);
        if (!chosen)
            return false;
        TBitmap& bitmap = chosen->File.Bitmap;
        // Indexed pictures become 32 bits deep and others 24; a bitmap that has 32 bits already is
        // left as it is.
        if (bitmap.Bits() != 32)
            bitmap.SetBits(chosen->File.Indexed ? 32 : 24);
        OpaqueIfUnused(bitmap);
        // The picture is turned before it becomes a layer, so PlacePicture compares the upright
        // width and height with the canvas.
        if (!img.InsertLayer1(img.CurrID, Upright(std::move(bitmap), chosen->File.Orientation)))
            return false;
        PlacePicture(document, img.CurrID);
    } else if (!img.AddLayerFromFile(path)) {
        return false;
    }
    // Only the last extension goes: "a.b.png" names the layer "a.b".
    img.Layers[img.CurrID].nName = QFileInfo(path).completeBaseName();
    return true;
}

bool AddFileLayers(TForm1& main, const QString& path, const QString& step)
{
    TForm2* const document = main.ActiveDocument();
    if (!document)
        return false;
    const TWorking working(main, "正在粘贴...");
    TqzImageVcl& img = *document->qzImg;
    const int before = img.LayerCount;
    const bool layered = QStringList{"kvl", "qzl"}.contains(ExtensionOf(path));
    const bool added = Attempt([&] { return layered ? AddLayered(img, path) : AddPicture(*document, path); });
    // Layered files are appended, so their layers begin at the old count; a single picture may
    // land in the middle of the list and is found through CurrID.
    if (added)
        LayersAdded(*document, layered ? before : img.CurrID, img.LayerCount - before, step);
    return added;
}

bool TForm1::AddFileLayer(const QString& path)
{
    return AddFileLayers(*this, path, AddStep);
}

bool qzaddimagefromfile(TForm1& main, const QString& path)
{
    // AddFileLayer reports a failure only by its result; this one also tells the user.
    const bool added = AddFileLayers(main, path, "粘贴文件");
    if (!added)
        ShowMessage(&main, "粘贴文件失败！", QMessageBox::Critical);
    main.SetToolCode(MoveTool);
    return added;
}

// Asks nothing and shows no message: the file goes in at the current layer, and the caller learns
// of a failure from the result.
bool qzInsertLayerFromFile(TForm1& main, const QString& path)
{
    TForm2* const document = main.ActiveDocument();
    if (!document || !document->qzImg->InsertLayerFromfile(document->qzImg->CurrID, path))
        return false;
    LayersAdded(*document, document->qzImg->CurrID, 1, AddStep);
    return true;
}

bool AddBitmapToLayer(TForm1& main, const TBitmap& bmp, const QString& name)
{
    TForm2* const document = main.ActiveDocument();
    // Goes by the last layer, not the current one, and passes false for the history, so a caller
    // that wants an undo step has to record it.
    return document && main.InsertLayerFromBitmap(document->qzImg->LayerCount - 1, bmp, name, false);
}

bool AddAlphaLayer(TForm1& main)
{
    TForm2* const document = main.ActiveDocument();
    if (!document)
        return false;
    const TqzImageVcl& img = *document->qzImg;
    return main.InsertLayerFromBitmap(img.CurrID, TBitmap(img.PicWidth, img.PicHeight, 32), "描边层", true);
}

static void F1Click(TForm1& main)
{
    // Checked before the dialog opens, so that nobody chooses a file which no document could take.
    if (!main.ActiveDocument())
        return;
    const QString path = ChooseFile(&main, "粘贴自文件", OpenTypes());
    if (!path.isEmpty())
        qzaddimagefromfile(main, path);
}

static const TCommands commands{{"F1Click", F1Click}};
}
