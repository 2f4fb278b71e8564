// The shapes of the selection tool: white inside, black outside.

#include "artwork.h"
#include "content.h"

#include <cmath>
#include <numbers>

static QPainterPath Ring(double outer, double inner)
{
    return Circle(50, 50, outer) - Circle(50, 50, inner);
}

static QPainterPath Polygon(int corners)
{
    // With this ratio the inner corners of the star lie in the middle of the straight lines
    // between the outer ones, so they vanish and a regular polygon remains. It is 0.5 for a
    // triangle and 0.71 for a square.
    return Star(corners, std::cos(std::numbers::pi / corners));
}

static QPainterPath Paw()
{
    QPainterPath paw = Outline("M 50 46 C 66 46 68 60 78 70 C 88 82 76 96 62 91 Q 50 87 38 91 C 24 96 12 82 "
                               "22 70 C 32 60 34 46 50 46");
    // Stretched to a box around (50, 50), the middle of the square, so that it can be turned about
    // its own centre.
    const QPainterPath toe = Stretched(Circle(0, 0, 50), {40, 36, 20, 28});
    // The sign mirrors both toes and their tilt about x = 50: the inner pair stands at 36 and 64,
    // the outer at 13 and 87.
    for (const int side : {-1, 1}) {
        paw.addPath(Placed(toe, {50 + side * 14.0, 23}, 105, side * 10));
        paw.addPath(Placed(toe, {50 + side * 37.0, 45}, 92, side * 28));
    }
    return paw;
}

void MakeShapes(const QString& folder)
{
    // Points to the right; the other three plain arrows are this one turned. As y grows downwards,
    // -90 degrees points it up.
    const QPainterPath arrow = Outline("M 0 36 L 56 36 56 12 100 50 56 88 56 64 0 64");
    const std::pair<const char*, QPainterPath> shapes[] = {
        {"版权符.bmp", Ring(50, 41) | (Ring(28, 18) - Outline("M 50 50 L 90 20 90 80"))},
        {"花朵.bmp", Blossom() - Circle(50, 50, 7)},
        {"皇冠.bmp", Crown()},
        {"猫爪.bmp", Paw()},
        {"闪电.bmp", Outline("M 44 0 L 76 0 57 36 82 36 30 100 43 54 20 54")},
        {"水滴.bmp",
         Outline("M 50 0 C 62 24 84 44 84 66 C 84 85 69 100 50 100 C 31 100 16 85 16 66 C 16 44 38 24 50 0")},
        {"四叶草.bmp", Clover()},
        {"太阳.bmp", Circle(50, 50, 27) | Around(Outline("M 50 0 L 57 18 43 18"), 12)},
        {"五角星.bmp", Star(5, 0.4)},
        {"心形.bmp", Heart()},
        {"星光.bmp", Outline("M 50 0 Q 57 43 100 50 Q 57 57 50 100 Q 43 57 0 50 Q 43 43 50 0")},
        {"音符.bmp", Outline("M 28 82 L 28 16 92 2 92 70 85 70 85 22 35 33 35 82") | Circle(21, 82, 14) |
                         Circle(78, 70, 14)},
        {"月亮.bmp", Circle(50, 50, 50) - Circle(72, 36, 42)},
        {"云朵.rex", Cloud()},
        {"箭头/向右.bmp", arrow},
        {"箭头/向左.bmp", Placed(arrow, {50, 50}, 100, 180)},
        {"箭头/向上.bmp", Placed(arrow, {50, 50}, 100, -90)},
        {"箭头/向下.bmp", Placed(arrow, {50, 50}, 100, 90)},
        {"箭头/双向.bmp", Outline("M 0 50 L 30 22 30 39 70 39 70 22 100 50 70 78 70 61 30 61 30 78")},
        {"箭头/燕尾.bmp", Outline("M 10 10 L 52 10 90 50 52 90 10 90 48 50")},
        {"箭头/转弯.bmp", Outline("M 0 92 C 4 50 26 30 60 28 L 60 6 100 42 60 78 60 56 C 34 55 16 66 0 92")},
        {"对话框/椭圆气泡.bmp", Bubble()},
        {"对话框/圆角气泡.bmp", Box(0, 8, 100, 64, 14) | Outline("M 22 70 L 20 94 48 70")},
        {"对话框/思考.bmp", Stretched(Around(Circle(50, 18, 17), 9) | Circle(50, 50, 36), {0, 0, 100, 70}) |
                                Circle(22, 78, 7) | Circle(10, 91, 4)},
        {"对话框/爆炸.bmp", Stretched(Star(13, 0.66), {0, 0, 100, 76})},
        {"几何/三角形.bmp", Polygon(3)},
        {"几何/菱形.bmp", Stretched(Polygon(4), {0, 0, 72, 100})},
        {"几何/五边形.bmp", Polygon(5)},
        {"几何/六边形.bmp", Polygon(6)},
        {"几何/八角星.bmp", Star(8, 0.7)},
        {"几何/圆环.bmp", Ring(50, 32)},
        {"几何/十字.bmp", Box(0, 34, 100, 32, 5) | Box(34, 0, 32, 100, 5)},
        {"标志/齿轮.bmp",
         (Circle(50, 50, 37) | Around(Outline("M 43 1 L 57 1 61 18 39 18"), 8)) - Circle(50, 50, 16)},
        {"标志/定位.bmp", Pin()},
        {"标志/对勾.bmp", Tick()},
        {"标志/盾牌.bmp",
         Outline("M 50 0 Q 68 14 90 14 C 92 56 82 84 50 100 C 18 84 8 56 10 14 Q 32 14 50 0")},
        {"标志/房子.bmp", Outline("M 50 4 L 100 50 86 50 86 94 60 94 60 64 40 64 40 94 14 94 14 50 0 50")},
        {"标志/禁止.bmp", Ring(50, 39) | Placed(Box(6, 44.5, 88, 11), {50, 50}, 100, 45)},
        {"标志/印章.bmp", Around(Circle(50, 10, 9), 18) | Circle(50, 50, 42)},
    };
    for (const auto& [name, outline] : shapes) {
        // The longer side gets 300 pixels and the other follows the proportions, so the rhombus of
        // 72 by 100 becomes 216 by 300.
        const QSize size = outline.boundingRect().size().scaled(300, 300, Qt::KeepAspectRatio).toSize();
        // Draws the picture for any pair of colours, so that the shape and its negative come from
        // the same steps and have matching edges.
        const auto drawn = [&, outline = outline](const QColor& inside, const QColor& outside) {
            return Painted(size, [&](QPainter& painter) {
                // Has to come first, because it covers the whole picture, margin included.
                painter.fillRect(QRect({}, size), outside);
                // The black margin lets the outline be traced all round.
                painter.fillPath(Stretched(outline, QRectF({}, size).adjusted(2, 2, -2, -2)), inside);
            });
        };
        SaveGrey(folder + name, drawn(Qt::white, Qt::black), drawn(Qt::black, Qt::white));
    }
}
