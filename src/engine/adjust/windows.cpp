#include "adjust/adjust.h"
#include "adjust/frame.h"

#include <cstring>

// Filters over a square window around each pixel. The window slides: a pixel costs the same at any radius.
// At the edges the outermost pixels repeat.
namespace
{
// Slides a window along the places 0 .. length - 1 of a line and calls use(i) for i from first to last - 1,
// when it covers i - before to i + after. add(place, times) puts a place in, or takes it out with -1 times.
template <class A, class U>
void SlideWindow(int first, int last, int length, int before, int after, const A& add, const U& use)
{
    const int from = first - before, to = first + after;
    if (from < 0)
        add(0, std::min(-from, to - from + 1));
    for (int i = std::max(from, 0); i <= std::min(to, length - 1); ++i)
        add(i, 1);
    if (to >= length)
        add(length - 1, to - std::max(from, length) + 1);
    for (int i = first; i < last; ++i) {
        if (i > first) {
            add(Clamp(i + after, 0, length - 1), 1);
            add(Clamp(i - before - 1, 0, length - 1), -1);
        }
        use(i);
    }
}

// ---- Largest and smallest

template <bool Largest>
KV_FAST void Better(const uint8_t* a, const uint8_t* b, uint8_t* __restrict result, int count)
{
    for (int i = 0; i < count; ++i)
        result[i] = Largest ? std::max(a[i], b[i]) : std::min(a[i], b[i]);
}

// Finds the largest or smallest value around each place of a line. A place has `step` bytes: a pixel, or a
// run of columns. The line is combined with itself moved by one place, then by two, four and so on. It begins
// `radius` places early, so that the window lies around each place.
template <bool Largest> class TExtremes
{
public:
    TExtremes(int length, int step, int radius)
        : step(step), radius(std::min(radius, length - 1)), line((length + this->radius) * step),
          wider(line.size())
    {
    }
    uint8_t* Place(int i) { return &line[(i + radius) * step]; }
    // Answers the results, place by place.
    const uint8_t* Find()
    {
        for (int i = 0; i < radius; ++i)
            std::memcpy(&line[i * step], Place(0), step);
        const int size = line.size();
        for (int known = 1, all = 2 * radius + 1; known < all;) {
            const int more = std::min(known, all - known), rest = std::max(size - more * step, 0);
            Better<Largest>(line.data(), line.data() + (size - rest), wider.data(), rest);
            std::copy(line.begin() + rest, line.end(), wider.begin() + rest);
            line.swap(wider);
            known += more;
        }
        return line.data();
    }

private:
    const int step, radius;
    std::vector<uint8_t> line, wider;
};

template <bool Largest> TBitmap Extremes(const TBitmap& source, int radius, int threads)
{
    constexpr int Run = 64;
    TBitmap made = TBitmap::Raw(source.Width(), source.Height());
    if (made.Empty())
        return made;
    const int bytes = made.RowBytes();
    RunBands(made.Height(), threads, [&](int first, int last) {
        TExtremes<Largest> row(made.Width(), 3, radius);
        for (int y = first; y < last; ++y) {
            std::memcpy(row.Place(0), source.Row(y), bytes);
            std::memcpy(made.Row(y), row.Find(), bytes);
        }
    });
    RunBands((bytes + Run - 1) / Run, threads, [&](int first, int last) {
        TExtremes<Largest> columns(made.Height(), Run, radius);
        for (int x = first * Run; x < std::min(last * Run, bytes); x += Run) {
            const int count = std::min(Run, bytes - x);
            for (int y = 0; y < made.Height(); ++y)
                std::memcpy(columns.Place(y), made.Row(y) + x, count);
            const uint8_t* found = columns.Find();
            for (int y = 0; y < made.Height(); ++y, found += Run)
                std::memcpy(made.Row(y) + x, found, count);
        }
    });
    return made;
}

TBitmap Extremes(const TBitmap& source, int radius, bool largest, int threads)
{
    return (largest ? Extremes<true> : Extremes<false>)(source, radius, threads);
}

// ---- Median

// For each value, how many pixels have at most this value.
template <class Count> struct alignas(64) TCounts : std::array<Count, 256>
{
};
using TColumnCounts = TCounts<uint8_t>;
using TWindowCounts = TCounts<uint16_t>;

// A column counts up to 255 pixels.
constexpr int WidestMedian = 127;

KV_FAST void AddPixels(TColumnCounts* __restrict columns, const uint8_t* channel, int count, uint8_t times)
{
    for (int x = 0; x < count; ++x)
        for (int value = 0; value < 256; ++value)
            columns[x][value] += uint8_t(value) >= channel[3 * x] ? times : 0;
}

KV_FAST void AddColumn(TWindowCounts& __restrict window, const TColumnCounts& column, uint16_t times)
{
    for (int value = 0; value < 256; ++value)
        window[value] += column[value] * times;
}

// The value at this place when all are sorted.
KV_FAST uint8_t Sorted(const TWindowCounts& window, uint16_t place)
{
    uint16_t smaller = 0;
    for (const uint16_t count : window)
        smaller += count <= place;
    return smaller;
}

// One channel of a part of the picture. Each column keeps count of its pixels in the window's rows.
void Medians(const TBitmap& source, TBitmap& target, int channel, int radius, const TRect& area)
{
    const int width = source.Width(), left = std::max(area.left - radius, 0),
              right = std::min(area.right + radius, width), middle = (2 * radius + 1) * (2 * radius + 1) / 2;
    std::vector<TColumnCounts> columns(right - left);
    const auto addrow = [&](int y, int times) {
        AddPixels(columns.data(), source.Row(y) + 3 * left + channel, right - left, times);
    };
    SlideWindow(area.top, area.bottom, source.Height(), radius, radius, addrow, [&](int y) {
        TWindowCounts window{};
        uint8_t* const row = target.Row(y) + channel;
        const auto addcolumn = [&](int x, int times) { AddColumn(window, columns[x - left], times); };
        SlideWindow(area.left, area.right, width, radius, radius, addcolumn,
                    [&](int x) { row[3 * x] = Sorted(window, middle); });
    });
}

[[gnu::always_inline]] inline uint8_t MiddleOf(uint8_t a, uint8_t b, uint8_t c)
{
    return std::max(std::min(a, b), std::min(std::max(a, b), c));
}

// Three rows that begin one pixel further left. The median of nine is the median of three: the largest of the
// columns' minima, the median of their medians, and the smallest of their maxima.
KV_FAST void MediansOfNine(const uint8_t* a, const uint8_t* b, const uint8_t* c, uint8_t* __restrict made,
                           int count)
{
    for (int i = 0; i < count; ++i) {
        uint8_t low[3], middle[3], high[3];
        for (int k = 0; k < 3; ++k) {
            const uint8_t x = a[i + 3 * k], y = b[i + 3 * k], z = c[i + 3 * k];
            low[k] = std::min(std::min(x, y), z);
            middle[k] = MiddleOf(x, y, z);
            high[k] = std::max(std::max(x, y), z);
        }
        made[i] =
            MiddleOf(std::max(std::max(low[0], low[1]), low[2]), MiddleOf(middle[0], middle[1], middle[2]),
                     std::min(std::min(high[0], high[1]), high[2]));
    }
}

TBitmap MediansOfNine(const TBitmap& source, int threads)
{
    const int width = source.Width();
    TBitmap made = TBitmap::Raw(width, source.Height());
    RunBands(made.Height(), threads, [&](int first, int last) {
        std::vector<TPixel> rows[3];
        for (int y = first - 1; y <= last; ++y) {
            std::swap(rows[0], rows[1]);
            std::swap(rows[1], rows[2]);
            rows[2].resize(width + 2);
            CopyNearest(source, -1, y, width + 2, rows[2].data());
            if (y > first)
                MediansOfNine(&rows[0][0].b, &rows[1][0].b, &rows[2][0].b, made.Row(y - 1), 3 * width);
        }
    });
    return made;
}

TBitmap Medians(const TBitmap& source, int radius, int threads)
{
    if (radius == 1)
        return MediansOfNine(source, threads);
    constexpr int Stripe = 1024; // as many columns as the cache holds counts for
    TBitmap made = TBitmap::Raw(source.Width(), source.Height());
    RunBands(made.Height(), threads, [&](int first, int last) {
        for (int x = 0; x < made.Width(); x += Stripe)
            for (int channel = 0; channel < 3; ++channel)
                Medians(source, made, channel, radius, {x, first, std::min(x + Stripe, made.Width()), last});
    });
    return made;
}

// ---- Mean

KV_FAST void AddRow(int64_t* sums, const uint8_t* row, int count, int times)
{
    for (int i = 0; i < count; ++i)
        sums[i] += int64_t(row[i]) * times;
}

// The sums can hold a window of this size.
constexpr int WidestMean = 1 << 24;

// The window is 2 * half pixels wide and reaches one further up and left.
TBitmap Means(const TBitmap& source, int half, int threads)
{
    TBitmap made = TBitmap::Raw(source.Width(), source.Height());
    if (made.Empty())
        return made;
    const int width = made.Width();
    const double size = 4.0 * half * half;
    RunBands(made.Height(), threads, [&](int first, int last) {
        std::vector<int64_t> columns(3 * width);
        const auto addrow = [&](int y, int times) {
            AddRow(columns.data(), source.Row(y), 3 * width, times);
        };
        SlideWindow(first, last, made.Height(), half, half - 1, addrow, [&](int y) {
            int64_t b = 0, g = 0, r = 0;
            TPixel* const row = made.Pixels(y);
            const auto addcolumn = [&](int x, int times) {
                b += columns[3 * x] * times;
                g += columns[3 * x + 1] * times;
                r += columns[3 * x + 2] * times;
            };
            SlideWindow(0, width, width, half, half - 1, addcolumn, [&](int x) {
                row[x] = {uint8_t(b / size), uint8_t(g / size), uint8_t(r / size)};
            });
        });
    });
    return made;
}

// ---- A filtered picture and the layer

// make() answers the filtered picture.
template <class F> bool Filter(TqzImageVcl& img, int index, const TBitmap& source, TReach reach, F make)
{
    return Begin(img, index, source, reach) &&
           Attempt([&] { return On(reach, img, index, make(), [](TPixel p) { return p; }); });
}

bool NearExtreme(TqzImageVcl& img, int index, bool largest, TReach reach)
{
    const TBitmap& source = PixelsOf(img, index);
    return Filter(img, index, source, reach, [&] { return Extremes(source, 1, largest, img.Threads()); });
}

bool WindowMean(TqzImageVcl& img, int index, const TBitmap& source, int half, TReach reach)
{
    return half > 0 && half <= WidestMean &&
           Filter(img, index, source, reach, [&] { return Means(source, half, img.Threads()); });
}
}

bool LayerMaxValue(TqzImageVcl& img, int index)
{
    return NearExtreme(img, index, true, WholeLayer);
}

bool LayerMaxValueWithSelrgn(TqzImageVcl& img, int index)
{
    return NearExtreme(img, index, true, Selection);
}

bool LayerMinValue(TqzImageVcl& img, int index)
{
    return NearExtreme(img, index, false, WholeLayer);
}

bool LayerMinValueWithSelrgn(TqzImageVcl& img, int index)
{
    return NearExtreme(img, index, false, Selection);
}

bool LayerSameValue(TqzImageVcl& img, int index, const TBitmap& srcbmp, int value, uint8_t opn)
{
    return value >= 0 && Filter(img, index, srcbmp, WholeLayer,
                                [&] { return Extremes(srcbmp, value, opn != 0, img.Threads()); });
}

// What is not selected becomes the source.
bool LayerSameValueWithSelrgn(TqzImageVcl& img, int index, const TBitmap& srcbmp, int value, uint8_t opn)
{
    return value >= 0 && Begin(img, index, srcbmp, AlignedSelection) && Attempt([&] {
               TqzLayer& layer = img.Layers[index];
               TBitmap made = Extremes(srcbmp, value, opn != 0, img.Threads());
               MixSelected(img, {layer.lx, layer.ly}, srcbmp, made);
               made.SetSize(layer.Width(), layer.Height());
               layer.Data = std::move(made);
               return true;
           });
}

bool LayerZhongJianZhi(TqzImageVcl& img, int index, const TBitmap& srcbmp, int Value)
{
    if (Value < 1 || Value > WidestMedian)
        return Restore(img, index, srcbmp);
    return Filter(img, index, srcbmp, WholeLayer, [&] { return Medians(srcbmp, Value, img.Threads()); });
}

// Looks only at the selected box, whose edge pixels repeat.
bool LayerZhongJianZhiWithSelrgn(TqzImageVcl& img, int index, const TBitmap&, int Value)
{
    return OnSelectedBox(img, index, [&](TBitmap& colors, TBitmap&) {
        if (Value < 1 || Value > WidestMedian)
            return false;
        colors = Medians(colors, Value, img.Threads());
        return true;
    });
}

bool LayerPJBluer(TqzImageVcl& img, int index, const TBitmap& Srcbmp, int Value)
{
    return WindowMean(img, index, Srcbmp, Value, WholeLayer);
}

bool LayerPJBluerWithSelrgn(TqzImageVcl& img, int index, const TBitmap& Srcbmp, int Value)
{
    return WindowMean(img, index, Srcbmp, Value, Selection);
}
