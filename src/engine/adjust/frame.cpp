/*
 * Holds the common steps around an effect on a layer: check the bitmaps, keep the old planes, run
 * the effect and mix the result with the old pixels by the selection's mask. ThroughSelection does
 * this with the whole layer, OnSelectedBox with only a piece that is cut out and put back. Both
 * rely on MixSelected, which works in place on the new pixels. Layer coordinates are turned into
 * document coordinates by the layer's position, because the mask is placed in the document.
 */
#include "adjust/frame.h"

#include "model/selection.h"
#include "model/size.h"

#include <cstring>

// A source larger than the layer is accepted; callers that need equal sizes use the form with an
// alpha plane.
bool Fits(const TqzImageVcl& img, int index, const TBitmap& source)
{
    if (index < 0 || index >= img.LayerCount)
        return false;
    const TBitmap& pixels = img.Layers[index].Data;
    return pixels.Bits() == 24 && source.Bits() == 24 && source.Width() >= pixels.Width() &&
           source.Height() >= pixels.Height();
}

// The first check must come first: it proves the index before the layer is looked up.
bool Fits(const TqzImageVcl& img, int index, const TBitmap& colors, const TBitmap& alpha)
{
    return Fits(img, index, colors) && img.Layers[index].mark8.SameSize(img.Layers[index].Data) &&
           colors.SameSize(img.Layers[index].Data) && alpha.Bits() == 8 && alpha.SameSize(colors);
}

// Refuses before it touches anything; only then may the selection be aligned to the layer, which
// needs a valid index.
bool Begin(TqzImageVcl& img, int index, const TBitmap& source, TReach reach)
{
    if (!Fits(img, index, source) || (reach != WholeLayer && !img.SelRgn.nSeled))
        return false;
    if (reach == AlignedSelection)
        img.RefselRgn(index);
    return true;
}

// The clamped index lets a caller take the reference before any check. An index of -1 gives the
// first layer here, and Fits refuses it afterwards.
const TBitmap& PixelsOf(const TqzImageVcl& img, int index)
{
    return img.Layers[Clamp(index, 0, MaxLayers - 1)].Data;
}

const TBitmap& AlphaOf(const TqzImageVcl& img, int index)
{
    return img.Layers[Clamp(index, 0, MaxLayers - 1)].mark8;
}

// A piece for the whole plane is moved in without copying. Otherwise `area` must lie within the
// plane, and the piece must have its size and the plane's depth.
void Place(TBitmap& plane, const TRect& area, TBitmap piece)
{
    if (area == plane.Box()) {
        plane = std::move(piece);
        return;
    }
    // With 24 bits, a left edge of 10 starts at byte 30.
    const std::size_t bytes = plane.Bits() / 8;
    for (int y = area.top; y < area.bottom; ++y)
        std::memcpy(plane.Row(y) + area.left * bytes, piece.Row(y - area.top), piece.RowBytes());
}

// Each mask value is repeated for three channels, so that the second loop treats all bytes alike.
// `count` must not exceed PixelRun, the room in `masks`.
template <class T>
[[gnu::always_inline]] inline void MixChannels(const TPixel* old, const T* values, const uint8_t* mask,
                                               int count, TPixel* __restrict made)
{
    uint8_t masks[3 * PixelRun];
    for (int i = 0; i < count; ++i)
        masks[3 * i] = masks[3 * i + 1] = masks[3 * i + 2] = mask[i];
    for (int i = 0; i < 3 * count; ++i)
        reinterpret_cast<uint8_t*>(made)[i] =
            Mixed(reinterpret_cast<const uint8_t*>(old)[i], values[i], masks[i]);
}

KV_FAST void MixRun(const TPixel* old, const TPixel* values, const uint8_t* mask, int count, TPixel* made)
{
    MixChannels(old, &values->b, mask, count, made);
}

KV_FAST void MixRun(const TPixel* old, const TExactPixel* values, const uint8_t* mask, int count,
                    TPixel* made)
{
    MixChannels(old, &values->b, mask, count, made);
}

// `made` holds the effect's result and is overwritten with the mixture; `old` must have the same
// size and depth. `place` is where their top left corner lies in the document.
void MixSelected(const TqzImageVcl& img, TPoint place, const TBitmap& old, TBitmap& made)
{
    // The mask's frame in the bitmap's own coordinates: a frame at 50 and a bitmap at 20 give 30,
    // so column 35 reads mask column 5. Pixels outside the frame count as unselected.
    const TRect covered = MaskFrame(img.SelRgn).Moved(-place.x, -place.y);
    const int channels = made.Bits() / 8;
    RunBands(made.Height(), img.Threads(), [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            const uint8_t* from = old.Row(y);
            uint8_t* to = made.Row(y);
            const uint8_t* const mask =
                y >= covered.top && y < covered.bottom ? img.SelRgn.nRgn.Row(y - covered.top) : nullptr;
            for (int x = 0; x < made.Width(); ++x) {
                const int selected =
                    mask && x >= covered.left && x < covered.right ? mask[x - covered.left] : 0;
                for (int i = 0; i < channels; ++i, ++to, ++from)
                    *to = Mixed(*from, *to, selected);
            }
        }
    });
}

// The operation may change the whole layer but must keep its size, since the old planes are read
// row by row beside the new ones.
bool ThroughSelection(TqzImageVcl& img, int index, const std::function<bool()>& operation)
{
    return Begin(img, index, PixelsOf(img, index), AlignedSelection) && Attempt([&] {
               TqzLayer& layer = img.Layers[index];
               const TBitmap colors = layer.Data, alpha = layer.mark8;
               if (!operation())
                   return false;
               MixSelected(img, {layer.lx, layer.ly}, colors, layer.Data);
               MixSelected(img, {layer.lx, layer.ly}, alpha, layer.mark8);
               return true;
           });
}

// The effect works on copies of the box, so the layer stays untouched if it returns false. `index`
// is not checked here.
bool OnBox(TqzImageVcl& img, int index, const TRect& box, const TPlanesEffect& effect)
{
    TqzLayer& layer = img.Layers[index];
    return !box.Empty() && layer.mark8.SameSize(layer.Data) && Attempt([&] {
        const TBitmap colors = PartOf(layer.Data, box, clWhite), alpha = PartOf(layer.mark8, box, clBlack);
        TBitmap newcolors = colors, newalpha = alpha;
        if (!effect(newcolors, newalpha))
            return false;
        // The mask needs the box's place in the document: a layer at 20 with a box at 30 gives 50.
        const TPoint place{layer.lx + box.left, layer.ly + box.top};
        MixSelected(img, place, colors, newcolors);
        MixSelected(img, place, alpha, newalpha);
        Place(layer.Data, box, std::move(newcolors));
        Place(layer.mark8, box, std::move(newalpha));
        return true;
    });
}

// Begin has to run first, as OnBox uses the index unchecked.
bool OnSelectedBox(TqzImageVcl& img, int index, const TPlanesEffect& effect)
{
    return Begin(img, index, PixelsOf(img, index), Selection) &&
           OnBox(img, index, SelectedPart(img, index), effect);
}

// Puts the given planes back and returns false even when that works, so a caller can return it
// directly as its own failure. Without `alpha` the layer's alpha remains.
bool Restore(TqzImageVcl& img, int index, const TBitmap& colors, const TBitmap* alpha)
{
    if (Fits(img, index, colors) && colors.SameSize(img.Layers[index].Data)) {
        Attempt([&] {
            // Both copies are made before either plane is replaced, so running out of memory
            // cannot leave new colours with an old alpha.
            TBitmap oldcolors = colors, oldalpha = alpha ? *alpha : img.Layers[index].mark8;
            img.Layers[index].Data = std::move(oldcolors);
            img.Layers[index].mark8 = std::move(oldalpha);
            return true;
        });
    }
    return false;
}
