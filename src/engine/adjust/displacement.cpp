/*
 * Moves the pixels of a layer: as scattered tiles, by an offset, into a cast shadow or by
 * mirroring. Offsets and mirrors work backwards: for each target pixel a function returns the
 * pixel that belongs there, and OnPlanes applies it to colours and alpha. Tiles are copied
 * forwards as rectangles, over gaps that were prepared before. The shadow needs more room than the
 * layer has, so it builds new planes aside and replaces the old ones at the end.
 */
#include "adjust/adjust.h"
#include "adjust/frame.h"
#include "platform/canvas.h"
#include "platform/random.h"

namespace
{
// ---- Tiles

// What shows between the tiles; anything else leaves the picture there.
enum TGaps : uint8_t
{
    FilledGaps,
    InvertedGaps,
    ClearGaps
};

// ---- Offset

// What becomes of the area that the picture leaves; anything else keeps the layer there.
enum TUncovered : uint8_t
{
    Wrapped,
    RepeatedEdge,
    Filled
};

// The remainder of a negative number is negative in C++, so it is lifted by one length: -3 in a
// length of 10 gives 7. `length` must not be 0.
int Wrap(int place, int length)
{
    place %= length;
    return place < 0 ? place + length : place;
}

// The picture moves right and down for positive distances, because each spot reads from `dx`
// pixels further left and `dy` further up. With dx = 4, column 10 shows column 6, and columns 0 to
// 3 are uncovered.
auto Offset(int dx, int dy, TColor color, uint8_t uncovered)
{
    return [=](const TSpot32& spot) {
        const int width = spot.source.Width(), height = spot.source.Height();
        int x = spot.x - dx, y = spot.y - dy;
        if (uncovered == Wrapped) {
            x = Wrap(x, width);
            y = Wrap(y, height);
        } else if (uncovered == RepeatedEdge) {
            x = Clamp(x, 0, width - 1);
            y = Clamp(y, 0, height - 1);
        } else if (!spot.source.Box().Contains(x, y)) {
            // Only the colour is filled in; the alpha at this spot remains, so transparent places
            // stay transparent.
            return uncovered == Filled ? TPixel32{BlueOf(color), GreenOf(color), RedOf(color), spot.old.a}
                                       : spot.old;
        }
        return spot.source.Pixels32(y)[x];
    };
}

// ---- Cast shadow

// A pixel of the picture on its shadow, which is subtracted from the colour instead of lying below it.
TPixel32 OnShadow(TPixel32 shadow, TPixel color, uint8_t alpha)
{
    // Any alpha above 0 takes the subtraction in full, without weighting by alpha. A colour of 200
    // over a shadow of 50 gives 150, and alphas of 200 and 100 add up to 300, which is cut to 255.
    if (alpha == 0)
        return shadow;
    return {Clamp255(color.b - shadow.b), Clamp255(color.g - shadow.g), Clamp255(color.r - shadow.r),
            Clamp255(alpha + shadow.a)};
}

// What the shadow is for each alpha of the picture.
std::array<TPixel32, 256> Shadows(TColor color, double opacity)
{
    std::array<TPixel32, 256> shadows;
    // `opacity` runs from 0 to 1, so that the product fits into a byte.
    const uint8_t full = Round(opacity * 255);
    for (int m = 0; m < 256; ++m) {
        // With an opacity of 0.5, `full` is 128. A picture alpha of 128 then gives a shadow alpha
        // of 64, and a colour channel of 200 is stored as 50, already multiplied by its share.
        // OnShadow can therefore subtract it directly.
        const uint8_t alpha = Round(m / 255.0 * full);
        const double share = alpha / 255.0;
        shadows[m] = {uint8_t(Round(BlueOf(color) * share)), uint8_t(Round(GreenOf(color) * share)),
                      uint8_t(Round(RedOf(color) * share)), alpha};
    }
    return shadows;
}
}

// Later tiles cover earlier ones.
bool LayertoPinTie(TqzImageVcl& img, int index, const TBitmap& srcbmp, int value, double rl, TColor Cor,
                   uint8_t opn)
{
    // `value` is the number of tiles along each side. 100 pixels in 3 parts make tiles of 33 and a
    // fourth one of a single pixel. If there are more parts than pixels, the size becomes 0 and
    // the call is refused, since the loops below would not advance.
    const int width = value > 0 ? srcbmp.Width() / value : 0,
              height = value > 0 ? srcbmp.Height() / value : 0;
    if (!Fits(img, index, srcbmp) || width == 0 || height == 0)
        return false;
    return Attempt([&] {
        TqzLayer& layer = img.Layers[index];
        // The tiles are read from copies because the layer is overwritten meanwhile, and `srcbmp`
        // may be the layer's own bitmap.
        const TBitmap source = srcbmp, alpha = layer.mark8;
        if (opn == InvertedGaps && !LayerToNotRGB(img, index, true, true, true))
            return false;
        if (opn == FilledGaps)
            layer.Data.FillColor(Cor);
        if (opn == ClearGaps)
            layer.mark8.Fill(0);
        SeedRandom();
        // The farthest shift as a share of the tile size. Subtracting two random numbers from the
        // same range lets a tile move either way.
        const int across = Round(width * rl), down = Round(height * rl);
        for (int x = 0; x < source.Width(); x += width) {
            for (int y = 0; y < source.Height(); y += height) {
                const int left = Random(across), right = Random(across), up = Random(down),
                          low = Random(down);
                // Tiles at the right and lower edge are cut to the picture before they are moved,
                // so both rectangles have the same size.
                const TRect tile = Intersection({x, y, x + width, y + height}, source.Box()),
                            place = tile.Moved(right - left, low - up);
                TCanvas(layer.Data).CopyRect(place, source, tile);
                // Alpha travels with the tiles only if the gaps are clear; otherwise the layer
                // keeps its alpha in place.
                if (opn == ClearGaps)
                    TCanvas(layer.mark8).CopyRect(place, alpha, tile);
            }
        }
        return true;
    });
}

// Tiles are laid over the whole layer and mixed with the old pixels afterwards, so the size of the
// selection does not affect the size of a tile.
bool LayertoPinTieWithSelrgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, int value, double rl,
                             TColor Cor, uint8_t opn)
{
    return Fits(img, index, srcbmp) && ThroughSelection(img, index, [&] {
               return LayertoPinTie(img, index, srcbmp, value, rl, Cor, opn);
           });
}

bool LayerToWeiyi(TqzImageVcl& img, int index, const TBitmap& Srcbmp, int Vx, int Vy, TColor Cor, uint8_t Opn)
{
    return OnPlanes(img, index, Srcbmp, AlphaOf(img, index), Offset(Vx, Vy, Cor, Opn));
}

// Only the colours are mixed: the alpha plane moves wherever something is selected.
bool LayerToWeiyiWithSelRgn(TqzImageVcl& img, int index, const TBitmap& Srcbmp, int Vx, int Vy, TColor Cor,
                            uint8_t Opn)
{
    // AlphaOf accepts any index, so this reference can be taken before Fits has checked it.
    const TBitmap& alpha = AlphaOf(img, index);
    if (!Fits(img, index, Srcbmp, alpha) || !Begin(img, index, Srcbmp, AlignedSelection))
        return false;
    const TqzLayer& layer = img.Layers[index];
    const auto offset = Offset(Vx, Vy, Cor, Opn);
    return OnPlanes(img, index, Srcbmp, alpha, [&](const TSpot32& spot) {
        // The mask is looked up in document coordinates, hence the layer's position is added.
        const int mask = MaskAt(img.SelRgn, layer.lx + spot.x, layer.ly + spot.y);
        const TPixel32 old = spot.old, moved = offset(spot);
        return TPixel32{Mixed(old.b, moved.b, mask), Mixed(old.g, moved.g, mask), Mixed(old.r, moved.r, mask),
                        mask ? moved.a : old.a};
    });
}

// The layer grows by the shadow's distance while the picture stays where it was in the document.
// For 100 x 80 pixels with Vx = 5 and Vy = -3 the new planes measure 105 x 83: the picture starts
// at (0, 3), its shadow at (5, 0), and the layer moves up by 3.
bool LayerTouying(TqzImageVcl& img, int Index, const TBitmap& srcbmp, int Vx, int Vy, TColor Cor, double TM)
{
    if (!Fits(img, Index, srcbmp, AlphaOf(img, Index)))
        return false;
    return Attempt([&] {
        TqzLayer& layer = img.Layers[Index];
        // A reference to the old plane, which is read until the last row is done; the new planes
        // may replace it only after the loop.
        const TBitmap& alpha = layer.mark8;
        const auto shadows = Shadows(Cor, TM);
        // The places of the picture and of its shadow in the new layer.
        const TRect picture = srcbmp.Box().Moved(std::max(-Vx, 0), std::max(-Vy, 0)),
                    shadow = srcbmp.Box().Moved(std::max(Vx, 0), std::max(Vy, 0)),
                    all = United(picture, shadow);
        TBitmap colors = TBitmap::Raw(all.right, all.bottom),
                newalpha = TBitmap::Raw(all.right, all.bottom, 8), mask = layer.Mark;
        // A mark in use is redrawn at the picture's new place, so that it still lies on the same
        // pixels.
        if (layer.UseMark) {
            mask = TBitmap(all.right, all.bottom);
            TCanvas(mask).Draw(picture.left, picture.top, layer.Mark);
        }
        std::vector<TPixel32> row(all.right);
        for (int y = 0; y < all.bottom; ++y) {
            for (int x = 0; x < all.right; ++x) {
                row[x] =
                    shadow.Contains(x, y) ? shadows[alpha.Row(y - shadow.top)[x - shadow.left]] : TPixel32();
                if (picture.Contains(x, y))
                    row[x] = OnShadow(row[x], srcbmp.Pixel(x - picture.left, y - picture.top),
                                      alpha.Row(y - picture.top)[x - picture.left]);
            }
            SplitRow(row.data(), colors.Pixels(y), newalpha.Row(y), all.right);
        }
        layer.Data = std::move(colors);
        layer.mark8 = std::move(newalpha);
        layer.Mark = std::move(mask);
        layer.lx -= picture.left;
        layer.ly -= picture.top;
        return true;
    });
}

bool LayerJingxiangH(TqzImageVcl& img, int index)
{
    return OnPlanes(img, index, AcrossRow);
}

bool LayerJingxiangV(TqzImageVcl& img, int index)
{
    return OnPlanes(img, index, AcrossColumn);
}

// Replaces the left half only. In a width of 5, columns 0 and 1 are written and the middle column
// 2 stays.
bool LayerJingXiangHR1(TqzImageVcl& img, int index)
{
    return OnPlanes(img, index, [](const TSpot32& spot) {
        return spot.x < spot.source.Width() / 2 ? AcrossRow(spot) : spot.old;
    });
}

// The counterpart for the right half: rounding up skips the middle column, so a width of 5 has
// columns 3 and 4 written.
bool LayerJingXiangHR2(TqzImageVcl& img, int index)
{
    return OnPlanes(img, index, [](const TSpot32& spot) {
        return spot.x >= (spot.source.Width() + 1) / 2 ? AcrossRow(spot) : spot.old;
    });
}

// Replaces the upper half; with an odd height the middle row stays.
bool LayerJingXiangVR1(TqzImageVcl& img, int index)
{
    return OnPlanes(img, index, [](const TSpot32& spot) {
        return spot.y < spot.source.Height() / 2 ? AcrossColumn(spot) : spot.old;
    });
}

// Replaces the lower half; a height of 7 has rows 4 to 6 written, a height of 6 rows 3 to 5.
bool LayerJingXiangVR2(TqzImageVcl& img, int index)
{
    return OnPlanes(img, index, [](const TSpot32& spot) {
        return spot.y >= (spot.source.Height() + 1) / 2 ? AcrossColumn(spot) : spot.old;
    });
}
