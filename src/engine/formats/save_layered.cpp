/*
 * Writes a layered document in one of three formats that differ in version, record size, thumbnail
 * and packing. Save checks the limits, makes the thumbnail first because the header holds its
 * length, then writes header, thumbnail, layers and, for full formats, the selection.
 * TLayeredWriter packs a layer while the one before it goes to the disk, so Written must be called
 * before anything else is put into the file. TReaderTrial finds out whether a text or shape can be
 * stored as its record alone. Its drawing budget shrinks from layer to layer, so layers must pass
 * through it in file order.
 */
#include "codecs/jpeg.h"
#include "formats/effect_streams.h"
#include "formats/layered_files.h"
#include "formats/selection_file.h"
#include "formats/streams.h"
#include "layerstyle/layer_style.h"
#include "platform/draw_budget.h"
#include "platform/files.h"
#include "platform/numbers.h"
#include "platform/settings.h"
#include "raster/resample.h"
#include "text3d/text_layers.h"

#include <QIODevice>

#include <cstring>
#include <future>

namespace
{
// What sets the formats apart. chunked chooses ChunkedStream over PlainStream, and recordsize,
// besides shaping the layer records, also enters the drawing budget of the trial.
struct TFormat
{
    const char* magic;
    int version, recordsize;
    int thumbside, thumbquality;
    bool chunked;
    bool full; // has styles, guides, resolution and selection
};
constexpr TFormat Kvl264{"KVL", 264, 21280, 100, 75, true, true};
constexpr TFormat Kvl263{"KVL", 263, 21280, 128, 90, false, true};
constexpr TFormat Qzl{"QZL", 256, 2304, 100, 90, false, false};

struct TTexts
{
    QString title, writer, company, memo;
};

// A document with a calendar carries the calendar's settings in place of its title and memo.
TTexts TextsOf(const TqzImageVcl& img)
{
    // The search runs from the highest index down and stops at the first layer with both the name
    // and a pen width of 1, so of two calendars the one with the higher index counts.
    TTexts texts{img.nfiletitle, img.nfilewriter, img.nfileCompany, img.nfilememo};
    for (int i = img.LayerCount - 1; i >= 0; --i) {
        if (img.Layers[i].nName != QStringLiteral("日历") || img.Layers[i].nGraphic.nPenWidth != 1)
            continue;
        // The memo becomes ten values joined by '^': three font names, then Week1 to Week7. Only
        // their order tells them apart. A setting that is absent falls back to a default, 星期一 for
        // Week1.
        QStringList settings;
        for (const char* name : {"FontName1", "FontName2", "FontName3"})
            settings << RegReadStr("Calendar", name, QStringLiteral("宋体"));
        const QString days = QStringLiteral("一二三四五六日");
        for (int day = 0; day < 7; ++day)
            settings << RegReadStr("Calendar", QString("Week%1").arg(day + 1),
                                   QStringLiteral("星期") + days[day]);
        texts.title = QStringLiteral("日历层=") + QString::number(i);
        texts.memo = settings.join('^');
        break;
    }
    return texts;
}

// Fits the picture into a square and keeps its proportions. With a side of 100, 4000 x 3000 gives
// w = 40 and h = 30, so 100 x 75. For 10000 x 20 the height would round to 0 and is raised to 1. A
// picture smaller than the square is enlarged.
QByteArray Thumbnail(const TqzImageVcl& img, const TFormat& format)
{
    const double side = format.thumbside, w = img.PicWidth / side, h = img.PicHeight / side;
    const int width = w > h ? format.thumbside : std::max(1, Round(img.PicWidth / h));
    const int height = w > h ? std::max(1, Round(img.PicHeight / w)) : format.thumbside;
    TBitmap thumbnail(width, height);
    if (format.full)
        qzZoomBmp(img.ShowBmp, thumbnail, width, height);
    else
        StretchPlain(thumbnail, thumbnail.Box(), img.ShowBmp, img.ShowBmp.Box());
    return WriteJpeg(thumbnail, {.Quality = format.thumbquality});
}

// Size and depth are compared first, because the loop reads a.RowBytes() bytes from the rows of
// both bitmaps. Palettes are not compared.
bool SamePixels(const TBitmap& a, const TBitmap& b)
{
    bool same = a.SameSize(b) && a.Bits() == b.Bits();
    for (int y = 0; same && y < a.Height(); ++y)
        same = std::memcmp(a.Row(y), b.Row(y), a.RowBytes()) == 0;
    return same;
}

// Draws texts and shapes from their records as the reader of the file will do, within the smallest drawing
// budget that it can have.
class TReaderTrial
{
public:
    // The budget is reckoned from the layer records and the canvas alone, without the bytes of
    // thumbnail and streams. The casts to qint64 come before the products, which could overflow an
    // int.
    TReaderTrial(const TqzImageVcl& img, const TFormat& format)
        : format(format), left(TDrawBudget::Allowed(qint64(img.LayerCount) * format.recordsize,
                                                    qint64(img.PicWidth) * img.PicHeight))
    {
        this->img->UseMachineThreads();
    }

    // Whether the layer comes out as it is; nothing when the reader will refuse to draw it.
    std::optional<bool> Draws(const TqzLayer& layer)
    {
        // Takes the layer through its record and back: it is written to bytes, read into layer 0
        // of a private document, drawn there and compared with the original. Layer 0 is reset
        // first so that nothing of the previous trial remains.
        const bool text = layer.nType == lkText;
        TqzLayer& read = img->Layers[0] = {};
        TStored stored{.nType = layer.nType};
        ReadLayerRecord(WriteLayerRecord(layer, format.version, stored, format.recordsize), format.version,
                        read, stored);
        const TDrawBudget budget(left);
        if (!(text ? ReDrawTextLayer : ReDrawShapeLayer)(*img, 0) || (text && !RefLayerStyle(*img, 0)))
            return {};
        if (!SamePixels(read.Data, layer.Data) || !SamePixels(read.mark8, layer.mark8) ||
            (text && format.full && !SameSizes(read, layer)))
            return false;
        // The cost is kept only for a layer that matches. One that fails will be stored as pixels,
        // so it takes nothing from the budget of the layers after it.
        left = budget.Left();
        return true;
    }

private:
    const TFormat& format;
    const std::unique_ptr<TqzImageVcl> img = std::make_unique<TqzImageVcl>();
    double left;
};

// Fails for a stream that is longer than a length field can tell.
bool Put(QIODevice& file, const TStream& stream)
{
    return stream.Size() <= UINT32_MAX &&
           std::all_of(stream.pieces.begin(), stream.pieces.end(),
                       [&](const auto& piece) { return file.write(piece) == piece.size(); });
}

// A write that takes fewer bytes than asked counts as a failure.
bool Put(QIODevice& file, const void* bytes, qint64 size)
{
    return file.write(static_cast<const char*>(bytes), size) == size;
}

class TLayeredWriter
{
public:
    TLayeredWriter(const TqzImageVcl& img, const TFormat& format, QIODevice& file)
        : img(img), format(format), file(file), reader(img, format)
    {
    }

    // Packs a layer and starts to write it. It goes to the disk while the next one is packed.
    bool Layer(const TqzLayer& layer)
    {
        // The kind has to be settled before any stream is made, since a text or shape that turns
        // into lkRaster needs its pixels stored as well.
        TStored stored{.nType = StoredKind(layer)};
        std::vector<TStream> streams;
        const auto add = [&](const TSource& source) {
            streams.push_back(Stream(source));
            // The cast would cut a size above UINT32_MAX, but Put refuses such a stream, so the
            // whole save fails and no file with a wrong length results.
            return uint32_t(streams.back().Size());
        };
        if (stored.nType == lkRaster)
            stored.nDataLen = add(LayerSource(layer.Data, layer.mark8));
        if (layer.UseMark)
            stored.nMarkLen = add(PictureSource(layer.Mark));
        // Streams follow the record in a fixed order: pixels, mask, then effects as EffectStreams
        // lists them. Their lengths stand in the record, so all packing is done before the record
        // is made.
        for (const TEffectStream& effect : EffectStreams)
            if (format.full && layer.*effect.on)
                stored.*effect.length = add(PictureSource(layer.*effect.bitmap));
        // Waits for the previous layer. This keeps the layers in order, keeps two threads from
        // using the file at once, and limits the packed data in memory to two layers.
        if (!Written())
            return false;
        const QByteArray record = WriteLayerRecord(layer, format.version, stored, format.recordsize);
        // The task owns its record and streams and refers only to the file, so it does not depend
        // on the locals of this call. With no launch policy given, std::async may also put the
        // work off until get is called.
        writing = std::async([&file = file, record, streams = std::move(streams)] {
            return file.write(record) == record.size() &&
                   std::all_of(streams.begin(), streams.end(),
                               [&](const TStream& stream) { return Put(file, stream); });
        });
        // True means packed and handed over. A failed write shows up in the next call of Layer or
        // in Written.
        return true;
    }

    // Waits for the layer that is being written. Returns false when that failed.
    bool Written() { return !writing.valid() || writing.get(); }

    QStringList Oversized; // names of the texts and shapes that had to be stored as pixels

    bool Selection() const
    {
        // Ends the file with "LESU" when nothing is selected, else with "DLES", the packed length
        // in four bytes and the stream. Call it after Written, because it uses the same file.
        QByteArray selection;
        if (!img.SelRgn.nSeled)
            return file.write("LESU") == 4;
        if (!SaveSelRgnToStream(img, selection))
            return false;
        const TStream stream = Stream(BytesSource(selection));
        const uint32_t length = uint32_t(stream.Size());
        return file.write("DLES") == 4 && Put(file, &length, sizeof length) && Put(file, stream);
    }

private:
    const TqzImageVcl& img;
    const TFormat& format;
    QIODevice& file;
    // The destructor of a future from std::async waits for a running task, so a save that breaks
    // off early does not leave a thread writing to a file that is gone.
    std::future<bool> writing;
    TReaderTrial reader;

    // A text or shape that does not follow from its record is stored as pixels.
    uint8_t StoredKind(const TqzLayer& layer)
    {
        const bool text = layer.nType == lkText;
        if (!text && layer.nType != lkLine && layer.nType != lkRoundRect)
            return layer.nType;
        const std::optional<bool> same = reader.Draws(layer);
        if (same == true)
            return layer.nType;
        // !same asks whether the optional is empty, not whether it holds false. A shape is
        // reported when the reader would refuse to draw it, but not when it merely comes out
        // different. A text is reported in both cases, for full formats.
        if (text ? format.full : !same) // the user has agreed to lose the texts of an old file
            Oversized << layer.nName;
        return lkRaster;
    }

    TStream Stream(const TSource& source) const
    {
        return format.chunked ? ChunkedStream(source, img.Threads()) : PlainStream(source, img.Threads());
    }
};

// The products are taken in 64 bits so that large sides cannot wrap around and pass the test.
// HeaderOf relies on the bounds when it narrows LayerCount to a uint8_t.
bool FitsAFile(const TqzImageVcl& img)
{
    return img.LayerCount >= 1 && img.LayerCount <= MaxStoredLayers &&
           int64_t(img.PicWidth) * img.PicHeight <= MaxPixels &&
           std::all_of(img.Layers, img.Layers + img.LayerCount, [](const TqzLayer& layer) {
               return int64_t(layer.Width()) * layer.Height() <= MaxPixels;
           });
}

TFileHeader HeaderOf(const TqzImageVcl& img, const TFormat& format, const TTexts& texts, uint32_t thumblength)
{
    // Fields that are not set below stay zero, among them the ones that belong to full formats.
    TFileHeader header{};
    std::copy_n(format.magic, 3, header.magic);
    header.version = uint16_t(format.version);
    header.PicWidth = img.PicWidth;
    header.PicHeight = img.PicHeight;
    header.BackType = img.BackType;
    header.backColor = img.backColor;
    header.LayerCount = uint8_t(img.LayerCount);
    header.CurrID = uint8_t(img.CurrID);
    header.thumbkind = tkJpeg;
    // The thumbnail follows the header at once and the layers follow the thumbnail. With a
    // thumbnail of 5000 bytes, layeroffset is sizeof header + 5000.
    header.thumboffset = sizeof header;
    header.thumblength = thumblength;
    header.layeroffset = header.thumboffset + thumblength;
    SetAnsi(header.title, texts.title);
    SetAnsi(header.writer, texts.writer);
    SetAnsi(header.company, texts.company);
    SetAnsi(header.memo, texts.memo);
    if (format.full) {
        header.PicDPI = img.PicDPI;
        // The header has room for a fixed number of entries; those beyond it are left out.
        header.CKLineCnt = int(std::min(img.CKLines.size(), std::size(header.CKLines)));
        std::copy_n(img.CKLines.begin(), header.CKLineCnt, header.CKLines);
        header.HideCKLines = img.HideCKLines;
        header.LockCKLines = img.LockCKLines;
    }
    return header;
}

bool Save(const TqzImageVcl& img, const QString& filename, const TFormat& format, const TTexts& texts)
{
    if (!FitsAFile(img))
        return false;
    // Lives outside the lambdas because the writer is gone by the time the message is shown.
    QStringList oversized;
    const bool saved = Attempt([&] {
        const QByteArray thumbnail = Thumbnail(img, format);
        const TFileHeader header = HeaderOf(img, format, texts, uint32_t(thumbnail.size()));
        return !thumbnail.isEmpty() && ReplaceFile(filename, [&](QIODevice& file) {
            TLayeredWriter writer(img, format, file);
            const bool layers = Put(file, &header, sizeof header) &&
                                file.write(thumbnail) == thumbnail.size() &&
                                std::all_of(img.Layers, img.Layers + img.LayerCount,
                                            [&](const TqzLayer& layer) { return writer.Layer(layer); });
            oversized = writer.Oversized;
            // The last layer may still be on its way to the disk, so Written comes before
            // Selection.
            return layers && writer.Written() && (!format.full || writer.Selection());
        });
    });
    constexpr int WarningBox = 48;
    if (saved && !oversized.isEmpty() && img.OnCallMessageBox)
        img.OnCallMessageBox(
            QStringLiteral("以下图层尺寸过大，已作为光栅图层保存，再次打开后不能修改其文字或形状：\r\n") +
                oversized.join(QStringLiteral("、")),
            WarningBox);
    return saved;
}
}

// The four strings are ignored; TextsOf takes the texts from the document, or from the calendar
// settings.
bool SaveTokvlFileWithZlib(const TqzImageVcl& img, const QString& filename, const QString&, const QString&,
                           const QString&, const QString&)
{
    return Save(img, filename, Kvl264, TextsOf(img));
}

// Differs from the function above in the format: streams are stored unpacked and the thumbnail is
// larger.
bool SaveTokvlFile(const TqzImageVcl& img, const QString& filename, const QString&, const QString&,
                   const QString&, const QString&)
{
    return Save(img, filename, Kvl263, TextsOf(img));
}

// Tells beforehand whether Qzl would keep the document, and writes nothing. It stops at the first
// curve, layer with effects, or text that does not come out the same. One reader serves the loop,
// so each text is tried with what the earlier ones left of the budget.
bool QzlHoldsAll(const TqzImageVcl& img)
{
    TReaderTrial reader(img, Qzl);
    return std::all_of(img.Layers, img.Layers + img.LayerCount, [&](const TqzLayer& layer) {
        return layer.nType != lkCurve && !HasEffects(layer) &&
               (layer.nType != lkText || reader.Draws(layer) == true);
    });
}

// Unlike the two kvl functions, this one stores the texts that the caller passes.
bool SaveToqzlFile(const TqzImageVcl& img, const QString& filename, const QString& nnTitle,
                   const QString& nnWriter, const QString& nnCompany, const QString& nnMemo)
{
    return Save(img, filename, Qzl, {nnTitle, nnWriter, nnCompany, nnMemo});
}

bool SaveToqzlFile2(const TqzImageVcl& img, const QString& filename, const QString& nnTitle,
                    const QString& nnWriter, const QString& nnCompany, const QString& nnMemo)
{
    return SaveToqzlFile(img, filename, nnTitle, nnWriter, nnCompany, nnMemo);
}
