/*
 * Runs a piece of work over a list of files and supplies the parts from which such work is built.
 * RunBatch derives each output path, settles whether it may be replaced and calls the batch's
 * Work. DrawOnSource is the usual body of a Work: it loads the photo upright, lets the caller add
 * layers, flattens them and writes the result. The photo's resolution travels beside its pixels to
 * the encoder.
 */
#include "batch/batch.h"

#include "codecs/bmp.h"
#include "platform/result_files.h"
#include "ui/file_types.h"

#include <QFileInfo>

namespace kvimage
{
QStringList RunBatch(const QStringList& files, const TBatch& batch,
                     const std::function<bool(const QString&)>& replace,
                     const std::function<void(int)>& progress)
{
    QStringList failed;
    // Progress is reported in the loop's own step, so a row skipped by `continue` counts as done
    // too.
    for (int i = 0; i < files.size(); progress(++i)) {
        const QFileInfo source(files[i]);
        const QString folder = source.dir().filePath(batch.Folder), name = source.fileName();
        // For the source a/b.jpg, the folder "out" and the extension "png", the output is
        // a/out/b.png.
        const TBatchRow row{
            files[i],
            folder + '/' + (batch.Extension.isEmpty() ? name : WithExtension(name, batch.Extension)), i + 1};
        // The question is put only when there is something to write, that is when the source
        // exists, unless AsksFirst is set.
        if ((source.isFile() || batch.AsksFirst) && QFile::exists(row.Output) && !replace(row.Output))
            continue;
        // The tests stop at the first failure, so a missing source creates no folder.
        if (!source.isFile() || !MakeResultFolder(folder) || !Attempt([&] { return batch.Work(row); }))
            failed << row.Source;
    }
    return failed;
}

// Undoes the mirroring of an EXIF orientation. Returns the orientation that is left.
static int Unmirror(TBitmap& picture, int orientation)
{
    // Indexed by the EXIF orientation, which must not exceed 8. Mirroring left to right turns 2
    // into 1, 4 into 3, 5 into 8 and 7 into 6; the unmirrored orientations 1, 3, 6 and 8 map to
    // themselves and return early.
    constexpr int turns[] = {1, 1, 1, 3, 3, 8, 6, 6, 8};
    const int turn = turns[orientation];
    if (turn == orientation)
        return turn;
    // The reversal below swaps whole pixels of one type, so pixels of fewer bits are widened
    // first.
    if (picture.Bits() < 24)
        picture.SetBits(24);
    WithPixelType(picture, [&]<class T>(T) {
        for (int y = 0; y < picture.Height(); ++y)
            std::reverse(picture.RowAs<T>(y), picture.RowAs<T>(y) + picture.Width());
    });
    return turn;
}

std::optional<TPhoto> LoadPhoto(const QString& path, TGround ground)
{
    constexpr int Least = 10; // dots per inch, as when a file is opened
    auto file = ReadSource(path, ground);
    if (!file)
        return {};
    // The mirroring is undone first, so only a turn is left for AsSeen.
    file->Orientation = Unmirror(file->Bitmap, file->Orientation);
    // A resolution below the least, such as 0, gives way to the JPEG default. It is read here
    // because the next line moves the file away.
    const int dpi = file->Dpi < Least ? TJpegOptions().Dpi : file->Dpi;
    return TPhoto{AsSeen(std::move(*file)), dpi};
}

bool WriteResult(const QString& path, TBitmap picture, const TJpegOptions& options, const QString& otherwise)
{
    // With `otherwise` as "jpg", an output named x.gif receives JPEG data; the name itself stays.
    const QString named = ExtensionOf(path),
                  format = QStringList{"bmp", "png", "jpg", "jpeg"}.contains(named) ? named : otherwise;
    // PNG gets the picture as it is, while for BMP and JPEG the clear parts are first laid on
    // white.
    const QByteArray file = format == "bmp" ? WriteBmp(WithClearIn(clWhite, std::move(picture)), options.Dpi)
                            : format == "png" ? WritePng(picture, options.Dpi)
                                              : WriteJpeg(OnWhite(std::move(picture)), options);
    // Empty data means that encoding failed, and then no file is written.
    return !file.isEmpty() && WriteResultFile(path, file);
}

bool DrawOnSource(const TBatchRow& row, TJpegOptions options, const std::function<bool(TqzImageVcl&)>& add,
                  bool always32)
{
    std::optional<TPhoto> photo = LoadPhoto(row.Source);
    const auto img = std::make_unique<TqzImageVcl>();
    img->UseMachineThreads();
    if (!photo || !img->AssignBitmap(photo->Picture))
        return false;
    TBitmap& picture = photo->Picture;
    // Noted now, because OutBitmap below puts the flat result into the same bitmap.
    const bool alpha = picture.Bits() == 32;
    if (!add(*img) || !img->OutBitmap(picture, !alpha))
        return false;
    if (!alpha && !always32)
        picture.SetBits(24);
    // The source's resolution replaces whatever the caller had set.
    options.Dpi = photo->Dpi;
    return WriteResult(row.Output, std::move(picture), options);
}

QStringList PositionNames()
{
    // The order must match Sides in PlaceAt. The dialogs also use these indexes as numbers, for
    // their default position and for text that runs down.
    return {"正中央", "顶部", "左上角", "左边", "左下角", "底部", "右下角", "右边", "右上角"};
}

TPoint PlaceAt(int position, TSize picture, TSize block, int margin)
{
    // 0 is the left or the top, 1 the middle, 2 the other edge.
    constexpr TPoint Sides[] = {{1, 1}, {1, 0}, {0, 0}, {0, 1}, {0, 2}, {1, 2}, {2, 2}, {2, 1}, {2, 0}};
    // The middle ignores the margin. With 700 pixels of room and a margin of 10 the three results
    // are 10, 350 and 690. A block larger than the picture makes the room negative, so it sticks
    // out.
    const auto along = [=](int side, int room) {
        return side == 0 ? margin : side == 1 ? room / 2 : room - margin;
    };
    return {along(Sides[position].x, picture.width - block.width),
            along(Sides[position].y, picture.height - block.height)};
}

TkvFont PlainText(const QString& text, const TFont& font, int16_t style)
{
    TkvFont record{};
    // Expects bare line feeds, as a Qt text box returns them.
    SetText(record.nText, QString(text).replace('\n', "\r\n"));
    SetText(record.FontName, font.Name);
    record.FontColor = font.Color;
    record.FontSize = font.Size;
    record.FontStyle = font.Style;
    record.nOptimize = 3;
    record.nStyle = style;
    return record;
}
}
