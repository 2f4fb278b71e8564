/*
 * Tints a layer with a grey picture by blending between two colours. PaintClouds first gets a
 * picture at least as large as the layer, then works out a colour for each of the 256 grey
 * samples, so that the pixel loop only has to look them up. One lambda writes colour and alpha on
 * both routes: selected pixels bring their own mask value, a whole layer is painted in bands with
 * 255.
 */
#include "adjust/clouds.h"

#include "codecs/pictures.h"
#include "model/blend.h"
#include "model/selection.h"
#include "platform/files.h"
#include "platform/numbers.h"
#include "raster/resample.h"

// On failure `bitmap` keeps what it held.
bool LoadCloudPicture(int id, TBitmap& bitmap)
{
    auto picture = LoadPicture(ContentRootPath() + QString("Clouds/%1.jpg").arg(id));
    if (!picture || picture->Empty())
        return false;
    bitmap = OnWhite(std::move(*picture));
    return true;
}

// The part of a picture that covers an area of this size. A picture that is too small is enlarged; repeated,
// it would look like wallpaper.
static TBitmap Covering(const TBitmap& picture, const TRect& area)
{
    // The larger ratio decides: a 512 x 512 picture on a 1024 x 300 layer is doubled, and the
    // lower part is cut off.
    const double scale =
        std::max(double(area.Width()) / picture.Width(), double(area.Height()) / picture.Height());
    if (scale <= 1)
        return picture;
    TBitmap part = TBitmap::Raw(area.Width(), area.Height());
    ResamplePartBicubic24(part,
                          {0, 0, std::max(area.Width(), Round(picture.Width() * scale)),
                           std::max(area.Height(), Round(picture.Height() * scale))},
                          picture);
    return part;
}

void PaintClouds(TqzImageVcl& img, int index, const TBitmap& picture, TColor fore, TColor back,
                 bool difference)
{
    // For each sample, blue, green and red.
    std::array<std::array<double, 3>, 256> colors;
    // Sample 0 gives `fore` and 255 gives `back`; 51 gives a fifth of `back` and four fifths of
    // `fore`.
    for (int sample = 0; sample < 256; ++sample) {
        const auto mixed = [S = sample / 255.0](int front, int behind) {
            return behind * S + front * (1 - S);
        };
        colors[sample] = {mixed(BlueOf(fore), BlueOf(back)), mixed(GreenOf(fore), GreenOf(back)),
                          mixed(RedOf(fore), RedOf(back))};
    }
    TqzLayer& layer = img.Layers[index];
    const TBitmap clouds = Covering(picture, layer.Data.Box());
    const auto paint = [&](int x, int y, uint8_t selected) {
        const double m = selected / 255.0;
        const auto& K = colors[clouds.Pixel(x, y).r];
        uint8_t* const pixel = layer.Data.Row(y) + 3 * x;
        uint8_t& alpha = layer.mark8.Row(y)[x];
        // Uses the alpha from before this stroke, so alpha may only be written after the colours.
        const double share = ShareOver(m, selected, alpha);
        for (int c = 0; c < 3; ++c)
            pixel[c] = uint8_t(difference ? std::abs(pixel[c] - RoundInRange(K[c] * m))
                                          : RoundInRange(pixel[c] * (1 - share) + K[c] * share));
        // An alpha of 100 under a mask of 51 becomes 80 + 51 = 131.
        if (!difference)
            alpha = uint8_t(RoundInRange(alpha * (1 - m) + 255 * m));
    };
    if (img.SelRgn.nSeled)
        return EachSelected(img, {layer.lx, layer.ly}, layer.Data, paint);
    RunBands(layer.Height(), img.Threads(), [&](int first, int last) {
        for (int y = first; y < last; ++y)
            for (int x = 0; x < layer.Width(); ++x)
                paint(x, y, 255);
    });
}
