/*
 * Blurs the planes of a layer, and sharpens, filters or smooths its pixels by setting them against
 * a blurred copy of the source. That copy is finished before the layer is written, and the threads
 * that recompute the pixels share it for reading. GaussianBlur swaps in whole planes and therefore
 * mixes in the selection itself, while the other effects go pixel by pixel through the frames.
 */
#include "adjust/gaussian.h"

#include "adjust/frame.h"
#include "raster/blur.h"

#include <span>

namespace
{
// The picture is taken by value because the blur works in place, so the caller's plane stays
// intact for the later mix or comparison.
TBitmap Blurred(const TqzImageVcl& img, TBitmap picture, double radius)
{
    (picture.Bits() == 8 ? GaussBlur8Wide : GaussBlur24)(picture, radius, img.Threads());
    return picture;
}

// Whether the plane has edges. Blurring an opaque one would make it slightly transparent.
bool Mask8NeedsBlur(const TBitmap& alpha)
{
    // Stops at the first row where more than 200 values lie strictly between 0 and 255, or where
    // both extremes occur more than 30 times. A plane that is 255 throughout reaches neither limit
    // and answers false.
    qint64 clear = 0, opaque = 0;
    for (int y = 0; y < alpha.Height(); ++y) {
        int none = 0, full = 0;
        for (const uint8_t value : std::span(alpha.Row(y), alpha.Width())) {
            none += value == 0;
            full += value == 255;
        }
        clear += none;
        opaque += full;
        if ((y + 1LL) * alpha.Width() - clear - opaque > 200 || (clear > 30 && opaque > 30))
            return true;
    }
    return false;
}

// Each channel becomes exact(source, blurred). The selection mixes that value before it is clamped.
template <class F>
bool AgainstBlur(TqzImageVcl& img, int index, const TBitmap& source, double radius, bool selected,
                 const F& exact)
{
    // The mix has to come before the clamp. With s = 250 and b = 50 a high pass gives 327; at a
    // share of one half that is 288.5 and ends at 255, whereas clamping first would give 252.5.
    return Attempt([&] {
        const TBitmap blurred = Blurred(img, source, radius);
        const auto pixels = [&](const auto& channel) {
            return [&](const TSpot& spot) {
                const TPixel s = spot.from, b = blurred.Pixel(spot.x, spot.y);
                const double share = float(spot.mask / 255.0);
                return TPixel{channel(s.b, b.b, share), channel(s.g, b.g, share), channel(s.r, b.r, share)};
            };
        };
        const auto whole = [&](int s, int b, double) { return Clamp255(RoundInRange(exact(s, b))); };
        const auto mixed = [&](int s, int b, double share) {
            return Clamp255(RoundInRange(exact(s, b) * share + s * (1 - share)));
        };
        // UnderMask writes the answer as it is, because `mixed` has already applied the share;
        // OnSelection would apply it a second time. Where the share is 0 the layer gets the
        // source's value.
        return selected ? UnderMask(img, index, source, pixels(mixed))
                        : OnLayer(img, index, source, pixels(whole));
    });
}

// The edges in the red channel. Neighbours in the first row and column count as equal to the pixel itself.
TBitmap EdgeMap(const TBitmap& source, int threads)
{
    const int width = source.Width(), height = source.Height();
    TBitmap edges = TBitmap::Raw(width, height, 8);
    RunBands(height, threads, [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            // Row 0 is never visited as a neighbour. Leaving out a neighbour adds nothing to the
            // sum, just as an equal one would; the left column is handled the same way.
            const int top = std::max(y - 1, 1), bottom = std::min(y + 1, height - 1);
            for (int x = 0; x < width; ++x) {
                const int centre = source.Pixel(x, y).r, left = std::max(x - 1, 1),
                          right = std::min(x + 1, width - 1);
                int above = 0; // by how much the neighbours exceed the centre
                for (int j = top; j <= bottom; ++j)
                    for (int i = left; i <= right; ++i)
                        above += source.Pixel(i, j).r - centre;
                // Flat areas come out as 0: at a level of 100 the sum is 0 and -100 is clamped.
                // One neighbour of 130 beside a centre of 100 gives 4 * 30 - 100 = 20, so edges
                // show on their darker side.
                edges.Row(y)[x] = Clamp255(4 * above - centre); // neighbours weigh 4, the centre -33
            }
        }
    });
    return edges;
}
}

// No frame checks the selection here, so the function does it before any work.
bool GaussianBlur(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcmark, double radius,
                  bool selected)
{
    return Fits(img, index, srcbmp, srcmark) && (!selected || img.SelRgn.nSeled) && Attempt([&] {
               TqzLayer& layer = img.Layers[index];
               const auto made = [&](const TBitmap& plane) {
                   TBitmap blurred = Blurred(img, plane, radius);
                   // The plane mixed in is the source, so unselected places go back to the source
                   // and not to what the layer held.
                   if (selected)
                       MixSelected(img, {layer.lx, layer.ly}, plane, blurred);
                   return blurred;
               };
               TBitmap colors = made(srcbmp);
               // An alpha plane without edges is taken over from the source unblurred. The new
               // colours wait in a local until this is done, so a blur that fails leaves both
               // planes of the layer as they were.
               layer.mark8 = Mask8NeedsBlur(srcmark) ? made(srcmark) : srcmark;
               layer.Data = std::move(colors);
               return true;
           });
}

bool HighPass(TqzImageVcl& img, int index, const TBitmap& srcbmp, double radius, bool selected)
{
    // A pixel equal to its blur becomes 127, and s = 200 over b = 150 becomes 177.
    return AgainstBlur(img, index, srcbmp, radius, selected, [](int s, int b) { return s - b + 127.0; });
}

bool UnsharpMask(TqzImageVcl& img, int index, const TBitmap& srcbmp, int amount, double radius, int threshold,
                 bool selected)
{
    // The factor 0.99 keeps 1 - c above zero at the full amount of 255.
    const double c = float(amount / 255.0 * 0.99);
    return AgainstBlur(img, index, srcbmp, radius, selected, [=](int s, int b) {
        // This equals s + (s - b) * c / (1 - c). With an amount of 128, c is about 0.497, and s =
        // 120 over b = 100 becomes 140.
        return std::abs(s - b) >= threshold ? (s - b * c) / (1 - c) : s;
    });
}

bool SmartBlur(TqzImageVcl& img, int index, const TBitmap& srcbmp, double EdgesV, double OtherV,
               bool selected)
{
    return Fits(img, index, srcbmp) && Attempt([&] {
               TBitmap edges = EdgeMap(srcbmp, img.Threads());
               GaussBlurMask8(edges, EdgesV, img.Threads()); // reaches as far as the blur of a colour channel
               const TBitmap blurred = Blurred(img, srcbmp, OtherV);
               return On(selected ? AlignedSelection : WholeLayer, img, index, srcbmp,
                         [&](const TSpot& spot) {
                             // Any trace left by the blur of the edge map counts as near an edge,
                             // so a larger EdgesV widens the zone. With s = 200 and b = 100 the
                             // result is 175 inside it and 112 outside.
                             const int kept = edges.Row(spot.y)[spot.x] > 0 ? 6 : 1; // eighths of the source
                             const auto mix = [=](int s, int b) {
                                 return uint8_t((kept * s + (8 - kept) * b) / 8);
                             };
                             const TPixel s = spot.from, b = blurred.Pixel(spot.x, spot.y);
                             return TPixel{mix(s.b, b.b), mix(s.g, b.g), mix(s.r, b.r)};
                         });
           });
}
