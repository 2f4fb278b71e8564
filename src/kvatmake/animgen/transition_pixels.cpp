// The motions that work pixel by pixel, and the dissolves.

#include "animgen/transition.h"
#include "animgen/transition_stage.h"
#include "platform/random.h"

#include <numbers>

namespace
{
// Puts the pieces of the target on the source in random order. `dst` is redrawn after every few of them.
void Dissolve(const TBitmap& source, const TBitmap& target, std::vector<TRect> pieces, int every,
              TBitmap& dst)
{
    // The stage merely collects the pieces, so its percentage does not matter and is 0.
    TStage stage(source, target, 0);
    for (int shown = 1; !pieces.empty(); ++shown) {
        // Erasing the piece afterwards makes each one appear exactly once.
        const auto piece = pieces.begin() + Random(int(pieces.size()));
        stage.Show(*piece);
        pieces.erase(piece);
        if (shown % every == 0)
            TCanvas(dst).Draw(0, 0, stage.Work);
    }
    TCanvas(dst).Draw(0, 0, target);
}
}

// Works backwards: for each pixel of Dest it looks up the pixel of Source that the turn brings
// there, so the turned picture gets no holes. Where that lies outside the common box, Dest keeps
// its pixel.
void RotateBmpOnto(TBitmap& Dest, const TBitmap& Source, int cx, int cy, long double angle)
{
    const TReal c = std::cos(angle), s = std::sin(angle);
    // Doubles are several times faster and round alike, unless the value lies next to a half.
    const auto turned = [](int dx, TReal a, double fasta, TReal b, double fastb) {
        const double fast = dx * fasta + fastb;
        const int nearest = RoundInRange(fast);
        // For 12.4999995 the distance to 12 is above the limit, so the sum is computed again in
        // long double, which decides the rounding.
        return std::abs(fast - nearest) < 0.499999 ? nearest : Round(dx * a + b);
    };
    const TRect both = Intersection(Dest.Box(), Source.Box());
    const double fastc = double(c), fasts = double(s);
    for (int y = 0; y < both.bottom; ++y) {
        const TReal rowu = -((y - cy) * s), rowt = (y - cy) * c;
        const double fastu = double(rowu), fastt = double(rowt);
        TPixel* const row = Dest.Pixels(y);
        for (int x = 0; x < both.right; ++x) {
            const int u = turned(x - cx, c, fastc, rowu, fastu) + cx;
            const int t = turned(x - cx, s, fasts, rowt, fastt) + cy;
            if (both.Contains(u, t))
                row[x] = Source.Pixel(u, t);
        }
    }
}

void motion::Fade(TStage& stage, int)
{
    // Both shares are rounded down, so with p from 0 to 100 their sum cannot exceed 255. At 30
    // percent, 200 below and 100 above give 140 + 30 = 170.
    uint8_t upper[256], lower[256];
    for (int value = 0; value < 256; ++value) {
        upper[value] = stage.p * value / 100;
        lower[value] = (100 - stage.p) * value / 100;
    }
    const std::size_t bytes = stage.Work.RowBytes();
    for (int y = 0; y < stage.H; ++y) {
        uint8_t* const row = stage.Work.Row(y);
        std::transform(row, row + bytes, stage.Over.Row(y), row,
                       [&](uint8_t base, uint8_t over) { return lower[base] + upper[over]; });
    }
}

void motion::Swing(TStage& stage, int variant)
{
    const TPoint pivots[] = {{0, 0}, {0, stage.H}, {stage.W, 0}, {stage.W, stage.H}};
    constexpr int senses[] = {1, -1, -1, 1, -1, 1, 1, -1};
    // Variants 5 to 8 use the corners of 1 to 4 again, with the opposite sense of rotation.
    const TPoint pivot = pivots[(variant - 1) % 4];
    // The angle falls from a quarter turn at 0 percent through 45 degrees at 50 to none at 100.
    RotateBmpOnto(stage.Work, stage.Over, pivot.x, pivot.y,
                  senses[variant - 1] * ((100 - stage.p) * std::numbers::pi_v<TReal> / 200));
}

void DissolveCells(const TBitmap& source, const TBitmap& target, int value, int, TBitmap& dst)
{
    SeedRandom();
    // A picture under 80 pixels wide or 60 high gives a cell size of 0, with which the loops below
    // would not advance.
    const int width = source.Width() / 80, height = source.Height() / 60;
    if (value != 1 || width == 0 || height == 0)
        return;
    std::vector<TRect> cells;
    // Cells may stick out at the right and bottom. At a width of 650 the last column starts at
    // 648, and the stage cuts it to 2 pixels.
    for (int x = 0; x < source.Width(); x += width)
        for (int y = 0; y < source.Height(); y += height)
            cells.push_back(Sized(x, y, width, height));
    Dissolve(source, target, std::move(cells), 40, dst);
}

void DissolveLines(const TBitmap& source, const TBitmap& target, int value, int variant, TBitmap& dst)
{
    SeedRandom();
    if (value != 1)
        return;
    std::vector<TRect> lines;
    // The condition on the variant lets only one of the two loops run. The line at the height
    // itself lies outside and draws nothing, but counts as a piece.
    for (int y = 0; variant == 1 && y <= source.Height(); ++y)
        lines.push_back(Sized(0, y, source.Width(), 1));
    for (int x = 0; variant == 2 && x <= source.Width(); ++x)
        lines.push_back(Sized(x, 0, 1, source.Height()));
    Dissolve(source, target, std::move(lines), variant == 1 ? 6 : 8, dst);
}
