/*
 * Counts how many pixels have each level of a channel and draws the counts as bars. GetBmpZft
 * picks the pixel type by depth and passes Count a function that extracts the level; DrawZft needs
 * only the filled record.
 */
#include "raster/histogram.h"

#include "platform/canvas.h"
#include "platform/numbers.h"

namespace
{
template <class T, class F> void Count(const TBitmap& bmp, TZFTRcd& zftrcd, F level)
{
    for (int y = 0; y < bmp.Height(); ++y) {
        const T* const row = bmp.RowAs<T>(y);
        for (int x = 0; x < bmp.Width(); ++x)
            ++zftrcd.Cnt[level(row[x])];
    }
}

template <class T> void CountChannel(const TBitmap& bmp, TZFTRcd& zftrcd, uint8_t id)
{
    // Another id counts nothing and leaves the levels at 0.
    if (id == 0)
        Count<T>(bmp, zftrcd, [](T p) { return LumaOf({p.b, p.g, p.r}); });
    else if (id == 1)
        Count<T>(bmp, zftrcd, [](T p) { return p.r; });
    else if (id == 2)
        Count<T>(bmp, zftrcd, [](T p) { return p.g; });
    else if (id == 3)
        Count<T>(bmp, zftrcd, [](T p) { return p.b; });
}
}

bool GetBmpZft(const TBitmap& bmp, uint8_t id, TZFTRcd& zftrcd)
{
    // Set from the size alone, even when no level is counted.
    zftrcd.AllCnt = bmp.Width() * bmp.Height();
    std::fill_n(zftrcd.Cnt.begin(), 256, 0);
    if (bmp.Bits() == 8)
        Count<uint8_t>(bmp, zftrcd, [](uint8_t value) { return value; });
    else if (bmp.Bits() == 24)
        CountChannel<TPixel>(bmp, zftrcd, id);
    else if (bmp.Bits() == 32 && id == 4)
        Count<TPixel32>(bmp, zftrcd, [](TPixel32 p) { return p.a; });
    else if (bmp.Bits() == 32)
        CountChannel<TPixel32>(bmp, zftrcd, id);
    return true;
}

bool DrawZft(TBitmap& bmp, const TZFTRcd& zftrcd, uint8_t id)
{
    // Leaving at 0 also avoids the division below.
    const int max = *std::max_element(zftrcd.Cnt.begin(), zftrcd.Cnt.begin() + 256);
    if (max == 0)
        return false;
    // With a height of 110 and a maximum of 50 the scale is 2: a count of 25 reaches up to y = 60,
    // the maximum to 10.
    const double scale = (bmp.Height() - 10) / double(max);
    TCanvas canvas(bmp);
    for (int x = 0; x < 256; ++x) {
        // Each bar has the colour of its own level, grey for 4. Other ids keep the canvas's pen.
        if (id >= 1 && id <= 4)
            canvas.Pen.Color =
                ColorOf(id == 1 || id == 4 ? x : 0, id == 2 || id == 4 ? x : 0, id >= 3 ? x : 0);
        canvas.MoveTo(x, bmp.Height());
        canvas.LineTo(x, Round(bmp.Height() - zftrcd.Cnt[x] * scale));
    }
    return true;
}
