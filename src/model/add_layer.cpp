#include "model/document.h"
#include "platform/numbers.h"

#include <new>

namespace
{
struct TPlanes
{
    TkvBitmapEx Data, mark8;
};

// Any bitmap as the planes of a layer: only 32 bits bring an alpha.
TPlanes PlanesOf(const TBitmap& bmp)
{
    if (bmp.Bits() != 32) {
        TBitmap colors = bmp;
        colors.SetBits(24);
        TBitmap alpha = TBitmap::Raw(bmp.Width(), bmp.Height(), 8);
        alpha.Fill(255);
        return {std::move(colors), std::move(alpha)};
    }
    TBitmap colors = TBitmap::Raw(bmp.Width(), bmp.Height(), 24),
            alpha = TBitmap::Raw(bmp.Width(), bmp.Height(), 8);
    for (int y = 0; y < bmp.Height(); ++y) {
        const TPixel32* const source = bmp.Pixels32(y);
        TPixel* const pixels = colors.Pixels(y);
        uint8_t* const mark = alpha.Row(y);
        for (int x = 0; x < bmp.Width(); ++x) {
            pixels[x] = {source[x].b, source[x].g, source[x].r};
            mark[x] = source[x].a;
        }
    }
    return {std::move(colors), std::move(alpha)};
}

// One pass over the stack from the bottom: a name below an equal number may repeat.
QString NameForNewLayer(const TqzImageVcl& img)
{
    const auto name = [](int number) { return QStringLiteral("图层 %1").arg(number); };
    int number = 1;
    for (int i = 0; i < img.LayerCount; ++i)
        if (img.Layers[i].nName == name(number))
            ++number;
    return name(number);
}

bool Append(TqzImageVcl& img, TPlanes planes)
{
    if (img.LayerCount >= MaxLayers || planes.Data.Empty())
        return false;
    TqzLayer layer;
    layer.nName = NameForNewLayer(img);
    layer.Data = std::move(planes.Data);
    layer.mark8 = std::move(planes.mark8);
    img.Layers[img.LayerCount] = std::move(layer);
    img.CurrID = img.LayerCount++;
    img.CanDraw = true;
    return true;
}
}

bool TqzImageVcl::AddLayerFromBitmap(const TBitmap& bmp)
{
    return Attempt([&] { return Append(*this, PlanesOf(bmp)); });
}

bool TqzImageVcl::SetLayerImage(int index, const TBitmap& bmp)
{
    if (index < 0 || index >= LayerCount || bmp.Empty())
        return false;
    return Attempt([&] {
        TPlanes planes = PlanesOf(bmp);
        Layers[index].Data = std::move(planes.Data);
        Layers[index].mark8 = std::move(planes.mark8);
        return CanDraw = true;
    });
}

bool TqzImageVcl::DrawBitmapToLayer(int index, const TBitmap& srcbmp, int Vx, int Vy)
{
    if (index < 0 || index >= LayerCount || srcbmp.Bits() != 32)
        return false;
    TqzLayer& layer = Layers[index];
    const TRect box = Intersection(srcbmp.Box().Moved(Vx, Vy), layer.Data.Box());
    for (int y = box.top; y < box.bottom; ++y) {
        for (int x = box.left; x < box.right; ++x) {
            const TPixel32 source = srcbmp.Pixels32(y - Vy)[x - Vx];
            const double a = source.a / 255.0;
            const auto mixed = [&](int ground, int color) {
                return uint8_t(Round(ground * (1 - a) + color * a));
            };
            TPixel& pixel = layer.Data.Pixels(y)[x];
            pixel = {mixed(pixel.b, source.b), mixed(pixel.g, source.g), mixed(pixel.r, source.r)};
            uint8_t& mark = layer.mark8.Row(y)[x];
            mark = Clamp255(mark + source.a);
        }
    }
    return true;
}
