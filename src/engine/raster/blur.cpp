/*
 * Blurs a bitmap in place with a bell curve, first along the rows and then down the columns, which
 * together give the two-dimensional blur. GaussBlur builds one list of weights and shares it
 * between both passes. Each pass copies its source bytes aside, points at the copies for every
 * distance and lets BlurRun write the weighted sums back. The column pass needs the finished rows,
 * which holds because RunBands returns only when its bands are done.
 */
#include "raster/blur.h"

#include "platform/numbers.h"
#include "platform/threads.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

namespace
{
// The weight of one distance: Of(g) is trunc(share * g) for the sum g of its two pixels, in 16 bits.
class TTap
{
public:
    explicit TTap(double share)
    {
        // Below 16 the share fits into the fraction alone: high is then at most 128, and 128 * 510
        // = 65280 still fits into 16 bits. Larger shares put their whole part aside.
        if (share >= 16)
            whole = Trunc(share);
        const double rest = share - whole;
        // Rounded up, so that exact products do not fall just below a whole number. The loop tries
        // the possible sums of two bytes and takes one unit off at the first that comes out
        // different.
        uint32_t part = std::ceil(std::ldexp(rest, 19));
        for (int g = 0; g <= 510; ++g) {
            if (int(part * g >> 19) != Trunc(rest * g)) {
                --part;
                break;
            }
        }
        high = part >> 16;
        low = part;
    }

    uint16_t Of(uint16_t g) const
    {
        // Multiplies the halves of the fraction separately, dropping 16 bits and then 3, which
        // makes the 19. For a share of 0.5, high is 4 and low is 0: g = 3 gives 12 >> 3 = 1.
        return whole * g + (uint16_t(high * g + uint16_t(uint32_t(low) * g >> 16)) >> 3);
    }

private:
    uint16_t whole = 0, high, low; // the rest in units of 2^-19
};

// The taps for the distances 0, 1, 2 and so on, up to where about 1/510 of the bell curve is left.
std::vector<TTap> BuildGaussKernel(double radius, int maxtaps)
{
    std::vector<float> weights(maxtaps + 1);
    const auto normalise = [&](int size) {
        // The centre counts once and the other weights twice, since each serves both sides.
        double sum = 0;
        for (int i = -size; i <= size; ++i)
            sum += weights[std::abs(i)];
        for (int i = 0; i <= size; ++i)
            weights[i] = weights[i] / sum;
    };
    for (int i = 0; i <= maxtaps; ++i)
        weights[i] = std::exp(-(i / radius) * (i / radius) / 2);
    normalise(maxtaps);
    int size = maxtaps;
    // Drops the outermost pairs until their sum reaches the limit; the pair that reaches it goes
    // too. One neighbour on each side remains, and the second normalising spreads what was removed
    // over the rest.
    for (double removed = 0; removed < 1 / 510.0 && size > 1; --size)
        removed += 2 * weights[size];
    normalise(size);

    std::vector<TTap> taps;
    for (int i = 0; i <= size; ++i)
        taps.emplace_back(weights[i] * 256.0);
    return taps;
}

// The work is done in runs of this many bytes, so that sums and pixels stay in the nearest cache.
constexpr int Run = 256;

// Blurs count bytes; before[i] and after[i] point to the bytes at the distance i.
KV_FAST void BlurRun(const std::vector<TTap>& taps, const uint8_t* const* before, const uint8_t* const* after,
                     int count, uint8_t* result)
{
    // With shares of 256 in total, white adds up to about 256 * 255 = 65280, so 16 bits are enough
    // and the high byte is the result.
    uint16_t sums[Run]; // the shares add up to 256
    for (int x = 0; x < count; ++x)
        sums[x] = taps[0].Of(before[0][x]);
    for (std::size_t i = 1; i < taps.size(); ++i) {
        const uint8_t* const a = before[i];
        const uint8_t* const b = after[i];
        const TTap tap = taps[i];
        for (int x = 0; x < count; ++x)
            sums[x] += tap.Of(a[x] + b[x]);
    }
    for (int x = 0; x < count; ++x)
        result[x] = sums[x] >> 8;
}

void BlurRows(TBitmap& bitmap, int channels, const std::vector<TTap>& taps, int first, int last)
{
    const int size = taps.size() - 1, bytes = bitmap.Width() * channels;
    // The row with a margin of size pixels on both sides, filled with copies of its first and last
    // pixel. The taps can then reach past the edges without a test.
    std::vector<uint8_t> line(bytes + 2 * size * channels);
    uint8_t* const start = line.data() + size * channels;
    std::vector<const uint8_t*> before(size + 1), after(size + 1);
    for (int y = first; y < last; ++y) {
        uint8_t* const row = bitmap.Row(y);
        std::memcpy(start, row, bytes);
        for (int i = 1; i <= size; ++i) {
            std::copy_n(row, channels, start - i * channels);
            std::copy_n(row + bytes - channels, channels, start + bytes + (i - 1) * channels);
        }
        for (int x = 0; x < bytes; x += Run) {
            for (int i = 0; i <= size; ++i) {
                // Steps of whole pixels keep the channels apart: with 3 channels, the byte 7 mixes
                // with 4 and 10.
                before[i] = start + x - i * channels;
                after[i] = start + x + i * channels;
            }
            BlurRun(taps, before.data(), after.data(), std::min(Run, bytes - x), row + x);
        }
    }
}

// Blurs the bytes x .. x + count - 1 of all rows downwards.
void BlurColumns(TBitmap& bitmap, const std::vector<TTap>& taps, int x, int count,
                 std::vector<uint8_t>& stripe)
{
    const int size = taps.size() - 1, bottom = bitmap.Height() - 1;
    // Holds the old bytes of the whole height, because the rows above y are already overwritten
    // when y still needs them. The clamp in line repeats the top and bottom rows beyond the edges.
    stripe.resize(std::size_t(Run) * bitmap.Height());
    const auto line = [&](int y) { return stripe.data() + std::size_t(Run) * Clamp(y, 0, bottom); };
    for (int y = 0; y <= bottom; ++y)
        std::memcpy(line(y), bitmap.Row(y) + x, count);
    std::vector<const uint8_t*> before(size + 1), after(size + 1);
    for (int y = 0; y <= bottom; ++y) {
        for (int i = 0; i <= size; ++i) {
            before[i] = line(y - i);
            after[i] = line(y + i);
        }
        BlurRun(taps, before.data(), after.data(), count, bitmap.Row(y) + x);
    }
}

void GaussBlur(TBitmap& bitmap, int channels, int maxtaps, double radius, int threads)
{
    // Written as a negation so that a radius that is not a number is refused as well.
    if (bitmap.Empty() || bitmap.Bits() != 8 * channels || !(radius > 0))
        return;
    const std::vector<TTap> taps = BuildGaussKernel(radius, maxtaps);
    RunBands(bitmap.Height(), threads,
             [&](int first, int last) { BlurRows(bitmap, channels, taps, first, last); });
    const int bytes = bitmap.Width() * channels;
    // The bands count stripes of Run bytes here: 300 bytes make two, of 256 and 44. A stripe may
    // cut through a pixel, since a byte depends only on those above and below it.
    RunBands((bytes + Run - 1) / Run, threads, [&](int first, int last) {
        std::vector<uint8_t> stripe;
        for (int x = first * Run; x < std::min(last * Run, bytes); x += Run)
            BlurColumns(bitmap, taps, x, std::min(Run, bytes - x), stripe);
    });
}
}

void GaussBlurMask8(TBitmap& bitmap, double radius, int threads)
{
    GaussBlur(bitmap, 1, 100, radius, threads);
}

void GaussBlur8Wide(TBitmap& bitmap, double radius, int threads)
{
    GaussBlur(bitmap, 1, 200, radius, threads);
}

void GaussBlur24(TBitmap& bitmap, double radius, int threads)
{
    GaussBlur(bitmap, 3, 100, radius, threads);
}
