/*
 * Adds pictures to a document as centred layers or photo frames, and reads pictures for masks. The
 * new planes are prepared outside the document, in a separate bitmap or a second document, and
 * moved in once the steps that can fail are over. For a frame, the kind of file and its alpha
 * decide the blend mode, and an existing frame is reused before a new layer is inserted.
 */
#include "model/decoration.h"

#include "codecs/pictures.h"
#include "codecs/rex.h"
#include "model/selection.h"
#include "model/size.h"

#include <QFileInfo>

// 13 is bmLinearOverlay, whose strength follows the brightness: black covers nothing, a mean of 64
// half, and 128 or more everything.
constexpr uint8_t Normal = 0, ThroughBlack = 13; // blend modes
constexpr uint8_t Fast = 1, HighQuality = 2;     // ways to resample

// Where a layer of this size begins when it is centred on the pixels `first` to `last`. It is kept inside the
// canvas as far as its size allows.
static int CentredOn(int first, int last, int size, int canvas)
{
    // For pixels 100 to 199 and a size of 50 this gives 124. A layer larger than the canvas starts
    // at 0.
    return std::max(0, std::min((last - first - size) / 2 + first, canvas - size));
}

bool AddCentredLayer(TqzImageVcl& img, const TBitmap& srcbmp, const TBitmap& mskbmp, const QString& layername)
{
    return Attempt([&] {
        // Made as large as the picture, whatever the size of mskbmp, because mark8 must match
        // Data. It comes before the layer is added, so lack of memory here changes nothing.
        TBitmap alpha(srcbmp.Width(), srcbmp.Height(), 8);
        TCanvas(alpha).Draw(0, 0, mskbmp);
        if (!img.AddLayerFromBitmap(srcbmp))
            return false;
        TqzLayer& layer = img.CurrentLayer();
        if (!mskbmp.Empty())
            layer.mark8 = std::move(alpha);
        if (!layername.isEmpty())
            layer.nName = layername;
        TRect box = CanvasFrame(img);
        // The selection's box lies in mask coordinates with an exclusive right and bottom.
        // CentredOn wants the last pixel, and Moved brings the box onto the canvas.
        if (const TRect chosen = SelectedBox(img.SelRgn.nRgn); img.SelRgn.nSeled && !chosen.Empty())
            box = TRect{chosen.left, chosen.top, chosen.right - 1, chosen.bottom - 1}.Moved(img.SelRgn.Lx,
                                                                                            img.SelRgn.Ly);
        layer.lx = CentredOn(box.left, box.right, layer.Width(), img.PicWidth);
        layer.ly = CentredOn(box.top, box.bottom, layer.Height(), img.PicHeight);
        return true;
    });
}

int PhotoFrameLayer(const TqzImageVcl& img)
{
    // The layer above wins even when the current one is a frame too. The check against LayerCount
    // covers a current layer at the top.
    for (const int index : {img.CurrID + 1, img.CurrID})
        if (index < img.LayerCount && img.Layers[index].nState == lsPhotoFrame)
            return index;
    return -1;
}

static bool HasOpening(const TBitmap& alpha)
{
    for (int y = 0; y < alpha.Height(); ++y)
        if (std::any_of(alpha.Row(y), alpha.Row(y) + alpha.Width(), [](uint8_t a) { return a < 255; }))
            return true;
    return false;
}

// The kind of file comes before the pixels: a 32-bit BMP keeps the mode even if it is opaque, and
// so does a GIF that can't be read here. Other kinds need at least one alpha value below 255.
static bool KeepsBlendMode(const QString& filename, TFrameSource source, const TBitmap& alpha)
{
    const QString kind = QFileInfo(filename).suffix().toLower();
    if (kind == "gif") {
        const auto gif = ReadGifFile(filename);
        return !gif || gif->IsTransparent();
    }
    if (kind == "rex")
        return source == fsPalette || HasRexAlpha(filename);
    return (kind == "bmp" && GetBitmapfileBit(filename) == 32) || HasOpening(alpha);
}

static bool InsertFrameLayer(TqzImageVcl& img, TFrameSource source)
{
    // Both are taken before the insertion, which makes the new layer current. The 1 x 1 bitmap
    // only holds the place until the caller moves the real planes in.
    const int photo = img.CurrID, group = UnusedLayerGroup(img);
    if (!img.InsertLayer1(photo, TBitmap(1, 1)))
        return false;
    // The photo leaves any group it was in and shares a fresh number with its frame.
    if (source == fsPalette)
        img.Layers[photo].nLayerGroup = img.CurrentLayer().nLayerGroup = group;
    return true;
}

bool FitPhotoFrame(TqzImageVcl& img, const QString& filename, TFrameSource source)
{
    return Attempt([&] {
        const TRect box = LayerFrame(img, img.CurrID);
        // On the heap, since a document holds 257 layer records and is large for a stack.
        const auto aside = std::make_unique<TqzImageVcl>();
        aside->CanUseThread = img.CanUseThread;
        aside->ThreadCount = img.ThreadCount;
        if (!aside->AddLayerFromFile(filename))
            return false;
        // Judged before resampling, while the alpha is still that of the file.
        const bool keepsmode = KeepsBlendMode(filename, source, aside->Layers[0].mark8);
        if (!aside->ZoomLayer(0, box.Width(), box.Height(), source == fsPalette ? HighQuality : Fast))
            return false;

        if (const int former = PhotoFrameLayer(img); former >= 0) {
            const TqzLayer& old = img.Layers[former];
            // A mask on the former frame survives. If the sizes differ, it is set on the new
            // picture first, while a failure still leaves the document alone; otherwise the frame
            // just keeps its Mark.
            if (old.UseMark && !old.Data.SameSize(aside->Layers[0].Data) &&
                !aside->SetMarkBmp(0, WholeMask(old)))
                return false;
            img.CurrID = former;
        } else if (!InsertFrameLayer(img, source)) {
            return false;
        }
        TqzLayer &frame = img.CurrentLayer(), &made = aside->Layers[0];
        frame.Data = std::move(made.Data);
        frame.mark8 = std::move(made.mark8);
        if (made.UseMark)
            frame.Mark = std::move(made.Mark);
        frame.lx = box.left;
        frame.ly = box.top;
        frame.nState = lsPhotoFrame;
        // A picture with transparency takes a reused frame from 13 back to 0, but another mode,
        // such as 9, stays.
        frame.AC = !keepsmode ? ThroughBlack : frame.AC == ThroughBlack ? Normal : frame.AC;
        return true;
    });
}

std::optional<TBitmap> ReadMaskPicture(const QString& filename)
{
    if (filename.endsWith(".rex", Qt::CaseInsensitive))
        return ReadRexPicture(filename);
    auto picture = LoadPicture(filename);
    // Transparent parts turn white, which in a mask leaves the layer fully visible.
    return picture ? std::optional(OnWhite(std::move(*picture))) : std::nullopt;
}

int UnusedLayerGroup(const TqzImageVcl& img)
{
    int group = 1;
    // With 1, 2 and 4 in use the answer is 3. The search ends because the layers can only use up
    // LayerCount numbers.
    while (std::ranges::count(img.Layers, img.Layers + img.LayerCount, group, &TqzLayer::nLayerGroup) > 0)
        group++;
    return group;
}
