/*
 * Turns bitmaps, GIFs and picture files into layers of an image, either as new layers or as new
 * content for existing ones. The PlanesOf overloads split a source into a colour plane and an
 * 8-bit alpha plane of the same size, and Append or SetPlanes moves the pair into a layer. The
 * methods that take a file name decode the file first and then go through the methods for GIFs and
 * bitmaps. A new layer arrives on top, and the inserting methods then rotate it down to its place.
 */
#include "codecs/bmp.h"
#include "codecs/gif.h"
#include "codecs/pictures.h"
#include "codecs/rex.h"
#include "model/channels.h"
#include "model/document.h"
#include "raster/planes.h"

#include <QFileInfo>

namespace
{
struct TLayerPlanes
{
    TkvBitmapEx Data, mark8;
};

// Splits a bitmap into the planes of a layer. Only a 32-bit one has an alpha of its own.
TLayerPlanes PlanesOf(const TBitmap& bmp)
{
    const int width = bmp.Width(), height = bmp.Height();
    TBitmap alpha = TBitmap::Raw(width, height, 8);
    // Other depths become 24-bit colours with an alpha plane of 255 throughout, so they cover
    // whatever lies below.
    if (bmp.Bits() != 32) {
        TBitmap colors = bmp;
        colors.SetBits(24);
        alpha.Fill(255);
        return {std::move(colors), std::move(alpha)};
    }
    TBitmap colors = TBitmap::Raw(width, height);
    for (int y = 0; y < height; ++y)
        SplitRow(bmp.Pixels32(y), colors.Pixels(y), alpha.Row(y), width);
    return {std::move(colors), std::move(alpha)};
}

// The first frame over the background colour. A transparent GIF is clear where that frame paints nothing.
TLayerPlanes PlanesOf(const TGIFImage& gif)
{
    TBitmap colors(gif.Width, gif.Height, 24);
    colors.FillColor(gif.BackgroundColor);
    gif.Draw(colors, 0, 0);
    TBitmap alpha = TBitmap::Raw(gif.Width, gif.Height, 8);
    alpha.Fill(gif.IsTransparent() ? 0 : 255);
    if (gif.IsTransparent()) {
        const TGIFFrame& frame = gif.Frames[0];
        // The box is in the coordinates of the whole GIF and cut to them, as a frame may be
        // smaller or stick out. With Left at 10, column 12 of the GIF is column 2 of the frame.
        const TRect box = Intersection(frame.Image.Box().Moved(frame.Left, frame.Top), alpha.Box());
        for (int y = box.top; y < box.bottom; ++y)
            for (int x = box.left; x < box.right; ++x)
                if (frame.Image.Row(y - frame.Top)[x - frame.Left] != frame.TransparentIndex)
                    alpha.Row(y)[x] = 255;
    }
    return {std::move(colors), std::move(alpha)};
}

void SetPlanes(TqzLayer& layer, TLayerPlanes planes)
{
    layer.Data = std::move(planes.Data);
    layer.mark8 = std::move(planes.mark8);
}

// Reads any picture file but a GIF for a layer. Its extension decides whether it is turned upright and
// whether it keeps its alpha.
std::optional<TBitmap> LayerPicture(const QString& filename)
{
    const QString kind = QFileInfo(filename).suffix().toLower();
    if (kind == "rex")
        return ReadRex(filename);
    TBitmap picture;
    if (QStringList{"png", "tif", "tiff", "jpg"}.contains(kind))
        LoadImageFile(filename, picture);
    else
        picture = ::LoadPicture(filename).value_or(TBitmap());
    if (picture.Empty())
        return {};
    OpaqueIfUnused(picture);
    if (QStringList{"jpeg", "wmf", "emf"}.contains(kind))
        return OnWhite(std::move(picture));
    return picture;
}

// Looks at each layer once, from the bottom up. When the numbers are out of order, a name may repeat.
QString NameForNewLayer(const TqzImageVcl& img)
{
    const auto name = [](int number) { return QStringLiteral("图层 %1").arg(number); };
    int number = 1;
    // With 图层 1 and 图层 2 from the bottom up the result is 图层 3. With 图层 2 below 图层 1 only the
    // upper one matches, so the result is 图层 2 again.
    for (int i = 0; i < img.LayerCount; ++i)
        if (img.Layers[i].nName == name(number))
            ++number;
    return name(number);
}

bool Append(TqzImageVcl& img, TLayerPlanes planes)
{
    if (img.LayerCount >= MaxLayers || planes.Data.Empty())
        return false;
    TqzLayer layer;
    // The name depends on the layers counted so far, so it is made before LayerCount grows.
    layer.nName = NameForNewLayer(img);
    SetPlanes(layer, std::move(planes));
    img.Layers[img.LayerCount] = std::move(layer);
    // The old count is the index of the new layer.
    img.CurrID = img.LayerCount++;
    img.CanDraw = true;
    return true;
}

// Moves the newest layer from the top down to `index`.
bool PlaceNewest(TqzImageVcl& img, int index)
{
    // The last element goes to index and those from index on move up by one. With five layers and
    // index 2 the old numbers end up as 0, 1, 4, 2, 3.
    std::rotate(img.Layers + index, img.Layers + img.LayerCount - 1, img.Layers + img.LayerCount);
    img.CurrID = index;
    return true;
}
}

bool TqzImageVcl::AddLayerFromBitmap(const TBitmap& bmp)
{
    return Attempt([&] { return Append(*this, PlanesOf(bmp)); });
}

bool TqzImageVcl::AddLayerFromPicture(const TBitmap& Pic)
{
    return Attempt([&] { return AddLayerFromBitmap(OnWhite(Pic)); });
}

bool TqzImageVcl::AddLayerFromGIF(const TGIFImage& gif)
{
    return Attempt([&] { return Append(*this, PlanesOf(gif)); });
}

bool TqzImageVcl::AddLayerFromFile(const QString& Filename)
{
    return Attempt([&] {
        if (isGiffile(Filename)) {
            const auto gif = ReadGifFile(Filename);
            return gif && AddLayerFromGIF(*gif);
        }
        // A .rex file is first tried as a GIF. If that yields nothing, LayerPicture reads it as a
        // picture.
        if (Filename.endsWith(".rex", Qt::CaseInsensitive))
            if (const auto gif = ReadRexGif(Filename))
                return AddLayerFromGIF(*gif);
        const auto picture = LayerPicture(Filename);
        return picture && AddLayerFromBitmap(*picture);
    });
}

bool TqzImageVcl::SetLayerImage(int index, const TBitmap& bmp)
{
    if (index < 0 || index >= LayerCount || bmp.Empty())
        return false;
    return Attempt([&] {
        // Both planes are replaced together, so they keep the same size. The layer's name, mask
        // and position stay as they are.
        SetPlanes(Layers[index], PlanesOf(bmp));
        return CanDraw = true;
    });
}

bool TqzImageVcl::DrawBitmapToLayer(int index, const TBitmap& srcbmp, int Vx, int Vy)
{
    if (index < 0 || index >= LayerCount || srcbmp.Bits() != 32)
        return false;
    TqzLayer& layer = Layers[index];
    // The overlap in the layer's coordinates; subtracting Vx and Vy leads back to the source.
    // Either offset may be negative.
    const TRect box = Intersection(srcbmp.Box().Moved(Vx, Vy), layer.Data.Box());
    for (int y = box.top; y < box.bottom; ++y) {
        for (int x = box.left; x < box.right; ++x) {
            const TPixel32 source = srcbmp.Pixels32(y - Vy)[x - Vx];
            TPixel& pixel = layer.Data.Pixels(y)[x];
            pixel = Toward(pixel, WithoutAlpha(source), source.a / 255.0);
            uint8_t& mark = layer.mark8.Row(y)[x];
            // Alpha adds up and stops at 255: 200 under a source alpha of 100 gives 255, not 300.
            mark = Clamp255(mark + source.a);
        }
    }
    return true;
}

bool TqzImageVcl::LayerAssignGif(int index, const TGIFImage& SrcGif)
{
    // PlanesOf reads the first frame, so a GIF without frames is turned away here.
    if (index < 0 || index >= LayerCount || SrcGif.Frames.empty())
        return false;
    return Attempt([&] {
        TqzLayer& layer = Layers[index];
        SetPlanes(layer, PlanesOf(SrcGif));
        layer.AC = layer.nType = layer.nState = 0;
        layer.UseMark = false;
        layer.Mark = {};
        layer.nShow = true;
        return CanDraw = true;
    });
}

bool TqzImageVcl::LayerAssignFile(int index, const QString& filename)
{
    return Attempt([&] {
        if (isGiffile(filename)) {
            const auto gif = ReadGifFile(filename);
            return gif && LayerAssignGif(index, *gif);
        }
        const auto picture = LayerPicture(filename);
        return picture && SetLayerImage(index, *picture);
    });
}

bool TqzImageVcl::InsertLayer1(int Index, const TBitmap& Srcbmp)
{
    // Index names the layer below the new one, and -1 puts it at the bottom. The range is tested
    // against the count before the layer is added, and nothing is moved if adding fails.
    return Index >= -1 && Index < LayerCount && AddLayerFromBitmap(Srcbmp) && PlaceNewest(*this, Index + 1);
}

bool TqzImageVcl::InsertLayerFromfile(int index, const QString& filename)
{
    return index >= -1 && index < LayerCount && AddLayerFromFile(filename) && PlaceNewest(*this, index + 1);
}
