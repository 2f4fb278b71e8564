/*
 * Brings a picture down to a palette of up to 256 colours in two separate steps. OptimizedPalette
 * returns the picture's own colours when they are few enough; otherwise it pools the pixels into
 * small colour cells and keeps splitting groups of cells until it has enough means. ReduceColors
 * then gives each pixel the index of a near entry and, when dithering, carries the error through
 * TSpread. Both work on 24 bits and leave the caller's picture as it is.
 */
#include "codecs/gif.h"
#include "platform/numbers.h"
#include "platform/palette.h"

#include <algorithm>

namespace
{
// The picture itself when it has 24 bits, else a copy in `converted`.
const TBitmap& In24Bits(const TBitmap& picture, TBitmap& converted)
{
    if (picture.Bits() == 24)
        return picture;
    converted = picture;
    converted.SetBits(24);
    return converted;
}

// All colours in the order of their first pixels; nothing when there are more than `most`.
std::optional<std::vector<TColor>> OwnColors(const TBitmap& picture, std::size_t most,
                                             std::optional<TColor> key)
{
    std::vector<TColor> colors;
    thread_local std::vector<TColor> seen; // a small cache, since most pixels repeat a colour
    // -1 marks an unused slot. It must differ from all pixel colours, or such a colour would pass
    // for one already recorded.
    seen.assign(1 << 16, -1);
    for (int y = 0; y < picture.Height(); ++y) {
        for (int x = 0; x < picture.Width(); ++x) {
            const TColor color = ColorOf(picture.Pixel(x, y));
            if (color == key)
                continue;
            // The product wraps at 32 bits and the shift leaves its upper 16, so the index fits
            // the 65536 slots. Colours that share a slot merely evict each other: that costs
            // another search below, never a duplicate.
            TColor& last = seen[uint32_t(color) * 2654435761u >> 16];
            if (last == color)
                continue;
            last = color;
            if (std::find(colors.begin(), colors.end(), color) == colors.end())
                colors.push_back(color);
            // Checking after each new colour keeps the list at `most` + 1 entries or fewer, which
            // bounds the linear search above.
            if (colors.size() > most)
                return {};
        }
    }
    return colors;
}

// Pixels of nearly the same colour.
struct TCell
{
    double weight = 0, mean[3] = {};
};

// A histogram over the upper 6 bits of each channel, so there are at most 64 x 64 x 64 cells. Only
// cells with pixels are returned.
std::vector<TCell> CellsOf(const TBitmap& picture, std::optional<TColor> key)
{
    constexpr int Bits = 6;
    struct TSums
    {
        uint64_t count = 0, sums[3] = {};
    };
    // Both vectors are kept for the next picture: fresh memory would cost more than the work.
    thread_local std::vector<TSums> all;
    thread_local std::vector<uint32_t> places; // each cell's index in `all`; 0 for an empty cell
    // Entry 0 is a dummy, which lets index 0 mean an empty cell; the first real cell gets index 1.
    all.assign(1, {});
    places.assign(1 << 3 * Bits, 0);
    for (int y = 0; y < picture.Height(); ++y) {
        for (int x = 0; x < picture.Width(); ++x) {
            const TPixel pixel = picture.Pixel(x, y);
            if (ColorOf(pixel) == key)
                continue;
            // For r 200, g 100, b 50 the parts are 50, 25 and 12, and the index is 50 * 4096 + 25
            // * 64 + 12 = 206412.
            uint32_t& place = places[(pixel.r >> (8 - Bits)) << 2 * Bits | (pixel.g >> (8 - Bits)) << Bits |
                                     pixel.b >> (8 - Bits)];
            if (place == 0) {
                place = uint32_t(all.size());
                all.emplace_back();
            }
            // Taken only after emplace_back, which may move the elements of `all`.
            TSums& cell = all[place];
            ++cell.count;
            cell.sums[0] += pixel.r;
            cell.sums[1] += pixel.g;
            cell.sums[2] += pixel.b;
        }
    }
    std::vector<TCell> cells;
    for (const uint32_t place : places) {
        if (place == 0)
            continue;
        const TSums& cell = all[place];
        const double count = double(cell.count);
        cells.push_back({count, {cell.sums[0] / count, cell.sums[1] / count, cell.sums[2] / count}});
    }
    return cells;
}

// Cells that share one entry of the palette.
struct TBox
{
    std::vector<TCell>::iterator first, last;
    double mean[3] = {}, error = 0;
    int axis = 0; // the channel that varies most

    // Gets the squared error in one pass as the weighted sum of squares less weight * mean². Two
    // cells of weight 1 at 10 and 20 have the mean 15 and the error 500 - 2 * 225 = 50. The range
    // must not be empty, since the means are divided by its weight.
    TBox(std::vector<TCell>::iterator begin, std::vector<TCell>::iterator end) : first(begin), last(end)
    {
        double weight = 0, squares[3] = {};
        for (auto cell = first; cell != last; ++cell) {
            weight += cell->weight;
            for (int i = 0; i < 3; ++i) {
                mean[i] += cell->weight * cell->mean[i];
                squares[i] += cell->weight * cell->mean[i] * cell->mean[i];
            }
        }
        double most = 0;
        for (int i = 0; i < 3; ++i) {
            mean[i] /= weight;
            // A single cell cannot be split, so its error is set to exactly 0 instead of a
            // rounding remainder.
            const double spread = last - first > 1 ? squares[i] - weight * mean[i] * mean[i] : 0;
            error += spread;
            if (spread > most) {
                most = spread;
                axis = i;
            }
        }
    }
};

// The colour errors that the pixels of a row pass on to the right and to the row below, in sixteenths.
class TSpread
{
public:
    // Pixel x has its errors at x + 1. The spare entry at each end takes what leaves the picture,
    // so Add needs no edge checks.
    explicit TSpread(int width) : here(width + 2), below(width + 2) {}

    // Must run before the first pixel of each row: what was collected for the row below becomes
    // the current row's.
    void NextRow()
    {
        std::swap(here, below);
        std::fill(below.begin(), below.end(), TError{});
    }
    int Corrected(int x, int channel, int value) const
    {
        // Adding 8 before the shift rounds to the nearest whole step: 24 sixteenths add 2, and -24
        // add -1.
        return Clamp255(value + ((here[x + 1][channel] + 8) >> 4));
    }
    void Add(int x, int channel, int error)
    {
        // The shares 7, 3, 5 and 1 make 16, so the whole error is passed on.
        here[x + 2][channel] += error * 7;
        below[x][channel] += error * 3;
        below[x + 1][channel] += error * 5;
        below[x + 2][channel] += error;
    }

private:
    using TError = std::array<int, 3>;
    std::vector<TError> here, below;
};
}

// `count` must not exceed the entries of TPalette, because up to that many colours are written
// into it.
TPalette OptimizedPalette(const TBitmap& picture, int count, std::optional<TColor> key)
{
    TBitmap converted;
    const TBitmap& source = In24Bits(picture, converted);
    TPalette palette{};
    // A picture of nothing but the key colour gives an empty list, which still counts as a result.
    // The splitting below therefore has at least one cell to start from.
    if (const auto own = OwnColors(source, count, key)) {
        std::copy(own->begin(), own->end(), palette.begin());
        return palette;
    }
    auto cells = CellsOf(source, key);
    std::vector<TBox> boxes{TBox(cells.begin(), cells.end())};
    while (int(boxes.size()) < count) {
        const auto worst = std::max_element(boxes.begin(), boxes.end(),
                                            [](const TBox& a, const TBox& b) { return a.error < b.error; });
        // A copy, because *worst is overwritten and push_back may move the boxes. The partition
        // reorders cells inside this box's range only, so the iterators of the other boxes stay
        // right.
        const TBox box = *worst;
        const auto middle = std::partition(box.first, box.last, [&](const TCell& cell) {
            return cell.mean[box.axis] <= box.mean[box.axis];
        });
        // The worst box having no error means that none has. The other two tests prevent an empty
        // box, should rounding put all cells on one side of the mean.
        if (box.error <= 0 || middle == box.first || middle == box.last)
            break;
        *worst = TBox(box.first, middle);
        boxes.push_back(TBox(middle, box.last));
    }
    std::transform(boxes.begin(), boxes.end(), palette.begin(), [](const TBox& box) {
        return ColorOf(Round(box.mean[0]), Round(box.mean[1]), Round(box.mean[2]));
    });
    return palette;
}

TBitmap ReduceColors(const TBitmap& picture, const TPalette& palette, bool dither, int count,
                     std::optional<TColor> key)
{
    TBitmap converted;
    const TBitmap& source = In24Bits(picture, converted);
    TPalette colors = palette;
    if (key) {
        // The key needs an index of its own that fits into a byte. With a count of 256 it takes
        // entry 255, so a palette made for 256 colours loses its last one.
        count = std::min(count, 255);
        colors[count] = *key;
    }
    TBitmap reduced = TBitmap::Raw(source.Width(), source.Height(), 8);
    reduced.SetPalette(colors);
    TNearestEntries nearest(palette, count);
    TSpread spread(dither ? source.Width() : 0);
    for (int y = 0; y < source.Height(); ++y) {
        uint8_t* const row = reduced.Row(y);
        if (dither)
            spread.NextRow();
        for (int x = 0; x < source.Width(); ++x) {
            const TPixel pixel = source.Pixel(x, y);
            if (ColorOf(pixel) == key) {
                row[x] = uint8_t(count);
            } else if (!dither) {
                row[x] = nearest(ColorOf(pixel));
            } else {
                const int r = spread.Corrected(x, 0, pixel.r), g = spread.Corrected(x, 1, pixel.g),
                          b = spread.Corrected(x, 2, pixel.b);
                row[x] = nearest(ColorOf(r, g, b));
                // The error is taken from the corrected value, so what came from earlier pixels
                // travels on. With only black and white, a grey of 100 turns black and passes 700
                // sixteenths to the right; a second 100 there becomes 144 and turns white.
                const TColor color = colors[row[x]];
                spread.Add(x, 0, r - RedOf(color));
                spread.Add(x, 1, g - GreenOf(color));
                spread.Add(x, 2, b - BlueOf(color));
            }
        }
    }
    return reduced;
}
