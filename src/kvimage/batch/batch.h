#pragma once
// Work on a list of picture files, without a window. Each result goes into a folder beside its source, never
// through a link.

#include "codecs/jpeg.h"
#include "model/document.h"
#include "platform/canvas.h"
#include "ui/load_source.h"

namespace kvimage
{
struct TBatchRow
{
    QString Source, Output;
    int Number; // in the list, from 1
};

struct TBatch
{
    QString Folder;         // of the results
    QString Extension = {}; // of the results; empty keeps the source's
    // Writes the output. The row has failed when this returns false or runs out of memory.
    std::function<bool(const TBatchRow& row)> Work;
    bool AsksFirst = false; // about replacing, also when the source is missing
};

// Returns the sources that are missing or have failed. A row whose output may not be replaced has not failed.
QStringList RunBatch(const QStringList& files, const TBatch& batch,
                     const std::function<bool(const QString& output)>& replace,
                     const std::function<void(int done)>& progress);

struct TPhoto
{
    TBitmap Picture;
    int Dpi;
};
// Reads a listed file. Results have no camera data, so the picture is turned upright by any EXIF orientation,
// the mirrored ones too.
std::optional<TPhoto> LoadPhoto(const QString& path, TGround ground = TGround::Clear);

// Writes in the format that the extension names, or else in that of `otherwise`.
bool WriteResult(const QString& path, TBitmap picture, const TJpegOptions& options,
                 const QString& otherwise = "jpg");

// Lets `add` put layers over the source and writes the flat result in the source's resolution. It has 24
// bits, unless the source has alpha or `always32` asks for more.
bool DrawOnSource(const TBatchRow& row, TJpegOptions options,
                  const std::function<bool(TqzImageVcl& img)>& add, bool always32 = false);

// Nine positions: the centre, then counter-clockwise from the top. PlaceAt gives the block's top left corner.
QStringList PositionNames();
TPoint PlaceAt(int position, TSize picture, TSize block, int margin);

// The record of a smooth, plain text.
TkvFont PlainText(const QString& text, const TFont& font, int16_t style = 0);
}
