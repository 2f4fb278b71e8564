/*
 * Builds small documents with random layers from one seeded generator, and supplies the checks for
 * comparing two renderings of them. Picture adds layers through Add, which makes either an
 * adjustment or a soft-coloured bitmap with up to two effects. Whatever sets a blend mode gets it
 * from Mode, so a finished document passes BlendsAlike. Each draw moves the same generator on, so
 * an added or removed draw changes all that follows for a seed.
 */
#include "support/random_layers.h"

#include "layerstyle/layer_style.h"
#include "model/adjustments.h"
#include "model/blend.h"

std::unique_ptr<TqzImageVcl> TRandomLayers::Picture(TColor ground)
{
    auto img = std::make_unique<TqzImageVcl>();
    img->PicWidth = 48;
    img->PicHeight = 36;
    img->BackType = 1;
    img->backColor = ground;
    for (int n = 1 + Below(4); n > 0; --n)
        Add(*img);
    return img;
}

TqzLayer& TRandomLayers::Add(TqzImageVcl& img)
{
    // The old count becomes the index of the new layer and also CurrID, which AddEffect reads to
    // find its target.
    TqzLayer& layer = img.Layers[img.CurrID = img.LayerCount++];
    layer.Transparency = Chance(50) ? 1 : Below(101) / 100.0;
    layer.nShow = !Chance(10);
    if (Chance(15)) {
        // An adjustment gets no blend mode here, and BlendsAlike does not look at its AC.
        layer.nType = uint8_t(lkInvert + Below(8));
        SetBrightContrastSet(layer, {.Contrast = Below(100), .Brightness = Below(100)});
        // The first value is at most 49 and the third at least 206, the last two at most 89 and at
        // least 166, so neither pair can cross.
        if (layer.nType == lkLevels)
            SetLevelsSet(layer, {.All = {Below(50), 128, 255 - Below(50), Below(90), 255 - Below(90)}});
        else if (layer.nType == lkCurve)
            SetCurvesSet(layer, {});
    } else {
        layer.Data = Soft(20 + Below(40), 20 + Below(30), 24);
        layer.mark8 = Soft(layer.Width(), layer.Height(), 8);
        // Even the smallest bitmap, 20 x 20 at -12, -8, keeps 8 columns and 12 rows on the canvas,
        // while larger offsets let it overhang at the right or bottom.
        layer.lx = Below(30) - 12;
        layer.ly = Below(20) - 8;
        layer.AC = Mode();
        layer.nType = uint8_t(Below(3));
        layer.nNotStyleTm = Chance(20);
        for (int n = Below(3); n > 0; --n)
            AddEffect(img);
    }
    layer.UseMark = Chance(30);
    // This mask has the size of the canvas, not of the layer, and adjustments can get one too.
    if (layer.UseMark)
        layer.Mark = Soft(48, 36, 24);
    return layer;
}

uint8_t TRandomLayers::Mode()
{
    int mode = Chance(30) ? bmNormal : Below(bmCount);
    // Draws again until the mode is allowed, so the excluded ones never leave this method.
    while (!BlendsAlike(mode))
        mode = Below(bmCount);
    return uint8_t(mode);
}

// A plane whose values grow slowly from 0 or less to 255 or more.
TBitmap TRandomLayers::Soft(int width, int height, int bits)
{
    TBitmap picture(width, height, bits);
    const int channels = bits / 8;
    for (int c = 0; c < channels; ++c) {
        const int right = Below(21) - 10, down = Below(21) - 10, first = Below(512) - 128;
        // The clamp must come before the cast: 250 + 10 * 1 gives 255, where the cast alone would
        // wrap 260 to 4.
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                picture.Row(y)[x * channels + c] = uint8_t(std::clamp(first + right * x + down * y, 0, 255));
    }
    return picture;
}

void TRandomLayers::AddEffect(TqzImageVcl& img)
{
    // Two calls for one layer may pick the same effect, so it can end up with fewer kinds than
    // calls.
    const int index = img.CurrID, size = 1 + Below(6), angle = Below(7) - 3;
    const uint8_t mode = Mode(), percent = uint8_t(Below(101));
    const TColorListRcd colors[] = {{Color(), 0, 1}, {Color(), 0, 1}};
    TqzLayer& layer = img.Layers[index];
    switch (Below(9)) {
    case 0:
        SetLayerProjection1(img, index, mode, percent, angle, 3, 0, size, Color(), {});
        break;
    case 1:
        SetLayerInnerProjection(img, index, mode, percent, angle, 3, 0, size, Color(), {});
        break;
    case 2:
        SetLayerOutLight(img, index, mode, percent, 0, size, Color(), {});
        break;
    case 3:
        SetLayerInnerLight(img, index, mode, percent, 0, size, Color(), {});
        break;
    case 4:
        // The style is not among the arguments, so it is written to the layer itself. The two
        // modes are drawn separately.
        layer.nInnerBevelSet.nStyle = uint8_t(Below(2));
        SetLayerInnerBevel(img, index, mode, Mode(), percent, 70, angle, 2, 0, size, Color(), Color(), {});
        break;
    case 5:
        layer.nDrawFrameSet.nFillStyle = uint8_t(Below(3));
        SetLayerDrawFrame(img, index, mode, percent, 0, size, Color(), {});
        if (Chance(50))
            SetLayerShadeFrameBmp(img, index, 1, colors, false, 0);
        break;
    case 6:
        SetLayerShade(img, index, mode, percent, 0, colors, false, 0);
        break;
    case 7:
        SetLayerDesign(img, index, mode, percent, Soft(7, 5, Chance(50) ? 32 : 24));
        break;
    default:
        layer.nColorAdd = true;
        layer.nColorAddSet.nMode = mode;
        layer.nColorAddSet.nColor = Color();
        layer.nColorAddSet.nTransparency = percent;
    }
}

bool BlendsAlike(int mode)
{
    return mode != bmAnd && mode != bmInverseAdd && mode != bmLinearLight && mode != bmDissolve;
}

bool BlendsAlike(const TqzImageVcl& img)
{
    // A mode counts only while its flag is set, so leftovers of an effect that is off do no harm.
    // The bevel has two modes and needs two pairs; a new effect needs its own pair here, or its
    // mode goes unchecked.
    return std::all_of(img.Layers, img.Layers + img.LayerCount, [](const TqzLayer& l) {
        const std::pair<bool, int> modes[] = {{!l.IsAdjustment(), l.AC},
                                              {l.nProjection, l.nProjectionset.nMode},
                                              {l.nInnerProjection, l.nInnerProjectionSet.nMode},
                                              {l.nOutLight, l.nOutLightSet.nMode},
                                              {l.nInnerLight, l.nInnerLightSet.nMode},
                                              {l.nInnerBevel, l.nInnerBevelSet.nHighMode},
                                              {l.nInnerBevel, l.nInnerBevelSet.nDarkMode},
                                              {l.nDrawFrame, l.nDrawFrameSet.nMode},
                                              {l.nColorAdd, l.nColorAddSet.nMode},
                                              {l.nShadeAdd, l.nShadeAddSet.nMode},
                                              {l.nDesignAdd, l.nDesignAddSet.nMode}};
        return std::ranges::all_of(modes, [](auto mode) { return !mode.first || BlendsAlike(mode.second); });
    });
}

double Distance(const TBitmap& a, const TBitmap& b)
{
    // Pictures that differ in size, or are not 24 bits, get the largest possible distance, which
    // fails any comparison with MostRounding.
    if (a.Width() != b.Width() || a.Height() != b.Height() || a.Bits() != 24 || b.Bits() != 24)
        return 255;
    int64_t sum = 0;
    const int count = 3 * a.Width();
    for (int y = 0; y < a.Height(); ++y)
        for (int i = 0; i < count; ++i)
            sum += std::abs(a.Row(y)[i] - b.Row(y)[i]);
    // One channel that is off by 12 in all pixels gives 12 / 3 = 4, already too much for a limit
    // of 4.
    return double(sum) / (count * a.Height());
}
