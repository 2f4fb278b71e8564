#include "text3d/solid.h"

#include "platform/numbers.h"
#include "platform/threads.h"

namespace
{
// Fine: samples for each pixel in each direction. Side: pixels along the side of a tile.
constexpr int Fine = 4, Side = 128;

struct TCorner
{
    double x, y, near; // near grows towards the viewer and changes evenly across the screen
};

// What changes evenly from one row of samples to the next.
struct TSlope
{
    double start, step;
    double At(int row) const { return start + row * step; }
};

// A flat piece of a letter's side.
struct TWall
{
    TWall(const std::array<TCorner, 4>& corners, TPixel color) : color{color.b, color.g, color.r, 255}
    {
        const auto& [a, b, c, d] = corners;
        const double half = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x),
                     rest = (c.x - a.x) * (d.y - a.y) - (c.y - a.y) * (d.x - a.x);
        if (half == 0 || half + rest == 0)
            return; // seen from its edge
        const auto [left, right] = std::minmax({a.x, b.x, c.x, d.x});
        const auto [top, bottom] = std::minmax({a.y, b.y, c.y, d.y});
        reach = QRectF(left, top, right - left, bottom - top).toAlignedRect().adjusted(-1, -1, 1, 1);
        std::tie(farthest, nearest) = std::minmax({a.near, b.near, c.near, d.near});
        across = ((b.near - a.near) * (c.y - a.y) - (c.near - a.near) * (b.y - a.y)) / half;
        near.step = ((c.near - a.near) * (b.x - a.x) - (b.near - a.near) * (c.x - a.x)) / half;
        near.start = a.near + (0.5 - a.x) * across + (0.5 - a.y) * near.step;
        first.fill({-1e9, 0});
        last.fill({1e9, 0});
        for (int i = 0; i < 4; ++i) {
            const TCorner &from = corners[i], &to = corners[(i + 1) % 4];
            if (from.y == to.y)
                continue;
            const double step = (to.x - from.x) / (to.y - from.y);
            const double start = from.x - 0.5 + (0.5 - from.y) * step;
            // A little beyond the edge, so that neighbours leave no gap.
            if ((to.y < from.y) == (half + rest > 0))
                first[i] = {start - 1e-6, step};
            else
                last[i] = {start + 1e-6, step};
        }
    }

    TPixel32 color;
    QRect reach;
    std::array<TSlope, 4> first, last; // columns; the greatest `first` and the least `last` apply
    TSlope near;                       // in column 0
    double across, farthest, nearest;  // its step to the next column, and its limits
};

struct TFace
{
    QList<QPolygonF> outlines;
    QRectF reach;
    TColor color;
};

// A piece of the picture in samples. Its memory serves one piece after another.
class TTile
{
public:
    void Begin(const QRect& pixels)
    {
        box = {pixels.x() * Fine, pixels.y() * Fine, pixels.width() * Fine, pixels.height() * Fine};
        near.assign(size_t(box.width()) * box.height(), 0);
        colors.assign(near.size(), {});
    }

    void Draw(const TWall& wall)
    {
        const QRect area = wall.reach & box;
        for (int y = area.top(); y <= area.bottom(); ++y) {
            double first = area.left(), last = area.right();
            for (int i = 0; i < 4; ++i) {
                first = std::max(first, wall.first[i].At(y));
                last = std::min(last, wall.last[i].At(y));
            }
            if (first > last) // beside a nearly level edge, `first` may be too large for an int
                continue;
            const size_t row = size_t(y - box.top()) * box.width() - box.left();
            const double start = wall.near.At(y);
            for (int x = int(first) + (int(first) < first); x <= last; ++x) {
                const float depth = float(std::clamp(start + x * wall.across, wall.farthest, wall.nearest));
                if (depth > near[row + x]) {
                    near[row + x] = depth;
                    colors[row + x] = wall.color;
                }
            }
        }
    }

    // light(place) gives the colour at a sample. It is called once for each pixel.
    template <class F> void Draw(const TFace& face, F&& light)
    {
        if ((face.reach.toAlignedRect() & box).isEmpty())
            return;
        // Qt changes a path, and with it all copies, while it is first read. Threads cannot share one.
        QPainterPath path;
        path.setFillRule(Qt::WindingFill);
        for (const QPolygonF& outline : face.outlines)
            path.addPolygon(outline);
        QImage covered(box.size(), QImage::Format_RGB32);
        covered.fill(Qt::black);
        QPainter painter(&covered);
        painter.translate(-box.topLeft());
        painter.fillPath(path, Qt::white);
        painter.end();
        ForPixels([&](QPoint pixel, auto&& samples) {
            std::optional<TPixel> color;
            samples([&](int x, int y, TPixel32& sample) {
                if (qBlue(reinterpret_cast<const QRgb*>(covered.constScanLine(y))[x]) == 0)
                    return;
                if (!color)
                    color = light((QPointF(pixel) + QPointF(0.5, 0.5)) * Fine);
                sample = {color->b, color->g, color->r, 255};
            });
        });
    }

    void Finish(TPaper& paper)
    {
        ForPixels([&](QPoint pixel, auto&& samples) {
            int count = 0, b = 0, g = 0, r = 0;
            samples([&](int, int, const TPixel32& sample) {
                count += sample.a != 0;
                b += sample.b;
                g += sample.g;
                r += sample.r;
            });
            if (count > 0)
                paper.Mix(pixel.x(), pixel.y(), {uint8_t(b / count), uint8_t(g / count), uint8_t(r / count)},
                          255 * count / (Fine * Fine));
        });
    }

private:
    QRect box;
    std::vector<float> near;
    std::vector<TPixel32> colors;

    // Calls work(pixel, samples) for each pixel; samples(f) calls f(x, y, sample) for each of its samples.
    template <class F> void ForPixels(F&& work)
    {
        for (int top = 0; top < box.height(); top += Fine)
            for (int left = 0; left < box.width(); left += Fine)
                work(QPoint(box.left() + left, box.top() + top) / Fine, [&](auto&& each) {
                    for (int y = top; y < top + Fine; ++y)
                        for (int x = left; x < left + Fine; ++x)
                            each(x, y, colors[size_t(y) * box.width() + x]);
                });
    }
};

// Moves a colour (red, green and blue from 0 to 255) towards black for an amount below 0, else towards white.
QVector3D Toned(const QVector3D& color, double amount)
{
    return amount < 0 ? color * (1 + amount) : color + (QVector3D(255, 255, 255) - color) * amount;
}

bool IsDark(const QVector3D& color)
{
    return std::max({color.x(), color.y(), color.z()}) < 100;
}

// What polished metal mirrors from its top (0) to its bottom (1): the sky, a dark horizon, light ground.
double Mirrored(double height)
{
    constexpr std::pair<double, double> tones[] = {
        {0, 0.7}, {0.46, 0.25}, {0.54, -0.05}, {0.75, 0.15}, {1, 0.5}};
    const double at = std::clamp(height, 0.0, 1.0);
    const auto* const next =
        std::find_if(tones + 1, std::end(tones) - 1, [=](auto& t) { return t.first >= at; });
    return std::lerp(next[-1].second, next->second, (at - next[-1].first) / (next->first - next[-1].first));
}
}

TSolid::TSolid(const TArranged& text, const Ttxt3DSet& set)
    : set(set), middle(text.room.center()), width(std::max(1.0, text.room.width())),
      height(std::max(1.0, text.room.height()))
{
    const double thickness = height * Clamp(set.ZV, 0, 1000) / 100;
    distance = 3 * std::max({width, height, thickness});
    back = float(thickness / 2);
    front = -back;
    turn.rotate(set.Rz % 360, 0, 0, 1);
    turn.rotate(set.Ry % 360, 0, 1, 0);
    turn.rotate(set.Rx % 360, 1, 0, 0);
    // Curves become lines that are short enough for the samples.
    const auto large =
        QTransform::fromTranslate(-middle.x(), -middle.y()) * QTransform::fromScale(2 * Fine, 2 * Fine);
    const auto normal = QTransform::fromScale(0.5 / Fine, 0.5 / Fine);
    for (const TInk& ink : text.inks) {
        inked |= BoundsOf(ink.shapes).translated(-middle);
        for (const QPainterPath& shape : ink.shapes) {
            TLetterBody& letter = letters.emplace_back(TLetterBody{ink.color, {}});
            for (const QPolygonF& outline : shape.toSubpathPolygons(large))
                letter.outlines << normal.map(outline);
        }
    }
}

// How the plane at a depth appears on the sheet of the text.
QTransform TSolid::Seen(float z) const
{
    const QVector3D x = turn.map(QVector3D(1, 0, 0)), y = turn.map(QVector3D(0, 1, 0)),
                    shift = turn.map(QVector3D(0, 0, z));
    return QTransform(x.x(), x.y(), x.z() / distance, y.x(), y.y(), y.z() / distance, shift.x(), shift.y(),
                      1 + shift.z() / distance) *
           QTransform::fromTranslate(middle.x(), middle.y());
}

QVector3D TSolid::ToViewer(const QVector3D& point) const
{
    return (QVector3D(0, 0, float(-distance)) - turn.map(point)).normalized();
}

// How far a surface looks towards the lamp, from 0 to 1.
double TSolid::Facing(const QVector3D& point, const QVector3D& normal) const
{
    const double far = std::max(width, height);
    const QVector3D lamp = QVector3D(-0.5 * width, -0.9 * far, -1.1 * far) - turn.map(point);
    return std::max(0.f, QVector3D::dotProduct(turn.map(normal), lamp.normalized()));
}

TPixel TSolid::Lit(TColor own, const QVector3D& point, const QVector3D& normal) const
{
    QVector3D color(RedOf(own), GreenOf(own), BlueOf(own));
    if (set.UseTex && IsDark(color)) // black metal looks like steel
        color = Toned(color, 0.5);
    if (normal.z() == 0) {
        // Walls are darker than faces, but those of dark letters lighter: the two never merge.
        const double light = set.UseLight ? Facing(point, normal) : 0.5;
        color = Toned(color, IsDark(color) ? 0.2 + 0.4 * light : -0.65 + 0.4 * light);
        if (set.UseTex) // streaks along the depth, where the wall bends
            color = Toned(color, 0.2 * std::pow(std::sin(2 * std::atan2(normal.y(), normal.x())), 3));
    } else {
        if (set.UseTex)
            color = Toned(color, Mirrored((point.y() - inked.top()) / inked.height()));
        if (set.UseLight) // little, so that the faces keep the text's colour
            color = Toned(color, 0.3 * (Facing(point, normal) - 0.55));
    }
    return {Clamp255(Round(color.z())), Clamp255(Round(color.y())), Clamp255(Round(color.x()))};
}

QRectF TSolid::Reach() const
{
    QRectF reach;
    for (const float z : {front, back})
        for (const TLetterBody& letter : letters)
            for (const QPolygonF& outline : letter.outlines)
                reach |= Seen(z).map(outline).boundingRect();
    return reach;
}

void TSolid::Draw(TPaper& paper) const
{
    const QTransform samples = paper.view * QTransform::fromScale(Fine, Fine);
    const auto corner = [&](const QTransform& plane, QPointF at) {
        const QPointF seen = plane.map(at);
        return TCorner{seen.x(), seen.y(), 1 / (plane.m13() * at.x() + plane.m23() * at.y() + plane.m33())};
    };
    std::vector<TWall> walls;
    const QTransform ahead = Seen(front) * samples, behind = Seen(back) * samples;
    for (const TLetterBody& letter : letters) {
        for (const QPolygonF& outline : letter.outlines) {
            for (qsizetype i = 1; front < back && i < outline.size(); ++i) {
                const QPointF a = outline[i - 1], b = outline[i];
                const QVector3D point((a + b) / 2);
                QVector3D normal = QVector3D(b.y() - a.y(), a.x() - b.x(), 0).normalized();
                if (QVector3D::dotProduct(turn.map(normal), ToViewer(point)) < 0)
                    normal = -normal;
                walls.emplace_back(
                    std::array{corner(ahead, a), corner(ahead, b), corner(behind, b), corner(behind, a)},
                    Lit(letter.color, point, normal));
            }
        }
    }

    // At most one of the two faces looks towards the viewer. It lies before all walls.
    std::vector<TFace> faces;
    QVector3D normal;
    float depth = 0;
    for (const float z : {front, back}) {
        const QVector3D outwards(0, 0, z == front ? -1 : 1);
        if (QVector3D::dotProduct(turn.map(outwards), ToViewer({0, 0, z})) <= 0)
            continue;
        normal = outwards;
        depth = z;
        break;
    }
    const QTransform plane = Seen(depth) * samples, sheet = plane.inverted();
    for (const TLetterBody& letter : letters) {
        if (normal.isNull())
            break;
        TFace& face = faces.emplace_back(TFace{{}, {}, letter.color});
        for (const QPolygonF& outline : letter.outlines) {
            face.outlines << plane.map(outline);
            face.reach |= face.outlines.last().boundingRect();
        }
    }

    const QRect all(0, 0, paper.colors.Width(), paper.colors.Height());
    RunStrips(all.height(), Side, MachineThreads(), [&](int top, int bottom) {
        TTile tile;
        for (int left = 0; left < all.width(); left += Side) {
            tile.Begin(QRect(left, top, Side, bottom - top) & all);
            for (const TWall& wall : walls)
                tile.Draw(wall);
            for (const TFace& face : faces)
                tile.Draw(face, [&](QPointF at) {
                    const QPointF point = sheet.map(at);
                    return Lit(face.color, QVector3D(point.x(), point.y(), depth), normal);
                });
            tile.Finish(paper);
        }
    });
}
