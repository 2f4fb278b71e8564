/*
 * Helpers that crop, scale, load, search and combine the pictures of frames. Those that work on
 * TPixel need 24 bits: given another depth, they convert a copy and call themselves once more with
 * it. FindCor serves the search for a key colour that a picture lacks, and CopyBmpExceptColor uses
 * such a key to leave clear pixels out.
 */
#include "animation/pictures.h"

#include "codecs/pictures.h"
#include "platform/memory.h"
#include "platform/palette.h"
#include "raster/resample.h"

#include <algorithm>

namespace kvatmake
{
TBitmap In24Bits(TBitmap bmp)
{
    bmp.SetBits(24);
    return bmp;
}

TBitmap Cropped(const TBitmap& bmp, const TRect& box)
{
    return In24Bits(PartOf(bmp, box));
}

TBitmap Resampled(const TBitmap& src, TSize size, int threads)
{
    if (src.Bits() != 24)
        return Resampled(In24Bits(src), size, threads);
    TBitmap dst;
    RequireMemory(ReduceBmpBest(src, dst, size.width, size.height, {threads, {}, {}}));
    return dst;
}

std::optional<TBitmap> LoadPictureFile(const QString& path)
{
    TBitmap bmp;
    // A file that loads as an empty picture counts as a failure too.
    if (!LoadImageFile(path, bmp) || bmp.Empty())
        return {};
    return OnWhite(std::move(bmp));
}

bool GetKSFS(const TBitmap& src)
{
    constexpr int FewCodes = 360;
    if (src.Bits() < 24)
        return false;
    // One flag for each colour cut to four bits a channel, 16 * 16 * 16 = 4096. The bytes 0x12,
    // 0x34, 0x56 of a pixel give the code 0x135, so colours that differ only in the low bits count
    // once.
    std::array<bool, 4096> seen{};
    int codes = 0;
    const int step = src.Bits() / 8;
    // More than 360 codes settle the answer, so the remaining rows are not read.
    for (int y = 0; y < src.Height() && codes <= FewCodes; ++y)
        for (const uint8_t *p = src.Row(y), *end = p + src.RowBytes(); p < end; p += step)
            codes += !std::exchange(seen[p[2] >> 4 | (p[1] >> 4) << 4 | (p[0] >> 4) << 8], true);
    return codes > FewCodes;
}

TPoint FindCor(const TBitmap& bmp, TColor color)
{
    if (bmp.Bits() != 24)
        return FindCor(In24Bits(bmp), color);
    for (int y = 0; y < bmp.Height(); ++y) {
        const TPixel *row = bmp.Pixels(y), *end = row + bmp.Width();
        if (const TPixel* found = std::find(row, end, PixelOf(color)); found != end)
            return {int(found - row), y};
    }
    // Callers test for x < 0 to learn that the colour does not occur.
    return {-1, -1};
}

// In the order in which they are tried.
constexpr TColor KeyColors[] = {ColorOf(0, 0, 0),       ColorOf(255, 255, 255), ColorOf(255, 0, 0),
                                ColorOf(0, 255, 0),     ColorOf(0, 0, 255),     ColorOf(255, 255, 0),
                                ColorOf(255, 0, 255),   ColorOf(0, 255, 255),   ColorOf(128, 128, 128),
                                ColorOf(128, 128, 0),   ColorOf(128, 0, 128),   ColorOf(0, 128, 128),
                                ColorOf(192, 0, 0),     ColorOf(0, 192, 0),     ColorOf(0, 0, 192),
                                ColorOf(192, 192, 0),   ColorOf(192, 0, 192),   ColorOf(0, 192, 192),
                                ColorOf(192, 192, 192), ColorOf(192, 128, 128), ColorOf(128, 0, 192)};

std::optional<TColor> UnusedKeyColor(const TBitmap& bmp)
{
    const auto key = std::ranges::find_if(KeyColors, [&](TColor color) { return FindCor(bmp, color).x < 0; });
    // When all the listed colours occur in the picture there is no key, and the caller must cope
    // without one.
    return key == std::end(KeyColors) ? std::nullopt : std::optional(*key);
}

TColor UnusedColor(const TBitmap& bmp, TColor wanted)
{
    std::vector<bool> used(ColorCount);
    for (int y = 0; y < bmp.Height(); ++y)
        for (int x = 0; x < bmp.Width(); ++x)
            used[bmp.Color(x, y)] = true;
    // The :: is needed: the function of the same name in this namespace hides the global one.
    return ::UnusedColor(used, wanted);
}

void CopyBmpExceptColor(const TBitmap& src, TBitmap& dst, TColor key, int left, int top)
{
    if (src.Bits() != 24)
        return CopyBmpExceptColor(In24Bits(src), dst, key, left, top);
    // The box is in coordinates of dst, clipped to both pictures, so nothing is read or written
    // outside them. With left = -3, column 0 of dst takes column 3 of src. dst itself must have 24
    // bits.
    const TRect box = Intersection(src.Box().Moved(left, top), dst.Box());
    const TPixel clear = PixelOf(key);
    for (int y = box.top; y < box.bottom; ++y) {
        const TPixel* const from = src.Pixels(y - top);
        TPixel* const to = dst.Pixels(y);
        for (int x = box.left; x < box.right; ++x)
            if (from[x - left] != clear)
                to[x] = from[x - left];
    }
}

QStringList PlacementNames()
{
    // The order must match Halves in Placed, since a placement is an index into both.
    return {"正中央", "左上角", "左边", "左下角", "底边", "右下角", "右边", "右上角", "顶边"};
}

TPoint Placed(int placement, TSize picture, TSize canvas)
{
    // How many halves of the free space lie to the left of and above the picture. For a width of
    // 40 on a canvas of 100, 1 gives 30 and 2 gives 60. A picture larger than the canvas gets a
    // negative place.
    constexpr TPoint Halves[] = {{1, 1}, {0, 0}, {0, 1}, {0, 2}, {1, 2}, {2, 2}, {2, 1}, {2, 0}, {1, 0}};
    const TPoint halves = Halves[placement];
    return {(canvas.width - picture.width) * halves.x / 2, (canvas.height - picture.height) * halves.y / 2};
}
}
