// Each pixel is the mean of the bicubic samples, one source pixel apart, over the area that it covers.

#include "platform/numbers.h"
#include "platform/threads.h"
#include "raster/resample.h"

#include <algorithm>
#include <array>
#include <new>
#include <vector>

namespace
{
using TTaps = std::array<double, 4>; // the weights of the neighbours -1 to +2

// Where a target pixel starts in the source, and the weights for its first sample. Later samples
// lie whole source pixels further on, so the same taps serve them all.
struct TPlace
{
    int at;
    TTaps taps;
};

// One direction of the resampling.
struct TAxis
{
    // scale has to be declared before whole, which is computed from it. Reducing 10 pixels to 4
    // gives scale 2.5 and whole 2; target pixel 1 starts at 2.5, so at is 2 and t is 0.5.
    TAxis(int length, int newlength) : scale(double(length) / newlength), whole(Trunc(scale))
    {
        for (int i = 0; i < newlength; ++i) {
            const int at = Trunc(i * scale);
            const double t = i * scale - at, u = 1 - t;
            // Cubic convolution weights that add up to 1: at t = 0.5 they are -0.125, 0.625, 0.625
            // and -0.125, at t = 0 only the pixel itself counts.
            places.push_back(
                {at, {-t * (u * u), 1 - (2 * t * t - t * t * t), t * (1 + t - t * t), -t * t * u}});
        }
    }
    // Scale 2.5 takes three samples with weights 1, 1 and 0.5, which add up to scale again. Scale
    // 0.5, an enlargement, takes one sample of weight 0.5.
    int Samples() const { return whole + (scale > whole); }
    // The last sample counts with the part of it that the pixel covers.
    double Weight(int sample) const { return sample == whole ? scale - whole : 1; }

    double scale;
    int whole;
    std::vector<TPlace> places;
};

// The samples of one source row: first sample 0 of every target pixel, then sample 1, and so on.
template <int Channels>
KV_FAST void SampleRow(double* __restrict samples, const uint8_t* row, int width, const TAxis& across)
{
    for (int k = 0; k < across.Samples(); ++k)
        for (const auto& [at, taps] : across.places) {
            const auto pixel = [&](int tap) {
                // Beyond the border the outermost pixel repeats, so rows narrower than four pixels
                // work too.
                return row + Channels * Clamp(at + k + tap - 1, 0, width - 1);
            };
            const uint8_t *const p0 = pixel(0), *const p1 = pixel(1), *const p2 = pixel(2),
                                 *const p3 = pixel(3);
            // Overshoot is kept here; AddSamples limits the values once the vertical taps are
            // applied.
            for (int c = 0; c < Channels; ++c)
                *samples++ = p0[c] * taps[0] + p1[c] * taps[1] + p2[c] * taps[2] + p3[c] * taps[3];
        }
}

KV_FAST void AddSamples(double* __restrict sums, std::array<const double*, 4> rows, size_t count, TTaps taps,
                        double rowweight, double columnweight)
{
    for (size_t i = 0; i < count; ++i) {
        const double value =
            rows[0][i] * taps[0] + rows[1][i] * taps[1] + rows[2][i] * taps[2] + rows[3][i] * taps[3];
        // Negative taps can overshoot: 0, 255, 255, 0 at t = 0.5 gives 318.75. Limiting each
        // sample before it is weighted keeps the mean within 0..255 for StoreMeans.
        const double positive = value > 0 ? value : 0;
        sums[i] += (positive < 255 ? positive : 255) * rowweight * columnweight;
    }
}

KV_FAST void StoreMeans(uint8_t* __restrict row, const double* sums, size_t count, double area)
{
    for (size_t i = 0; i < count; ++i)
        row[i] = uint8_t(RoundInRange(sums[i] / area));
}

template <int Channels>
void ResampleRows(const TBitmap& source, TBitmap& target, const TAxis& across, const TAxis& down, int first,
                  int last)
{
    // SampleRow writes its blocks without gaps and they are found at multiples of count, so this
    // must equal the target width times Channels.
    const size_t count = target.RowBytes();
    std::vector<double> sums(count), cache(4 * count * across.Samples());
    std::array cached{-1, -1, -1, -1}; // source rows, each in the place of its number modulo 4
    const auto samplesOf = [&](int y) {
        y = Clamp(y, 0, source.Height() - 1);
        // Four successive rows have different remainders, so the pointers for all four taps stay
        // valid together. Row 7 takes the place of row 3.
        double* const samples = &cache[y % 4 * count * across.Samples()];
        if (std::exchange(cached[y % 4], y) != y)
            SampleRow<Channels>(samples, source.Row(y), source.Width(), across);
        return samples;
    };
    for (int y = first; y < last; ++y) {
        const auto& [at, taps] = down.places[y];
        std::ranges::fill(sums, 0);
        // With j outside, each further step of j needs at most one new source row, and the steps
        // of k find theirs cached.
        for (int j = 0; j < down.Samples(); ++j)
            for (int k = 0; k < across.Samples(); ++k) {
                const auto row = [&](int tap) { return samplesOf(at + j + tap - 1) + k * count; };
                AddSamples(sums.data(), {row(0), row(1), row(2), row(3)}, count, taps, down.Weight(j),
                           across.Weight(k));
            }
        StoreMeans(target.Row(y), sums.data(), count, across.scale * down.scale);
    }
}

template <int Channels>
bool Resample(const TBitmap& source, TBitmap& target, int width, int height, const TWork& work)
try {
    if (source.Empty() || width < 1 || height < 1)
        return false;
    if (source.Bits() != 8 * Channels) {
        // The copy leaves source in its own format. Its depth then fits, so the call does not nest
        // further.
        TBitmap converted = source;
        converted.SetBits(8 * Channels);
        return Resample<Channels>(converted, target, width, height, work);
    }
    // A separate result lets source and target be the same bitmap, and target stays as it was when
    // memory runs out.
    TBitmap result = TBitmap::Raw(width, height, source.Bits());
    const TAxis across(source.Width(), width), down(source.Height(), height);
    // Progress is told between portions, on the caller's thread.
    const int portion = work.OnProgress ? std::max(height / 10, 16 * work.Threads) : height;
    // For 1000 rows and 8 threads a portion has max(100, 128) = 128 rows: eight portions, the last
    // of 104.
    for (int top = 0; top < height; top += portion) {
        const int rows = std::min(portion, height - top);
        RunBands(rows, work.Threads, [&](int first, int last) {
            ResampleRows<Channels>(source, result, across, down, top + first, top + last);
        });
        if (work.OnProgress)
            work.OnProgress(height, top + rows);
    }
    target = std::move(result);
    return true;
} catch (const std::bad_alloc&) {
    return false;
}
}

bool ReduceBmpBest(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh, const TWork& work)
{
    return Resample<3>(srcbmp, dstbmp, Nw, Nh, work);
}

// The fourth channel is averaged like the others and does not weight the colours.
bool ReduceBmpBest32Bit(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh, const TWork& work)
{
    return Resample<4>(srcbmp, dstbmp, Nw, Nh, work);
}
