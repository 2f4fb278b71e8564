#include "adjust/adjust.h"
#include "adjust/frame.h"

namespace
{
struct TTap
{
    int dx, dy;
    int64_t weight;
};

// What the sum of a channel becomes.
uint8_t Scaled(int64_t sum, const TMatrixRcd& matrix)
{
    return std::clamp<int64_t>(sum / matrix.nDivValue + matrix.nAddValue, 0, 255);
}

// The window is laid out as it stands, not mirrored.
auto Filtered(const TMatrixRcd& matrix)
{
    std::vector<TTap> taps;
    for (int i = 0; i < 49; ++i)
        if (matrix.nLineScan[i / 7] && matrix.nValue[i])
            taps.push_back({i % 7 - 3, i / 7 - 3, matrix.nValue[i]});
    return [=](const TSpot& spot) {
        int64_t b = 0, g = 0, r = 0;
        for (const TTap& tap : taps) {
            const TPixel p = Nearest(spot.source, spot.x + tap.dx, spot.y + tap.dy);
            b += p.b * tap.weight;
            g += p.g * tap.weight;
            r += p.r * tap.weight;
        }
        return TPixel{matrix.nBlue ? Scaled(b, matrix) : spot.old.b,
                      matrix.nGreen ? Scaled(g, matrix) : spot.old.g,
                      matrix.nRed ? Scaled(r, matrix) : spot.old.r};
    };
}

TBitmap Greyed(TBitmap bitmap)
{
    for (int y = 0; y < bitmap.Height(); ++y)
        for (TPixel& p : std::span(bitmap.Pixels(y), bitmap.Width()))
            p = Same(LumaOf(p));
    return bitmap;
}

bool Filter(TqzImageVcl& img, int index, const TMatrixRcd& matrix, TReach reach)
{
    const bool writes = matrix.nRed || matrix.nGreen || matrix.nBlue;
    return !(writes && matrix.nDivValue == 0) && Attempt([&] {
        const TBitmap grey = matrix.nHuidu ? Greyed(PixelsOf(img, index)) : TBitmap();
        return On(reach, img, index, matrix.nHuidu ? grey : PixelsOf(img, index), Filtered(matrix));
    });
}
}

bool LayerCustomEffect(TqzImageVcl& img, int index, const TMatrixRcd& Matrix)
{
    return Filter(img, index, Matrix, WholeLayer);
}

bool LayerCustomEffectWithSelrgn(TqzImageVcl& img, int index, const TMatrixRcd& Matrix)
{
    return Filter(img, index, Matrix, Selection);
}
