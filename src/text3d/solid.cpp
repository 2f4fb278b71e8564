/*
 * Draws letters as solids with a front, a back and walls, turned in space and seen in perspective.
 * The constructor flattens the outlines and turns the axes once; Plane then gives the mapping from
 * a sheet at some depth to the picture, which both Reach and Draw use. Draw works through the
 * paper in bands of finer samples: walls go through a depth buffer, the visible face is painted
 * over them, and the samples are averaged into pixels. Lit colours both kinds of surface.
 * Coordinates in space start at the centre of the text, with the viewer at z = -distance.
 */
#include "text3d/solid.h"

#include "platform/numbers.h"

#include <numbers>

namespace
{
// Samples for a pixel in each direction, rows of pixels drawn at a time.
constexpr int Fine = 4, Band = 64;

struct TCorner
{
    double x, y, near; // near grows towards the viewer and is even across the screen
};

// A band of the picture in samples.
struct TBand
{
    // Depth starts at 0, which is farther than any corner in front of the viewer, since near is a
    // positive reciprocal.
    TBand(int width, int height)
        : width(width), height(height), depth(size_t(width) * height), pixels(size_t(width) * height)
    {
    }

    int width, height;
    std::vector<float> depth;
    std::vector<TPixel32> pixels;

    // u and v are the weights of b and c, and a has the rest. Dividing by the signed area makes
    // the order of the corners irrelevant; an area of 0 has no inside and could not be divided by.
    void Triangle(const TCorner& a, const TCorner& b, const TCorner& c, TPixel color)
    {
        const double area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
        if (area == 0)
            return;
        // The box is cut to the band, so a triangle wholly outside it leaves the loops empty.
        const int top = std::max(0, Trunc(std::min({a.y, b.y, c.y}))),
                  bottom = std::min(height - 1, Trunc(std::max({a.y, b.y, c.y}) + 1));
        const int left = std::max(0, Trunc(std::min({a.x, b.x, c.x}))),
                  right = std::min(width - 1, Trunc(std::max({a.x, b.x, c.x}) + 1));
        for (int y = top; y <= bottom; ++y) {
            for (int x = left; x <= right; ++x) {
                const double px = x + 0.5, py = y + 0.5;
                const double u = ((px - a.x) * (c.y - a.y) - (py - a.y) * (c.x - a.x)) / area;
                const double v = ((b.x - a.x) * (py - a.y) - (b.y - a.y) * (px - a.x)) / area;
                // A little beyond the edge, so that neighbours leave no gap.
                constexpr double slack = -1e-6;
                if (u < slack || v < slack || u + v > 1 - slack)
                    continue;
                const float near = float(a.near + u * (b.near - a.near) + v * (c.near - a.near));
                const size_t at = size_t(y) * width + x;
                // At equal depth the triangle drawn first stays.
                if (near <= depth[at])
                    continue;
                depth[at] = near;
                // The 255 marks the sample as covered; Draw counts samples by it.
                pixels[at] = {color.b, color.g, color.r, 255};
            }
        }
    }
};

// Light above, a dark horizon in the middle, light again below it.
double Sheen(double height)
{
    const double at = std::clamp(height, 0.0, 1.0);
    // From top to middle the factor falls from 1.4 to 1.1, jumps down to 0.85 at the horizon and
    // rises to 1.25 at the bottom.
    return at < 0.5 ? 1.4 - 0.6 * at : 0.85 + 0.8 * (at - 0.5);
}
}

double TSolid::Dot(const TVector& a, const TVector& b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

// A zero vector has no direction and is returned as it is, which avoids a division by zero.
TSolid::TVector TSolid::Unit(const TVector& v)
{
    const double length = std::sqrt(Dot(v, v));
    return length == 0 ? v : TVector{v.x / length, v.y / length, v.z / length};
}

// Thickness is a percentage of the text's height, its sign ignored: ZV = 20 at a height of 50
// gives 10. The sizes are at least 1 because distance and height are divisors later. The members
// must stay declared in this order, as thickness reads height and distance reads all three.
TSolid::TSolid(const TArranged& text, const Ttxt3DSet& set)
    : set(set), centre(text.room.center()), width(std::max(1.0, text.room.width())),
      height(std::max(1.0, text.room.height())), thickness(height * Clamp(std::abs(set.ZV), 0, 1000) / 100),
      distance(3 * std::max({width, height, thickness}))
{
    for (const TInk& ink : text.inks) {
        TBody body{ink.color, {}};
        for (const QPainterPath& shape : ink.shapes) {
            // Curves become lines that are even fine enough for the samples.
            constexpr double scale = 8;
            // Each contour remains a polygon of its own, so that the edges of holes get walls too.
            for (QPolygonF& outline : shape.toSubpathPolygons(QTransform::fromScale(scale, scale)))
                body.outlines << QTransform::fromScale(1 / scale, 1 / scale).map(outline);
        }
        bodies.push_back(std::move(body));
    }
    const auto turn = [&](TVector v) {
        // Whole turns are taken off while the angle is still an integer.
        const auto rotate = [](double& a, double& b, int degrees) {
            const double angle = degrees % 360 * std::numbers::pi / 180, s = std::sin(angle),
                         c = std::cos(angle);
            const double former = a;
            a = a * c - b * s;
            b = former * s + b * c;
        };
        // Turns do not commute, so the order x, y, z is part of what the settings mean.
        rotate(v.y, v.z, set.Rx);
        rotate(v.z, v.x, set.Ry);
        rotate(v.x, v.y, set.Rz);
        return v;
    };
    axes[0] = turn({1, 0, 0});
    axes[1] = turn({0, 1, 0});
    axes[2] = turn({0, 0, 1});
}

// A turn is linear, so any point is the sum of the turned axes, weighted by its coordinates. These
// count from the centre of the text.
TSolid::TVector TSolid::Turned(double x, double y, double z) const
{
    return {x * axes[0].x + y * axes[1].x + z * axes[2].x, x * axes[0].y + y * axes[1].y + z * axes[2].y,
            x * axes[0].z + y * axes[1].z + z * axes[2].z};
}

// How the sheet at a depth of the solid appears to the viewer.
QTransform TSolid::Plane(double z) const
{
    // The third column makes the divisor 1 + z / distance. With a distance of 300, a point 30
    // behind the centre is divided by 1.1 and moves towards the middle, while one at z = 0 keeps
    // its place.
    const TVector shift = Turned(0, 0, z);
    const QTransform seen(axes[0].x, axes[0].y, axes[0].z / distance, axes[1].x, axes[1].y,
                          axes[1].z / distance, shift.x, shift.y, 1 + shift.z / distance);
    return QTransform::fromTranslate(-centre.x(), -centre.y()) * seen *
           QTransform::fromTranslate(centre.x(), centre.y());
}

// Whether the viewer sees the face at a depth; its normal points to `side` along the z axis.
bool TSolid::Faces(double z, double side) const
{
    // One point of the sheet is enough, since the viewer is on the same side of a plane from
    // everywhere on it. Unturned, the front has side -1 and a normal towards -z, so the product is
    // positive.
    const TVector at = Turned(0, 0, z);
    return side * Dot(axes[2], {-at.x, -at.y, -distance - at.z}) > 0;
}

TPixel TSolid::Lit(TColor color, QPointF at, double z, const TVector& normal, bool wall) const
{
    double light = 1, gloss = 0;
    if (set.UseLight) {
        const TVector point = Turned(at.x() - centre.x(), at.y() - centre.y(), z);
        const double far = std::max(width, height);
        // The lamp hangs to the upper left in front of the text: y grows downwards and negative z
        // is towards the viewer.
        const TVector lamp = Unit({-0.5 * width - point.x, -0.9 * far - point.y, -1.1 * far - point.z});
        const TVector eye = Unit({-point.x, -point.y, -distance - point.z});
        const double facing = std::max(0.0, Dot(normal, lamp));
        light = wall ? 0.25 + 0.45 * facing : 0.8 + 0.45 * facing; // the front stays legible
        // The highlight is strongest where the normal lies halfway between lamp and eye.
        const double mirrored = Dot(normal, Unit({lamp.x + eye.x, lamp.y + eye.y, lamp.z + eye.z}));
        const int brightest = std::max({RedOf(color), GreenOf(color), BlueOf(color)});
        // Gloss is added, as a factor alone would leave black unchanged. Fully facing the lamp,
        // black gains 85 on a front and 42.5 on a wall from this term, white nothing.
        gloss = 70 * std::pow(std::max(0.0, mirrored), 24) +
                (255 - brightest) * facing / (wall ? 6 : 3); // also on black
    } else if (wall) {
        light = 0.5;
        gloss = 45; // keeps the sides of black letters apart from their front
    }
    // Taken from the height on the sheet, so the horizon turns along with the letters.
    if (set.UseTex && !wall)
        light *= Sheen((at.y() - centre.y()) / height + 0.5);
    const auto lit = [&](int value) { return Clamp255(Round(value * light + gloss)); };
    const TPixel plain = PixelOf(color);
    return {lit(plain.b), lit(plain.g), lit(plain.r)};
}

// The two end sheets suffice: walls run straight between them and stay straight in perspective.
// Without letters the result is empty.
QRectF TSolid::Reach() const
{
    QRectF reach;
    for (const double z : {-thickness / 2, thickness / 2})
        for (const TBody& body : bodies)
            for (const QPolygonF& outline : body.outlines)
                reach |= Plane(z).map(outline).boundingRect();
    return reach;
}

void TSolid::Draw(TPaper& paper, const QTransform& view) const
{
    const double front = -thickness / 2, back = thickness / 2;
    const QTransform samples = view * QTransform::fromScale(Fine, Fine);
    // The index is the side used below: 0 front, 1 back.
    const QTransform planes[] = {Plane(front) * samples, Plane(back) * samples};
    const auto corner = [&](const QTransform& plane, QPointF at) {
        const QPointF seen = plane.map(at);
        // This is the reciprocal of the perspective divisor, which can be blended evenly across a
        // triangle. The view must not add a perspective of its own.
        return TCorner{seen.x(), seen.y(), 1 / (plane.m13() * at.x() + plane.m23() * at.y() + plane.m33())};
    };
    const int wide = paper.colors.Width() * Fine;
    for (int top = 0; top < paper.colors.Height(); top += Band) {
        const int rows = std::min(Band, paper.colors.Height() - top);
        // Bands bound the memory: a paper 1000 wide needs 4000 x 256 samples at a time, whatever
        // its height. All bodies are drawn anew for each band, moved up by its top.
        TBand band(wide, rows * Fine);
        const auto moved = [&](TCorner at) { return TCorner{at.x, at.y - top * Fine, at.near}; };

        for (const TBody& body : bodies) {
            for (const QPolygonF& outline : body.outlines) {
                // Each pair of successive points carries one wall, so the closing edge exists only
                // where an outline repeats its first point at the end.
                for (qsizetype i = 1; thickness > 0 && i < outline.size(); ++i) {
                    const QPointF a = outline[i - 1], b = outline[i], middle = (a + b) / 2;
                    TVector normal = Unit(Turned(b.y() - a.y(), a.x() - b.x(), 0));
                    const TVector point = Turned(middle.x() - centre.x(), middle.y() - centre.y(), 0);
                    // The normal is turned towards the viewer, so the direction in which an
                    // outline runs does not matter.
                    if (Dot(normal, {-point.x, -point.y, -distance - point.z}) < 0)
                        normal = {-normal.x, -normal.y, -normal.z};
                    const TPixel color = Lit(body.color, middle, 0, normal, true);
                    // The corners go around the wall, so the two triangles meet along the diagonal
                    // from 0 to 2.
                    const TCorner corners[] = {moved(corner(planes[0], a)), moved(corner(planes[0], b)),
                                               moved(corner(planes[1], b)), moved(corner(planes[1], a))};
                    band.Triangle(corners[0], corners[1], corners[2], color);
                    band.Triangle(corners[0], corners[2], corners[3], color);
                }
            }
        }

        // The face towards the viewer lies before all walls.
        for (const int side : {0, 1}) {
            const double z = side ? back : front;
            if (!Faces(z, side ? 1 : -1))
                continue;
            const TVector normal{axes[2].x * (side ? 1 : -1), axes[2].y * (side ? 1 : -1),
                                 axes[2].z * (side ? 1 : -1)};
            // Leads from a sample back to the sheet, where Lit expects its point. Faces has
            // already left out a sheet seen exactly edge-on, which has no inverse.
            const QTransform sheet = (planes[side] * QTransform::fromTranslate(0, -top * Fine)).inverted();
            for (const TBody& body : bodies) {
                QPainterPath face;
                face.setFillRule(Qt::WindingFill);
                for (const QPolygonF& outline : body.outlines)
                    face.addPolygon(planes[side].map(outline).translated(0, -top * Fine));
                const QRect reach = face.boundingRect().toAlignedRect() & QRect(0, 0, wide, rows * Fine);
                if (reach.isEmpty())
                    continue;
                QImage covered(wide, rows * Fine, QImage::Format_Grayscale8);
                covered.fill(Qt::black);
                // Without antialiasing a sample is either black or white. The temporary painter
                // ends with this statement, before the image is read.
                QPainter(&covered).fillPath(face, Qt::white);
                for (int y = reach.top() / Fine; y * Fine <= reach.bottom(); ++y) {
                    for (int x = reach.left() / Fine; x * Fine <= reach.right(); ++x) {
                        const QPointF middle((x + 0.5) * Fine, (y + 0.5) * Fine);
                        std::optional<TPixel> color; // one for the whole pixel
                        for (int sample = 0; sample < Fine * Fine; ++sample) {
                            const int sx = x * Fine + sample % Fine, sy = y * Fine + sample / Fine;
                            if (covered.constScanLine(sy)[sx] == 0)
                                continue;
                            // Lit only once a covered sample turns up, as most of the box may be
                            // empty.
                            if (!color)
                                color = Lit(body.color, sheet.map(middle), z, normal, false);
                            // No depth test: the face replaces the walls beneath it, and later
                            // bodies replace earlier ones.
                            band.pixels[size_t(sy) * wide + sx] = {color->b, color->g, color->r, 255};
                        }
                    }
                }
            }
        }

        for (int y = 0; y < rows; ++y) {
            for (int x = 0; x < paper.colors.Width(); ++x) {
                int count = 0, b = 0, g = 0, r = 0;
                for (int sample = 0; sample < Fine * Fine; ++sample) {
                    const TPixel32& one =
                        band.pixels[size_t(y * Fine + sample / Fine) * wide + x * Fine + sample % Fine];
                    if (one.a == 0)
                        continue;
                    ++count;
                    b += one.b;
                    g += one.g;
                    r += one.r;
                }
                // Colours are averaged over the covered samples only, or edges would darken;
                // coverage goes into the share instead. With 4 of 16 samples it is 255 * 4 / 16 =
                // 63.
                if (count > 0)
                    paper.Mix(x, top + y, {uint8_t(b / count), uint8_t(g / count), uint8_t(r / count)},
                              255 * count / (Fine * Fine));
            }
        }
    }
}
