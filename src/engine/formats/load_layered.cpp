/*
 * Loads layered documents. The magic and the version in the file header choose a TFormat, and
 * ReadDocument builds the document aside: ReadHeader first, then the layers one after another
 * through TLayeredReader, the selection where the format has one, and at last RedrawEffects. The
 * open document is changed only when that has succeeded, by TakePlace or, in AddLayerFromqzlFile,
 * by moving the new layers behind its own. A TDrawBudget runs along, and a file that overspends it
 * is refused.
 */
#include "formats/effect_streams.h"
#include "formats/exchange.h"
#include "formats/input.h"
#include "formats/layered_files.h"
#include "formats/selection_file.h"
#include "formats/streams.h"
#include "layerstyle/layer_style.h"
#include "model/places.h"
#include "platform/draw_budget.h"
#include "platform/memory.h"
#include "platform/numbers.h"
#include "raster/text_drawing.h"
#include "text3d/text_layers.h"

#include <QDateTime>
#include <QFileInfo>

namespace
{
struct TFormat
{
    int version, recordsize;
    bool texts;  // title, author, company, memo
    bool guides; // and the resolution
    bool selection;
    bool chunked;
    bool dated;   // text effects of files from before 31 October 2006 are drawn anew
    bool fitmask; // a mask takes the size of a text that was drawn with another font
};
// The version has to match a row exactly. 262 has none, so LoadKvl refuses it like a version that
// is too new.
constexpr TFormat KvlFormats[] = {
    // version record texts guides selection chunked dated fitmask
    {256, 2528, false, false, false, false, false, false},
    {257, 2856, true, false, false, false, false, false},
    {258, 4392, true, false, false, false, true, false},
    {259, 8440, true, false, false, false, true, true},
    {260, 8440, true, true, false, false, false, true},
    {261, 8440, true, true, true, false, false, true},
    {263, 21280, true, true, true, false, false, true},
    {264, 21280, true, true, true, true, false, true},
};
// The same version number as the first row above, yet a record of 2304 bytes instead of 2528.
constexpr TFormat QzlFormat{256, 2304, false, false, false, false, false, false};

void ReadHeader(TqzImageVcl& img, const TFileHeader& header, const TFormat& format)
{
    // The product is taken in 64 bits, since 70000 by 70000 is 4.9 billion and would not fit an
    // int. MaxPixels also keeps a plane of 4 bytes a pixel within a 32-bit length.
    Require(header.PicWidth > 0 && header.PicHeight > 0 && header.LayerCount > 0 &&
            int64_t(header.PicWidth) * header.PicHeight <= MaxPixels);
    img.PicWidth = header.PicWidth;
    img.PicHeight = header.PicHeight;
    img.BackType = header.BackType;
    img.backColor = header.backColor;
    img.BitCount = 24;
    if (format.texts) {
        img.nfiletitle = AnsiOf(header.title);
        img.nfilewriter = AnsiOf(header.writer);
        img.nfileCompany = AnsiOf(header.company);
        img.nfilememo = AnsiOf(header.memo);
    }
    if (format.guides) {
        if (header.PicDPI > 0)
            img.PicDPI = header.PicDPI;
        // Holds the count to the 101 stored guides: 500 gives 101, -1 gives none.
        img.CKLines.assign(header.CKLines,
                           header.CKLines + Clamp(header.CKLineCnt, 0, int(std::size(header.CKLines))));
        for (TGuide& guide : img.CKLines)
            guide.Pos = HeldPlace(guide.Pos);
        img.HideCKLines = header.HideCKLines;
        img.LockCKLines = header.LockCKLines;
    }
}

// Reads the layers in file order. Streams carry no offset of their own, so a stream left unread or
// read twice would shift those after it.
class TLayeredReader
{
public:
    TLayeredReader(TInput& file, const TFormat& format, int threads)
        : file(file), format(format), threads(threads)
    {
    }

    void Layer(TqzImageVcl& img, int index)
    {
        TqzLayer& layer = img.Layers[index];
        TStored stored;
        ReadLayerRecord(file.Read(format.recordsize), format.version, layer, stored);
        layer.mark8 = TBitmap::Raw(0, 0, 8);
        // Only a raster layer takes its pixels from the file. Text and shapes are drawn from the
        // record just read.
        if (layer.nType == lkRaster)
            ReadLayerPixels(Stream(stored.nDataLen), layer.Data, layer.mark8, img.Threads());
        else if (layer.nType == lkText)
            ReDrawTextLayer(img, index);
        else if (layer.nType == lkLine || layer.nType == lkRoundRect)
            ReDrawShapeLayer(img, index);
        Require(CanRebuildStyle(layer));
        if (layer.UseMark) {
            layer.Mark = ReadPicture(Stream(stored.nMarkLen));
            layer.Mark.SetBits(24);
        }
        for (const TEffectStream& effect : EffectStreams) {
            if (layer.*effect.on) {
                const QByteArray& stream = Stream(stored.*effect.length);
                TBitmap& bitmap = layer.*effect.bitmap;
                bitmap = effect.grey ? ReadGreyPlane(stream) : ReadPicture(stream);
                if (layer.UseMark && effect.grey) // RedrawEffects builds it anew, at this cost
                    TDrawBudget::Credit(double(bitmap.Width()) * bitmap.Height() / 4);
            }
        }
        if (layer.nDesignBmp.Bits() != 32)
            layer.nDesignBmp.SetBits(24);
        // TStored has no length for the shade bitmaps, so these two are drawn from their settings.
        if (layer.nShadeAdd)
            RefLayerShade(img, index);
        if (layer.nShadeFrameAdd)
            RefLayerShadeFramebmp(img, index);
    }

    // Reads the selection. The document has none when the file ends before it or in the middle of it.
    void Selection(TqzImageVcl& img)
    {
        // The mark and the length take 8 bytes. Another mark also means no selection, and the rest
        // of the document is still loaded.
        if (file.Left() < 8 || file.Read(4) != "DLES")
            return;
        const auto length = file.Read<uint32_t>();
        if (length <= file.Left())
            LoadSelectionAsSaved(img, Stream(length));
    }

private:
    TInput& file;
    const TFormat& format;
    int threads;
    QByteArray packed, plain;

    // The next stream of the file, valid until another one is read.
    const QByteArray& Stream(uint32_t length)
    {
        // length counts the bytes in the file. A chunked stream goes to packed and is unpacked
        // into plain, others go straight to plain.
        file.Read(format.chunked ? packed : plain, length);
        if (format.chunked)
            DecompressChunkedStream(packed, plain, threads);
        return plain;
    }
};

// Stored effects fit the letters for which they were made. They are built anew when a text is drawn with
// another font, or when its letters have another size than in the program that saved the file. So are those
// of a layer with a mask, since older versions made them without it.
void RedrawEffects(TqzImageVcl& img, const TFormat& format, bool oldfile)
{
    for (int i = 0; i < img.LayerCount; ++i) {
        TqzLayer& layer = img.Layers[i];
        if (layer.nType != lkText) {
            if (layer.UseMark && HasFittingStyle(layer))
                RefLayerStyle(img, i);
            continue;
        }
        const QString font = TextOf(layer.nFont.FontName).left(51);
        // The font counts as the same when GetValidFontName returns its name unchanged. Text in a
        // dated format from an old file counts as changed in any case.
        const bool samefont = GetValidFontName(font) == font && !(format.dated && oldfile);
        // Whether the sizes still match shows only after a rebuild. So the loaded effects are
        // copied first and moved back when the font is the same, no mask is used and the sizes
        // agree.
        TLayerStyleSet stored = layer;
        RefLayerStyle(img, i);
        if (samefont && !layer.UseMark && SameSizes(stored, layer))
            static_cast<TLayerStyleSet&>(layer) = std::move(stored);
        else if (!samefont && layer.UseMark && format.fitmask)
            layer.Mark.SetSize(layer.Width(), layer.Height());
    }
}

bool IsOld(const QString& filename)
{
    // Goes by the file's modification time. A file without a valid one counts as old; 31 October
    // 2006 itself does not.
    const QDateTime saved = QFileInfo(filename).lastModified();
    return !saved.isValid() || saved.date() < QDate(2006, 10, 31);
}

// The document of a file, built aside.
std::unique_ptr<TqzImageVcl> ReadDocument(const TqzImageVcl& img, TInput& file, const TFileHeader& header,
                                          const TFormat& format, bool oldfile)
{
    auto read = Beside(img);
    ReadHeader(*read, header, format);
    read->LayerCount = header.LayerCount;
    file.Seek(header.layeroffset);
    // Left() depends on the position, so the seek to the first layer comes before.
    const TDrawBudget budget(TDrawBudget::Allowed(file.Left(), qint64(read->PicWidth) * read->PicHeight));
    TLayeredReader reader(file, format, read->Threads());
    try {
        for (int i = 0; i < read->LayerCount; ++i)
            reader.Layer(*read, i);
        // CurrID is still that of the open document: a shape selection is anchored to the layer with this
        // number.
        if (read->CurrID < 0 || read->CurrID >= read->LayerCount)
            read->CurrID = 0;
        if (format.selection)
            reader.Selection(*read);
        // Held to the layers that exist: 9 in a file of three layers becomes 2.
        read->CurrID = std::min<int>(header.CurrID, read->LayerCount - 1);
        RedrawEffects(*read, format, oldfile);
    } catch (const std::bad_alloc&) {
        // When memory runs out with the budget overspent, the file is to blame and fails like a
        // damaged one. Otherwise the lack of memory is passed on.
        Require(budget.Left() >= 0);
        throw;
    }
    Require(budget.Left() >= 0);
    return read;
}

bool LoadKvl(TqzImageVcl& img, const QString& filename, int newest,
             const QString& toonew =
                 QStringLiteral("图像文件版本太高，请用更高版本的《Korvane图像处理系统》打开该文件。"))
{
    constexpr int ErrorBox = 16;
    return Undamaged([&] {
        TInput file(filename);
        const auto header = file.Read<TFileHeader>();
        Require(header.Is("KVL"));
        const auto format = std::find_if(std::begin(KvlFormats), std::end(KvlFormats),
                                         [&](const TFormat& f) { return f.version == header.version; });
        if (format == std::end(KvlFormats) || format->version > newest) {
            if (img.OnCallMessageBox)
                img.OnCallMessageBox(toonew, ErrorBox);
            return false;
        }
        RequireMemory(TakePlace(img, *ReadDocument(img, file, header, *format, IsOld(filename))));
        return true;
    });
}

std::unique_ptr<TqzImageVcl> ReadQzl(const TqzImageVcl& img, const QString& filename)
{
    TInput file(filename);
    const auto header = file.Read<TFileHeader>();
    Require(header.Is("QZL") && header.version == QzlFormat.version);
    return ReadDocument(img, file, header, QzlFormat, false);
}
}

bool LoadkvlFile(TqzImageVcl& img, const QString& filename)
{
    return LoadKvl(img, filename, 264);
}
bool LoadkvlFileWithZlib(TqzImageVcl& img, const QString& filename)
{
    return LoadKvl(img, filename, 264);
}
// newest is an upper limit: this one and those below also take older versions, so 261 lets in 256
// to 260 as well.
bool LoadkvlFile6(TqzImageVcl& img, const QString& filename)
{
    return LoadKvl(img, filename, 261);
}
bool LoadkvlFile5(TqzImageVcl& img, const QString& filename)
{
    return LoadKvl(img, filename, 260);
}
bool LoadkvlFile4(TqzImageVcl& img, const QString& filename)
{
    return LoadKvl(img, filename, 259);
}
bool LoadkvlFile3(TqzImageVcl& img, const QString& filename)
{
    return LoadKvl(img, filename, 258);
}
bool LoadkvlFile2(TqzImageVcl& img, const QString& filename)
{
    return LoadKvl(img, filename, 257);
}
bool LoadkvlFile1(TqzImageVcl& img, const QString& filename)
{
    return LoadKvl(img, filename, 256,
                   QStringLiteral("文件版本太高，请用更高版本的《Korvane图像处理系统》打开该文件。"));
}

bool LoadqzlFile(TqzImageVcl& img, const QString& filename)
{
    return Undamaged([&] {
        RequireMemory(TakePlace(img, *ReadQzl(img, filename)));
        return true;
    });
}

bool LoadqzlFile1(TqzImageVcl& img, const QString& filename)
{
    return LoadqzlFile(img, filename);
}

bool AddLayerFromqzlFile(TqzImageVcl& img, const QString& filename)
{
    return Undamaged([&] {
        const auto added = ReadQzl(img, filename);
        // Checked before a layer moves, so a refusal changes nothing: 250 and 5 layers fit, 250
        // and 6 do not.
        if (img.LayerCount + added->LayerCount > MaxStoredLayers)
            return false;
        // The layers are moved out of added, whose picture size and background are dropped.
        std::move(added->Layers, added->Layers + added->LayerCount, img.Layers + img.LayerCount);
        img.LayerCount += added->LayerCount;
        img.UpdateShowBmp();
        img.CanDraw = true;
        return true;
    });
}
