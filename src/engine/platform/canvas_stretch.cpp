/*
 * Scales a rectangle of one bitmap into another, with or without blending. Stretch first brings
 * both bitmaps into formats that can be handled row by row, then computes for each axis which
 * target pixels are drawn and from where. The chosen worker runs with the pixel types of both
 * sides. Plain looks up one source pixel per target pixel; HalfTone derives weights from the same
 * axes, sums up rows and then columns, and may divide the rows among threads.
 */
#include "platform/canvas.h"

#include "platform/numbers.h"
#include "platform/threads.h"

#include <cstring>
#include <thread>

namespace
{
TPixel Colors(uint8_t grey)
{
    return {grey, grey, grey};
}
TPixel Colors(TPixel pixel)
{
    return pixel;
}
TPixel Colors(TPixel32 pixel)
{
    return {pixel.b, pixel.g, pixel.r};
}

// Chosen over the template for two 8-bit pixels, so the value passes unchanged, whether grey or an
// index of a shared palette.
void Put(uint8_t& to, uint8_t from)
{
    to = from;
}
template <class S> void Put(uint8_t& to, S from)
{
    to = (from.b + from.g + from.r + 1) / 3;
}
template <class S> void Put(TPixel& to, S from)
{
    to = Colors(from);
}
template <class S> void Put(TPixel32& to, S from)
{
    // Clears the fourth byte whatever the source had there.
    const TPixel color = Colors(from);
    to = {color.b, color.g, color.r, 0};
}

// One direction of a stretch: the part of the target that is drawn, and the source pixel of each pixel.
struct TAxis
{
    int length = 0, sourcelength = 0, sourcestart = 0, begin = 0;
    bool mirrored = false;
    int first = 0; // place of source[0] in the target
    std::vector<int> source;

    // Swapping the edges on both sides cancels out; swapping them on one side mirrors.
    TAxis(int a, int b, int limit, int from1, int from2, int sourcelimit)
        : length(std::abs(b - a)), sourcelength(std::abs(from2 - from1)), sourcestart(std::min(from1, from2)),
          begin(std::min(a, b)), mirrored((a > b) != (from1 > from2))
    {
        // i counts from the start of the whole rectangle, including the part cut off before the
        // target begins, so clipping does not shift the picture. With a length of 0 the loop and
        // its division are not reached.
        for (int i = std::max(0, -begin); i < length && begin + i < limit; ++i) {
            // The source pixel under the middle of the target pixel. From 2 to 4 pixels, places 0
            // to 3 give 2 / 8, 6 / 8, 10 / 8 and 14 / 8, that is 0, 0, 1 and 1.
            const int place =
                sourcestart + int((2 * int64_t(Place(i)) + 1) * sourcelength / (2 * int64_t(length)));
            // Target pixels without a source stay as they are. The places only rise or only fall,
            // so those that remain are neighbours and `first` plus an index finds each of them.
            if (place < 0 || place >= sourcelimit)
                continue;
            if (source.empty())
                first = begin + i;
            source.push_back(place);
        }
    }

    int Place(int i) const { return mirrored ? length - 1 - i : i; }
    int Count() const { return int(source.size()); }
};

struct TStretch
{
    TAxis x, y;

    TStretch(const TBitmap& target, const TRect& to, const TBitmap& source, const TRect& from)
        : x(to.left, to.right, target.Width(), from.left, from.right, source.Width()),
          y(to.top, to.bottom, target.Height(), from.top, from.bottom, source.Height())
    {
    }
    bool Empty() const { return x.source.empty() || y.source.empty(); }
};

// Runs work(target, source, stretch, target's pixel type, source's) on bitmaps whose rows can be read and
// written as they are; others pass through 24 bits.
template <class F>
void Stretch(TBitmap& target, const TRect& to, const TBitmap& source, const TRect& from, F work)
{
    const auto plain = [](const TBitmap& bitmap) {
        return bitmap.Bits() >= 24 || (bitmap.Bits() == 8 && !bitmap.HasOwnPalette());
    };
    const bool samepalette = target.Bits() == 8 && source.Bits() == 8 && target.Palette() == source.Palette();
    // A bitmap drawn onto itself would be read after parts of it were overwritten. This comes
    // before the target is converted, since that would change the source as well if both were one.
    if (&target == &source || (!plain(source) && !samepalette)) {
        TBitmap copy = source;
        if (!plain(source) && !samepalette)
            copy.SetBits(24);
        return Stretch(target, to, copy, from, work);
    }
    // The target goes to 24 bits as a whole and returns to its own depth after the drawing.
    if (!plain(target) && !samepalette) {
        const int bits = target.Bits();
        target.SetBits(24);
        Stretch(target, to, source, from, work);
        return target.SetBits(bits);
    }
    const TStretch stretch(target, to, source, from);
    // The workers count on at least one entry for each axis.
    if (stretch.Empty())
        return;
    WithPixelType(
        target, [&](auto t) { WithPixelType(source, [&](auto s) { work(target, source, stretch, t, s); }); });
}

template <class T, class S> void Plain(TBitmap& target, const TBitmap& source, const TStretch& stretch, T, S)
{
    const auto& columns = stretch.x.source;
    const int count = stretch.x.Count();
    // Only then do the columns follow one another without gaps, so a row can be copied in one
    // piece. 32-bit rows are excluded because Put has to clear their fourth byte.
    const bool asitis = std::is_same_v<T, S> && sizeof(T) < 4 && stretch.x.length == stretch.x.sourcelength &&
                        !stretch.x.mirrored;
    for (int i = 0; i < stretch.y.Count(); ++i) {
        const int y = stretch.y.first + i;
        T* const to = target.RowAs<T>(y) + stretch.x.first;
        const S* const from = source.RowAs<S>(stretch.y.source[i]);
        // When enlarging, the same source row often serves several target rows; the finished one
        // above is copied.
        if (i > 0 && stretch.y.source[i] == stretch.y.source[i - 1])
            std::memcpy(static_cast<void*>(to), target.RowAs<T>(y - 1) + stretch.x.first, count * sizeof(T));
        else if (asitis)
            std::memcpy(static_cast<void*>(to), from + columns[0], count * sizeof(T));
        else
            for (int x = 0; x < count; ++x)
                Put(to[x], from[columns[x]]);
    }
}

// The share of each source pixel in a target pixel, in parts of One.
constexpr int OneBits = 12, One = 1 << OneBits;
struct TTaps
{
    struct TTap
    {
        int start, count; // of the source pixels, whose weights start at `weight`
        std::size_t weight;
    };
    std::vector<TTap> taps;
    std::vector<uint32_t> weights;
    int low = 0, high = 0; // the source pixels in use

    TTaps(const TAxis& axis, int sourcelimit)
    {
        const int64_t t = axis.length, s = axis.sourcelength;
        for (int i = 0; i < axis.Count(); ++i) {
            // Back from the clipped index to the place in the whole rectangle, counted from the
            // other end when mirrored.
            const int64_t place = axis.Place(axis.first - axis.begin + i);
            int64_t start, end; // end is inclusive
            std::size_t weight = weights.size();
            // Shrinking. Scaled by t, source pixel j covers j * t to (j + 1) * t, and the target
            // pixel covers place * s to (place + 1) * s. Every source pixel they share gets a
            // weight.
            if (s > t) {
                start = place * s / t;
                end = ((place + 1) * s - 1) / t;
                int64_t before = 0;
                for (int64_t j = start; j <= end; ++j) {
                    const int64_t share = std::min((j + 1) * t, (place + 1) * s) - place * s;
                    // Rounds the running sum and stores the differences, so that the weights add
                    // up to exactly One. For s = 3 and t = 2, place 0 has shares 2 and 3: the sums
                    // are 2731 and 4096, the weights 2731 and 1365.
                    const int64_t sum = (share * One + s / 2) / s;
                    weights.push_back(uint32_t(sum - before));
                    before = sum;
                }
            } else {
                // Enlarging: the place between two source pixel centres, in units of 1 / (2 * t),
                // held between the first and the last. For s = 2 and t = 4, place 1 gives 6 - 4 =
                // 2, a quarter of the way, and so the weights 3072 and 1024.
                const int64_t middle = std::clamp<int64_t>((2 * place + 1) * s - t, 0, 2 * t * (s - 1));
                start = middle / (2 * t);
                const int64_t right = (middle % (2 * t) * One + t) / (2 * t);
                // At the last source pixel the remainder is 0, so there is no second weight and no
                // step past the end.
                end = start + (right > 0);
                weights.push_back(uint32_t(One - right));
                if (right > 0)
                    weights.push_back(uint32_t(right));
            }
            start += axis.sourcestart;
            end += axis.sourcestart;
            // The weight of places outside the source goes to the pixel at its edge.
            while (start < 0) {
                // TAxis kept only target pixels whose middle falls on a source pixel, so there is
                // a neighbour to take the weight. Skipped weights remain in the list unused.
                weights[weight + 1] += weights[weight];
                ++weight;
                ++start;
            }
            while (end >= sourcelimit) {
                // The weights of this tap are the last in the list, so they can be removed without
                // disturbing earlier ones.
                weights[weights.size() - 2] += weights.back();
                weights.pop_back();
                --end;
            }
            taps.push_back({int(start), int(end - start) + 1, weight});
        }
        // Needs at least one tap, which the test for an empty stretch ensures.
        low = std::min_element(taps.begin(), taps.end(), [](auto& a, auto& b) {
                  return a.start < b.start;
              })->start;
        for (const TTap& tap : taps)
            high = std::max(high, tap.start + tap.count);
    }
};

KV_FAST void AddRow(uint32_t* sums, const uint8_t* row, std::size_t count, uint32_t weight)
{
    for (std::size_t i = 0; i < count; ++i)
        sums[i] += row[i] * weight;
}

KV_FAST void SetRow(uint32_t* sums, const uint8_t* row, std::size_t count, uint32_t weight)
{
    for (std::size_t i = 0; i < count; ++i)
        sums[i] = row[i] * weight;
}

// Weights source rows into `sums` first and then combines its columns, so each row of sums serves
// a whole target row.
template <class T, class S>
void HalfTone(TBitmap& target, const TBitmap& source, const TStretch& stretch, T, S)
{
    constexpr int channels = sizeof(S), colors = std::min(channels, 3);
    const TTaps columns(stretch.x, source.Width()), rows(stretch.y, source.Height());
    const std::size_t width = std::size_t(columns.high - columns.low) * channels;
    // Each band has its own sums and writes only its own target rows, so bands can run side by
    // side.
    const auto band = [&](int first, int last) {
        std::vector<uint32_t> sums(width);
        for (int i = first; i < last; ++i) {
            const auto& tap = rows.taps[i];
            for (int j = 0; j < tap.count; ++j) {
                // The first row overwrites the sums of the previous target row, which spares
                // clearing them.
                const uint8_t* row = source.Row(tap.start + j) + std::size_t(columns.low) * channels;
                (j ? AddRow : SetRow)(sums.data(), row, width, rows.weights[tap.weight + j]);
            }
            T* const to = target.RowAs<T>(stretch.y.first + i) + stretch.x.first;
            for (std::size_t x = 0; x < columns.taps.size(); ++x) {
                const auto& [start, count, weight] = columns.taps[x];
                const uint32_t* sum = sums.data() + std::size_t(start - columns.low) * channels;
                const uint32_t* share = columns.weights.data() + weight;
                uint32_t total[colors];
                // Starts at one half to round to the nearest. The largest total is 255 * 4096 *
                // 4096 plus this half, which still fits 32 bits.
                std::fill_n(total, colors, 1u << (2 * OneBits - 1));
                for (int j = 0; j < count; ++j, sum += channels)
                    for (int c = 0; c < colors; ++c)
                        total[c] += sum[c] * share[j];
                const auto value = [&](int c) { return uint8_t(total[c] >> 2 * OneBits); };
                if constexpr (channels == 1)
                    Put(to[x], value(0));
                else
                    Put(to[x], TPixel{value(0), value(1), value(2)});
            }
        }
    };
    // Bytes read plus pixels written estimate the work; small jobs stay in one band, where
    // starting threads would not pay.
    const std::size_t read = width * (rows.high - rows.low), written = columns.taps.size() * rows.taps.size();
    const bool large = read + written > 1000000;
    // hardware_concurrency may return 0 when the number is unknown; the clamp makes that 1.
    RunBands(int(rows.taps.size()), large ? Clamp(std::thread::hardware_concurrency(), 1, 16) : 1, band);
}
}

void StretchPlain(TBitmap& target, const TRect& to, const TBitmap& source, const TRect& from)
{
    // The lambda stands in for the template, which cannot be passed on before its types are known.
    Stretch(target, to, source, from, [](auto&&... all) { Plain(all...); });
}

void StretchHalfTone(TBitmap& target, const TRect& to, const TBitmap& source, const TRect& from)
{
    Stretch(target, to, source, from, [](auto&&... all) { HalfTone(all...); });
}
