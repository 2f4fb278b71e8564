#include "adjust/adjust.h"
#include "adjust/frame.h"
#include "platform/canvas.h"

#include <numbers>
#include <numeric>

namespace
{
// ---- Motion blur: the mean of a pixel and those on a short line through it

// The line's places without its centre. It gets flatter or steeper evenly with the angle; a falling one is a
// pixel shorter on both sides.
std::vector<TPoint> Line(int angle, int length)
{
    const int slope = std::abs(angle), longer = Trunc(length / 2.0 + 0.5),
              shorter = Trunc(length / 2.0 - 0.5);
    const bool falling = angle < 0 && angle > -90;
    const bool steep = slope > 45;
    int reach = longer, across;
    if (slope == 45) {
        across = longer;
    } else if (falling) {
        reach = shorter;
        across = steep ? Round(shorter * (90 - slope) / 45.0 - 0.5) : Trunc(shorter * slope / 45.0 - 0.5);
    } else {
        across = Trunc((steep ? longer * (90 - slope) / 45.0 : longer * (slope / 45.0)) + 0.5);
    }
    std::vector<TPoint> line;
    const double share = double(across) / reach;
    for (int i = 1; i <= reach; ++i) {
        const int aside = HalfUp(i * share), x = steep ? aside : i, y = steep ? i : aside;
        line.push_back({x, falling ? y : -y});
        line.push_back({-x, falling ? -y : y});
    }
    return line;
}

// The places of a line that follow each other in one row, taken together.
TRegion Stretches(std::vector<TPoint> line)
{
    std::ranges::sort(line, {}, [](TPoint p) { return std::pair(p.y, p.x); });
    TRegion stretches;
    for (const TPoint p : line) {
        if (stretches.empty() || stretches.back().y != p.y || stretches.back().right != p.x)
            stretches.push_back({p.y, p.x, p.x});
        ++stretches.back().right;
    }
    return stretches;
}

template <int Sign> KV_FAST void AddBytes(int* __restrict sums, const uint8_t* bytes, int count)
{
    for (int i = 0; i < count; ++i)
        sums[i] += Sign * bytes[i];
}

// The sums of one row of a plane. A long stretch is not added place by place: from each pixel to the next its
// sum changes only by what enters and what leaves it. The numbers of samples are kept as such changes too.
class TRowSums
{
public:
    TRowSums(int width, int channels)
        : width(width), channels(channels), sums(width * channels), changes(sums.size()), counts(width + 1)
    {
    }

    // Each pixel gains those from `left` to `right` - 1 places beside it.
    void Add(const uint8_t* row, int left, int right)
    {
        const bool wide = right - left > 2;
        for (int dx = left; dx < right; ++dx) {
            ++counts[Clamp(-dx, 0, width)];
            --counts[Clamp(width - dx, 0, width)];
            if (!wide)
                AddMoved<1>(sums, row, dx, 0, width);
            else // the first pixel changes from nothing
                AddMoved<1>(changes, row, dx, 0, 1);
        }
        if (wide) {
            AddMoved<1>(changes, row, right - 1, 1, width);
            AddMoved<-1>(changes, row, left - 1, 1, width);
        }
    }

    // Writes the means and begins anew.
    void TakeMeans(uint8_t* row)
    {
        std::partial_sum(counts.begin(), counts.end(), counts.begin());
        for (int channel = 0; channel < channels; ++channel) {
            for (int x = 0, i = channel, running = 0; x < width; ++x, i += channels) {
                running += changes[i];
                row[i] = Round((sums[i] + running) / double(counts[x]));
            }
        }
        for (auto* const values : {&sums, &changes, &counts})
            std::ranges::fill(*values, 0);
    }

private:
    const int width, channels;
    std::vector<int> sums, changes, counts;

    // The pixels from `first` to `last` - 1 gain those dx further right, where the row has any.
    template <int Sign> void AddMoved(std::vector<int>& to, const uint8_t* row, int dx, int first, int last)
    {
        first = std::max(first, -dx);
        last = std::min(last, width - dx);
        if (first < last)
            AddBytes<Sign>(&to[first * channels], row + (first + dx) * channels, (last - first) * channels);
    }
};

// One plane. The centre of each line is the pixel of `plane`, all other places are those of the source.
TBitmap MotionBlur(TBitmap plane, const TBitmap& source, int angle, int length, int threads)
{
    const auto stretches = Stretches(Line(angle, length));
    RunBands(plane.Height(), threads, [&](int first, int last) {
        TRowSums sums(plane.Width(), plane.Bits() / 8);
        for (int y = first; y < last; ++y) {
            sums.Add(plane.Row(y), 0, 1);
            for (const TSpan& stretch : stretches)
                if (y + stretch.y >= 0 && y + stretch.y < source.Height())
                    sums.Add(source.Row(y + stretch.y), stretch.left, stretch.right);
            sums.TakeMeans(plane.Row(y));
        }
    });
    return plane;
}

// ---- Blurs around a centre: the mean of the places that a pixel passes on its way

// A step leads a pixel to its start + matrix * arm.
struct TStep
{
    double xx, xy, yx, yy;
};

// Starts and arms of the pixels of a tile, by column and by row.
struct TArms
{
    double startx[TTile::Side] = {}, starty[TTile::Side] = {}, armx[TTile::Side] = {}, army[TTile::Side] = {};
};

// Steps that lead outside take the nearest pixel on the edge or do not count. The whole tile goes step by
// step: its pixels stay together on their way, and in the cache.
KV_FAST void MeanOfSteps(const TTile& tile, const TArms& arms, const std::vector<TStep>& steps, bool repeat)
{
    constexpr int Side = TTile::Side;
    const int width = tile.source.Width(), right = width - 1, bottom = tile.source.Height() - 1;
    const auto* const pixels = reinterpret_cast<const uint32_t*>(tile.source.Row(0));
    uint32_t b[Side][Side] = {}, g[Side][Side] = {}, r[Side][Side] = {}, a[Side][Side] = {},
             counts[Side][Side] = {};
    for (const TStep& step : steps) {
        for (int i = 0; i < Side; ++i) {
            const double downx = arms.army[i] * step.xy, downy = arms.army[i] * step.yy;
            uint32_t at[Side], counted[Side], found[Side];
            for (int j = 0; j < Side; ++j) {
                const int x = RoundInRange(arms.startx[j] + arms.armx[j] * step.xx + downx),
                          y = RoundInRange(arms.starty[i] + arms.armx[j] * step.yx + downy);
                const int inx = std::min(std::max(x, 0), right), iny = std::min(std::max(y, 0), bottom);
                counted[j] = repeat | ((x == inx) & (y == iny));
                at[j] = iny * width + inx;
            }
            for (int j = 0; j < Side; ++j)
                found[j] = pixels[at[j]];
            for (int j = 0; j < Side; ++j) {
                const uint32_t pixel = found[j] & -counted[j];
                b[i][j] += pixel & 255;
                g[i][j] += pixel >> 8 & 255;
                r[i][j] += pixel >> 16 & 255;
                a[i][j] += pixel >> 24;
                counts[i][j] += counted[j];
            }
        }
    }
    for (int i = 0; i < tile.height; ++i) {
        for (int j = 0; j < tile.width; ++j) {
            const auto mean = [n = double(counts[i][j])](int sum) { return uint8_t(sum / n); };
            tile.pixels[i][j] = {mean(b[i][j]), mean(g[i][j]), mean(r[i][j]), mean(a[i][j])};
        }
    }
}

int Centre(int length, int offset)
{
    const int centre = length / 2 + offset;
    return centre == 0 ? 1 : centre;
}

// Both axes move away from the centre independently. The centre keeps what the layer holds.
auto ZoomBlur(int count, int Vx, int Vy, bool repeat)
{
    std::vector<TStep> steps;
    for (int step = 0; step < count; ++step)
        steps.push_back({double(step), 0, 0, double(step)});
    return [=](const TTile& tile) {
        const int cx = Centre(tile.source.Width(), Vx), cy = Centre(tile.source.Height(), Vy);
        const auto speed = [](int place, int centre) {
            return place < centre ? -(1 - double(place) / centre) : double(place - centre) / std::abs(centre);
        };
        TArms arms;
        for (int i = 0; i < TTile::Side; ++i) {
            arms.startx[i] = tile.x + i;
            arms.starty[i] = tile.y + i;
            arms.armx[i] = speed(tile.x + i, cx);
            arms.army[i] = speed(tile.y + i, cy);
        }
        const bool keeps = TRect{tile.x, tile.y, tile.x + tile.width, tile.y + tile.height}.Contains(cx, cy);
        TPixel32 unused, &centre = keeps ? tile.pixels[cy - tile.y][cx - tile.x] : unused;
        const TPixel32 old = centre;
        MeanOfSteps(tile, arms, steps, repeat);
        centre = old;
    };
}

// Clockwise, in steps of so many degrees.
auto Turning(int count, double degrees, int cx, int cy, bool repeat)
{
    std::vector<TStep> steps;
    for (int step = 0; step < count; ++step) {
        const double angle = step * degrees * std::numbers::pi / 180, sine = std::sin(angle),
                     cosine = std::cos(angle);
        steps.push_back({cosine, -sine, sine, cosine});
    }
    return [=](const TTile& tile) {
        TArms arms;
        for (int i = 0; i < TTile::Side; ++i) {
            arms.startx[i] = cx;
            arms.starty[i] = cy;
            arms.armx[i] = tile.x + i - cx;
            arms.army[i] = tile.y + i - cy;
        }
        MeanOfSteps(tile, arms, steps, repeat);
    };
}

// Far from the centre a degree is long, and one sample for each would show as so many sharp copies. There
// each pixel first becomes the mean of the arc to the next degree.
TPlanesEffect RotationBlur(int count, int Vx, int Vy, bool repeat, int threads)
{
    return [=](TBitmap& colors, TBitmap& alpha) {
        constexpr double LongDegree = 6, ArcStep = 3; // pixels
        const int cx = Centre(colors.Width(), Vx), cy = Centre(colors.Height(), Vy);
        const auto degree = [](int dx, int dy) { return std::hypot(dx, dy) * std::numbers::pi / 180; };
        const double longest = degree(std::max(std::abs(cx), std::abs(colors.Width() - cx)),
                                      std::max(std::abs(cy), std::abs(colors.Height() - cy)));
        if (count > 1 && longest > LongDegree) {
            const int samples = int(std::ceil(longest / ArcStep));
            const auto arcs = Turning(samples, 1.0 / samples, cx, cy, repeat);
            Rewrite(Joined(colors, alpha, threads), colors, alpha, threads, [&](const TTile& tile) {
                arcs(tile);
                for (int i = 0; i < tile.height; ++i)
                    for (int j = 0; j < tile.width; ++j)
                        if (degree(tile.x + j - cx, tile.y + i - cy) <= LongDegree)
                            tile.pixels[i][j] = tile.source.Pixels32(tile.y + i)[tile.x + j];
            });
        }
        Rewrite(Joined(colors, alpha, threads), colors, alpha, threads, Turning(count, 1, cx, cy, repeat));
        return true;
    };
}
}

bool LayerDtBlur(TqzImageVcl& img, int index, int AngleV, int Value, const TBitmap& Srcbmp1,
                 const TBitmap& Srcbmp2)
{
    if (!Fits(img, index, Srcbmp1, Srcbmp2) || std::abs(AngleV) > 90)
        return false;
    return Attempt([&] {
        TqzLayer& layer = img.Layers[index];
        TBitmap colors = MotionBlur(layer.Data, Srcbmp1, AngleV, Value, img.Threads());
        TBitmap alpha = MotionBlur(layer.mark8, Srcbmp2, AngleV, Value, img.Threads());
        layer.Data = std::move(colors);
        layer.mark8 = std::move(alpha);
        return true;
    });
}

// The colours are mixed with the source, the alpha plane with the layer's own.
bool LayerDtBlurWithSelRgn(TqzImageVcl& img, int index, int AngleV, int Value, const TBitmap& Srcbmp1,
                           const TBitmap& Srcbmp2)
{
    if (!Fits(img, index, Srcbmp1, Srcbmp2) || std::abs(AngleV) > 90 || !img.RefselRgn(index))
        return false;
    return Attempt([&] {
        TqzLayer& layer = img.Layers[index];
        TBitmap colors = MotionBlur(layer.Data, Srcbmp1, AngleV, Value, img.Threads());
        TBitmap alpha = MotionBlur(Srcbmp2, Srcbmp2, AngleV, Value, img.Threads());
        MixSelected(img, {layer.lx, layer.ly}, Srcbmp1, colors);
        MixSelected(img, {layer.lx, layer.ly}, layer.mark8, alpha);
        layer.Data = std::move(colors);
        layer.mark8 = std::move(alpha);
        return true;
    });
}

bool LayerZoomBlur(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcbmp1, int Value,
                   int Vx, int Vy, bool reside)
{
    return Value < 1 ? Restore(img, index, srcbmp)
                     : OnPlanes(img, index, srcbmp, srcbmp1, ZoomBlur(Value, Vx, Vy, reside));
}

bool LayerZoomBlurWithSelrgn(TqzImageVcl& img, int index, const TBitmap&, const TBitmap&, int Value, int Vx,
                             int Vy, bool reside)
{
    return Value > 0 && OnPlanesOfSelectedBox(img, index, ZoomBlur(Value, Vx, Vy, reside));
}

bool LayerRotateBlur(TqzImageVcl& img, int index, const TBitmap& srcbmp, const TBitmap& srcbmp1, int Value,
                     int Vx, int Vy, bool reside)
{
    if (Value < 1)
        return Restore(img, index, srcbmp);
    return Fits(img, index, srcbmp, srcbmp1) && Attempt([&] {
               TBitmap colors = srcbmp, alpha = srcbmp1;
               RotationBlur(Value, Vx, Vy, reside, img.Threads())(colors, alpha);
               img.Layers[index].Data = std::move(colors);
               img.Layers[index].mark8 = std::move(alpha);
               return true;
           });
}

bool LayerRotateBlurWithSelrgn(TqzImageVcl& img, int index, const TBitmap&, const TBitmap&, int Value, int Vx,
                               int Vy, bool reside)
{
    return Value > 0 && OnSelectedBox(img, index, RotationBlur(Value, Vx, Vy, reside, img.Threads()));
}
