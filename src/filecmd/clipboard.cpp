/*
 * Carries pictures between the document and the system clipboard. A copy is offered twice, as a
 * private block with the untouched pixels and as a flattened image for other programs. Pasting
 * tries files first, then the private block, an ordinary image and last a metafile; Paste makes
 * layers of them and PasteAsDocument opens them as documents. CanPaste remembers whether there is
 * anything to take until the clipboard changes.
 */
#include "filecmd/clipboard.h"

#include "docwindow/document_window.h"
#include "docwindow/tool.h"
#include "filecmd/add_layers.h"
#include "filecmd/documents.h"
#include "formats/export_bitmaps.h"
#include "platform/metafile.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/tips.h"
#include "ui/message.h"
#include "ui/mime.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QtEndian>

#include <cstring>

namespace kvimage
{
namespace
{
const QString OwnFormat = "qzimage_Bitmap";
const QStringList Metafiles{"image/x-emf", "image/x-wmf"};

// The rows follow from the top, four bytes a pixel.
struct THeader
{
    // The letters QZL, each followed by a zero byte. With Reserved they fill 8 bytes, and the two
    // sizes follow in little-endian order on every machine.
    char Magic[6] = {'Q', 0, 'Z', 0, 'L', 0};
    uint16_t Reserved = 0;
    qint32_le Width{}, Height{};
};
// The header is copied as raw bytes, so padding would shift the sizes and the rows: 6 + 2 + 4 + 4
// makes 16.
static_assert(sizeof(THeader) == 16);

std::optional<TBitmap> FromOwnFormat(const QByteArray& block)
{
    THeader header;
    if (std::size_t(block.size()) < sizeof header)
        return {};
    std::memcpy(static_cast<void*>(&header), block.data(), sizeof header);
    const int64_t width = header.Width, height = header.Height;
    // The block must hold all the pixels it announces: 416 bytes leave room for (416 - 16) / 4 =
    // 100, so 10 by 10 passes and 10 by 11 does not. The product is taken in 64 bits, since 65536
    // by 65536 would wrap to 0 in 32.
    if (width < 1 || height < 1 || uint64_t(width * height) > (block.size() - sizeof header) / 4)
        return {};
    TBitmap bmp = TBitmap::Raw(width, height, 32);
    // One copy does for all rows, because rows of four-byte pixels need no filling at their ends.
    std::memcpy(bmp.Row(0), block.data() + sizeof header, 4 * width * height);
    return bmp;
}

// Callers get an empty object instead of null and need no check. The data belongs to the clipboard
// and may go when its content changes, so fetch it anew instead of keeping the reference.
const QMimeData& Clipboard()
{
    static const QMimeData nothing;
    const QMimeData* const data = QGuiApplication::clipboard()->mimeData();
    return data ? *data : nothing;
}

// Asking another program for its clipboard takes time: once after each change.
bool CanPaste(TForm1&)
{
    static std::optional<bool> known;
    // Connected on the first call, before anything is remembered, so that no later change is
    // missed; being static, it is made once.
    static const auto connection =
        QObject::connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, [] { known.reset(); });
    if (!known) {
        const QMimeData& data = Clipboard();
        // Only the offered formats are looked at. A true result does not promise that the files
        // exist or that the picture can be read.
        known = data.hasImage() || data.hasUrls() || data.hasFormat(OwnFormat) ||
                std::ranges::any_of(Metafiles, [&](const QString& format) { return data.hasFormat(format); });
    }
    return *known;
}
}

void CopyBmpToClipboard1(TBitmap bmp, TColor backColor)
{
    const THeader header{.Width = qint32_le(bmp.Width()), .Height = qint32_le(bmp.Height())};
    // The block is filled before BmpTo24bitEx flattens bmp onto the background colour; the other
    // way round the private format would lose its fourth byte.
    QByteArray block(reinterpret_cast<const char*>(&header), sizeof header);
    block.append(reinterpret_cast<const char*>(bmp.Row(0)), bmp.Stride() * bmp.Height());
    BmpTo24bitEx(bmp, backColor);
    auto data = std::make_unique<QMimeData>();
    // The image gets pixels of its own, since bmp ends with this function and the clipboard lives
    // on.
    data->setImageData(bmp.View().copy());
    data->setData(OwnFormat, block);
    // From here the clipboard owns the object.
    QGuiApplication::clipboard()->setMimeData(data.release());
}

std::optional<TBitmap> GetBmpFromClipboard1()
{
    const QMimeData& data = Clipboard();
    const bool own = data.hasFormat(OwnFormat);
    const QByteArray block = own ? data.data(OwnFormat) : QByteArray();
    // A block with the right first bytes decides alone: if its sizes are wrong the result is
    // empty, and the image beside it is not tried. Without those bytes the search goes on.
    if (block.startsWith(QByteArrayView(THeader().Magic, sizeof THeader::Magic)))
        return FromOwnFormat(block);
    if (const auto image = data.imageData().value<QImage>(); !image.isNull())
        return TBitmap::FromImage(image);
    // EMF is listed first and wins when both are offered.
    for (const QString& format : Metafiles)
        if (!own && data.hasFormat(format))
            return ReadMetafile(data.data(format));
    return {};
}

namespace
{
// ---- Copying

using TTake = bool (*)(TqzImageVcl& img, TBitmap& bmp);

bool WholeLayer(TqzImageVcl& img, TBitmap& bmp)
{
    return OutLayerBitmap(img, img.CurrID, img.backColor, bmp);
}

bool OfLayer(TqzImageVcl& img, TBitmap& bmp)
{
    return img.SelRgn.nSeled ? outLayerSelBitmap(img, img.CurrID, bmp) : WholeLayer(img, bmp);
}

bool Merged(TqzImageVcl& img, TBitmap& bmp)
{
    return img.SelRgn.nSeled ? outSelBitmap(img, bmp) : img.OutBitmap(bmp, false);
}

// As a template argument, the way of taking the picture gives each command a plain function for
// the table. Without a document, or when Take fails, the clipboard keeps what it had.
template <TTake Take> bool Copy(TForm1& main)
{
    main.BeforeCommand();
    TForm2* const document = main.ActiveDocument();
    TBitmap bmp;
    return document && Take(*document->qzImg, bmp) && Attempt([&] {
               CopyBmpToClipboard1(std::move(bmp), document->qzImg->backColor);
               return true;
           });
}

void Cut(TForm1& main)
{
    // D2 runs only after a successful copy, so a failed one leaves the document alone.
    if (IsMet(main, "selection") && Copy<OfLayer>(main))
        main.RunItem("D2");
}

// ---- Pasting

bool PasteFiles(TForm1& main)
{
    // A file that fails gets its message and the rest are still tried. One success is enough for
    // true; after false, Paste goes on to look for a picture.
    bool added = false;
    for (const QString& path : ExistingFiles(Clipboard())) {
        if (AddFileLayers(main, path, "粘贴文件"))
            added = true;
        else
            ShowMessage(&main, "粘贴文件 " + path + " 失败！", QMessageBox::Critical);
    }
    if (added)
        main.SetToolCode(tcMove);
    return added;
}

// In the middle of the selection, but on the canvas as far as it goes.
void CentreOnSelection(const TqzImageVcl& img, TqzLayer& layer)
{
    const auto middle = [](int size, int canvas, int origin, int first, int last) {
        // A selection from 100 to 200 puts a layer of 40 at 100 + (100 - 40) / 2 = 130. On a
        // canvas of 150 it moves back to 110, and a layer larger than the canvas starts at 0.
        return std::max(0, std::min(origin + first + (last - first - size) / 2, canvas - size));
    };
    // FindSelrgnMaxandMinPoint takes the maximum first. Its points count from the selection's own
    // origin, hence Lx and Ly are added below.
    TPoint max, min;
    img.FindSelrgnMaxandMinPoint(max, min);
    layer.lx = middle(layer.Width(), img.PicWidth, img.SelRgn.Lx, min.x, max.x);
    layer.ly = middle(layer.Height(), img.PicHeight, img.SelRgn.Ly, min.y, max.y);
}

void Paste(TForm1& main)
{
    main.BeforeCommand();
    TForm2* const document = main.ActiveDocument();
    if (!document || PasteFiles(main))
        return;
    TqzImageVcl& img = *document->qzImg;
    const std::optional<TBitmap> picture = GetBmpFromClipboard1();
    if (!picture || !img.InsertLayer1(img.CurrID, *picture))
        return;
    if (img.SelRgn.nSeled) {
        // The place is worked out from the selection before N113 runs.
        CentreOnSelection(img, img.Layers[img.CurrID]);
        main.RunItem("N113");
    } else {
        CentreOnView(img, img.Layers[img.CurrID]);
    }
    // Recorded last, when the layer already has its position.
    LayersAdded(*document, img.CurrID, 1, "粘贴图片");
    ShowMoveToolTip(main, "粘贴过来的图片");
}

void PasteAsDocument(TForm1& main)
{
    const QStringList files = ExistingFiles(Clipboard());
    for (const QString& path : files)
        main.OpenFile(path);
    // A picture is looked for only if the clipboard names no existing files, even if opening those
    // failed.
    if (const auto picture = files.isEmpty() ? GetBmpFromClipboard1() : std::nullopt)
        qzLoadBitmap(main, *picture);
}

// The tool button does what is possible.
void ToolButton10Click(TForm1& main)
{
    // With nothing to paste F1 asks for a file. Otherwise P2 pastes into the open document, or N8
    // makes a new one when none is open.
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
