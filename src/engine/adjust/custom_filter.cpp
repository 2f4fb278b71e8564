#include "adjust/adjust.h"
#include "adjust/frame.h"

namespace
{
constexpr int Reach = 3; // of the window of 7 x 7

// The sums are exact: double holds whole numbers of this size.
KV_FAST void AddWeighted(double* __restrict sums, const uint8_t* values, int count, double weight)
{
    for (int i = 0; i < count; ++i)
        sums[i] += values[i] * weight;
}

// Divides the sums and adds the offset. The fraction of the quotient is dropped first.
KV_FAST void Scale(const double* sums, uint8_t* __restrict made, int count, double divisor, int offset)
{
    constexpr double most = 1 << 30; // neither part can leave the range of int
    for (int i = 0; i < count; ++i) {
        const double quotient = sums[i] / divisor;
        const int value = int(quotient > most ? most : quotient < -most ? -most : quotient) + offset;
        made[i] = value < 0 ? 0 : value > 255 ? 255 : value;
    }
}

// The weights apply to the pixels as the matrix shows them, not mirrored.
auto Filtered(const TMatrixRcd& matrix)
{
    return [=](const TRun& run) {
        double sums[3 * PixelRun]{};
        TPixel line[PixelRun + 2 * Reach];
        for (int row = 0; row < 7; ++row) {
            if (!matrix.nLineScan[row])
                continue;
            CopyNearest(run.source, run.x - Reach, run.y + row - Reach, run.count + 2 * Reach, line);
            for (int column = 0; column < 7; ++column)
                if (const int weight = matrix.nValue[7 * row + column])
                    AddWeighted(sums, &line[column].b, 3 * run.count, weight);
        }
        Scale(sums, &run.made->b, 3 * run.count, matrix.nDivValue,
              Clamp(matrix.nAddValue, -(1 << 30), 1 << 30));
        for (int i = 0; i < run.count; ++i) {
            const TPixel made = run.made[i], old = run.old[i];
            run.made[i] = {matrix.nBlue ? made.b : old.b, matrix.nGreen ? made.g : old.g,
                           matrix.nRed ? made.r : old.r};
        }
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
    if (!matrix.nRed && !matrix.nGreen && !matrix.nBlue)
        return Begin(img, index, PixelsOf(img, index), reach);
    return matrix.nDivValue != 0 && Attempt([&] {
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
