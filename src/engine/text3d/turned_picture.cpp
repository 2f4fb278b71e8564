/*
 * Renders a turned sheet backwards: each pixel of a frame around the projected picture is traced
 * through the inverse projection to its place in the source, where bilinear samples are averaged.
 * Draw builds the transform and the frame, TSheet computes single pixels from planes it only
 * reads, so strips of rows can run in parallel, and Cropped cuts the frame down to its visible
 * part.
 */
#include "text3d/turned_picture.h"

#include "platform/canvas.h"
#include "platform/numbers.h"
#include "platform/threads.h"

#include <QMatrix4x4>
#include <QTransform>

#include <vector>

namespace
{
constexpr TPixel32 Clear{255, 255, 255, 0};

// Colours are weighted by their alpha, so that clear pixels leave no fringe.
struct TSum
{
    double b = 0, g = 0, r = 0, a = 0;

    // Alpha is a mean over all sample weights, but colours are divided by the summed alpha: an
    // opaque red that covers half the weights stays full red at half alpha. Returning early for
    // alpha 0 also avoids dividing by a zero sum.
    TPixel32 Pixel(double weights) const
    {
        const uint8_t alpha = Clamp255(HalfUp(a / weights));
        return alpha == 0 ? Clear
                          : TPixel32{Clamp255(HalfUp(b / a)), Clamp255(HalfUp(g / a)),
                                     Clamp255(HalfUp(r / a)), alpha};
    }
};

// The samples of a target pixel in one direction. Where the picture shrinks they spread under a tent that
// reaches to the neighbouring pixels: a plain mean would leave moiré.
struct TSpread
{
    explicit TSpread(QPointF step) : shrink(std::sqrt(QPointF::dotProduct(step, step)))
    {
        constexpr double MostEachSide = 32;
        // At shrink 1 or below one sample is enough. At shrink 2 the reach is capped at 1.25,
        // which gives 5 samples on each side, 1.25 / 6 of a target pixel apart. Above 12.8 the
        // limit of 32 makes them sparser.
        const double reach = std::min(3 * (shrink - 1), 1.25); // in target pixels
        side = reach > 0.1 ? int(std::min(std::ceil(2 * reach * shrink), MostEachSide)) : 0;
        spacing = reach / (side + 1);
    }
    double Weight(int i) const { return side + 1 - std::abs(i); }

    double shrink, spacing;
    int side; // samples on each side of the middle one
};

struct TSheet
{
    const TBitmap &colors, &alpha;
    QTransform back; // from the target into the picture, where pixel centres lie at whole numbers

    // Perspective makes the divisor differ from pixel to pixel, so a step in the target has no
    // fixed length in the picture and Pixel has to measure it anew.
    QPointF Source(double x, double y) const
    {
        const double w = 1 / (back.m13() * x + back.m23() * y + back.m33());
        return {(back.m11() * x + back.m21() * y + back.m31()) * w,
                (back.m12() * x + back.m22() * y + back.m32()) * w};
    }

    bool Near(QPointF at, double distance) const
    {
        return at.x() > -distance && at.y() > -distance && at.x() < colors.Width() - 1 + distance &&
               at.y() < colors.Height() - 1 + distance;
    }

    void AddBilinear(TSum& sum, QPointF at, double weight) const
    {
        // From a distance of 1 on, no pixel would get a share.
        if (!Near(at, 1))
            return;
        // int() cuts towards zero, so adding 1 first makes it a floor for places down to -1: -0.3
        // gives -1, not 0.
        const int left = int(at.x() + 1) - 1, top = int(at.y() + 1) - 1;
        for (int y = std::max(top, 0); y < std::min(top + 2, colors.Height()); ++y)
            for (int x = std::max(left, 0); x < std::min(left + 2, colors.Width()); ++x) {
                const double share =
                    weight * (1 - std::abs(at.x() - x)) * (1 - std::abs(at.y() - y)) * alpha.Row(y)[x];
                const TPixel color = colors.Pixel(x, y);
                sum = {sum.b + color.b * share, sum.g + color.g * share, sum.r + color.r * share,
                       sum.a + share};
            }
    }

    TPixel32 Pixel(double x, double y) const
    {
        const QPointF at = Source(x, y);
        const TSpread across(Source(x + 1, y) - at), down(Source(x, y + 1) - at);
        if (!Near(at, 1 + across.shrink + down.shrink))
            return Clear;
        TSum sum;
        double weights = 0;
        for (int j = -down.side; j <= down.side; ++j)
            for (int i = -across.side; i <= across.side; ++i) {
                const double weight = across.Weight(i) * down.Weight(j);
                AddBilinear(sum, i || j ? Source(x + i * across.spacing, y + j * down.spacing) : at, weight);
                // Samples that miss the picture count here too, which is what fades its edge.
                weights += weight;
            }
        return sum.Pixel(weights);
    }
};

// From the picture, with its centre at the origin, to what the eye sees.
QTransform Projection(int x, int y, int z, double distance)
{
    // rotate() multiplies from the right, so the last call acts on a point first: written z, y, x,
    // the turns happen as x, y, z.
    QMatrix4x4 turn;
    turn.rotate(z % 3600 / 10.0f, 0, 0, 1);
    turn.rotate(y % 3600 / 10.0f, 0, 1, 0);
    turn.rotate(x % 3600 / 10.0f, 1, 0, 0);
    // QTransform multiplies row vectors, hence the transposed order. The divisor is 1 + depth /
    // distance: a point 30 deep at distance 300 is divided by 1.1.
    return {turn(0, 0), turn(1, 0), turn(2, 0) / distance, turn(0, 1), turn(1, 1), turn(2, 1) / distance, 0,
            0,          1};
}

TRect VisibleBox(const TBitmap& picture)
{
    TRect box;
    for (int y = 0; y < picture.Height(); ++y) {
        int left = 0, right = picture.Width();
        while (left < right && picture.Pixels32(y)[left].a == 0)
            ++left;
        while (left < right && picture.Pixels32(y)[right - 1].a == 0)
            --right;
        // A clear row gives an empty box, left equal to right, which must not widen the union.
        box = United(box, {left, y, right, y + 1});
    }
    return box;
}

TBitmap Cropped(const TBitmap& frame)
{
    const TRect box = VisibleBox(frame);
    const int margin = box.Empty() ? 0 : 1;
    TBitmap part(box.Width() + margin + 1, box.Height() + margin + 1, 32);
    for (int y = box.top; y < box.bottom; ++y)
        std::copy_n(frame.Pixels32(y) + box.left, box.Width(), part.Pixels32(y - box.top + 1) + 1);
    return part;
}
}

TBitmap Tkv3DDraw::Draw(int x, int y, int z) const
{
    constexpr int Margin = 2; // holds the soft edge
    const double width = colors.Width(), height = colors.Height();
    // A corner lies at most 0.71 longer sides from the centre, so at three times that side the
    // divisor stays positive at every angle.
    const QTransform seen =
        QTransform::fromTranslate(-width / 2, -height / 2) * Projection(x, y, z, 3 * std::max(width, height));
    // The box starts on a whole pixel, so right angles keep every pixel as it is.
    const QRectF box = seen.mapRect(QRectF(0, 0, width, height));
    bool invertible = false;
    const QTransform back = seen.inverted(&invertible) * QTransform::fromTranslate(-0.5, -0.5);
    if (!invertible)
        return Cropped({});
    const TSheet sheet{colors, alpha, back};
    // A box 100.4 wide gives 105 columns, whose centres run from 1.5 before its left edge to 2.1
    // beyond its right one.
    TBitmap frame =
        TBitmap::Raw(Trunc(box.width()) + 2 * Margin + 1, Trunc(box.height()) + 2 * Margin + 1, 32);
    RunStrips(frame.Height(), 16, threads, [&](int first, int last) {
        for (int row = first; row < last; ++row)
            for (int column = 0; column < frame.Width(); ++column)
                frame.Pixels32(row)[column] =
                    sheet.Pixel(box.left() + column - Margin + 0.5, box.top() + row - Margin + 0.5);
    });
    return Cropped(frame);
}
