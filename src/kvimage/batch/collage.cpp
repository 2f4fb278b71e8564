/*
 * Builds one collage page inside a document. FillCollagePage works out the cell pitch and the page
 * size, makes the blank page, then loads the files one by one and hands each to the TCell method
 * that the collage kind selects. Two of these methods scale the picture and draw it into layer 0;
 * the third adds layers to the document instead. A file that fails leaves its cell without a
 * picture, and the page goes on with the next one.
 */
#include "batch/collage.h"

#include "batch/batch.h"
#include "codecs/pictures.h"
#include "model/size.h"
#include "platform/numbers.h"
#include "raster/masks.h"
#include "raster/resample.h"
#include "text3d/text_layers.h"

#include <QFileInfo>

namespace kvimage
{
namespace
{
constexpr int Inset = 8; // of the thumbnails on one layer

TSize ExtentOf(const QString& text, const TFont& font)
{
    // Measuring needs a canvas, so an empty bitmap lends one; nothing is drawn.
    TBitmap none;
    TCanvas canvas(none);
    canvas.Font = font;
    return canvas.TextExtent(text);
}

// Writes in white into a grey plane. A large font is drawn four times as large and reduced.
void DrawSmoothText(int x, int y, const QString& text, TBitmap& plane, TFont font)
{
    const auto write = [&](TBitmap& onto, int left, int top) {
        TCanvas canvas(onto);
        canvas.Font = font;
        canvas.Font.Color = clWhite;
        // With a filled brush TextOut would also paint the box behind the letters.
        canvas.Brush.Style = bsClear;
        canvas.TextOut(left, top, text);
    };
    if (font.Size <= 11)
        return write(plane, x, y);
    // `font` is a copy, so the caller's size stays as it is. Size 12, for example, is drawn at 48.
    font.Size *= 4;
    const TSize size = ExtentOf(text, font);
    TBitmap large(size.width + size.height / 4, size.height, 8); // the last letter may reach out of its width
    large.Fill(0);
    write(large, 0, 0);
    BoxReduce8x4(large);
    TCanvas(plane).Draw(x, y, large);
}

// The size at which the longer side, or the shorter one, is `side`.
TSize Scaled(const TBitmap& picture, int side, bool longer)
{
    // For 400 × 300 and a side of 160, the longer side gives 160 × 120 and the shorter one 213 ×
    // 160. The lower limit of 1 keeps a very flat picture alive: the height of 2000 × 1 would
    // round to 0.
    const auto other = [=](double length, double fixed) { return std::max(1, Round(side * length / fixed)); };
    return (picture.Width() < picture.Height()) == longer
               ? TSize{other(picture.Width(), picture.Height()), side}
               : TSize{side, other(picture.Height(), picture.Width())};
}

// The place of one file on the page. It refers to the document and the settings, so both must
// outlive it.
struct TCell
{
    TqzImageVcl& img;
    const TCollage& collage;
    QFileInfo file;
    TPoint corner;

    // A caption that is too wide for the cell goes without letters in the middle, since the end tells photos
    // apart. Where even that leaves no room for the extension, it is left out.
    QString Caption() const
    {
        const QString base = file.completeBaseName();
        // Counted in code points, so that a letter of two UTF-16 units is not cut in half.
        const std::u32string name = base.toStdU32String();
        const auto fits = [this](const QString& text) {
            return ExtentOf(text, collage.Font).width <= collage.Side;
        };
        const auto shortened = [&](const QString& extension) {
            QString caption = base + extension;
            // Letters go from the middle one at a time: "IMG_1234" becomes "IMG…1234", then
            // "IMG…234". With two letters left the loop ends whether the text fits or not.
            for (std::size_t kept = name.size(); kept > 2 && !fits(caption);) {
                --kept;
                caption = QString::fromStdU32String(name.substr(0, kept / 2) + U'…' +
                                                    name.substr(name.size() - (kept + 1) / 2)) +
                          extension;
            }
            return caption;
        };
        const QString whole = shortened(collage.Extensions ? file.fileName().mid(base.size()) : QString());
        return fits(whole) ? whole : shortened({});
    }
    int CaptionTop() const { return corner.y + collage.Side + collage.CaptionGap; }
    TPoint Centred(TSize size) const
    {
        return {corner.x + (collage.Side - size.width) / 2, corner.y + (collage.Side - size.height) / 2};
    }

    bool AddTile(TBitmap picture) const
    {
        const int S = collage.Side;
        // Taken before the reduction, which gives `picture` away and then fills it with the
        // result.
        const TSize size = Scaled(picture, S, false);
        if (!ReduceBmpBest(OnWhite(std::move(picture)), picture, size.width, size.height, collage.Work))
            return false;
        // The shorter side fills the cell and the longer one is cut on both sides: of 213 × 160 in
        // a cell of 160, 26 columns go on the left and 27 on the right.
        const TRect middle = TRect{0, 0, S, S}.Moved((size.width - S) / 2, (size.height - S) / 2);
        TCanvas(img.Layers[0].Data).Draw(corner.x, corner.y, PartOf(picture, middle, clWhite));
        return true;
    }

    // The layer has the font's colour all over, so a caption is only drawn into its alpha.
    bool AddThumbnail(TBitmap picture) const
    {
        const TSize size = Scaled(picture, collage.Side, true);
        if (!ReduceBmpBest(OnWhite(std::move(picture)), picture, size.width, size.height, collage.Work))
            return false;
        TqzLayer& page = img.Layers[0];
        const int left = Centred(size).x + Inset, top = Centred(size).y + Inset;
        TCanvas(page.Data).Draw(left, top, picture);
        // The alpha of the page starts at 0, so the colours alone would stay invisible. The
        // thumbnail's rectangle has to be set here as well.
        TCanvas(page.mark8).Draw(left, top, TBitmap(size.width, size.height, 8));
        if (collage.Captions) {
            const QString caption = Caption();
            DrawSmoothText(left + (size.width - ExtentOf(caption, collage.Font).width) / 2, CaptionTop(),
                           caption, page.mark8, collage.Font);
        }
        return true;
    }

    bool AddLayers(TBitmap picture) const
    {
        const TSize size = Scaled(picture, collage.Side, true);
        const TPoint place = Centred(size);
        if (!img.AddLayerFromBitmap(picture))
            return false;
        const int index = img.LayerCount - 1;
        img.Layers[index].nName = "图" + file.completeBaseName();
        if (!ReSetLayerSize(img, index, place, size) ||
            (collage.Captions &&
             !CreateTextLayer(img, 0, CaptionTop(), PlainText(Caption(), collage.Font)))) {
            // Takes the picture out again, so that a file reported as failed leaves no layer
            // without its caption.
            img.RemoveLayer(index);
            return false;
        }
        if (collage.Captions) {
            // The text layer stands right above its picture. It was created at x = 0 because its
            // width is known only now, and is then centred under the picture.
            TqzLayer& caption = img.Layers[index + 1];
            caption.nName = file.completeBaseName();
            caption.lx = place.x + (size.width - caption.Width()) / 2;
        }
        return true;
    }
};
}

bool FillCollagePage(TqzImageVcl& img, const TCollage& collage, const QStringList& files,
                     const std::function<void(const QString&, bool)>& placed)
{
    // One sample text gives the height for all rows, so the pitch does not depend on the file
    // names.
    const int caption = collage.Captions ? ExtentOf("文字", collage.Font).height : 0,
              cell = collage.Side + collage.Gap;
    const TSize pitch = collage.Kind == TCollage::Grid ? TSize{collage.Side, collage.Side}
                                                       : TSize{cell, cell + caption + collage.CaptionGap};
    // The pitch holds the gap after a cell; the margin adds the one before the first. Five columns
    // of 160 with a gap of 20 are 5 × 180 + 20 = 920 wide.
    const int margin = collage.Kind == TCollage::OwnLayers ? collage.Gap : 0;
    const TSize page{collage.Columns * pitch.width + margin, collage.Rows * pitch.height + margin};
    // The gaps may be negative and can eat up the whole page.
    if (page.width < 1 || page.height < 1 ||
        !Attempt([&] { return img.AssignBitmap(TBitmap(page.width, page.height)); }))
        return false;
    if (collage.Kind == TCollage::OneLayer) {
        img.Layers[0].Data.FillColor(collage.Font.Color);
        img.Layers[0].mark8.Fill(0);
    }
    const TGround ground = collage.Kind == TCollage::OwnLayers ? TGround::AsShown : TGround::Colored;
    // Indexed by the kind, so the order must be that of TCollage::TKind.
    const auto add = std::array{&TCell::AddTile, &TCell::AddThumbnail, &TCell::AddLayers}[collage.Kind];
    for (int i = 0; i < files.size(); ++i) {
        // Row by row: with five columns, file 7 (counted from 0) gets column 2 of row 1.
        const TCell cell{
            img,
            collage,
            QFileInfo(files[i]),
            {i % collage.Columns * pitch.width + margin, i / collage.Columns * pitch.height + margin}};
        // Told of failures too, since the caller counts these calls to find the first file of the
        // next page.
        placed(files[i], Attempt([&] {
                   auto photo = LoadPhoto(files[i], ground);
                   return photo && (cell.*add)(std::move(photo->Picture));
               }));
    }
    return img.UpdateShowBmp();
}
}
