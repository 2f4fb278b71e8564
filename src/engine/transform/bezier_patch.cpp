/*
 * Bends a picture by evaluating a Bézier surface at the corners of a grid and filling each cell as
 * two textured triangles. DistortLayer joins colours and alpha into one picture, MeshOf turns
 * control points into pixel positions, Distorted draws the cells, and the result is split back
 * into the layer. The work is divided into bands of rows, and each band draws all cells that touch
 * it but writes only its own rows. Pts must hold Count * Count points, as ReSetPts leaves it.
 */
#include "transform/bezier_patch.h"

#include "platform/numbers.h"
#include "platform/threads.h"
#include "raster/planes.h"

#include <numeric>

namespace
{
// The weights of `count` control points at t. The recurrence needs no binomials, so any degree will do.
std::vector<double> Bernstein(int count, double t)
{
    // Needs a count of at least 1. For three points at t = 0.5 the weights go from 1, 0, 0 to 0.5,
    // 0.5, 0 and then 0.25, 0.5, 0.25; their sum stays 1.
    std::vector<double> weights(count);
    weights[0] = 1;
    for (int degree = 1; degree < count; ++degree) {
        // Runs downwards because weights[i - 1] must still belong to the previous degree.
        for (int i = degree; i > 0; --i)
            weights[i] = weights[i] * (1 - t) + weights[i - 1] * t;
        weights[0] *= 1 - t;
    }
    return weights;
}

QPointF Weighted(const std::vector<double>& weights, const QPointF* points)
{
    return std::inner_product(weights.begin(), weights.end(), points, QPointF());
}

// A place in the result and the place in the picture that it shows.
struct TVertex
{
    QPointF at, from;
};

// The place on an edge at height y. Starting from its upper end, both triangles get the same result.
TVertex OnEdge(const TVertex& upper, const TVertex& lower, double y)
{
    // A level edge would divide by zero; DrawTriangle asks only for edges that the row's centre
    // crosses.
    const double share = (y - upper.at.y()) / (lower.at.y() - upper.at.y());
    return {upper.at + (lower.at - upper.at) * share, upper.from + (lower.from - upper.from) * share};
}

// The first pixel whose centre is not before the position.
int FirstFrom(double position, int low, int high)
{
    // 2.5 gives 2 and 2.6 gives 3. As the same rule ends one span and starts the next, triangles
    // that share an edge neither overlap nor leave a gap. Clamping comes first, so that far-off
    // positions fit an int.
    return int(std::ceil(std::clamp<double>(position - 0.5, low, high)));
}

TPixel32 Sample(const TBitmap& picture, QPointF place)
{
    const int right = picture.Width() - 1, bottom = picture.Height() - 1;
    // Pixel centres lie at halves here, and places beyond the outermost centres repeat the edge
    // pixels.
    const double u = std::clamp<double>(place.x() - 0.5, 0, right),
                 v = std::clamp<double>(place.y() - 0.5, 0, bottom);
    // The byte offset of the right neighbour; in the last column it is 0, so nothing is read past
    // the row.
    const int x = int(u), y = int(v), next = x < right ? 4 : 0;
    const double across = u - x, down = v - y;
    const uint8_t *const upper = picture.Row(y) + 4 * x, *const lower =
                                                             picture.Row(std::min(y + 1, bottom)) + 4 * x;
    std::array<uint8_t, 4> bytes;
    for (int i = 0; i < 4; ++i) {
        const double a = upper[i] + (upper[i + next] - upper[i]) * across,
                     b = lower[i] + (lower[i + next] - lower[i]) * across;
        bytes[i] = uint8_t(RoundInRange(a + (b - a) * down));
    }
    return std::bit_cast<TPixel32>(bytes);
}

// Draws a triangle, but only its rows from `first` to `last` - 1.
void DrawTriangle(const TBitmap& picture, std::array<TVertex, 3> corners, TBitmap& made, int first, int last)
{
    std::ranges::sort(corners, {}, [](const TVertex& corner) { return corner.at.y(); });
    const auto& [top, middle, bottom] = corners;
    for (int y = FirstFrom(top.at.y(), first, last), end = FirstFrom(bottom.at.y(), first, last); y < end;
         ++y) {
        const double centre = y + 0.5;
        // The edge from top to bottom spans all rows, while the other side changes edges at the
        // middle corner. Which of them lies left depends on the triangle, hence the swap below.
        TVertex left = OnEdge(top, bottom, centre),
                right = centre < middle.at.y() ? OnEdge(top, middle, centre) : OnEdge(middle, bottom, centre);
        if (right.at.x() < left.at.x())
            std::swap(left, right);
        const int begin = FirstFrom(left.at.x(), 0, made.Width()),
                  stop = FirstFrom(right.at.x(), 0, made.Width());
        // Spans without a pixel centre end here, among them those of zero width, which the next
        // division could not take.
        if (begin == stop)
            continue;
        // Within a triangle the mapping is affine, so one step per pixel serves the whole row.
        const QPointF step = (right.from - left.from) * (1 / (right.at.x() - left.at.x()));
        TPixel32* const row = made.Pixels32(y);
        for (int x = begin; x < stop; ++x)
            row[x] = Sample(picture, left.from + step * (x + 0.5 - left.at.x()));
    }
}
}

void TBezierPatch::ReSetPts(int segments)
{
    // Takes at least 1 segment. Three segments give 4 by 4 points, and the one in column i and row
    // j is Pts[4 * i + j].
    Count = segments + 1;
    Pts.clear();
    for (int i = 0; i < Count; ++i)
        for (int j = 0; j < Count; ++j)
            Pts.push_back(QPointF(i, j) / segments);
}

TMesh MeshOf(const TBezierPatch& patch, TSize size, int threads)
{
    // The weights across are the same for all rows, so they are computed once and only read by the
    // bands.
    std::vector<std::vector<double>> across;
    for (int column = 0; column <= patch.JDV; ++column)
        across.push_back(Bernstein(patch.Count, double(column) / patch.JDV));
    TMesh mesh(patch.JDH + 1, std::vector<QPointF>(patch.JDV + 1));
    RunBands(patch.JDH + 1, threads, [&](int first, int last) {
        std::vector<QPointF> curve(patch.Count); // the control points of one row of the mesh
        for (int row = first; row < last; ++row) {
            const std::vector<double> down = Bernstein(patch.Count, double(row) / patch.JDH);
            for (int i = 0; i < patch.Count; ++i) {
                // Each column of control points shrinks to one point at this height; these points
                // then control the curve along the row.
                const QPointF point = Weighted(down, &patch.Pts[i * patch.Count]);
                curve[i] = {point.x() * size.width, point.y() * size.height};
            }
            for (int column = 0; column <= patch.JDV; ++column)
                mesh[row][column] = Weighted(across[column], curve.data());
        }
    });
    return mesh;
}

TBitmap Distorted(const TBitmap& picture, const TMesh& mesh, int threads)
{
    const int rows = int(mesh.size()) - 1, columns = int(mesh[0].size()) - 1;
    const double width = double(picture.Width()) / columns, height = double(picture.Height()) / rows;
    const auto corner = [&](int column, int row) {
        return TVertex{mesh[row][column], {column * width, row * height}};
    };
    TBitmap made = TBitmap::Raw(picture.Width(), picture.Height(), 32);
    RunBands(made.Height(), threads, [&](int first, int last) {
        // Clears only this band's rows, as one run of bytes, before any cell is drawn into them.
        std::fill(made.Row(first), made.Row(last), 0);
        for (int row = 0; row < rows; ++row) {
            for (int column = 0; column < columns; ++column) {
                const TVertex a = corner(column, row), b = corner(column + 1, row),
                              c = corner(column, row + 1), d = corner(column + 1, row + 1);
                const auto [top, bottom] = std::minmax({a.at.y(), b.at.y(), c.at.y(), d.at.y()});
                // A coarse test that skips cells far from the band; DrawTriangle does the exact
                // cut.
                if (bottom < first || top > last)
                    continue;
                // Both triangles share the diagonal from b to c. Every band goes through the cells
                // in the same order, so where the mesh folds over itself the result does not
                // depend on the number of threads.
                DrawTriangle(picture, {a, b, c}, made, first, last);
                DrawTriangle(picture, {b, c, d}, made, first, last);
            }
        }
    });
    return made;
}

bool DistortLayer(TqzImageVcl& img, int index, const TBezierPatch& patch)
{
    return Attempt([&] {
        TqzLayer& layer = img.Layers[index];
        const int width = layer.Data.Width(), height = layer.Data.Height(), threads = img.Threads();
        // The layer is not written until this picture is complete, so running out of memory up to
        // here leaves it whole.
        const TBitmap made = Distorted(Joined(layer.Data, layer.mark8, threads),
                                       MeshOf(patch, {width, height}, threads), threads);
        RunBands(height, threads, [&](int first, int last) {
            for (int y = first; y < last; ++y) {
                uint8_t* const alpha = layer.mark8.Row(y);
                SplitRow(made.Pixels32(y), layer.Data.Pixels(y), alpha, width);
                // Nearly full and nearly clear alpha snap to the ends: 254 becomes 255 and 1
                // becomes 0, while 2 to 253 stay.
                std::transform(alpha, alpha + width, alpha, [](uint8_t value) {
                    return uint8_t(value >= 254 ? 255 : value <= 1 ? 0 : value);
                });
            }
        });
        return true;
    });
}
