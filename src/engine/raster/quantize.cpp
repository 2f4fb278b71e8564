/*
 * Chooses 256 colours for a picture. Pixels are counted in 4096 cells, one for each combination of
 * the high nibbles of red, green and blue; the cells are sorted by count, and the fullest ones
 * give the palette, completed with their most frequent low nibbles. When fewer than 256 cells are
 * in use, CreateYh256Pal leaves black entries, while BuildOptimizedPalette takes further colours
 * from the same cells.
 */
#include "raster/quantize.h"

#include "platform/random.h"

#include <cstdlib>
#include <numeric>
#include <vector>

namespace
{
struct TCell
{
    uint32_t Count = 0;
    std::array<uint32_t, 16> Red{}, Green{}, Blue{}; // how often each low nibble occurs
};

std::vector<TCell> CountCells(const TBitmap& bmp)
{
    std::vector<TCell> cells(4096);
    for (int y = 0; y < bmp.Height(); ++y) {
        for (int x = 0; x < bmp.Width(); ++x) {
            const TPixel pixel = bmp.Pixel(x, y);
            // A pixel of 200, 100, 50 has the high nibbles 12, 6 and 3, which the code below reads
            // back from the index 12 + 6 * 16 + 3 * 256 = 876.
            TCell& cell = cells[PackColor444(pixel.r / 16, pixel.g / 16, pixel.b / 16)];
            ++cell.Count;
            ++cell.Red[pixel.r % 16];
            ++cell.Green[pixel.g % 16];
            ++cell.Blue[pixel.b % 16];
        }
    }
    return cells;
}

// The order among equal counts decides which colours survive, so no other sort will do.
std::vector<int> ByCount(const std::vector<TCell>& cells)
{
    std::vector<int> order(cells.size());
    std::iota(order.begin(), order.end(), 0);
    std::vector<uint32_t> counts(cells.size());
    for (std::size_t i = 0; i < cells.size(); ++i)
        counts[i] = cells[i].Count;
    // Counts of 1, 1, 2 end in the order 2, 1, 0, where a stable sort would give 2, 0, 1.
    for (std::size_t i = 1; i < cells.size(); ++i) {
        for (std::size_t j = 0; j < i; ++j) {
            if (counts[i] > counts[j]) {
                std::swap(counts[i], counts[j]);
                std::swap(order[i], order[j]);
            }
        }
    }
    return order;
}

TColor ColorOfCell(int index, const TCell& cell)
{
    if (cell.Count == 0)
        return clBlack;
    // The nibble is chosen for each channel by itself, so the colour need not occur in the
    // picture. Among equal counts the smallest nibble wins.
    const auto likeliest = [](int high, const std::array<uint32_t, 16>& counts) {
        return high * 16 + int(std::max_element(counts.begin(), counts.end()) - counts.begin());
    };
    return ColorOf(likeliest(index % 16, cell.Red), likeliest(index / 16 % 16, cell.Green),
                   likeliest(index / 256, cell.Blue));
}

TPixel Nearest(const TPalette& palette, TPixel pixel)
{
    const auto distance = [=](TColor color) {
        return std::abs(pixel.r - RedOf(color)) + std::abs(pixel.g - GreenOf(color)) +
               std::abs(pixel.b - BlueOf(color));
    };
    return PixelOf(*std::min_element(palette.begin(), palette.end(),
                                     [&](TColor a, TColor b) { return distance(a) < distance(b); }));
}
}

TPalette CreateYh256Pal(TBitmap& bmp, bool ref)
{
    // Changes the caller's bitmap even when ref is false.
    bmp.SetBits(24);
    const std::vector<TCell> cells = CountCells(bmp);
    const std::vector<int> order = ByCount(cells);
    TPalette palette{};
    for (int k = 0; k < 256; ++k)
        palette[k] = ColorOfCell(order[k], cells[order[k]]);
    for (int y = 0; ref && y < bmp.Height(); ++y)
        for (int x = 0; x < bmp.Width(); ++x)
            bmp.Pixels(y)[x] = Nearest(palette, bmp.Pixel(x, y));
    return palette;
}

// The channel value with the most frequent low nibble. That nibble is removed from the counts.
static int TakeLikeliest(int high, std::array<uint32_t, 16>& counts)
{
    const auto most = std::max_element(counts.begin(), counts.end());
    *most = 0;
    return high * 16 + int(most - counts.begin());
}

TPalette BuildOptimizedPalette(const TBitmap& bmp)
{
    TPalette palette{};
    palette[255] = clWhite;
    // Without pixels `used` would be 0, and the remainder below would divide by it.
    if (bmp.Empty())
        return palette;
    std::vector<TCell> cells = CountCells(bmp);
    const std::vector<int> order = ByCount(cells);
    const int used =
        int(std::count_if(cells.begin(), cells.end(), [](const TCell& cell) { return cell.Count; }));
    for (int s = 0; s < 256; ++s) {
        // With 100 cells in use, s = 0, 100 and 200 all take the fullest cell. Each round finds
        // the next most frequent nibble of a channel, as long as one is left, because
        // TakeLikeliest has cleared the earlier ones.
        const int index = order[s % std::min(used, 256)];
        TCell& cell = cells[index];
        const int red = TakeLikeliest(index % 16, cell.Red),
                  green = TakeLikeliest(index / 16 % 16, cell.Green);
        palette[s] = ColorOf(red, green, TakeLikeliest(index / 256, cell.Blue));
    }

    // One black is enough. Random colours of the picture replace the others and what occurs twice.
    const auto anypixel = [&] { return ColorOf(bmp.Pixel(Random(bmp.Width()), Random(bmp.Height()))); };
    const auto begin = palette.begin(), end = palette.end();
    const auto black = std::find(begin, end, clBlack);
    const auto second = black == end ? end : std::find(black + 1, end, clBlack);
    for (auto entry = second; entry != end; ++entry)
        if (*entry == clBlack)
            *entry = anypixel();
    for (auto entry = second; entry != end; ++entry)
        for (auto earlier = begin; earlier != entry; ++earlier)
            if (*entry == *earlier)
                *entry = anypixel();
    // Set again, since the steps above also fill entry 255.
    palette[255] = clWhite;
    return palette;
}
