/*
 * Turns files and bitmaps into layers of a document. AddFileLayers sends layered documents to
 * AddLayered, which puts all their layers on top, and other files to AddPicture, which adds one
 * layer. The menu command and qzaddimagefromfile go through it and then select the move tool. The
 * entries for bitmaps and single pictures insert directly, but they too finish in LayersAdded,
 * which marks the document as changed and refreshes it.
 */
#include "filecmd/add_layers.h"

#include "docwindow/document_window.h"
#include "docwindow/tool.h"
#include "docwindow/transaction.h"
#include "filecmd/choices.h"
#include "filecmd/documents.h"
#include "formats/layered_files.h"
#include "model/places.h"
#include "platform/bitmap_handle.h"
#include "raster/fitted.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/file_dialog.h"
#include "ui/load_source.h"

#include <QFileInfo>

#include <numeric>

namespace kvimage
{
constexpr uint8_t Fast = 1, HighQuality = 2; // ways to resample
static const QString AddStep = "添加图层";

void LayersAdded(TForm2& document, int first, int count, const QString& step)
{
    document.docchanged = true;
    // The history wants each index: first 3 and count 2 give 3 and 4. The new layers must
    // therefore lie next to each other.
    std::vector<int> layers(count);
    std::iota(layers.begin(), layers.end(), first);
    if (!step.isEmpty())
        document.AddLayerAddMulHistory(step, layers);
    ShowChanges(document, chStack);
}

bool TForm1::InsertLayerFromBitmap(int index, const TBitmap& Srcbmp, const QString& nLayerName,
                                   bool nAddHistory)
{
    TForm2* const document = CommandDocument(*this);
    if (!document || !document->qzImg->InsertLayer1(index, Srcbmp))
        return false;
    // InsertLayer1 leaves the new layer as the current one; its index is read from there, not
    // derived from `index`.
    const int layer = document->qzImg->CurrID;
    if (!nLayerName.isEmpty())
        document->qzImg->Layers[layer].nName = nLayerName;
    LayersAdded(*document, layer, 1, nAddHistory ? AddStep : QString());
    return true;
}

// Layers from another document keep what they show, not how they were hidden, locked or grouped there.
static TqzLayer Taken(TqzLayer layer)
{
    layer.nShow = true;
    layer.nState = 0;
    layer.nLayerGroup = 0;
    if (layer.nType != lkText && !layer.IsAdjustment()) { // shapes and calendars become plain pixels
        layer.nType = lkRaster;
        layer.nGraphic = {};
        layer.nRiLiInfo = {};
    }
    return layer;
}

static bool AddKvl(TqzImageVcl& img, const QString& path)
{
    // The file is loaded into a picture of its own, so a failed load or too many layers leaves
    // `img` untouched. The layer limit is tested for the sum before the first layer is moved.
    const auto source = std::make_unique<TqzImageVcl>();
    source->OnCallMessageBox = img.OnCallMessageBox;
    if (!LoadkvlFile(*source, path) || img.LayerCount + source->LayerCount > MaxLayers)
        return false;
    // Keeps the order of the layers; the first of the file comes directly above the old top layer.
    for (int i = 0; i < source->LayerCount; ++i)
        img.Layers[img.LayerCount++] = Taken(std::move(source->Layers[i]));
    return true;
}

static bool AddLayered(TqzImageVcl& img, const QString& path)
{
    const int first = img.LayerCount;
    if (!(ExtensionOf(path) == "qzl" ? AddLayerFromqzlFile(img, path) : AddKvl(img, path)))
        return false;
    // Only the new layers, from the old count on. Their masks may come from a canvas of another
    // size.
    for (int i = first; i < img.LayerCount; ++i)
        if (img.Layers[i].IsAdjustment())
            img.ZoomLayer(i, img.PicWidth, img.PicHeight, Fast); // its mask covers the canvas
    img.CurrID = img.LayerCount - 1;
    return true;
}

// The place of a layer in the middle of the canvas, or of its visible part. A layer that fills the canvas
// starts at its edge.
static int Middle(int size, int canvas, int from, int to, double zoom)
{
    if (size >= canvas)
        return 0;
    // The canvas counts as wholly seen if at most 10 view pixels are hidden at its far edge: at
    // zoom 0.5, 15 hidden picture pixels are only 7.5. A layer of 200 on a canvas of 1000 then
    // starts at 400. With just 600 to 900 in sight it starts at 750 - 100 = 650. An empty range
    // falls back to the middle of the canvas, and the start never becomes negative.
    const bool whole = from <= 0 && (canvas - to) * zoom <= 10;
    return whole || from >= to ? (canvas - size) / 2 : std::max(0, (from + to) / 2 - size / 2);
}

void CentreOnView(const TqzImageVcl& img, TqzLayer& layer)
{
    const TRect seen = img.GetRefRect();
    // Each direction is decided alone, so a wide, low layer may start at the left edge and still
    // be centred vertically.
    layer.lx = Middle(layer.Width(), img.PicWidth, seen.left, seen.right, img.ZoomValue);
    layer.ly = Middle(layer.Height(), img.PicHeight, seen.top, seen.bottom, img.ZoomValue);
}

// A picture that is too large may be shrunk first.
static void PlacePicture(TForm2& document, int index)
{
    TqzImageVcl& img = *document.qzImg;
    TqzLayer& layer = img.Layers[index];
    const TSize size{layer.Width(), layer.Height()}, canvas{img.PicWidth, img.PicHeight};
    // One side that is too long is enough to ask. If the user declines, the layer keeps its size
    // and reaches over the canvas.
    if (size.width > canvas.width || size.height > canvas.height) {
        TFormZoomToDocWH question(&document.Main, size, canvas);
        const TSize fitted = Fitted(size, canvas);
        if (ShowDialog(question) == QDialog::Accepted)
            img.ZoomLayer(index, fitted.width, fitted.height, HighQuality);
    }
    // Must follow the shrinking, since the place depends on the final size.
    CentreOnView(img, layer);
}

// Pictures of the usual kinds may ask questions and lie above the current layer, all others on top.
static bool AddPicture(TForm2& document, const QString& path)
{
    TqzImageVcl& img = *document.qzImg;
    const QString kind = ExtensionOf(path);
    if (QStringList{"wmf", "emf", "ico", "rex"}.contains(kind)) {
        if (!img.AddLayerFromFile(path))
            return false;
    } else if (QStringList{"jpg", "jpeg", "tif", "tiff", "png", "gif", "bmp"}.contains(kind)) {
        // Nothing is added if no picture comes back from the reader, and that counts as a failure
        // like any other.
        auto chosen = ReadChosenPicture(&document.Main, path);
        if (!chosen || !img.InsertLayer1(img.CurrID, AsSeen(std::move(chosen->File))))
            return false;
        PlacePicture(document, img.CurrID);
    } else if (auto file = ReadPicture(path); !file || !img.AddLayerFromBitmap(AsSeen(std::move(*file)))) {
        return false;
    }
    // Relies on each branch above leaving the new layer current. Only the last extension is
    // dropped: "a.b.png" becomes "a.b".
    img.CurrentLayer().nName = QFileInfo(path).completeBaseName();
    return true;
}

bool AddFileLayers(TForm1& main, const QString& path, const QString& step)
{
    TForm2* const document = CommandDocument(main);
    if (!document)
        return false;
    const TWorking working(main, "正在粘贴...");
    TqzImageVcl& img = *document->qzImg;
    // Opened before the first change and committed only after success. A failure or an exception
    // leaves it uncommitted.
    TTransaction transaction(*document);
    const int before = img.LayerCount;
    const bool layered = IsLayered(path);
    RequireRoomToWork(main, path);
    const bool added = layered ? AddLayered(img, path) : AddPicture(*document, path);
    if (added) {
        // Layers of a layered file begin at the old count, while a picture may lie in the middle
        // of the stack. Three layers added to five are recorded as first 5, count 3.
        LayersAdded(*document, layered ? before : img.CurrID, img.LayerCount - before, step);
        transaction.Commit();
    }
    return added;
}

bool TForm1::AddFileLayer(const QString& path)
{
    return AddFileLayers(*this, path, AddStep);
}

static void AddToMove(TForm1& main, const QString& path, const QString& step)
{
    main.WithEach({path}, [&](const QString& file) {
        if (!AddFileLayers(main, file, step))
            ShowError(&main, "粘贴文件失败！");
    });
    main.SetToolCode(tcMove);
}

void qzaddimagefromfile(TForm1& main, const QString& path)
{
    // Without a document this ends silently; AddToMove would show the message for a failed file.
    if (!main.ActiveDocument())
        return;
    main.ShowActivity("正在添加小图片...");
    AddToMove(main, path, "添加小图片");
}

bool qzInsertLayerFromFile(TForm1& main, const QString& path)
{
    TForm2* const document = CommandDocument(main);
    if (!document || !document->qzImg->InsertLayerFromfile(document->qzImg->CurrID, path))
        return false;
    LayersAdded(*document, document->qzImg->CurrID, 1, AddStep);
    return true;
}

bool qzAddlayerfrombmpid(TForm1& main, int64_t bmpid, int lxx, int lyy)
{
    TForm2* const document = CommandDocument(main);
    // The bitmap still belongs to its handle and is only read here. An unknown handle gives null
    // and ends the call.
    const TBitmap* const bitmap = BitmapOfHandle(bmpid);
    if (!document || !bitmap || !document->qzImg->AddLayerFromBitmap(*bitmap))
        return false;
    TqzImageVcl& img = *document->qzImg;
    img.CurrentLayer().lx = HeldPlace(lxx);
    img.CurrentLayer().ly = HeldPlace(lyy);
    LayersAdded(*document, img.CurrID, 1, {});
    return true;
}

bool AddBitmapToLayer(TForm1& main, const TBitmap& bmp, const QString& name)
{
    TForm2* const document = main.ActiveDocument();
    // The index of the top layer, so the bitmap goes above it whichever layer is current.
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

// Edit > Paste from file
static void F1Click(TForm1& main)
{
    if (!main.ActiveDocument())
        return;
    // The path is empty when the user cancels.
    const QString path = ChooseFile(&main, "粘贴自文件", OpenTypes());
    if (!path.isEmpty())
        AddToMove(main, path, "粘贴文件");
}

static const TCommands commands{{"F1Click", F1Click}, {"N120Click", F1Click}};
}
