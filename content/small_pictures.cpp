// Small pictures to stick on a photo. Each is drawn in the square from 0 to 100 and gets a white rim.

#include "artwork.h"
#include "content.h"

#include <QFont>

constexpr QSize Size(256, 256);
// Has no alpha bits, like the other colour numbers here. QColor ignores them when built from a
// QRgb, so the colour is opaque; a translucent one needs the form with four numbers.
constexpr QRgb Ink = 0x5a3418;

// Fills an outline with two colours, as if it were lit from above.
static void Fill(QPainter& painter, const QPainterPath& outline, const QColor& top, const QColor& bottom)
{
    // The colours span the box of the outline that is passed in. Parts united beforehand share one
    // run of light, while parts filled one by one each get their own.
    QLinearGradient light(outline.boundingRect().topLeft(), outline.boundingRect().bottomLeft());
    light.setStops({{0, top}, {1, bottom}});
    painter.fillPath(outline, light);
}

static QPainterPath Oval(double x, double y, double width, double height)
{
    // Takes the centre, not the corner: Oval(50, 50, 100, 50) fills the box from (0, 25) to (100,
    // 75).
    return Stretched(Circle(0, 0, 50), {x - width / 2, y - height / 2, width, height});
}

static void Shine(QPainter& painter, const QPointF& place, double size)
{
    // Half transparent, so it must be painted after the body that it lies on.
    painter.fillPath(Placed(Oval(50, 50, 100, 50), place, size, -45), QColor(255, 255, 255, 150));
}

static void Face(QPainter& painter, const QPointF& centre, double size)
{
    // Eyes, cheeks and mouth are given in a square of their own, symmetrical about x = 50, and
    // moved into the picture together by centre and size.
    QPainterPath smile({36, 58});
    smile.quadTo(50, 76, 64, 58);
    for (const int x : {20, 80})
        painter.fillPath(Placed(Oval(x, 60, 17, 11), centre, size), QColor(255, 100, 100, 120));
    // The mouth is an open curve. Filling it directly would close it with a straight line, so it
    // is first widened to a band.
    for (const QPainterPath& part : {Oval(32, 42, 9, 13), Oval(68, 42, 9, 13), Widened(smile, 5)})
        painter.fillPath(Placed(part, centre, size), QColor(Ink));
}

static QPainterPath Lettering(const QString& text, const char* family, const QRectF& box)
{
    QFont font(family);
    // Only sets how finely the letters are outlined, as the result is stretched to the box, with
    // width and height scaled separately. If the family isn't installed, Qt quietly takes another,
    // and the lettering changes.
    font.setPixelSize(200);
    font.setBold(true);
    QPainterPath letters;
    // Strokes of a glyph may overlap. With the default odd-even rule the overlaps would become
    // holes.
    letters.setFillRule(Qt::WindingFill);
    letters.addText(0, 0, font, text);
    return Stretched(letters, box);
}

static void RedHeart(QPainter& painter)
{
    Fill(painter, Heart(), 0xff6f87, 0xdd1743);
    Shine(painter, {23, 25}, 22);
}

static void GoldStar(QPainter& painter)
{
    const QPainterPath star = Placed(Star(5, 0.52), {50, 54}, 92);
    // The band around the outline reaches to both sides; united with the star it makes it larger
    // all round, and the two are lit as one piece.
    Fill(painter, star | Widened(star, 9), 0xffe566, 0xffa71c);
    Face(painter, {50, 53}, 44);
}

static void Sun(QPainter& painter)
{
    // The rays go first, so that the disc covers their inner ends.
    Fill(painter, Around(Outline("M 50 0 L 59 22 41 22"), 12), 0xffb02e, 0xff8a1e);
    Fill(painter, Circle(50, 50, 32), 0xffea70, 0xffc22e);
    Face(painter, {50, 49}, 56);
}

static void SmallCloud(QPainter& painter)
{
    Fill(painter, Cloud(), 0xdff2ff, 0x8ecbf7);
    Face(painter, {50, 56}, 44);
}

static void Rainbow(QPainter& painter)
{
    double radius = 46;
    for (const QRgb color : {0xff5d62, 0xffa23e, 0xffdf52, 0x5fd38a, 0x4fb0f5, 0x9d7df0}) {
        // Each colour fills everything from its radius down to 17 and the next, smaller one covers
        // the inside. The order from red to violet is therefore needed. The radii run from 46 down
        // to 21.5, so the last band is 4.5 wide and the others 4.9. The box cuts off the lower
        // half.
        painter.fillPath((Circle(50, 68, radius) - Circle(50, 68, 17)) & Box(0, 0, 100, 70), QColor(color));
        radius -= 4.9;
    }
    // The clouds are drawn last, over the cut ends of the bands.
    for (const double x : {20, 80})
        Fill(painter, Placed(Cloud(), {x, 69}, 42), 0xffffff, 0xc5e2f8);
}

static void Smiley(QPainter& painter)
{
    Fill(painter, Circle(50, 50, 47), 0xffe766, 0xffb524);
    Face(painter, {50, 50}, 92);
}

static void Flower(QPainter& painter)
{
    QRadialGradient petals(50, 50, 50);
    petals.setStops({{0, QColor(0xee5586)}, {0.5, QColor(0xffa9c3)}, {1, QColor(0xffd2df)}});
    painter.fillPath(Blossom(), petals);
    // Ten stamens, each a line with a knob at its end, start from the middle.
    painter.fillPath(Around(Line({{50, 50}, {50, 35}}, 1.2) | Circle(50, 34, 2.2), 10), QColor(0xfff3b8));
}

static void LuckyClover(QPainter& painter)
{
    QPainterPath stem({50, 44});
    stem.quadTo(48, 84, 62, 97);
    // Painted before the leaves, which hide its upper end.
    painter.fillPath(Widened(stem, 4.5), QColor(0x2c8a3f));
    Fill(painter, Placed(Clover(), {50, 44}, 92), 0x7fdb63, 0x2fa34a);
    painter.fillPath(Placed(Clover(), {50, 44}, 48), QColor(255, 255, 255, 60));
}

static void GoldCrown(QPainter& painter)
{
    Fill(painter, Crown(), 0xffe36b, 0xf0a01c);
    // A star with two points has four corners in all, so it serves as a diamond.
    Fill(painter, Placed(Star(2, 0.7), {50, 59}, 22), 0xff6b7d, 0xd81b4a);
    for (const double x : {28, 72})
        Fill(painter, Circle(x, 65, 4.5), 0x6fd0ff, 0x2380e0);
}

static void Balloons(QPainter& painter)
{
    const struct
    {
        QPointF Place;
        QRgb Top, Bottom;
    } balloons[] = {
        {{25, 36}, 0x7fd0ff, 0x2b8be6}, {{75, 36}, 0xffe36b, 0xffa91f}, {{50, 23}, 0xff8595, 0xe6254f}};
    // The order matters: the middle balloon comes last and lies in front of the two at the sides.
    // All cords end at (50, 98).
    for (const auto& [place, top, bottom] : balloons) {
        const QPointF knot = place + QPointF(0, 24);
        QPainterPath cord(knot);
        // The control point lies straight below the knot, so a cord leaves it vertically and only
        // then bends to the common end.
        cord.quadTo({knot.x(), 76}, {50, 98});
        painter.fillPath(Widened(cord, 1.2), QColor(0x8d8d96));
        // An oval reaches 22.5 below its centre and the knot lies at 24, so the small triangle
        // joins the two. United, they share one gradient.
        Fill(painter, Oval(place.x(), place.y(), 37, 45) | Placed(Star(3, 0.5), knot, 8), top, bottom);
        Shine(painter, place - QPointF(8, 11), 11);
    }
}

static void Lantern(QPainter& painter)
{
    // The cord runs through the whole lantern and is painted first; the body then hides its middle
    // part.
    painter.fillPath(Line({{50, 1}, {50, 84}}, 2), QColor(0xe9a825));
    Fill(painter, Oval(50, 43, 80, 58), 0xff5a45, 0xcf1420);
    // Narrower ovals of nearly the same height look like ribs of a round body. The caps come
    // afterwards and cover the ends where the ribs meet.
    for (const double width : {58, 24})
        painter.strokePath(Oval(50, 43, width, 57), QPen(QColor(0xffc857), 1));
    for (const double y : {10, 68})
        Fill(painter, Box(35, y, 30, 8, 2), 0xffdf73, 0xe9a01f);
    Fill(painter, Outline("M 46 82 L 54 82 58 100 42 100"), 0xff5a45, 0xcf1420);
    painter.fillPath(Circle(50, 82, 4), QColor(0xffc857));
}

static void Fortune(QPainter& painter)
{
    Fill(painter, Placed(Box(0, 0, 100, 100, 5), {50, 50}, 73, 45), 0xf43b32, 0xc3121c);
    painter.strokePath(Placed(Box(0, 0, 100, 100, 3), {50, 50}, 64, 45), QPen(QColor(0xffd66b), 1.2));
    // The sign is stretched to a square of 40 in the middle and stays upright, while the sheet and
    // its border are turned by 45 degrees.
    Fill(painter, Lettering("福", "Noto Serif CJK SC", {30, 30, 40, 40}), 0xffec9e, 0xffc23d);
}

static void Gift(QPainter& painter)
{
    Fill(painter, Box(14, 44, 72, 52, 4), 0x2fa9b8, 0x4fd0d0);
    Fill(painter, Box(8, 30, 84, 18, 4), 0x7be3df, 0x4fcfd0);
    Fill(painter, Box(43, 30, 14, 66), 0xff6f87, 0xe32d55);
    // Both loops of the bow are open curves in one outline, mirrored about x = 50. Widening turns
    // them into ribbons that share one gradient.
    Fill(painter, Widened(Outline("M 50 29 C 36 -4 8 20 36 28 M 50 29 C 64 -4 92 20 64 28"), 6), 0xff8095,
         0xe32d55);
}

static void Cake(QPainter& painter)
{
    Fill(painter, Box(3, 88, 94, 7, 3.5), 0xdfe6ee, 0xaebccb);
    Fill(painter, Box(12, 46, 76, 42, 6), 0xffdfae, 0xf0b877);
    painter.fillPath(Box(12, 73, 76, 5), QColor(0xfff6e6));
    // Five drops, at 18, 34, 50, 66 and 82, join the bar before it is filled. Filled separately,
    // each would show its own gradient and a visible border.
    QPainterPath icing = Box(10, 42, 80, 17, 8);
    for (int x = 18; x < 90; x += 16)
        icing |= Circle(x, 57, 8);
    Fill(painter, icing, 0xffa9c3, 0xf7719d);
    for (const double x : {30, 50, 70}) {
        // Reaches down to 44, just below the upper edge of the icing at 42, so the candles must be
        // painted after it to stand in it.
        Fill(painter, Box(x - 2.5, 23, 5, 21, 1.5), 0x8fd6ff, 0x4aa3ef);
        Fill(painter, Placed(Outline("M 50 0 C 110 70 80 100 50 100 C 20 100 -10 70 50 0"), {x, 13}, 16),
             0xff8a1e, 0xffdc4d);
    }
}

static void Snowflake(QPainter& painter)
{
    // Only the arm that points up is described; the other five are turned copies. They are united
    // before the fill, so the light runs over the whole flake.
    const QPainterPath arm = Line({{50, 50}, {50, 4}}, 5.5) | Line({{40, 10}, {50, 19}, {60, 10}}, 4.5) |
                             Line({{38, 23}, {50, 33}, {62, 23}}, 4.5);
    Fill(painter, Around(arm, 6), 0x8fdcff, 0x3f93ea);
}

static void Fir(QPainter& painter)
{
    Fill(painter, Box(43, 82, 14, 17, 2), 0x6e4222, 0x9a6636);
    const QPainterPath tier = Outline("M 50 0 Q 68 66 100 88 Q 50 110 0 88 Q 32 66 50 0");
    // From the bottom up, as each tier overlaps the one below. A gradient starts dark at the top
    // of each tier, so the light lower edge of the next one stands out against it.
    for (const QRectF& box : {QRectF(10, 40, 80, 48), QRectF(19, 24, 62, 42), QRectF(28, 10, 44, 34)})
        Fill(painter, Stretched(tier, box), 0x1e8449, 0x45c06d);
    Fill(painter, Placed(Star(5, 0.5), {50, 11}, 23), 0xffe566, 0xffb01c);
    int count = 0;
    // The counter alternates the colours: the first ball is red, the second yellow.
    for (const QPointF& place : QPolygonF{{44, 35}, {59, 54}, {38, 56}, {30, 78}, {51, 76}, {70, 78}})
        painter.fillPath(Circle(place.x(), place.y(), 3.4), QColor(count++ % 2 ? 0xffd94d : 0xff5560));
}

static auto Badge(const char* text, QRgb top, QRgb bottom)
{
    // Captures by value, since the painting happens after Badge has returned. Of the text only the
    // pointer is kept, so it has to be a literal or something else that lives as long.
    return [=](QPainter& painter) {
        Fill(painter, Around(Circle(50, 10, 9), 18) | Circle(50, 50, 42), top, bottom);
        painter.strokePath(Circle(50, 50, 37), QPen(Qt::white, 1.3));
        painter.fillPath(Placed(Lettering(text, "Noto Sans CJK SC", {22, 36, 56, 28}), {50, 50}, 100, -10),
                         Qt::white);
    };
}

static void Approved(QPainter& painter)
{
    Fill(painter, Circle(50, 50, 47), 0x5fdb86, 0x1fa652);
    painter.fillPath(Placed(Tick(), {50, 51}, 58), Qt::white);
}

static void SpeechBubble(QPainter& painter)
{
    painter.fillPath(Bubble(), Qt::white);
    // Painted after the white, because half of the line's width lies inside the bubble.
    painter.fillPath(Widened(Bubble(), 2.5), QColor(0x3c4350));
}

static QImage Sticker(const std::function<void(QPainter&)>& paint)
{
    const QImage motif = Painted(Size, [&](QPainter& painter) {
        // The square becomes 220 pixels wide and covers 18 to 238 across and 16 to 236 down. What
        // is left of the 256 holds the rim of 6 pixels and the blurred shadow, which sits 2 pixels
        // lower; a motif that leaves its square eats into that room.
        painter.translate(18, 16);
        painter.scale(2.2, 2.2);
        paint(painter);
    });
    const auto rim = [&](const QColor& color) {
        return Painted(Size, [&](QPainter& painter) {
            // Twenty-four copies, each moved by 6 pixels in another direction, together cover the
            // motif grown by 6 pixels.
            for (int angle = 0; angle < 360; angle += 15)
                painter.drawImage(QLineF::fromPolar(6, angle).p2(), motif);
            // Keeps only the coverage of the copies and replaces their colours. The alpha of the
            // colour is multiplied in, which is how the shadow stays faint.
            painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
            painter.fillRect(motif.rect(), color);
        });
    };
    return Painted(Size, [&](QPainter& painter) {
        // From back to front: shadow, white rim, motif.
        painter.drawImage(0, 2, Blurred(rim(QColor(0, 0, 0, 80)), 2));
        painter.drawImage(0, 0, rim(Qt::white));
        painter.drawImage(0, 0, motif);
    });
}

void MakeSmallPictures(const QString& folder)
{
    // The common type holds plain functions as well as the lambdas from Badge, which carry their
    // text and colours.
    const std::pair<const char*, std::function<void(QPainter&)>> pictures[] = {
        {"红心.png", RedHeart},
        {"星星.png", GoldStar},
        {"太阳.png", Sun},
        {"云朵.png", SmallCloud},
        {"彩虹.png", Rainbow},
        {"笑脸.png", Smiley},
        {"樱花.png", Flower},
        {"四叶草.png", LuckyClover},
        {"皇冠.png", GoldCrown},
        {"节日/气球.png", Balloons},
        {"节日/灯笼.png", Lantern},
        {"节日/福字.png", Fortune},
        {"节日/礼物.png", Gift},
        {"节日/蛋糕.png", Cake},
        {"节日/雪花.png", Snowflake},
        {"节日/圣诞树.png", Fir},
        {"标签/新品.png", Badge("新品", 0x4fc3f7, 0x1f74dd)},
        {"标签/特价.png", Badge("特价", 0xff6a55, 0xdd1730)},
        {"标签/推荐.png", Badge("推荐", 0xffb83d, 0xf5770f)},
        {"标签/对勾.png", Approved},
        {"标签/定位.png", [](QPainter& painter) { Fill(painter, Pin(), 0xff6f66, 0xdd1f33); }},
        {"标签/对话.png", SpeechBubble},
    };
    for (const auto& [name, paint] : pictures)
        SaveColored(folder + name, Sticker(paint));
}
