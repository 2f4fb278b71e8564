/*
 * Resizes 8-, 24- and 32-bit bitmaps by bilinear interpolation, by area means or by cubic
 * convolution. A public function picks the method from the old and new sizes and fixes the number
 * of bytes per pixel as a template argument. Build then allocates a separate result, lets the
 * method fill it and moves it into the target; the two functions for parts write straight into the
 * caller's target instead. Enlarge and Reduce split the target into strips of rows. Each strip has
 * its own TRowSamples, which keeps source rows that are already resampled in width until they are
 * combined in height.
 */
#include "raster/resample.h"

#include "platform/canvas.h"
#include "platform/numbers.h"
#include "platform/threads.h"
#include "raster/progress.h"

#include <algorithm>
#include <array>
#include <new>
#include <optional>
#include <vector>

namespace
{
// Fills a new bitmap, which replaces the target on success. A target that was 8-bit before keeps its palette.
template <class F> bool Build(TBitmap& target, int bits, int width, int height, F&& fill)
{
    try {
        TBitmap result = TBitmap::Raw(width, height, bits);
        // The palette has to be read here, while the target is still the old bitmap.
        if (bits == 8 && target.Bits() == 8 && target.HasOwnPalette())
            result.SetPalette(target.Palette());
        // An empty result has no rows to write, and the methods would divide by its width and
        // height.
        if (!result.Empty())
            fill(result);
        // The target changes only after fill has returned. So the source may be the same bitmap as
        // the target, and a bad_alloc caught below leaves the target as it was.
        target = std::move(result);
        return true;
    } catch (const std::bad_alloc&) {
        return false;
    }
}

// The same from a source that must have the depth of the target.
template <class F>
bool Build(const TBitmap& source, TBitmap& target, int bits, int width, int height, F&& fill)
{
    // The depth is tested first because the methods step through rows by a fixed number of bytes
    // per pixel; a source of another depth would be read at wrong offsets.
    return !source.Empty() && source.Bits() == bits && Build(target, bits, width, height, fill);
}

// Single rows and columns are stretched, an equal size is copied, the rest is interpolated.
template <class F>
bool Resample(const TBitmap& source, TBitmap& target, int bits, int width, int height, F&& interpolate)
{
    return Build(source, target, bits, width, height, [&](TBitmap& result) {
        // The sizes tested are those of the target. A source one pixel wide that grows in both
        // directions still goes to interpolate, where the missing neighbours are replaced by the
        // edge pixel.
        if (width <= 1 || height <= 1)
            StretchPlain(result, result.Box(), source, source.Box());
        else if (result.SameSize(source))
            result = source;
        else
            interpolate(result);
    });
}

bool Exceeds(const TBitmap& bitmap, int64_t pixels)
{
    // The product is formed in 64 bits, since 50000 x 50000 pixels already exceed an int.
    return int64_t(bitmap.Width()) * bitmap.Height() > pixels;
}

// ---- Fast: two or more neighbours in double precision

struct TPlace
{
    // Indices of the two source pixels, or rows, to mix. They are equal at the far edge.
    int at, next;
    // Weight of `next`, from 0 up to but not including 1; `at` gets the rest.
    double part;
};

// Maps target pixels first .. first + count - 1 of a line of newlength pixels back to the source.
// From length 4 to 8, pixel 3 lies at 1.5 and mixes source pixels 1 and 2 by halves; pixel 7 lies
// at 3.5 and gets pixel 3 twice. The limit on `at` also catches a position that rounding pushes up
// to length.
std::vector<TPlace> BilinearPlaces(int length, int newlength, int first, int count)
{
    std::vector<TPlace> places(count);
    const double scale = double(newlength) / length;
    for (int i = 0; i < count; ++i) {
        const double position = (first + i) / scale;
        const int at = std::min(Trunc(position), length - 1);
        places[i] = {at, std::min(at + 1, length - 1), position - Trunc(position)};
    }
    return places;
}

template <int Channels>
void BilinearRow(const uint8_t* upper, const uint8_t* lower, double dy, const std::vector<TPlace>& columns,
                 uint8_t* result)
{
    // The four weights add up to 1, so the result stays within 0 .. 255 and adding 0.5 before the
    // cut rounds to nearest. With dx = 0.25 and dy = 0.5 they are 0.375, 0.375, 0.125 and 0.125.
    for (const auto& [at, next, dx] : columns) {
        const double a = (1 - dx) * (1 - dy), b = (1 - dx) * dy, c = dx * (1 - dy), d = dx * dy;
        for (int i = 0; i < Channels; ++i)
            *result++ = int(a * upper[at * Channels + i] + b * lower[at * Channels + i] +
                            c * upper[next * Channels + i] + d * lower[next * Channels + i] + 0.5);
    }
}

// The source is scaled into `whole`, of which the target may be only a part.
template <int Channels>
void Bilinear(const TBitmap& source, TBitmap& target, TWork work = {}, int done = 1,
              std::optional<TRect> whole = {})
{
    const TRect to = whole.value_or(target.Box());
    // `whole` is given in coordinates of the target, whose own box starts at 0. If whole.left is
    // -50, target column 0 is column 50 of the scaled picture, hence the negated offsets. The
    // places are the same for each row and are computed once.
    const auto columns = BilinearPlaces(source.Width(), to.Width(), -to.left, target.Width());
    const auto rows = BilinearPlaces(source.Height(), to.Height(), -to.top, target.Height());
    work.Threads = 1; // all work is done on the calling thread, so progress can be shown
    const TRowProgress progress(work, Exceeds(source, 1'920'000) || Exceeds(target, 1'920'000),
                                target.Height(), 1, done);
    for (int y = 0; y < target.Height(); ++y) {
        const auto& [at, next, dy] = rows[y];
        BilinearRow<Channels>(source.Row(at), source.Row(next), dy, columns, target.Row(y));
        progress.Row(y);
    }
}

// The mean of bilinear samples one source pixel apart. The last sample of each direction has the weight of
// the part that the target pixel still covers.
template <int Channels> void AreaMean(const TBitmap& source, TBitmap& target)
{
    const int right = source.Width() - 1, bottom = source.Height() - 1;
    const double fx = double(source.Width()) / target.Width(), fy = double(source.Height()) / target.Height();
    // From 5 to 2 pixels fx is 2.5 and nx is 2: samples 0 and 1 count fully and sample 2 counts
    // half, which adds up to fx. If fx is a whole number, the last sample has weight 0. If it is
    // below 1, the single sample has weight fx, which the division at the end cancels.
    const int nx = Trunc(fx), ny = Trunc(fy);
    for (int y = 0; y < target.Height(); ++y) {
        uint8_t* result = target.Row(y);
        const int top = Trunc(y * fy);
        const double dy = y * fy - top;
        for (int x = 0; x < target.Width(); ++x) {
            const int left = Trunc(x * fx);
            const double dx = x * fx - left;
            // The samples lie whole source pixels apart, so they share one fractional offset and
            // these four weights serve them all.
            const double a = (1 - dx) * (1 - dy), b = (1 - dx) * dy, c = dx * (1 - dy), d = dx * dy;
            double sums[Channels] = {};
            for (int j = 0; j <= ny; ++j) {
                const uint8_t* const upper = source.Row(std::min(top + j, bottom));
                const uint8_t* const lower = source.Row(std::min(top + j + 1, bottom));
                for (int k = 0; k <= nx; ++k) {
                    // Samples and neighbours past the right edge repeat the last pixel, as the
                    // rows above do at the bottom.
                    const int at = std::min(left + k, right) * Channels;
                    const int next = std::min(left + k + 1, right) * Channels;
                    for (int i = 0; i < Channels; ++i) {
                        double sample =
                            a * upper[at + i] + b * lower[at + i] + c * upper[next + i] + d * lower[next + i];
                        if (j == ny)
                            sample *= fy - ny;
                        if (k == nx)
                            sample *= fx - nx;
                        sums[i] += sample;
                    }
                }
            }
            for (const double sum : sums)
                *result++ = Round(sum / (fx * fy));
        }
    }
}

// ---- High quality: cubic convolution over four neighbours in each direction

struct TTaps
{
    // Source indices of the four neighbours, limited to the source, so an index may occur more
    // than once near an edge.
    std::array<int, 4> at;
    std::array<double, 4> weight;
};

// Weight of a neighbour at distance u from 0 to 1: 1 at distance 0, 0.625 at 0.5 and 0 at 1.
double Inner(double u)
{
    return 1 - (2 * u * u - u * u * u);
}

// Weight of a neighbour at distance u from 1 to 2. It is 0 at both ends and negative between them,
// -0.125 at 1.5, which sharpens edges but lets results leave 0 .. 255.
double Outer(double u)
{
    return 4 - (8 * u - 5 * u * u + u * u * u);
}

// Place and Weight are the types, float or double, in which positions and weights are stored.
template <class Place, class Weight>
std::vector<TTaps> EnlargingTaps(int length, int newlength, int first, int count)
{
    std::vector<TTaps> taps(count);
    const Place scale = double(newlength) / length;
    for (int i = 0; i < count; ++i) {
        const Place position = (first + i) / scale;
        const int at = std::min(Trunc(position), length - 1);
        // The distances to the four neighbours. For t = 0.5 the weights are -0.125, 0.625, 0.625
        // and -0.125, which add up to 1; for t = 0 only the pixel at `at` counts.
        const Place t = position - Trunc(position), before = t + 1, next = 1 - t, last = 2 - t;
        taps[i].at = {std::max(0, at - 1), at, std::min(at + 1, length - 1), std::min(at + 2, length - 1)};
        taps[i].weight = {Weight(Outer(before)), Weight(Inner(t)), Weight(Inner(next)), Weight(Outer(last))};
    }
    return taps;
}

// The four source rows that a target row needs, resampled in width. Rows are asked for from top to bottom.
template <class Sample> class TRowSamples
{
public:
    TRowSamples(int length, std::function<void(int row, Sample* line)> resample)
        : lines(4, std::vector<Sample>(length)), resample(std::move(resample))
    {
    }

    // Row y lives in slot y % 4. Four consecutive rows therefore have slots of their own, and a
    // row repeated at an edge finds itself there. The pointer is good until another row with the
    // same remainder is asked for, so a caller may hold at most four neighbouring rows at once.
    const Sample* Row(int y)
    {
        auto& line = lines[y % 4];
        if (held[y % 4] != y) {
            resample(y, line.data());
            held[y % 4] = y;
        }
        return line.data();
    }

private:
    std::vector<std::vector<Sample>> lines;
    // The source row in each slot; -1 matches no row, so the first request fills the slot.
    std::array<int, 4> held{-1, -1, -1, -1};
    std::function<void(int row, Sample* line)> resample;
};

// Writes the values unrounded and unlimited. Cutting them to bytes here would lose precision and
// overshoot that the pass over the rows can still balance.
template <int Channels, class Sample>
void CubicRow(const uint8_t* row, const std::vector<TTaps>& columns, Sample* line)
{
    for (const auto& [at, weight] : columns)
        for (int i = 0; i < Channels; ++i)
            *line++ = weight[0] * row[at[0] * Channels + i] + weight[1] * row[at[1] * Channels + i] +
                      weight[2] * row[at[2] * Channels + i] + weight[3] * row[at[3] * Channels + i];
}

template <class Sample>
KV_FAST void EnlargedRow(const std::array<const Sample*, 4>& lines, const std::array<double, 4>& weight,
                         int count, uint8_t* result)
{
    const auto [a, b, c, d] = lines;
    const auto [wa, wb, wc, wd] = weight;
    for (int x = 0; x < count; ++x) {
        // The limits are needed because of the negative weights: 0, 255, 255, 0 halfway between
        // the middle rows gives 318.75, which becomes 255. They also come before the conversion to
        // int, so the cut after adding 0.5 rounds to nearest.
        const double value = wa * a[x] + wb * b[x] + wc * c[x] + wd * d[x];
        result[x] = int(std::min(std::max(value + 0.5, 0.0), 255.0));
    }
}

template <int Channels, class Sample, class RowWeight>
void Enlarge(const TBitmap& source, TBitmap& target, const TWork& work = {}, std::optional<TRect> whole = {})
{
    const TRect to = whole.value_or(target.Box());
    const auto columns = EnlargingTaps<Sample, Sample>(source.Width(), to.Width(), -to.left, target.Width());
    const auto rows =
        EnlargingTaps<Sample, RowWeight>(source.Height(), to.Height(), -to.top, target.Height());
    const TRowProgress progress(work, Exceeds(source, 1'920'000) || Exceeds(target, 1'920'000),
                                target.Height(), 10);
    RunStrips(target.Height(), 64, work.Threads, [&](int first, int last) {
        const int count = target.Width() * Channels;
        // The cache belongs to one strip, so threads share only the tables of places, which they
        // just read. A strip resamples the rows around its upper border again.
        TRowSamples<Sample> samples(count, [&](int y, Sample* line) {
            // At equal width the cubic weights would be 0, 1, 0, 0, so the bytes are copied,
            // starting at the column where the target begins within `whole`.
            if (to.Width() == source.Width())
                std::copy_n(source.Row(y) - to.left * Channels, count, line);
            else
                CubicRow<Channels>(source.Row(y), columns, line);
        });
        for (int y = first; y < last; ++y) {
            std::array<const Sample*, 4> lines;
            std::transform(rows[y].at.begin(), rows[y].at.end(), lines.begin(),
                           [&](int row) { return samples.Row(row); });
            EnlargedRow(lines, rows[y].weight, count, target.Row(y));
            progress.Row(y);
        }
    });
}

struct TReduction
{
    // Where the first sample of a target pixel lies. Sample j is j source pixels further on and
    // has the same fractional offset, so one set of weights does for the whole group.
    struct TPlace
    {
        int at;
        std::array<float, 4> weight;
    };
    float scale; // source pixels for each target pixel
    int samples; // one source pixel apart
    float last;  // weight of the last sample
    std::vector<TPlace> places;

    TReduction(int length, int newlength) : scale(double(length) / newlength), places(newlength)
    {
        const int whole = Trunc(scale);
        last = scale - whole;
        samples = whole + 1;
        // A whole ratio would leave a last sample without weight, so it is dropped. From 6 to 3
        // pixels there are two full samples; from 5 to 2 there are three, the last with weight
        // 0.5. Either way the weights add up to scale. When the length grows, one sample of weight
        // scale remains.
        if (last == 0) {
            samples = whole;
            last = 1;
        }
        for (int i = 0; i < newlength; ++i) {
            const float position = i * scale;
            const int at = Trunc(position);
            const double t = position - at;
            // The same cubic as Inner and Outer, written in terms of the offset t of the sample
            // behind pixel `at`.
            places[i] = {at,
                         {float(-t * (1 - t) * (1 - t)), float(1 - (2 * t * t - t * t * t)),
                          float(t * ((t - t * t) + 1)), float(t * t * (t - 1))}};
        }
    }
};

// Whether bytes with these weights add up exactly in single precision.
bool AreShort(const std::array<float, 4>& weights)
{
    // Multiples of 1/4096 times a byte need about 20 bits, which fit into the 24 of a float. An
    // offset of 0.5 passes, with weights of 0.125 and 0.625 in size; an offset of 1/3 fails.
    return std::ranges::all_of(weights, [](float weight) { return weight * 4096 == Trunc(weight * 4096); });
}

// Adds one sample to each of `count` channel values. Real is the precision of the cubic sum. share
// is the weight of the sample in height, lastshare that in width.
template <class Real, class Sample>
KV_FAST void AddSamples(const std::array<const Sample*, 4>& lines, const std::array<float, 4>& weight,
                        float share, float lastshare, int count, float* __restrict sums)
{
    const auto [a, b, c, d] = lines;
    const Real wa = weight[0], wb = weight[1], wc = weight[2], wd = weight[3];
    // Each sample is limited to 0 .. 255 before it is added, so overshoot in one cannot leak into
    // the mean. With shares 1 and 0.5, a value of 280 would add 140 but is held at 127.5.
    const float most = 255 * share * lastshare;
    for (int x = 0; x < count; ++x) {
        const float value = wa * a[x] + wb * b[x] + wc * c[x] + wd * d[x];
        sums[x] += std::min(std::max(value, 0.0f) * share * lastshare, most);
    }
}

// Rounds sum / area without the division. The quotient of two floats is a half or lies at least 2^-25 beside
// it, so rounding to multiples of 2^-30 first keeps the two apart. A sum of very many samples can exceed 255.
KV_FAST void Means(const float* __restrict sums, float area, int count, uint8_t* __restrict result)
{
    // The constant is 1.5 * 2^22. Doubles between 2^22 and 2^23 are 2^-30 apart, so adding it and
    // taking it away again rounds to that step.
    const double factor = 1 / double(area), grid = 3 << 21;
    for (int x = 0; x < count; ++x)
        result[x] = std::min(RoundInRange(sums[x] * factor + grid - grid), 255);
}

// Fills a target row. line(y) gives the samples of a source row: sample 0 of all target pixels, then sample
// 1, and so on. `sums` holds one piece of the target row at a time.
template <class F>
void ReducedRow(const TReduction& across, const TReduction& down, int y, int bottom, int count, F&& line,
                std::vector<float>& sums, uint8_t* result)
{
    using TLine = std::invoke_result_t<F, int>;
    using TSample = std::iter_value_t<TLine>;
    // Single precision is used only where it is exact: for source bytes with short weights.
    // Samples already resampled in width are floats with arbitrary fractions and take the double
    // version. The choice depends on the row alone, so it is made once, outside the loops.
    const auto add = sizeof(TSample) == 1 && AreShort(down.places[y].weight) ? AddSamples<float, TSample>
                                                                             : AddSamples<double, TSample>;
    // The size of `sums` sets the piece. Each piece asks for its source rows from the top again,
    // so with a TRowSamples behind `line` it should span the full row; otherwise rows that have
    // left the cache would be resampled for each piece.
    const int piece = int(sums.size());
    for (int left = 0; left < count; left += piece) {
        const int length = std::min(piece, count - left);
        std::fill_n(sums.begin(), length, 0.0f);
        for (int j = 0; j < down.samples; ++j) {
            const int at = down.places[y].at + j;
            // The braces evaluate from left to right, so the rows are requested from top to
            // bottom. They are at most four neighbours, which keeps the four pointers valid
            // together.
            const std::array<TLine, 4> lines{line(std::max(0, at - 1)), line(std::min(at, bottom)),
                                             line(std::min(at + 1, bottom)), line(std::min(at + 2, bottom))};
            for (int k = 0; k < across.samples; ++k) {
                // Sample k of the whole row starts at k * count, and `left` selects the piece
                // within it.
                const int step = k * count + left;
                add(std::array{lines[0] + step, lines[1] + step, lines[2] + step, lines[3] + step},
                    down.places[y].weight, j == down.samples - 1 ? down.last : 1,
                    k == across.samples - 1 ? across.last : 1, length, sums.data());
            }
        }
        // The weights of the samples add up to the scale in each direction, so their product is
        // the divisor.
        Means(sums.data(), across.scale * down.scale, length, result + left);
    }
}

template <int Channels> void Reduce(const TBitmap& source, TBitmap& target, const TWork& work)
{
    const TReduction across(source.Width(), target.Width()), down(source.Height(), target.Height());
    const int right = source.Width() - 1, bottom = source.Height() - 1, count = target.Width() * Channels;
    const TRowProgress progress(work, Exceeds(source, 600'000) || Exceeds(target, 360'000), target.Height());
    // Resamples a source row in width but does not yet add up the samples of a target pixel, since
    // each has to be limited first, after the pass in height. The order is sample, pixel, channel,
    // so that ReducedRow can add a sample of the whole row in one run over adjacent values.
    const auto resample = [&](int y, float* line) {
        const uint8_t* const row = source.Row(y);
        for (int k = 0; k < across.samples; ++k) {
            for (const auto& [at, weight] : across.places) {
                const int x = at + k;
                const uint8_t* const a = row + std::max(0, x - 1) * Channels;
                const uint8_t* const b = row + std::min(x, right) * Channels;
                const uint8_t* const c = row + std::min(x + 1, right) * Channels;
                const uint8_t* const d = row + std::min(x + 2, right) * Channels;
                for (int i = 0; i < Channels; ++i)
                    *line++ = double(weight[0]) * a[i] + double(weight[1]) * b[i] + double(weight[2]) * c[i] +
                              double(weight[3]) * d[i];
            }
        }
    };
    RunStrips(target.Height(), 64, work.Threads, [&](int first, int last) {
        // At equal width there is one sample per pixel with weights 0, 1, 0, 0, so the source row
        // itself already has the layout that ReducedRow expects. No lines are cached then, and the
        // row can be handled in pieces of 2048 bytes because asking for a source row again costs
        // nothing.
        const bool samewidth = target.Width() == source.Width();
        TRowSamples<float> samples(samewidth ? 0 : count * across.samples, resample);
        std::vector<float> sums(samewidth ? std::min(count, 2048) : count);
        for (int y = first; y < last; ++y) {
            uint8_t* const result = target.Row(y);
            if (samewidth)
                ReducedRow(
                    across, down, y, bottom, count, [&](int row) { return source.Row(row); }, sums, result);
            else
                ReducedRow(
                    across, down, y, bottom, count, [&](int row) { return samples.Row(row); }, sums, result);
            progress.Row(y);
        }
    });
}
}

// Takes the area mean at any size, without the shortcuts of Resample for single rows or an equal
// size.
bool qzReduceBmp(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh)
{
    return Build(srcbmp, dstbmp, 24, Nw, Nh, [&](TBitmap& result) { AreaMean<3>(srcbmp, result); });
}

bool qzReduceBmp8(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh)
{
    return Build(srcbmp, dstbmp, 8, Nw, Nh, [&](TBitmap& result) { AreaMean<1>(srcbmp, result); });
}

bool qzZoomBmp(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh, const TWork& work)
{
    return Resample(srcbmp, dstbmp, 24, Nw, Nh, [&](TBitmap& result) {
        // The mean is used only if neither direction grows. If just one grows, Bilinear does both,
        // and the shrinking one mixes just two source pixels per target pixel.
        if (Nw <= srcbmp.Width() && Nh <= srcbmp.Height())
            AreaMean<3>(srcbmp, result);
        else
            Bilinear<3>(srcbmp, result, work);
    });
}

bool qzZoomBmp8(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh, const TWork& work)
{
    return Resample(srcbmp, dstbmp, 8, Nw, Nh, [&](TBitmap& result) {
        if (Nw <= srcbmp.Width() && Nh <= srcbmp.Height())
            AreaMean<1>(srcbmp, result);
        else
            Bilinear<1>(srcbmp, result, work, 0);
    });
}

bool WinZoomBmp8Bit(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh)
{
    // This calls the Build without a depth test, as the source may have any depth, and so has to
    // test for an empty source itself.
    return !srcbmp.Empty() && Build(dstbmp, 8, Nw, Nh, [&](TBitmap& result) {
        TBitmap stretched = TBitmap::Raw(Nw, Nh);
        StretchHalfTone(stretched, stretched.Box(), srcbmp, srcbmp.Box());
        // The grey is the plain mean of the three channels, rounded down: 10, 20 and 31 give 20.
        // The stretched copy is made within fill, so running out of memory there also ends in
        // false.
        for (int y = 0; y < Nh; ++y)
            std::transform(stretched.Pixels(y), stretched.Pixels(y) + Nw, result.Row(y),
                           [](TPixel pixel) { return (pixel.b + pixel.g + pixel.r) / 3; });
    });
}

bool qzReduceBmpBest(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh, const TWork& work)
{
    return Build(srcbmp, dstbmp, 24, Nw, Nh, [&](TBitmap& result) { Reduce<3>(srcbmp, result, work); });
}

bool qzReduceBmpBest8(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh, const TWork& work)
{
    return Build(srcbmp, dstbmp, 8, Nw, Nh, [&](TBitmap& result) { Reduce<1>(srcbmp, result, work); });
}

bool qzZoomBmpBest(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh, const TWork& work)
{
    return Resample(srcbmp, dstbmp, 24, Nw, Nh, [&](TBitmap& result) {
        // Reduce also takes sizes where one direction grows or stays equal. From 100 x 100 to 200
        // x 50 it uses one sample of weight 0.5 in width and two in height, divided by 0.5 * 2.
        if (Nw > srcbmp.Width() && Nh > srcbmp.Height())
            Enlarge<3, float, float>(srcbmp, result, work);
        else
            Reduce<3>(srcbmp, result, work);
    });
}

// Unlike the colours above, a plane that grows in one direction and shrinks in the other is not averaged.
bool qzZoomBmpBest8(const TBitmap& srcbmp, TBitmap& dstbmp, int Nw, int Nh, const TWork& work)
{
    return Resample(srcbmp, dstbmp, 8, Nw, Nh, [&](TBitmap& result) {
        // The vertical weights are kept in double here, while the colours above round them to
        // float; this can change the last bit of a result.
        if (Nw > srcbmp.Width() || Nh > srcbmp.Height())
            Enlarge<1, float, double>(srcbmp, result, work);
        else
            Reduce<1>(srcbmp, result, work);
    });
}

bool ResampleBicubic24(const TBitmap& Source, TBitmap& Target, int a, int b)
{
    return Resample(Source, Target, 24, a, b,
                    [&](TBitmap& result) { Enlarge<3, double, double>(Source, result); });
}

bool ResampleBilinear24(const TBitmap& Source, TBitmap& Target, int a, int b)
{
    return Resample(Source, Target, 24, a, b, [&](TBitmap& result) { Bilinear<3>(Source, result); });
}

// Writes into the existing target without Build: both bitmaps must be 24-bit, the source must not
// be empty or be the target itself, and running out of memory is not turned into a return value.
void ResamplePartBicubic24(TBitmap& target, const TRect& whole, const TBitmap& source)
{
    Enlarge<3, double, double>(source, target, {MachineThreads(), {}, {}}, whole);
}

void ResamplePartBilinear24(TBitmap& target, const TRect& whole, const TBitmap& source)
{
    // Bilinear sets the number of threads to 1 itself, so the default work is enough.
    Bilinear<3>(source, target, {}, 1, whole);
}

bool ResampleBilinear8(const TBitmap& Source, TBitmap& Target, int a, int b)
{
    return Resample(Source, Target, 8, a, b, [&](TBitmap& result) { Bilinear<1>(Source, result); });
}

bool Resample32(const TBitmap& Source, TBitmap& Target, int a, int b)
{
    // The fourth byte of each pixel is interpolated or averaged on its own like the other three;
    // the colours are not weighted by it.
    return Resample(Source, Target, 32, a, b, [&](TBitmap& result) {
        if (a > Source.Width() || b > Source.Height())
            Bilinear<4>(Source, result);
        else
            AreaMean<4>(Source, result);
    });
}
